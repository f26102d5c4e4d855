// Seats and song queue of karaoke rooms and anchors' rooms.
#include "client/core/client_msg_dispatcher.hpp"
#include "client/core/helper.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/model/rooms/room.hpp"
#include "client/model/session/asked_once.hpp"
#include "client/net/client.hpp"
#include "client/protocol/messages/karaoke.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "client/ui/ui_manager.hpp"

using namespace Qm;

// Shown by AnchorInviteShow when neither of the two seats it tries can be used.
constexpr int kStageIsFull = 483;

// Seats

void Room::OperateDisplayReq(int slot, bool open) {
  SCRIPTED(Room, OperateDisplayReq, slot, open);
  Client::Send<CS_PacketOperateDisplayReq>([&](auto& request) {
    request.ktvpos = static_cast<EPOS>(slot);
    request.open = open;
  });
}

// Asks for a place for the player; the seat is written by SetRoomPosRes through Seat, once the
// server has agreed.
void Room::SetRoomPosReq(int index) {
  SCRIPTED(Room, SetRoomPosReq, index);
  Client::Send<CS_PacketRoomSetPosReq>([&](auto& request) { request.pos = static_cast<EPOS>(index); });
}

void Room::OnClickRoomPos(Args pars) { SCRIPTED(Room, OnClickRoomPos, pars); }

void Room::OperateDisplayRes(const Bytes& ms) {
  SCRIPTED(Room, OperateDisplayRes, ms);
  auto answer = Message::Read<CS_PacketOperateDisplayRes>(ms);
  const int seat = static_cast<int>(answer->ktvpos);
  // The number comes from the message and is used as an index into ktvpos, so it has to pass
  // IsSeat first.
  if (!IsSeat(seat, "OperateDisplayRes")) return;
  // The entry is overwritten in both cases, so a slot number that stood there is gone whether the
  // seat opens or closes.
  RoomInfo->ktvpos[seat] = answer->open ? KTV_POS_EMPTY : KTV_POS_CLOSE;
  UpdateRoles();
}

// ktvpos maps a seat to the slot sitting on it. E_OBSERVE takes the slot off its seat, any other
// position writes the slot number into that seat: slot 4 with position 2 gives ktvpos[2] = 4.
// Besides the karaoke and anchor answers, ChangeMasterRes uses it to seat a new master.
void Room::Seat(int slot, EPOS pos) {
  constexpr const char* kMessage = "A change of seats";
  // Seats are part of the room's record, so they may change before the first slot list.
  if (!Players.empty() && !IsSlot(slot, kMessage)) return;
  if (pos == EPOS::E_OBSERVE) {
    // A negative index means that the slot has no seat. Nothing is freed then, but the roles are
    // still updated.
    if (int seat = GetKtvIndex(slot); seat >= 0 && IsSeat(seat, kMessage))
      RoomInfo->ktvpos[seat] = KTV_POS_EMPTY;
  } else {
    // An unknown seat ends the call before UpdateRoles, with the record unchanged.
    if (!IsSeat(static_cast<int>(pos), kMessage)) return;
    RoomInfo->ktvpos[static_cast<int>(pos)] = slot;
  }
  UpdateRoles();
}

void Room::SetRoomPosRes(const Bytes& ms) {
  SCRIPTED(Room, SetRoomPosRes, ms);
  auto answer = Message::Read<CS_PacketRoomSetPosRes>(ms);
  if (Helper::CheckServerErrorCode(answer->res)) Seat(answer->slot, answer->pos);
}

void Room::ResetSingRoom() {
  SCRIPTED(Room, ResetSingRoom);
  if (!RoomInfo) return;
  GetRoomSongListReq();
  TryRemoveRole(0);
  // The state has to be set before UpdateRoles, which would otherwise run while the room still
  // counts as being in its former state.
  RoomInfo->state = FIELD_STATE::FIELD_STATE_WAIT;
  UpdateRoles();
  UIManager::OpenWindow("SingWattingWindow");
}

