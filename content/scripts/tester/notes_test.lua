-- Opens the note tester: from the sign-in of a build with `Debug`, and by ./gallery NotesTestSettingWindow.

NoteTester = {}

local kStage, kStagePicture = 'harbour_stage', 0

-- Loads the songs that are packaged with the game, since the tester has no server.
local function loadSongs()
  DataManager.Instance._danceSongDatas:Load()
  local songs = MusicManager.Instance
  songs:InitDatas()
  for _, song in ipairs(songs:AllDanceSongs()) do songs:AddDanceSongDataOffline(song) end
end

function NoteTester.Open()
  if NotesTest.Instance then return end
  if GameNetHandler.Instance.isInGame then GameNetHandler.Instance:SignOut() end
  Qm.UIManager.CloseAllWindow()
  TopUI.Instance:HideAll()
  loadSongs()
  SceneManager.Instance:ChangeScene(kStage, function()
    PrefabManager.CreateEmptyObject('NotesTest', Vector3(0, 0, 0)):AddComponent 'NotesTest'
  end, kStagePicture)
end

-- The pad that opens the tester.
NotesTestPad = class()

function NotesTestPad:Start()
  local pad = self.component.node
  pad:SetActive(Game.BuildSettings.Debug)
  Listener.Get(pad):SetClick(function() NoteTester.Open() end)
end
