-- What is still being built says so.
function OpenWindowButton:OnClick() Entrance.Open(GetGameEnumName('UINames', self.windowName), {}) end
