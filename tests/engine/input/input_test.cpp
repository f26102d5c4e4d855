/*
 * The tests put events into SDL's queue, or post them straight to Input, then run World::Frame to
 * take them in and read what Input, a field or a script reports. A report such as a touch's phase
 * holds for one frame, so the number of frames between two checks matters. What arrives together
 * may be spread over later frames, and the tests on slow frames check how. Input is shared by all
 * tests, so the fixture resets it before and after each.
 */
#include "engine/input/input.hpp"

#include <SDL2/SDL.h>
#include <gtest/gtest.h>

#include "engine/data/file_limit.hpp"
#include "engine/device/files.hpp"
#include "engine/device/phone.hpp"
#include "engine/graphics/screen.hpp"
#include "engine/input/keyboard.hpp"
#include "engine/objects/world.hpp"
#include "engine/script/script.hpp"
#include "engine/widgets/input_field.hpp"

// Sends window system events as the game receives them.
struct InputTest : testing::Test {
  // The size gives the numbers in the tests: SDL counts y from the top and Input from the bottom,
  // so y = 20 is reported as 640 - 20 = 620. The reset follows a first frame, so that events which
  // that frame took in do not reach the test.
  void SetUp() override {
    Screen::Open(Screen::Kind::Offscreen, 960, 640);
    World::Frame(0);
    Input::Reset();
  }
  void TearDown() override {
    Input::Reset();
    Screen::Close();
  }
  // What `fill` does not set stays 0. SDL copies the event into its queue, so the local one may
  // end here, but a pointer inside it must live until the event is handled.
  static void PushEvent(std::uint32_t type, const std::function<void(SDL_Event&)>& fill) {
    SDL_Event event{};
    event.type = type;
    fill(event);
    SDL_PushEvent(&event);
  }
  // Sends a key event with the key's position and letter.
  static void SendKey(SDL_Scancode place, SDL_Keycode letter, Uint16 with = KMOD_NONE,
                      std::uint32_t type = SDL_KEYDOWN, std::uint8_t repeat = 0) {
    PushEvent(type, [&](SDL_Event& event) {
      event.key.keysym = {.scancode = place, .sym = letter, .mod = with, .unused = 0};
      event.key.repeat = repeat;
    });
  }
  static void Write(const char* text) {
    PushEvent(SDL_TEXTINPUT,
              [&](SDL_Event& event) { SDL_strlcpy(event.text.text, text, sizeof event.text.text); });
  }
  static void SendMouseButton(std::uint32_t type, int button, int x, int y) {
    PushEvent(type, [&](SDL_Event& event) {
      event.button.windowID = 1;
      event.button.button = static_cast<std::uint8_t>(button);
      event.button.x = x;
      event.button.y = y;
    });
  }
};

TEST_F(InputTest, ADroppedFileIsUsedByThePicturePicker) {
  const std::string folder = testing::TempDir() + Format("dropped_{0}", getpid()),
                    picture = folder + "/café.png", letter = folder + "/letter";
  for (auto& file : {picture, letter}) Files::Write(file, file);
  // Both files lie outside `home`. The picture can be read afterwards because it was dropped
  // itself, while the letter counts as missing although it is on disk.
  FileLimit::Set({folder + "/home"});
  for (auto& dropped : {folder, picture}) {
    // SDL leaves it to the receiver of the event to free the name with SDL_free, so the event
    // needs a copy made by SDL.
    PushEvent(SDL_DROPFILE, [&](SDL_Event& event) { event.drop.file = SDL_strdup(dropped.c_str()); });
    World::Frame(0.1);
  }
  EXPECT_EQ(std::exchange(static_cast<DesktopPhone&>(Phone::Instance()).samplePicture, ""), picture);
  EXPECT_EQ(Files::Read(picture), picture);
  EXPECT_FALSE(Files::Exists(letter)) << "a dropped folder does not open all its files";
  FileLimit::Lift();
  std::filesystem::remove_all(folder);
}