// The queue of songs

void Room::GetRoomSongListReq() {
  SCRIPTED_STATIC(Room, GetRoomSongListReq);
  Client::Send<CS_PacketRoomSonglistReq>();
}

void Room::SelectSongReq(int song) {
  SCRIPTED_STATIC(Room, SelectSongReq, song);
  Client::Send<CS_PacketRoomSelectSongReq>([&](auto& request) { request.song = song; });
}

void Room::DeleteSongReq(int owner, bool self) {
  SCRIPTED_STATIC(Room, DeleteSongReq, owner, self);
  Client::Send<CS_PacketRoomDeleteSongReq>([&](auto& request) {
    // For the player's own song `owner` is ignored and usersn keeps its default value.
    if (!self) request.usersn = owner;
  });
}

void Room::GetRoomSongListRes(const Bytes& ms) {
  SCRIPTED(Room, GetRoomSongListRes, ms);
  auto answer = Message::Read<CS_PacketRoomSonglistRes>(ms);
  Singers = answer->usersn;
  Songs = answer->musicid;
  // Singers[i] sings Songs[i], so both lists must have the same length. The longer one is cut:
  // three singers and two songs leave two pairs.
  const std::size_t pairs = std::min(Singers.size(), Songs.size());
  Singers.resize(pairs);
  Songs.resize(pairs);
  Refresh();
  CheckDownloadSong();
}

void Room::SelectSongRes(const Bytes& ms) {
  SCRIPTED(Room, SelectSongRes, ms);
  // An answer with this song number adds nothing to the queue and causes no refresh.
  constexpr int kNoSong = 10000;
  auto answer = Message::Read<CS_PacketRoomSelectSongRes>(ms);
  if (answer->song == kNoSong) return;
  Singers.push_back(answer->usersn);
  Songs.push_back(answer->song);
  Refresh();
  CheckDownloadSong();
}

void Room::DeleteSongRes(const Bytes& ms) {
  SCRIPTED(Room, DeleteSongRes, ms);
  auto answer = Message::Read<CS_PacketRoomDeleteSongRes>(ms);
  // With isnext the entry at the front is skipped, so a later song of the same singer goes. For
  // singers {7, 9, 7} and usersn 7 the search starts at index 1 and removes index 2; without
  // isnext it removes index 0. An empty list must not be advanced, hence the second condition.
  const auto waiting = Singers.begin() + (answer->isnext && !Singers.empty() ? 1 : 0);
  const auto place = std::find(waiting, Singers.end(), answer->usersn) - Singers.begin();
  // A singer who isn't found gives a place equal to the size of Singers, which fails here and is
  // logged. Erasing the same place in both lists keeps the pairs together.
  if (place < std::ssize(Singers) && place < std::ssize(Songs)) {
    Singers.erase(Singers.begin() + place);
    Songs.erase(Songs.begin() + place);
    Refresh();
    // The chat is told only if somebody other than the singer removed the song.
    if (answer->operte_usersn != answer->usersn)
      ClientMsgDispatcher::Instance().Dispatch(MH_Chat, MA_DeleteSong, {answer->usersn});
  } else {
    LogError(Format("Can't find singer: {0}", answer->usersn));
  }
  CheckDownloadSong();
}

// Has nothing but the script hook. The handlers that change either song list call it last, when
// the new list is in place.
void Room::CheckDownloadSong() { SCRIPTED(Room, CheckDownloadSong); }

void Room::OnDownloadFinish(Args obj) {
  SCRIPTED(Room, OnDownloadFinish, obj);
  // Other downloads report here too; only the song this room waits for counts.
  if (obj.Get<int>(0) != downloadSong) return;
  // Cleared before the dispatch, so listeners already find no download pending.
  downloadSong = 0;
  ClientMsgDispatcher::Instance().Dispatch(MH_Sing, MA_DownloadFinish, {});
}

