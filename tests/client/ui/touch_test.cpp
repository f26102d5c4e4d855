// What she sees is what she touches.
#include "client/protocol/messages/rooms.hpp"
#include "client/world/avatar/role.hpp"
#include "engine/physics/physics.hpp"
#include "engine/widgets/widgets.hpp"
#include "tests/client/playing.hpp"

using namespace Qm;

namespace {

struct HerFinger : Playing {
  static Vector3 Place() { return RoleManager::Instance().Self()->GetPosition(); }

  // The words of a window's buttons at which a finger meets something else.
  std::string Deaf(const std::string& window) {
    std::string deaf;
    for (auto* label : WaitFor(window)->AllInChildren<Label>()) {
      const auto box = label->node->GetInParents<BoxCollider>();
      const bool isOnButton = box && (box->node->Get<Button>() || box->node->Get<Toggle>());
      if (!isOnButton || !box->IsActive() || label->Text().empty() || !label->IsVisible()) continue;
      const auto top = InterfaceCamera::TopMost(PointOf(label->node));
      if (!top || !top->IsBelow(box->node)) deaf += label->node->Path() + '\n';
    }
    return deaf;
  }
};

}  // namespace

TEST_F(HerFinger, MeetAButtonAlsoAtItsWords) {
  EXPECT_EQ(Deaf("CommunityWindow"), "");
  for (std::string window : {"SocialSystemWindow", "GuildWindow"}) {
    Open(window);
    Seconds(1);
    EXPECT_EQ(Deaf(window), "");
  }
  for (auto [kind, window] : {std::pair(ROOMKIND::ROOMKIND_SNS, "SocialRoomWindow"),
                              std::pair(ROOMKIND::ROOMKIND_KTV, "SingWattingWindow")}) {
    Restart();
    Client::Send<CS_PacketRoomCreateReq>([&](auto& request) {
      request.roomname = "Mine", request.passwd = "sesame", request.roomkind = kind;
    });
    WaitFor(window);
    Seconds(3);
    EXPECT_EQ(Deaf(window), "");
  }
}

TEST_F(HerFinger, LeaveTheSceneAloneWhereAWindowHasWords) {
  const Vector3 stood = Place();
  Tap(PointOf(WaitFor("CommunityWindow/TopLeft/Name")));
  Seconds(1);
  EXPECT_EQ(Place(), stood);
  EXPECT_TRUE(Sees("CommunityWindow"));
}
