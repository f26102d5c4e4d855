/*
 * Checks which object hears a press, click or drag, when a tap must be ignored, and how anchored
 * widgets are placed and drawn. Most tests put overlapping widgets under the fixture's camera,
 * record what their listeners hear in a string or counter, and compare that with the expected
 * record. Simple cases use the fixture's touch helpers, which run a frame per event. Those about
 * timing post events with their own time stamps and turn the clock themselves, so that the result
 * can be compared across frame rates.
 */
#include "engine/widgets/list_rows.hpp"
#include "engine/widgets/recent_changes.hpp"
#include "tests/engine/widgets/interface_fixture.hpp"

using Interface = InterfaceTest;

TEST_F(Interface, TapsReachOnlyTheFrontmostObject) {
  std::vector<std::string> taps;
  auto listen = [&](Widget* widget) {
    Listener::Get(widget->node)->onClick.Set([&](Node* node) { taps.push_back(node->name); });
    return widget;
  };
  auto* back = listen(AddWidget<Widget>(camera, "back", {0, 0}, 400, 400, true));
  auto* front = listen(AddWidget<Widget>(camera, "front", {50, 0}, 100, 100, true));
  Frame();
  // The front widget spans x from 0 to 100 and the back one from -200 to 200. The first tap lies
  // on both, the second on the back one, the third on neither and so adds no name.
  Tap({60, 10});
  Tap({-100, 0});
  Tap({300, 0});
  EXPECT_EQ(taps, (std::vector<std::string>{"front", "back"}));

  back->SetDepth(1);
  Tap({60, 10});
  EXPECT_EQ(taps.back(), "back") << "depth goes before the order of the tree";

  auto* popup = new Node("popup", camera);
  popup->Add<Panel>()->SetDepth(10);
  listen(AddWidget<Widget>(popup, "board", {0, 0}, 100, 100, true));
  Frame();
  // This point lies on all three: the board reaches 50 from the centre, and its panel's depth of
  // 10 outweighs the back widget's own depth of 1.
  Tap({40, 10});
  EXPECT_EQ(taps.back(), "board") << "and the panel's goes before both";
  popup->SetActive(false);

  // A collider without a widget covers the widgets below it; a disabled collider takes no touch.
  auto* cover = new Node("cover", camera);
  cover->Add<BoxCollider>()->size = {400, 400, 1};
  Listener::Get(cover)->onClick.Set([&](Node* node) { taps.push_back(node->name); });
  Tap({60, 10});
  EXPECT_EQ(taps.back(), "cover");
  cover->Get<BoxCollider>()->SetEnabled(false);
  // The back widget still has the greater depth, so its box must be off too before the front one
  // can be reached.
  back->Box()->SetEnabled(false);
  Tap({60, 10});
  EXPECT_EQ(taps.back(), "front");
  EXPECT_EQ(InterfaceCamera::TopMost(ToPixels({60, 10})).get(), front->node);
}

TEST_F(Interface, ATouchBoxKeepsItsMarginWhenItsWidgetIsResized) {
  auto* switches = AddWidget<Widget>(camera, "switch", {0, 0}, 40, 40);
  switches->node->SetActive(false);
  // The box reaches 10 units beyond the widget at the sides and 8 above and below. It gets this
  // size while the node is inactive.
  switches->node->Add<BoxCollider>()->size = {60, 56, 1};
  switches->node->SetActive(true);
  auto hears = [&](const Widget* widget, Vector2 place) {
    return InterfaceCamera::TopMost(ToPixels(place)).get() == widget->node;
  };
  Frame();
  EXPECT_TRUE(hears(switches, {28, 26}));
  EXPECT_FALSE(hears(switches, {32, 0}));
  // Half the width is now 70, and with the margin of 10 the box ends at 80: 78 is inside and 82
  // outside. The height has not changed, so 26 is still within 28.
  switches->SetSize(140, 40);
  EXPECT_TRUE(hears(switches, {78, 26})) << "it stretches along";
  EXPECT_FALSE(hears(switches, {82, 0}));
  const auto* copy = switches->node->Copy(camera)->Get<Widget>().get();
  // The same margin must have been copied: 226 is 26 above the copy's new centre.
  copy->node->SetLocalPosition({0, 200, 0});
  EXPECT_TRUE(hears(copy, {78, 226}));
}