void Room::OnDownloadProgress(Args obj) {
  SCRIPTED(Room, OnDownloadProgress, obj);
  // The arguments differ from those of OnDownloadFinish: the progress comes first, and the song
  // number is the first element of a nested list in third place.
  if (obj.Get<Args>(2).Get<int>(0) == downloadSong)
    ClientMsgDispatcher::Instance().Dispatch(MH_Sing, MA_DownloadProgress, {obj.Get<float>(0)});
}

// The anchor's room

void Room::GetAnchorSongListReq() {
  SCRIPTED_STATIC(Room, GetAnchorSongListReq);
  Client::Send<CS_PacketAchorSonglistReq>();
}

// The answer repeats the anchor's number, and GetAnchorRoomInfoRes compares it with anchorsn
// before using anything.
void Room::GetAnchorRoomInfoReq() {
  SCRIPTED_STATIC(Room, GetAnchorRoomInfoReq);
  Client::Send<CS_PacketRoomAnchorMucicReq>([](auto& request) { request.anchor_sn = anchorsn; });
}

void Room::AnchorSelectSongReq(int musicid) {
  SCRIPTED_STATIC(Room, AnchorSelectSongReq, musicid);
  AskedOnce::Ask<CS_PacketAchorAddsongReq>([&](auto& request) {
    request.musicid = musicid;
    const auto room = CurrentRoom();
    // The price is sent only by players other than the anchor, and only once anchorInfo has
    // arrived; otherwise the field keeps its default.
    if (room && room->anchorInfo && room->anchorInfo->usersn != RoleManager::Instance().UID())
      request.price = room->anchorInfo->mcash;  // the price shown
  });
}

void Room::AnchorDeleteSongReq(int usersn, int musicid) {
  SCRIPTED_STATIC(Room, AnchorDeleteSongReq, usersn, musicid);
  Client::Send<CS_PacketAchorDelsongReq>([&](auto& request) {
    request.usersn = usersn;
    request.musicid = musicid;
  });
}

void Room::AnchorSetPriceReq(int price) {
  SCRIPTED_STATIC(Room, AnchorSetPriceReq, price);
  Client::Send<CS_PacketAchorSetPriceReq>([&](auto& request) { request.mcash = price; });
}

void Room::AnchorSetShowReq(int slot, int pos) {
  SCRIPTED_STATIC(Room, AnchorSetShowReq, slot, pos);
  Client::Send<CS_PacketAchorShowReq>([&](auto& request) {
    request.slot = slot;
    request.pos = static_cast<EPOS>(pos);
    // Sends the number of the player in the slot along with the slot itself. Without a current
    // room the field keeps its default.
    if (CurrentRoom()) request.usersn = CurrentRoom()->SlotID(slot);
  });
}

void Room::AnchorInviteShow(int id) {
  SCRIPTED(Room, AnchorInviteShow, id);
  const int slot = IDSlot(id);
  if (slot < 0) return;  // the player has left
  // Seat 1 is tried before seat 2, and a closed seat is passed over like a taken one. If slot 5 is
  // on seat 1 and seat 2 is empty, the request is for seat 2. The size test covers a room with
  // fewer seats.
  for (int seat : {1, 2})
    if (seat < std::ssize(RoomInfo->ktvpos) && RoomInfo->ktvpos[seat] == KTV_POS_EMPTY)
      return AnchorSetShowReq(slot, seat);
  TopUI::Instance().ShowTip(kStageIsFull);
}

void Room::AnchorClickShow(int index) {
  SCRIPTED(Room, AnchorClickShow, index);
  if (!IsSeat(index, "AnchorClickShow")) return;
  const int slot = RoomInfo->ktvpos.at(index);
  // An empty or closed seat holds a marker instead of a slot number, so there is nobody to send
  // back to the audience.
  if (slot != KTV_POS_EMPTY && slot != KTV_POS_CLOSE)
    AnchorSetShowReq(slot, static_cast<int>(EPOS::E_OBSERVE));
}

