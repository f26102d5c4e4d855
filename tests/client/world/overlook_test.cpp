/*
 * Plays the running client by touch to check when the town camera stops moving by itself. The
 * tests start a sweep or a momentum, interrupt it with a tap, a touch or a change of place, and
 * compare the camera's position before and after some waiting.
 */
#include "client/world/scene/overlook.hpp"
#include "tests/client/rooms/in_room.hpp"

TEST_F(Playing, ATapEndsTheCamerasSweepOverTheTown) {
  const Ref<Node> eye = Overlook::Instance->node;
  const float start = eye->Position().x;
  Overlook::Instance->StartRoutine("Sweep");
  // Waits until the sweep is clearly under way, so that the tap interrupts a moving camera.
  Until("a look aside", [&] { return eye->Position().x > start + 1; });
  Tap("CommunityWindow/BottomRight/More");
  const float end = eye->Position().x;
  Seconds(1);
  // Exact equality is meant: after a second even a slight remaining drift would show.
  EXPECT_EQ(eye->Position().x, end);

  Tap("CommunityWindow/Drawer");
  Tap("CommunityWindow/BottomRight/ShopWindow");
  Seconds(1);
  Tap("ShopWindow/TopLeft/Back");
  Seconds(1);
  EXPECT_NEAR(eye->Position().x, start, 0.01) << "she finds herself again";

  Overlook::Instance->StartRoutine("Sweep");
  Until("a look aside", [&] { return eye->Position().x > start + 1; });
  Tap("sign_dance_hall/Board");
  Tap("HallWindow/TopLeft/Back");
  Seconds(1);
  EXPECT_NEAR(eye->Position().x, start, 0.01) << "also behind a building's sign";
}

TEST_F(InRoom, CameraMomentumEndsWhenThePlaceChanges) {
  Create({.password = "sesame"});
  Drag({480, 320}, {890, 330});
  Tap("DanceWaitingWindow/Container/TopLeft/Return");
  Tap("HallWindow/TopLeft/Back");
  WaitFor("CommunityWindow");
  // The long drag in the room leaves momentum behind, which must not shift the camera from its
  // initial position in the town.
  EXPECT_EQ(Overlook::Instance->node->Position(), Overlook::CamParam().initpos);
}

TEST_F(Playing, TouchingStopsTheCamerasMomentum) {
  const Ref<Node> eye = Overlook::Instance->node;
  Drag({480, 320}, {600, 330}, 0.1);
  Touch(TouchPhase::Began, {480, 320});
  // The position is read while the finger rests, so the check after its release shows that the old
  // momentum does not resume.
  const Vector3 held = eye->Position();
  Touch(TouchPhase::Ended, {480, 320});
  Seconds(0.5);
  EXPECT_EQ(eye->Position(), held);
}
