-- Enters the game once the server's tables are there.

-- Tells why the server refuses. At the sign-in in a box, unless one is open; during the game in a short hint, so
-- that the reconnect window stays and nothing covers a round.
function GameNetHandler:TellWhyNobodyEnters(result)
  local isRead = not self.isInGame and Qm.UIManager.OpenWindow('MessageBoxWindow2', { ResultCodes.Text(result) })
  if not isRead then Helper.CheckServerErrorCode(result) end
end

-- Runs when all tables are there: after entering a server, or because they have changed during the game.
function GameNetHandler:CheckFileFinish()
  for _, name in pairs(self.tableNames) do DataManager.Instance:LoadServerTable(name) end
  NewRows.Drop()
  MusicManager.Instance:InitDatas()
  Prices.Take()
  if not self.isEntering then return end
  self.isEntering = false
  if self.createRole then
    Qm.UIManager.OpenWindow('CreateRoleWindow', {})
  elseif self.isInGame then  -- reconnected
    self:RequestAccountInfos()
    WebFileOperate.Instance:sendPHPUrlReq()  -- a restarted server has lost the tickets for uploads
    ChatManager.Instance:SendChatLeaveMsgReq()  -- private messages sent meanwhile
    LoversTreeMgr.Ins:GameEnterForward()  -- news of letters and couples
    MusicManager.Instance:GetStarInfoReq()  -- stars won meanwhile
    self:OnGetAmIZhuboReq()  -- whether the sixth star has brought a studio
    local people = SocialSystemMgr.Ins
    people:SendFriendListReq()  -- players whom the player follows or blocks by now
    people:SendBlackFriendListReq()
    people.sendPosX = 0 / 0  -- forgets the sent place, which the server keeps per connection
    people:SendSetPosReq()
    Raise(MsgHandle.MH_Reconnect, MsgAction.MA_Refresh, 0.0, true)
  else
    self:RequestAccountInfos()
  end
end

-- Completes the player's own record before others are notified of it. The first one after the sign-in opens the
-- town square, unless the platform's sign-in window does.
function GameNetHandler:GetSelfUserInfoRes(stream)
  local info = Messages.Read('CS_PacketUserinfoSelfRes', stream).userinfo
  if not info then return end
  local roles = RoleManager.Instance
  roles:SetSelf(info.baseinfo.usersn, self.username)
  local known = roles:SelfData()
  local before = known and known.Level or 0
  roles:SetSelfData(roles:CheckRoleData(info))
  local level = roles:SelfData().Level
  if before > 0 and before < level then  -- a level reached while offline
    Winnings.Tell('RoleLevelUpWindow', { level, {}, 0, before })
  end
  if Settings.GetInt('GUEST', 0) == 1 then Settings.SetText('GUEST_NICK', info.baseinfo.nick) end  -- for the welcome
  OwnThings.Take(info.iteminfo)
  TownNews.Tell()
  DanceMovieMgr.Instance:MinePacketUserInfoRecv(info)
  ShowOwnName()
  if not self.isInGame then Goods.SortFirstShelf() end
  local signIn = Qm.UIManager.GetWindow 'SdkFirstWindow'
  if not self.isInGame and not (signIn and signIn:IsOpen()) then self:EnterToLobby(true) end
end
