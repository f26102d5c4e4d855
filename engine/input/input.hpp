#pragma once
#include "engine/common.hpp"

ENUM(TouchPhase, Began, Moved, Stationary, Ended, Cancelled);

// A finger in this frame. Positions are pixels from the lower left, as the cameras' screen points are.
struct Touch {
  int finger = 0;
  TouchPhase phase = TouchPhase::Began;
  Vector2 position{0}, delta{0};
  double time = 0;  // Time::Real() of the finger's last event
};

// Character keys have their ASCII code (upper case), also those that are not listed.
ENUM(Key, None = 0, Backspace = 8, Tab = 9, Return = 13, Escape = 27, Space = 32, Equals = 61, Delete = 127,
     Left = 256, Right, Up, Down, Home, End, Shift, Control, Back = 512);

// A raw input event with its time. Live play and tests post the same events.
struct InputEvent {
  enum class Kind { Touch, Mouse, Wheel, Key, Text } kind = Kind::Touch;
  TouchPhase phase = TouchPhase::Began;  // only for touches
  int code = 0;                          // finger, mouse button (1 right, 2 middle, -1 none) or Key
  bool down = true;                      // only for buttons and keys
  bool repeats = false;                  // auto-repeat of a held key: types, but is no new press
  Vector2 position{0};                   // or the wheel's movement
  std::string text;                      // typed text
  double time = 0;                       // 0 is now
};

// Touches, mouse and keys of this frame. The left mouse button acts as finger 0: a press comes as a touch or
// as a mouse press, never as both.
class Input {
 public:
  static const std::vector<Touch>& Touches();  // in the order in which they began
  static int TouchCount() { return static_cast<int>(Touches().size()); }
  static const Touch& GetTouch(int index);         // throws if out of range
  static const std::vector<InputEvent>& Events();  // all events of this frame, in order
  static double HandledUntil();                    // events before this time are fully handled

  static bool MouseDown(int button);  // went down in this frame
  static bool MouseUp(int button);
  static bool MouseHeld(int button);
  static Vector2 MousePosition();  // also while it acts as a finger
  static float Wheel();

  static bool KeyDown(Key key);  // pressed in this frame; Escape also for a phone's back key
  static bool KeyHeld(Key key);
  static bool AnyKeyDown();
  static double KeyPressTime();  // when the key being handled was pressed, else now

  static void Post(InputEvent event);  // handled in the next input phase, or in a later one
  // Posts a touch at a point of the screen.
  static void PostTouch(int finger, TouchPhase phase, Vector2 position) {
    Post({.phase = phase, .code = finger, .position = position});
  }
  static void PostKey(Key key) { Post({.kind = InputEvent::Kind::Key, .code = static_cast<int>(key)}); }
  // Makes a key act as a finger at `point`, so that a keyboard can play what needs several fingers.
  static void BindKey(Key key, Vector2 point);
  static void UnbindKey(Key key);
  static void Reset();  // clears all input
};