TEST_F(InputTest, TheLeftMouseButtonIsAFingerAndTheOthersAreButtons) {
  SendMouseButton(SDL_MOUSEBUTTONDOWN, SDL_BUTTON_LEFT, 10, 20);
  World::Frame(0.1);
  ASSERT_EQ(Input::TouchCount(), 1);
  EXPECT_EQ(Input::GetTouch(0).finger, 0);
  EXPECT_EQ(Input::GetTouch(0).phase, TouchPhase::Began);
  EXPECT_EQ(Input::GetTouch(0).position, Vector2(10, 620));
  EXPECT_EQ(Input::MousePosition(), Vector2(10, 620));
  EXPECT_FALSE(Input::MouseDown(0)) << "one press is never reported as both";
  EXPECT_THROW(Input::GetTouch(1), std::out_of_range);
  World::Frame(0.1);
  EXPECT_EQ(Input::GetTouch(0).phase, TouchPhase::Stationary);
  SendMouseButton(SDL_MOUSEBUTTONUP, SDL_BUTTON_LEFT, 30, 20);
  // Both buttons change within one frame and are both reported in it. The right button is number 3
  // for SDL and 1 for Input.
  SendMouseButton(SDL_MOUSEBUTTONDOWN, SDL_BUTTON_RIGHT, 30, 20);
  World::Frame(0.1);
  EXPECT_EQ(Input::GetTouch(0).phase, TouchPhase::Ended);
  EXPECT_TRUE(Input::MouseDown(1));
  World::Frame(0.1);
  EXPECT_EQ(Input::TouchCount(), 0);
  EXPECT_TRUE(Input::MouseHeld(1));
}

TEST_F(InputTest, FingersKeepTheirNumbersAndKeysCanActAsFingers) {
  // SDL gives a finger's place as a fraction of the window: (0.5, 0.25) becomes (0.5 * 960, 640 -
  // 0.25 * 640) = (480, 480).
  auto finger = [](std::uint32_t type, SDL_FingerID id, float x, float y) {
    PushEvent(type, [&](SDL_Event& event) {
      event.tfinger.fingerId = id;
      event.tfinger.x = x;
      event.tfinger.y = y;
    });
  };
  finger(SDL_FINGERDOWN, 77, 0.5f, 0.25f);
  finger(SDL_FINGERDOWN, 12, 0.1f, 0.5f);
  World::Frame(0.1);
  ASSERT_EQ(Input::TouchCount(), 2);
  EXPECT_EQ(Input::GetTouch(0).position, Vector2(480, 480));
  // Fingers are numbered in the order in which they come down, whatever SDL calls them: 77 is
  // finger 0 and 12 is finger 1.
  EXPECT_EQ(Input::GetTouch(1).finger, 1);
  finger(SDL_FINGERUP, 77, 0.5f, 0.25f);
  finger(SDL_FINGERMOTION, 12, 0.2f, 0.5f);
  World::Frame(0.1);
  // The first frame still counts finger 0, as ended. After the second, finger 1 stands at index 0
  // but keeps its number.
  World::Frame(0.1);
  ASSERT_EQ(Input::TouchCount(), 1);
  EXPECT_EQ(Input::GetTouch(0).finger, 1);

  Input::BindKey(Key('D'), {100, 50});
  SendKey(SDL_SCANCODE_D, SDLK_d);
  SendKey(SDL_SCANCODE_AC_BACK, SDLK_AC_BACK);
  SendKey(SDL_SCANCODE_KP_ENTER, SDLK_KP_ENTER);
  World::Frame(0.1);
  EXPECT_TRUE(Input::KeyDown(Key::Return)) << "a number ends with the key beside it";
  EXPECT_TRUE(Input::KeyDown(Key::Escape)) << "a phone's back key";
  Script::Start([](std::string_view) { return std::nullopt; });
  EXPECT_TRUE(Script::Run("return Input.KeyDown(Key.Escape)", "test").To<bool>());
  Script::Stop();
  ASSERT_EQ(Input::TouchCount(), 2);
  EXPECT_EQ(Input::GetTouch(1).position, Vector2(100, 50));
  SendKey(SDL_SCANCODE_D, SDLK_d, KMOD_NONE, SDL_KEYDOWN, 1);  // simulates key repeat
  SendKey(SDL_SCANCODE_AC_BACK, SDLK_AC_BACK, KMOD_NONE, SDL_KEYDOWN, 1);
  World::Frame(0.1);
  EXPECT_FALSE(Input::KeyDown(Key::Escape)) << "held, not pressed again";
  EXPECT_EQ(Input::GetTouch(1).phase, TouchPhase::Stationary);
  SendKey(SDL_SCANCODE_D, SDLK_d, KMOD_NONE, SDL_KEYUP);
  World::Frame(0.1);
  EXPECT_EQ(Input::GetTouch(1).phase, TouchPhase::Ended);
  EXPECT_FALSE(Input::KeyHeld(Key('D')));
}

