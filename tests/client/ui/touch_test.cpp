// Tests that taps reach what is visible.
#include "client/protocol/messages/rooms.hpp"
#include "client/world/avatar/role.hpp"
#include "engine/physics/physics.hpp"
#include "engine/widgets/widgets.hpp"
#include "tests/client/playing.hpp"

using namespace Qm;

namespace {

// Adds to a running game what these tests share: the avatar's position and a search for buttons
// that cannot be tapped on their labels.
struct Taps : Playing {
  static Vector3 OwnPosition() { return RoleManager::Instance().Self()->GetPosition(); }

  // Returns the labels of buttons that something else covers.
  std::string CoveredButtons(const std::string& window) {
    std::string deaf;
    for (auto* label : WaitFor(window)->AllInChildren<Label>()) {
      // The nearest collider at or above the label tells what a tap on it should hit. Labels
      // outside buttons and toggles are skipped, as are empty or invisible ones and those whose
      // collider is inactive.
      const auto box = label->node->GetInParents<BoxCollider>();
      const bool isOnButton = box && (box->node->Get<Button>() || box->node->Get<Toggle>());
      if (!isOnButton || !box->IsActive() || label->Text().empty() || !label->IsVisible()) continue;
      const auto top = InterfaceCamera::TopMost(PointOf(label->node));
      // A label is deaf if the camera finds nothing at its point, or finds a node that does not
      // belong to the button.
      if (!top || !top->IsBelow(box->node)) deaf += label->node->Path() + '\n';
    }
    return deaf;
  }
};

}  // namespace

TEST_F(Taps, ReachButtonsThroughTheirLabels) {
  EXPECT_EQ(CoveredButtons("CommunityWindow"), "");
  for (std::string window : {"SocialSystemWindow", "GuildWindow"}) {
    Open(window);
    Seconds(1);
    EXPECT_EQ(CoveredButtons(window), "");
  }
  for (auto [kind, window] : {std::pair(ROOMKIND::ROOMKIND_SNS, "SocialRoomWindow"),
                              std::pair(ROOMKIND::ROOMKIND_KTV, "SingWattingWindow")}) {
    // Each kind of room starts from a fresh game, so the second is not created from inside the
    // first.
    Restart();
    Client::Send<CS_PacketRoomCreateReq>([&](auto& request) {
      request.roomname = "Mine", request.passwd = "sesame", request.roomkind = kind;
    });
    WaitFor(window);
    Seconds(3);
    EXPECT_EQ(CoveredButtons(window), "");
  }
}

// Moves a label over the ground and taps there, then puts it back and taps the same point. The
// second tap must move the avatar, which proves that the first met walkable ground and was stopped
// by the label alone.
TEST_F(Taps, OnALabelDoNotMoveTheAvatar) {
  const Vector2 ground(500, 160);
  Node* words = WaitFor("CommunityWindow/BottomRight/BagWindow/Label");
  const Vector3 place = words->Position(), stood = OwnPosition();
  // The point is given in screen pixels, so the camera that draws the label converts it to a world
  // position.
  words->SetPosition(InterfaceCamera::For(words)->GetCamera()->ScreenToWorld({ground, 0}));
  Seconds(0.5);
  Tap(ground);
  Seconds(1);
  EXPECT_EQ(OwnPosition(), stood);
  words->SetPosition(place);
  Seconds(0.5);
  Tap(ground);
  Seconds(1);
  EXPECT_NE(OwnPosition(), stood);
}

// A tap on a setting's caption must switch its toggle, and so must a tap on the level text in a
// row of players.
TEST_F(Taps, ToggleSwitchesByCaptionAndRowsAnywhere) {
  Guest ada(server, "Ada");
  struct Case {
    const char *window, *touched, *toggle;
  };
  for (auto& [window, touched, toggle] :
       {Case{"SysSet", "Board/RefuseInviteCaption", "Board/RefuseInvite"},
        Case{"GuildInviteWindow", "Mask/Board/candidate_list/Grid/player_0/Content/Level",
             "Mask/Board/candidate_list/Grid/player_0/tog_select"}}) {
    Open(window);
    Seconds(1);
    // The name is copied into a string, since two character pointers cannot be joined with a plus
    // sign.
    const auto part = [window = std::string(window)](const char* path) { return window + "/" + path; };
    const auto isOn = [&] { return WaitFor(part(toggle))->Need<Toggle>()->Value(); };
    const bool before = isOn();
    Tap(PointOf(WaitFor(part(touched))));
    EXPECT_NE(isOn(), before) << window;
    UIManager::CloseWindow(window, true);
  }
}

TEST_F(Taps, BesideThePlusButtonRemoveNoItem) {
  constexpr float kSlip = 12;  // the finger slips by this many pixels
  server.Do([&] { Server::Wallet::Give(server, usersn, MONEYTYPE::GCASH, 500'000); });
  Open("ShopWindow");
  Tap("ShopWindow/Right/Shelves/Tabs/Things");
  Tap("ShopWindow/Right/Shelves/Goods/View/Cells/item_003/Buy");
  Tap("ShopWindow/Right/Cart");
  const std::string lines = "CartWindow/Right/Board/Lines/View/Grid";
  // The row is looked up at each use, so no stale pointer is kept if the cart rebuilds its lines.
  const auto row = [&] { return WaitFor(lines)->Child(0); };
  Until("the line", [&] { return row()->Find("Pieces/More"); });
  Seconds(1);
  Node* more = row()->Find("Pieces/More");
  const Rect edges = more->Need<Widget>()->LocalRect();
  // Half the width plus the slip lands just outside the right edge: 32 to the right for a button
  // 40 wide.
  Tap(PointOf(more) + Vector2(edges.width / 2 + kSlip, 0));
  Seconds(1);
  // The cart holds a single line, so the notice for an empty cart would appear if the tap had
  // removed it.
  EXPECT_FALSE(Sees("CartWindow/Right/Board/Empty"));
}
