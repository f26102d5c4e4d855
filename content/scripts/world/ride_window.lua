-- The player's rides: listed when the window opens, and again when it is shown once more.

function MountWindow:OnInit()
  self:OnTap('Board/BtnClose', function() self:onBtnCloseClicked() end)
  self:OnTap('Board/BtnSetting', function() self:OnBtnSettingClicked() end)
  self:OnTap('Board/BtnShop', function() self:OnBtnGoShopClicked() end)
end

function MountWindow:OnDestroy() end

function MountWindow:OnOpen(pars)
  local rides = BagDataManager.Instance:GetMountItems()
  self.bagDatas = rides
  if not self.listed then
    self.listed = true
    FillRows(self:GetChild 'Board/Item', rides, function(cell, ride, i)
      cell.name = 'Item' .. i
      self:AddItem(cell, ride)
    end, self:GetChild 'Board/Rides/View/Grid')
  end
  self:GetChild('Board/Empty'):SetActive(#rides == 0)
  self:showWin()
end

function MountWindow:callbackWinTwn(pars) self:Part('TweenPosition', 'Board'):PlayForward() end
function MountWindow:callbackClose(pars) self:closeWin() end
