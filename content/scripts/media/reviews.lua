-- Comments that fly over songs and recordings, at the second at which they were written. Their window's clock starts
-- when it opens, so it opens with the song or the match.

Reviews = {}

local kChat = { 'bg/bl/Chat_S', 'bg/bl/Chat_Input' }
local kPensInView = 3

local function isOpen(name)
  local window = Qm.UIManager.GetWindow(name)
  return window and window:IsOpen() and window
end

local function open(name)
  if not isOpen(name) then Qm.UIManager.OpenWindow(name, {}) end
end

-- Comments on recordings

function Reviews.OverRecording(match)
  if match.m_IsReplay and not DanceMovieMgr.Instance.IsPlaying then open 'WatchVideoReviewWindow' end
end

local startSong = body(SingController, 'StartSing')
function SingController:StartSing()
  startSong(self)
  if self._isReplay then
    open 'WatchVideoReviewWindow'
  elseif self._room.RoomInfo.roomkind == Qm.ROOMKIND.ROOMKIND_KTV then
    open 'WatchGameReviewWindow'
  end
end

-- Over a recorded song, comments lie below the notes, and their window's mixer button replaces the song's.
local kBelowNotes = -8
local showParts = body(WatchVideoReviewWindow, 'setUIShow')
function WatchVideoReviewWindow:setUIShow()
  showParts(self)
  local song = isOpen 'SingGameWindow'
  if song then self:GetChild('bg/reviewboard'):SetLocalPosition(Vector3(0, kBelowNotes, 0)) end
  if song and self:GetChild('bg/br'):IsActive() then song:GetChild('Container/BottomRight/Replay'):SetActive(false) end
end

-- Songs in a room: the comments' window also holds the chat, which the song's chat button shows

local function showChat(window, shown)
  for _, part in ipairs(kChat) do window:GetChild(part):SetActive(shown) end
end

function WatchGameReviewWindow:setUIShow()
  showChat(self, isOpen 'SmallChatBoardRoom' ~= nil)
  TopUI.Instance:HideAll()
end

local showBoard = body(SongWindow, 'OnClickTalk')
function SingGameWindow:OnClickTalk()
  local review = isOpen 'WatchGameReviewWindow'
  if not review then return showBoard(self) end
  local isShown = review:GetChild(kChat[1]):IsActive()
  showChat(review, not isShown)
  if not isShown then review:StartWriting() end
end

-- The window's switch hides horns' texts, which lie over the notes.
local turnHorns = body(WatchGameReviewWindow, 'HornToggleChange')
function WatchGameReviewWindow:HornToggleChange()
  turnHorns(self)
  if SuperHorn.ins then SuperHorn.ins:SetisHide(self.horntoggle.value) end
end

local close = body(WatchGameReviewWindow, 'OnClose')
function WatchGameReviewWindow:OnClose()
  close(self)
  if SuperHorn.ins then SuperHorn.ins:SetisHide(false) end
end

-- Writing a comment

function InputVideoReviewWindow:setDefault()
  local offers = Profile.Choices(isOpen 'SingGameWindow' and 'review_song_offers' or 'review_offers')
  self._defaulttxt = self._needinitvalue and offers[math.random(#offers)] or ''
  self._input.value = self._defaulttxt
  Listener.Get(self._input.node):SetPress(function(_, down)  -- clear the suggested text when typing starts
    if down and self._input.value == self._defaulttxt then self._input.value = '' end
  end)
end

local function turn(window, pens)
  local hidden = #window._penCells - kPensInView
  if hidden <= 0 then return end
  local at = window._scrollview:GetPosition().x
  window._scrollview:SetPosition(math.max(0, math.min(1, at + pens / hidden)), 0)
end

function InputVideoReviewWindow:onLeftClick() turn(self, -1) end
function InputVideoReviewWindow:onRightClick() turn(self, 1) end
