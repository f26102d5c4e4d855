/*
 * Plays through social rooms with a live client and a test server and checks what the player sees:
 * seats and rides, walking, the camera, wings and scooters, the claw machine, tumblers and
 * fireworks. `SocialRoom` opens a room for the client's own player and lets a simulated guest join
 * it, while tests on plain `InRoom` set up their own room. Input comes as taps, drags and direct
 * calls on the client, as packets from the guest, or as changes to server state inside
 * `server.Do`. Results are read from the client's roles, scene and windows and from the packets
 * that the guest or the server has recorded. Effects take game time to arrive, so a check belongs
 * behind the `Until` or `Seconds` that lets them happen.
 */
#include "client/model/items/bag_data_manager.hpp"
#include "client/model/session/game_net_handler.hpp"
#include "client/protocol/messages/claw_machine.hpp"
#include "client/protocol/messages/matches.hpp"
#include "client/protocol/messages/shop.hpp"
#include "client/protocol/messages/social_rooms.hpp"
#include "client/world/avatar/bones.hpp"
#include "client/world/avatar/role.hpp"
#include "client/world/avatar/user_name_board.hpp"
#include "client/world/scene/camera_control.hpp"
#include "client/world/scene/scene_controller.hpp"
#include "client/world/scene/scene_input_receiver.hpp"
#include "client/world/scene/scene_manager.hpp"
#include "client/world/scene/sight_lines.hpp"
#include "client/world/scene/walk_ground.hpp"
#include "engine/objects/world.hpp"
#include "engine/script/script.hpp"
#include "server/claw/claw_kept.hpp"
#include "server/rooms/rooms.hpp"
#include "tests/client/rooms/in_room.hpp"
#include "tools/journey/double_tap.hpp"

using namespace Qm;
using enum SOCIAL_ROOM_POS;

namespace {

// `kSpot` is built from `kWindow`, so the two must stay in this order.
const std::string kWindow = "SocialRoomWindow/Container/", kSpot = kWindow + "BottomRight/Spot/";
constexpr int kScooter = 23001;
constexpr double kGlide = 0.3;  // seconds of camera motion

// Juno and Ada are alone in a room.
struct SocialRoom : InRoom {
  // `ada` is declared at the end of the class but is already constructed when this body runs, so
  // she can join here. The room must exist first, and both calls need the same password.
  SocialRoom() {
    Create({.kind = ROOMKIND::ROOMKIND_SNS, .password = "sesame"});
    Join(ada, "sesame");
  }
  // Looks the role up anew on each call and dereferences it unchecked. Where a role may be missing
  // for a while, as after a cut connection, test `GetMyRole()` first.
  Role& me() { return *room().GetMyRole(); }
  Role& other() { return *room().GetRole(ada.usersn); }

  // Goes through the server as if the player had asked to equip the item. A piece is given only
  // when putting something on, so `on = false` expects an item that the player already has.
  void Wear(int who, int code, bool on = true) {
    server.Do([&] {
      if (on) Server::Bag::Give(server, who, code, 1);
      server.FindPlayer(who)->Ask<CS_PacketItemEquipReq>(
          0, [&](auto& request) { request.itemcode = code, request.inuse = on; });
      server.FindPlayer(who)->Send<CS_PacketUpdateBagRes>();  // makes the client reload the bag
    });
    // The three delays cover the push, the client's request that it triggers and the answer to
    // that request.
    Seconds(0.5 + 3 * ConnectionDelay());  // until the client has fetched the bag
  }
  // The model name is pasted between single quotes into a line of Lua, so it must not contain a
  // quote itself.
  static int CodeOf(const std::string& model) {
    return Script::Run("return Wardrobe.CodeOf '" + model + "'", "test").To<int>();
  }
  // The entry is padded to two digits: 3 taps `btn_03`. Counting starts at 0.
  void ChooseMenuEntry(int entry) { Tap(Format("PopupMenuWindow/Container/BL/BG/Grid/btn_{0:00}", entry)); }

  // Starts beside the seat, as the way through the town is long.
  void SitOn(const char* name) {
    Node* seat = FindBone(room().Scene->node, name);
    // Half a unit to the side and one in front of the seat. The camera then gets `kGlide` to
    // follow, because the tap below is aimed with the camera's view at that moment.
    me().SetPosition(Vector3(seat->Position().x - 0.5f, 0, seat->Position().z - 1));
    Seconds(kGlide);
    // Aims at the middle of the seat's collider, taken from local to world to screen coordinates;
    // `Vector2` drops the depth.
    Tap(Vector2(CameraControl::Instance->MainCamera()->WorldToScreen(
        seat->ToWorld(seat->Get<BoxCollider>()->center))));
    // There are three signs of having arrived: a normal seat becomes the figure's parent, a pool
    // place starts the swimming clip, and a claw machine opens its window.
    Until(name, [&] {
      return me().node->Parent() == seat || me().IsPlayingAnim("youyong_01") || Sees("WaWaJiWindow");
    });
  }
  // Returns 0 if the player has no such item. The result is written from inside the lambda, so
  // this relies on `Do` having run it before returning.
  int CountOwned(int who, int code) {
    int pieces = 0;
    server.Do([&] {
      if (auto* owned = Server::Bag::Find(server, who, code)) pieces = owned->itemcnt;
    });
    return pieces;
  }
  // Waits only for the player's record to say that the seat is left. The figure may still be
  // walking away from it, so tests that compare positions afterwards wait longer.
  void GetUp() {
    Tap(kSpot + "GetUp");
    Until("getting up", [this] { return me().player->pos == POS_NONE; });
  }

  // Takes `server` from the base class, which is constructed before this member.
  Guest ada{server, "Ada"};
};

}  // namespace

TEST_F(SocialRoom, PlayersCanShareASwingAndRideTheCarousel) {
  Shot("social");
  SitOn("seat_swing_2");
  EXPECT_EQ(me().Controller()->mCurrentMotion, "qiuqian_01");
  // Asks for a place on the swing in Ada's name and returns the server's verdict.
  auto sit = [&](int point) {
    return ada
        .Ask<CS_PacketRoomEnterPosRes, CS_PacketRoomEnterPosReq>(
            [&](auto& request) { request.pos = POS_SWING, request.point = point; })
        ->res;
  };
  // Juno already sits on place 2, so the server must refuse it to Ada. Place 3 is the other half
  // of the same swing.
  EXPECT_NE(sit(2), ret_error_code::ERROR_NONE);
  // Puts Ada's figure near the swing so that her walk is short. Multiplying by (1, 0, 1) drops
  // Juno's height on the seat.
  other().SetPosition(me().GetPosition() * Vector3(1, 0, 1) + Vector3(0.5f, 0, -1));
  EXPECT_EQ(sit(3), ret_error_code::ERROR_NONE);
  // With two on the swing the clips change from the single `qiuqian_01` to a left and a right
  // variant.
  Until("both", [&] { return me().IsPlayingAnim("L_qiuqian_01") && other().IsPlayingAnim("R_qiuqian_01"); });
  // Two pushes raise the clip from `L_qiuqian_01` to `L_qiuqian_03`.
  Tap(kSpot + "Play");
  Tap(kSpot + "Play");
  Until("higher", [&] { return me().IsPlayingAnim("L_qiuqian_03"); });
  Seconds(0.5);
  Shot("swing");
  GetUp();
  // Ada must go on swinging alone. Only the prefix is compared, as the number at the end depends
  // on how high the swing goes.
  EXPECT_TRUE(other().Controller()->mCurrentMotion.starts_with("qiuqian"));

  SitOn("seat_horse_2");
  const Vector3 before = me().GetPosition();
  Tap(kSpot + "Play");
  Seconds(3);
  Shot("carousel");
  EXPECT_GT(glm::distance(before, me().GetPosition()), 0.05f);
  // Juno's single tap on Play must reach the others as exactly one packet.
  EXPECT_EQ(ada.Heard<CS_PacketRoomPushWaterRes>().size(), 1u);
  Seconds(13);  // longer than one turn of the carousel
  const Vector3 later = me().GetPosition();
  Seconds(1);
  EXPECT_GT(glm::distance(later, me().GetPosition()), 0.05f) << "it goes on";
}

