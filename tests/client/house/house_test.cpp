/*
 * Plays the married couple's house in a running client against a server that tests can reach into.
 * Juno acts through taps, and now and then a script, while her partner Ada acts through protocol
 * messages alone. A test usually builds its start in a fixed order: marriage, baby, entering the
 * house, then the partner's arrival, since the house refuses unmarried players and asks a close
 * couple without a baby to adopt. Taps and messages take effect some frames later, so steps wait
 * for a visible result before the next one relies on it.
 */
#include "client/chat/boards/waiting_room_chat_bubble.hpp"
#include "client/chat/chat_sender.hpp"
#include "client/house/couple_house_window.hpp"
#include "client/model/babies/baby_manager.hpp"
#include "client/model/couples/lovers_tree_mgr.hpp"
#include "client/model/house/couple_house.hpp"
#include "client/model/items/bag_data_manager.hpp"
#include "client/protocol/messages/account.hpp"
#include "client/protocol/messages/babies.hpp"
#include "client/protocol/messages/chat.hpp"
#include "client/protocol/messages/couple_house.hpp"
#include "client/protocol/messages/rooms.hpp"
#include "client/protocol/messages/shop.hpp"
#include "client/ui/boxes/box.hpp"
#include "client/ui/overlay/touch_effects.hpp"
#include "client/world/avatar/baby.hpp"
#include "client/world/avatar/role.hpp"
#include "client/world/scene/avatar_cameras.hpp"
#include "client/world/scene/camera_control.hpp"
#include "client/world/scene/scene_manager.hpp"
#include "client/world/scene/walk_ground.hpp"
#include "engine/animation/animator.hpp"
#include "engine/graphics/cover.hpp"
#include "engine/graphics/screen.hpp"
#include "server/babies/babies.hpp"
#include "server/couples/couples.hpp"
#include "server/rooms/lobby.hpp"
#include "tests/client/no_place_comes.hpp"
#include "tests/client/playing.hpp"
#include "tools/journey/double_tap.hpp"

namespace {

using namespace Qm;
using enum SOCIAL_ROOM_POS;

// Paths to parts of the house window start with this; the slash at its end lets tests append the
// rest directly.
const std::string kWindow = "CoupleHouseWindow/Container/";

// The inherited usersn is Juno, whose client is on the screen. Ada is a second player on the same
// server, so a test can check both what Juno sees of Ada and what the server tells Ada of Juno.
struct HouseForTwo : Playing {
  Guest ada{server, "Ada"};

