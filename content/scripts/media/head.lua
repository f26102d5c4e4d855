-- The menu at the own face on the personal page: where a new picture comes from, and the way to the square.

local function ask(self, step)
  self.menu:SetActive(false)
  Qm.UIManager.OpenWindow('HeadPortraitWindow', {})
  local window = Qm.UIManager.GetWindow 'HeadPortraitWindow'
  window[step](window)
end

function UploadHeadPortrait:OnChangeHead()
  self.menu:SetActive(true)
  Listener.Get(self.menu):SetClick(function() self.menu:SetActive(false) end)  -- a tap beside it
end

function UploadHeadPortrait:OnTakePhoto() ask(self, 'OnPhotoClick') end
function UploadHeadPortrait:OnUploadLocalFile() ask(self, 'OnLocalClick') end

function UploadHeadPortrait:OnEnterCommunity()
  self.menu:SetActive(false)
  if Room.CurrentRoom() then  -- the way there leads out of it
    return Room.LeaveRoomReq(function() Qm.UIManager.OpenWindow('CommunityWindow', {}) end)
  end
  Qm.UIManager.PopToOpenWindowStack 'CommunityWindow'
  Qm.UIManager.ReturnOpenWindow()
end