TEST_F(Interface, ARightClickWithinOneFramePressesAndReleases) {
  std::vector<bool> presses;
  auto* plate = AddWidget<Widget>(camera, "plate", {0, 0}, 100, 60, true);
  Listener::Get(plate->node)->onPress.Add([&](Node*, bool down) { presses.push_back(down); });
  WaitForTouches();
  // Both events wait for the same frame, which must report them as two calls in this order rather
  // than see a button that is up before and after.
  for (bool down : {true, false})
    Input::Post({.kind = InputEvent::Kind::Mouse, .code = 1, .down = down, .position = ToPixels({10, 5})});
  Frame();
  EXPECT_EQ(presses, (std::vector<bool>{true, false}));
}

TEST_F(Interface, ADragIsNotAClickAndReleasesThePressedObject) {
  auto* button = AddWidget<Sprite>(camera, "button", {0, 0}, 100, 60, true)->node->Add<Button>();
  auto* other = AddWidget<Widget>(camera, "other", {200, 0}, 100, 60, true);
  int clicks = 0;
  std::vector<bool> presses;
  button->onClick.Add([&] {
    ++clicks;
    EXPECT_EQ(Button::Current(), button);
    // If this call were let through, it would run this handler again and the count after one tap
    // would exceed 1.
    InterfaceCamera::Click(button->node);  // no click runs while another click is being handled
  });
  Listener::Get(button->node)->onPress.Add([&](Node*, bool down) { presses.push_back(down); });
  // The drag below ends over this widget, but the touch belongs to the object it began on, so this
  // one must hear neither a press nor a release.
  Listener::Get(other->node)->onPress.Add([&](Node*, bool) { ADD_FAILURE(); });
  Frame();
  Tap({10, 5});
  EXPECT_EQ(clicks, 1);
  Touch(TouchPhase::Began, {0, 0});
  Touch(TouchPhase::Moved, {100, 0});
  Touch(TouchPhase::Ended, {200, 0});
  EXPECT_EQ(clicks, 1);
  // The first pair comes from the tap, the second from the drag: a drag loses the click but still
  // ends the press.
  EXPECT_EQ(presses, (std::vector<bool>{true, false, true, false}));
  EXPECT_EQ(Button::Current(), nullptr);

  // SetIsEnabled and SetEnabled are separate switches, and either one keeps the button's own
  // onClick silent. The first is turned back on so that the second is tested alone.
  button->SetIsEnabled(false);
  Tap({10, 5});
  EXPECT_EQ(clicks, 1);
  button->SetIsEnabled(true);
  button->SetEnabled(false);
  int heard = 0;
  Listener::Get(button->node)->onClick.Add([&](Node*) { ++heard; });
  Tap({10, 5});
  EXPECT_EQ(clicks, 1);
  EXPECT_EQ(heard, 1) << "the listener hears a click that a switched-off button ignores";
}

TEST_F(Interface, AnObjectThatOpensUnderAFingerCancelsItsClick) {
  int clicks = 0;
  auto* button = AddWidget<Widget>(camera, "button", {0, 0}, 100, 60, true);
  Listener::Get(button->node)->onClick.Add([&](Node*) { ++clicks; });
  auto* box = new Node("box", root);
  box->Add<Panel>()->SetDepth(10);
  // The mask fills the screen, and its panel's depth puts it above the button whenever the box is
  // active.
  AddWidget<Widget>(box, "mask", {0, 0}, 960, 640, true);
  for (const bool opens : {false, true}) {
    box->SetActive(false);
    WaitForTouches();
    Touch(TouchPhase::Began, {10, 5});
    box->SetActive(opens);
    Frame();
    Touch(TouchPhase::Ended, {10, 5});
    // The count is 1 after both rounds: the first round clicks, and in the second the mask opens
    // between press and release, so nothing is added.
    EXPECT_EQ(clicks, 1);
  }
  box->SetActive(false);
  WaitForTouches();
  Touch(TouchPhase::Began, {10, 5});
  // The button now spans x from 150 to 250, away from the finger at 10. The click still counts,
  // because nothing new has come between them.
  button->node->SetLocalPosition({200, 0, 0});  // the button still moves, as in an opening window
  Touch(TouchPhase::Ended, {10, 5});
  EXPECT_EQ(clicks, 2);
}

