/*
 * Turns window events and posted events into the input state of one frame. PostWindowEvent
 * translates SDL's events and hands them to Input::Post, which queues them in `waiting`. In
 * World's input phase, Step applies the queue to the touches, buttons and keys, and lists the
 * handled events for this frame. Events that would hide a press or release, or overtake typed
 * text, stay queued for a later frame. The queries read what the last Step left, except that Post
 * moves the mouse position for finger 0 at once.
 */
#include "engine/input/input.hpp"

#include <SDL2/SDL.h>

#include "engine/graphics/screen.hpp"
#include "engine/input/keyboard.hpp"
#include "engine/objects/world.hpp"

RECORD(Input);
METHODS(Input, TouchCount, MouseDown, MouseUp, MouseHeld, MousePosition, KeyDown, KeyHeld, AnyKeyDown);

namespace {

constexpr int kKeyFinger = 1000;      // first finger number of bound keys
constexpr double kLongestAnswer = 1;  // seconds in which a key press may still be handled
constexpr int kNextTap = 10'000;  // offset for a finger that taps again before its previous tap is handled

struct Waiting : InputEvent {
  // Infinity marks an event that was not postponed yet; Step then keeps the earliest time.
  double since = std::numeric_limits<double>::infinity();  // time at which the event was first postponed
};

// Maps the code of a posted touch to the number under which its current tap is known.
struct Finger {
  int number = 0;  // finger number that the game sees
  bool isDown = false;
};

struct State {
  std::deque<Waiting> waiting;
  std::vector<InputEvent> events;
  std::vector<Touch> touches;
  std::set<int> buttons, keys;
  std::map<int, Finger> fingers;
  std::map<int, Vector2> keyPoints;
  Vector2 mouse{0};
  float wheel = 0;
  // `keyTime` is when the latest key press occurred, `keyHeard` when Step handled it.
  double handledUntil = 0, keyTime = 0, keyHeard = 0;
};
State& Now() {
  static State state;
  return state;
}

// The pointer is valid only until `touches` changes.
Touch* FindTouch(int finger) {
  auto& touches = Now().touches;
  auto found = std::find_if(touches.begin(), touches.end(),
                            [&](const Touch& touch) { return touch.finger == finger; });
  return found == touches.end() ? nullptr : &*found;
}

bool HasEnded(const Touch& touch) {
  return touch.phase == TouchPhase::Ended || touch.phase == TouchPhase::Cancelled;
}

// False if the event must wait: a frame has one press or release per finger, so that no quick tap is lost.
bool ApplyTouch(const InputEvent& event) {
  auto& state = Now();
  Touch* touch = FindTouch(event.code);
  if (event.phase == TouchPhase::Began) {
    // A touch that ended in this frame must be seen first, so the new press waits. A second press
    // of a finger still held is dropped.
    if (touch) return !HasEnded(*touch);
    state.touches.push_back({event.code, event.phase, event.position, Vector2(0), event.time});
    return true;
  }
  // Without a live touch there is nothing to move or end, so the event counts as handled.
  if (!touch || HasEnded(*touch)) return true;
  bool isNew = touch->phase == TouchPhase::Began;
  bool ends = event.phase == TouchPhase::Ended || event.phase == TouchPhase::Cancelled;
  // The frame of a press shows where it began, so movement waits as well as the release.
  if (isNew && (ends || event.position != touch->position)) return false;
  // Several movements in one frame add up: from 10 to 14 to 20 gives 4 + 6 = 10.
  touch->delta += event.position - touch->position;
  touch->position = event.position;
  touch->time = event.time;
  if (ends || touch->delta != Vector2(0)) touch->phase = ends ? event.phase : TouchPhase::Moved;
  return true;
}

// Keys count as typed while text input is on, so that they keep their order with the text.
bool IsTyped(const InputEvent& event) {
  return event.kind == InputEvent::Kind::Text ||
         (event.kind == InputEvent::Kind::Key && Keyboard::IsTextInputOn());
}

// Returns another number if the finger's previous tap is still in progress.
int FingerNumberFor(const InputEvent& event) {
  auto& state = Now();
  Finger& finger = state.fingers.try_emplace(event.code, Finger{event.code}).first->second;
  if (event.phase == TouchPhase::Ended || event.phase == TouchPhase::Cancelled) finger.isDown = false;
  // Movements, releases and a repeated press keep the current number; only a new press looks for a
  // free one.
  if (event.phase != TouchPhase::Began || std::exchange(finger.isDown, true)) return finger.number;
  auto isBusy = [&](int number) {
    const Touch* touch = FindTouch(number);
    return (touch && !HasEnded(*touch)) ||
           std::ranges::any_of(state.waiting, [number](const InputEvent& waiting) {
             return waiting.kind == InputEvent::Kind::Touch && waiting.code == number;
           });
  };
  // If finger 0 taps again while its last tap is still queued, the new tap becomes 10000, and the
  // next may become 20000. The remainder by `kNextTap` is the posted code again.
  for (finger.number = event.code; isBusy(finger.number);) finger.number += kNextTap;
  return finger.number;
}

void ApplyEvent(const InputEvent& event) {
  auto& state = Now();
  switch (event.kind) {
    // Touches were applied by ApplyTouch before this call, and text is only listed among the
    // frame's events.
    case InputEvent::Kind::Touch:
    case InputEvent::Kind::Text:
      break;
    case InputEvent::Kind::Mouse:
      state.mouse = event.position;
      if (event.code < 0) break;  // the mouse only moved
      if (event.down)
        state.buttons.insert(event.code);
      else
        state.buttons.erase(event.code);
      break;
    case InputEvent::Kind::Wheel:
      // Several turns of the wheel in one frame add up.
      state.wheel += event.position.y;
      break;
    case InputEvent::Kind::Key:
      if (event.down)
        state.keys.insert(event.code), state.keyTime = event.time, state.keyHeard = Time::Real();
      else
        state.keys.erase(event.code);
      break;
  }
}

void Step() {
  auto& state = Now();
  // An ended touch stays visible for exactly one frame: the one whose Step ended it.
  std::erase_if(state.touches, HasEnded);
  for (auto& touch : state.touches) touch.phase = TouchPhase::Stationary, touch.delta = Vector2(0);
  state.events.clear();
  state.wheel = 0;
  // Finds the time before which no input is expected any more: the earliest of now, the queued
  // events and a key press handled within the last second, minus one second. At 50.0, with an
  // event from 49.9 queued and a press from 49.4 handled at 49.5, this gives 48.4.
  state.handledUntil = Time::Real();
  for (auto& event : state.waiting) state.handledUntil = std::min(state.handledUntil, event.time);
  if (Time::Real() < state.keyHeard + kLongestAnswer)
    state.handledUntil = std::min(state.handledUntil, state.keyTime);
  state.handledUntil -= kLongestAnswer;
  std::deque<Waiting> later;
  std::set<int> held;  // fingers whose next events must wait, too
  // While a press or release waits, other fingers do too, for a while: on a drum the order matters.
  constexpr double kLongestTurn = 0.3;  // seconds; then other fingers no longer wait
  // True once a press or release has been postponed in this pass.
  bool inTurn = false;
  // Typed text goes to the field that was focused before it, and is handled before the next press.
  bool hasTyped = false, typesLater = false;
  for (auto& event : state.waiting) {
    if (event.kind == InputEvent::Kind::Touch) {
      // The remainder removes the offset of a repeated tap. Numbers from `kKeyFinger` on belong to
      // bound keys, which do not take the focus from a field.
      const bool leavesField =
          hasTyped && event.phase == TouchPhase::Began && event.code % kNextTap < kKeyFinger;
      // An event that was not postponed before has an infinite `since`, so its difference is
      // negative and it waits.
      const bool hasItsTurn = !inTurn || (!typesLater && Time::Real() - event.since > kLongestTurn);
      // ApplyTouch comes last because it changes the touches, which must not happen for an event
      // that waits anyway. Once one event of a finger waits, its later ones do too and stay in
      // order.
      if (!hasItsTurn || leavesField || held.count(event.code) || !ApplyTouch(event)) {
        held.insert(event.code);
        // A postponed movement does not hold up the other fingers.
        inTurn |= event.phase != TouchPhase::Moved;
        later.push_back(event);
        continue;
      }
    }
    const bool isKey = event.kind == InputEvent::Kind::Key, isTyped = IsTyped(event);
    // Text typed after a postponed press may belong to the field which that press selects, so it
    // waits too, and so do the keys after it.
    if ((isTyped && inTurn) || (isKey && typesLater)) {
      typesLater = true;
      later.push_back(event);
      continue;
    }
    // A released key types nothing, so it does not delay a press.
    hasTyped |= isTyped && (!isKey || event.down);
    ApplyEvent(event);
    state.events.push_back(event);
  }
  // Keeps the first time of postponement, so that repeated waiting cannot restart the limit.
  for (auto& event : later) event.since = std::min(event.since, Time::Real());
  state.waiting = std::move(later);
}

bool HasEventInFrame(InputEvent::Kind kind, int code, bool down) {
  auto& events = Now().events;
  return std::any_of(events.begin(), events.end(), [&](const InputEvent& event) {
    // Repeats from a held key are not new presses. A press and release within one frame are both
    // found, since the list keeps both.
    return event.kind == kind && event.code == code && event.down == down && !event.repeats;
  });
}

// Events of the window system

bool IsPasteKey(const SDL_Keysym& key) {
  return Keyboard::ShortcutOf(key) == 'v' || (key.sym == SDLK_INSERT && key.mod & KMOD_SHIFT);
}

Vector2 ToScreenPoint(Uint32 window, int x, int y) {
  // The window's units may differ from the screen's, and its y axis points down. With a window of
  // 800 by 600 and a screen of 1600 by 1200, the point 200, 150 becomes 400, 900. An unknown
  // window is taken to be as large as the screen.
  int width = Screen::Width(), height = Screen::Height();
  if (SDL_Window* place = SDL_GetWindowFromID(window)) SDL_GetWindowSize(place, &width, &height);
  return {
      static_cast<float>(x) * static_cast<float>(Screen::Width()) / static_cast<float>(std::max(width, 1)),
      static_cast<float>(Screen::Height()) *
          (1 - static_cast<float>(y) / static_cast<float>(std::max(height, 1)))};
}

std::vector<SDL_FingerID> fingers;  // SDL's finger for each posted `code`; -1: none

void PostWindowEvent(const SDL_Event& event) {
  using Kind = InputEvent::Kind;
  static bool isShortcut = false;  // true while a shortcut's key is down
  // Time::Real() at which the event occurred.
  const double time = Time::Real() - (SDL_GetTicks() - event.common.timestamp) / 1000.0;
  switch (event.type) {
    case SDL_FINGERDOWN:
    case SDL_FINGERMOTION:
    case SDL_FINGERUP: {
      const Vector2 point{event.tfinger.x * static_cast<float>(Screen::Width()),
                          (1 - event.tfinger.y) * static_cast<float>(Screen::Height())};
      auto place = std::find(fingers.begin(), fingers.end(), event.tfinger.fingerId);
      if (place == fingers.end()) {
        // A movement or release of a finger whose press was not seen is ignored.
        if (event.type != SDL_FINGERDOWN) break;
        // Takes the lowest free place, so codes stay small and the first finger gets 0, the one
        // that Post lets move the mouse.
        place = std::ranges::find(fingers, -1);
        if (place == fingers.end()) place = fingers.insert(place, -1);
        *place = event.tfinger.fingerId;
      }
      Input::Post({.phase = event.type == SDL_FINGERDOWN ? TouchPhase::Began
                            : event.type == SDL_FINGERUP ? TouchPhase::Ended
                                                         : TouchPhase::Moved,
                   .code = static_cast<int>(place - fingers.begin()),
                   .position = point,
                   .time = time});
      // Freed only after the post above, which needs the place for its code.
      if (event.type == SDL_FINGERUP) *place = -1;
      break;
    }
    case SDL_MOUSEMOTION: {
      Vector2 point = ToScreenPoint(event.motion.windowID, event.motion.x, event.motion.y);
      Input::Post({.kind = Kind::Mouse, .code = -1, .position = point, .time = time});
      if (event.motion.state & SDL_BUTTON_LMASK)
        Input::Post({.phase = TouchPhase::Moved, .position = point, .time = time});
      break;
    }
    case SDL_MOUSEBUTTONDOWN:
    case SDL_MOUSEBUTTONUP: {
      bool down = event.type == SDL_MOUSEBUTTONDOWN;
      Vector2 point = ToScreenPoint(event.button.windowID, event.button.x, event.button.y);
      // Moves the mouse first, so that its position is current when the press is handled.
      Input::Post({.kind = Kind::Mouse, .code = -1, .position = point});
      // The left button acts as a touch. The others stay mouse buttons: 1 for the right, 2 for any
      // other.
      if (event.button.button == SDL_BUTTON_LEFT)
        Input::Post({.phase = down ? TouchPhase::Began : TouchPhase::Ended, .position = point, .time = time});
      else
        Input::Post({.kind = Kind::Mouse,
                     .code = event.button.button == SDL_BUTTON_RIGHT ? 1 : 2,
                     .down = down,
                     .position = point});
      break;
    }
    case SDL_MOUSEWHEEL:
      Input::Post({.kind = Kind::Wheel, .position = {event.wheel.preciseX, event.wheel.preciseY}});
      break;
    case SDL_KEYDOWN:
    case SDL_KEYUP:
      // Remembers the latest key event, for the text event that may follow it.
      isShortcut = event.type == SDL_KEYDOWN && Keyboard::ShortcutOf(event.key.keysym);
      if (event.type == SDL_KEYDOWN && IsPasteKey(event.key.keysym)) {
        // SDL allocates the text, so SDL_free must release it. The pasted text replaces the key
        // press.
        const std::unique_ptr<char, void (*)(void*)> text(SDL_GetClipboardText(), SDL_free);
        if (text) Input::Post({.kind = Kind::Text, .text = text.get()});
        break;
      }
      // An editing key is posted twice, as a command for the text field and as a key below.
      if (event.type == SDL_KEYDOWN && SDL_IsTextInputActive())
        if (const std::string order = Keyboard::EditCommandOf(event.key.keysym); !order.empty())
          Input::Post({.kind = Kind::Text, .text = order});
      if (int key = static_cast<int>(Keyboard::KeyOf(event.key.keysym)))
        Input::Post({.kind = Kind::Key,
                     .code = key,
                     .down = event.type == SDL_KEYDOWN,
                     .repeats = event.key.repeat != 0,
                     .time = time});
      break;
    case SDL_TEXTINPUT:
      if (isShortcut) break;  // non-Latin layouts also send text for shortcuts
      if (Keyboard::IsRepeatedCommit(event.text.text)) break;
      Input::Post({.kind = Kind::Text, .text = event.text.text});
      break;
    case SDL_WINDOWEVENT:
      // Without the focus a release may not be reported, and a touch would stay down, so all are
      // cancelled.
      if (event.window.event != SDL_WINDOWEVENT_FOCUS_LOST) break;
      for (auto& touch : Input::Touches())
        Input::PostTouch(touch.finger, TouchPhase::Cancelled, touch.position);
      break;
    default:
      break;
  }
}

// Static initialization connects this code to the window and to the world's phases.
const bool joined = [] {
  Screen::AddEventHandler(PostWindowEvent);
  World::On(World::Phase::Input, "touches and keys", Step, 1);  // after the window's events
  return true;
}();

}  // namespace

