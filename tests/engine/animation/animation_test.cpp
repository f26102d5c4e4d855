/*
 * Checks animation by stepping the world through exact times and reading where a single node, the
 * arm, has got to. The clips and tweens mostly move it evenly along x, so each expected number
 * follows from the elapsed time. The fixture gives each test a new body with an arm below it and
 * clears the world afterwards.
 */
#include <gtest/gtest.h>

#include "engine/animation/animator.hpp"
#include "engine/animation/clip_player.hpp"
#include "engine/animation/tween.hpp"
#include "engine/animation/tween_components.hpp"
#include "engine/graphics/renderer.hpp"
#include "engine/objects/world.hpp"
#include "tests/errors.hpp"

namespace {

// Counts how often a clip calls its event. The method has to be registered below, as clips name it
// by text.
class Listener : public Component {
 public:
  void AnimationFinish() { ++calls; }
  int calls = 0;
};
CLASS(Listener, Component);
METHODS(Listener, AnimationFinish);

// Moves "arm" from 0 to `far` along x in a second.
std::shared_ptr<AnimationClip> MakeReachClip(float far) {
  auto clip = std::make_shared<AnimationClip>();
  clip->tracks.push_back({"arm", AnimationClip::Kind::Position, {0, 1}, {Vector4(0), Vector4(far, 0, 0, 0)}});
  clip->length = 1;
  return clip;
}

class AnimationTest : public testing::Test {
 protected:
  AnimationTest() : body(new Node("body")), arm(new Node("arm", body)) {
    World::Frame(0);  // the first frame after a start counts as 0 seconds
  }
  ~AnimationTest() override { World::Clear(); }
  float ArmX() const { return arm->LocalPosition().x; }
  Node *body, *arm;
};

TEST_F(AnimationTest, AnimatorPlaysCrossfadesAndMovesToTheFollowingState) {
  ExpectErrors("no animation state nothing");
  auto controller = std::make_shared<AnimationController>();
  // The idle clip keeps the arm at 0, "short" does not loop and leads back to "idle", and "far"
  // loops at double speed.
  controller->states = {{"idle", MakeReachClip(0), 1, true},
                        {"short", MakeReachClip(1), 1, false, "idle", 0},
                        {"far", MakeReachClip(10), 2, true}};
  controller->first = "idle";
  auto* animator = body->Add<Animator>();
  animator->SetController(controller);
  EXPECT_EQ(animator->State(), "idle");

  // Starts a quarter into the clip, so after 0.25 seconds more it stands at its middle.
  animator->Play("short", 0.25f);
  World::Frame(0.25);
  EXPECT_FLOAT_EQ(ArmX(), 0.5f);
  EXPECT_FLOAT_EQ(animator->NormalizedTime(), 0.5f);
  animator->Play("nothing");  // logs an error and changes nothing
  EXPECT_EQ(animator->State(), "short");
  // 0.5 + 0.6 is past the clip's end at 1, so the following state takes over.
  World::Frame(0.6);
  EXPECT_EQ(animator->State(), "idle");

  animator->CrossFade("far", 0.2f);
  World::Frame(0.1);
  EXPECT_NEAR(ArmX(), 10 * 0.2f * 0.5f, 1e-4);  // the clip is half faded in, at double speed
  // The length is that of the clip itself, not shortened by the double speed.
  EXPECT_FLOAT_EQ(animator->NextLength(), 1);
  World::Frame(0.1);
  // Now fully faded in: 0.2 seconds at double speed are 0.4 of the way to 10.
  EXPECT_NEAR(ArmX(), 4, 1e-4);
  World::Frame(0.4);  // the clip loops
  // After 0.6 seconds the clip has played 1.2 times its length. The arm is at 0.2 of the way,
  // while the normalized time keeps counting the loops.
  EXPECT_NEAR(ArmX(), 2, 1e-3);
  EXPECT_NEAR(animator->NormalizedTime(), 1.2f, 1e-4);

  animator->speed = 0;
  World::Frame(1);
  EXPECT_NEAR(ArmX(), 2, 1e-3);
  // Switching the object off and on again starts over at the first state.
  body->SetActive(false);
  body->SetActive(true);
  EXPECT_EQ(animator->State(), "idle");
}

TEST_F(AnimationTest, CrossfadesNeverJump) {
  auto turning = [](std::vector<float> degrees) {  // makes a clip with one key a second
    auto clip = std::make_shared<AnimationClip>();
    AnimationClip::Track track{"arm", AnimationClip::Kind::Rotation, {}, {}};
    for (float angle : degrees) {
      const Quaternion turn = FromEuler({0, angle, 0});
      // Taken before the key is added, so the times are 0, 1, 2 and so on; four angles make a clip
      // of 3 seconds.
      track.times.push_back(static_cast<float>(track.times.size()));
      track.values.emplace_back(turn.x, turn.y, turn.z, turn.w);
    }
    clip->length = track.times.back();
    clip->tracks = {track};
    return clip;
  };
  auto controller = std::make_shared<AnimationController>();
  controller->states = {{"still", turning({0, 0}), 1, true},
                        {"spin", turning({100, 220, 340, 460}), 1, true},
                        {"aside", turning({90, 90}), 1, true},
                        {"whirl", turning({0, 120, 240, 360}), 4, true}};
  controller->first = "still";
  auto* animator = body->Add<Animator>();
  animator->SetController(controller);
  World::Frame(0.1);
  Quaternion last = arm->LocalRotation();
  for (const char* next :
       {"spin", "aside", "spin", "still", "whirl", "still"}) {  // each change but the first interrupts a fade
    animator->CrossFade(next, 1);
    // 40 frames are 0.8 seconds of a fade that takes one, so the next change always comes in the
    // middle of it.
    for (int i = 0; i < 40; ++i) {
      World::Frame(0.02);
      // The same turn can be measured the long way round, so 358 degrees have to count as 2.
      const float turned = glm::degrees(glm::angle(glm::inverse(last) * arm->LocalRotation()));
      // The fastest clip turns 120 degrees a second at speed 4, or 9.6 in a frame of 0.02 seconds.
      // The limit leaves some room for the fade on top, but none for a jump.
      EXPECT_LT(std::min(turned, 360 - turned), 16) << next << " in frame " << i;
      last = arm->LocalRotation();
    }
  }
}

TEST_F(AnimationTest, ClipsCallTheirEventsOncePerLoop) {
  auto clip = MakeReachClip(1);
  clip->events = {{0, "AnimationFinish"}, {0.5f, "AnimationFinish"}, {1, "AnimationFinish"}};
  clip->loop = true;
  auto* listener = body->Add<Listener>();
  auto* player = body->Add<ClipPlayer>();
  player->AddClip(clip, "Take 001");
  player->Play("Take 001");
  for (int calls : {1, 2, 2, 4, 4}) {  // a looping clip's end is also its next start
    World::Frame(0.25);
    EXPECT_EQ(listener->calls, calls);
  }
  player->SetSpeed("Take 001", 0);
  World::Frame(0.25);
  // At speed 0 the arm stays where it was after 1.25 seconds, a quarter into the second loop.
  EXPECT_NEAR(ArmX(), 0.25f, 1e-4);
  player->Stop();
  EXPECT_FALSE(player->IsPlaying());
}

TEST_F(AnimationTest, TweensQueueRepeatAndEndWithTheirObject) {
  int finished = 0;
  auto count = [&finished] { ++finished; };
  Tween::Move(arm, {2, 0, 0}, 1).With(Ease::Linear).Then(count);
  // Waits for the first tween and sets out from its end, so the arm is at 3 after 1.5 seconds.
  Tween::Move(arm, {4, 0, 0}, 1).Queued().With(Ease::Linear).Then(count);
  World::Frame(0.5);
  EXPECT_FLOAT_EQ(ArmX(), 1);
  World::Frame(0.5);
  EXPECT_EQ(finished, 1);
  World::Frame(0.5);
  EXPECT_FLOAT_EQ(ArmX(), 3);
  World::Frame(0.5);
  EXPECT_EQ(finished, 2);
  EXPECT_FALSE(Tween::IsRunning(arm));

  Tween::Move(arm, {0, 0, 0}, 1).With(Ease::Linear).Repeated(Tween::Repeat::BackAndForth);
  World::Frame(1.25);
  // One second takes the arm from 4 to 0, and the other quarter brings it back to 1.
  EXPECT_FLOAT_EQ(ArmX(), 1);
  arm->SetActive(false);
  World::Frame(0.1);
  arm->SetActive(true);
  World::Frame(0.5);
  // Had the tween merely paused, the arm would have moved on; switching the object off ends it for
  // good.
  EXPECT_FLOAT_EQ(ArmX(), 1);

  Tween::MoveThrough(arm, {{5, 0, 0}, {5, 2, 0}}, {1, 2});
  World::Frame(2);
  // The first leg takes one second and the second takes two, so after 2 seconds the arm is halfway
  // along the second.
  EXPECT_LT(glm::distance(arm->LocalPosition(), {5, 1, 0}), 1e-4f);
  Tween::Move(arm, {9, 0, 0}, 1).Then(count);
  World::Frame(0.5);
  // Replaces the running tween, whose callback must then never be called; the count at the end is
  // still 2.
  Tween::Move(arm, {0, 0, 0}, 0.2f);
  World::Frame(0.5);
  EXPECT_EQ(arm->LocalPosition(), Vector3(0)) << "the new one takes over";
  World::Frame(0.5);
  EXPECT_EQ(arm->LocalPosition(), Vector3(0));
  Tween::Move(arm, {1, 0, 0}, 1).Then(count);
  // A tween ends with its node, without touching it again and without calling back.
  DestroyNow(arm);
  World::Frame(2);
  EXPECT_EQ(finished, 2);
}

TEST_F(AnimationTest, FadingANodeFadesItsSubtree) {
  // The renderer sits two levels below the faded body, so the fade has to pass through a node that
  // draws nothing.
  auto* below = (new Node("sleeve", arm))->Add<MeshRenderer>();
  Tween::Fade(body, 0).With(Ease::Linear);
  World::Frame(0.15);
  EXPECT_NEAR(below->GetAlpha(), 0.5f, 1e-4);
  World::Frame(0.2);
  EXPECT_EQ(below->GetAlpha(), 0);
}

TEST_F(AnimationTest, TweenComponentsPlayReverseAndRestart) {
  auto* tween = arm->Add<TweenPosition>();
  tween->to = {8, 0, 0};
  // A straight curve makes the position proportional to time, so half a second gives 4 of 8.
  tween->curve.points = {{0, 0}, {1, 1}};
  tween->curve.smooth = false;
  int finished = 0;
  tween->SetFinished([&finished] { ++finished; });
  World::Frame(0.5);
  EXPECT_FLOAT_EQ(ArmX(), 4);
  World::Frame(0.6);
  EXPECT_FLOAT_EQ(ArmX(), 8);
  EXPECT_EQ(finished, 1);
  // Runs back from 8, so a quarter of a second later the arm is at 6.
  tween->PlayReverse();
  World::Frame(0.25);
  EXPECT_FLOAT_EQ(ArmX(), 6);
  tween->Restart();
  EXPECT_FLOAT_EQ(ArmX(), 0);
  tween->style = TweenStyle::PingPong;
  // One second out to 8 and a quarter back gives 6 again.
  World::Frame(1.25);
  EXPECT_FLOAT_EQ(ArmX(), 6);
}

}  // namespace
