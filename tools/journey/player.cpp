/*
 * Plays through the same input events and frames as the game itself. Frames is the one place that
 * advances the world; Until runs it frame by frame until a test holds, and WaitFor, the taps and
 * Shot wait through Until. Paths are looked up afresh in the world while waiting, then turned into
 * pixels by PointOf and posted as touches. Failures to find or reach something surface as
 * std::runtime_error.
 */
#include "tools/journey/player.hpp"

#include "client/resources/fetched_pictures.hpp"
#include "engine/base/time.hpp"
#include "engine/device/device.hpp"
#include "engine/device/files.hpp"
#include "engine/graphics/camera.hpp"
#include "engine/graphics/screen.hpp"
#include "engine/net/settle.hpp"
#include "engine/objects/world.hpp"
#include "engine/physics/physics.hpp"
#include "engine/widgets/second_taps.hpp"
#include "engine/widgets/widgets.hpp"

std::string PicturesFolder() {
  const char* folder = std::getenv("PICTURES");
  return folder ? folder : "";
}

void Player::Frames(int count, double seconds) {
  for (int i = 0; i < count; ++i) {
    // Comes before the world's frame, so that a clock turned by the hook already holds for it.
    if (eachFrame) eachFrame(seconds);
    SettleOwnSockets();  // delivers answers, or the game's clock would outrun a busy machine
    World::Frame(seconds);
  }
}

// Rounds down and adds one: 0.25 seconds are 7.5 frames and run as 8, and 0 still runs one.
void Player::Seconds(double seconds) { Frames(static_cast<int>(seconds / kFrame) + 1); }

// After the deadline, threads that load or download get another real minute. The game's clock hardly moves
// meanwhile, so what is late by that clock still fails.
void Player::Until(const std::string& expected, const std::function<bool()>& test, double seconds) {
  using namespace std::chrono;
  constexpr auto kBreath = 1ms, kPace = 30ms;
  constexpr auto kGrace = 60s;
  // In the grace period, 60 seconds at 30 ms a frame make at most about 2000 frames, which at
  // 1/300 second each add under 7 seconds of game time.
  constexpr double kHardly = kFrame / 10;
  auto giveUp = steady_clock::time_point::max();
  // The test comes before the first frame, so a condition that already holds costs no time.
  for (double end = Time::Real() + seconds; !test();) {
    if (Device::quit) throw std::runtime_error("the game has ended before there was " + expected);
    const bool late = Time::Real() > end;
    // `giveUp` starts at the far end of time; the first late pass sets it, and min keeps later
    // passes from pushing it back.
    if (late) giveUp = std::min(giveUp, steady_clock::now() + kGrace);
    if (steady_clock::now() > giveUp) {
      Shot("instead");
      throw std::runtime_error("never seen: " + expected);
    }
    std::this_thread::sleep_for(late ? kPace : kBreath);
    Frames(1, late ? kHardly : kFrame);
  }
}

bool Player::Sees(const std::string& path) {
  Node* node = World::Find(path);
  return node && node->IsActive();
}

Node* Player::WaitFor(const std::string& path, double seconds) {
  Until(path, [&] { return Sees(path); }, seconds);
  return World::Find(path);
}

Vector2 Player::PointOf(Node* node) {
  const auto camera = InterfaceCamera::For(node);
  if (!camera) throw std::runtime_error("no camera shows " + node->Path());
  Vector3 middle = node->Position();
  // A widget's position need not be its middle, so its own centre is used.
  if (const auto widget = node->Get<Widget>()) middle = widget->WorldCenter();
  return Vector2(camera->GetCamera()->WorldToScreen(middle));
}

void Player::Touch(TouchPhase phase, Vector2 point, int finger) {
  Input::PostTouch(finger, phase, point);
  Frames(1);
}