const std::vector<Touch>& Input::Touches() { return Now().touches; }
const std::vector<InputEvent>& Input::Events() { return Now().events; }
double Input::HandledUntil() { return Now().handledUntil; }

const Touch& Input::GetTouch(int index) {
  if (index < 0 || index >= TouchCount())
    throw std::out_of_range(Format("touch {0} of {1}", index, TouchCount()));
  return Touches()[static_cast<std::size_t>(index)];
}

bool Input::MouseDown(int button) { return HasEventInFrame(InputEvent::Kind::Mouse, button, true); }
bool Input::MouseUp(int button) { return HasEventInFrame(InputEvent::Kind::Mouse, button, false); }
bool Input::MouseHeld(int button) { return Now().buttons.count(button) > 0; }
Vector2 Input::MousePosition() { return Now().mouse; }
float Input::Wheel() { return Now().wheel; }
bool Input::KeyDown(Key key) { return HasEventInFrame(InputEvent::Kind::Key, static_cast<int>(key), true); }
bool Input::KeyHeld(Key key) { return Now().keys.count(static_cast<int>(key)) > 0; }
// Returns the latest key press for as long as it may still be answered, then the present time. A
// press from 49.4 is returned while `handledUntil` is 48.4, but not once it has reached 52.
double Input::KeyPressTime() { return Now().keyTime < Now().handledUntil ? Time::Real() : Now().keyTime; }
bool Input::AnyKeyDown() {
  return std::any_of(Events().begin(), Events().end(), [](const InputEvent& event) {
    return event.kind == InputEvent::Kind::Key && event.down && !event.repeats;
  });
}

