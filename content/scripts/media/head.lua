-- The menu at the player's portrait on the personal page: take or choose a new picture, or go to the square.

local function ask(self, step)
  self.menu:SetActive(false)
  Qm.UIManager.OpenWindow('HeadPortraitWindow', {})
  local window = Qm.UIManager.GetWindow 'HeadPortraitWindow'
  window[step](window)
end

function UploadHeadPortrait:OnChangeHead()
  self.menu:SetActive(true)
  Listener.Get(self.menu):SetClick(function() self.menu:SetActive(false) end)  -- a tap beside the menu
end

function UploadHeadPortrait:OnTakePhoto() ask(self, 'OnPhotoClick') end
function UploadHeadPortrait:OnUploadLocalFile() ask(self, 'OnLocalClick') end

function UploadHeadPortrait:OnEnterCommunity()
  self.menu:SetActive(false)
  if Room.CurrentRoom() then  -- the player has to leave the room first
    return Room.LeaveRoomReq(function() Qm.UIManager.OpenWindow('CommunityWindow', {}) end)
  end
  Qm.UIManager.PopToOpenWindowStack 'CommunityWindow'
  Qm.UIManager.ReturnOpenWindow()
end
