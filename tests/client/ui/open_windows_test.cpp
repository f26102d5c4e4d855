// Tests that other players' changes appear in open windows.
#include "client/model/babies/baby_manager.hpp"
#include "client/model/pets/pet_manager.hpp"
#include "client/protocol/messages/babies.hpp"
#include "client/protocol/messages/blessings.hpp"
#include "client/protocol/messages/friends.hpp"
#include "server/couples/couples.hpp"
#include "tests/client/playing.hpp"

using namespace Qm;

// For each window: records the texts, lets the server or another player change something, waits
// until the open window follows, then closes and reopens it. A window that updates itself must end
// up with the same texts as one opened afresh.
TEST_F(Playing, OpenWindowsShowOthersChanges) {
  constexpr int kApple = 920201, kPup = 24011, kFans = 12;  // kFans: more than are announced in a minute
  Guest ada(server, "Ada"), ben(server, "Ben");
  // A deque builds each guest in place and never moves the earlier ones as it grows.
  std::deque<Guest> fans;
  for (int i = 0; i < kFans; ++i) fans.emplace_back(server, Format("Fan{0}", i));
  auto giveGold = [&](int usersn, int gold) {
    server.Do([&] { Server::Wallet::Give(server, usersn, MONEYTYPE::GCASH, gold); });
  };
  giveGold(ben.usersn, 10'000);
  int couple = 0;
  server.Do([&] {
    couple = Server::Couples::Join(server, usersn, ada.usersn, "Us");
    Server::Couples::Get(server, couple).status = COUPLE_STATUS::COUPLE_STATUS_MARRIAGE;
    Server::Couples::Grow(server, couple, 5000);
    Server::Bag::Give(server, ada.usersn, kApple, 1);
    Server::Bag::Give(server, usersn, kPup, 1);
    // The gold starts at zero, before the first two cases give 1234 and then 100'000.
    Server::Players::Base(server, usersn).gcash = 0;
  });
  ada.Ask<CS_PacketBabyAdoptRes, CS_PacketBabyAdoptReq>();
  // Ada adopts, yet the wait is on this client's own managers, as the baby has to reach the
  // partner too.
  Until("the baby and the pup",
        [] { return !BabyManager::Instance().MyBabyInfo().empty() && !PetManager::Instance().pets.empty(); });

  // The current window is left by going back, others by closing them by name. The second's wait
  // lets the closing end before the window is opened again.
  auto leave = [&](const char* window) {
    if (UIManager::Instance().CurOpenWindow() == window)
      UIManager::ReturnOpenWindow();
    else
      UIManager::CloseWindow(window, true);
    Seconds(1);
  };

  struct Case {
    const char *window, *part;
    std::function<void()> changes;
  };
  // The cases share one session, so what an earlier one changed is still there for the later ones.
  for (auto& [window, part, changes] : std::vector<Case>{
           {"PartyDanceShopWindow", "Mask/Riches/Riches/Gold", [&] { giveGold(usersn, 1234); }},
           {"PetWindow", "Mask/Board/Right/Upgrade/Information/lab_item1_value",
            [&] { giveGold(usersn, 100'000); }},
           {"BabyGrowthWindow", "Mask/TopLeft/BabyFeed",
            [&] {
              // Ada feeds the baby with the one apple she was given. The id comes from this
              // client's list, since both partners have the same baby.
              ada.Send<CS_PacketBabyFeedReq>([](auto& request) {
                request.babyid = BabyManager::Instance().MyBabyInfo()[0]->id;
                request.itemcode = kApple;
                request.itemcnt = 1;
              });
            }},
           {"SocialSystemWindow", "TopLeft/Note",
            [&] {
              for (auto& fan : fans)
                fan.Send<CS_PacketFriendAddReq>([&](auto& request) { request.usersn = usersn; });
            }},
           {"BlessListViewWindow", "mask/sc", [&] {
              ben.Send<CS_PacketBlessReq>([&](auto& request) {
                request.coupleid = couple;
                request.content = "Be happy";
              });
            }}}) {
    SCOPED_TRACE(window);
    Open(window);
    Seconds(2);
    auto texts = [&] {
      // The line breaks keep labels apart: "1" and "23" must not read like "12" and "3".
      std::string all;
      for (auto* label : UIManager::GetWindow(window)->GetChild(part)->AllInChildren<Label>())
        all += label->Text() + "\n";
      return all;
    };
    const std::string before = texts();
    changes();
    Until("what is new", [&] { return texts() != before; });
    // The wait above ends at the first difference, but twelve friend requests may arrive one after
    // another. The rest must be in before the texts are kept for the comparison.
    Seconds(2.5);
    const std::string followed = texts();
    Shot(window);
    leave(window);
    Open(window);
    Seconds(2);
    EXPECT_EQ(followed, texts());
    leave(window);
  }
}
