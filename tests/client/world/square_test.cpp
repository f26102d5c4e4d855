// Tests what happens on the square, from the message or the tap to the screen.
#include "client/core/client_msg_dispatcher.hpp"
#include "client/model/friends/social_system_mgr.hpp"
#include "client/model/player/sys_set_manger.hpp"
#include "client/protocol/messages/account.hpp"
#include "client/protocol/messages/chat_skins.hpp"
#include "client/protocol/messages/couples.hpp"
#include "client/protocol/messages/lobby.hpp"
#include "client/protocol/messages/login.hpp"
#include "client/protocol/messages/rewards.hpp"
#include "client/protocol/messages/shop.hpp"
#include "client/protocol/messages/social_rooms.hpp"
#include "client/resources/optional_files.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "client/ui/overlay/trotting_horse_lamp.hpp"
#include "client/world/avatar/name_board_controller.hpp"
#include "client/world/avatar/role.hpp"
#include "client/world/avatar/user_name_board.hpp"
#include "client/world/scene/building_name_board.hpp"
#include "client/world/scene/scene_controller.hpp"
#include "client/world/scene/scene_manager.hpp"
#include "client/world/scene/stick.hpp"
#include "client/world/scene/walk_ground.hpp"
#include "client/world/sound/sound_controller.hpp"
#include "engine/animation/animator.hpp"
#include "engine/device/settings.hpp"
#include "engine/graphics/screen.hpp"
#include "engine/objects/world.hpp"
#include "engine/script/script.hpp"
#include "engine/templates/template.hpp"
#include "server/guilds/guilds.hpp"
#include "server/pay/vip.hpp"
#include "tests/client/dead_line.hpp"
#include "tools/journey/guest.hpp"
#include "tools/live/crowd.hpp"

using namespace Qm;

