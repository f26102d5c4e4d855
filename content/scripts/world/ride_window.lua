-- The window of the player's rides. It lists them anew each time it opens; one may run out while it is open.

local function list(self, rides)
  self.bagDatas = rides
  FillRows(self:GetChild 'Board/Item', rides, function(cell, ride, i)
    cell.name = 'Item' .. i
    cell.ride = cell.ride or self:AddItem(cell)
    cell.ride:SetData { ride }
  end, self:GetChild 'Board/Rides/View/Grid')
  self:GetChild('Board/Empty'):SetActive(#rides == 0)
end

local kHidden = 240  -- how far the drawer lies below its place at the edge of the screen, until it slides in

function MountWindow:OnInit()
  local slide = self:Part('TweenPosition', 'Board')
  self:Part('Widget', 'Board'):AnchorNow()
  slide.to = self:GetChild('Board').localPosition
  slide.from = Vector3(0, slide.to.y - kHidden, 0)
  self:OnTap('Board/BtnClose', function() self:onBtnCloseClicked() end)
  self:OnTap('Board/BtnSetting', function() self:OnBtnSettingClicked() end)
  self:OnTap('Board/BtnShop', function() self:OnBtnGoShopClicked() end)
  self.ears = Ears()
  self.ears:Listen('CS_PacketItemEquipRes', function(answer) Helper.CheckServerErrorCode(answer.res) end)
  self.ears:Listen('CS_PacketUserinfoSelfRes', function()  -- removes expired rides; the others keep their places
    local left = {}
    for _, ride in ipairs(self.bagDatas) do
      if BagDataManager.Instance:CheckHasItem(ride.ID) then left[#left + 1] = ride end
    end
    list(self, left)
  end)
end

function MountWindow:OnDestroy() self.ears:Stop() end

function MountWindow:OnOpen(pars)
  list(self, BagDataManager.Instance:GetMountItems())
  self:showWin()
end

function MountWindow:callbackWinTwn(pars)
  if self:IsOpen() then self:Part('TweenPosition', 'Board'):PlayForward() end  -- the window may have closed
end
function MountWindow:callbackClose(pars) self:closeWin() end
