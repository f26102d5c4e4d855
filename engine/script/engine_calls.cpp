// Script interfaces for the screen, scenes, tweens, files and ray casts.
#include "engine/animation/tween.hpp"
#include "engine/animation/tween_components.hpp"
#include "engine/device/files.hpp"
#include "engine/graphics/screen.hpp"
#include "engine/physics/physics.hpp"
#include "engine/templates/scenes.hpp"

// Publishes engine services to scripts. Screen, Scenes and RayHit are registered as they are,
// while tweens, files and ray casts go through small structs whose signatures suit Lua: left-out
// arguments arrive as empty optionals, and a tween is held by shared_ptr, so that a script can
// keep it and chain options on it.
METHODS(Screen, Width, Height, Draws, Copy);
METHODS(Scenes, Load, LoadStepwise, IsLoading);
RECORD(Scenes::Loading);
METHODS(Scenes::Loading, Progress, IsDone, Error);
FIELDS(RayHit, collider, node, point, normal, distance);

namespace {

// Tween.Move(node, Vector3(0, 2, 0), 0.3):After(0.1):With(Ease.OutBack):Then(function() ... end)
// Places and angles are local unless `world` is true; LookAt takes a point of the world.
struct ScriptTween : Object {
  using Made = std::shared_ptr<ScriptTween>;
  explicit ScriptTween(Tween tween) : tween(std::move(tween)) {}
  static Made Of(Tween tween) { return std::make_shared<ScriptTween>(std::move(tween)); }

  // The engine's last argument asks for local coordinates, so the script's `world` is negated here
  // and in MoveAlong, MoveThrough and Turn.
  static Made Move(Node* node, Vector3 to, float seconds, bool world) {
    return Of(Tween::Move(node, to, seconds, !world));
  }
  static Made MoveAlong(Node* node, std::vector<Vector3> points, float seconds, bool world) {
    return Of(Tween::MoveAlong(node, points, seconds, !world));
  }
  static Made MoveThrough(Node* node, std::vector<Vector3> points, std::vector<float> seconds, bool world) {
    return Of(Tween::MoveThrough(node, points, seconds, !world));
  }
  static Made Turn(Node* node, Vector3 angles, float seconds, bool world) {
    return Of(Tween::Turn(node, angles, seconds, !world));
  }
  static Made LookAt(Node* node, Vector3 point, float seconds) {
    return Of(Tween::LookAt(node, point, seconds));
  }
  static Made Scale(Node* node, Vector3 to, float seconds) { return Of(Tween::Scale(node, to, seconds)); }
  static Made Fade(Node* node, float alpha, float seconds) { return Of(Tween::Fade(node, alpha, seconds)); }
  static Made Run(Node* node, float seconds, Callback<void(float)> step) {
    return Of(Tween::Run(node, seconds, step));
  }
  // Acts on the node's tweens; Stop, in contrast, ends the one held here.
  static void StopAll(Node* node) { Tween::Stop(node); }
  static bool AnyRunning(Node* node) { return Tween::IsRunning(node); }

  // Sets the option, then returns the same object through the comma operator, so that calls chain
  // on one tween.
  ScriptTween* After(float seconds) { return tween.After(seconds), this; }
  ScriptTween* With(Ease ease) { return tween.With(ease), this; }
  // A style other than Loop and PingPong falls back to a single run.
  ScriptTween* Repeated(TweenStyle style) {
    using enum Tween::Repeat;
    return tween.Repeated(style == TweenStyle::Loop       ? FromStart
                          : style == TweenStyle::PingPong ? BackAndForth
                                                          : Once),
           this;
  }
  ScriptTween* Queued() { return tween.Queued(), this; }
  ScriptTween* Then(Callback<void()> finished) { return tween.Then(finished), this; }
  void Stop() { tween.Stop(); }
  bool IsRunning() const { return tween.IsRunning(); }

  Tween tween;
};
RECORD(ScriptTween);
// The struct lies in an anonymous namespace, and DefineClasses skips names with a parenthesis;
// scripts find it under this name.
KNOWN_AS(ScriptTween, "Tween");
METHODS(ScriptTween, Move, MoveAlong, MoveThrough, Turn, LookAt, Scale, Fade, Run, StopAll, AnyRunning, After,
        With, Repeated, Queued, Then, Stop, IsRunning);

// Files.Read(path) returns a text, or nil for an unreadable file.
struct ScriptFiles {
  // An empty optional reaches the script as nil, so it can tell an unreadable file from an empty
  // one.
  static std::optional<std::string> Read(std::string path) { return Files::Read(path); }
  static void Write(std::string path, std::string bytes) { Files::Write(path, bytes); }
};
KNOWN_AS(ScriptFiles, "Files");
METHODS(ScriptFiles, Read, Write);

// Cast and Pick return a RayHit or nil, CastAll a list. Distance and mask are optional.
struct ScriptPhysics {
  static constexpr float kFar = 1000;
  // As a bit mask, -1 has all bits set and so excludes no layer.
  static constexpr int kAllLayers = -1;
  static std::optional<RayHit> Cast(Vector3 from, Vector3 direction, std::optional<float> distance,
                                    std::optional<int> layerMask) {
    // Left-out values become 1000 units and all layers here, since Lua passes no defaults.
    return Physics::Cast({from, direction}, distance.value_or(kFar), layerMask.value_or(kAllLayers));
  }
  static std::vector<RayHit> CastAll(Vector3 from, Vector3 direction, std::optional<float> distance,
                                     std::optional<int> layerMask) {
    return Physics::CastAll({from, direction}, distance.value_or(kFar), layerMask.value_or(kAllLayers));
  }
  // Needs a camera; just the mask may be left out.
  static std::optional<RayHit> Pick(Camera* camera, Vector2 screenPoint, std::optional<int> layerMask) {
    return Physics::Pick(*camera, screenPoint, layerMask.value_or(kAllLayers));
  }
};
KNOWN_AS(ScriptPhysics, "Physics");
METHODS(ScriptPhysics, Cast, CastAll, Pick);

}  // namespace