TEST_F(InputTest, SlowFramesLoseNoTap) {
  constexpr double kSlowFrame = 0.2;
  // Goes on counting over all calls of `tap`, so that each finger tap has a finger of its own.
  SDL_FingerID thumb = 100;
  auto tap = [&](int times, bool isMouse) {
    for (int i = 0; i < times; ++i, ++thumb)
      if (isMouse)
        for (auto type : {SDL_MOUSEBUTTONDOWN, SDL_MOUSEBUTTONUP})
          SendMouseButton(type, SDL_BUTTON_LEFT, 10, 20);
      else
        for (auto type : {SDL_FINGERDOWN, SDL_FINGERUP})
          PushEvent(type, [&](SDL_Event& event) { event.tfinger.fingerId = thumb; });
  };
  auto shown = [](int frames) {
    std::string taps;
    for (; frames > 0; --frames) {
      Time::Turn(kSlowFrame);
      World::Frame(kSlowFrame);
      taps += std::to_string(std::ranges::count(Input::Touches(), TouchPhase::Began, &Touch::phase));
    }
    return taps;
  };
  for (const bool isMouse : {false, true}) {
    tap(3, isMouse);
    EXPECT_EQ(shown(5), "11100") << "one after the other";
    tap(12, isMouse);
    // Six frames give seven digits, because the counts are 1, 1, 10, 0, 0 and 0. Two taps are
    // shown one by one, and the ten that are left all begin in the third frame.
    EXPECT_EQ(shown(6), "1110000")
        << "then all at once: nobody is heard tapping long after they have stopped";
  }
}

TEST_F(InputTest, UnbindingAKeyCancelsItsWaitingTaps) {
  Input::BindKey(Key('D'), {100, 50});
  for (auto type : {SDL_KEYDOWN, SDL_KEYUP, SDL_KEYDOWN, SDL_KEYUP})  // both taps fall into one slow frame
    SendKey(SDL_SCANCODE_D, SDLK_d, KMOD_NONE, type);
  World::Frame(0.1);
  EXPECT_EQ(Input::TouchCount(), 1);
  // The second tap is still waiting here. The next frame shows one cancelled touch, and after that
  // no touch may appear.
  Input::UnbindKey(Key('D'));
  World::Frame(0.1);
  ASSERT_EQ(Input::TouchCount(), 1);
  EXPECT_EQ(Input::GetTouch(0).phase, TouchPhase::Cancelled);
  for (int frame = 0; frame < 3; ++frame) {
    World::Frame(0.1);
    EXPECT_EQ(Input::TouchCount(), 0) << "it would press what is shown there next";
  }
}

