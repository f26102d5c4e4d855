-- What is still being built says so.
function OpenWindowButton:OnClick() OpenFromSquare(GetGameEnumName('UINames', self.windowName)) end
