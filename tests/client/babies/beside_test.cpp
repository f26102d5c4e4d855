/*
 * Checks that a baby taken out appears once and beside the right parent, in town and in rooms, and
 * after windows and reconnects. The fixture marries Juno to Theolo directly in the server's state
 * and lets Theolo adopt, then waits until the client knows the baby. The tests send requests or
 * change the server's records, and then watch the client's models, which may arrive some frames
 * later. Server state is changed inside server.Do, and the client learns of it by what the server
 * sends.
 */
#include "client/model/babies/baby_manager.hpp"
#include "client/protocol/messages/babies.hpp"
#include "client/resources/optional_files.hpp"
#include "client/world/avatar/baby.hpp"
#include "client/world/avatar/baby_name_board.hpp"
#include "client/world/avatar/role.hpp"
#include "client/world/avatar/user_name_board.hpp"
#include "server/babies/babies.hpp"
#include "server/town/inhabitants.hpp"
#include "tests/client/rooms/in_room.hpp"

namespace {

using namespace Qm;

// Largest distance at which a baby at rest counts as beside its parent; while the parent runs, the
// test allows up to 2.5.
constexpr float kBeside = 0.9f;

struct WithABaby : InRoom {
  WithABaby() {
    server.Do([&] {
      auto& partner = Server::Inhabitants::Named(server, "Theolo");
      theo = partner.usersn;
      const int couple = Server::Couples::Join(server, usersn, theo, "Us");
      Server::Couples::Get(server, couple).status = COUPLE_STATUS::COUPLE_STATUS_MARRIAGE;
      Server::Couples::Grow(server, couple, 5000);
      partner.Ask<CS_PacketBabyAdoptReq>(0);
    });
    Until("the baby", [] { return !BabyManager::Instance().myBabysInfo.empty(); });
    id = BabyManager::Instance().myBabysInfo[0]->id;
  }
  static Role* Me() { return RoleManager::Instance().Self(); }
  // Null while the role or its baby is absent, or when what the role holds is no Baby, so tests
  // can poll it.
  static Baby* BabyOf(Role* role) { return role ? dynamic_cast<Baby*>(role->mBaby.get()) : nullptr; }
  int CountModels() const {  // counts the baby's models in all scenes
    int count = 0;
    // A copy left behind in another scene would be missed if just the current one were searched.
    for (auto& scene : World::Scenes())
      for (auto* root : scene->Roots())
        for (auto* baby : root->AllInChildren<Baby>()) count += baby->babyData->id == id;
    return count;
  }
  // Wait for the baby's model before calling this, because BabyOf may be null.
  static float DistanceToBaby(Role* role) {
    return glm::distance(BabyOf(role)->node->Position(), role->node->Position());
  }
  void SetBabyOut(bool out) {
    Client::Send<CS_PacketBabyOutReq>([&](auto& request) { request.babyid = id, request.out = out; });
  }
  int theo = 0, id = 0;
};

TEST_F(WithABaby, ABabyTakenOutFollowsItsParentThroughTownAndRooms) {
  SetBabyOut(true);
  Until("the baby beside Juno", [] { return BabyOf(Me()) != nullptr; });
  Seconds(2);
  Shot("beside");
  EXPECT_LT(DistanceToBaby(Me()), kBeside);
  // Kept to compare later: new clothes and a new name must change this model in place, not replace
  // it.
  auto* same = BabyOf(Me());
  Me()->MoveTo(Me()->GetPosition() + Vector3(3, 0, 0), {0, 0, -1}, true);
  Seconds(1);
  Shot("runs");
  EXPECT_LT(DistanceToBaby(Me()), 2.5f);
  Me()->UpdateData(RoleManager::Instance().SelfData());
  server.Do([&] {  // the baby gets new clothes and a new name
    auto& baby = *server.store.Get<Kept::Baby>(id).info;
    baby.avatarid = {920016}, baby.name = "Coda";
    Server::Babies::Publish(server, usersn);
    Server::Babies::TellOfChange(server, baby.coupleid);
  });
  Until("its new clothes", [&] { return same->babyData->mParts[4] == 920016; });
  Seconds(3);
  Shot("dressed");
  EXPECT_EQ(BabyOf(Me()), same);
  EXPECT_LT(DistanceToBaby(Me()), kBeside);
  EXPECT_EQ(CountModels(), 1);
  EXPECT_EQ(same->mNameBoard->nameLabel->Text(), "Lv.1 Coda");

  Create({.password = "sesame"});
  Until("the baby in the room", [] { return BabyOf(room().GetMyRole()) != nullptr; });
  Seconds(2);
  Shot("room");
  EXPECT_EQ(CountModels(), 1);
  Tap("DanceWaitingWindow/Container/TopLeft/Return");
  Tap("HallWindow/TopLeft/Back");
  Until("the baby back on the square", [this] { return Sees("CommunityWindow") && BabyOf(Me()); });
  Seconds(1);
  EXPECT_EQ(CountModels(), 1);
  SetBabyOut(false);
  Until("the baby at home", [&] { return CountModels() == 0; });
}

TEST_F(WithABaby, ABabyModelMayLoadInTheFrameThatClosesItsWindow) {
  auto closeThen = [](bool) { UIManager::CloseWindow("BabyGrowthWindow", true); };
  // The same model file is requested once before the window opens and once after, so that closing
  // can fall on either side of the window's own loading.
  OptionalFiles::Fetch(Me()->node, Baby::PathOf(1), closeThen);
  UIManager::OpenWindow("BabyGrowthWindow", {id});
  OptionalFiles::Fetch(Me()->node, Baby::PathOf(1), closeThen);
  Until("its end", [] { return !UIManager::GetWindow("BabyGrowthWindow"); });
  Seconds(0.5);
}

TEST_F(WithABaby, APartyAddsClosenessAndExperience) {
  SetBabyOut(true);
  Create({.kind = ROOMKIND::ROOMKIND_SNS, .password = "sesame"});
  Client::Send<CS_PacketInviteReq>([&](auto& request) { request.targetsn = {theo}; });
  Until("Theolo and the baby", [&] { return room().GetRole(theo) && BabyOf(room().GetMyRole()); });
  auto& board = *room().GetMyRole()->NameBoard();
  // The gain comes after a minute in the room, hence the limit of 70 seconds.
  Until("a minute", [&] { return board.addExp->IsActive(); }, 70);
  Seconds(0.5);
  Shot("party");
  EXPECT_EQ(board.labelAddCoupleExp->Text(), "+5 closeness");
  EXPECT_TRUE(board.labelAddCoupleExp->IsActive());
  EXPECT_FALSE(BabyOf(room().GetMyRole())->mNameBoard->animlist.empty()) << "its energy rises over it";
}

TEST_F(WithABaby, WindowsAndReconnectsDoNotDuplicateABaby) {
  SetBabyOut(true);
  Until("the baby beside Juno", [] { return BabyOf(Me()) != nullptr; });
  for (const char* window : {"BagWindow", "ShopWindow", "PersonalWindow"}) {
    Open(window);
    Seconds(2);
    Shot(window);
    EXPECT_EQ(CountModels(), 1) << window;
    UIManager::ReturnOpenWindow();
    Until("the square", [this] { return Sees("CommunityWindow"); });
  }
  server.CutLines();
  server.Do([&] {  // the baby is sent home while Juno is offline
    // A usersn of 0 marks the baby as being out with neither parent.
    server.store.Get<Kept::Baby>(id).info->usersn = 0;
    Server::Babies::Publish(server, usersn);
  });
  // The longer limit leaves time to reconnect.
  Until("that it is at home", [this] { return CountModels() == 0; }, 60);
}

TEST_F(WithABaby, ABabyOutWithOneParentCannotBeTakenOutByTheOther) {
  server.Do([&] {
    Server::Inhabitants::Named(server, "Theolo").Ask<CS_PacketBabyOutReq>(0, [&](auto& request) {
      request.babyid = id, request.out = true;
    });
  });
  Until("the baby beside Theolo", [&] { return BabyOf(RoleManager::Instance().GetRole(theo)) != nullptr; });
  SetBabyOut(true);
  // A refusal gives no model to wait for, so the test allows a second and then expects Theolo's
  // copy alone.
  Seconds(1);
  EXPECT_FALSE(BabyOf(Me()));
  EXPECT_EQ(CountModels(), 1);
}

}  // namespace