namespace {

// Helpers for the tests below. Most tests give an order through a script, a tap or a request from
// a guest, then wait with `Until` for the state that the order must bring about.
struct WorldSquare : Playing {
  // `Push` has to be named by the caller, as in `Tell<CS_PacketRechargeInfoRes>`, because it
  // cannot be deduced from a lambda. `fill` sets the fields of the message that then goes to this
  // player without any request.
  template <class Push>
  void Tell(std::function<void(Push&)> fill) {
    server.Do([&] { Server::Tell<Push>(server, usersn, fill); });
  }
  // Looks the role up on each call instead of keeping it, since it can be null while a scene is
  // being replaced.
  static Role* Me() { return RoleManager::Instance().Self(); }
  // Uses the first free seat of the kind, in the order of `Seats`. The script does nothing if none
  // is free. The call only starts the walk, so tests that need the player seated call
  // `WaitForWalkEnd` next.
  static void GoToSeat(const std::string& kind) {
    Script::Run(
        "for _, seat in ipairs(Seats) do if seat.spot == Qm.SOCIAL_ROOM_POS." + kind +
            " and not People.Taken(seat) then return seat.node:GetComponent('SceneSeat'):Use() end end",
        "test");
  }
  // The condition also holds before a walk has begun, so call this only after the order to walk.
  // The extra 0.3 seconds let the player settle on the seat before a test looks at the role.
  void WaitForWalkEnd() {
    Until("the end of the walk", [] { return !Me()->Controller()->mMoving; });
    Seconds(0.3);
  }
  // A role on a seat hangs below the seat's node, and one that stands or walks hangs below the
  // common root, so the parent tells them apart.
  static bool IsSitting() { return Me()->node->Parent() != RoleManager::Instance().RoleRoot(); }
};

TEST_F(WorldSquare, APlayerDoesNotJumpAfterAppearingOnTheSquare) {
  std::vector<Vector3> places;  // each place where Juno was seen
  const auto frame = eachFrame;
  // The earlier hook is kept and called first, so that whatever the fixture does in each frame
  // goes on.
  eachFrame = [&](double seconds) {
    frame(seconds);
    // Frames count only once the window is open, the role exists and the camera draws its layer.
    // Moves before that are invisible to the player and therefore allowed.
    const bool isSeen = Sees("CommunityWindow") && Me() && Camera::Main()->Sees(Me()->node->layer);
    // A place is added only if it differs from the last one. Standing still gives one entry, a
    // jump from A to B gives two, and a jump there and back gives three.
    if (isSeen && (places.empty() || places.back() != Me()->GetPosition()))
      places.push_back(Me()->GetPosition());
  };
  Restart();
  Seconds(3);
  // Exactly one place is demanded, so the test also fails if the player was never seen at all.
  EXPECT_EQ(places.size(), 1u);
}

TEST_F(WorldSquare, PlayersSitDownOnlyOnReachingASeat) {
  const Vector3 start = Me()->GetPosition();
  GoToSeat("POS_DECK");
  Seconds(0.3);
  // The new walk replaces the one to the lounger after 0.3 seconds. The player must end at the
  // start, not on the seat that was asked for first.
  Script::Run(Format("WalkGround.Instance:WalkTo(Vector3({0}, 0, {1}))", start.x, start.z), "test");
  EXPECT_FALSE(IsSitting());
  WaitForWalkEnd();
  EXPECT_LT(glm::distance(Me()->GetPosition(), start), 0.3f);

  GoToSeat("POS_DECK");
  Seconds(0.3);
  // Opening a window on the way to a seat must not put the player on it either.
  Tap("CommunityWindow/BottomRight/BagWindow");
  EXPECT_FALSE(IsSitting());
  Tap("BagWindow/TopLeft/Back");

  // The second round begins while the player still lies on the lounger, so it also covers going
  // from one seat straight to another. The bag is opened during the rest to get a picture of the
  // pose there.
  for (auto [kind, clip] : {std::pair("POS_DECK", "tang_01"), std::pair("POS_SWIM", "youyong_01")}) {
    GoToSeat(kind);
    WaitForWalkEnd();
    EXPECT_EQ(Me()->Controller()->Animator()->State(), clip);
    Tap("CommunityWindow/BottomRight/BagWindow");
    Seconds(0.8);
    Shot(clip);
    Tap("BagWindow/TopLeft/Back");
  }
}

TEST_F(WorldSquare, PlayersCanUseEveryKindOfSeat) {
  Drag({100, 300}, {900, 300});
  for (std::string kind : {"POS_CHAIR", "POS_SWING", "POS_DOLL", "POS_HORSE", "POS_DECK", "POS_SWIM"}) {
    GoToSeat(kind);
    WaitForWalkEnd();
    // Reads the seat from the script side of the role, whereas `IsSitting` looks at the node's
    // parent.
    EXPECT_TRUE(Lua("return RoleManager.Instance:Self().seat ~= nil").To<bool>()) << kind;
    Node* camera = Camera::Main()->node;
    // Puts the camera six units in front of the player, moved aside and up, so that the picture
    // shows the face and the seat. Two frames pass before the shot so that the new view is drawn.
    camera->SetPosition(Me()->node->Position() + Me()->node->Forward() * 6.0f + Vector3(3, 5, 0));
    camera->LookAt(Me()->node->Position() + Vector3(0, 1, 0));
    Frames(2);
    Shot(kind);
  }
}

TEST_F(WorldSquare, BenchesAreEnteredAndLeftFromTheFront) {
  constexpr double kAFewSteps = 2;  // seconds for a few steps
  int benches = 0;
  // Lua counts from 1, so the loop runs from 1 up to and including `#Seats`.
  for (int i = 1; i <= Lua("return #Seats").To<int>(); ++i) {
    const std::string seat = Format("Seats[{0}]", i);
    if (!Lua("return " + seat + ".spot == Qm.SOCIAL_ROOM_POS.POS_CHAIR and not People.Taken(" + seat + ")")
             .To<bool>())
      continue;
    ++benches;
    // The point lies 0.8 along the seat's negative y axis, in the seat's own coordinates.
    // `Nearest` then moves it onto the ground where players can walk.
    const Vector3 front = WalkGround::Instance->Nearest(
        Lua("return " + seat + ".node:ToWorld(Vector3(0, -0.8, 0))").To<Vector3>());
    // The player is set down right in front of the bench, so two seconds are enough only if the
    // way onto the seat is direct. A way round the bench would take longer and fail the check.
    Me()->SetPosition(front);
    Lua(seat + ".node:GetComponent('SceneSeat'):Use()");
    Seconds(kAFewSteps);
    EXPECT_TRUE(IsSitting()) << i;
    // Walking to the same point must bring the player back within the same short time, which a
    // detour behind the bench would prevent.
    WalkGround::Instance->WalkTo(front);
    Seconds(kAFewSteps);
    EXPECT_LT(glm::distance(Me()->GetPosition(), front), 0.1f) << i;
  }
  // Without this the test would pass even if every bench were skipped as taken.
  EXPECT_GT(benches, 10);
}

TEST_F(WorldSquare, ATapOnAHorsesLegsMountsTheCarousel) {
  Drag({100, 300}, {700, 300});
  Seconds(1);
  const Vector3 eye = Camera::Main()->node->Position();
  // Starts at (1000, 1000, 1000), much farther from the camera than the carousel, so the first
  // free horse replaces it.
  Vector3 legs(1000);
  for (int i = 0; i < 6; ++i) {
    const std::string seat = Format("FindSeat(Qm.SOCIAL_ROOM_POS.POS_HORSE, {0})", i);
    if (Lua("return People.Taken(" + seat + ")").To<bool>()) continue;  // a tap would greet the seat's rider
    // The seat's parent is the horse, and half a unit above its origin are the legs. The horse
    // nearest to the camera is chosen so that no other one stands before it.
    const Vector3 below =
        Lua("return " + seat + ".node:Parent():Position()").To<Vector3>() + Vector3(0, 0.5f, 0);
    if (glm::distance(below, eye) < glm::distance(legs, eye)) legs = below;
  }
  Shot("horses");
  Tap(Vector2(Camera::Main()->WorldToScreen(legs)));
  WaitForWalkEnd();
  EXPECT_TRUE(IsSitting());
  Shot("rider");
}

TEST_F(WorldSquare, OthersVipSignsAndProfilesUpdateAtOnce) {
  constexpr int kBob = 20101;
  Guest ada(server, "Ada");
  ada.Send<CS_PacketUserlistReq>([](auto&) {});
  auto her = [&] { return RoleManager::Instance().GetRole(ada.usersn); };
  // The board may come later than the role, and the next lines use both without a check.
  Until("her", [&] { return her() && her()->NameBoard(); });
  EXPECT_FALSE(her()->NameBoard()->m_VipSpr->node->IsActive());
  // The guest pays while the client already shows her, so the mark can only appear through an
  // update of the board that is there.
  server.Do([&] { Server::Vip::CountPayment(*server.FindPlayer(ada.usersn), "diamonds", 1000); });
  Until("her mark", [&] { return her()->NameBoard()->m_VipSpr->node->IsActive(); });

  SocialSystemMgr::Ins().GoLookPlayer(ada.usersn);
  const std::string motto = "PersonalWindow/Mask/Page/Details/Motto/Label";
  WaitFor(motto);
  // The item has to be in her bag before she asks to wear it, so it is given on the server first.
  server.Do([&] { Server::Bag::Give(server, ada.usersn, kBob, 1); });
  ada.Send<CS_PacketItemEquipReq>([](auto& request) { request.itemcode = kBob, request.inuse = true; });
  ada.Send<CS_PacketModifyUserReq>([](auto& request) { request.sign = "Two left feet"; });
  Until("her new motto", [&] { return Text(motto).find("Two left feet") != std::string::npos; });
  // `HeadIcon` holds the item's code followed by one more digit. Integer division drops that
  // digit: any value from 201010 to 201019 gives 20101.
  EXPECT_EQ(Lua("return Qm.UIManager.GetWindow 'PersonalWindow'.m_Data.HeadIcon // 10").To<int>(), kBob);
}

TEST_F(WorldSquare, ATapOnASeatedPlayerOrTheNameOpensTheMenu) {
  Guest ada(server, "Ada");
  ada.Send<CS_PacketUserlistReq>([](auto&) {});
  ada.Send<CS_PacketRoomEnterPosReq>(
      [](auto& request) { request.pos = SOCIAL_ROOM_POS::POS_SWING, request.point = 2; });
  auto her = [&] { return RoleManager::Instance().GetRole(ada.usersn); };
  // The parent's name shows that she sits on point 2 of the swing, not merely that she has
  // arrived.
  Until("her on the swing", [&] { return her() && her()->node->Parent()->name == "seat_swing_2"; });
  Drag({100, 300}, {700, 300});
  Seconds(1);
  // Aims 0.8 above the role's origin, at the body. The `Vector2` drops the depth that comes with
  // the point on the screen.
  Tap(Vector2(Camera::Main()->WorldToScreen(her()->node->Position() + Vector3(0, 0.8f, 0))));
  WaitFor("PopupMenuWindow");
  Shot("menu");
  // The first menu has to go, or the second wait would be met by it without any tap on the name.
  UIManager::CloseWindow("PopupMenuWindow");
  const auto board = her()->NameBoard();
  Until("the name", [&] { return board->panel->GetAlpha() == 1; });
  // Names are drawn by a camera of their own, so the point on the screen must come from that
  // camera and not from the main one.
  Tap(Vector2(board->BoardCamera()->WorldToScreen(board->nameLabel->node->Position())));
  WaitFor("PopupMenuWindow");
}

TEST_F(WorldSquare, OthersArriveBesideThePlayerAndTheirChangesShow) {
  constexpr int kScooter = 23001, kNameCard = 100030;
  Guest ada(server, "Ada");
  ada.Send<CS_PacketUserlistReq>([](auto&) {});
  auto her = [&] { return RoleManager::Instance().GetRole(ada.usersn); };
  Until("the neighbour", her);
  Seconds(1);
  // She must stand clear of the player but still near: more than 0.8 and less than 5 units away.
  EXPECT_GT(glm::distance(her()->GetPosition(), Me()->GetPosition()), 0.8f);
  EXPECT_LT(glm::distance(her()->GetPosition(), Me()->GetPosition()), 5);
  ada.Send<CS_PacketItemEquipReq>([&](auto& request) { request.itemcode = kScooter, request.inuse = true; });
  Until("her ride", [&] { return her()->MountID() == kScooter; });
  // Changing the name needs the card, so the server puts it into her bag before she sends the
  // request.
  server.Do([&] { Server::Bag::Give(server, ada.usersn, kNameCard, 1); });
  ada.Send<CS_PacketChangeNickReq>([](auto& request) { request.newnick = "Marlo"; });
  Until("her new name", [&] { return her()->Data()->Name == "Marlo"; });
  Shot("neighbour");
}

TEST_F(WorldSquare, OnlyTheNearestPlayersHaveAvatarsWithoutFlickering) {
  constexpr int kMost = 4, kScooter = 23001;
  // `People.Enter()` runs again after the limit is changed, so that the choice of avatars starts
  // afresh with it.
  Lua(Format("Crowd.kMostShown = {0} People.Enter()", kMost));
  Guest ada(server, "Ada");
  ada.Send<CS_PacketUserlistReq>([](auto&) {});
  auto her = [&] { return RoleManager::Instance().GetRole(ada.usersn); };
  auto send = [&](Vector3 to) {
    ada.Send<CS_PacketRoomWalkReq>([&](auto& walk) { walk.posx = to.x, walk.posz = to.z; });
  };
  // At 0.3 units from the player she is sure to be among the nearest four. At `far` others are
  // nearer, and her avatar must go to one of them.
  const Vector3 beside = Me()->GetPosition() + Vector3(0.3f, 0, 0), far(-12, 0, -7);
  send(beside);
  Until("her avatar", her);
  send(far);
  Until("somebody nearer in her place", [&] { return !her(); });
  // She mounts while she has no avatar, so the client can only record it. The last check of this
  // test shows that the record is used when her avatar returns.
  ada.Send<CS_PacketItemEquipReq>([&](auto& request) { request.itemcode = kScooter, request.inuse = true; });
  // Looks at every one of 150 frames, because an avatar that came and went between two longer
  // waits would be missed. The limit is five roles: four others and the player.
  for (int frame = 0; frame < 150; ++frame) {
    Frames(1);
    ASSERT_FALSE(her());
    ASSERT_LE(Me()->node->Parent()->AllInChildren<Role>().size(), kMost + 1u);
  }

  // The player stays in place and only the view turns, so the choice depends on where the camera
  // looks as well as on the distance. The opposite drags must take her avatar away again.
  for (int i = 0; i < 3; ++i) Drag({100, 300}, {900, 300});
  Until("her avatar where one looks", her);
  for (int i = 0; i < 3; ++i) Drag({900, 300}, {100, 300});
  Until("her going", [&] { return !her(); });
  Lua(Format("WalkGround.Instance:WalkTo(Vector3({0}, 0, {1}))", far.x, far.z));
  Until("her avatar where one walks", her);
  EXPECT_LT(glm::distance(her()->GetPosition(), far), 1.5f);
  EXPECT_EQ(her()->MountID(), kScooter);  // Ada mounted her scooter out of sight
}

TEST_F(WorldSquare, FriendsGetAvatarsAndNamesBeforeNearerStrangers) {
  Lua("Crowd.kMostShown = 4 People.Enter()");
  Guest ada(server, "Ada");
  ada.Send<CS_PacketUserlistReq>();
  ada.Send<CS_PacketRoomWalkReq>([](auto& walk) { walk.posx = 9, walk.posz = -10; });
  auto her = [&] { return RoleManager::Instance().GetRole(ada.usersn); };
  // Five roles are the four strangers allowed by the limit plus the player.
  Until("strangers", [] { return Me()->node->Parent()->AllInChildren<Role>().size() == 5; });
  // Six seconds without her show that as a stranger she gets no avatar at that place, so her later
  // appearance must come from the friendship.
  Seconds(6);
  ASSERT_FALSE(her());
  Lua(Format("SocialSystemMgr.Ins:AddFriend({0})", ada.usersn));
  Until("her name", [&] { return her() && her()->NameBoard()->nameLabel->IsVisible(); });
  // Waits as long again, in case the nearer strangers win the place back at a later choice.
  Seconds(6);
  EXPECT_TRUE(her()) << "she stays";
}

TEST_F(WorldSquare, ASeatGoesToTheFirstPlayerAndARideWaitsUntilItIsLeft) {
  constexpr int kScooter = 23001, kFreeLounger = 0;
  Guest ada(server, "Ada");
  ada.Send<CS_PacketUserlistReq>([](auto&) {});
  auto her = [&] { return RoleManager::Instance().GetRole(ada.usersn); };
  Until("the neighbour", her);
  Seconds(1);
  ada.Send<CS_PacketRoomEnterPosReq>(
      [](auto& request) { request.pos = SOCIAL_ROOM_POS::POS_DECK, request.point = kFreeLounger; });
  // Both players want the same lounger, and Ada's request goes out first. The player still walks
  // up to it but must not end up on it.
  Lua(Format("FindSeat(Qm.SOCIAL_ROOM_POS.POS_DECK, {0}).node:GetComponent('SceneSeat'):Use()",
             kFreeLounger));
  WaitForWalkEnd();
  EXPECT_FALSE(IsSitting());

  // She must already be lying down, or the ride would reach her while she is still standing and
  // show at once.
  Until("her rest", [&] { return her()->IsPlayingAnim(RoleMotion::TANGYI1); });
  ada.Send<CS_PacketItemEquipReq>([&](auto& request) { request.itemcode = kScooter, request.inuse = true; });
  // The role's data learns of the scooter immediately, while the role itself keeps 0 as its mount
  // until she has left the seat.
  Until("the news", [&] { return her()->Data()->MountID() == kScooter; });
  EXPECT_EQ(her()->MountID(), 0);
  // Walking away is what frees the seat, and the ride recorded earlier must then show without
  // another request.
  ada.Send<CS_PacketRoomWalkReq>([](auto& request) { request.posz = -8; });
  Until("her ride", [&] { return her()->MountID() == kScooter; });
}

TEST_F(WorldSquare, OthersChangesWhileOfflineShowAfterReconnecting) {
  constexpr int kScooter = 23001;
  Guest ada(server, "Ada");
  ada.Send<CS_PacketUserlistReq>();
  auto her = [&] { return RoleManager::Instance().GetRole(ada.usersn); };
  Until("her avatar", her);
  Seconds(1);
  // Two units from her old place, while the wait below accepts less than 0.5, so an avatar that
  // was never moved cannot pass.
  const Vector3 goal = her()->GetPosition() + Vector3(0, 0, 2);
  server.CutLines();
  ada.Send<CS_PacketRoomWalkReq>([&](auto& walk) { walk.posx = goal.x, walk.posz = goal.z; });
  ada.Send<CS_PacketItemEquipReq>([&](auto& request) { request.itemcode = kScooter, request.inuse = true; });
  Time::Turn(1);  // Juno misses Ada's messages
  server.Do([] {});
  Until("her new place", [&] { return her() && glm::distance(her()->GetPosition(), goal) < 0.5f; });
  Until("her ride", [&] { return her()->MountID() == kScooter; });
}

TEST_F(WorldSquare, PlayersWithoutAnAvatarOccupySeatsAndAppearOnThem) {
  // With a limit of 0 Ada gets no avatar, so the client has to know about her seat without a role
  // sitting on it.
  Lua("Crowd.kMostShown = 0 People.Enter()");
  Guest ada(server, "Ada");
  ada.Send<CS_PacketUserlistReq>();
  Seconds(2);  // until the client knows which seats are taken
  const int point = Lua("for _, seat in ipairs(Seats) do if seat.spot == Qm.SOCIAL_ROOM_POS.POS_CHAIR and "
                        "not People.Taken(seat) then return seat.point end end")
                        .To<int>();
  ada.Send<CS_PacketRoomEnterPosReq>(
      [&](auto& sit) { sit.pos = SOCIAL_ROOM_POS::POS_CHAIR, sit.point = point; });
  Until("the taken seat", [&] {
    return Lua(Format("return People.Taken(FindSeat(Qm.SOCIAL_ROOM_POS.POS_CHAIR, {0}))", point)).To<bool>();
  });
  // `People.Enter()` is not called this time: the raised limit must take effect on its own, and
  // her new avatar must show the sitting pose.
  Lua("Crowd.kMostShown = 30");
  Until("her sitting", [&] {
    Role* her = RoleManager::Instance().GetRole(ada.usersn);
    return her && her->Controller()->Animator()->State() == RoleMotion::SIT1;
  });
}

TEST_F(WorldSquare, TappingADistantStrangerShowsTheName) {
  Guest ada(server, "Ada");
  ada.Send<CS_PacketUserlistReq>();
  ada.Send<CS_PacketRoomWalkReq>([](auto& walk) { walk.posx = 8.5f, walk.posz = -11; });
  auto her = [&] { return RoleManager::Instance().GetRole(ada.usersn); };
  Until("her avatar at rest", [&] { return her() && !her()->Controller()->mMoving; });
  Seconds(1);
  const Vector3 body = her()->GetPosition() + Vector3(0, 0.8f, 0);
  // Makes sure that she is far enough away, since near strangers may show their names without a
  // tap.
  ASSERT_GT(glm::distance(body, Me()->GetPosition()), 6);
  // Refers to the label of her present role, so it may be used only while she keeps that avatar.
  const Label& name = *her()->NameBoard()->nameLabel;
  EXPECT_FALSE(name.IsVisible());
  Shot("stranger");
  Tap(Vector2(Camera::Main()->WorldToScreen(body)));
  Until("her name", [&] { return name.IsVisible(); });
  Shot("tapped");
}

TEST_F(WorldSquare, TheMouseWheelZoomsAndSignsFollowTheScreenSize) {
  auto sign = [] { return Lua("return Signs.all[1].node.localPosition").To<Vector3>(); };
  const Vector3 start = Camera::Main()->node->Position();
  // The wheel event uses `position` for the amount of turning, so the place of the pointer is sent
  // ahead in an event of its own.
  Input::Post({.kind = InputEvent::Kind::Mouse, .code = -1, .position = {480, 200}});
  Input::Post({.kind = InputEvent::Kind::Wheel, .position = {0, 1}});
  Seconds(1);
  EXPECT_GT(Camera::Main()->node->Position().z, start.z + 1);

  // The two sizes differ in shape, about 2.33 to 1 against 1.5 to 1, so a sign that follows the
  // screen has to move. It gets only two frames to do so after the second change.
  Screen::SetSize(1400, 600);
  Seconds(0.5);
  const Vector3 placed = sign();
  Screen::SetSize(960, 640);
  Frames(2);
  EXPECT_NE(sign(), placed);
}

// A text or picture over the world, with its bounds and owner.
struct SceneText {
  std::string what;
  // Measured for all texts in the coordinates of one node, so that the places can be compared
  // directly.
  Rect place;
  // Texts with the same owner are laid out together and may touch; only those of different owners
  // are checked against each other.
  const Node* owner;
};
// Gathers what can be seen at this moment from the name boards, the signs of the buildings and the
// menus. The result is a snapshot and has to be taken anew after each change.
std::vector<SceneText> VisibleTexts() {
  std::vector<SceneText> words;
  const Node* space = NameBoardController::Instance->node->Parent();
  auto add = [&](const Widget* widget, const std::string& what, const Node* owner) {
    constexpr float kSeen = 0.05f;
    // Texts that are empty or have nearly faded out do not count, so two names may cross while one
    // of them is vanishing.
    if (widget->IsVisible() && widget->FinalAlpha() > kSeen && !what.empty())
      words.push_back({what, widget->BoundsIn(space), owner});
  };
  for (Node* board : NameBoardController::Instance->node->Children()) {
    for (auto* label : board->AllInChildren<Label>()) add(label, label->Text(), board);
    // A picture has no text of its own, so it gets one that is not empty, or `add` would leave it
    // out.
    for (auto* picture : board->AllInChildren<Image>()) add(picture, "a badge", board);
  }
  for (auto* sign : space->Need("Signs")->AllInChildren<BuildingNameBoard>())
    add(sign->board.get(), sign->label->Text(), sign->node);
  // All menu items share this owner, so they are compared with names and signs but not with one
  // another.
  Node* menus = UIManager::GetWindow("CommunityWindow")->Root.get();
  for (auto* button : menus->AllInChildren<Button>())
    add(button->node->Get<Widget>(), button->node->name, menus);
  for (auto* label : menus->AllInChildren<Label>())
    if (label->GetPivot() == Pivot::Center) add(label, label->Text(), menus);
  return words;
}

TEST_F(WorldSquare, TextsOverTheSquareDoNotOverlapAndFriendsHaveNames) {
  constexpr int kBadges[] = {1, 2, 3};
  Guest ada(server, "Ada"), ben(server, "Ben");
  // Ada will be a friend and Ben a member of the same guild, so both ways of being close to the
  // player are covered. Ada's badges make her board larger and harder to place.
  server.Do([&] {
    Server::Guilds::AddMember(server, Server::Guilds::Found(server, usersn, "Drummers", ""), ben.usersn);
    Server::Players::Base(server, ada.usersn).badgeid.assign(std::begin(kBadges), std::end(kBadges));
  });
  // The guild was founded directly on the server, so the client asks for its own record again to
  // learn of it.
  GameNetHandler::Instance().GetSelfUserInfoReq();
  Lua(Format("SocialSystemMgr.Ins:AddFriend({0})", ada.usersn));
  Crowd::AddPlayers(server, 40);
  const Vector3 me = Me()->GetPosition();
  float side = 0.8f;  // Ada and Ben stand close to Juno, one on each side
  for (Guest* friendly : {&ada, &ben}) {
    friendly->Send<CS_PacketUserlistReq>();
    // `std::exchange` returns the old side and stores the opposite one: Ada goes to 0.8 right of
    // the player and Ben, in the next round, to 0.8 left.
    friendly->Send<CS_PacketRoomWalkReq>(
        [&](auto& walk) { walk.posx = me.x + std::exchange(side, -side), walk.posz = me.z; });
    Until("the friend", [&] { return RoleManager::Instance().GetRole(friendly->usersn); });
  }
  Seconds(6);
  for (Vector2 size : {Vector2(960, 640), Vector2(1400, 600)}) {
    Screen::SetSize(static_cast<int>(size.x), static_cast<int>(size.y));
    // Looks twelve times, 0.7 seconds apart, because the crowd keeps changing the layout. The view
    // is turned before the ninth look and turned back the other way before the twelfth.
    for (int look = 0; look < 12; ++look) {
      if (look == 8) Drag({500, 300}, {200, 300});
      if (look == 11) Drag({200, 300}, {600, 300});
      Seconds(0.7);
      if (look % 4 == 0) Shot("crowd");
      const auto words = VisibleTexts();
      // The inner loop starts behind `one`, so each pair is compared once and no text with itself.
      for (auto one = words.begin(); one != words.end(); ++one)
        for (auto other = one + 1; other != words.end(); ++other)
          EXPECT_TRUE(one->owner == other->owner || !FreePlaces::DoOverlap(one->place, other->place))
              << one->what << " lies on " << other->what;
      // Names are demanded only before the first turn, since afterwards the three may be out of
      // view.
      if (look < 8)
        for (std::string name : {"Juno", "Ada", "Ben"})
          EXPECT_TRUE(std::ranges::count(words, name, &SceneText::what)) << name << " has no name";
    }
  }
  // The size of the screen outlasts the test, so it is set back for those that follow.
  Screen::SetSize(960, 640);
}

TEST_F(WorldSquare, ASmallerWindowKeepsTheSignsOfTheBuildings) {
  Screen::SetSize(1280, 720);
  // Signing in again builds the square at the larger size, so that the signs are first placed
  // there and then have to fit into the smaller window.
  GameNetHandler::Instance().ReturnLoginUI();
  SignInAsGuest(*this);
  WaitFor("CommunityWindow/BottomRight/BagWindow");
  Seconds(3);
  Screen::SetSize(960, 640);
  Seconds(1);
  const auto words = VisibleTexts();
  for (std::string sign : {"Lovers' Tree", "Guild House", "Claw Corner", "Dance Hall", "Karaoke"})
    EXPECT_TRUE(std::ranges::count(words, sign, &SceneText::what)) << sign;
}

TEST_F(WorldSquare, SignsReturnAfterATipHasCoveredThem) {
  // Picks the signs out of all visible texts by their owner, which carries a `BuildingNameBoard`.
  auto signs = [] {
    std::set<std::string> shown;
    for (auto& word : VisibleTexts())
      if (word.owner->Get<BuildingNameBoard>()) shown.insert(word.what);
    return shown;
  };
  const auto before = signs();
  EXPECT_TRUE(before.contains("Lovers' Tree"));
  TopUI::Instance().ShowTip(
      std::string("One line that is as wide as a line can be, and lies on two of the signs"));
  // The change has to be seen first. Without this wait the next one would be met at once, before
  // the tip had covered anything.
  Until("the tip before them", [&] { return signs() != before; });
  Until("all signs", [&] { return signs() == before; });
  // The signs must also stay, so they are compared once more after two seconds.
  Seconds(2);
  EXPECT_EQ(signs(), before);
}

TEST_F(WorldSquare, BadgesShowTogetherWithTheVipSign) {
  server.Do([&] {
    Server::Players::Base(server, usersn).badgeid = {1, 2, 11};
    Server::Vip::CountPayment(*server.FindPlayer(usersn), "diamonds", 1000);
  });
  GameNetHandler::Instance().GetSelfUserInfoReq();
  const UserNameBoard& board = *Me()->NameBoard();
  Until("the sign", [&] { return board.m_VipSpr->IsActive(); });
  // Opens and closes a window after the sign has appeared, so the badges have to come back fully
  // opaque beside it.
  Lua("Qm.UIManager.OpenWindow('BagWindow', {})");
  Seconds(1);
  Tap("BagWindow/TopLeft/Back");
  Until("the badges", [&] { return board.badgeGrid->node->Need<Widget>()->FinalAlpha() == 1; });
  Shot("badges");
}

TEST(FreePlaces, AMovedNameAvoidsTheAreaKeptClear) {
  FreePlaces places;
  places.Clear({0, 0, 400, 300});
  places.keptClear = Rect{0, 200, 100, 100};
  places.Take({190, 240, 80, 20});
  // The name spans 110 to 200 and the taken place starts at 190, so moving 10 to the left is
  // enough. That puts it at 100, the very edge of `keptClear`, and any gap between names pushes it
  // inside. Up or down would take at least 20.
  const Rect name{110, 240, 90, 20};  // the shortest way out leads into `keptClear`
  const auto way = places.OffsetToFreePlace(name, 56, std::nullopt);
  // Has to stop the test when no place was found, because the next line reads the value.
  ASSERT_TRUE(way);
  EXPECT_FALSE(FreePlaces::DoOverlap(FreePlaces::Moved(name, *way), *places.keptClear));
}

TEST_F(WorldSquare, NoTextLiesBelowANewArrivalsName) {
  Seconds(5);  // until an inhabitant comes with her child
  const auto words = VisibleTexts();
  const auto own = std::ranges::find(words, "Juno", &SceneText::what);
  ASSERT_NE(own, words.end());
  // A strip of the same size directly under the player's name: a name 20 high moves down by 20.
  const Rect below = FreePlaces::Moved(own->place, {0, -own->place.height});
  for (auto& word : words)
    EXPECT_TRUE(word.owner == own->owner || !FreePlaces::DoOverlap(word.place, below)) << word.what;
}

TEST_F(WorldSquare, OrdersAndLoveLettersCanBeRefusedInTheSettings) {
  using enum ret_error_code;
  constexpr int kHoodieForAWeek = 204001;
  Guest ada{server, "Ada"};
  // Ada orders an item at the player's expense and sends a love letter, and both results come back
  // as a pair. Each call sends both requests anew, so it shows the settings in force at that
  // moment.
  auto answers = [&] {
    auto order = ada.Ask<CS_PacketItemShopTakeRes, CS_PacketItemShopTakeReq>([&](auto& request) {
      request.targetsn = usersn;
      request.shopbatch = std::make_shared<ShopBatch>();
      request.shopbatch->shopid = {kHoodieForAWeek};
      request.shopbatch->buycnt = {1};
    });
    auto letter = ada.Ask<CS_PacketCoupleConfessionRes, CS_PacketCoupleConfessionReq>([&](auto& request) {
      request.targetsn = usersn;
      request.content = "Dance with me?";
    });
    return std::pair(order->res, letter->res);
  };
  auto openSettings = [&] {
    Tap("CommunityWindow/BottomRight/More");
    Tap("CommunityWindow/Drawer/Plate/Settings");
  };
  // Reads the two settings from the server's store and not from the switches, so a wait on it ends
  // only when the change has arrived there.
  auto refuses = [&] {
    std::pair<bool, bool> kept;
    server.Do([&] {
      auto& character = server.store.Get<Kept::Character>(usersn);
      kept = {character.refusesBills, character.refusesLoveLetters};
    });
    return kept;
  };
  openSettings();
  Tap("SysSet/Board/RefuseOrder");
  Tap("SysSet/Board/RefuseLover");
  Until("the server", [&] { return refuses() == std::pair(true, true); });
  EXPECT_EQ(answers(), std::pair(ERROR_SHOP_TAKE_REFUSE, ERROR_COUPLE_CONFESSION_U_REFUSE));
  Tap("SysSet/Board/Close");
  // Opened afresh so that the picture shows the switches as they were kept, not as they were left
  // by the taps.
  openSettings();
  Seconds(0.5);
  Shot("refused");
  Tap("SysSet/Board/RefuseLover");
  Until("the server", [&] { return refuses() == std::pair(true, false); });
  // The zero value of the enum stands for no error, so the letter goes through while the order is
  // still refused.
  EXPECT_EQ(answers(), std::pair(ERROR_SHOP_TAKE_REFUSE, ret_error_code{}));
  // The request caused by this tap gets lost, and nobody taps again. The server can reach the new
  // state only if the client repeats it.
  LoseRequest<CS_PacketAcceptBillReq>(*this, [&] { Tap("SysSet/Board/RefuseLover"); });
  Until("what was lost", [&] { return refuses() == std::pair(true, true); });
}

TEST_F(WorldSquare, ButtonsBesideTheOpenDrawerCanBeTapped) {
  const std::string row = "CommunityWindow/BottomRight/";
  Tap(row + "More");
  WaitFor("CommunityWindow/Drawer");
  Seconds(0.5);
  // Taps the point on the screen and not the button by name, so the touch goes to whatever lies on
  // top there. An open drawer that swallowed it would fail the test.
  Tap(PointOf(WaitFor(row + "More")));
  Until("the closed drawer", [this] { return !Sees("CommunityWindow/Drawer"); });
  Tap(row + "More");
  // The drawer is open again, and this single tap must already open the bag instead of only
  // closing the drawer.
  Tap(PointOf(WaitFor(row + "BagWindow")));
  WaitFor("BagWindow/Right/Page");
}

TEST_F(WorldSquare, ADraggedSettingIsSavedOnceASecondAndOnPausing) {
  const std::string file = Device::persistentPath + "/settings.json";
  // Equal times fall together in the set, so its size is the number of different versions of the
  // file that were seen, including the one from before the drag.
  std::set<std::filesystem::file_time_type> saves;
  Open("SysSet");
  const Vector2 middle = PointOf(WaitFor("SysSet/Board/BgVolume"));
  Touch(TouchPhase::Began, middle);
  // The slider moves by one pixel in each of 60 frames, and the finger is never lifted. Saving at
  // every change would give far more than the nine versions allowed.
  for (float way = 0; way < 60; ++way) {
    Touch(TouchPhase::Moved, middle + Vector2(way, 0));
    Frames(1);
    saves.insert(std::filesystem::last_write_time(file));
  }
  EXPECT_LT(saves.size(), 10u);
  // Going away must write the latest value even though the drag has not ended and the next regular
  // save is not yet due.
  for (bool away : {true, false}) World::Pause(away);
  const float volume = Settings::GetFloat("BgVolume");
  EXPECT_GT(volume, 0.55f);
  // Reads the file back in place of the values in memory, so the comparison shows what really was
  // saved. The value must exceed 0.55 first, which proves that the drag moved the slider from its
  // middle.
  Settings::Open(file);
  EXPECT_EQ(Settings::GetFloat("BgVolume"), volume);
}

TEST_F(WorldSquare, SettingsApplyAtOnceAndHaveASignOutButton) {
  auto open = [&] {
    Tap("CommunityWindow/BottomRight/More");
    Shot("more");
    Tap("CommunityWindow/Drawer/Plate/Settings");
  };
  open();
  for (std::string key : {"BgVolume", "MusicVolume", "MusicEffect", "MusicOffset"}) {
    Tap("SysSet/Board/" + key);  // taps the slider's middle
    // A key that was never stored gives -1 and fails. The middle of `MusicOffset` is 0.1, while
    // that of the other three is 0.5.
    EXPECT_NEAR(Settings::GetFloat(key, -1), key == "MusicOffset" ? 0.1f : 0.5f, 0.02f) << key;
  }
  for (std::string key : {"RefuseInvite", "RefuseShake"}) Tap("SysSet/Board/" + key);
  auto& switches = SysSetManger::Ins();
  EXPECT_TRUE(switches.IsRefuseInvite() && switches.IsCloseShake());
  // While the settings are open a tap cannot get to the currencies, and closing them must make
  // these reachable again.
  EXPECT_FALSE(Reaches("Riches/Gold"));
  Tap("SysSet/Board/Close");
  Until("the currencies", [&] { return Reaches("Riches/Gold"); });
  open();
  // The second tap on the same switch must turn it off again.
  Tap("SysSet/Board/RefuseShake");
  EXPECT_FALSE(switches.IsCloseShake());
  Seconds(0.3);
  Shot("settings");

  Tap("SysSet/Board/SignOut");
  WaitFor("LoginWindow/Welcome");
  EXPECT_EQ(Text("LoginWindow/Welcome/Name"), "Juno");
  Until("the music", [] { return SoundController::Instance->BgAudio()->IsPlaying(); });
  Seconds(0.5);
  Shot("welcome");
  Tap("LoginWindow/Welcome/Continue");
  WaitFor("CommunityWindow");
}

TEST_F(WorldSquare, DotsMarkMenuButtonsWithNews) {
  const std::string menu = "CommunityWindow/BottomRight/";
  WaitFor(menu + "SocialSystemWindow");
  // Neither dot may be there at the start, or the waits below would prove nothing.
  EXPECT_FALSE(Sees(menu + "SocialSystemWindow/Dot") || Sees(menu + "TaskWindow/Dot"));
  server.Do([&] { Server::Dots::Light(server, usersn, REDPOINT::REDPOINT_FRIENDPOINT); });
  Until("friends", [&] { return Sees(menu + "SocialSystemWindow/Dot"); });
  Time::Turn(5 * 60);  // lets 5 minutes of play time pass
  Until("tasks", [&] { return Sees(menu + "TaskWindow/Dot"); });
  Seconds(0.3);
  Shot("dots");
  Tap(menu + "TaskWindow");
  // The dot on the button must lead to one on the tab about time spent online, the page that has
  // the news.
  WaitFor("TaskWindow/Tabs/Online/Dot");
}

TEST_F(WorldSquare, DotsAreForgottenOnSignOut) {
  const std::string dot = "CommunityWindow/BottomRight/TaskWindow/Dot";
  server.Do([&] { Server::Dots::Light(server, usersn, REDPOINT::REDPOINT_QUEST); });
  Until("the dot", [&] { return Sees(dot); });
  Tap("CommunityWindow/BottomRight/More");
  Tap("CommunityWindow/Drawer/Plate/Settings");
  Tap("SysSet/Board/SignOut");
  WaitFor("LoginWindow/Welcome");
  // Cleared only after signing out, so a dot that the client had kept would still show after
  // `Continue`.
  server.Do([&] { Server::Dots::Clear(server, usersn, REDPOINT::REDPOINT_QUEST); });  // seen on another phone
  Tap("LoginWindow/Welcome/Continue");
  Until("the square", [&] { return Reaches("CommunityWindow/BottomRight/TaskWindow"); });
  // A dot could arrive shortly after the square, so its absence is checked only after a second.
  Seconds(1);
  EXPECT_FALSE(Sees(dot));
}

TEST_F(WorldSquare, ServerMessagesUpdateTheBannerHeartsAndSettings) {
  Tell<CS_PacketChatHengfuRes>([](auto& banner) {
    banner.res = ret_error_code::ERROR_CHAT_NOTICE;
    banner.type = HENGFU_TYPE::HENGFU_SYSTEM_GM;
    banner.content = "The band plays at eight";
  });
  Until("the banner", [] { return TrottingHorseLamp::Ins()->Visible(); });
  // The content is in the last label of the banner.
  EXPECT_EQ(TrottingHorseLamp::Ins()->widget->node->AllInChildren<Label>().back()->Text(),
            "The band plays at eight");

  // The inner record is a shared pointer and has to be created before its fields are set. `tili`
  // is the number shown beside the hearts, and `viplevel` makes the sign at the top left appear.
  Tell<CS_PacketUpdateInfoRes>([](auto& push) {
    push.updateinfo = std::make_shared<PacketUpdateInfo>();
    push.updateinfo->level = 1, push.updateinfo->tili = 7, push.updateinfo->viplevel = 10;
  });
  Until("the hearts", [] { return World::FindComponent<RichesLabels>()->physicalLabel->Text() == "7"; });
  EXPECT_TRUE(Sees("CommunityWindow/TopLeft/Vip"));
  Seconds(4);
  Shot("banner");

  // The record is fetched once and the messages must change this same object, because the wait
  // below keeps looking at it.
  auto self = RoleManager::Instance().SelfData();
  Tell<CS_PacketRechargeInfoRes>([](auto& answer) { answer.recharge = 60; });
  Tell<CS_PacketHideInviteSettingRes>([](auto& answer) { answer.need_invite_tohide = true; });
  // The single flag in the second message has to set both `RefuseMountInvite` and
  // `RefuseMountRequire`.
  Until("the record",
        [&] { return self->HasFirstPay && self->RefuseMountInvite && self->RefuseMountRequire; });
}

TEST_F(WorldSquare, TheSticksMoveTheAvatarAndTurnTheCamera) {
  Node* left = new Node("Left", UIManager::GetWindow("CommunityWindow")->Root.get());
  // Half of a 960 wide screen to the left of the middle, so the sticks, at 150 from this node,
  // stand near the left edge.
  left->SetLocalPosition({-480, 0, 0});
  auto place = [&](const char* piece, float y) {
    Node* stick = Assets::Load<Template>(Format("UI/Shared/{0}.tmpl", piece))->Instantiate(left);
    stick->SetLocalPosition({150, y, 0});
    return stick;
  };
  Node *walk = place("stick", -170), *turn = place("turn_stick", 110);
  // The stick moves the role it is given here, so this has to come before the first drag.
  walk->Get<Stick>()->mRole = Me();
  Seconds(0.2);
  Shot("stick");
  const Vector3 start = Me()->GetPosition();
  Drag(PointOf(walk) + Vector2(10, 0), PointOf(walk) + Vector2(80, 0));
  EXPECT_GT(Me()->GetPosition().x, start.x + 0.3f);
  // Letting go at the end of the drag must stop the player.
  EXPECT_FALSE(Me()->isMoving);

  float farthest = 0;
  // Keeps the largest turn sent during the drag, since the event can come many times and smaller
  // values may follow.
  EventSubscription turns(MH_Room, MA_RotateCamera,
                          [&](Args way) { farthest = std::max(farthest, way.Get<Vector2>(0).x); });
  Drag(PointOf(turn) + Vector2(10, 0), PointOf(turn) + Vector2(120, 0));
  // The drag is 110 long, but the turn that is sent must peak at the stick's own `distance`.
  EXPECT_NEAR(farthest, turn->Get<Stick2>()->distance, 0.5f);
}

TEST_F(WorldSquare, EnteringAMissingSceneDownloadsIt) {
  auto lacks = [](const char* path) { return !OptionalFiles::AreHere(path); };
  for (auto* first : {"harbour_stage.scene", "ladder_ring.scene", "Dancing/10000.controller"})
    EXPECT_FALSE(lacks(first)) << first;
  EXPECT_TRUE(lacks("Avatar/Baby_body_3.prefab"));  // a new town has no baby of that age
  // Stops here if the scene is already present, because then nothing would be downloaded and the
  // rest would prove nothing.
  ASSERT_TRUE(lacks("wutai_011.scene"));

  bool there = false;
  auto go = [&] { SceneManager::Instance().ChangeScene("wutai_011", [&] { there = true; }, 1); };
  ExpectErrors("503", "download file");
  // Lets every download fail, so the change of scene must end back on the square without calling
  // the callback. The expected errors are announced before, so that they do not fail the test.
  updates.faults.failEvery = 1;
  go();
  Until("the way back", [] { return SceneManager::Instance().Current() == "Community2" && Me(); });
  EXPECT_FALSE(there);
  // The same request has to work after a failure, so a failed download may leave nothing behind
  // that blocks it.
  updates.faults.failEvery = 0;
  go();
  Until("the garden", [&] { return there; });
  Seconds(0.5);
  EXPECT_EQ(SceneManager::Instance().CurrentController()->weddingPositions.size(), 7u);
  Shot("garden");
}

// A player leaves a round while its stage loads, and the waiting room uses the same stage.
TEST_F(WorldSquare, RequestingASceneTwiceStillLoadsIt) {
  const std::string place = "harbour_stage";
  auto& scenes = SceneManager::Instance();
  // Leaves 0 to 9 frames between the two requests, so that the second one meets the first at
  // different stages of its loading.
  for (int between = 0; between < 10; ++between) {
    bool there = false;
    // The first callback does nothing, so `there` can only be set by the second request.
    scenes.ChangeScene(place, [] {});
    Frames(between);
    scenes.ChangeScene(place, [&] { there = true; });
    Until("the place", [&] { return there; });
    // The step of the loop also runs a frame, so the controller is checked right after the
    // callback and on the two frames that follow. A late end of the first load must not remove it.
    for (int frame = 0; frame < 3; ++frame, Frames(1))
      ASSERT_TRUE(scenes.CurrentController()) << between << " frames between them";
  }
}

}  // namespace

