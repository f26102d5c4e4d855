-- The rounds that the player has saved on this device: to watch, to export if they were sung, or to throw away.

RecordingsWindow = class(WindowScript)

local kGrid = 'Page/List/View/Grid'
local kKaraoke = 8050
local kBeforeModeNames, kBeforeDifficulties, kDanceModes = 380, 123, 4 -- texts go by the mode's and difficulty's number

local function text(id) return Helper.GetLanguage(id) end

-- None for a file that this game cannot make sense of.
local function describe(path)
  local readable, info = pcall(function() return GameRecordManager.Instance:GetRoomInfo(path) end)
  local room = readable and info.roominfo
  local isSung = room and room.gamemode == Qm.GAMEMODE.SINGLE_GAMEMODE_KSONG
  local song = room and MusicManager.Instance[isSung and 'GetSingSongData' or 'GetDanceSongData'](MusicManager.Instance, room.musicid)
  if not song then return end
  if isSung then return song, text(kKaraoke) .. '  ·  ' .. GameRecorder.DateText(info.date), true end
  local mode = room.gamemode % 100
  if mode < 1 or mode > kDanceModes or room.diff < 1 or room.diff > 3 then return end
  local details = { text(kBeforeModeNames + mode), text(kBeforeDifficulties + room.diff), GameRecorder.DateText(info.date) }
  return song, table.concat(details, '  ·  ')
end

local function watch(path)
  local records = GameRecordManager.Instance
  if records:IsReplay() then return end
  local started, fault = pcall(records.ReplayGame, records, path)
  if not started then print(fault) end
  if not records:IsReplay() then TopUI.Instance:ShowTip(text 'records_damaged', 1.5, nil) end
end

local function export(path, song)
  local file = LocalRecord { type = Qm.MEDIA_TYPE.MEDIA_KTV, upname = song:Name(), filepath = path }
  local entry = MyMedia_Info { localRecord = file }
  AudioShareTool.getInstance():StartConver(entry, function(_, place)
    Qm.UIManager.OpenWindow('MessageBoxWindow', { text('records_exported'):format(place:match 'museum/.*' or place) })
  end)
end

function RecordingsWindow:OnInit()
  self.rows = {}
  self:On('TopLeft/Back', function() Qm.UIManager.ReturnOpenWindow() end)
  self:On('Page/Empty/Dance', function() Entrance.Open('DanceHallWindow', {}) end)
end

function RecordingsWindow:OnOpen()
  TopUI.Instance:HideAll()
  TopUI.Instance:Show { TopName.Tip }
  self:Fill()
end

function RecordingsWindow:Fill()
  local paths = GameRecordManager.Instance:ListRecordings()
  for i = #self.rows + 1, #paths do
    self.rows[i] = PrefabManager.Instantiate(self.window:GetChild(kGrid .. '/Row'), self.window:GetChild(kGrid))
    self.rows[i].name = 'Row' .. i
  end
  for i, row in ipairs(self.rows) do
    row:SetActive(i <= #paths)
    if i <= #paths then self:FillRow(kGrid .. '/' .. row.name, paths[i]) end
  end
  self:Part('Grid', kGrid):Reposition()
  self:Part('ScrollView', 'Page/List/View'):ResetPosition()
  self.window:GetChild('Page/List'):SetActive(#paths > 0)
  self.window:GetChild('Page/Empty'):SetActive(#paths == 0)
end

function RecordingsWindow:FillRow(row, path)
  local song, details, isSung = describe(path)
  local cover = 'UI/LD/MusicCover/' .. (song and song:ID() or '') .. '.png'
  if not Common.ResourceLoader.Exists(cover) then cover = 'UI/LD/MusicCover/cd_pic1.png' end
  self:Part('Image', row .. '/Cover'):SetTexture(Common.ResourceLoader.Load(cover, 'Texture'))
  self:Part('Label', row .. '/Song').text = song and song:Name() or text 'records_unknown'
  self:Part('Label', row .. '/Details').text = details or ''
  self.window:GetChild(row .. '/Export'):SetActive(isSung == true)
  self:On(row .. '/Export', function() export(path, song) end)
  self:On(row .. '/Watch', function()
    if not isSung then return watch(path) end
    Qm.UIManager.OpenWindow('SongDownTip', { song:ID(), function() watch(path) end })
  end)
  self:On(row .. '/Delete', function()
    Qm.UIManager.OpenWindow('MessageBoxWindow', { text 'records_delete', function(yes)
      if not yes then return end
      FileHelper.DeleteFile(path)
      if self.window:IsOpen() then self:Fill() end
    end })
  end)
end
