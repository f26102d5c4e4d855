#pragma once
// Plays the game as a person does: finds things on the screen, taps them, types, and saves screenshots. Used
// by tests and tools, and by `./play` without a display.
//
//   Player player("build/pictures");
//   player.Tap("LaunchWindow/Start");
//   player.Type("LoginWindow/Name", "Mia");
//   player.Shot("sign_in");
#include <functional>
#include <string>

#include "engine/input/input.hpp"
#include "engine/objects/node.hpp"

std::string PicturesFolder();  // the variable PICTURES, where tests save their screenshots; or empty

class Player {
 public:
  static constexpr double kFrame = 1.0 / 30;  // seconds

  explicit Player(std::string pictures = {}) : pictures(std::move(pictures)) {}
  virtual ~Player() = default;

  void Frames(int count, double seconds = kFrame);
  void Seconds(double seconds);  // game time, as fast as possible
  // Runs frames until `test` holds. After `seconds` of game time and a real minute it throws, naming
  // `expected`.
  void Until(const std::string& expected, const std::function<bool()>& test, double seconds = 20);
  Node* WaitFor(const std::string& path, double seconds = 20);  // until visible; `path` from any node
  virtual bool Sees(const std::string& path);
  bool Reaches(const std::string& path);  // visible and not covered

  virtual void Tap(const std::string& path);  // waits until it is at rest and not covered
  void Tap(Vector2 screenPoint);
  void Touch(TouchPhase phase, Vector2 screenPoint, int finger = 0);  // one touch event, then a frame
  void Drag(Vector2 from, Vector2 to, double seconds = 0.3);
  void Type(const std::string& path, const std::string& text);
  virtual std::string Text(const std::string& path);  // the label there or below
  void Shot(const std::string& name);

  static Vector2 PointOf(Node* node);  // centre, in pixels

  std::function<void(double seconds)> eachFrame;
  int shots = 0;  // number of the latest picture

 private:
  std::string pictures;
};
