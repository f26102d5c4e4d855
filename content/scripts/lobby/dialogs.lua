-- Dialogs of the lobby: quick join, and a new karaoke room.

local kSearchSeconds = 10
local kModeTexts = { [0] = 312, 381, 382, 383, 384 }

function FastJoinWindow:OnOpen()
  self.mSelectRoot, self.mWaiteRoot = self:GetChild 'Select', self:GetChild 'Wait'
  self.mGrid, self.mModlePfb = self:Part('Grid', 'Select/Grid'), self:GetChild 'Select/Grid/Mode'
  self.mLabelLeftTime = self:Part('Label', 'Wait/Board/Seconds')
  local toggles = {}
  FillRows(self.mModlePfb, { 0, 1, 2, 3, 4 }, function(card, mode, i)
    self:SetModleToggle(card, mode)
    toggles[i] = card:GetComponent 'Toggle'
  end)
  self.mToggleModles = toggles
  self.popUpList = self:Part('DropDown', 'Select/TeamMode/Border')
  self._spriteTeamMode = self:Part('Sprite', 'Select/TeamMode/SpriteTeamMode')
  self.popUpList:SetChange(function() self:OnSelectTeamMode() end)
  TeamModeChoice.Fill(self.popUpList)
  self:OnTap('Select/Ensure', function(go) self:OnClickSelectOk(go) end)
  self:OnTap('Select/Cancel', function(go) self:OnClickSelectCancel(go) end)
  self:OnTap('Wait/Board/Cancel', function(go) self:OnClickWaiteCancel(go) end)
end

function FastJoinWindow:SetModleToggle(card, mode)
  card.name = 'Mode' .. mode
  card:Part('Sprite', 'Picture').sprite = self.m_ModePics[mode + 1]
  card:Part('Label', 'Label').text = Text(kModeTexts[mode])
  local toggle = card:GetComponent 'Toggle'
  toggle:SetValue(mode == 0)
  toggle:SetChange(function() self:OnSwitchModles() end)
end

function FastJoinWindow:OnSelectTeamMode()
  self._teamMode = TeamModeChoice.Read(self.popUpList, self._spriteTeamMode)
  self:OnSwitchModles()
end

function FastJoinWindow:OnClickSelectOk()
  self.mSelectRoot:SetActive(false)
  self.mWaiteRoot:SetActive(true)
  self.mLeftTime = kSearchSeconds
  self:StartCountDown()
end

local kSmallRoom, kVipRoom = 10, 20  -- players

function CreateKTVRoomWindow:UpdateScenes()
  local scene = DataManager.Instance._sceneDatas:GetUnit(self._sceneId)
  self:ShowScene(scene.name, scene.thumbnail, scene.jurisdiction)
  self._pepoleNum.text = Text('lobby_room_for', self._vipRoom:Value() and kVipRoom or kSmallRoom)
end
