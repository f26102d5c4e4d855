// Into a room and out of it: making one, entering, being invited, leaving, losing the line.
#include "client/protocol/messages/rooms.hpp"
#include "client/protocol/messages/voice.hpp"
#include "server/core/results.hpp"
#include "server/couples/weddings.hpp"
#include "server/guilds/battle/battles.hpp"
#include "server/karaoke/anchors.hpp"
#include "server/player/channels.hpp"
#include "server/rooms/choices.hpp"
#include "server/rooms/rounds.hpp"
#include "server/social/relations.hpp"

namespace Server {

using namespace Qm;
using enum ret_error_code;
using enum ROOMKIND;

namespace {

constexpr double kSeatIsKept = 15;  // seconds, for one who loses the line in a round
constexpr std::size_t kMostInvited = 20;

struct LostLines {
  std::map<int, int> count;  // by player: tells one absence from the next
};

bool IsPrivate(const Room& room) {
  return room.info.roomkind == ROOMKIND_LADDER || room.info.roomkind == ROOMKIND_CHALLENGE ||
         room.info.roomkind == ROOMKIND_GUILDBATTLE;
}

void ChooseDance(Session& player, const CS_PacketRoomCreateReq& request, PacketRoomInfo& settings) {
  int mode = static_cast<int>(request.gamemode) % kModesInFamily;
  Require(request.teammode >= kNoTeams && request.teammode <= kCouples, ERROR_OPERATE_FAILED);
  settings.teammode = request.teammode;
  settings.gamemode = static_cast<GAMEMODE>(request.teammode * kModesInFamily + mode);
  Require(Choices::IsDanceMode(settings.gamemode), ERROR_OPERATE_FAILED);
  settings.musicid = Choices::Song(player.server, request.musicid, mode)
                         ? request.musicid
                         : Choices::DrawSong(player.server, mode);
  settings.randmusic = request.randmusic;
  settings.diff = std::clamp(request.musicdiff, Choices::kEasy, Choices::kHard);
  settings.wutai = request.wutai ? request.wutai : settings.stageid;
  Require(Choices::MayUseStage(player, request.roomkind, settings.wutai), ERROR_OPERATE_FAILED);
}

// The other kinds are opened by their features, for those who have the right.
void Create(Session& player, const CS_PacketRoomCreateReq& request, CS_PacketRoomCreateRes& answer) {
  constexpr int kFirstStage = 1;
  if (request.roomkind == ROOMKIND_ANCHOR) {
    answer.roominfo = Rooms::Info(Anchors::OpenRoom(player));
    return;
  }
  if (Weddings::IsKind(request.roomkind)) {
    answer.roominfo = Rooms::Info(Weddings::OpenRoom(player, request));
    return;
  }
  const bool isVip = Players::Base(player.server, player.usersn).vip > 0;
  Require(Choices::IsName(request.roomname) && Choices::IsPassword(request.passwd), kTextNotAllowed);
  PacketRoomInfo settings;
  settings.roomname = request.roomname;
  settings.roomkind = request.roomkind;
  settings.stageid = request.stage ? request.stage : kFirstStage;
  settings.randstage = request.randstage;
  Require(Choices::MayUseStage(player, request.roomkind, settings.stageid), ERROR_OPERATE_FAILED);
  Require(isVip || !request.bigktv, ERROR_OPERATE_FAILED);
  switch (request.roomkind) {
    case ROOMKIND_NORMAL:
    case ROOMKIND_CHALLENGE:
      ChooseDance(player, request, settings);
      break;
    case ROOMKIND_GUILDBATTLE:
      Battles::ChooseDance(player, request, settings);
      break;
    case ROOMKIND_KTV:
      settings.gamemode = GAMEMODE::SINGLE_GAMEMODE_KSONG;
      settings.diff = Choices::kEasy;
      break;
    case ROOMKIND_SNS:
      settings.stageid = Choices::SocialStage(player.server);
      break;
    default:
      throw Refusal(ERROR_OPERATE_FAILED);
  }
  Room& room = Rooms::Open(player.server, Place::Of(player), settings, request.bigktv);
  Rooms::Lock(room, request.passwd);
  Rooms::Seat(room, player, 0);
  answer.roominfo = Rooms::Info(room);
}

void ComeBack(Room& room, Session& player) {
  room.sessions[room.SlotOf(player.usersn)] = &player;
  player.room = room.Number();
  if (player.channel != room.place.channel) Channels::Enter(player, room.place.channel);
  player.After(0, Rounds::CatchUp);  // behind the answer
}

void ComeIn(Room& room, Session& player, const std::string& password) {
  const bool isHost = Weddings::IsHost(room, player.usersn);
  const bool isInvited = isHost || room.invited.contains(player.usersn);
  // The stand-in says "I am expected". So nobody comes back to a strange room that has got the old number.
  const bool hasKey = password == room.password || (room.password.empty() && password != kLocked);
  Players::Base(player.server, player.usersn);
  const bool returns = isInvited && password == kLocked;  // on a new line, which begins in any channel
  if (returns && player.channel != room.place.channel) Channels::Enter(player, room.place.channel);
  Require(room.place == Place::Of(player), ERROR_ROOMENTER_NOT_RIGHT_LOCATION);
  Require(isInvited || !IsPrivate(room), ERROR_ROOMENTER_FIELD_NOT_EXIST);
  Require(isHost || IsPrivate(room) || !Relations::HasBlocked(room.server, room.info.mastersn, player.usersn),
          ERROR_SOCIAL_BLACKLIST_EXIST);
  Require(isInvited || hasKey, ERROR_ROOMENTER_PASSWORD_ERROR);
  Require(room.Waits(), ERROR_ROOMENTER_NOT_STATE);
  RoomListener::Call(&RoomHooks::wantsSeat, room, player);
  auto slot = Weddings::Is(room) ? Weddings::SlotFor(room, player.usersn)
              : room.FreeSeat()  ? room.FreeSeat()
                                 : room.FreeWatcherSlot();
  Require(slot.has_value(), ERROR_ROOMENTER_OVERFLOW);
  Rooms::Seat(room, player, *slot);
}

void Enter(Session& player, const CS_PacketRoomEtnerReq& request, CS_PacketRoomEnterRes& answer) {
  Room* room = request.roomno == Anchors::kOwnRoom ? &Anchors::OpenRoom(player)
                                                   : Rooms::Find(player.server, request.roomno);
  Require(room && room->place.gameServer == player.gameServer, ERROR_ROOMENTER_FIELD_NOT_EXIST);
  if (room->SlotOf(player.usersn) >= 0)
    ComeBack(*room, player);
  else
    ComeIn(*room, player, request.passwd);
  answer.roominfo = Rooms::Info(*room);
}

// Never refused: who is in no room is where they want to be.
void Leave(Session& player, const CS_PacketRoomLeaveReq&, CS_PacketRoomLeaveRes&) {
  if (Room* room = Rooms::Holding(player.server, player.usersn))
    Rooms::Unseat(*room, room->SlotOf(player.usersn));
}

void LoseLine(Session& player) {
  Room* room = Rooms::Of(player);
  if (!room) return;
  const int usersn = player.usersn, slot = room->SlotOf(usersn);
  if (!IsPrivate(*room)) room->invited.insert(usersn);  // to come back
  // That of a guild battle is about to begin.
  if (room->Waits() && room->info.roomkind != ROOMKIND_GUILDBATTLE) return Rooms::Unseat(*room, slot);
  room->sessions[slot] = nullptr;
  player.room = 0;
  room->After(kSeatIsKept, [usersn, absence = ++room->notes.Of<LostLines>().count[usersn]](Room& room) {
    int slot = room.SlotOf(usersn);
    if (slot >= 0 && !room.sessions[slot] && room.notes.Of<LostLines>().count[usersn] == absence)
      Rooms::Unseat(room, slot);
  });
}

void ListSlots(Session& player, const CS_PacketRoomSlotlistReq&, CS_PacketRoomSlotlistRes& answer) {
  Room* room = Rooms::Of(player);
  if (!room) return;
  for (auto& slot : room->slots)
    if (slot->baseinfo) Rooms::Describe(player.server, slot->baseinfo->usersn, *slot);
  answer.userinfo = room->slots;
}

void TellOwnSlot(Session& player, const CS_PacketRoomSlotUserInfoReq&, CS_PacketRoomSlotUserInfoRes& answer) {
  Room* room = Rooms::Of(player);
  answer.userinfo = room ? room->slots[room->SlotOf(player.usersn)] : std::make_shared<PacketSlotUserInfo>();
  Rooms::Describe(player.server, player.usersn, *answer.userinfo);
}

void Invite(Session& player, const CS_PacketInviteReq& request) {
  Room* room = Rooms::Of(player);
  if (!room || IsPrivate(*room)) return;
  const bool hasKey = room->info.mastersn == player.usersn || Weddings::IsHost(*room, player.usersn);
  if (!room->password.empty() && !hasKey) return;  // it opens the lock
  std::set<int> told;
  for (int usersn : request.targetsn) {
    Session* guest = player.server.FindPlayer(usersn);
    if (!guest || room->SlotOf(usersn) >= 0 || !told.insert(usersn).second) continue;
    if (told.size() > kMostInvited) break;
    if (Relations::HasBlocked(player.server, usersn, player.usersn)) continue;
    room->invited.insert(usersn);
    guest->Send<CS_PacketInviteRes>([&](auto& push) {
      push.channelno = room->place.channel;
      push.roominfo = Rooms::Info(*room);
    });
  }
}

void TellBackground(Session& player, const CS_PacketHoutaiReq& request) {
  if (Room* room = Rooms::Of(player))
    room->Tell<CS_PacketHoutaiRes>([&](auto& push) {
      push.usersn = player.usersn;
      push.houtai = request.houtai;
    });
}

const Handlers kDoors{Answer(Create),
                      Answer(Enter),
                      Answer(Leave),
                      Leaves(LoseLine),
                      Answer(ListSlots),
                      Answer(TellOwnSlot),
                      On<CS_PacketInviteReq>(Invite),
                      On<CS_PacketHoutaiReq>(TellBackground)};

}  // namespace

}  // namespace Server