// A server that lists only moving rides sends an empty list while none moves.
TEST_F(InRoom, AnUnlistedSwingRestsUntilItIsPushed) {
  // Wraps the client's handler so that a list passes only if at least one spot has a speed other
  // than 0. It is installed before `Create` so that it also covers the list that arrives while the
  // room loads.
  Lua(R"(function Room:OnRoomPosSpeedRes(stream)
           for _, spot in ipairs(Messages.Read('CS_PacketRoomPosSpeedRes', stream).speeds) do
             if spot.speed ~= 0 then return body(Room, 'OnRoomPosSpeedRes')(self, stream) end
           end
         end)");
  Create({.kind = ROOMKIND::ROOMKIND_SNS, .password = "sesame"});
  EXPECT_FALSE(Lua("return RoomSpots.LackRides(Room.CurrentRoom())").To<bool>()) << "she has waited in vain";
  Room::SendRoomPushSwing(0);
  // The push has to work for a swing whose speed the client was never told, and takes it from rest
  // to 1.
  Until("the swing", [&] { return room().currentqiuqianspeed[0] == 1; });
}

// Follows the figure from look to look and fails if it jumps, both on the way to the horses and
// when the player changes her mind halfway.
TEST_F(SocialRoom, PlayersWalkToEachHorseAndMayTurnBack) {
  constexpr float kOntoTheSaddle = 0.6f;
  Vector3 last = me().GetPosition();
  // Returns the distance covered since the previous call, since `std::exchange` stores the new
  // position and hands back the old one. A gap between calls adds up to one large leap.
  auto leap = [&] {
    const Vector3 now = me().GetPosition();
    return glm::distance(now, std::exchange(last, now));
  };
  for (int point = 0; point < 6; ++point) {
    Node* horse = FindBone(room().Scene->node, Format("seat_horse_{0}", point));
    horse->Get<SceneSeat>()->Use();
    float farthest = 0;
    // The comma makes `Until` do two things at each look: record the largest leap so far, then
    // decide whether she is on the horse.
    Until(
        "her ride", [&] { return farthest = std::max(farthest, leap()), me().node->Parent() == horse; }, 30);
    EXPECT_LT(farthest, kOntoTheSaddle) << point;
    GetUp();
    // The result is dropped on purpose: the call only moves `last` forward, so that the way off
    // this horse is not counted as a leap towards the next one.
    leap();
  }
  const float floor = me().GetPosition().y;
  FindBone(room().Scene->node, "seat_horse_0")->Get<SceneSeat>()->Use();
  // A height of 0.2 above the floor means that she has stepped onto the platform but need not have
  // reached the saddle yet.
  Until("her on the carousel", [&] { return me().GetPosition().y > floor + 0.2f; });
  // Tapped directly, because `GetUp` would let time pass without measuring the leaps.
  Tap(kSpot + "GetUp");
  leap();
  float farthest = 0;
  Until("her beside it", [&] {
    farthest = std::max(farthest, leap());
    // Standing still is not enough, as she could also stand on the platform; the spot must be free
    // ground too.
    return !me().Controller()->mMoving && WalkGround::Instance->IsFree(me().GetPosition());
  });
  EXPECT_LT(farthest, kOntoTheSaddle) << "she walks down";
  EXPECT_NEAR(me().GetPosition().y, floor, 0.05f);

  FindBone(room().Scene->node, "seat_horse_0")->Get<SceneSeat>()->Use();
  Until("her on the carousel again", [&] { return me().GetPosition().y > floor + 0.2f; });
  Tap(kSpot + "GetUp");
  // Catches the moment when she reaches free ground, so that the stick takes over while the walk
  // down is just ending.
  Until("her last step down", [&] { return WalkGround::Instance->IsFree(me().GetPosition()); });
  const Vector2 stick = PointOf(WaitFor(kWindow + "Left/Controller"));
  Drag(stick + Vector2(10, 0), stick + Vector2(60, 0));
  const Vector3 place = me().GetPosition();
  // Compares her height with that of the nearest ground rather than with `floor`, because the
  // stick has moved her to another place.
  EXPECT_NEAR(place.y, WalkGround::Instance->Nearest(place).y, 0.001f)
      << "the stick takes her along in the air";
}

TEST_F(SocialRoom, TheCameraGlidesWhenThePlayerSitsDownOrGetsUp) {
  constexpr float kLeap = 0.25f;
  struct {
    Vector3 figure, eye;
  } last{me().Controller()->Position(), CameraControl::Instance->node->Position()};
  int leaps = 0;
  // `step` copies the previous hook before the assignment replaces it. The new hook calls it at
  // the end, so the usual work of a frame still happens; calling `eachFrame` itself there would
  // recurse without end.
  eachFrame = [&, step = eachFrame](double seconds) {
    const auto before =
        std::exchange(last, {me().Controller()->Position(), CameraControl::Instance->node->Position()});
    const float leap = glm::distance(before.figure, last.figure);
    // Only sudden moves of the figure count. If it jumps 0.5 in one frame, the camera may move
    // less than 0.2 in that frame and must glide the rest of the way.
    if (leap > kLeap) {
      ++leaps;
      EXPECT_LT(glm::distance(before.eye, last.eye), leap * 0.4f);
    }
    step(seconds);
  };
  for (const char* seat : {"seat_bench_1", "seat_horse_0", "seat_swing_2"}) {
    Node* spot = FindBone(room().Scene->node, seat);
    spot->Get<SceneSeat>()->Use();
    Until(seat, [&] { return me().node->Parent() == spot; }, 40);
    Seconds(0.5);
    Tap(kSpot + "GetUp");
    Until("her on her feet", [&] { return me().node->Parent() != spot; });
    Seconds(0.5);
  }
  // Guards against an empty success: without any leaps the check in the hook would never run.
  // Three seats should give at least three.
  EXPECT_GE(leaps, 3);
}

// The role's node turns at once while the visible body follows within `kTurnSeconds`, so the two
// are checked separately.
TEST_F(SocialRoom, AnAvatarsBodyTurnsGradually) {
  constexpr double kTurnSeconds = 0.15;
  Seconds(0.5);
  const Vector3 before = me().Body()->Forward();
  me().SetDirection(-before);
  Frames(1, 0.02);
  // After one frame of 0.02 seconds the body has turned by less than 60 degrees, as the cosine of
  // 60 degrees is 0.5.
  EXPECT_GT(glm::dot(me().Body()->Forward(), before), 0.5f);
  EXPECT_LT(glm::dot(me().node->Forward(), before), -0.9f);
  Frames(1, kTurnSeconds);
  // A cosine below -0.99 leaves at most about 8 degrees to the opposite direction.
  EXPECT_LT(glm::dot(me().Body()->Forward(), before), -0.99f);
}

