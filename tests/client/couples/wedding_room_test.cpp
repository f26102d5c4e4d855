#include "client/couples/wedding/wedding_waiting_window.hpp"
#include "client/model/couples/lovers_tree_mgr.hpp"
#include "client/model/room/room.hpp"
#include "client/net/client.hpp"
#include "client/protocol/messages/couples.hpp"
#include "client/protocol/messages/rooms.hpp"
#include "server/couples/couples.hpp"
#include "server/town/inhabitants.hpp"
#include "tests/client/playing.hpp"

namespace {

using namespace Qm;
using enum WEDDING_STAFF;

const std::string kRoom = "WeddingWaitingWindow/Container/";

struct WeddingRoom : Playing {
  void Engage(const char* partner = "Theo") {
    server.Do([&] {
      const int other = Server::Players::Find(server, partner);
      auto& couple = Server::Couples::Get(server, Server::Couples::Join(server, usersn, other, "Next Dance"));
      couple.rings = {couple.ring = 28001};
      couple.status = COUPLE_STATUS::COUPLE_STATUS_WEDDING;
      Server::Wallet::Give(server, usersn, MONEYTYPE::GCASH, 5000);
    });
    GameNetHandler::Instance().GetSelfUserInfoReq();
    Until("the couple", [] { return LoversTreeMgr::Ins().coupleInfo != nullptr; });
  }
  void OpenGarden(ROOMKIND kind = ROOMKIND::ROOMKIND_WEDDING) {
    Client::Send<CS_PacketRoomCreateReq>([&](auto& request) { request.roomkind = kind; });
    Until("the garden", [this] { return Sees("WeddingWaitingWindow") && Room::CurrentRoom()->GetMyRole(); });
  }
  bool IsTaken(WEDDING_STAFF staff) { return WeddingWaitingWindow::HolderOf(staff) != nullptr; }
};

TEST_F(WeddingRoom, ThePartnerAndGuestsComeAndTheTwoMarry) {
  Engage();
  OpenGarden();
  Shot("garden");
  Until("the partner", [] { return Room::CurrentRoom()->SlotID(0) && Room::CurrentRoom()->SlotID(1); });
  Until("a best man", [&] { return IsTaken(STAFF_BESTMAN) && IsTaken(STAFF_BRIDESMAID); });
  Seconds(2);
  Shot("party");
  Tap(kRoom + "TopRight/PlayersContainer/TogglePangGuan");
  Shot("guests");
  Tap(kRoom + "BottomRight/Begin");
  Tap("MessageBoxWindow/Mask/Background/OK");
  Until("the wedding", [] { return Room::CurrentRoom()->iswedding; });
}

}  // namespace
