// Messages between sign-in and rooms: channels, the own player, invitations, notices.
#include "client/core/client_msg_dispatcher.hpp"
#include "client/core/helper.hpp"
#include "client/core/os_operate_cmd.hpp"
#include "client/core/upstairs.hpp"
#include "client/model/babies/baby_manager.hpp"
#include "client/model/chat/chat_manager.hpp"
#include "client/model/couples/lovers_tree_mgr.hpp"
#include "client/model/friends/social_system_mgr.hpp"
#include "client/model/guide/guide_manager.hpp"
#include "client/model/guilds/guild_manager.hpp"
#include "client/model/house/couple_house.hpp"
#include "client/model/items/item_data_manager.hpp"
#include "client/model/media/web_file_operate.hpp"
#include "client/model/pets/pet_manager.hpp"
#include "client/model/platform/ali_collection.hpp"
#include "client/model/platform/device_services.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/model/rooms/room.hpp"
#include "client/model/session/answer_watch.hpp"
#include "client/model/session/game_net_handler.hpp"
#include "client/model/session/notice_msg_mgr.hpp"
#include "client/model/songs/music_manager.hpp"
#include "client/model/tasks/task_manager.hpp"
#include "client/model/voice/audio_tool.hpp"
#include "client/net/client.hpp"
#include "client/net/request_number.hpp"
#include "client/protocol/head_icon.hpp"
#include "client/protocol/messages/account.hpp"
#include "client/protocol/messages/couple_house.hpp"
#include "client/protocol/messages/invitations.hpp"
#include "client/protocol/messages/lobby.hpp"
#include "client/protocol/messages/rooms.hpp"
#include "client/protocol/messages/voice.hpp"
#include "client/ui/boxes/box.hpp"
#include "client/ui/overlay/red_dot_manager.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "client/ui/ui_manager.hpp"
#include "engine/device/settings.hpp"

using namespace Qm;

namespace {

constexpr int kNews = 366, kPhoneBound = 488, kPhoneNotBound = 489;

bool CheckResult(ret_error_code result) { return Helper::CheckServerErrorCode(result); }

bool IsOpen(std::initializer_list<const char*> windows) {
  return std::any_of(windows.begin(), windows.end(), [](const char* name) {
    const auto window = UIManager::GetWindow(name);
    return window && window->IsOpen();
  });
}

bool IsInForcedGuide() { return GuideManager::Instance().IsForceGuiding(); }

}  // namespace

// Channels and the lobby

void GameNetHandler::ChangeChannelReq(int channel, bool force) {
  SCRIPTED(GameNetHandler, ChangeChannelReq, channel, force);
  Client::Send<CS_PacketChannelenterReq>([&](auto& request) {
    request.channelno = channel;
    request.force = force;
  });
}

void GameNetHandler::GetChannelListReq() {
  SCRIPTED(GameNetHandler, GetChannelListReq);
  Client::Send<CS_PacketChannellistReq>();
}

void GameNetHandler::GetUserListReq() {
  SCRIPTED(GameNetHandler, GetUserListReq);
  Client::Send<CS_PacketUserlistReq>();
}

void GameNetHandler::EnterChannelRes(const Bytes& stream) {
  SCRIPTED(GameNetHandler, EnterChannelRes, stream);
  auto answer = Message::Read<CS_PacketChannelenterRes>(stream);
  if (!CheckResult(answer->res)) return;
  // Stores the new channel and keeps the old one in `before`, which the comparison and the request
  // below need. A `before` of 0 means that no channel was known yet, so there is none to return
  // to.
  const int before = std::exchange(RoleManager::Instance().Channel, answer->channelno);
  const bool isBack = isEntering && isInGame;  // reconnected: return to the channel
  if (isBack && before && before != answer->channelno) ChangeChannelReq(before, false);
  // Renewed with each successful channel change. If the device clock reads 1000 and the server
  // sends 940, the difference is 60; ten seconds later ServerSynchroTime computes 1010 - 60 = 950.
  channelClock = Time::Real() - answer->tick;
  GetChannelListReq();
}