TEST_F(Interface, ARowIgnoresATapIfItsTextChangedSinceThePress) {
  auto* row = AddRectangle(camera, "row", {0, 0}, 300, 60, true)->node;
  auto* name = AddWidget<Label>(row, "name", {0, 0}, 200, 30);
  int taps = 0;
  Listener::Get(row)->onClick.Add([&](Node*) { ++taps; });
  // A changed word or name means the row may stand for something else, so the tap is dropped.
  // Digits inside a name count as such a change, while a running clock, a counter such as x3 or a
  // step from 1,200 to 1,201 does not. A jump from 1,200 to 2,100 does.
  const struct {
    const char *before, *after;
    float scale;  // the row's scale at the tap's end; lists hide spare rows with 0
    int taps;
  } cases[] = {
      {"Mia", "Mia", 1, 1},
      {"Mia", "Ben", 1, 0},
      {"Mia", "Mia", 0, 0},
      {"Guest12", "Guest13", 1, 0},
      {"3 left, 00:12", "2 left, 00:09", 1, 1},
      {"x3", "x2", 1, 1},
      {"1,200", "1,201", 1, 1},
      {"1,200", "2,100", 1, 0},
      {"Free", "5", 1, 0},
  };
  for (auto& each : cases) {
    taps = 0;
    // An earlier case may have left the row at scale 0, where it could not be pressed.
    row->SetLocalScale(Vector3(1));
    name->SetText(each.before);
    WaitForTouches();
    Touch(TouchPhase::Began, {0, 0});
    // The text is changed inside the call to Refill, between press and release, as when a list
    // reuses a row under the finger.
    ListRows::Refill(row, [&] { name->SetText(each.after); });
    row->SetLocalScale(Vector3(each.scale));
    Touch(TouchPhase::Ended, {0, 0});
    EXPECT_EQ(taps, each.taps) << each.before << " became " << each.after;
  }
}

TEST_F(Interface, OnlyAChangedPriceBesideAButtonCancelsATap) {
  // The rule is static and outlives this test, so the previous one is kept and put back at the
  // end. Here a label is a price if its node is named so.
  const auto before =
      std::exchange(RecentChanges::isPrice, [](auto& label) { return label.node->name == "price"; });
  auto* button = AddWidget<Widget>(camera, "button", {0, 0}, 100, 60, true)->node;
  int taps = 0;
  Listener::Get(button)->onClick.Add([&](Node*) { ++taps; });
  const struct {
    const char *name, *before, *after;
    int taps;
  } cases[] = {{"score", "0", "950", 1}, {"price", "5", "6", 0}, {"price", "5 for 01:12", "5 for 01:09", 1}};
  for (auto& each : cases) {
    // The label stands 100 units above the button's centre, clear of its box, so the finger never
    // touches the text that changes. Labels of earlier cases remain but no longer change.
    auto* number = AddWidget<Label>(camera, each.name, {0, 100}, 100, 30);
    number->SetText(each.before);
    taps = 0;
    WaitForTouches();
    Touch(TouchPhase::Began, {0, 0});
    number->SetText(each.after);
    Frame(2);
    Touch(TouchPhase::Ended, {0, 0});
    EXPECT_EQ(taps, each.taps) << each.name << " " << each.after;
  }
  RecentChanges::isPrice = before;
}