TEST_F(WorldSquare, SignsStandStillWhileATipComesAndGoes) {
  // Keeps the height of each visible sign by its text. A sign that vanishes changes the map just
  // as one that moves does.
  auto signs = [] {
    std::map<std::string, float> heights;
    for (auto& word : VisibleTexts())
      if (word.owner->Get<BuildingNameBoard>()) heights[word.what] = word.place.y;
    return heights;
  };
  Seconds(1);
  const auto before = signs();
  // The tip is shown from the answer to the box, so it comes at the moment the box goes away.
  Lua("Box.Ask('Drums', 'Once more?', function() TopUI.Instance:ShowTip('Again!', 0.5, nil) end)");
  WaitFor("MessageBoxWindow");
  int moves = 0;
  // `step` copies the earlier hook before the new one is assigned. Calling `eachFrame` itself in
  // here would call this lambda without end.
  eachFrame = [&, step = eachFrame](double seconds) {
    step(seconds);
    // Adds one for each frame in which the signs differ from the start, so even a single frame out
    // of place is noticed.
    moves += signs() != before;
  };
  Tap("MessageBoxWindow/Mask/Background/OK");
  // Proves that the tip did appear. The two seconds after it cover its short stay and its going.
  WaitFor("/TopUI/Tips/Tip(Clone)");
  Seconds(2);
  EXPECT_EQ(moves, 0);
}