void Input::Post(InputEvent event) {
  auto& state = Now();
  // A time of 0 stands for an event posted without one.
  if (event.time == 0) event.time = Time::Real();
  if (event.kind == InputEvent::Kind::Touch && event.code == 0) state.mouse = event.position;
  if (event.kind == InputEvent::Kind::Key)
    if (auto point = state.keyPoints.find(event.code); point != state.keyPoints.end()) {
      // Repeats of a bound key are dropped whole: neither a touch nor a key event is queued.
      if (event.repeats) return;
      // The touch is queued ahead of the key event itself, which still follows below.
      Post({.phase = event.down ? TouchPhase::Began : TouchPhase::Ended,
            .code = kKeyFinger + event.code,
            .position = point->second,
            .time = event.time});
    }
  // The number is chosen while posting, because it depends on the taps still queued.
  if (event.kind == InputEvent::Kind::Touch) event.code = FingerNumberFor(event);
  state.waiting.push_back({std::move(event)});
}

void Input::BindKey(Key key, Vector2 point) { Now().keyPoints[static_cast<int>(key)] = point; }
void Input::UnbindKey(Key key) {
  auto& state = Now();
  const auto bound = state.keyPoints.extract(static_cast<int>(key));
  if (!bound) return;
  // Includes repeated taps: for a key code of 32, both 1032 and 11032 belong to it.
  const auto isItsFinger = [&](int number) { return number % kNextTap == kKeyFinger + bound.key(); };
  // Drops waiting touches, which were meant for the old binding, and releases the finger.
  std::erase_if(state.waiting, [&](const InputEvent& event) {
    return event.kind == InputEvent::Kind::Touch && isItsFinger(event.code);
  });
  state.fingers.erase(kKeyFinger + bound.key());
  // These go straight into the queue, because `touch.finger` is already the game's number and Post
  // would map it again.
  for (auto& touch : state.touches)
    if (isItsFinger(touch.finger) && !HasEnded(touch))
      state.waiting.push_back({{.phase = TouchPhase::Cancelled,
                                .code = touch.finger,
                                .position = bound.mapped(),
                                .time = Time::Real()}});
}
// Also forgets the bound keys and the queued events, but not the places of SDL's fingers.
void Input::Reset() { Now() = State(); }