TEST_F(Interface, ObjectsThatJustAppearedIgnoreTouches) {
  // The boxes share a centre and reach 250, 50 and 200 units to the sides, the later ones lying on
  // top. With the last one inactive, a tap at 10 meets the first, and one at 55 the one below.
  auto* below = AddWidget<Widget>(camera, "below", {0, 0}, 500, 60, true)->node;
  auto* first = AddWidget<Widget>(camera, "first", {0, 0}, 100, 60, true)->node;
  auto* next = AddWidget<Widget>(camera, "next", {0, 0}, 400, 60, true)->node;
  auto* word = AddWidget<Label>(first, "word", {0, 0}, 100, 30);
  std::string taps, presses;
  std::function<void()> outcome;
  for (auto* node : {below, first, next}) {
    Listener::Get(node)->onPress.Set([&](Node* node, bool down) {
      if (down) presses += node->name[0];
    });
    Listener::Get(node)->onClick.Set([&](Node* node) {
      taps += node->name[0];
      // The outcome runs inside the first click alone, so the second tap meets a screen that has
      // just changed.
      if (taps.size() == 1) outcome();
    });
  }
  auto open = [&] { next->SetActive(true); };
  auto close = [&] { first->SetActive(false); };
  auto refill = [&] { ListRows::Refill(first, [&] { word->SetText("Ben"); }); };
  // The second tap is heard if its target was already there to be seen when it began. After 0.1
  // seconds a new, uncovered or refilled object is too fresh; after 0.65 it is not. What was in
  // plain sight all along, such as the lowest widget at 150, answers at once, and so does a button
  // that merely counts or has moved.
  const struct {
    const char* name;
    std::function<void()> outcome;
    float x;       // x of the second tap
    double pause;  // seconds between taps
    const char* heard;
  } cases[] = {
      {"the same button", [] {}, 10, 0.1, "ff"},
      {"its neighbour, at the edge", [] {}, 55, 0.1, "fb"},
      {"what has opened over it", open, 10, 0.1, "f"},
      {"what has opened, elsewhere", open, 150, 0.1, "f"},
      {"what has opened, once it is seen", open, 10, 0.65, "fn"},
      {"what lay below it", close, 10, 0.1, "f"},
      {"what lay below it, once it is seen", close, 10, 0.65, "fb"},
      {"what lay beside it all the time", close, 150, 0.1, "fb"},
      {"a row that shows somebody else", refill, 10, 0.1, "f"},
      {"a button that says something else", [&] { word->SetText("Take off"); }, 10, 0.1, "f"},
      {"one that counts", [&] { word->SetText("Mia x2"); }, 10, 0.1, "ff"},
      {"a box that asks something else", [&] { RecentChanges::MarkNew(first); }, 10, 0.1, "f"},
      {"a button that has moved", [&] { first->SetLocalPosition({85, 0, 0}); }, 40, 0.1, "ff"},
      {"what opened in a long frame",
       [&] {
         open();
         // The clock jumps a second before the opened object has been through a frame. A tap 0.9
         // seconds after the first thus began before anyone could see it, however old the object
         // seems by the clock.
         Time::Turn(1);
       },
       10, 0.9, "f"},
  };
  // Events carry their own times, so neither slow frames nor a stall of up to 5 seconds may change
  // the result. All 14 cases run with all 5 of these.
  const struct {
    double seconds;
    double ofSecondTap;  // seconds that the second tap's frame stalls, or 0
  } frames[] = {{1 / 60.0, 0}, {0.1, 0}, {1 / 60.0, 0.7}, {1 / 60.0, 2}, {0.1, 5}};
  for (auto& each : cases)
    for (const auto& [frame, stall] : frames) {
      SCOPED_TRACE(Format("{0}, {1} a frame, {2} that of the second tap", each.name, frame, stall));
      // The outcomes hide, move, open or rewrite these objects, so each run first puts them back.
      first->SetActive(true);
      first->SetLocalPosition({0, 0, 0});
      next->SetActive(false);
      word->SetText("Mia x1");
      outcome = each.outcome;
      taps = presses = "";
      WaitForTouches();
      World::Frame(frame);
      const double begin = Time::Real();
      auto post = [&](TouchPhase phase, double after, float x) {
        Input::Post({.phase = phase, .position = ToPixels({x, 0}), .time = begin + after});
      };
      post(TouchPhase::Began, 0.01, 30);
      post(TouchPhase::Ended, 0.05, 30);
      // Posted events arrive in the next frame.
      bool isPosted = false;
      while (Time::Real() < begin + each.pause + 0.5 + stall) {
        // This picks the step that would pass the start of the second tap, and lets the clock jump
        // by the whole stall there. With a pause of 0.1 and a stall of 0.7, the jump comes just
        // before 0.15 seconds, and the tap stamped 0.15 to 0.2 is handled only after it.
        const bool stalls = !isPosted && Time::Real() + frame > begin + each.pause + 0.05;
        Time::Turn(stalls ? std::max(frame, stall) : frame);
        if (!isPosted && Time::Real() >= begin + each.pause + 0.1) {
          // The stamps lie in the past by now, as they do for real touches made while a frame was
          // stuck.
          post(TouchPhase::Began, 0.05 + each.pause, each.x);
          post(TouchPhase::Ended, 0.1 + each.pause, each.x);
          isPosted = true;
        }
        World::Frame(frame);
      }
      EXPECT_EQ(taps, each.heard);
      // A tap that is ignored must not show a press either, or the object would seem to react.
      EXPECT_EQ(presses, each.heard);
    }
}

