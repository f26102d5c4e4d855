-- A new level: [level, heart gifts or none, gold won].

local kStamina, kGold = 700005, 700001
local kBetween = 120 -- from the middle of a reward to that of the next

function RoleLevelUpWindow:OnOpen(pars)
  local level = pars[1] or 1
  self._gifts, self._gcash = pars[2] or {}, pars[3] or 0
  self:GetChildComponentLua('Label', 'Board/Level').text = tostring(level)
  self:GetChildComponentLua('Label', 'Board/Tips').text = Helper.GetLanguage 'world_level_up'
  local rewards = { { kStamina, level }, { kGold, level * 100 } }
  local steps = { function() self:onBtn0Clicked() end, function() self:onBtn1Clicked() end, function() self:onBtn2Clicked() end }
  for i = 1, 3 do
    local reward, path = rewards[i], 'Board/Reward' .. i - 1
    self:GetChild(path):SetActive(reward ~= nil)
    if reward then
      local place = self:GetChild(path).localPosition
      self:GetChild(path):SetLocalPosition(Vector3((i - (#rewards + 1) / 2) * kBetween, place.y, place.z))
      Choices.Picture(self:GetChildComponentLua('Image', path .. '/Icon'), ItemDataManager.Instance:GetItem(reward[1]).Avatar)
      self:GetChildComponentLua('Label', path .. '/Count').text = tostring(reward[2])
      Listener.Get(self:GetChild(path)):SetClick(steps[i])
    end
  end
  Listener.Get(self:GetChild 'Board/Ok'):SetClick(function() self:onBtnOkClicked() end)
end

function RoleLevelUpWindow:onTwnPosFinished() end
