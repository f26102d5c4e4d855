-- Searches for a rival while its window is open. The server then puts both players into a room.

LadderSearch = {}

local ASK_AGAIN = 5 -- seconds: the server forgets the search of a disconnected client
local MODE_NAMES = 380
local codes = Qm.ret_error_code

local function mask() return Qm.UIManager.GetWindow 'LadderOKMask' end
local function close() Qm.UIManager.CloseWindow('LadderOKMask', true) end

function LadderSearch.Begin()
  if Room.CurrentRoom() or not Qm.UIManager.OpenWindow('LadderOKMask', {}) then return end
  local window = mask()
  window.isLooking = true
  window:OnTap('Board/Looking/Cancel', close)
  window:Part('Sprite', 'Board/Looking/Busy'):StartRoutine(function()
    while true do
      LadderMgr.Instance:SendLadderPPReq(true)
      wait(ASK_AGAIN)
    end
  end)
end

function LadderOKMask:OnClose()
  if self.isLooking then LadderMgr.Instance:SendLadderPPReq(false) end
  self.isLooking = false
  body(LadderOKMask, 'OnClose')(self)
end

function LadderSearch.Answer(answer)
  if answer.res == codes.ERROR_LADDER_PP_NOTICE then
    return LadderMgr.Instance:SetBattleData(answer, LadderMgr.Instance._lastladderinfo)
  end
  local window = mask()
  if not (window and window.isLooking and answer.ready) or answer.res == codes.ERROR_LADDER_PP_ALREADY then return end
  if not Helper.CheckServerErrorCode(answer.res) then close() end  -- closing withdraws a request sent meanwhile
end

-- Shows the rival. Also when the player has just cancelled: that came too late.
function LadderMgr:SetBattleData(rival)
  Qm.UIManager.OpenWindow('LadderOKMask', {})
  local window = mask()
  local found = window:GetChild 'Board/Found'
  window.isLooking = false
  window:GetChild('Board/Looking'):SetActive(false)
  window:GetChild('Board/Found'):SetActive(true)
  RoleData.GetHeadIcon(rival.usersn, found:Part('Image', 'Head/TextureIcon'), rival.icon, rival.head_url, rival.head_md5)
  found:Part('Label', 'Head/LabelLevel').text = 'Lv' .. rival.level
  found:Part('Label', 'Name').text = rival.nick
  found:Part('Label', 'Points').text = Text('ladder_n_points', rival.ladderpoint)
  found:Part('GameBadgeCell', 'Badge'):SetExp(rival.ladderpoint)
  local song = MusicManager.Instance:GetDanceSongData(rival.songid)
  local mode = Text(MODE_NAMES + rival.gamemode % 100)
  found:Part('Label', 'Song').text = song and song:Name() .. ' - ' .. mode or mode
end