TEST_F(Interface, AnObjectAppearingUnderAFingerReactsOnlyToHoldsAndDrags) {
  std::string heard;
  auto* next = AddWidget<Widget>(camera, "next", {0, 0}, 400, 60, true)->node;
  auto* first = AddWidget<Widget>(camera, "first", {0, 0}, 100, 60, true)->node;
  // A click hides the upper widget and so uncovers the other one right under the finger, where the
  // next touch begins.
  Listener::Get(first)->onClick.Add([&](Node*) { first->SetActive(false); });
  Listener::Get(next)->onPress.Add([&](Node*, bool down) { heard += down ? "down " : "up "; });
  Listener::Get(next)->onDrag.Add([&](Node*, Vector2) { heard += "drag "; });
  Listener::Get(next)->onClick.Add([&](Node*) { heard += "click "; });
  const struct {
    int frames;
    float to;
    // At 30 frames a second, 3 frames are 0.1 seconds and 15 are half a second. A short touch is
    // not heard at all, a long one presses without clicking, and one that moves 70 units drags
    // even though it is short.
    const char* heard;
  } cases[] = {{3, 10, ""}, {15, 10, "down up "}, {3, 80, "down drag up "}};
  for (auto& each : cases) {
    heard.clear();
    first->SetActive(true);
    Tap({10, 0});
    Touch(TouchPhase::Began, {10, 0});
    Frame(each.frames);
    // A finger that stays at 10 posts no movement, so that case is a pure hold.
    if (each.to != 10) Touch(TouchPhase::Moved, {each.to, 0});
    Touch(TouchPhase::Ended, {each.to, 0});
    EXPECT_EQ(heard, each.heard);
  }
}

TEST_F(Interface, TapsBegunBeforeAPanelTakesTapsAreIgnored) {
  int clicks = 0;
  Listener::Get(AddWidget<Widget>(camera, "yes", {0, 0}, 100, 60, true)->node)->onClick.Add([&](Node*) {
    ++clicks;
  });
  camera->Need<Panel>()->takesTaps = false;
  Touch(TouchPhase::Began, {10, 0});
  camera->Need<Panel>()->takesTaps = true;
  Touch(TouchPhase::Ended, {10, 0});
  // This tap begins while the panel does take taps, but directly after the ignored one, so it is
  // ignored as well. The Tap further down waits first and counts.
  Touch(TouchPhase::Began, {10, 0});  // the second tap of a double tap
  Touch(TouchPhase::Ended, {10, 0});
  EXPECT_EQ(clicks, 0);
  Tap({10, 0});
  EXPECT_EQ(clicks, 1);
}

TEST_F(Interface, TapsHaveTheSameEffectAtAnyFrameRate) {
  std::string taps;
  std::vector<Node*> buttons;
  for (const char* name : {"c", "b", "a"}) {  // "a", the last button, lies above the others
    buttons.push_back(AddWidget<Widget>(camera, name, {0, 0}, 100, 60, true)->node);
    Listener::Get(buttons.back())->onClick.Add([&](Node* node) {
      taps += node->name;
      // Each click on the upper two uncovers the next button, so a series of taps works its way
      // down to the last one, which stays.
      if (node->name != "c") node->SetActive(false);
    });
  }
  const struct {
    int buttons;
    double between;  // seconds between tap starts
    // At 0.1 seconds apart the ten taps are one hurried series: the top button hears the first,
    // and the one uncovered stays silent to the end, although 0.9 seconds pass between the first
    // and last tap. At 0.35 seconds apart each newly uncovered button hears the next tap.
    const char* heard;
  } cases[] = {{1, 0.1, "cccccccccc"}, {3, 0.1, "a"}, {3, 0.35, "abcc"}};
  for (auto& each : cases)
    for (const int frames : {60, 30, 12, 6}) {
      SCOPED_TRACE(Format("every {0} s, at {1} frames", each.between, frames));
      for (int i = 0; i < std::ssize(buttons); ++i) buttons[i]->SetActive(i < each.buttons);
      taps.clear();
      WaitForTouches();
      const double begin = Time::Real(), frame = 1.0 / frames;
      auto run = [&](double until) {
        // Stops up to one frame short of the given time. At 6 frames a second a step is about 0.17
        // seconds, so more than one tap may wait for the same frame, and only the time stamps tell
        // them apart.
        for (; Time::Real() + frame < until; World::Frame(frame)) Time::Turn(frame);
      };
      for (int tap = 0; tap < 10; ++tap)
        for (auto [phase, after] : {std::pair(TouchPhase::Began, 0.0), {TouchPhase::Ended, 0.05}}) {
          const double time = begin + tap * each.between + after;
          run(time);
          Input::Post({.phase = phase, .position = ToPixels({10, 0}), .time = time});
        }
      run(Time::Real() + 1);
      EXPECT_TRUE(taps.starts_with(each.heard)) << taps;
      // The slower series goes on clicking the last button, so only its beginning is compared. The
      // hurried one must match to the end.
      if (each.between < 0.3) EXPECT_EQ(taps, each.heard);
    }
}