TEST_F(InputTest, TypedTextAndTapsKeepTheirOrderInSlowFrames) {
  auto type = [](const char* text) { Input::Post({.kind = InputEvent::Kind::Text, .text = text}); };
  auto tap = [](float x) {
    Input::PostTouch(0, TouchPhase::Began, {x, 0});
    Input::PostTouch(0, TouchPhase::Ended, {x, 0});
  };
  tap(1), type("a"), type("b"), tap(2), type("c"), tap(3);  // all taps and texts fall into one slow frame
  std::string seen;
  for (int frame = 0; frame < 8; ++frame) {
    Time::Turn(0.6);
    World::Frame(0.6);
    for (auto& touch : Input::Touches())
      if (touch.phase == TouchPhase::Began) seen += std::to_string(static_cast<int>(touch.position.x));
    for (auto& event : Input::Events()) seen += event.text;
    seen += ' ';
  }
  // A space ends each of the eight frames. Texts in a row share a frame, as `ab` does, but a text
  // waits for the tap before it and a tap for the text before it. The last three frames are empty.
  EXPECT_EQ(seen, "1 ab 2 c 3    ");

  Keyboard::SetTextInput(true);
  tap(1), tap(2), Input::PostKey(Key::Backspace), tap(3);
  seen.clear();
  for (int frame = 0; frame < 8; ++frame) {
    Time::Turn(0.6);
    World::Frame(0.6);
    for (auto& touch : Input::Touches())
      if (touch.phase == TouchPhase::Began) seen += std::to_string(static_cast<int>(touch.position.x));
    // Touches are read before the key, so `<` would stand behind a tap of the same frame.
    if (Input::KeyDown(Key::Backspace)) seen += '<';
  }
  Keyboard::SetTextInput(false);
  EXPECT_EQ(seen, "12<3");
}

TEST_F(InputTest, KeysGoByPositionAndShortcutsByLetter) {
  constexpr SDL_Keycode kRussianA = 0x444, kRussianV = 0x43C, kFrenchQ = SDLK_q, kFrenchM = SDLK_m;
  for (auto [place, letter, key] : {std::tuple(SDL_SCANCODE_A, kRussianA, 'A'),
                                    {SDL_SCANCODE_A, kFrenchQ, 'A'},
                                    {SDL_SCANCODE_1, SDLK_AMPERSAND, '1'},
                                    {SDL_SCANCODE_SPACE, SDLK_SPACE, ' '}}) {
    // No release is sent between the rows. The A key comes twice with `repeat` at 0, so the second
    // event counts as a new press.
    SendKey(place, letter);
    World::Frame(0.1);
    EXPECT_TRUE(Input::KeyDown(Key(key))) << key;
  }
  SendKey(SDL_SCANCODE_SEMICOLON, kFrenchM);
  World::Frame(0.1);
  EXPECT_FALSE(Input::KeyDown(Key('M'))) << "the falling notes' fingers rest elsewhere";

  SDL_SetClipboardText("привет");
  // Control and V paste by either sign: the V place with a Russian letter, or the letter v on
  // another place, as on a Dvorak keyboard.
  for (auto [place, letter] : {std::pair(SDL_SCANCODE_V, kRussianV), {SDL_SCANCODE_PERIOD, SDLK_v}}) {
    SendKey(place, letter, KMOD_LCTRL);
    Write("м");  // non-Latin keyboards also send a shortcut's text
    World::Frame(0.1);
    // The paste is the single event, so the text that came with the shortcut has been dropped.
    ASSERT_EQ(Input::Events().size(), 1);
    EXPECT_EQ(Input::Events()[0].text, "привет");
  }
  SendKey(SDL_SCANCODE_V, kRussianV, KMOD_NONE, SDL_KEYUP);
  Write("м");  // typed by an input method, which hides the key
  World::Frame(0.1);
  EXPECT_EQ(Input::Events().back().text, "м");
}

