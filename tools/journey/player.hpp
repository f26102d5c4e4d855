#pragma once
// Plays the game as a person does: looks for things on the screen, taps them, types, and keeps a picture of
// what it sees. The tests and `./play` without a display use it.
//
//   Player player("build/pictures");
//   player.Tap("LaunchWindow/Start");
//   player.Type("LoginWindow/Name", "Mia");
//   player.Shot("sign_in");
#include <functional>
#include <string>

#include "engine/input/input.hpp"
#include "engine/objects/node.hpp"

std::string PicturesFolder();  // PICTURES=folder: there the players of tests keep what they see; or empty

class Player {
 public:
  static constexpr double kFrame = 1.0 / 30;  // seconds

  explicit Player(std::string pictures = {}) : pictures(std::move(pictures)) {}
  virtual ~Player() = default;

  void Frames(int count, double seconds = kFrame);
  void Seconds(double seconds);  // of game time, as fast as the machine can
  // Runs frames until it is so. Fails with what was expected after so many seconds of the game's clock.
  void Until(const std::string& expected, const std::function<bool()>& test, double seconds = 20);
  Node* WaitFor(const std::string& path,
                double seconds = 20);  // "Window/Child": shown, wherever its root stands
  virtual bool Sees(const std::string& path);
  bool Reaches(const std::string& path);  // shown, and nothing lies before it

  virtual void Tap(const std::string& path);  // once it has arrived and nothing lies before it
  void Tap(Vector2 screenPoint);
  void Touch(TouchPhase phase, Vector2 screenPoint, int finger = 0);  // one step of a finger, and a frame
  void Drag(Vector2 from, Vector2 to, double seconds = 0.3);
  void Type(const std::string& path, const std::string& text);
  virtual std::string Text(const std::string& path);  // of the label there or below
  void Shot(const std::string& name);

  static Vector2 PointOf(Node* node);  // its middle, in pixels

  std::function<void(double seconds)> eachFrame;
  int shots = 0;  // the number of the latest picture

 private:
  std::string pictures;
};
