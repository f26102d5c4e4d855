-- What is still being built says so.
function OpenWindowButton:OnClick() Qm.UIManager.OpenWindow(GetGameEnumName('UINames', self.windowName), {}) end