TEST_F(InputTest, InputMethodsAreActiveOnlyInAFocusedField) {
  EXPECT_FALSE(SDL_IsTextInputActive()) << "its menu would cover the score, and the letters would not dance";
  auto* field = (new Node("Field"))->Add<InputField>();
  field->SetFocus(true);
  EXPECT_TRUE(SDL_IsTextInputActive());
  field->SetFocus(false);
  EXPECT_FALSE(SDL_IsTextInputActive());
  World::Clear();
}

TEST_F(InputTest, LeavingAFieldKeepsAllTypedText) {
  InputField* fields[2];
  for (auto& field : fields) field = (new Node("Field"))->Add<InputField>();
  fields[0]->SetValue("김민~");
  fields[0]->SetFocus(true);
  SendKey(SDL_SCANCODE_BACKSPACE, SDLK_BACKSPACE);
  // The click takes the focus away, but the Backspace before it must still reach the field. It
  // does so in the first frame, and the focus is gone after the second.
  SendMouseButton(SDL_MOUSEBUTTONDOWN, SDL_BUTTON_LEFT, 10, 20);  // all events fall into one slow frame
  World::Frame(0.1);
  EXPECT_EQ(fields[0]->Value(), "김민");
  World::Frame(0.1);
  EXPECT_FALSE(fields[0]->HasFocus());

  fields[0]->SetFocus(true);
  PushEvent(SDL_TEXTEDITING,
            [](SDL_Event& event) { SDL_strlcpy(event.edit.text, "지", sizeof event.edit.text); });
  World::Frame(0.1);
  fields[0]->OnPress(true);
  EXPECT_EQ(fields[0]->Value(), "김민지");
  fields[0]->SetFocus(false);
  World::Frame(0.1);
  // The press has already added the syllable to the first field, so the input method's late copy
  // must reach neither field. The same text sent once more is new typing and goes to the second.
  fields[1]->SetFocus(true);
  Write("지");  // the input method commits this text late
  World::Frame(0.1);
  EXPECT_EQ(fields[0]->Value(), "김민지");
  EXPECT_EQ(fields[1]->Value(), "");
  Write("지");
  World::Frame(0.1);
  EXPECT_EQ(fields[1]->Value(), "지");

  fields[1]->AddChange([&] { fields[1]->SetFocus(false); });  // gives up the focus at the first change
  PushEvent(SDL_TEXTEDITING,
            [](SDL_Event& event) { SDL_strlcpy(event.edit.text, "민", sizeof event.edit.text); });
  World::Frame(0.1);
  // Taking over the composed syllable changes the value, which runs the handler and so calls
  // SetFocus(false) again inside this call. The syllable must still be added just once.
  fields[1]->SetFocus(false);
  EXPECT_EQ(fields[1]->Value(), "지민");
  World::Clear();
}

TEST_F(InputTest, EventsOfAStalledFrameAreDatedToItsBeginning) {
  const double begin = Time::Real();
  SDL_Delay(400);
  SendMouseButton(SDL_MOUSEBUTTONDOWN, SDL_BUTTON_LEFT, 10, 20);
  World::Frame(0);
  // The press was sent at least 0.4 seconds after `begin`, so a time this early cannot be the time
  // of sending.
  EXPECT_LT(Input::GetTouch(0).time, begin + 0.15);
}

TEST_F(InputTest, EventsOfASlowFrameAreDatedToItsMiddle) {
  SDL_Delay(100);
  SendMouseButton(SDL_MOUSEBUTTONDOWN, SDL_BUTTON_LEFT, 10, 20);
  // Press and motion come in one frame, but the motion is shown in the next. It keeps a date from
  // the frame in which it came.
  PushEvent(SDL_MOUSEMOTION, [](SDL_Event& event) { event.motion.state = SDL_BUTTON_LMASK; });
  const double end = Time::Real();
  World::Frame(0);
  EXPECT_LT(Input::GetTouch(0).time, end - 0.04);
  World::Frame(0);
  EXPECT_EQ(Input::GetTouch(0).phase, TouchPhase::Moved);
  EXPECT_LT(Input::GetTouch(0).time, end - 0.04);
}