// A planet is a group of adjacent channels; a channel's name is its planet plus its number there.
void GameNetHandler::GetChannelListRes(const Bytes& stream) {
  SCRIPTED(GameNetHandler, GetChannelListRes, stream);
  auto answer = Message::Read<CS_PacketChannellistRes>(stream);
  auto& roles = RoleManager::Instance();
  totalchanneluser = 0;
  roles.newerLevel = answer->newerlevel;
  roles.newerChannels.clear();
  roles.channelNames.clear();
  // Planets and channels are walked side by side in one pass, so both lists must come in ascending
  // channel order. `number` counts channels within the current planet, `position` counts them in
  // the whole list.
  auto planet = answer->planet.begin();
  int number = 0, position = 0;
  for (auto& channel : answer->channelinfo) {
    // Negative counts add nothing, and the sum stops at INT32_MAX instead of overflowing: with
    // 2147483000 already counted, a channel with 1000 players adds 647.
    totalchanneluser += std::clamp(channel->curuser, 0, INT32_MAX - totalchanneluser);
    // The first `newerchannelcnt` entries of the list are the newer channels, whatever their
    // numbers or planets. `position` must therefore advance before the `continue`s below.
    if (position++ < answer->newerchannelcnt) roles.newerChannels.push_back(channel->channelno);
    // The test for an empty planet list has to come first, since `planet` would then be the end
    // iterator. Channels numbered below the current planet's start get no name.
    if (answer->planet.empty() || channel->channelno < (*planet)->startchannelno) continue;
    // For a planet "Rose" with channels 11 to 13, channel 11 becomes "Rose1", 12 "Rose2" and 13
    // "Rose3". The exact end number, 13, then moves on to the next planet, where numbering starts
    // again at 1.
    roles.channelNames[channel->channelno] = Format("{0}{1}", (*planet)->name, ++number);
    if (channel->channelno != (*planet)->endchannelno) continue;
    number = 0;
    if (++planet == answer->planet.end()) break;
  }
}

int GameNetHandler::ServerSynchroTime() {
  SCRIPTED(GameNetHandler, ServerSynchroTime);
  // Until the first channel answer `channelClock` is 0, so this is the device's own time. The cast
  // drops fractions of a second.
  return static_cast<int>(Time::Real() - channelClock);
}

void GameNetHandler::RequestAccountInfos() {
  SCRIPTED(GameNetHandler, RequestAccountInfos);
  // Skipped when the data are only reloaded during the game. It has to precede GetSelfUserInfoReq,
  // which sends its request under a new RequestNumber.
  if (!isInGame) RequestNumber::Forget();
  PetManager::Instance().petInfoReq();
  BabyManager::Instance().Init();
  GuildManager::Instance().MyInfoReq();
  TaskManager::Instance().GetTaskInfos();
  GuideManager::Instance().GetGuideInfoReq();
  GetSelfUserInfoReq();
  // On the way into the game the own player's data are essential, so OnEntryTimeout is registered
  // in case they don't arrive. A reload during the game does without it.
  if (!isInGame)
    AnswerWatch::Instance().Await<CS_PacketUserinfoSelfRes>({this, &GameNetHandler::OnEntryTimeout});
  GetInviteMaskReq();
}

void GameNetHandler::EnterToLobby(bool changeScene) {
  SCRIPTED(GameNetHandler, EnterToLobby, changeScene);
  // From here on EnterChannelRes can treat a new entry as a reconnection, QieHouTai checks the
  // connection on return, and RequestAccountInfos runs without its entry watch.
  isInGame = true;
  SocialSystemMgr::Ins().isentergame = true;
  SocialSystemMgr::Ins().SendFriendListReq();
  SocialSystemMgr::Ins().SendBlackFriendListReq();
  ChatManager::Instance().SendChatLeaveMsgReq();
  SocialSystemMgr::Ins().SendSetPosReq();
  // Set before Init, so that anything Init logs also reaches AudioToolLog.
  AudioTool::Log = {this, &GameNetHandler::AudioToolLog};
  AudioTool::Init();
  RedDotManager::Instance().GetAllRedPoint();
  MusicManager::Instance().GetStarInfoReq();
  LoversTreeMgr::Ins().Init();
  OnGetAmIZhuboReq();
  GetWeddingRooms();
  WebFileOperate::Instance().sendPHPUrlReq();
  Upstairs::FetchAdverts();
  SystemLoading::HideSystemLoading();
  // Without a scene change, ChangeSceneFinish isn't called from here, so the system notice isn't
  // requested and CommunityWindow isn't opened.
  if (changeScene) Upstairs::ChangeScene("Community", {this, &GameNetHandler::ChangeSceneFinish}, 1);
}