// Lets the clock run on while the client is paused and checks that the carousel and the swing then
// stand where the elapsed time puts them, not where they stopped.
TEST_F(SocialRoom, RidesAreSynchronisedAfterTheClientResumes) {
  constexpr float kDegreesPerSecond = 30, kDegreesPerPush = 13;
  constexpr double kNap = 7, kAnswer = 1, kFullSpeed = 6, kCycle = 2;
  // Ada's ride sets the carousel in motion; `kFullSpeed` waits until it turns evenly, which the
  // calculation below relies on.
  ada.Send<CS_PacketRoomEnterPosReq>([](auto& request) { request.pos = POS_HORSE; });
  Seconds(kFullSpeed);
  for (int push = 0; push < 3; ++push) ada.Send<CS_PacketRoomPushSwingReq>();  // one push ends during `kNap`
  // The swing's phase counts from the pushes' arrival, one connection delay after they were sent.
  const double pushed = Time::Real() + ConnectionDelay();
  Seconds(kAnswer);
  Node *carousel = room().Scene->node->Need("muma1"), *swing = room().Scene->node->Need("swing_0");
  const Quaternion before = carousel->LocalRotation();
  World::Pause(true);
  // Moves the clock on by 7 seconds without playing any frames in between.
  Time::Turn(kNap);
  World::Pause(false);
  Seconds(kAnswer);
  // The inverse of the old rotation times the new one leaves just the turn made in between.
  const float turned = glm::degrees(glm::angle(glm::inverse(before) * carousel->LocalRotation()));
  // In 7 + 1 seconds at 30 degrees per second the carousel turns by 240 degrees. `remainder` folds
  // that to -120, and the expected value is 360 - 240 = 120. A turn reported the other way round,
  // as 120, gives the same result.
  EXPECT_NEAR(std::abs(std::remainder(turned, 360.0f)), 360 - (kNap + kAnswer) * kDegreesPerSecond, 5);
  for (int look = 0; look < 5; ++look) {
    const double share = std::sin(glm::two_pi<double>() * (Time::Real() - pushed) / kCycle);
    // Two of the three pushes still count, so the swing reaches 2 * 13 = 26 degrees. Five looks
    // 0.3 seconds apart span more than half of the 2-second cycle, so a wrong phase shows as well
    // as a wrong height.
    EXPECT_NEAR(std::remainder(swing->Angles().x, 360), 2 * kDegreesPerPush * share, 8);
    Seconds(0.3);
  }
}

// The loading must wait for the real state of the rides. A push that arrives first must not pass
// for the answer, or the carousel would jump into place before the player's eyes.
TEST_F(InRoom, APushedSwingDoesNotEndTheLoadingBeforeTheCarouselTurns) {
  constexpr double kSlowLine = 0.6, kLook = 0.25;
  Guest ada(server, "Ada");
  const int number = ada.Ask<CS_PacketRoomCreateRes, CS_PacketRoomCreateReq>([](auto& request) {
                          request.roomname = "Rides", request.passwd = "sesame";
                          request.roomkind = ROOMKIND::ROOMKIND_SNS;
                        })
                         ->roominfo->roomno;
  ada.Send<CS_PacketRoomSlotlistReq>();
  Seconds(0.5);
  // Ada rides for 10 seconds before Juno comes, so the carousel is well away from its resting
  // position.
  ada.Send<CS_PacketRoomEnterPosReq>([](auto& request) { request.pos = POS_HORSE; });
  Seconds(10);
  // Slowed down only after the preparations, so that there is time for Ada's push between the
  // client's question and the answer.
  line.value().delay = kSlowLine;
  GameNetHandler::EnterRoomReq(number, "sesame");
  // The scene exists at this point but the loading is not over, which is the moment the push has
  // to hit.
  Until("her question about the rides", [] { return Room::CurrentRoom() && room().Scene; });
  ada.Send<CS_PacketRoomPushSwingReq>();  // Ada's push arrives before the answer
  WaitForRoom();
  const Node* carousel = room().Scene->node->Need("muma1");
  const Quaternion before = carousel->LocalRotation();
  Seconds(kLook);
  // At 30 degrees per second a quarter of a second makes 7.5 degrees; twice that is allowed. A
  // larger turn means that the carousel was corrected after the loading screen had gone.
  EXPECT_LT(glm::degrees(glm::angle(glm::inverse(before) * carousel->LocalRotation())), 15);
}

// The pose to return to depends on what is worn: `daiji001` when standing, `fly` with wings. So
// the wave is tried with both.
TEST_F(SocialRoom, AvatarsReturnToTheirPoseAfterAWave) {
  auto waves = [&] {
    ada.Send<CS_PacketRoomSnsActionReq>([](auto& request) { request.action = 1; });
    Until("a wave", [&] { return other().Controller()->Animator()->State() == "wave"; });
  };
  waves();
  Until("its end", [&] { return other().IsPlayingAnim("daiji001"); });
  Wear(ada.usersn, CodeOf("feather_wings"));
  Until("hovering", [&] { return other().IsPlayingAnim("fly"); });
  waves();
  Until("hovering again", [&] { return other().Controller()->Animator()->State() == "fly"; });
}

TEST_F(SocialRoom, AGestureSentDuringAWalkStartsAfterIt) {
  const Vector3 goal = other().GetPosition() + Vector3(3, 0, 0);
  ada.Send<CS_PacketRoomWalkReq>(
      [&](auto& request) { request.posx = goal.x, request.posz = goal.z, request.finalstep = true; });
  // Sent right behind the walk request, so it reaches the client before the walk is over and has
  // to be kept until then.
  ada.Send<CS_PacketRoomSnsActionReq>([](auto& request) { request.action = 2; });  // Ada is still walking
  Until("her walk", [&] { return other().Controller()->mMoving; });
  Seconds(0.3);
  EXPECT_TRUE(other().IsPlayingAnim("run"));
  Until("her arrival", [&] { return !other().Controller()->mMoving; });
  Seconds(1);
  EXPECT_TRUE(other().IsPlayingAnim("clap"));
}

// On a swing a tap on the seated player counts as a push; on a bench, or while she is still
// walking to the swing, it opens the menu.
TEST_F(SocialRoom, ATapOnASeatedPlayerOpensTheMenuOrPushesTheSwing) {
  // Moves both figures close to the seat, Juno a little further in front so that the camera sees
  // Ada, and waits 3 seconds before working out where on the screen to tap.
  auto tapHer = [&](SOCIAL_ROOM_POS pos, int point, const char* name) {
    const Vector3 seat = FindBone(room().Scene->node, name)->Position();
    other().SetPosition(Vector3(seat.x - 0.5f, 0, seat.z - 1));
    ada.Send<CS_PacketRoomEnterPosReq>([&](auto& request) { request.pos = pos, request.point = point; });
    Until(name, [&] { return other().node->Parent()->name == name; });
    me().SetPosition(Vector3(seat.x - 0.3f, 0, seat.z - 2));
    Seconds(3);
    Tap(Vector2(CameraControl::Instance->MainCamera()->WorldToScreen(other().node->Position() +
                                                                     Vector3(0, 0.1f, 0))));
    Seconds(0.5);
    Shot(name);
  };
  tapHer(POS_SWING, 2, "seat_swing_2");
  EXPECT_FALSE(Sees("PopupMenuWindow"));
  // Ada hears of exactly one push, so the tap did push the swing and did not merely fail to open a
  // menu.
  EXPECT_EQ(ada.Heard<CS_PacketRoomPushSwingRes>().size(), 1u);
  tapHer(POS_CHAIR, 7, "seat_bench_1");
  EXPECT_TRUE(Sees("PopupMenuWindow"));
  Input::PostKey(Key::Escape);
  Until("the scene", [this] { return !Sees("PopupMenuWindow"); });

  ada.Send<CS_PacketRoomEnterPosReq>([](auto& request) { request.pos = POS_SWING, request.point = 2; });
  // Her record names the swing as soon as the server agrees, while the figure is still on its way.
  // The tap must go by where the figure is.
  Until("on her way", [&] { return other().player->pos == POS_SWING; });
  Tap(Vector2(
      CameraControl::Instance->MainCamera()->WorldToScreen(other().node->Position() + Vector3(0, 0.5f, 0))));
  Shot("on_her_way");
  WaitFor("PopupMenuWindow");
}

