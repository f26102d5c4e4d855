function MessagePersonalTip:OnClose()
  self:GetChildComponentLua('UILabel', 'LabelContent').text = ''
end