void GameNetHandler::ChangeSceneFinish() {
  SCRIPTED(GameNetHandler, ChangeSceneFinish);
  Client::Send<CS_PacketSystemNoticeReq>();
  UIManager::OpenWindow("CommunityWindow");
}

void GameNetHandler::GetSystemNoticeRes(const Bytes& stream) {
  SCRIPTED(GameNetHandler, GetSystemNoticeRes, stream);
  // While one of these guide windows is open the notice is dropped, not postponed: nothing here
  // stores it or asks for it again.
  if (IsOpen({"GuideStartWindow", "GuideWindow", "Guide2Window"})) return;
  auto answer = Message::Read<CS_PacketSystemNoticeRes>(stream);
  if (!answer->notice.empty()) Box::Tell(kNews, answer->notice);
}

void GameNetHandler::GetWeddingRooms() {
  SCRIPTED(GameNetHandler, GetWeddingRooms);
  Client::Send<CS_PacketRoomKindInfoReq>();
}

void GameNetHandler::OnGetWeddingRooms(const Bytes& stream) {
  SCRIPTED(GameNetHandler, OnGetWeddingRooms, stream);
  if (auto self = RoleManager::Instance().SelfData())
    self->mWeddingRoom = Message::Read<CS_PacketRoomKindInfoRes>(stream)->roomkind;
}

// The own player

void GameNetHandler::GetSelfUserInfoReq() {
  SCRIPTED(GameNetHandler, GetSelfUserInfoReq);
  const RequestNumber one;  // finds out early whether this server echoes request numbers
  Client::Send<CS_PacketUserinfoSelfReq>();
}

void GameNetHandler::GetSelfUserInfoRes(const Bytes& stream) {
  SCRIPTED(GameNetHandler, GetSelfUserInfoRes, stream);
}

void GameNetHandler::CreateRoleReq(std::string name, int gender, int skin, std::vector<int> items,
                                   int birthday, int constellation, std::string location,
                                   std::string invitemask) {
  SCRIPTED(GameNetHandler, CreateRoleReq, name, gender, skin, items, birthday, constellation, location,
           invitemask);
  constexpr int kBoy = 2, kGirl = 4;  // head icons for avatars without hair
  Client::Send<CS_PacketCreateCharReq>([&](auto& request) {
    request.nick = name;
    request.gender = static_cast<GENDER>(gender);
    request.icon = request.gender == GENDER::GENDER_MALE ? kBoy : kGirl;
    // Zeros in `items` are empty places and must be skipped before the lookup, whose result is
    // used without a null test: the other numbers have to be known items. If several are hair, the
    // last one decides the icon.
    for (int item : items)
      if (item && ItemDataManager::Instance().GetItem(item)->Site == static_cast<int>(RolePart::Hair))
        request.icon = Likeness::IconOf(item, skin);
    // Sends only the real items, in their order: {0, 12, 0, 34} becomes {12, 34}.
    std::copy_if(items.begin(), items.end(), std::back_inserter(request.defaultavatar),
                 [](int item) { return item != 0; });
    request.birthday = birthday;
    request.constellation = constellation;
    request.location = location;
    request.skin = skin;
    request.invitemask = invitemask;
  });
}

void GameNetHandler::CreateRoleRes(const Bytes& stream) {
  SCRIPTED(GameNetHandler, CreateRoleRes, stream);
  if (!CheckResult(Message::Read<CS_PacketCreateCharRes>(stream)->res)) return;
  RequestAccountInfos();
  AliCollection::createRoleTag = true;
}