// First waits, for up to a second, until the interface accepts a tap.
void Player::Tap(Vector2 point) {
  constexpr double kLongestLook = 1;  // seconds
  // The test also holds when the second is over, so a refused tap is no error here: the touch is
  // sent anyway.
  Until("a look", [&, end = Time::Real() + kLongestLook] {
    return SecondTaps::WouldTapBeAccepted(point) || Time::Real() >= end;
  });
  // Touch runs one frame and Frames another, so the press lasts two frames before the release.
  for (auto phase : {TouchPhase::Began, TouchPhase::Ended}) {
    Touch(phase, point);
    Frames(1);
  }
}

// False if no camera shows the widget's window, which would still take touches.
static bool IsDrawn(Node* widget) {
  const auto panel = widget->GetInParents<Panel>();
  return !panel ||
         std::ranges::any_of(Camera::Active(), [&](auto* one) { return one->Sees(panel->node->layer); });
}

// False below a panel that ignores taps, like that of a closing window.
static bool TakesTaps(const Node* node) {
  for (; node; node = node->Parent())
    if (const auto panel = node->Get<Panel>(); panel && !panel->takesTaps) return false;
  return true;
}

bool Player::Reaches(const std::string& path) {
  if (!Sees(path)) return false;
  Node* target = World::Find(path);
  if (!IsDrawn(target) || !TakesTaps(target)) return false;
  // Without a collider there is nothing for a tap to hit, so the cover test is left out. With one,
  // the topmost hit must be the node itself; a child on top counts as cover.
  return !target->Get<BoxCollider>() || InterfaceCamera::TopMost(PointOf(target)).get() == target;
}

void Player::Tap(const std::string& path) {
  WaitFor(path);
  Vector2 point{0};
  try {
    Until(path + " at rest", [&] {
      if (!Reaches(path)) return false;
      // Stores the new point and compares it with the last one measured. A button sliding from x =
      // 100 to 90 fails this test, and passes on the next frame if it stays at 90.
      Vector2 before = std::exchange(point, PointOf(World::Find(path)));
      return point == before && SecondTaps::WouldTapBeAccepted(point);
    });
  } catch (const std::runtime_error&) {
    // Passes the first error on if the node is gone, or is reachable and failed for another reason
    // such as moving. Otherwise the new error names what lies in front.
    if (!Sees(path) || Reaches(path)) throw;
    Ref<Node> front = InterfaceCamera::TopMost(PointOf(World::Find(path)));
    throw std::runtime_error(path + " lies behind " +
                             (front ? front->Path() : "the screen's edge, or is off"));
  }
  Tap(point);
}

void Player::Drag(Vector2 from, Vector2 to, double seconds) {
  Touch(TouchPhase::Began, from);
  // Both ends are included, so there is one move more than steps: 0.05 seconds are raised to 2
  // steps, with moves at `from`, halfway and `to`.
  const int steps = std::max(2, static_cast<int>(seconds / kFrame));
  for (int i = 0; i <= steps; ++i)
    Touch(TouchPhase::Moved, from + (to - from) * (static_cast<float>(i) / static_cast<float>(steps)));
  Touch(TouchPhase::Ended, to);
}

void Player::Type(const std::string& path, const std::string& text) {
  // The text event names no node, so the tap must first choose the field.
  Tap(path);
  Input::Post({.kind = InputEvent::Kind::Text, .text = text});
  Frames(2);
}

std::string Player::Text(const std::string& path) {
  const auto label = WaitFor(path)->GetInChildren<Label>();
  return label ? label->Text() : "";
}

void Player::Shot(const std::string& name) {
  // Returns before running a frame or counting, so a journey without pictures takes less game time
  // than one with them.
  if (pictures.empty() || !Screen::Draws()) return;
  Frames(1);
  Until("the fetched pictures", [] { return !FetchedPictures::IsDownloading(); });
  Files::MakeFolder(pictures);
  // The third picture, named "bag", becomes 03_bag.png.
  Screen::Shot().Save(Files::Join(pictures, Format("{0:00}_{1}.png", ++shots, name)));
}