TEST_F(Interface, SeveralFingersHoldSeveralObjects) {
  std::map<std::string, int> down;
  for (int i = 0; i < 3; ++i) {
    auto* key = AddWidget<Widget>(camera, std::to_string(i), {i * 100 - 100, 0}, 80, 80, true);
    // The count goes up on a press and down on a release, so a doubled or lost event shows as a
    // number other than 0 or 1.
    Listener::Get(key->node)->onPress.Add([&](Node* node, bool on) { down[node->name] += on ? 1 : -1; });
  }
  WaitForTouches();
  for (int i = 0; i < 3; ++i) Input::PostTouch(i, TouchPhase::Began, ToPixels({i * 100 - 100, 0}));
  Frame();
  EXPECT_EQ(down, (std::map<std::string, int>{{"0", 1}, {"1", 1}, {"2", 1}}));
  Input::PostTouch(1, TouchPhase::Ended, ToPixels({0, 0}));
  Frame();
  EXPECT_EQ(down["1"], 0);
  EXPECT_EQ(down["0"] + down["2"], 2);
  // A tap that begins and ends between two frames still counts.
  Input::PostTouch(5, TouchPhase::Began, ToPixels({0, 0}));
  Input::PostTouch(5, TouchPhase::Ended, ToPixels({0, 0}));
  Frame();
  // The release is held back for a frame, so the key is down for one whole frame. A right click,
  // by contrast, presses and releases within one.
  EXPECT_EQ(down["1"], 1);
  Frame();
  EXPECT_EQ(down["1"], 0);
}

TEST_F(Interface, FingersThatOverlapWithinOneFrameAreBothDown) {
  std::string heard;
  for (int i = 0; i < 2; ++i) {
    auto* drum = AddWidget<Widget>(camera, std::to_string(i), {i * 100, 0}, 80, 80, true);
    Listener::Get(drum->node)->onPress.Add([&](Node* node, bool on) {
      heard += node->name + (on ? "+" : "-");
    });
  }
  WaitForTouches();
  Touch(TouchPhase::Began, {0, 0}, 1);
  // With equal stamps, the order of posting is all that tells which event came first.
  const double now = Time::Real();  // all events of a frame share one timestamp
  auto post = [&](TouchPhase phase, int finger, float x) {
    Input::Post({.phase = phase, .code = finger, .position = ToPixels({x, 0}), .time = now});
  };
  post(TouchPhase::Began, 2, 100);
  post(TouchPhase::Ended, 1, 0);
  // A movement to the same place must neither press again nor release the finger's object.
  post(TouchPhase::Moved, 2, 100);  // only the finger's pressure changes
  Frame();
  EXPECT_EQ(heard, "0+1+0-");
  post(TouchPhase::Cancelled, 2, 100);
  post(TouchPhase::Began, 1, 0);
  Frame();
  // A cancelled touch releases its object just as an ended one does, and the first finger can
  // press again in the same frame.
  EXPECT_EQ(heard, "0+1+0-1-0+");
}