void Room::GetAnchorSongListRes(const Bytes& ms) {
  SCRIPTED(Room, GetAnchorSongListRes, ms);
  anchorSongList = Message::Read<CS_PacketAchorSonglistRes>(ms)->songlist;
  Refresh();
  CheckDownloadSong();
}

void Room::GetAnchorRoomInfoRes(const Bytes& ms) {
  SCRIPTED(Room, GetAnchorRoomInfoRes, ms);
  auto answer = Message::Read<CS_PacketRoomAnchorMucicRes>(ms);
  // An answer about another anchor, such as one that comes after anchorsn has changed, is dropped
  // whole.
  if (answer->anchor_sn != anchorsn) return LogError("The AnchorInfo is not the master's !");
  anchorInfo = answer->anchorinfo;
  // Counts are merged into the map: songs the answer doesn't name keep their old count, and
  // surplus elements of the longer list are ignored.
  for (std::size_t i = 0; i < std::min(answer->musicid.size(), answer->cnt.size()); ++i)
    anchorSingTimes[answer->musicid[i]] = answer->cnt[i];
  anchorPhoto_url = answer->photo_url;
  anchorPhoto_md5 = answer->photo_md5;
  Refresh();
}

void Room::AnchorSelectSongRes(const Bytes& ms) {
  SCRIPTED(Room, AnchorSelectSongRes, ms);
  auto answer = Message::Read<CS_PacketAchorAddsongRes>(ms);
  if (!Helper::CheckServerErrorCode(answer->res)) return GetAnchorRoomInfoReq();  // the price may be old
  auto song = anchorSongList.emplace_back(std::make_shared<AnchorSong>());
  song->musicid = answer->musicid;
  song->usersn = answer->usersn;
  song->nick = answer->nick;
  // The anchor's own songs are entered with price 0, as are songs that arrive before anchorInfo.
  // Others get the current price: with mcash 50, a guest's song is entered at 50.
  song->mcash = anchorInfo && anchorInfo->usersn != answer->usersn ? anchorInfo->mcash : 0;
  Refresh();
  CheckDownloadSong();
}

void Room::AnchorDeleteSongRes(const Bytes& ms) {
  SCRIPTED(Room, AnchorDeleteSongRes, ms);
  auto answer = Message::Read<CS_PacketAchorDelsongRes>(ms);
  if (!Helper::CheckServerErrorCode(answer->res)) return;
  // Singer and song must both match, as one singer may have several songs waiting. Only the first
  // match is removed.
  auto found = std::ranges::find_if(anchorSongList, [&](auto& song) {
    return song->usersn == answer->usersn && song->musicid == answer->musicid;
  });
  if (found != anchorSongList.end()) anchorSongList.erase(found);
  Refresh();
  // No chat message goes out if `by` is 0 or equals the song's singer.
  if (answer->by && answer->by != answer->usersn)
    ClientMsgDispatcher::Instance().Dispatch(MH_Chat, MA_DeleteSong, {answer->usersn});
  CheckDownloadSong();
}

void Room::AnchorSetPriceRes(const Bytes& ms) {
  SCRIPTED(Room, AnchorSetPriceRes, ms);
  auto answer = Message::Read<CS_PacketAchorSetPriceRes>(ms);
  // The notice code is accepted as success and never reaches CheckServerErrorCode. Any other code
  // has to pass that check before the price changes.
  if (answer->res != ret_error_code::ERROR_ANCHOR_SET_PRICE_NOTICE &&
      !Helper::CheckServerErrorCode(answer->res))
    return;
  if (anchorInfo) anchorInfo->mcash = answer->mcash;
  Refresh();
}

void Room::AnchorSetShowRes(const Bytes& ms) {
  SCRIPTED(Room, AnchorSetShowRes, ms);
  auto answer = Message::Read<CS_PacketAchorShowRes>(ms);
  // E_OBSERVE as the position takes the slot off the stage, so this one answer serves both
  // AnchorInviteShow and AnchorClickShow.
  Seat(answer->slot, answer->pos);
}