TEST_F(SocialRoom, ThePoolRequiresSwimwearAndWingsLetPlayersFly) {
  // Asked for without swimwear, so a message box must come up instead of a swim.
  Room::SendRoomEnterPos(POS_SWIM, 0, {}, {});
  Tap("MessageBoxWindow/Mask/Background/OKOne");
  for (const char* model : {"tank", "bermudas", "feather_wings"}) Wear(usersn, CodeOf(model));
  Until("hovering", [&] { return me().IsPlayingAnim("fly"); });
  Shot("flying");
  // The button ends the hovering although the wings stay on.
  Tap(kWindow + "TopRight/ButtonFly");
  EXPECT_TRUE(me().IsPlayingAnim("daiji001"));
  // The backpack takes the place of the wings, and with them the button must go.
  Wear(usersn, CodeOf("backpack"));
  Until("no way to fly", [&] { return !Sees(kWindow + "TopRight/ButtonFly"); });

  const Vector2 turn = PointOf(WaitFor(kWindow + "Across/Turn"));
  const float before = CameraControl::Instance->node->Angles().y;
  Drag(turn + Vector2(5, 0), turn + Vector2(12, 0), 0.3);
  // `remainder` keeps the difference right if the angle wraps past 360. A turn between 5 and 55
  // degrees passes; the test is about the direction and the rough size.
  EXPECT_NEAR(std::remainder(CameraControl::Instance->node->Angles().y - before, 360), 30, 25);

  SitOn("seat_pool_1");
  const Vector2 stick = PointOf(WaitFor(kWindow + "Left/Controller"));
  const Vector3 floats = me().GetPosition();
  Drag(stick + Vector2(10, 0), stick + Vector2(60, 0), 3);
  const float swum = glm::distance(floats, me().GetPosition());
  // The lower limit shows that the stick moves a swimmer at all, the upper one that 3 seconds of
  // it do not carry her out of the pool.
  EXPECT_TRUE(swum > 0.2f && swum < 2) << swum;  // Juno swims up to the pool's rim
  Tap(kSpot + "Play");
  Seconds(0.7);
  Shot("pool");
  GetUp();
  EXPECT_NEAR(me().GetPosition().y, 0, 0.1);
}

TEST_F(SocialRoom, ADoubleTapOnThePoolStartsSwimming) {
  // Without swimwear the pool turns the player away, as the test above shows.
  for (const char* model : {"tank", "bermudas"}) Wear(usersn, CodeOf(model));
  Node* seat = FindBone(room().Scene->node, "seat_pool_1");
  me().SetPosition(Vector3(seat->Position().x - 0.5f, 0, seat->Position().z - 1));
  Seconds(1);
  // Computed once for both taps, so the second one lands on the same spot of the screen even if
  // the view has moved in the meantime.
  const Vector2 place(
      CameraControl::Instance->MainCamera()->WorldToScreen(seat->ToWorld(seat->Get<BoxCollider>()->center)));
  TapTwice(*this, place);  // the second tap hits the pool's rim
  Until("swimming", [&] { return me().IsPlayingAnim("youyong_01"); });
}

TEST_F(SocialRoom, PlayersWithWingsFlyAfterDismounting) {
  // Only given, not worn: the loop below puts it on through the bag window.
  server.Do([&] { Server::Bag::Give(server, usersn, kScooter, 1); });
  Wear(usersn, CodeOf("feather_wings"));
  // The first round mounts the scooter in the bag and expects `ride`; the second selects it again,
  // takes it off and expects the wings to carry the player.
  for (std::string clip : {"ride", "fly"}) {
    Tap(kWindow + "BottomRight/Grid/Item");
    Tap("BagWindow/Right/Page/Rides");
    Tap("BagWindow/Right/Page/Things/View/Grid/Choice1");
    if (clip == "fly") Tap("BagWindow/Right/Act");  // taps "Take off"
    Seconds(1);
    Tap("BagWindow/TopLeft/Back");
    Seconds(1);
    EXPECT_TRUE(me().IsPlayingAnim(clip)) << me().Controller()->mCurrentMotion;
  }
  Wear(usersn, kScooter);
  // Starts a walk that must still be going on after the waits in `Wear`, since the scooter is
  // taken away in the middle of it. `flying` is the clip for moving with wings, `fly` the one for
  // hovering on the spot.
  Lua("local room = Room.CurrentRoom() RoomWalks.To(room, room:GetMyRole().node:ToWorld(Vector3(5, 0, 5)))");
  EXPECT_TRUE(me().IsPlayingAnim("ride"));
  Wear(usersn, kScooter, false);
  EXPECT_TRUE(me().IsPlayingAnim("flying")) << "he goes on";
}

// At places with something in between, the camera must come closer until nothing covers the
// figure, and go back to its usual distance afterwards.
TEST_F(SocialRoom, TheCameraMovesInFrontOfObstacles) {
  auto distance = [&] {
    return glm::distance(CameraControl::Instance->node->Position(), me().Controller()->Position());
  };
  const Vector3 start = me().GetPosition();
  const float usual = distance();
  for (auto place :
       {Vector3(0, 0, 4.5f), Vector3(11.7f, 0, -5.5f)}) {  // places behind a house and a cafe's sunshade
    me().SetPosition(place);
    Seconds(0.5);
    Shot("behind_something");
    EXPECT_LT(distance(), usual - 0.3f);
    // Checks two heights on the figure; a share of 1 means that the whole line to the camera is
    // free.
    for (const float height : {0.0f, 0.25f})
      EXPECT_EQ(SightLines::Instance->FreeShare(me().Controller()->Position() + Vector3(0, height, 0),
                                                CameraControl::Instance->node->Position()),
                1);
    me().SetPosition(start);
    Seconds(2);
  }
  EXPECT_NEAR(distance(), usual, 0.02);
}

TEST_F(SocialRoom, DriftingBoatsAreNoObstaclesForTheCamera) {
  for (int boat = 0; boat < 5; ++boat) {
    const auto hull = FindBone(room().Scene->node, Format("boat_{0}", boat))->Need<MeshRenderer>()->Bounds();
    // The line crosses the whole boat through its bounding radius, half a unit above the ground.
    // It must count as entirely free.
    const Vector3 side(hull.radius, 0, 0), middle(hull.center.x, 0.5f, hull.center.z);
    EXPECT_EQ(SightLines::Instance->FreeShare(middle - side, middle + side), 1) << boat;
  }
}

TEST_F(SocialRoom, AHugEndsWhereItBegan) {
  const Vector3 before = me().GetPosition();
  Tap(kWindow + "BottomRight/Grid/Interact");
  Seconds(0.5);
  Shot("gestures");
  Tap("InteractWindow/Mask/Board/item_list/item_1");
  Tap("InteractSendWindow/Mask/Board/Information/btn_send");
  Tap("PresentChoosePlayerWindow/Mask/Board/player_list/Grid/player_0");
  Until("the hug", [&] { return me().frozen() && other().IsPlayingAnim("hug_right"); });
  Seconds(1.5);
  Shot("hug");
  // The same action arrives again during the hug. If the second one took the position in mid-hug
  // as its starting point, the player would end up displaced.
  ReceivePush<CS_PacketRoomActionRes>(
      [&](auto& push) { push.itemcode = 23501, push.sourcesn = usersn, push.targetsn = ada.usersn; });
  Seconds(4.2);
  EXPECT_FALSE(me().frozen() || other().frozen());
  EXPECT_LT(glm::distance(before, me().GetPosition()), 0.01f);
  EXPECT_TRUE(me().IsPlayingAnim("daiji001"));
}

TEST_F(SocialRoom, APlayerStoppedAtAWallFacesTheSentDirection) {
  const Vector3 start = other().GetPosition();
  for (bool isLast : {false, true})
    ada.Send<CS_PacketRoomWalkReq>([&](auto& step) {
      step.posx = start.x + 0.5f, step.posz = start.z;
      // The walk leads along x but the packet asks for a look along z, so the final direction can
      // only come from the packet.
      step.dirz = 1;
      step.finalstep = isLast;
    });
  Until("her look", [&] { return other().node->Forward().z > 0.99f; });
}

