-- A button that names its window in the template.
function OpenWindowButton:OnClick() Qm.UIManager.OpenWindow(GetGameEnumName('UINames', self.windowName), {}) end
