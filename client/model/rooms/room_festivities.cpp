// The room's wedding, present and claw machine messages.
#include "client/core/client_msg_dispatcher.hpp"
#include "client/core/helper.hpp"
#include "client/core/texts.hpp"
#include "client/model/couples/lovers_tree_mgr.hpp"
#include "client/model/platform/ali_collection.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/model/rooms/room.hpp"
#include "client/protocol/messages/blessings.hpp"
#include "client/protocol/messages/couples.hpp"
#include "client/protocol/messages/social_rooms.hpp"

using namespace Qm;

namespace {
constexpr int kGivesRedPacket = 4124, kWeddingPacket = 9061;

void Announce(std::string text) { ClientMsgDispatcher::Instance().Dispatch(MH_Chat, MA_RoomTip, {text}); }
}  // namespace

void Room::OnStartWeddingRes(const Bytes& ms) { SCRIPTED(Room, OnStartWeddingRes, ms); }
void Room::onItemSendRes(const Bytes& ms) { SCRIPTED(Room, onItemSendRes, ms); }
void Room::onClaWtoyBroadcast(const Bytes& ms) { SCRIPTED(Room, onClaWtoyBroadcast, ms); }

void Room::WeddingStaffRes(const Bytes& ms) {
  SCRIPTED(Room, WeddingStaffRes, ms);
  auto answer = Message::Read<CS_PacketRoomWeddingStaffRes>(ms);
  if (answer->res != ret_error_code::ERROR_NONE) return;
  // A staff role has one holder, so the former one loses it first. Doing this after the assignment
  // below could strip the new holder instead. STAFF_NONE is exempt, because several players may
  // have no role and there is nothing to take away.
  if (answer->staff != WEDDING_STAFF::STAFF_NONE)
    for (std::size_t i = 0; i < Players.size(); ++i)
      if (Slot* former = OccupiedSlot(i); former && former->staff == answer->staff) {
        former->staff = WEDDING_STAFF::STAFF_NONE;
        break;
      }
  if (Slot* slot = SlotOf(answer->usersn)) slot->staff = answer->staff;
}

void Room::OnRedPacketsRes(const Bytes& ms) {
  SCRIPTED(Room, OnRedPacketsRes, ms);
  // Adding isBride picks the text: 4125 or 4126 for one receiver, 4127 or 4128 for everybody.
  constexpr int kGroomToOne = 4125, kGroomToAll = 4127;  // text ids, each followed by the bride's
  auto gift = Message::Read<CS_PacketCoupleHongBaoRes>(ms);
  if (!Helper::CheckServerErrorCode(gift->res)) return;
  auto nickOf = [this](int usersn) {
    // A player who is not in a slot gets an empty nick, so a giver or receiver who has left does
    // not stop the handler.
    return SlotOf(usersn) ? SlotOf(usersn)->baseinfo->nick : std::string();
  };
  auto nameOf = [&](int usersn) { return ChatName(usersn, nickOf(usersn), true); };
  // The two lists are read in parallel, so the shorter one sets the limit: three players with two
  // amounts give two receivers.
  const std::size_t receivers = std::min(gift->usersn.size(), gift->mcash.size());

  // Slots 0 and 1 are taken as the couple's. Finding the slot here also proves that SlotOf below
  // is not null; a giver outside the room has slot -1 and takes the other branch.
  if (const int slot = IDSlot(gift->sourcesn); slot == 0 || slot == 1) {
    const int isBride = SlotOf(gift->sourcesn)->baseinfo->gender == GENDER::GENDER_FEMALE;  // in either slot
    // A gift to everybody is announced once, with the first amount. Otherwise the couple's gift
    // names just the first receiver.
    if (gift->allpeople && !gift->mcash.empty())
      Announce(Format(Helper::GetLanguage(kGroomToAll + isBride), gift->mcash[0]));
    else if (receivers > 0)
      Announce(Format(Helper::GetLanguage(kGroomToOne + isBride), nameOf(gift->usersn[0]), gift->mcash[0]));
  } else {
    // Gifts from other players get one line for each receiver.
    for (std::size_t i = 0; i < receivers; ++i)
      Announce(Format(Helper::GetLanguage(kGivesRedPacket), nameOf(gift->sourcesn), nameOf(gift->usersn[i]),
                      gift->mcash[i]));
  }

  // The player's own share is booked apart from the announcements, so it is recorded whichever
  // text was shown, provided the player's id is in the list.
  for (std::size_t i = 0; i < receivers; ++i) {
    if (gift->usersn[i] != RoleManager::Instance().UID()) continue;
    LoversTreeMgr::Ins().RecvRedPacket(nickOf(gift->sourcesn), static_cast<int>(gift->mcash[i]));
    AliCollection::gainCoins(Helper::GetLanguage(kWeddingPacket), Helper::GetLanguage(Texts::kDiamonds),
                             gift->mcash[i]);
  }
}
