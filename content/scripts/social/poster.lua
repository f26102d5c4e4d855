-- The invitation's poster, with one of the game's pictures, the player's own, or the screen behind it.

local kPicture = 2  -- SelectSharePlatform's kind for pictures

local function showPicture(self, picture)
  self._bg:SetTexture(picture)
  self._bg:CropToFill()
end

-- Takes a picture of the screen as the poster's background.
local function showScreen(self)
  self.Root:SetActive(false)
  self._bg2.node:SetActive(false)  -- the logo would cover the text
  Game.Instance:StartRoutine(Photograph.Take(function(picture)
    if not self.Root then return end
    showPicture(self, picture)
    self.Root:SetActive(true)
  end))
end

-- Opened with [whether to use one of the game's pictures, a new picture]. Saves a new one, even if it is not shared.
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

-- Saves the poster without the buttons below it.
function InviteNaiveBoyWindow:work()
  return Photograph.Take(function(screen)
    local file = self.Root and Screenshots.Keep(Screenshots.Of(self._mask, screen)) or ''
    if file ~= '' then self:UpFinish(file) end
  end)
end

function InviteNaiveBoyWindow:UpFinish(file) Qm.UIManager.OpenWindow('SelectSharePlatform', { file, kPicture }) end