TEST_F(Interface, WidgetsFollowTheirAnchorsOnEveryScreen) {
  auto* frame = AddWidget<Widget>(camera, "frame", {0, 0}, 100, 100);
  // The offsets leave 24 units free at the left and right and 16 at the bottom and top: 960 - 48
  // is 912, and 640 - 32 is 608.
  frame->SetAnchor(root, 24, 16, -24, -16);
  auto* corner = AddWidget<Widget>(frame->node, "corner", {0, 0}, 40, 40);
  corner->SetAnchorTargets(nullptr, nullptr, frame->node, frame->node);
  Frame();
  EXPECT_EQ(frame->Width(), 912);
  EXPECT_EQ(frame->Height(), 608);
  // The corner is tied to the frame at two sides and so keeps its size of 40. Its centre lies 20
  // inside the edges: 912 / 2 - 20 is 436, and 608 / 2 - 20 is 284.
  EXPECT_EQ(Vector2(corner->node->LocalPosition()), Vector2(436, 284));
  Screen::SetSize(1280, 640);
  Frame(2);
  EXPECT_EQ(frame->Width(), 1232);
  EXPECT_EQ(corner->node->LocalPosition().x, 596);
  Screen::SetSize(1024, 768);
  Frame(2);
  // The layout stays 960 wide on this squarer screen and grows to 720 in height, so the frame
  // becomes 912 by 688.
  EXPECT_EQ(frame->Width(), 912);
  EXPECT_EQ(frame->Height(), 688);
}

TEST_F(Interface, AnchoredWidgetsReturnWhenTheirRowIsShownAgain) {
  auto* row = AddWidget<Widget>(camera, "row", {0, 0}, 400, 40);
  auto* name = AddWidget<Widget>(row->node, "name", {-100, 0}, 80, 20);
  auto* date = AddRectangle(row->node, "date", {0, 0}, 60, 20);
  date->SetAnchorTargets(name->node, nullptr, nullptr, nullptr);
  Frame(2);
  // The date is the one widget here that has a picture, so the first vertex of the first batch is
  // a corner of it.
  const auto place = [] { return Batch::All().front()->vertices.at(0).position; };
  const Vector3 before = place();
  for (int size : {0, 1}) {
    row->node->SetLocalScale(Vector3(size));  // hides the row as lists hide spare ones, then shows it
    row->node->SetLocalPosition({0, size * 30, 0});
    Frame(2);
    // At scale 0 a world position can't be turned back into a local one without dividing by zero.
    // If the result were stored, the date would stay lost after the row is shown again.
    EXPECT_TRUE(std::isfinite(date->node->LocalPosition().x));
  }
  EXPECT_EQ(place(), before + Vector3(0, 30, 0));
}

TEST_F(Interface, APanelDrawsItsWidgetsInOneBatch) {
  const auto panel = camera->Get<Panel>();
  std::vector<Image*> plain;
  for (int i = 0; i < 50; ++i) {
    // Pictures and labels are made in turn, so drawing them strictly in order must not split them
    // into a batch per kind.
    plain.push_back(AddRectangle(camera, "plain", {i, 0}, 10, 10));
    auto* label = AddWidget<Label>(camera, "label", {i, 50}, 100, 20);
    label->SetText("Text");
  }
  Frame(2);
  std::size_t shown = 0;
  for (auto* batch : Batch::All()) shown += batch->shown && !batch->vertices.empty();
  EXPECT_EQ(shown, 1u);
  auto* batch = Batch::All().front();
  // A rectangle has 4 vertices, and the four letters of a label have 16: 50 times 20 makes 1000.
  EXPECT_EQ(batch->vertices.size(), 50u * (4 + 16));
  Vector3 before = batch->vertices[0].position;
  plain[0]->node->SetLocalPosition({-30, 0, 0});
  Frame();
  // The batch found earlier is read again, so a moved widget must be updated in it. The first
  // vertices belong to the picture made first.
  EXPECT_NEAR(batch->vertices[0].position.x, before.x - 30, 1e-3);
  plain[0]->SetAlpha(0);
  Frame();
  // A widget with alpha 0 gives up its 4 vertices but still belongs to the panel, which goes on
  // counting 100 widgets.
  EXPECT_EQ(batch->vertices.size(), 50u * (4 + 16) - 4);
  EXPECT_EQ(panel->Widgets().size(), 100u);
}