TEST_F(SocialRoom, WalkingToTheCurrentSpotSendsTheDirectionFaced) {
  // The first round walks to the spot, the second asks for the spot where she already stands. The
  // direction must be sent in both cases.
  for (int times : {1, 2}) {
    // `Heard` hands over the packets recorded so far and forgets them, so the last one read below
    // belongs to this round.
    ada.Heard<CS_PacketRoomWalkRes>();
    Lua("RoomWalks.To(Room.CurrentRoom(), Vector3(5, 0, -8))");
    Until("her goal", [&] { return !me().Controller()->mMoving; });
    Seconds(1);
    const auto step = ada.Heard<CS_PacketRoomWalkRes>().back();
    const Vector3 told = Normalized(Vector3(step->dirx, 0, step->dirz));
    EXPECT_LT(glm::distance(told, me().node->Forward()), 0.1f) << times;
  }
}

// Covers boarding from the player list and from a tap on the driver, the end of the ride when the
// scooter goes, and an invitation that is refused.
TEST_F(SocialRoom, APassengerGoesAlongUntilTheDriverDismounts) {
  Wear(ada.usersn, kScooter);
  Until("her scooter", [&] { return other().MountID() != 0; });
  Tap(kWindow + "TopRight/ButtonPlayers");
  Tap(kWindow + "TopRight/PlayersContainer/BG/Scroll View/Grid/player_1_01");
  Shot("ride_menu");
  ChooseMenuEntry(3);
  Tap(kWindow + "TopRight/ButtonPlayers");
  Until("the ride", [&] { return me().player->driversn == ada.usersn; });
  for (bool on : {true, false}) {  // Juno's own scooter stays hidden while she is Ada's passenger
    Client::Send<CS_PacketItemEquipReq>(
        [&](auto& request) { request.itemcode = kScooter, request.inuse = on; });
    // The record follows Juno's choice while her figure must go on showing no mount. These are two
    // separate values.
    Until("it in her record", [&] { return (RoleManager::Instance().SelfData()->MountID() != 0) == on; });
    Seconds(0.5);
    EXPECT_EQ(me().MountID(), 0);
  }
  ada.Send<CS_PacketRoomWalkReq>(
      [](auto& request) { request.posx = 1, request.posz = -5.5f, request.finalstep = true; });
  Seconds(3);
  Shot("riding");
  const Vector2 stick = PointOf(WaitFor(kWindow + "Left/Controller"));
  Drag(stick + Vector2(10, 0), stick + Vector2(60, 0), 1);  // does not take her off the ride
  // She is near Ada's goal, so she was carried there, and her own stick did not pull her away.
  EXPECT_LT(glm::distance(me().GetPosition(), Vector3(1, 0, -5.5f)), 1);
  Wear(ada.usersn, kScooter, false);
  Until("the end of the ride", [&] { return me().player->driversn == 0; });
  EXPECT_TRUE(me().IsPlayingAnim("daiji001"));

  Wear(ada.usersn, kScooter);  // Juno now boards by tapping Ada
  Tap(Vector2(CameraControl::Instance->MainCamera()->WorldToScreen(other().node->ToWorld({0, 0.8f, 0}))));
  Seconds(0.5);
  Shot("ride_at_the_figure");
  ChooseMenuEntry(3);
  Until("the second ride", [&] { return me().player->driversn == ada.usersn; });
  Wear(ada.usersn, kScooter, false);
  Until("its end", [&] { return me().player->driversn == 0; });

  Wear(usersn, kScooter);
  room().InvitePassenger(ada.usersn);
  Until("the offer", [&] { return !ada.Heard<CS_PacketInviteHidemeRes>().empty(); });
  // Only the driver is filled in, so the answer itself keeps its default, which the client takes
  // as a refusal.
  ada.Send<CS_PacketInviteHideResponsReq>([&](auto& request) { request.driversn = usersn; });
  Until("the no", [&] { return room().passengerInviteRejectTime.contains(ada.usersn); });
  room().InvitePassenger(ada.usersn);  // sends no request after a refusal
  Seconds(0.3);
  // Two invitations were tried but only the first may reach the server.
  EXPECT_EQ(server.Received<CS_PacketInviteHidemeReq>().size(), 1u);
}

TEST_F(SocialRoom, ASeatLostWhileOfflineLeavesThePlayerStanding) {
  SitOn("seat_swing_2");
  const Node* seat = me().node->Parent();
  // The line is cut before the server's record changes, so the client cannot hear of the change as
  // it happens and must find out when it is back.
  server.CutLines();
  server.Do([&] {
    auto& there = *Server::Rooms::Find(server, room().RoomInfo->roomno);
    there.slots[there.SlotOf(usersn)]->pos = POS_NONE;
  });
  // The role may be missing while the client returns to the room, hence the test before `me()` is
  // used.
  Until("her line", [&] { return room().GetMyRole() && me().player->pos == POS_NONE; });
  Seconds(2);
  EXPECT_NE(me().node->Parent(), seat);
}

// The client shows the new setting at once, before the server has confirmed it. After a lost
// connection the server's value has to win.
TEST_F(SocialRoom, ARideSettingLostWithTheConnectionIsNotShownAsSaved) {
  const auto self = RoleManager::Instance().SelfData();
  // Swallows the request so that the server never stores the setting; the usual handler is put
  // back once the line is cut.
  server.Replace<CS_PacketHideInviteSettingReq>([](auto&, const auto&) {});
  Open("MountSetting");
  Tap("MountSetting/Mask/Right/RefuseRequest");
  Tap("MountSetting/Mask/BtnClose");
  EXPECT_TRUE(self->RefuseMountRequire);
  server.CutLines();
  server.Restore<CS_PacketHideInviteSettingReq>();
  Until("what holds", [&] { return !self->RefuseMountRequire; }, 20);
}

TEST_F(InRoom, InhabitantsRideAroundInASocialRoom) {
  // Has no password, unlike the room of `SocialRoom`, where the two players are alone.
  Create({.kind = ROOMKIND::ROOMKIND_SNS});
  Until("a driver", [] { return room().RoleAt(1) && room().RoleAt(1)->MountID() != 0; });
  const Vector3 before = room().RoleAt(1)->GetPosition();
  Until("his stroll", [&] { return glm::distance(before, room().RoleAt(1)->GetPosition()) > 0.3f; });
  Shot("inhabitants");
}

TEST_F(SocialRoom, ChoosingTheSquareOnTheOwnPageLeavesTheRoom) {
  const std::string page = "PersonalWindow/Mask/Page/Details/";
  Open("PersonalWindow");
  Tap(page + "Face/Change");
  Tap(page + "HeadMenu/Plate/Square");
  Until("the square", [&] { return Reaches("CommunityWindow/BottomRight/BagWindow"); });
  EXPECT_FALSE(Room::CurrentRoom());
  EXPECT_EQ(SceneManager::Instance().Current(), "Community2");
}

TEST_F(SocialRoom, TheClawSpotOpensTheMachineAndIsFreedOnClosing) {
  SitOn("seat_claw_0");
  WaitFor("WaWaJiWindow");
  Seconds(1.5);
  Shot("claw_in_a_room");
  int told = 0;
  // Counts the tips while the subscription lives. `told` is declared first so that it outlives the
  // handler that writes to it.
  EventSubscription tips(MH_Chat, MA_RoomTip, [&](Args) { ++told; });
  // Puts the catch straight into the server's store, so no round has to be played and won first.
  server.Do([&] { server.store.Get<Kept::ClawMachine>(usersn).held = 26008; });
  Client::Send<CS_PacketClawToyGetItemReq>();
  Until("the news of the catch", [&] { return told == 1; });
  Tap("WaWaJiWindow/TopLeft/Back");
  Until("getting up", [this] { return me().player->pos == POS_NONE; });
  WaitFor("SocialRoomWindow");
}

