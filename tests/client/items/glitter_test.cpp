// Tests glitter on clothes, from buying it to other players' screens.
#include "client/protocol/messages/lobby.hpp"
#include "client/protocol/messages/lottery.hpp"
#include "client/protocol/messages/shop.hpp"
#include "client/world/avatar/role.hpp"
#include "engine/graphics/cover.hpp"
#include "engine/objects/world.hpp"
#include "tests/client/playing.hpp"

namespace {

constexpr int kStars = 29001;

// Counts the parts of a role to detect glitter: a garment alone is one part, and glitter on it
// adds a second.
struct GlitterInTheBag : Playing {
  static std::size_t CountParts(Role* role, const char* place) { return role->PartsAt(place).size(); }
  static Role* Me() { return RoleManager::Instance().Self(); }
  // Opens a tab of the bag page and taps its first entry, which for clothes also puts them on.
  void ChooseFirstOf(const std::string& kind) {
    Tap(page + kind);
    Tap(page + "Things/View/Grid/Choice1");
  }
  // Expects the bag to be open with a piece chosen that can carry glitter. Entries are named by
  // two digits.
  void TapInMenu(const std::string& entry) {
    Tap("BagWindow/Left/Glitter");
    Seconds(0.5);
    Shot("glitter_menu");
    // The camera that draws the figure has to be covered while the menu is open, or she would be
    // drawn over it.
    EXPECT_TRUE(Cover::Hides(*World::Find("Double")->GetInParents<Camera>())) << "she would stand before it";
    Tap("PopupMenuWindow/Container/BL/BG/Grid/btn_" + entry);
  }
  const std::string page = "BagWindow/Right/Page/";
};

}  // namespace

// Shoes are put on first so that the glitter has a second place to move to after the top.
TEST_F(GlitterInTheBag, CanBeAppliedMovedAndRemoved) {
  server.Do([&] { Server::Bag::Give(server, usersn, kStars, 1); });
  Tap("CommunityWindow/BottomRight/BagWindow");
  ChooseFirstOf("Kind5");
  Until("the shoes", [] { return RoleManager::Instance().SelfData()->GetAvatar(RolePart::Shoes) != 0; });
  ChooseFirstOf("Others");
  Seconds(0.5);
  Shot("glitter_tip");
  Tap("ItemTipCenter/Tip/Sprite/BtnUse");
  Seconds(0.5);
  Shot("glitter_choose");
  ChooseFirstOf("Kind3");
  TapInMenu("00");
  Until("stars around the top", [] { return CountParts(Me(), "Coat") == 2; });
  Seconds(1);
  Shot("glitter_on");

  // With the glitter already on the top, the same entry now asks before moving it.
  TapInMenu("00");
  Seconds(0.5);
  Shot("glitter_move");
  Tap("MessageBoxWindow/Mask/Background/OK");
  // Both counts are checked together, so a copy left on the coat would not pass.
  Until("stars around the shoes",
        [] { return CountParts(Me(), "Shoes") == 2 && CountParts(Me(), "Coat") == 1; });
  ChooseFirstOf("Kind5");
  Seconds(0.5);
  Shot("glitter_moved");
  EXPECT_EQ(Text("BagWindow/Figure/Lasts"), "Star Glitter");
  Tap("BagWindow/Left/Glitter");
  Tap("PopupMenuWindow/Container/BL/BG/Grid/btn_01");
  Tap("MessageBoxWindow/Mask/Background/OK");
  Until("plain shoes", [] { return CountParts(Me(), "Shoes") == 1; });
  // The only glitter is used up, so the button goes too.
  EXPECT_FALSE(Sees("BagWindow/Left/Glitter"));
}

TEST_F(GlitterInTheBag, IsSeenByOthers) {
  constexpr int kHoodie = 20400;
  Guest ada(server, "Ada");
  server.Do([&] {
    for (int code : {kHoodie, kStars}) Server::Bag::Give(server, ada.usersn, code, 1);
  });
  // Ada has to wear the hoodie before glitter can show on it.
  ada.Send<Qm::CS_PacketItemEquipReq>(
      [](auto& request) { request.itemcode = kHoodie, request.inuse = true; });
  ada.Send<Qm::CS_PacketUserlistReq>();
  // Looks her up anew on each call; the result is null until the client knows her, which Until
  // takes as not yet.
  auto her = [&] { return RoleManager::Instance().GetRole(ada.usersn); };
  Until("the neighbour", her);
  // The baseline: without it, the two parts below would not prove that stars were added.
  EXPECT_EQ(CountParts(her(), "Coat"), 1u);
  ada.Send<Qm::CS_PacketEffectFumoReq>(
      [](auto& request) { request.avatarid = kHoodie, request.effectid = kStars; });
  Until("her stars", [&] { return CountParts(her(), "Coat") == 2; });
  Seconds(1);
  Shot("glitter_of_another");
}
