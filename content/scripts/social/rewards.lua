-- The rows of friendship rewards and of invitation tasks, and the invitation's poster.

require 'Lua.social.profile'

-- On the piece UI/social/reward; `take` is what its button does.
local function showReward(row, code, words, progress, goal, isTaken, take)
  local item = ItemDataManager.Instance:GetItem(code)
  ItemPicture.Show(row:Part('Image', 'Thing/Icon'), item)
  Helper.SetCommomItemQuality(row:Part('Sprite', 'Thing'), math.max(1, item.Quality))
  row:Part('Label', 'Name').text = words or item.Name
  row:Part('ProgressBar', 'Bar'):SetValue(progress / math.max(1, goal))
  row:Part('Label', 'Progress').text = math.min(progress, goal) .. ' / ' .. goal
  row:Find 'Taken':SetActive(isTaken)
  row:Find 'Take':SetActive(not isTaken)
  row:Part('Button', 'Take'):SetIsEnabled(progress >= goal)
  Listener.Get(row:Find 'Take'):SetClick(take)
  return item
end

function FriendShipGift:SetItemData(row, gift)
  local isTaken = false
  for _, id in ipairs(self._gotIds) do isTaken = isTaken or id == gift.id end
  local item = showReward(row, self.IsBoy and gift.malerewardid or gift.femalerewardid, nil, self._myPoint, gift.friendpoint,
    isTaken, function(button) self:OnGotReward(button) end)
  self:AddRewardButton(row:Part('Button', 'Thing'), item)
end

function ListNaiveBoyWindow:setCell(cell)
  local entry, row = self._inviteTaskInfos[cell.slot + 1], cell.root:Find 'Reward'
  local task = entry._info
  row:SetActive(task ~= nil)
  if not task then return end
  showReward(row, task.giftid, task.content, entry._curvalue, task.val1, false,
    function() AskServer('CS_PacketInviteMaskTaskGetReq', { taskid = task.id }) end)
  Listener.Get(row:Find 'Thing'):SetClick(function() ItemCell.ShowTip(task.giftid) end)
end

local kPicture = 2  -- what SelectSharePlatform is given

local function showPicture(self, picture)
  self._bg:SetTexture(picture)
  self._bg:CropToFill()
end

-- What lies behind the poster: a result, say.
local function showScreen(self)
  self.Root:SetActive(false)
  self._bg2.node:SetActive(false)  -- it would lie on the words
  TopUI.Instance:HideTip()
  local finger = TopTouchEffect.Instance.node
  finger:SetActive(false)
  Game.Instance:StartRoutine(function()
    wait(Moment.EndOfFrame)
    finger:SetActive(true)
    if not self.Root then return end
    showPicture(self, Screen.Copy())
    self.Root:SetActive(true)
  end)
end

-- A picture that the player has just taken is his, whatever becomes of the poster.
function InviteNaiveBoyWindow:OnOpen(pars)
  self._mask = self:Part('Widget', 'Poster')
  self._bg, self._bg2 = self:Part('Image', 'Poster/Picture'), self:Part('Image', 'Poster/Logo')
  self._mycodelab = self:Part('Label', 'Poster/Code')
  self._mycodelab.text = RoleManager.Instance.inviteMask
  local wantsGames, taken = table.unpack(pars or {})
  self._randombg = wantsGames == true
  if self._randombg then
    self:setRandomBg()
    self._bg:CropToFill()
  elseif taken then
    showPicture(self, taken)
    if Screenshots.Keep(taken) ~= '' then Hint 'shot_title' end
  else
    showScreen(self)
  end
  self:OnTap('Close', function(go) self:onCloseClick(go) end)
  self:OnTap('Copy', function()
    ClipBoardOp.CopyTo(Text('invite_message', RoleManager.Instance.inviteMask))
    Hint 'invite_copied'
  end)
  self:OnTap('Share', function() self:TakePhoto() end)
end

-- The poster without its buttons, which lie below it.
function InviteNaiveBoyWindow:work()
  TopUI.Instance:HideTip()
  return function()
    wait(Moment.EndOfFrame)
    local file = self.Root and Screenshots.Keep(Screenshots.Of(self._mask)) or ''
    if file ~= '' then self:UpFinish(file) end
  end
end

function InviteNaiveBoyWindow:UpFinish(file) Qm.UIManager.OpenWindow('SelectSharePlatform', { file, kPicture }) end