// A spot is held for at least half a minute. After that the next player who asks gets it, but the
// previous one may go on playing.
TEST_F(SocialRoom, AClawMachineSpotPassesToTheNextPlayerAfterHalfAMinute) {
  auto adaAsks = [&] {
    ada.Send<CS_PacketRoomEnterPosReq>([](auto& request) { request.pos = POS_CLAWTOY; });
  };
  // Reads Ada's place from the client's records, so it also shows that the news has reached Juno.
  auto adasSpot = [&] { return room().Players[1]->pos; };
  adaAsks();
  Until("Ada at the machine", [&] { return adasSpot() == POS_CLAWTOY; });
  Seconds(31);
  SitOn("seat_claw_0");
  EXPECT_EQ(adasSpot(), POS_NONE);

  adaAsks();
  Seconds(1);
  // Only about a second of Juno's turn has gone by, so Ada's request must have no effect.
  EXPECT_EQ(adasSpot(), POS_NONE) << "my turn has just begun";
  Seconds(31);
  adaAsks();
  Until("Ada's next turn", [&] { return adasSpot() == POS_CLAWTOY; });
  Seconds(1);
  EXPECT_TRUE(Sees("WaWaJiWindow")) << "my own machine is still mine";
  Shot("claw_after_making_way");
  Tap("WaWaJiWindow/TopLeft/Back");
  WaitFor("SocialRoomWindow");
  Seconds(1);
  // Closing the window must not free the spot, because it belongs to Ada by now.
  EXPECT_EQ(adasSpot(), POS_CLAWTOY);
  EXPECT_GT(glm::distance(me().GetPosition(), other().GetPosition()), 0.7f) << "we stand side by side";
  Shot("claw_taken_by_the_next");
}

TEST_F(SocialRoom, PlayersLeavingASeatStepAsideFromOthers) {
  constexpr float kBodyWidth = 0.5f;
  auto apart = [&] { return glm::distance(me().GetPosition(), other().GetPosition()); };
  for (const char* seat : {"seat_bench_1", "seat_horse_2"}) {
    SitOn(seat);
    GetUp();
    // A first round finds out where Juno ends up when she gets up; in the second, Ada stands
    // exactly there.
    const Vector3 place = me().GetPosition();
    SitOn(seat);
    other().SetPosition(place);  // Ada stands where Juno would get up
    GetUp();
    Until("a step aside", [&] { return apart() > kBodyWidth; });
    Seconds(1);
    // After the step aside she must come to rest, not keep circling around the other player.
    EXPECT_FALSE(me().Controller()->mMoving) << "the way around " << seat;
  }

  const float floor = me().GetPosition().y;
  FindBone(room().Scene->node, "seat_horse_0")->Get<SceneSeat>()->Use();
  Until("her on the carousel", [&] { return me().GetPosition().y > floor + 0.2f; });
  // Places Ada on the ground nearest to Juno on the platform, which is where the way down would
  // end.
  other().SetPosition(WalkGround::Instance->Nearest(me().GetPosition()));
  GetUp();  // Juno gets up before she has sat down
  Until("her beside it", [&] { return !me().Controller()->mMoving; });
  EXPECT_GT(apart(), kBodyWidth);

  SitOn("seat_claw_0");
  Tap("WaWaJiWindow/TopLeft/Back");
  Seconds(1);  // until the server knows that Juno has left the seat
  ada.Send<CS_PacketRoomEnterPosReq>([](auto& request) { request.pos = POS_CLAWTOY; });
  Until("Ada at the machine", [&] { return other().IsPlayingAnim("clap"); }, 40);
  EXPECT_GT(apart(), kBodyWidth);
  Shot("in_turn");
}

TEST_F(SocialRoom, EachPlayerCanCatchOneTumblerForAPresent) {
  constexpr int kIceCream = 25004;
  Node* all = nullptr;
  // `Find` gives null until the tumblers have appeared, so the assignment serves as the condition
  // too.
  Until("the tumblers", [&] { return (all = room().Scene->node->Find("tumblers")); }, 30);
  Node *first = all->Child(0), *second = all->Child(1), *third = all->Child(2);
  auto adaTries = [&](int index) {
    ada.Send<CS_PacketBudaowenReq>([&](auto& request) { request.idx = index; });
  };
  // -1 and 99 lie outside the range and must change nothing. The first 0 is the catch, the second
  // asks for one already taken, and 1 is refused because Ada has hers.
  for (int index : {-1, 99, 0, 0, 1}) adaTries(index);
  Until("Ada's catch", [&] { return !first->IsActive(); });
  EXPECT_TRUE(second->IsActive()) << "one each";
  EXPECT_EQ(CountOwned(ada.usersn, kIceCream), 1);
  EXPECT_TRUE(ChatShows("Ada has caught a roly-poly."));

  auto tap = [&](Node* tumbler) {
    // The tap is aimed with the camera, so Juno has to stand near enough for the tumbler to be in
    // view.
    me().SetPosition(tumbler->Position() - Vector3(0.9f, 0, 0));  // beside the tumbler, in the camera's view
    Seconds(kGlide);
    Shot("tumblers");
    Tap(Vector2(CameraControl::Instance->MainCamera()->WorldToScreen(tumbler->ToWorld({0, 0.3f, 0}))));
  };
  tap(second);
  WaitFor("CommonRewardWindow");
  Shot("tumbler_caught");
  Tap("CommonRewardWindow/Board/Ok");
  EXPECT_EQ(CountOwned(usersn, kIceCream), 1);
  Seconds(1);
  tap(third);
  EXPECT_TRUE(ShowsTip("You have one. Leave the others theirs!"));
  Tap(kWindow + "TopRight/ButtonPlayers");
  const std::string mine = kWindow + "TopRight/PlayersContainer/BG/Scroll View/Grid/player_0_00/tumbler";
  EXPECT_TRUE(Sees(mine));
  Shot("tumbler_holders");
  // The third one was never caught, so it can only vanish because the time is up. The marks in the
  // player list and at the top must go with it.
  Until("their end", [&] { return !third->IsActive(); }, 60);
  EXPECT_FALSE(Sees(mine) || Sees(kWindow + "Top/Tumblers"));
}

TEST_F(SocialRoom, TumblersCanBeReachedFromASeatAndExpireWhileTheBagIsOpen) {
  SitOn("seat_horse_2");
  Node* all = nullptr;
  Until("the tumblers", [&] { return (all = room().Scene->node->Find("tumblers")); }, 30);
  all->Child(2)->Get<SceneInputReceiver>()->OnClick();  // called directly: too far away to tap
  // Allows 40 seconds, as Juno has to get off the horse and walk there first.
  Until("the way there", [&] { return Sees("CommonRewardWindow"); }, 40);
  Tap("CommonRewardWindow/Board/Ok");
  Tap(kWindow + "BottomRight/Grid/Item");
  // Long enough for the tumblers to expire while the bag covers the room; the scene must have
  // caught up when the player returns.
  Seconds(60);
  Tap("BagWindow/TopLeft/Back");
  WaitFor("SocialRoomWindow");
  EXPECT_FALSE(all->Child(0)->IsActive() || Sees(kWindow + "Top/Tumblers"));
}