  // The default closeness of 5000 is enough for babies in the house; with 0, the house shows only
  // a label about adoption.
  void Marry(int closeness = 5000) { Marry(ada.usersn, closeness); }
  void Marry(int partner, int closeness) {
    // The couple is written straight into the server's state, without a proposal or a wedding. The
    // client then asks for its user info, and the wait ends once coupleInfo is set, so later steps
    // can rely on it.
    server.Do([&] {
      const int couple = Server::Couples::Join(server, usersn, partner, "Next Dance");
      Server::Couples::Get(server, couple).status = COUPLE_STATUS::COUPLE_STATUS_MARRIAGE;
      Server::Couples::Grow(server, couple, closeness);
    });
    GameNetHandler::Instance().GetSelfUserInfoReq();
    Until("the couple", [] { return LoversTreeMgr::Ins().coupleInfo != nullptr; });
  }
  // Ada adopts, not Juno, so the wait also checks that news of the baby reaches the other parent's
  // client.
  void Adopt() {
    ada.Ask<CS_PacketBabyAdoptRes, CS_PacketBabyAdoptReq>();
    Until("the baby", [] { return !BabyManager::Instance().MyBabyInfo().empty(); });
  }
  // The second baby gets the other gender, so that each of the two selection buttons stands for
  // one baby: if the first is a boy, the request asks for a girl. This does not wait for the
  // client to know the second baby; tests wait for both places in m_Babies after entering.
  void AdoptTwo() {
    Adopt();
    server.Do([&] {
      const auto first = Server::Babies::Of(server, Server::Couples::Of(server, usersn))[0];
      first->evol = 3;
      Server::Wallet::Give(server, ada.usersn, MONEYTYPE::MCASH, 100);
      otherGender = first->gender == GENDER::GENDER_MALE ? GENDER::GENDER_FEMALE : GENDER::GENDER_MALE;
    });
    ada.Ask<CS_PacketBabyAdoptRes, CS_PacketBabyAdoptReq>(
        [&](auto& request) { request.gender = otherGender; });
  }
  // The click is sent to the sign's node by script, so it does not matter where the sign lies on
  // the screen. The argument names what should appear: the house by default, but also a refusal,
  // the adoption window or the loading screen.
  void GoHome(const char* window = "CoupleHouseWindow") {  // taps the house's sign on the square
    Lua(R"(for _, sign in ipairs(Signs.all) do
             if sign.mark.name == 'board_my_house' then sign.node:Find 'Board':Tell('OnClick', {}) end
           end)");
    Until("home", [&] { return Sees(window); });
  }
  // Dereferences CurrentHouse, which is empty outside the house, so call this and the helpers
  // built on it only while the house is known to exist.
  static CoupleHouse& House() { return *CoupleHouse::CurrentHouse; }
  // Null while Juno has no figure in the house, as before the first baby; tests use this as a
  // condition.
  Role* Me() { return House().GetRole(usersn); }
  Role* Partner() { return House().GetRole(ada.usersn); }
  // Can be called again after she has left. She comes in at x = -1, and the wait ends when her
  // figure exists in Juno's client.
  void LetPartnerEnter() {
    ada.Send<CS_PacketBabyInRoomReq>([](auto& request) { request.inRoom = true, request.posx = -1; });
    Until("the partner", [&] { return Partner() != nullptr; });
  }
  // Only sends the request, so callers must wait for the seat or the animation themselves.
  // POS_NONE makes her get up, and the point tells places of the same kind apart, such as the two
  // chairs.
  void MovePartnerTo(SOCIAL_ROOM_POS pos, int point = 0) {
    ada.Send<CS_PacketHouseEnterPosReq>([&](auto& request) { request.pos = pos, request.point = point; });
  }
  // Furniture stands in the scene, not in the interface, so its place on the screen comes from the
  // main camera. The point lies 0.2 above the thing's origin.
  void TapOn(Node* thing) {
    Tap(Vector2(
        CameraControl::Instance->MainCamera()->WorldToScreen(thing->Position() + Vector3(0, 0.2f, 0))));
  }
  // This reads the figure's animation, SeatOf the place that the house has recorded. A test of the
  // bed needs both, as the place is the same for both sleepers but their clips differ.
  bool IsPlaying(Role* role, const char* clip) { return role->IsPlayingAnim(clip); }
  SOCIAL_ROOM_POS SeatOf(int id) { return House().GetSlotInfo(id)->pos; }
  GENDER otherGender{};  // the second baby's gender
};

// The refused visit has to come before Marry, because nothing here dissolves the marriage again.
TEST_F(HouseForTwo, CouplesCanSitSleepAndLeaveTheHouse) {
  GoHome("MessageBoxWindow");  // a message refuses unmarried players
  EXPECT_EQ(Text("MessageBoxWindow/Mask/Background/Others/LabelTitle"), "My House");
  Tap("MessageBoxWindow/Mask/Background/OKOne");
  Marry();
  Adopt();
  // The same window is opened on the square and then again at home. Closing it the second time
  // must bring back the house, not the square where it was first opened.
  Open("RechargeWindow", {1});
  GoHome();
  Open("RechargeWindow", {1});
  Tap("RechargeWindow/Mask/Board/TopLeft/btn_close");
  Until("home again, not the square", [this] { return Sees("CoupleHouseWindow"); });
  Shot("alone");
  LetPartnerEnter();
  Seconds(1);
  Shot("both");
  const auto window = UIManager::GetWindow<CoupleHouseWindow>();
  TapOn(window->bed.get());
  Until("sleep", [&] { return SeatOf(usersn) == POS_HOUSE_BED; });
  // The clip depends on how many lie in the bed: one sleeper plays HOUSEBED, while of two the
  // first plays HOUSEBED_L and the second HOUSEBED_R. When one gets up, the other must change back
  // to HOUSEBED.
  EXPECT_TRUE(IsPlaying(Me(), RoleMotion::HOUSEBED));
  MovePartnerTo(POS_HOUSE_BED);
  Until("two sleepers", [&] { return IsPlaying(Partner(), RoleMotion::HOUSEBED_R); });
  EXPECT_TRUE(IsPlaying(Me(), RoleMotion::HOUSEBED_L));
  Seconds(4);
  Shot("bed");
  MovePartnerTo(POS_NONE);
  Until("one sleeper", [&] { return IsPlaying(Me(), RoleMotion::HOUSEBED); });
  TapOn(window->yizi[0].get());
  Until("the chair", [&] { return SeatOf(usersn) == POS_HOUSE_CHAIR; });
  // Point 1 instead of the default 0, as Juno already sits on one of the chairs.
  MovePartnerTo(POS_HOUSE_CHAIR, 1);
  Until("the other", [&] { return SeatOf(ada.usersn) == POS_HOUSE_CHAIR; });
  ada.Send<CS_PacketBabyRoomTalkReq>(
      [](auto& request) { request.content = "Tea for two, and all of the evening before us. Who pours?"; });
  Seconds(1);
  Shot("chairs");
  const auto& said = UIManager::GetWindow<WaitingRoomChatBubble>()->_ChatBubbleList.at(ada.usersn);
  // Both bounds are taken against the same null frame, so they can be compared although the bubble
  // and the plate belong to different windows. The long sentence above makes a large bubble, which
  // is more likely to reach the plate.
  const auto boundsOf = [](Node* part) { return part->Need<Widget>()->BoundsIn(nullptr); };
  EXPECT_FALSE(FreePlaces::DoOverlap(boundsOf(said->_root->Need("Cover")),
                                     boundsOf(WaitFor(kWindow + "TopRight/Plate"))));
  Tap(kWindow + "BottomRight/Leave");
  Until("he stands", [&] { return SeatOf(usersn) == POS_NONE; });
  Tap(kWindow + "TopLeft/Return");
  Until("the square", [this] { return Sees("CommunityWindow"); });
  // Leaving must both drop the house and give Juno her figure on the square again. The second
  // visit then shows that nothing left over from the first one blocks the way in.
  EXPECT_FALSE(CoupleHouse::CurrentHouse);
  EXPECT_TRUE(RoleManager::Instance().Self());
  GoHome();
}

TEST_F(HouseForTwo, ADoubleTapThatClosesAWindowDoesNotReachAChair) {
  Marry();
  Adopt();
  GoHome();
  const auto chair = UIManager::GetWindow<CoupleHouseWindow>()->yizi[0];
  // Worked out anew at each use, since the chair's place on the screen depends on where the camera
  // is at that moment.
  const auto point = [&] {
    return Vector2(
        CameraControl::Instance->MainCamera()->WorldToScreen(chair->Position() + Vector3(0, 0.2f, 0)));
  };
  Open("ItemTipCenter", {"Chair", "To sit on."});
  Node* ok = WaitFor("ItemTipCenter/Tip/Sprite/BtnOk");
  // Moves the tip's button exactly over the chair. The first tap of the pair closes the tip, and
  // the second then falls on a point where only the chair is left.
  ok->SetPosition(InterfaceCamera::For(ok)->GetCamera()->ScreenToWorld({point(), 0}));
  Seconds(1);
  Shot("tip_over_the_chair");
  TapTwice(*this, point());
  EXPECT_FALSE(Sees("ItemTipCenter"));
  // A tap that reached the chair would first make her walk there, so the seat is checked only
  // after five seconds.
  Seconds(5);
  EXPECT_EQ(SeatOf(usersn), POS_NONE);
  // The same gesture without a window must seat her. Otherwise the check above could pass just
  // because the point misses the chair.
  TapTwice(*this, point());
  Until("the chair", [&] { return SeatOf(usersn) == POS_HOUSE_CHAIR; });
}

// The sleeper lies on the bed, so the tap hits both. It has to count for the bed: no menu about
// the partner within half a second, and then Juno as the second sleeper, with the clip HOUSEBED_R.
TEST_F(HouseForTwo, ATapOnASleepingPartnerLeadsToBedNotToAMenu) {
  Marry();
  Adopt();
  GoHome();
  LetPartnerEnter();
  MovePartnerTo(POS_HOUSE_BED);
  Until("one sleeper", [&] { return IsPlaying(Partner(), RoleMotion::HOUSEBED); });
  TapOn(UIManager::GetWindow<CoupleHouseWindow>()->bed.get());
  Seconds(0.5);
  EXPECT_FALSE(Sees("PopupMenuWindow"));
  Until("two sleepers", [&] { return IsPlaying(Me(), RoleMotion::HOUSEBED_R); });
}

// A script can replace the list that the C++ code works with. UpdateRole then has to end in an
// exception that a caller can catch, not in an access outside the list.
TEST_F(HouseForTwo, AnAvatarListThatAScriptEmptiesCausesAnErrorButNoCrash) {
  Marry();
  Adopt();
  GoHome();
  Lua("CoupleHouse.CurrentHouse.m_Roles = {}");
  EXPECT_THROW(House().UpdateRole(), std::out_of_range);
}

TEST_F(HouseForTwo, BeforeTheFirstBabyTheHouseOffersOnlyAdoption) {
  // With closeness 0, the couple may enter but not adopt yet: the house shows its label, with no
  // figure and no stick to move one.
  Marry(0);
  LoversTreeMgr::Ins().FreeOpenLoversTree();
  Tap("LoversTreeLeftMenu/mask/left/ButtonHome");
  Until("home", [this] { return Sees("CoupleHouseWindow"); });
  Shot("no_baby");
  EXPECT_TRUE(Sees(kWindow + "BabyAdopt/label"));
  EXPECT_FALSE(Me() || Sees(kWindow + "Left/Controller"));
  // The box is opened before the closeness grows, so that the adoption window comes up while the
  // box is still there.
  Box::Tell("house_food", 1);
  server.Do([&] { Server::Couples::Grow(server, Server::Couples::Of(server, usersn), 5000); });
  WaitFor("BabyAdoptWindow");
  Seconds(1);
  Shot("babies_behind_box");
  // The babies in the adoption window are drawn by cameras of their own. Each of these must be
  // switched off or hidden while the box is open, or the babies would be drawn over its text.
  for (auto* camera : AvatarCameras::Instance->node->AllInChildren<Camera>())
    EXPECT_TRUE(!camera->IsActive() || Cover::Hides(*camera)) << "a baby lies over the words";
  Tap("MessageBoxWindow/Mask/Background/OKOne");
  // Ada adopts while Juno's adoption window is still open. Its OK button must then lead to the
  // family: figure, baby and stick appear, and the label goes.
  Adopt();
  Tap("BabyAdoptWindow/Container/BtnOk");
  Until("the family", [&] { return Me() && House().CurrentBaby(); });
  Until("the stick", [this] { return Sees(kWindow + "Left/Controller") && !Sees(kWindow + "BabyAdopt"); });
}

// Married with closeness 5000 but without a baby, the player meets the adoption window on
// entering. Both ways out are tried: Return leads to the square, and the next visit asks again
// until a baby is adopted.
TEST_F(HouseForTwo, ACloseCoupleMustAdoptABabyOrLeaveTheHouse) {
  Marry();
  GoHome("BabyAdoptWindow");
  Tap("BabyAdoptWindow/Container/TopLeft/Return");
  Until("the square", [this] { return Sees("CommunityWindow"); });
  GoHome("BabyAdoptWindow");
  Tap("BabyAdoptWindow/Container/NewBaby/Girl/BtnAdopt");
  Tap("BabyAdoptWindow/Container/BtnOk");
  Until("the family", [&] { return Sees(kWindow + "TopRight/BabyFeed") && Me() && House().CurrentBaby(); });
  Shot("first_baby");
}

TEST_F(HouseForTwo, AShortDisconnectChangesNothingAtHome) {
  Marry();
  Adopt();
  GoHome();
  LetPartnerEnter();
  TapOn(UIManager::GetWindow<CoupleHouseWindow>()->bed.get());
  Until("sleep", [&] { return SeatOf(usersn) == POS_HOUSE_BED; });
  Tap(kWindow + "BottomRight/Grid/btnShop");
  WaitFor("BabyShopWindow");
  // Kept to tell these figures from new ones. If the house were rebuilt after the reconnect, Me()
  // would return a different figure, even if it looked the same.
  const Ref<Role> me = Me(), partner = Partner();
  // The result is dropped on purpose: it clears what Ada has heard so far, so the check at the end
  // sees only news from after this point.
  ada.Heard<CS_PacketBabyInRoomRes>();
  CoupleHouse::iswaitingenterposres = true;  // as if entering still waited for a lost answer
  // The client asks to enter the house again once it has a new line, so a count above this one
  // shows that the reconnect has happened.
  const auto asked = server.Received<CS_PacketBabyInRoomReq>().size();
  server.CutLines();
  const auto isAsBefore = [&] { return Sees("BabyShopWindow") && me && partner && Me() == me.get(); };
  Until(
      "the new line",
      [&] {
        EXPECT_TRUE(isAsBefore());
        return server.Received<CS_PacketBabyInRoomReq>().size() > asked;
      },
      60);
  // Two seconds in steps of 0.1, while the answers come in. Checking at each step also catches a
  // window or figure that is gone only for a moment.
  for (int i = 0; i < 20; ++i, Seconds(0.1)) EXPECT_TRUE(isAsBefore());
  for (auto& news : ada.Heard<CS_PacketBabyInRoomRes>()) EXPECT_TRUE(news->inRoom) << "she has vanished";
  Tap("BabyShopWindow/Mask/TopLeft/Return");
  EXPECT_EQ(SeatOf(usersn), POS_HOUSE_BED);
  Shot("still_asleep");
  Tap(kWindow + "BottomRight/Leave");
  Until("she stands", [&] { return SeatOf(usersn) == POS_NONE; });
}

TEST_F(HouseForTwo, WalkingWhileOfflineShowsAfterReconnecting) {
  Marry();
  Adopt();
  GoHome();
  LetPartnerEnter();
  // The walk starts while the line is up and is cut off after 0.4 seconds, so most of the way is
  // walked offline.
  Lua("HouseWalks.To(Vector3(-1.4, 0, 1))");
  Seconds(0.4);
  ada.Heard<CS_PacketBabyWalkRes>();
  server.CutLines();
  // Turns the clock one second further, kPlaceIsKept + 1 times, so the absence outlasts the time
  // for which the lobby keeps a place: if that were 10, the loop would make 11 turns. The empty Do
  // returns only after the server has run it, so the server keeps up with the clock.
  for (int second = 0; second <= Server::Lobby::kPlaceIsKept; ++second) Time::Turn(1), server.Do([] {});
  Until(
      "the end of her way, for her partner",
      [&] {
        // The goal is x = -1.4, so the sum is the distance from it: a last step at -1.395 passes
        // with 0.005, one at -1.38 does not.
        auto steps = ada.Heard<CS_PacketBabyWalkRes>();
        return !steps.empty() && std::abs(steps.back()->posx + 1.4f) < 0.01f;
      },
      60);
  EXPECT_LT(glm::distance(Me()->GetPosition(), Vector3(-1.4f, 0, 1)), 0.02f);
}

// Lays a grid of points over the screen and takes those where the scene's hit test finds the bed.
// Of these, it counts the points where a tap is not caught by the interface in front.
TEST_F(HouseForTwo, MostOfTheVisibleBedTakesTaps) {
  constexpr int kGrain = 16;  // pixels between two tested points
  constexpr float kMost = 0.85f;
  Marry();
  Adopt();
  GoHome();
  const auto window = UIManager::GetWindow<CoupleHouseWindow>();
  for (const float comesInAt : {0.5f, -1.0f}) {  // x at which the husband and the wife enter
    Me()->SetPosition({comesInAt, 0, 0.5f});
    // Each place of entry is tried at four screen sizes, because the interface covers a different
    // part of the bed on each shape of screen. At 1024 x 768, the grid has 64 x 48 = 3072 points.
    for (auto [width, height] : {std::pair(1024, 768), {960, 640}, {1280, 720}, {1600, 720}}) {
      Screen::SetSize(width, height);
      Seconds(0.5);
      Shot("bed");
      int seen = 0, heard = 0;
      for (int x = 0; x < width; x += kGrain)
        for (int y = 0; y < height; y += kGrain) {
          if (window->HitTest(Vector2(x, y)) != window->bed.get()) continue;
          // A point counts as heard if no interface node lies there, or if the topmost one carries
          // a TouchCheck.
          const Ref<Node> top = InterfaceCamera::TopMost(Vector2(x, y));
          ++seen, heard += !top || top->Get<TouchCheck>();
        }
      // With 200 points on the bed, at least 171 must be heard. As the comparison is strict, it
      // also fails if the bed is not found at all, since 0 is not greater than 0.
      EXPECT_GT(static_cast<float>(heard), kMost * static_cast<float>(seen))
          << width << " x " << height << " from " << comesInAt << ": " << heard << " of " << seen;
    }
  }
}

// The window is opened once and stays open while the screen changes, so its layout has to follow
// each new size, not just the size at opening.
TEST_F(HouseForTwo, TheFeedingWindowStaysOnScreenWhenResized) {
  Marry();
  Adopt();
  GoHome();
  Tap(kWindow + "TopRight/BabyFeed/button");
  Seconds(1);
  for (auto [width, height] : {std::pair(1600, 720), {1024, 768}, {960, 640}}) {
    Screen::SetSize(width, height);
    Seconds(0.5);
    Shot("food");
    EXPECT_TRUE(Reaches("BabyFeedWindow/Mask/Board/Background/btn_close")) << width;
  }
}

TEST_F(HouseForTwo, PartnersSeeEachOtherWalkAndCanLeaveForARoom) {
  Marry();
  Adopt();
  GoHome();
  LetPartnerEnter();
  ada.Heard<CS_PacketBabyWalkRes>();
  const Vector2 stick = Player::PointOf(WaitFor(kWindow + "Left/Controller"));
  const Vector3 stood = Me()->GetPosition();
  Drag(stick, stick + Vector2(40, 0), 1);
  EXPECT_GT(glm::distance(Me()->GetPosition(), stood), 0.2f);
  // The last step must be marked as final and agree with Juno's own position to within 0.001, or
  // the two clients would show her in different places after the walk.
  Until("the end of it", [&] {
    auto steps = ada.Heard<CS_PacketBabyWalkRes>();
    return !steps.empty() && steps.back()->finalstep &&
           std::abs(steps.back()->posx - Me()->GetPosition().x) < 0.001f;
  });
  // Fields that are not set stay 0, so this one step takes Ada to (0, 0, 1), the point that the
  // wait compares with.
  ada.Send<CS_PacketBabyWalkReq>([](auto& request) { request.posz = 1, request.finalstep = true; });
  Until("her walk", [&] { return glm::distance(Partner()->GetPosition(), Vector3(0, 0, 1)) < 0.02f; });

  // Ada is put on Juno's channel first, so that the room she creates is one that Juno can enter
  // from there.
  server.Do([&] { server.FindPlayer(ada.usersn)->channel = server.FindPlayer(usersn)->channel; });
  ada.Send<CS_PacketRoomCreateReq>([](auto& request) {
    request.roomname = "Ours", request.passwd = "sesame";
    request.musicid = 20021, request.gamemode = GAMEMODE{2};
  });
  Until("she has gone", [&] { return !Partner(); });
  // The room number comes from the answer that Ada got. Juno's client enters with it directly,
  // without the lobby, and must leave the house on the way.
  const int room = ada.Heard<CS_PacketRoomCreateRes>().back()->roominfo->roomno;
  GameNetHandler::Instance().EnterRoomReq(room, "sesame");
  Until("the room", [this] { return Sees("DanceWaitingWindow"); });
  EXPECT_FALSE(CoupleHouse::CurrentHouse);
}

TEST_F(HouseForTwo, OnArrivalThePartnerFacesTheRightWay) {
  Marry();
  Adopt();
  // Ada enters and turns before Juno goes home, so Juno's client cannot have watched her turn. It
  // has to get the direction, here along x, from what the server tells it on arrival.
  ada.Send<CS_PacketBabyInRoomReq>([](auto& request) { request.inRoom = true, request.posx = -1; });
  ada.Send<CS_PacketBabyWalkReq>(
      [](auto& request) { request.posz = request.dirx = 1, request.finalstep = true; });
  GoHome();
  Until("the partner", [&] { return Partner() != nullptr; });
  EXPECT_GT(Partner()->node->Forward().x, 0.99f);

  ada.Heard<CS_PacketBabyWalkRes>();
  Lua("HouseWalks.To(Vector3(1.5, 0, 0))");  // walks, as after a tap on the floor
  Seconds(3);
  const auto step = ada.Heard<CS_PacketBabyWalkRes>().back();
  // Now the other way round: the direction sent to Ada must match the one Juno's figure faces.
  // Between two vectors of length 1, a distance of 0.1 is an angle of just under 6 degrees.
  const Vector3 told = Normalized(Vector3(step->dirx, 0, step->dirz));
  EXPECT_LT(glm::distance(told, Me()->node->Forward()), 0.1f);
}

TEST_F(HouseForTwo, RentedItemsExpireAtHomeToo) {
  const int wings = Lua("return Wardrobe.CodeOf 'feather_wings'").To<int>();
  Marry();
  Adopt();
  server.Do([&] { Server::Bag::Give(server, usersn, wings, 1); });
  Client::Send<CS_PacketItemEquipReq>([&](auto& request) { request.itemcode = wings, request.inuse = true; });
  GoHome();
  // Me() is tested first, as the figure may not exist yet on entering. CanFly tells from the
  // figure's data whether she wears the wings.
  Until("her wings", [&] { return Me() && Me()->Data()->CanFly(); });
  // The wings get an end two seconds from now on the server, and the request after it lets the
  // client learn of it. They must then come off without leaving the house.
  server.Do([&] {
    Server::Bag::Find(server, usersn, wings)->expireddate = static_cast<std::uint32_t>(Server::Now() + 2);
  });
  GameNetHandler::Instance().GetSelfUserInfoReq();
  Until("her without them", [&] { return !Me()->Data()->CanFly(); });
}

TEST_F(HouseForTwo, ABabyEatsPlaysAndGoesOutWithItsParent) {
  Marry();
  Adopt();
  GoHome();
  LetPartnerEnter();
  Until("the baby", [] { return House().CurrentBaby() != nullptr; });
  const int baby = House().m_CurrentBabyId;
  server.Do([&] {
    // The food and the toy go into Ada's bag, as it is she who feeds and plays. The baby starts at
    // 10, and the meal adds 10, which gives the "20/100" expected below.
    for (int thing : {920201, 920211}) Server::Bag::Give(server, ada.usersn, thing, 1);
    Server::Babies::RequireBaby(*server.FindPlayer(ada.usersn), baby).feed = 10;
  });
  auto clip = [] { return House().CurrentBaby()->m_Animator->State(); };
  ada.Send<CS_PacketBabyFeedReq>(
      [&](auto& request) { request.babyid = baby, request.itemcode = 920201, request.itemcnt = 1; });
  Until("a meal", [&] { return clip() == "eat"; });
  EXPECT_EQ(Text(kWindow + "TopRight/BabyFeed/progressBar/label"), "20/100");
  Until("its end", [&] { return clip() != "eat"; });
  ada.Send<CS_PacketBabyPlayReq>(
      [&](auto& request) { request.babyid = baby, request.itemcode = 920211, request.itemcnt = 1; });
  Until("a game", [&] { return clip() == "play_rattle"; });
  ada.Send<CS_PacketBabyOutReq>([&](auto& request) { request.babyid = baby, request.out = true; });
  // A baby that is taken out belongs to the figure it follows. From then on, Juno's activity
  // button must give the reason instead of offering an outing.
  Until("it follows", [&] { return House().CurrentBaby()->m_Owner.get() == Partner(); });
  Tap(kWindow + "TopRight/BabyActivity/button");
  EXPECT_EQ(Text("/TopUI/Tips/Tip(Clone)"), "Your baby is out with your partner.");
  // Without values, inRoom stays false, so this request means that Ada leaves, and the baby goes
  // with her.
  ada.Send<CS_PacketBabyInRoomReq>();
  Until("both have gone", [] { return !House().CurrentBaby(); });
  Shot("without_baby");
  // Unfolding shows the buttons again, but it must not bring back the display of a baby that is
  // not there.
  for (int tap = 0; tap < 2; ++tap) {  // folds and unfolds the button bar
    Tap(kWindow + "BottomRight/Hide");
    Seconds(1);
  }
  EXPECT_FALSE(Sees(kWindow + "TopRight/BabyFeed"));
  LetPartnerEnter();
  Until("both are back", [] { return House().CurrentBaby() != nullptr; });
}

TEST_F(HouseForTwo, ConfirmingToTakeOutAnAbsentBabyTakesOutNoOther) {
  Marry();
  AdoptTwo();
  GoHome();
  LetPartnerEnter();
  Until("both babies", [] { return House().m_Babies[0] && House().m_Babies[1]; });
  // The question is opened for this baby. Before Juno confirms, Ada takes it out and leaves, so
  // the house switches to the other one, and the answer must still be about the baby that was
  // asked for.
  const int asked = House().m_CurrentBabyId;
  Tap(kWindow + "TopRight/BabyActivity/button");
  ada.Send<CS_PacketBabyOutReq>([&](auto& request) { request.babyid = asked, request.out = true; });
  ada.Send<CS_PacketBabyInRoomReq>();
  Until("that both have gone", [&] { return House().m_CurrentBabyId != asked; });
  Tap("BabyOutConfirmWindow/Mask/Background/OK");
  Until("the reason", [&] { return Sees("/TopUI/Tips/Tip(Clone)"); });
  EXPECT_EQ(Text("/TopUI/Tips/Tip(Clone)"), "Your baby is out with your partner.");
  // A usersn of 0 means that nobody has this baby with them, so the confirmation was not applied
  // to the one now shown.
  EXPECT_EQ(House().CurrentBabyData()->usersn, 0);
}

TEST_F(HouseForTwo, ADoubleTapFeedsTheBabyOnce) {
  constexpr int kPorridge = 920201, kPacked = 5;
  // Ignoring taps while a request is under way would not be enough here, as the answer has already
  // arrived at the second tap. One portion of five may be used, which leaves 4.
  constexpr double kAnswered = 0.25;  // seconds; the second tap comes after the answer
  Marry();
  Adopt();
  server.Do([&] { Server::Bag::Give(server, usersn, kPorridge, kPacked); });
  GoHome();
  Tap(kWindow + "TopRight/BabyFeed/button");
  const std::string use = "BabyFeedWindow/Mask/Board/item_list/Grid/a_920201/btn_use";
  WaitFor(use);
  Seconds(1);
  TapTwice(*this, PointOf(World::Find(use)), kAnswered);
  Seconds(1);
  EXPECT_EQ(BagDataManager::Instance().CountItem(kPorridge), std::to_string(kPacked - 1));
}

TEST_F(HouseForTwo, SelectingTheOtherBabyWhileFeedingShowsItAlone) {
  Marry();
  AdoptTwo();
  GoHome();
  Until("both babies", [] { return House().m_Babies[0] && House().m_Babies[1]; });
  Seconds(1);
  Shot("two_babies");
  // The hidden baby still exists while the other is fed; its node is just moved from layer 0 to
  // another layer.
  auto isSeen = [](int place) { return House().m_Babies[place]->node->layer == 0; };
  // Place 0 holds the first baby, whose gender is the opposite of otherGender. If the second is a
  // boy, the first is a girl, and btnFemale selects her.
  Tap(kWindow + "TopRight/babySelect/" + (otherGender == GENDER::GENDER_MALE ? "btnFemale" : "btnMale"));
  Tap(kWindow + "TopRight/BabyFeed/button");
  Until("the first alone", [&] { return isSeen(0) && !isSeen(1); });
  Tap(kWindow + "TopRight/babySelect/" + (otherGender == GENDER::GENDER_MALE ? "btnMale" : "btnFemale"));
  Seconds(1.5);
  Shot("the_other");
  EXPECT_TRUE(!isSeen(0) && isSeen(1));
  Tap("BabyFeedWindow/Mask/Board/Background/btn_close");
  Seconds(1.5);
  EXPECT_TRUE(isSeen(0) && isSeen(1));

  // This is the second baby, still selected from above. Its level and the stored things are set on
  // the server before Ada asks for its growth, and Juno's client must show the result, too.
  const int baby = House().m_CurrentBabyId;
  server.Do([&] {
    Server::Babies::RequireBaby(*server.FindPlayer(ada.usersn), baby).level = 5;
    auto& nursery = Server::Babies::Nursery(*server.FindPlayer(ada.usersn));
    nursery.things = {920101, 920102}, nursery.counts = {3, 1};
  });
  ada.Send<CS_PacketBabyEvolReq>([&](auto& request) { request.babyid = baby; });
  Tap("BabyEvolutionWindow/Mask/BoardLeft/BtnOk");
  Until("it has grown",
        [&] { return Sees(kWindow + "TopRight") && House().GetBaby(baby)->babyData->evol == 2; });
  Seconds(1);
  Shot("one_has_grown");
}

TEST_F(HouseForTwo, ABabyRunsAndRestsAsAScriptTellsIt) {
  Marry();
  Adopt();
  GoHome();
  Until("the baby", [] { return bool{House().m_Babies[0]}; });
  Baby& baby = *House().m_Babies[0];
  for (const bool runs : {true, false, true}) {
    // Waits until the baby is in the opposite state by itself, so that the call below really
    // causes a change. The three rounds cover both starting and stopping.
    Until("the other", [&] { return baby.m_IsRun != runs; });
    runs ? baby.RandomRun() : baby.BeginIdle();
    const Vector3 before = baby.node->LocalPosition(), way = baby.m_RunDir;
    Seconds(0.9);
    EXPECT_EQ(baby.m_IsRun, runs);
    const Vector3 gone = baby.node->LocalPosition() - before;
    // At a speed of 0.5, a run of 0.9 seconds covers 0.45, so 0.42 to 0.48 would pass. At rest, it
    // may move by 0.03 at most.
    EXPECT_NEAR(glm::length(gone), runs ? 0.9 * baby.m_Speed : 0, 0.03);
    // Only checked for a run, because a way of length 0 has no direction to normalise.
    if (runs) EXPECT_GT(glm::dot(glm::normalize(gone), glm::normalize(way)), 0.99f);
  }

  // The new function calls the one it replaces and then sets its own direction. The wait for a
  // rest makes sure that the next run starts with the new function.
  Lua("function Baby:RandomRun() body(Baby, 'RandomRun')(self) self.m_RunDir = Vector3(1, 0, 0) end");
  Until("a run", [&] { return !baby.m_IsRun; });
  Until("its way", [&] { return baby.m_IsRun && baby.m_RunDir == Vector3(1, 0, 0); }, 20);
}

TEST_F(HouseForTwo, ADoubleTapEntersAndLeavesTheHouseOnce) {
  Marry();
  Adopt();
  // Both requests go out before any answer, as with a double tap. The second answer must not make
  // a second figure, hence the count of one, and the second request to leave must not disturb the
  // square.
  for (int tap = 0; tap < 2; ++tap) CoupleHouse::SendEnterCoupleHouse(true);
  Until("home", [this] { return Sees("CoupleHouseWindow") && Me(); });
  Seconds(1);
  EXPECT_EQ(RoleManager::Instance().RoleRoot()->AllInChildren<Role>().size(), 1u);
  for (int tap = 0; tap < 2; ++tap) CoupleHouse::SendEnterCoupleHouse(false);
  Until("the square", [this] { return Sees("CommunityWindow"); });
  Seconds(1);
  EXPECT_TRUE(Sees("CommunityWindow") && !CoupleHouse::CurrentHouse);
}

TEST_F(HouseForTwo, ABreakupSendsThePlayerFromTheHouseToTheSquare) {
  Marry();
  Adopt();
  GoHome();
  // The couple is separated on the server alone, so Juno's client must leave the house without any
  // tap.
  server.Do([&] { Server::Couples::Separate(server, Server::Couples::Of(server, usersn)); });
  Until("the square", [this] { return Sees("CommunityWindow"); });
  EXPECT_FALSE(CoupleHouse::CurrentHouse);
}

TEST_F(HouseForTwo, AnInhabitantPartnerComesHomeAndSitsOrSleepsToo) {
  int theo = 0;
  // Theolo is already a player on the server and acts by himself. Juno sends the adoption request
  // here, since Adopt would send it from Ada, who is not part of this couple.
  server.Do([&] { theo = Server::Players::Find(server, "Theolo"); });
  Marry(theo, 5000);
  Client::Send<CS_PacketBabyAdoptReq>();
  Until("the baby", [] { return !BabyManager::Instance().MyBabyInfo().empty(); });
  GoHome();
  Until("Theolo", [&] { return House().GetRole(theo) != nullptr; });
  auto follows = [&](Node* seat, SOCIAL_ROOM_POS pos) {
    TapOn(seat);
    bool isClear = false;
    Until("he does, too", [&] {
      if (SeatOf(theo) != POS_NONE) return SeatOf(theo) == pos;
      // The exchange returns the last result and stores the new one. Only a step from free ground
      // into furniture fails: blocked, blocked, free, free passes, as he may start from a seat,
      // but free, then blocked does not.
      const bool wasClear =
          std::exchange(isClear, WalkGround::Instance->IsFree(House().GetRole(theo)->node->Position()));
      EXPECT_TRUE(isClear || !wasClear) << "he walks into furniture";
      return false;
    });
  };
  const auto window = UIManager::GetWindow<CoupleHouseWindow>();
  follows(window->yizi[0].get(), POS_HOUSE_CHAIR);
  Shot("with_theo");
  follows(window->bed.get(), POS_HOUSE_BED);
  Tap("SmallChatBoard/small_chat_window/BottomLeft/Enlarge");
  Until("the chat", [this] { return Sees("ChatWindow"); });
  ChatSender::Send(ChatChannel::Room, 0, "Home at last", 0);
  Shot("chat");
  Tap("ChatWindow/Container/Bottom/ButtonClose");
  Until("home", [this] { return Sees(kWindow + "TopRight/BabyFeed"); });
  Shot("said");
}

TEST_F(HouseForTwo, RenamingThePartnerUpdatesOldHouseChatLines) {
  constexpr int kNameCard = 100030;
  Marry();
  Adopt();
  GoHome();
  LetPartnerEnter();
  server.Do([&] { Server::Bag::Give(server, ada.usersn, kNameCard, 1); });
  ada.Send<CS_PacketBabyRoomTalkReq>([](auto& request) { request.content = "Home at last"; });
  // Searches the labels of the small chat board for part of a text. The new name shares nothing
  // with "Ada", so the line said under the old name cannot match it by chance.
  auto reads = [&](std::string_view name) {
    return std::ranges::any_of(
        UIManager::GetWindow("SmallChatBoardCoupleHouse")->Root->AllInChildren<Label>(),
        [&](Label* label) { return label->Text().find(name) != name.npos; });
  };
  Until("her line", [&] { return reads("Ada"); });
  ada.Send<CS_PacketChangeNickReq>([](auto& request) { request.newnick = "Marlowina"; });
  Until("her new name", [&] { return reads("Marlowina"); });
}

TEST_F(HouseForTwo, EveryButtonOfTheHouseWindowWorks) {
  Marry();
  Adopt();
  GoHome();
  for (const char* value : {"BabyFeed", "BabyHappy", "BabyActivity"}) {
    Tap(kWindow + "TopRight/" + value + "/btnHelp");
    Tap("MessageBoxWindow/Mask/Background/OKOne");
  }
  // Chooses the gender that the couple does not have, so the button leads to a message instead of
  // a baby.
  const bool isBoy = House().CurrentBabyData()->gender == GENDER::GENDER_MALE;
  Tap(kWindow + "TopRight/babySelect/" + (isBoy ? "btnFemale" : "btnMale"));
  Shot("no_such_baby");
  Tap("MessageBoxWindow/Mask/Background/OKOne");
  // Each button is tapped with the window of the one before still open. The last one leads to a
  // question, which is cancelled so that the baby stays at home.
  for (const char* button :
       {"TopRight/BabyFeed/button", "TopRight/BabyHappy/button", "TopRight/BabyActivity/button"})
    Tap(kWindow + button);
  Tap("BabyOutConfirmWindow/Mask/Background/Cancel");
  Tap(kWindow + "BottomRight/Grid/btnTask");
  Tap("BabyTaskWindow/Mask/TopLeft/Return");
  Tap(kWindow + "BottomRight/Grid/btnGrowth");
  Tap("BabyGrowthWindow/Mask/TopLeft/Return");
  Tap(kWindow + "BottomRight/Grid/btnShop");
  Tap("BabyShopWindow/Mask/TopLeft/Return");
  Tap(kWindow + "BottomRight/btnAdopt");
  Tap(kWindow + "BottomRight/Hide");
  Frames(5, 0.1);  // long frames, as on a slow machine
  Shot("folded");
  EXPECT_FALSE(Sees(kWindow + "BottomRight/Grid") || Sees(kWindow + "TopLeft"));
  Tap(kWindow + "BottomRight/Hide");
  Seconds(1);
  Shot("unfolded");
  EXPECT_TRUE(Sees(kWindow + "BottomRight/Grid/btnShop") && Sees(kWindow + "TopRight/BabyFeed"));
  // Remembers where the shop button rests. The two taps after it fold and unfold the bar, and 0.4
  // seconds later a tap on this place must already open the shop.
  const Vector2 shop = PointOf(World::Find(kWindow + "BottomRight/Grid/btnShop"));
  for (int folds = 0; folds < 2; ++folds) Seconds(1), Tap(kWindow + "BottomRight/Hide");
  Seconds(0.4);
  TapBlindly(*this, shop);  // the button may still be moving
  Tap("BabyShopWindow/Mask/TopLeft/Return");
  Tap(kWindow + "BottomRight/Grid/TakePhoto");
  Seconds(2);
  Shot("photo");
  EXPECT_FALSE(std::filesystem::is_empty(Device::persistentPath + "/Pictures")) << "it is hers at once";
  Until("the tip has left", [this] { return !Sees("Tips/Tip(Clone)"); });
  // This camera draws the tips over everything else. It has to be on again once the photo has been
  // taken.
  EXPECT_TRUE(World::Find("/TopUI/Camera")->Need<Camera>()->IsActive());
}

}  // namespace