void GameNetHandler::NoticeUpdateInfoRes(const Bytes& stream) {
  SCRIPTED(GameNetHandler, NoticeUpdateInfoRes, stream);
  auto info = Message::Read<CS_PacketUpdateInfoRes>(stream)->updateinfo;
  auto self = RoleManager::Instance().SelfData();
  // Updates that arrive before the own player is known are dropped. As this comes before the
  // exchange, such an update doesn't use up `ignoreGoldChange`.
  if (!info || !self) return;
  // Reads and clears the flag in one step, so it holds for one update. If 500 gold is displayed
  // and the server sends 800, the 800 is replaced by 500 here; the next update counts again.
  if (std::exchange(ignoreGoldChange, false)) info->gcash = self->Gold;
  auto& events = ClientMsgDispatcher::Instance();
  // Must compare before UpdateUpdateInfo gets the new values. Level 0 doesn't count as a known
  // level: going from 0 to 5 is no level-up, going from 4 to 5 is.
  if (self->Level > 0 && self->Level < info->level) {
    if (Room::IsGaming())
      RoleManager::Instance().isLevelUp = true;
    else
      events.Dispatch(MH_RoleInfo, MA_RoleLevelUp, {info->level});
  }
  // Comes before both events below, so that their listeners find the new values.
  self->UpdateUpdateInfo(info);
  events.Dispatch(MH_RoleInfo, MA_Refresh, {});
  events.Dispatch(MH_RoleInfo, MA_GetInfo, {info->tili, info->tilinextsec});
}

void GameNetHandler::NoticeBagChangedRes(const Bytes& stream) {
  SCRIPTED(GameNetHandler, NoticeBagChangedRes, stream);
  GetSelfUserInfoReq();
  if (std::string tip; !GuideManager::Instance().CheckCanOpenWindow("PetWindow", tip))
    PetManager::Instance().petInfoReq();
}

void GameNetHandler::OnGetAmIZhuboReq() {
  SCRIPTED(GameNetHandler, OnGetAmIZhuboReq);
  Client::Send<CS_PacketAmIZhuboReq>();
}

void GameNetHandler::OnGetAmIZhuboRes(const Bytes& stream) {
  SCRIPTED(GameNetHandler, OnGetAmIZhuboRes, stream);
  auto answer = Message::Read<CS_PacketAmIZhuboRes>(stream);
  RoleManager::Instance().mMyAnchorInfo = answer->iszhubo ? answer->anchorinfo : nullptr;
}

void GameNetHandler::BindPhoneNumber() {
  SCRIPTED(GameNetHandler, BindPhoneNumber);
  // The reply comes later, through the callback. If it is "0", BindPhoneNumberRes tells the
  // server, and only the server's answer in OnBindPhoneRes marks the number as bound. Replies
  // other than "0" and "1" have no effect.
  ExcuNativeInterface::ExcuNative(OSOperateCmd::BindPhoneNumber(),
                                  {this, &GameNetHandler::BindPhoneNumberRes});
}

void GameNetHandler::BindPhoneNumberRes(ExcuNativeInterface::Reply reply) {
  SCRIPTED(GameNetHandler, BindPhoneNumberRes, reply);
  if (reply["res"] == "0") Client::Send<CS_PacketBindMobileReq>();
  if (reply["res"] == "1") TopUI::Instance().ShowTip(kPhoneNotBound);
}

void GameNetHandler::OnBindPhoneRes(const Bytes& stream) {
  SCRIPTED(GameNetHandler, OnBindPhoneRes, stream);
  RoleManager::Instance().isBindPhoneNumber = true;
  TopUI::Instance().ShowTip(kPhoneBound);
  ClientMsgDispatcher::Instance().Dispatch(MH_BindPhone, MA_Hide);
}

void GameNetHandler::GetInviteMaskReq() {
  SCRIPTED(GameNetHandler, GetInviteMaskReq);
  Client::Send<CS_PacketInviteMaskReq>();
}

void GameNetHandler::OnInviteMaskRes(const Bytes& stream) {
  SCRIPTED(GameNetHandler, OnInviteMaskRes, stream);
  RoleManager::Instance().inviteMask = Message::Read<CS_PacketInviteMaskRes>(stream)->mask;
}

// Rooms, invitations and other messages

void GameNetHandler::EnterRoomReq(int roomno, std::string passwd) {
  SCRIPTED_STATIC(GameNetHandler, EnterRoomReq, roomno, passwd);
}

void GameNetHandler::EnterRoomReq(int roomno, std::string passwd, int roomkind, int songid) {
  SCRIPTED_STATIC(GameNetHandler, EnterRoomReq, roomno, passwd, roomkind, songid);
}