TEST_F(SocialRoom, PaidMatchesAndTorchesLaunchFireworksForAll) {
  constexpr int kRose = 25001, kTorch = 100072, kPrice = 100;
  // Sets the balance on the server and pushes it to the client, which needs a moment to receive
  // it.
  auto setGold = [&](int gold) {
    server.Do([&] {
      Server::Players::Base(server, usersn).gcash = gold;
      Server::Players::SendPlayerValues(server, usersn);
    });
    Seconds(0.3);
  };
  // The count before the purchase, so that the test does not depend on what the player owns at the
  // start.
  const int roses = CountOwned(usersn, kRose);
  // Exactly enough for one match, so the second attempt below must fail for lack of gold.
  setGold(kPrice);
  Tap(kWindow + "BottomRight/Fireworks");
  Seconds(0.5);
  Shot("matches");
  ChooseMenuEntry(0);
  Until("the rockets", [] { return ChatShows("Juno lights fireworks!"); });
  for (int i = 0; i < 3; ++i) {
    Seconds(0.6);
    Shot("fireworks");
  }
  EXPECT_EQ(CountOwned(usersn, kRose), roses + 1);
  EXPECT_EQ(ada.Heard<CS_PacketFireReq>().size(), 1u);

  Tap(kWindow + "BottomRight/Fireworks");
  ChooseMenuEntry(0);
  Until("the refusal", [&] { return ShowsTip("You cannot pay for this yet."); });
  // `Heard` was emptied by the check above, so any packet here would come from the refused
  // attempt.
  EXPECT_TRUE(ada.Heard<CS_PacketFireReq>().empty());
  EXPECT_EQ(CountOwned(usersn, kRose), roses + 1);

  server.Do([&] { Server::Bag::Give(server, usersn, kTorch, 1); });
  Until("the torch", [] { return BagDataManager::Instance().CheckHasItem(kTorch); });
  Tap(kWindow + "BottomRight/Fireworks");
  EXPECT_EQ(WaitFor("PopupMenuWindow/Container/BL/BG/Grid/btn_01")->GetInChildren<Label>()->ProcessedText(),
            "Torch (1 left)");
  UIManager::CloseWindow("PopupMenuWindow");
  Tap(kWindow + "BottomRight/Grid/Item");
  Tap("BagWindow/Right/Page/Others");
  Tap("BagWindow/Right/Page/Things/View/Grid/Choice2");
  Shot("torch");
  // Stops the test if the second item is something else, as the next tap would use it up.
  ASSERT_EQ(Text("ItemTipCenter/Tip/Sprite/LabName"), "Torch");
  Tap("ItemTipCenter/Tip/Sprite/BtnUse");
  Until("the great show", [&] { return !ada.Heard<CS_PacketFireReq>().empty(); });
  WaitFor(kWindow + "BottomRight/Fireworks");
  Seconds(2.5);
  Shot("great_fireworks");
  EXPECT_EQ(CountOwned(usersn, kTorch), 0);
}

// In each round one more guest is in the room when Juno enters, so she arrives at another place.
// She leaves again afterwards so that the next guest can take that one.
TEST_F(InRoom, NothingHidesThePlayerAfterEnteringASocialRoom) {
  std::vector<std::unique_ptr<Guest>> others;
  int number = 0;
  for (int place = 1; place < 12; ++place) {
    auto& guest = *others.emplace_back(std::make_unique<Guest>(server, Format("Guest{0}", place)));
    if (place == 1)
      number = guest
                   .Ask<CS_PacketRoomCreateRes, CS_PacketRoomCreateReq>([](auto& request) {
                     request.roomname = "Full", request.passwd = "sesame";
                     request.roomkind = ROOMKIND::ROOMKIND_SNS;
                   })
                   ->roominfo->roomno;
    else
      guest.Ask<CS_PacketRoomEnterRes, CS_PacketRoomEtnerReq>(
          [&](auto& request) { request.roomno = number, request.passwd = "sesame"; });
    GameNetHandler::EnterRoomReq(number, "sesame");
    WaitForRoom();
    Seconds(1);
    Shot(Format("place_{0}", place));
    const Vector3 figure = room().GetMyRole()->Controller()->Position(),
                  eye = CameraControl::Instance->node->Position();
    // The cross product of the line of sight and the upward direction points sideways, so this is
    // a step of 0.2 to one side as seen from the camera.
    const Vector3 shoulder = Normalized(glm::cross(figure - eye, Vector3(0, 1, 0))) * 0.2f;
    for (auto& part : {figure - shoulder, figure, figure + shoulder})
      EXPECT_EQ(SightLines::Instance->FreeShare(part, eye), 1) << place;
    EXPECT_GT(glm::distance(figure, eye), 2.5f) << place;
    int filled = 0;  // number of blocked lines of sight among 41
    for (int side = -20; side <= 20; ++side)
      filled += SightLines::Instance->FreeShare(figure + shoulder * (side * 0.5f), eye) < 1;
    // Asked only of places 1 to 5; the later ones may have something beside them as long as the
    // figure itself is in view.
    if (place < 6) EXPECT_LE(filled, 2) << "wood or a wall beside place " << place;
    Tap(kWindow + "TopLeft/Return");
    Until("the hall", [this] { return Sees("HallWindow") || Sees("CarnivalHallWindow"); });
  }
}

TEST_F(SocialRoom, TheFirstViewShowsOtherPlayersAndMostPlaces) {
  const Vector3 eye = CameraControl::Instance->node->Position();
  // Inside the picture from left to right, in front of the camera (`z` above 0), and with a free
  // line to a point 0.8 above the feet. The vertical position in the picture is not checked.
  auto isSeen = [&](const Vector3& feet) {
    const Vector3 place = CameraControl::Instance->MainCamera()->WorldToViewport(feet);
    return place.x > 0 && place.x < 1 && place.z > 0 &&
           SightLines::Instance->FreeShare(feet + Vector3(0, 0.8f, 0), eye) == 1;
  };
  EXPECT_TRUE(isSeen(other().GetPosition()));
  EXPECT_GE(
      std::ranges::count_if(room().Scene->positions, [&](auto& mark) { return isSeen(mark->Position()); }),
      9);
}

TEST_F(SocialRoom, AvatarsTooCloseToTheCameraAreHidden) {
  // Hiding works through layers: the figure stays in the scene, but the main camera leaves out the
  // layer it is on.
  const auto isSeen = [&] { return Camera::Main()->Sees(other().node->layer); };
  const Vector3 eye = CameraControl::Instance->node->Position(), place = other().GetPosition();
  EXPECT_TRUE(isSeen());
  EXPECT_GT(glm::distance(Vector3(eye.x, 0, eye.z), place), 1.5f);
  // Puts Ada 30 percent of the way from the point below the camera to Juno, close in front of the
  // lens.
  other().SetPosition(glm::mix(Vector3(eye.x, 0, eye.z), me().GetPosition(), 0.3f));
  Frames(3);
  Shot("nobody_before_the_camera");
  EXPECT_FALSE(isSeen());
  other().SetPosition(place);
  Frames(3);
  EXPECT_TRUE(isSeen());
}

TEST_F(SocialRoom, NamesDoNotOverlapTheButtons) {
  constexpr float kAhead = 6;
  const Widget& button = *WaitFor(kWindow + "TopLeft/ButtonMenu")->Need<Widget>();
  const UserNameBoard& name = *other().NameBoard();
  // The offset from the role's position to its name. Subtracting it below brings the name, not the
  // feet, in line with the button.
  const Vector3 head =
      other().node->NeedInChildren<Bones>()->GetBone("Name")->Position() - other().GetPosition();
  other().SetPosition(Camera::Main()->ScreenToWorld({PointOf(button.node), kAhead}) - head);
  Seconds(0.5);
  Shot("name_at_the_buttons");
  // Either way out is accepted: the name fades completely or moves clear of the button.
  EXPECT_TRUE(name.panel->GetAlpha() == 0 ||
              !FreePlaces::DoOverlap(name.nameLabel->BoundsIn(nullptr), button.BoundsIn(nullptr)));
}

TEST_F(SocialRoom, PlayersWalkToAMovingHorseAndDismountWhereItIsNow) {
  constexpr double kStraight = 14;  // seconds that a direct walk to the moving horse takes at most
  // Ada's ride keeps the carousel turning, so Juno's horse moves away while she walks.
  ada.Send<CS_PacketRoomEnterPosReq>([](auto& seat) { seat.pos = POS_HORSE, seat.point = 0; });
  // Waits until the horse is more than 1.2 behind the middle of the carousel, so that Juno starts
  // with a long way and a target that comes round.
  Until(
      "her horse at the back",
      [] {
        return Lua(R"(
      local horse = FindSeat(Qm.SOCIAL_ROOM_POS.POS_HORSE, 3).node
      return horse:Position().z - horse:Parent():Parent():Position().z > 1.2)")
            .To<bool>();
      },
      60);
  Lua("RoomSpots.Use(Room.CurrentRoom(), FindSeat(Qm.SOCIAL_ROOM_POS.POS_HORSE, 3))");
  Seconds(1);
  EXPECT_TRUE(me().Controller()->mMoving) << "she was there at once";
  // The time limit is the point here: following the horse around would take longer than walking to
  // where it can be met.
  Until("the horse", [&] { return me().IsPlayingAnim("muma_01"); }, kStraight);
  const Vector3 start = me().GetPosition();
  Until("half a turn", [&] { return glm::distance(me().GetPosition(), start) > 2; });
  const Vector3 horse = me().GetPosition();
  GetUp();
  // She has been carried more than 2 units since mounting, so a place near the start of the ride
  // would fail this.
  EXPECT_LT(glm::distance(me().GetPosition(), horse), 1.5f);
}