TEST_F(HouseForTwo, AFailedDownloadOfTheHouseLeadsToTheSquare) {
  Marry();
  Adopt();
  Lua(kNoPlaceComes);
  // Waits for the loading bar, since the house itself does not come. The request to enter is
  // already sent by then, so the client must also send one to leave, which is the last one checked
  // below.
  GoHome("/TopUI/Loading/Bar");
  Until("the square", [this] {
    return Sees("CommunityWindow") && !CoupleHouse::CurrentHouse && RoleManager::Instance().Self();
  });
  Until("the word that her partner sees her there no more",
        [&] { return !server.Received<CS_PacketBabyInRoomReq>().back()->inRoom; });
}

TEST_F(HouseForTwo, EnteringAndLeavingShowABusyMarkWhenTheServerIsSilent) {
  const std::string late = "/TopUI/Late/Busy";
  auto cutsAfter = [&](const std::string& button) {
    SCOPED_TRACE(button);
    // While this is set, the server's messages go to an empty function and are lost, so the server
    // hears the tap but the client gets no answer. It is removed before the line is cut, so that
    // the reconnected client is answered again.
    server.Do([&] { server.between = [](auto&, auto&) {}; });
    Tap(button);
    Until("a word", [&] { return Sees(late); }, 4);
    server.Do([&] { server.between = nullptr; });
    server.CutLines();
    Until("a lost line", [&] { return !Sees(late); });
  };
  Marry();
  Adopt();
  Open("LoversTreeWindow");
  const std::string home = "LoversTreeLeftMenu/mask/left/ButtonHome";
  cutsAfter(home);
  Seconds(3);
  // The lost request must not leave the button locked, so a second tap enters the house. On
  // leaving there is no second tap: the square must come by itself after the reconnect.
  Tap(home);
  WaitFor("CoupleHouseWindow");
  cutsAfter(kWindow + "TopLeft/Return");
  WaitFor("CommunityWindow");
}

TEST_F(HouseForTwo, ACancelledVisitDoesNotResumeAfterReconnecting) {
  Marry();
  Adopt();
  // Slows the download so much that the loading screen stays long enough to be cancelled. The line
  // is cut before the tap on Back, so the server cannot hear of it at that moment.
  updates.faults.bytesPerSecond = 1000;
  GoHome("/TopUI/Loading/Back");
  server.CutLines();
  Tap("/TopUI/Loading/Back");
  WaitFor("CommunityWindow");
  updates.faults.bytesPerSecond = 0;
  // Ten seconds at full speed, with a new line, are enough for the visit to go on if it had not
  // been forgotten. The last step checks that a new visit still works.
  Seconds(10);
  EXPECT_TRUE(Reaches("CommunityWindow/BottomRight/BagWindow"));
  GoHome();
}