void GameNetHandler::EnterRoomReq(int roomno, std::string passwd, bool knowpwd, int roomkind, int songid) {
  SCRIPTED_STATIC(GameNetHandler, EnterRoomReq, roomno, passwd, knowpwd, roomkind, songid);
}

void GameNetHandler::EnterRoomRes(const Bytes& stream) { SCRIPTED(GameNetHandler, EnterRoomRes, stream); }
void GameNetHandler::CreateRoomRes(const Bytes& stream) { SCRIPTED(GameNetHandler, CreateRoomRes, stream); }

void GameNetHandler::InviteReq(std::vector<int> targetsn) {
  SCRIPTED(GameNetHandler, InviteReq, targetsn);
  Client::Send<CS_PacketInviteReq>([&](auto& request) { request.targetsn = targetsn; });
}

void GameNetHandler::InviteRes(const Bytes& stream) {
  SCRIPTED(GameNetHandler, InviteRes, stream);
  auto invitation = Message::Read<CS_PacketInviteRes>(stream);
  // `roominfo` is tested first because the last test reads it, and because NoticeMsgMgr later
  // takes the sender from it without a test of its own.
  if (!invitation->roominfo || Settings::GetInt("RefuseInvite") == 1 ||
      SocialSystemMgr::Ins().IsBlack(invitation->roominfo->mastersn))
    return;
  // NoticeMsgMgr relies on this layout: the arrival time at 0, from which it reckons the expiry,
  // and the message at 1. It keeps one notice per kind, so a newer invitation replaces a waiting
  // one.
  NoticeMsgMgr::Ins().add(NoticeClassName::CS_PacketInviteRes,
                          Args{static_cast<float>(Time::Real()), invitation});
}

void GameNetHandler::QieHouTai(bool flag) {
  SCRIPTED(GameNetHandler, QieHouTai, flag);
  if (!flag) {
    // `flag` is false on return to the foreground. With one of these windows open, neither the
    // connection check nor the message to the server follows.
    if (IsOpen({"SdkFirstWindow", "LoginWindow", "LaunchWindow", "ConnectServerWindow"})) return;
    if (isInGame) CheckIsConnect();
  }
  // Sent in both directions, but only from inside a room and outside the forced guide.
  if (Room::CurrentRoom() && !IsInForcedGuide())
    Client::Send<CS_PacketHoutaiReq>([&](auto& request) { request.houtai = flag; });
}

void GameNetHandler::GoToPlayerRoom(std::vector<int> usersn) {
  SCRIPTED(GameNetHandler, GoToPlayerRoom, usersn);
  UIManager::OpenWindow("GoToFriendRoomWindow", {Value(usersn)});
}

void GameNetHandler::GoToPlayerRoom(bool haspwd, std::vector<int> usersn) {
  SCRIPTED(GameNetHandler, GoToPlayerRoom, haspwd, usersn);
  UIManager::OpenWindow("GoToFriendRoomWindow", {Value(usersn), haspwd});
}

void GameNetHandler::OnCoupleOnlineNotice(const Bytes& stream) {
  SCRIPTED(GameNetHandler, OnCoupleOnlineNotice, stream);
  if (!Room::IsGaming() && !LoversTreeMgr::Ins().couplename().empty())
    UIManager::OpenWindow("CoupleOnlineTip");
}

void GameNetHandler::OnEnterCoupleHouseRes(const Bytes& stream) {
  SCRIPTED(GameNetHandler, OnEnterCoupleHouseRes, stream);
  auto answer = Message::Read<CS_PacketBabyInRoomRes>(stream);
  if (!answer->inRoom || answer->usersn != RoleManager::Instance().UID()) return;
  auto house = std::make_shared<CoupleHouse>();
  // Replaces the earlier house on each entry, and comes before SetRoleList, so that the house is
  // already current while its players are set.
  CoupleHouse::SetCurrentHouse(house);
  house->SetRoleList(answer->userinfo);
  BabyManager::GetBabyInfo();
}

void GameNetHandler::OnHenFuRes(const Bytes& stream) { SCRIPTED(GameNetHandler, OnHenFuRes, stream); }

void GameNetHandler::AudioToolLog(std::string text) {
  SCRIPTED(GameNetHandler, AudioToolLog, text);
  LogInfo("AudioTool: " + text);
}
