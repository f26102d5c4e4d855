function MessagePersonalTip:OnClose()
  self:Part('UILabel', 'LabelContent').text = ''
end