TEST_F(SocialRoom, APlayerWalkingToAnOccupiedSpotStopsBesideIt) {
  constexpr float kBody = 0.5f;
  const Vector3 here = me().GetPosition();
  ada.Send<CS_PacketRoomWalkReq>(
      [&](auto& goal) { goal.posx = here.x, goal.posz = here.z, goal.finalstep = true; });
  Until("Ada on her way", [this] { return other().Controller()->mMoving; });
  Until("Ada beside her", [this] { return !other().Controller()->mMoving; });
  const float apart = glm::distance(other().GetPosition(), here);
  // Ada's goal was Juno's exact position. She must stop at least one body's width away, yet less
  // than two.
  EXPECT_TRUE(apart >= kBody && apart < 2 * kBody) << apart;
}

TEST_F(SocialRoom, CuttingACornerDoesNotLeadIntoAWall) {
  WalkGround& ground = *WalkGround::Instance;
  const Vector3 ahead = CameraControl::Instance->node->Forward() * Vector3(1, 0, 1);
  Vector3 place = FindBone(room().Scene->node, "dance_hall")->Position() + Vector3(0, 0, -4.5f);
  while (ground.DistanceToGround(place) < 0.08f) place += ahead * 0.01f;
  me().SetPosition(place);
  Seconds(0.5);
  const Vector2 stick = PointOf(WaitFor(kWindow + "Left/Controller"));
  Drag(stick + Vector2(0, 10), stick + Vector2(0, 80), 1.5);
  Shot("at_the_wall");
  // Pushing on for 1.5 seconds may not take her noticeably deeper than the 0.08 she started with.
  EXPECT_LT(ground.DistanceToGround(me().GetPosition()), 0.1f);
}

TEST_F(SocialRoom, PathsFromSpotsCloseToAPostLeadAroundIt) {
  WalkGround& ground = *WalkGround::Instance;
  for (auto [place, goal] : {std::pair(Vector3(-9.003f, 0, 1.955f), Vector3(-9.003f, 0, 2.955f)),
                             {Vector3(-0.15f, 0, -13.61f), Vector3(-1.08f, 0, -13.23f)},
                             {Vector3(6.54f, 0, 0.986f), Vector3(5.13f, 0, 2.4f)}}) {
    // These places count as ground but not as free, being too close to a post. If the map changes
    // so that this no longer holds, the test stops here instead of passing for nothing.
    ASSERT_TRUE(!ground.IsFree(place) && ground.DistanceToGround(place) == 0)
        << "the stick leads into its cell's corner";
    me().SetPosition(place);
    ground.WalkTo(goal);  // like a tap on a goal that columns hide
    Until("the way", [this] { return me().Controller()->mMoving; });
    float deepest = 0;
    Until("its end", [&] {
      // Records the furthest she gets off the ground on the way, as the end alone would not show a
      // walk through the post.
      deepest = std::max(deepest, ground.DistanceToGround(me().GetPosition()));
      return !me().Controller()->mMoving;
    });
    EXPECT_LT(deepest, 0.1f) << place.x;
    EXPECT_LT(glm::distance(me().GetPosition() * Vector3(1, 0, 1), goal), 0.1f);
  }
}

// The town's outer wall curves.
TEST_F(SocialRoom, PlayersSlideAlongAWallMetAtAnAngle) {
  constexpr float kHalf = 1.5f;  // half of the walk, in seconds
  const Vector2 stick = PointOf(WaitFor(kWindow + "Left/Controller"));
  // Tries short frames and long ones, since a step at 10 frames per second is six times as long
  // and meets the wall differently.
  for (const double frame : {1 / 60.0, 0.1})
    for (auto [place, way] : {std::pair(Vector3(21.1f, 0, -5), Vector3(0.1f, 0, 1)),
                              {Vector3(21.4f, 0, -16), Vector3(0, 0, -1)},
                              {Vector3(19, 0, -18.65f), Vector3(1, 0, -0.05f)},
                              {Vector3(9.7f, 0, -21.26f), Vector3(1, 0, -0.13f)}}) {
      me().SetPosition(place);
      Frames(2);
      // The stick works relative to the camera, so the camera's turn is taken out of the wanted
      // direction. With the camera at 0 degrees, (0, 0, -1) becomes a pull straight down.
      const Vector3 seen = FromEuler({0, -CameraControl::Instance->node->Angles().y, 0}) * way;
      Touch(TouchPhase::Began, stick + Vector2(seen.x, seen.z) * 10.0f);
      Touch(TouchPhase::Moved, stick + Vector2(seen.x, seen.z) * 60.0f);
      Frames(static_cast<int>(kHalf / frame), frame);
      // The first half brings her to the wall; the second must still cover 0.9 units, which only
      // works if she slides along it.
      const Vector3 atTheWall = me().GetPosition();
      Frames(static_cast<int>(kHalf / frame), frame);
      Touch(TouchPhase::Ended, stick);
      EXPECT_GT(glm::distance(atTheWall, me().GetPosition()), 0.9f) << place.x << " at " << frame;
      EXPECT_EQ(WalkGround::Instance->DistanceToGround(me().GetPosition()), 0);
    }
}

TEST_F(SocialRoom, PlayersStandOnStepsTheyWalkUp) {
  constexpr float kUppermost = 0.26f;
  for (int who : {usersn, ada.usersn}) Wear(who, CodeOf("platforms"));  // platform shoes raise the body
  const Vector3 hall = FindBone(room().Scene->node, "dance_hall")->Position();
  // Taken after the shoes are on, so it serves as the offset between the ground and Juno's
  // position on the steps as well.
  const float mat = me().GetPosition().y;  // Juno's height at the room's entrance
  me().SetPosition(hall + Vector3(0.6f, mat, -4.5f));
  Seconds(0.5);
  const Vector2 stick = PointOf(WaitFor(kWindow + "Left/Controller"));
  Drag(stick + Vector2(0, 10), stick + Vector2(0, 80), 1.5);
  Shot("on_the_steps");
  EXPECT_NEAR(me().GetPosition().y, kUppermost + mat, 0.01f);

  Tap(Vector2(CameraControl::Instance->MainCamera()->WorldToScreen(me().GetPosition() * Vector3(1, 0, 1) +
                                                                   Vector3(-0.3f, 0, 0))));
  Until("the way", [this] { return me().Controller()->mMoving; });
  Until("its end", [this] { return !me().Controller()->mMoving; });
  Seconds(ConnectionDelay());
  // The packet carries the height of the step itself, without the `mat` that Juno's own position
  // includes.
  EXPECT_NEAR(ada.Heard<CS_PacketRoomWalkRes>().back()->posy, kUppermost, 0.01f)
      << "there she stands for whoever comes later";

  ada.Send<CS_PacketRoomWalkReq>([&](auto& goal) {  // Ada walks as after a tap on the ground
    // No height is given, so the client has to find the steps under the path itself.
    goal.posx = hall.x - 0.8f, goal.posz = hall.z - 3.5f;
    goal.finalstep = true;
  });
  Until("Ada on her way", [this] { return other().Controller()->mMoving; });
  Until("Ada's first step up", [this] { return other().GetPosition().y > 0.05f; });
  // She must rise while walking, not be lifted at the end of the way.
  EXPECT_TRUE(other().Controller()->mMoving);
  Until("Ada at the door", [this] { return !other().Controller()->mMoving; });
  EXPECT_NEAR(other().GetPosition().y, kUppermost, 0.01f);
}
