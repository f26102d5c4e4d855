/*
 * Leads a live game to a wedding by steps that build on each other: Engage() makes the couple,
 * OpenGarden() the room, CallGuests() fills it and Begin() starts the ceremony. Changes to the
 * server's records are made inside `server.Do`, while the client is driven by requests and taps.
 */
#include "tools/live/wedding_day.hpp"

#include "client/model/couples/lovers_tree_mgr.hpp"
#include "client/model/rooms/room.hpp"
#include "client/model/session/game_net_handler.hpp"
#include "client/net/client.hpp"
#include "client/protocol/messages/rooms.hpp"
#include "server/couples/couples.hpp"
#include "server/rooms/rooms.hpp"
#include "server/town/inhabitants.hpp"

using namespace Qm;

void WeddingDay::Engage(LiveGame& game, int partner) {
  constexpr int kRing = 28001, kPurse = 5000;
  game.server.Do([&] {
    const int couple = Server::Couples::Join(game.server, game.usersn, partner, "Next Dance");
    auto& record = Server::Couples::Get(game.server, couple);
    record.rings = {record.ring = kRing};
    record.status = COUPLE_STATUS::COUPLE_STATUS_WEDDING;
    Server::Wallet::Give(game.server, game.usersn, MONEYTYPE::GCASH, kPurse);
    Server::Wallet::Give(game.server, game.usersn, MONEYTYPE::MCASH, kPurse);
  });
  // The couple was written straight into the server's records, so the client asks for its own data
  // again and waits until the couple shows up there.
  GameNetHandler::Instance().GetSelfUserInfoReq();
  game.Until("the couple", [] { return LoversTreeMgr::Ins().coupleInfo != nullptr; });
}

void WeddingDay::OpenGarden(LiveGame& game, ROOMKIND kind) {
  Client::Send<CS_PacketRoomCreateReq>([&](auto& request) { request.roomkind = kind; });
  game.Until("the garden",
             [&] { return game.Sees("WeddingWaitingWindow") && Room::CurrentRoom()->GetMyRole(); });
}

void WeddingDay::CallGuests(LiveGame& game) {
  const int number = Room::CurrentRoom()->RoomInfo->roomno, partner = LoversTreeMgr::Ins().couplesn();
  game.server.Do([&] {
    auto& room = *Server::Rooms::Find(game.server, number);
    // The partner is kept out of the choice of guests, as Begin() needs them in one of the first
    // two slots.
    auto isGuest = [&](Server::Session& one) { return one.usersn != partner; };
    for (auto* guest :
         Server::Inhabitants::Reserve(game.server, static_cast<int>(room.slots.size()), isGuest)) {
      // Each guest is put on the room's game server and channel before asking to enter it.
      guest->gameServer = room.place.gameServer;
      guest->channel = room.place.channel;
      guest->Ask<CS_PacketRoomEtnerReq>(0, [&](auto& request) { request.roomno = number; });
    }
  });
  game.Seconds(5);
}

void WeddingDay::Begin(LiveGame& game) {
  // Slots 0 and 1 must both be taken before the button is tapped.
  game.Until("the partner", [] { return Room::CurrentRoom()->SlotID(0) && Room::CurrentRoom()->SlotID(1); });
  game.Tap("WeddingWaitingWindow/Container/BottomRight/Begin");
  game.Tap("MessageBoxWindow/Mask/Background/OK");
  game.Until("the ceremony", [&] { return game.Sees("WeddingMarchWindow"); });
}
