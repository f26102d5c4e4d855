-- Tests the client's script interface from Lua. Each case runs as a coroutine and may wait.

local cases = {}
local Manager, Loader = Common.ResourceManager.Instance, Common.ResourceLoader
local pet = 'Optional_1/models/pets/jelly_3.tmpl'

local function newNode() return PrefabManager.CreateEmptyObject('tried', Vector3(0, 0, 0)) end

local function refuses(words, call, ...)
  local passed, message = pcall(call, ...)
  assert(not passed and message:find(words, 1, true), tostring(message))
end

function cases.missingObjectsAndRecords()
  refuses('Helper.SetLayer: `object` is nil', Helper.SetLayer, Helper.GetGo(newNode(), 'no/child'), 1)
  refuses('is nil', PrefabManager.Instantiate, nil)
  refuses('is nil', Listener.Get, nil)
  refuses('needs its object', Role.HideWing, Game.Instance)
  refuses('takes no nil', Qm.Downloader.DownloadFiles, { nil, Qm.DownloadFile {} })
  refuses('cannot be destroyed', destroy, RoleManager.Instance)
  assert(PrefabManager.Instantiate(newNode(), nil))
end

function cases.namesOfTheChat()
  local channel, log = ChatChannel, Qm.ClientChatLog
  local set = ChatChannelType(channel.Guild, channel.Room)
  assert(set:Contain(channel.Room) and not set:Contain(channel.World) and #set:ToArray() == 2)
  assert(ChatChannelType(channel.Sys):ToArray()[1] == channel.Sys)
  ChatManager.Instance.defaultchannelselidx = set
  assert(ChatManager.Instance.defaultchannelselidx:Contain(channel.Guild))
  assert(ChatMessage.CHATSENDER.SYS == 11 and ChatMessage.CHATSENDER.MAX == 999)

  local line = ChatMessage.CreateByMsg(log.ChatInfo { sendusersn = 7, content = 'Hi!', channel = log.ChatChannel.Guild })
  assert(line.channel == channel.Guild and line:FillData().content == 'Hi!')
  assert(UserSimpleInfo.CreateByMsg(log.UserSimpleInfo { name = 'Mia' }).name == 'Mia')

  local node, named = newNode(), 0
  local label = node:AddComponent 'Label'
  UserNameLabelClick.AddListener(label, label, function() named = named + 1 end)
  node:GetComponent 'UserNameLabelClick'._callback(7)
  assert(named == 1)
  assert(Client.Instance._tcpClient == Client.Instance.tcpClient)
end

function cases.stepsInAChatsList()
  local board, order = Qm.UIManager.GetWindow 'SmallChatBoard', ''
  local list = board.chatListUI
  local function note(name)
    return function() order = order .. name end
  end
  local function step(name) return ChatInfo.ChatListUI.SimpleCmd(note(name)) end
  list:AddTask(step 'a', -1)
  list:SetViewSize(40, 7, 0.2)
  list:AddTask(step 'c', -1)
  list:AddTask(step 'b', 0)
  assert(order == 'a')  -- the other steps wait until the list has resized
  wait(1)
  assert(order == 'abc', order)
  list:AddTask(nil, nil, 0, note 'd', note 'e', note 'f')
  list:AddTask(ChatInfo.ChatListUI.SimpleCmd(function() board:OnOpen {} end), -1)
  wait(1)
  assert(order == 'abcdef' and board.chatListUI ~= list, order)
end

-- Scripts may fetch and keep recordings in their own way.
function cases.recordingsOfScripts()
  local kept, began = MuseumManager.Instance, 0
  kept:UpdateData(true, 7, MuseumItemData(7, 'Encore', 1, 2, 3))
  assert(kept:GetData('Encore').Praise == 2 and kept:GetData('Overture').ID == 0)
  kept:UpdateData(false, 7, MuseumItemData())
  assert(kept:MyVideosCount() == 0)

  function MuseumDataReceiveControl:OnReadyReceiveBegin() began = self.mAllPartCount end
  local parts = MuseumDataReceiveControl(5)
  parts:StartRequestData(7)
  parts:StartReadyReceiveData(3, 100, 'sum', function() end)
  MuseumDataReceiveControl.OnReadyReceiveBegin = nil
  parts.mAlreadyReceivePartCount = 2
  assert(began == 3 and parts.mID == 7 and parts:GetNextResquestPartIndex() == 2)

  local files = WebFileOperate.Instance
  local first, handle = files:taskslot(), files:GetHandle(parts)
  assert(files:OnDelFile(Qm.MEDIA_INFO {}) == first + 1 and handle:isValible())
  handle:Destroy()
  assert(not handle:isValible())
end

function cases.aRoseOfScripts()
  local rose = newNode()
  LoversTreeMgr.Ins:DestroyRose(rose)
  wait(2)
  assert(rose.active)
  wait(1)
  assert(not pcall(function() return rose.active end))
end

function cases.questionsOfScripts()
  local bag, babies = BagDataManager.Instance, BabyManager.Instance
  assert(#bag:GetAllBagItems() > 0 and #bag:GetPetsItems() == 0 and bag:GetForeverWingCount() == 0)
  assert(#bag:GetAllDecorationItems() + #bag:GetPackageItems() <= #bag:GetAllBagItems())
  assert(babies:GetBabyByGender(1) == nil)
  babies:DelItem(BagData { ID = 1, Number = 1 })
  assert(babies:GetItemCount(1) == 0)
  assert(EmailManager.Ins:CheckShowRedDot() ~= nil and ChatManager.Instance:CalcLabelStringLen 'words' == 5)
  assert(StorageUtil.getTotalInternalMemorySize() > 0)
  for _, service in ipairs { 'TXWeiboImage', 'QQZoneImage', 'QQImage', 'WXChatImage', 'WXChatMomentsImage' } do
    assert(ShareWeibo[service] 'http://town/picture':find('town', 1, true), service)
  end
  assert(PhotoOperateCmd.getCutPhotoRandomSizeCmd('a.jpg', 4, 3):find('a.jpg', 1, true))
end

function cases.constructors()
  local file = Qm.DownloadFile('http://127.0.0.1:1/a', '', home .. '/made/a', 1, 0, false)
  assert(file.url2 == file.url)
  local fetched, copied
  local task = Qm.Downloader.DownloadFiles({ file }, function() fetched = true end)
  task:StopDownload()
  assert(fetched)

  local name = Manager:GetUnpackageResPath 'Install/Unpackage/Lua.bin'
  local copy = CopyStreamingAssetFile(name, 1, home .. '/made/', false, 'copy')
  CopyStreamingAssets.CopyStreamingAssetsFiles({ copy }, function() copied = true end, function() end)
  wait(function() return copied end)
  assert(Helper.CheckLocalFileExists { 'made/copy' } and not Helper.CheckLocalFileExists { 'made/copy', 'made/a' })
  assert(CopyStreamingAssetsThread().mFinishi == false and CopyStreamingAssetsThread().mCurSize == 0)

  local patches = PatchConfigs()
  patches.channels:Add(PatchChannel { name = 'store' })
  assert(patches:GetChannel('store').name == 'store')
  ClientConfigs.Instance.serverList[9] = ServerItem { serverId = 9 }
  assert(ClientConfigs.Instance.serverList[9].serverId == 9)
end

function cases.tables()
  local songs, seen = DataManager.Instance._danceSongDatas, 0
  for id, row in pairs(songs:GetUnits()) do
    assert(row == songs[id] and row == songs:GetUnits()[id])
    seen = seen + 1
  end
  assert(seen > 0 and seen == songs:Count() and songs:GetConfigFileName() ~= '')
  local tasks = DataManager.Instance._pinTuTaskInfo
  for first, inner in pairs(tasks:GetUnits()) do
    for second, row in pairs(inner) do assert(row == tasks:GetDictionary(first)[second]) end
  end
end

function cases.resultsByReference()
  local file, packaged = Manager:GetUnpackageResPath 'Install/Unpackage/Lua.bin'
  assert(file ~= '' and packaged == true)
  local found, path, offset = StreamingAssetLoad.GetFile('GameResources/' .. file, nil, nil)
  assert(found and path:find 'package.zip' and offset > 0)
  local done, out = Rc4.rc4_go(nil, 'abc', 3, 'key', 3, 0)
  assert(done == 1 and #out == 3)
  local address, family = NetworkHelper.GetIPType '127.0.0.1'
  assert(address == '127.0.0.1' and family == 2)
  local stars, reward = DataManager.Instance._starRewardDatas:GetNextNeedStar(1, 0)
  assert(stars >= 0 and reward >= 0)
end

function cases.listsAreFilledInPlace()
  local parts, starts, pars = { 0, 0, 9 }, {}, { 1, 2 }
  RoleData.CopyAvatar(parts, { 1, 2 })
  assert(parts[2] == 2 and parts[3] == 9)
  newNode():AddComponent('UILabel'):SetText('one\ntwo', starts)
  assert(#starts > 0)
  local bus = ClientMsgDispatcher.Instance
  bus:Register(MsgHandle.MH_Guild, MsgAction.MA_Start, function(given) given[2] = 'answer' end)
  bus:Dispatch(MsgHandle.MH_Guild, MsgAction.MA_Start, pars)
  assert(pars[2] == 'answer')
end

function cases.listsOfManagers()
  local friends, babies = SocialSystemMgr.Ins, BabyManager.Instance
  local someone, saved = Qm.FriendInfo { usersn = 7 }, babies:GetSavedItems(7)
  table.insert(friends:SearchList(), someone)
  assert(table.remove(friends.searchList) == someone)
  table.insert(saved, 5)
  babies:AppReset {}
  assert(#saved == 0 and saved == babies:GetSavedItems(7))
end

function cases.enumerations()
  local data = RoleData()
  data.Avatar[2], data.Avatar[12] = 7, 8
  assert(data:GetAvatar(RolePart.Hair) == 7 and data:GetAvatar(IndependentPart.Wing) == 8)
  assert(IndependentPart.Wing ~= IndependentPart.Skin and not pcall(Helper.TimeCountMMSS, IndependentPart.Wing))

  local step, arrived = WorkLead.Step.Enter_NormalWaitRoom, false
  WorkLead.WorkLeadPack.AddWorkLead { step, function() arrived = true end }
  wait(2.5)  -- the step's value 2 must not count as 2 seconds
  assert(not arrived)
  ClientMsgDispatcher.Instance:Dispatch(MsgHandle.MH_WorkLead, MsgAction.MA_WorkLead, { step })
  assert(arrived)
end

function cases.stepChecks()
  local done, brick = '', WorkLead.Brick()
  local function step(name) return function() done = done .. name end end
  local function check(answer) return WorkLead.StepIsFinish(function() return answer end) end
  WorkLead.WorkLeadPack.AddWorkLead { step 'a', check(1), step 'b', check(-1), step 'c' }
  brick:SetStepCheck(function() return 0 end)
  assert(done == 'ab' and brick:GetStepCheck() == 0)
  destroy(brick)
end

function cases.enumerationsWithinClasses()
  assert(NetworkHelper.NetworkType.NT_WWAN == 2 and RecordPermission.AuthType.UNKnown == 2)
  assert(PersonalPhoto.PhotoOpType.ResAdd == 3 and MuseumWindow.TabState.None == 5)
  assert(GuildBattleMgr.BattleStep.BattleReview == 4)
  assert(ItemDataManager.Instance.useItemCount == 1)
  local lesson = DanceMovieConfigCell
  assert(lesson.GameType.paopao == 4 and lesson().movetype == lesson.MoveType.Bezier)
end

function cases.aChartOfScripts()
  local chart = NotesInfo()
  chart:AddShortNote(ShortNote(DanceKeyIndex.DKI_Left1, 32, 1, 0, 0))
  chart:AddShortNote(ShortNote(DanceKeyIndex.DKI_Left1, 8, 1, 0, 0))
  chart:SetBreaks { BreakNote(40, 48, true) }
  chart:SortNotes()
  assert(chart:GetShorNotes()[1]:Line() == 8 and #chart:GetLongNotes() == 0)
  assert(chart:GetBreaks()[1]:IsShowTime())
end

function cases.aMisspeltNameIsTheCallers()
  refuses('script_offers', function() AskServer('CS_PacketItemEquipReq', { itemcod = 1 }) end)
  refuses('script_offers', function() AskServer 'CS_PacketItemEquip' end)
end

function cases.voiceSocket()
  local room, failure = Room(), nil
  room._udpClient = Qm.UDPClient()
  room._udpClient:StartReceive('127.0.0.1', 0, function() end, function(why) failure = why end)
  room._udpClient:Send('abc', 3)
  assert(failure:find 'send buffer fail')
end

function cases.resources()
  assert(Manager.LoadResourceDatas(Manager.DataPath .. 'NewResourceList.ab'):Count() > 0)
  assert(Manager.LoadResourceDatas(home .. '/no list') == nil)
  assert(Manager.ResourceList:Count() > 0 and Manager.StreamingResourceList:Count() > 0)
  assert(#Common.NewResourceDatas().Resources == 0 and Manager:GetResourceKey 'nothing' == nil)
  local key, template, all = Manager:GetResourceKey(pet)
  Game.Instance:StartRoutine(Loader.LoadOptionalResAsync(pet, 'Template', function(one) template = one end))
  Loader.LoadOptionalResAll(pet, function(assets) all = assets end)
  wait(function() return template and all end)
  Manager:AddResourceReference(key, template)
  assert(Manager:GetReferenceResource(key, 'Template') == template and #Manager:GetReferenceResources(key, 'Font') == 0)
  local state = Common.AssertBundleAsyncLoader()
  Game.Instance:StartRoutine(Manager:LoadAssetBundleAsync(key, state))
  wait(function() return state.assetBundle end)
  assert(not SevenZipHelper.DecompressFile(home .. '/nothing', home .. '/unpacked'))
end

function cases.smallHelpers()
  assert(CoordinateConver(nil, 960, 640):getPosition(4, 480, 320) == Vector3(0, 0, 0))
  assert(ObjectPool(newNode(), nil, 1):GetItem():IsActive())
  assert(Common.Base64Helper.EncodeBase64 'a' == 'YQ==' and Constants.Suffix_Length_Clone == 7)
  assert(Helper.Horizontal4Mobile(2) == 8 and Helper.GetElement(newNode(), 'no', 'UILabel') == nil)
  assert(Helper.GetItemNumStr(Item { BagType = 1 }, 3) == '3')
  assert(LocalConfigFile('none.csv'):GetCfg() and LocalDanceMovieConfigFile('none.csv'):GetCfg())
  assert(LuaManager.Instance:LoadConfigFile 'Throne' and LuaManager.Instance:Init "'Lua.Main'")
  assert(Game.currentFont == GameFonts.currentFont)
  assert(TrottingHorseLamp.Ins and TrottingHorseLamp.Ins == TrottingHorseLamp.Instance)
  assert(Client.Instance.tcpClient:IsConnected())
  assert(ResultCodes.Text(-77):find '-77' and ResultCodes.Text(1):find 'password')
  Debugger.Log('{0} of {1}', 1, 2)
end

function cases.theOwnRole()
  local role, heard = RoleManager.Instance:Self(), function() end
  local worn, moves = role.mRoleData.Avatar, role:Controller().onMove
  local hair, listeners = worn[2], #moves
  role:ChangePart(IndependentPart.Wing, 0)
  assert(worn[2] == hair)
  moves:Add(heard)
  assert(#moves == listeners + 1)
  moves:Remove(heard)
  assert(#moves == listeners)
  Game.Instance:StartGetGPS()
end

function cases.formsOfOneName()
  local songs, reached = MusicManager.Instance, nil
  local hot, ofGirls = songs:SearchSingSongs(2), songs:SearchSingSongs(Gender(Gender.Girl))
  assert(#hot > 0 and #ofGirls > 0)
  for _, song in ipairs(hot) do assert(song:Type() == 2) end
  for _, song in ipairs(ofGirls) do assert(song:Gender() == Gender.Girl) end
  assert(BmsData.GetChannel(DanceBmsChannel.Level8) == 8 and BmsData.GetChannel(SingBmsChannel.Level4) == 4)
  function RoomWindow:OnMenu() reached = true end
  local hall = WeddingWaitingWindow()
  hall:OnMenu()  -- without arguments: the overload of RoomWindow
  RoomWindow.OnMenu = nil
  destroy(hall)
  assert(reached)
  local panel = newNode()
  ThreeDUI.Instance:Add3DUI(panel)
  assert(panel:Parent() == ThreeDUI.Instance.node)
  assert(newNode():AddComponent('Stick'):GetTouchPos() and CoupleData.GetRoleData(7) == nil)
end

function cases.dressingByEachForm()
  local role = RoleManager.Instance:Self()
  local worn, hair = role.mRoleData.Avatar, role.shown[RolePart.Hair]
  local before = worn[RolePart.Hair + 1]
  role:ChangePart(RolePart.Hair, PrefabManager.Load('models/figure/parts/' .. Wardrobe.Find(hair)[1], role.node))
  assert(#role:PartsAt 'Hair' == 1)
  worn[RolePart.Hair + 1] = hair
  role:RemovePart(RolePart.Hair)
  assert(#role:PartsAt 'Hair' == 0 and worn[RolePart.Hair + 1] == 0)
  role:AddPart('Wing', newNode())
  role:RemovePart(IndependentPart.Wing)
  assert(#role:PartsAt 'Wing' == 0)
  role:ChangePet(Qm.PetInfo { itemcode = 3 })
  assert(role.wantedPet == 3)
  role:ChangePet(nil)
  assert(role.wantedPet == 0)
  worn[RolePart.Hair + 1] = before
  role:UpdateData(role.mRoleData)
  assert(#role:PartsAt 'Hair' == 1)

  local isHere, node = false, newNode()
  OptionalFiles.Fetch(node, Baby.PathOf(1), function(here) isHere = here end)
  wait(function() return isHere end)
  local baby = Baby.CreateBaby(BabyData(Qm.BabyInfo { id = 1, evol = 1, name = 'Pip' }), node, true)
  assert(NameBoardController.CreateNameBoard(baby))
  baby:AddPart('Wing', newNode())
  baby:RemovePart(BabyPart.Wing)
  destroy(node)
end

function cases.aTutorialOfSomebody()
  local lessons, me = DanceMovieMgr.Instance, RoleManager.Instance:SelfData()
  local info = Qm.PacketUserInfo { baseinfo = Qm.PacketBaseInfo { usersn = me.ID, nick = 'Somebody' } }
  lessons:ConverLocalRecordData(info)
  local recorded = GameRecordManager.Instance:GetRoomInfo(lessons:getSavePath())
  assert(recorded.players[1].baseinfo.nick == 'Somebody' or recorded.players[2].baseinfo.nick == 'Somebody')
  lessons:ConverLocalRecordData(info.baseinfo, {}, nil)
  refuses('PacketBaseInfo', function() lessons:ConverLocalRecordData(Qm.PacketSlotUserInfo {}) end)
end

function cases.propertiesBothWays()
  local sounds, bubble, friends = newNode():AddComponent 'EffectSource', newNode():AddComponent 'ChatCellBgs', SocialSystemMgr.Ins
  sounds.volume, sounds.mute, sounds.loop, bubble.flip = 0.25, true, true, true
  assert(sounds.volume == 0.25 and sounds.mute and sounds.loop and bubble.flip)
  local gods, fans = friends:myGod(), friends:myFans()
  friends.myGod, friends.myFans = 3, 4
  assert(friends:myGod() == 3 and friends:myFans() == 4)
  friends.myGod, friends.myFans = gods, fans
  local tables, lessons = DataManager.Instance, DanceMovieMgr.Instance
  assert(tables.danceSongDatas == tables._danceSongDatas and tables.guildRightDatas)
  lessons.isqiangzhiyindao = true
  assert(lessons._isqiangzhiyindao)
  lessons.isqiangzhiyindao = false
end

function cases.whatScriptsMakeIsShared()
  local window, reel = LuckyDrawWindow(), LotteryRollBorad()
  window.One, window.Two = reel, reel
  assert(window.One == reel and window.Two == reel)
  destroy(reel)
  assert(reel.m_RollPos == 0)  -- still readable: the window holds the reel
  destroy(window)
  wait(0.1)
  assert(not pcall(function() return reel.m_RollPos end))  -- the script's reference is dead
  local gamers, list = GuildBattleGamersListWindow(), TableView.ScrollList()
  gamers._table = list
  destroy(gamers)
  destroy(list)
  CopyStreamingAssets.mCopyingThreads = { CopyStreamingAssetsThread() }  -- destroyed at exit, after the last frame
end

function cases.equality()
  local guild, room = ChatChannel.Guild, ChatChannel.Room
  assert(ChatChannelType(guild, room) == ChatChannelType(room, guild) and ChatChannelType(guild) ~= ChatChannelType(room))
  assert(GiftEffectData('stars', true) == GiftEffectData('stars', true))
  assert(GiftEffectData('stars', true) ~= GiftEffectData('stars', false))
  local gift = GiftItem { Effect = GiftEffectData('stars', true) }
  assert(gift.Effect == gift.Effect and gift.Effect == GiftEffectData('stars', true))
  assert(Qm.PacketBaseInfo {} ~= Qm.PacketBaseInfo {})  -- messages compare by identity
  local one, other = GuildWindow(), GuildWindow()
  local rows = one.allGuildList
  assert(rows == one.allGuildList and rows ~= other.allGuildList)  -- each window has its own list
  destroy(one)
  assert(rows ~= other.allGuildList)
  destroy(other)
end

-- Scripts can fill the fields that their replacements of functions need.
function cases.fieldsOfSuppliedBodies()
  local guilds = GuildWindow()
  assert(guilds.otherGuilds == nil and guilds.members == nil and #guilds.allGuildList == 0)
  guilds.otherGuilds = { Qm.GuildLiteInfo { guildid = 7 } }
  guilds.otherGuilds:Add(Qm.GuildLiteInfo { guildid = 8 })
  assert(#guilds.otherGuilds == 2 and guilds.otherGuilds[2].guildid == 8)
  local win = LotteryHorseLampMsg(Qm.LotteryLog { nick = 'Mia', viplevel = 2, itemcode = BagDataManager.Instance:GetAllBagItems()[1].ID })
  assert(win:VipLv() == 2 and win:Msg():find 'Mia')
  assert(GuildManager.CREATE_LEVEL == 1 and GuildManager.CHANGE_NAME_CARD_ID == 100033 and GuildManager.CHANGE_NAME_SHOP_ID == 1100033)
  assert(GuildManager.CHANGE_NAME_CARD_PRICE == 100 and GuildManager.CONTRIBUTE_MAX_COUNT == 1 and GuildManager.GUILD_EXPAND_COST == 10)
  assert(GuildManager.Instance:MemberMaxNormalLevel() > 0 and PetWindow.MATERIAL_ITEM_CODE == 100201)
  assert(math.abs(Baby.BLINK_QUATER_TIME - 0.1) < 1e-6 and Baby.BLINK_LOOP_TIME == 3)
  destroy(guilds)
  assert(LoversTreeMgr.UITag.WeddingRoom == UITag.WeddingRoom and CoupleChangeRingWindow.ClickType.Use == 1)
  assert(Guide2Window.SelectMode.Circle == 3 and Guide2Window.ArrowDirection.DOWN == 2 and WaWaJiWindow.ZhuaZiDir.NoMove == 4)
  local chart, self = OsuData(), RoleManager.Instance:Self()
  chart.mNotes:Add(OsuNote { noteLine = 2 })
  assert(chart:Notes()[1]:Line() == 2 and #Room().positions == 4 and self.Mount == self.mMount)
end

function cases.constants()
  assert(RoleMotion.WALK == 'walk' and ItemDataManager.Face_Boy == 1000)
  refuses('is a constant', function() RoleManager.TOTAL_PARTS_COUNT = 1 end)
end

function cases.theEngine()
  assert(Screen.Width() > 0 and not Scenes.IsLoading() and not Physics.Cast(Vector3(0, 900, 0), Vector3(0, 1, 0)))
  local box, reached = newNode(), nil
  Tween.Move(box, Vector3(0, 2, 0), 0.2):With(Ease.OutBack):Then(function() reached = box.localPosition.y end)
  wait(function() return reached end)
  assert(reached == 2)
end

function cases.waits()
  local counted, repeated
  CountDown.Begin(newNode(), 0.1, function() counted = true end)
  RepeatActionDone.Add(newNode(), function(count) repeated = count end, 0.1)
  wait(CoroutineTimeManager.Instance[0.3])
  wait(Moment.EndOfFrame)
  assert(counted and repeated > 0)
end

function cases.replacing()
  function DirContainer:photo() return 'elsewhere' end
  assert(DirContainer.Instance:photo() == 'elsewhere')
  DirContainer.photo = nil
  assert(DirContainer.Instance:photo() ~= 'elsewhere')
  for _, method in ipairs { 'LuaManager.StartUpdate', 'LuaCallHostFunctions.SendBuffer', 'ChildWindow.OnOpen',
                            'Stick2.OnDestroy', 'DanceAnimator.Wake' } do
    local class, name = method:match '(.*)%.(.*)'
    _G[class][name] = function() end
    _G[class][name] = nil
  end
end

-- Each numbered text must keep its count of placeholders.
function cases.numberedTexts()
  for text, values in pairs { [2207] = 2, [2438] = 2, [2488] = 1, [4269] = 0, [4317] = 0, [6001] = 1, [8085] = 1, [9129] = 0,
                              [9351] = 2 } do
    local given = {}
    for place = 1, values do given[place] = place end
    assert(not Text(text, table.unpack(given)):find '{%d', text)
  end
end

function cases.timesOfWishes()
  local pool, told = WishPoolWindow(), {}
  for _, seconds in ipairs { 59, 119, 86399, 90000 } do table.insert(told, pool:GetTimeText(seconds)) end
  assert(table.concat(told, ', ') == ', 1 min, 23 h, For 1 day', table.concat(told, ', '))
end

function cases.thingsToMake()
  assert(ItemPetInfo(PrefabManager.Load('UI/items/PetCell', newNode())):GetChild 'equiped')
  local calls = 0
  local count = UpdateCountDown(1, function() calls = calls + 1 end)
  assert(not count:update() and calls == 0 and count:update() and calls == 1)
  assert(ChatRecordWindow.RecordType.Custom == 1)
end

-- Scripts may call OnEnable on components of inactive nodes.
function cases.enabledByHand()
  for _, kind in ipairs { 'Camera', 'MeshRenderer', 'ClipPlayer', 'Animator', 'WordCover', 'Panel', 'Sprite' } do
    local node = newNode()
    node:SetActive(false)
    node:AddComponent(kind):OnEnable()
    destroy(node)
  end
  wait(0.1)
end

function cases.emptiedLists()
  local node = newNode()
  node:AddComponent 'MeshRenderer'
  local animation = node:AddComponent 'TextureAnimation'
  animation.frameRate, animation.texures = 50, { Screen.Copy(), Screen.Copy() }
  wait(0.1)
  animation.texures = {}
  wait(0.1)
end

function cases.cellsThatNobodyKeeps()
  for _, kind in ipairs { StarRewardItem, DanceSongItem } do
    local node = newNode()
    PrefabManager.CreateEmptyObject('StarRoot', Vector3(0, 0, 0)):SetParent(node)
    kind(node)
    collectgarbage()
    node:GetComponent 'Listener':OnClick()
  end
  local list = PrefabManager.Load('UI/couples/wedding/WeddingRoomList', newNode())
  local row = list:Find 'Mask/Scroll View/Container/Element'
  WeddingRoomList.Element():setObject(row)
  collectgarbage()
  row:GetComponent 'Listener':OnClick()
end

function cases.pagesThatNobodyKeeps()
  local function open(tab)
    local page = tab.make(PrefabManager.Load(tab.template, newNode()))
    local show = tab.feed or page.SetData
    show(page, RoleManager.Instance:SelfData())
    page:Open()
  end
  for _, tab in ipairs(PersonalTabs) do open(tab) end
  collectgarbage()
  wait(4.1)  -- the tabs send requests every four seconds
end

function cases.aNameWithoutItsBoard()
  RoleManager.Instance:Self():NameBoard().nameLabel.node:SetParent(nil)
  wait(0.1)
end

return cases
