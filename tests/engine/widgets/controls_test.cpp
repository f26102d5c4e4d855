/*
 * Drives widgets as a user would, with touches, keys and text, and checks their values and
 * notifications. A widget's position is its centre, so one 200 wide at x = 0 spans -100 to 100,
 * and touch positions use the same units. Posted keys and text wait for the next Frame and are
 * handled in order, so several can be queued before one. The field tests run a frame and tap the
 * field before typing, because it needs the focus. A handler can learn who is notifying it from
 * the static Current of the widget's class.
 */
#include "engine/device/phone.hpp"
#include "engine/input/keyboard.hpp"
#include "tests/engine/widgets/interface_fixture.hpp"

using Controls = InterfaceTest;

TEST_F(Controls, QuickTapsOnSeveralSwitchesSwitchEachOnce) {
  // The switches are 40 high and centred at y = 0 and 50, so they cover -20 to 20 and 30 to 70.
  // Taps at 0 and 10 hit the first, those at 35 and 50 the second.
  constexpr float kRow = 50;
  std::vector<Toggle*> switches;
  for (int i : {0, 1})
    switches.push_back(
        AddWidget<Widget>(camera, std::to_string(i), {0, kRow * i}, 80, 40, true)->node->Add<Toggle>());
  Tap({0, 0});
  for (float y : {0.0f, 10.0f, kRow - 15, kRow})  // taps one switch twice, then the next one twice
    for (auto phase : {TouchPhase::Began, TouchPhase::Ended}) Touch(phase, {0, y});
  // If both quick taps had counted, the second switch would have gone on and off again.
  for (auto* each : switches) EXPECT_TRUE(each->Value()) << each->node->name;
}

TEST_F(Controls, GroupedTogglesChangeBeforeTheyNotify) {
  std::vector<std::string> reports;
  std::vector<Toggle*> toggles;
  for (int i = 0; i < 3; ++i) {
    auto* toggle =
        AddWidget<Widget>(camera, std::to_string(i), {i * 100, 0}, 80, 40, true)->node->Add<Toggle>();
    toggle->SetGroup(7);
    toggles.push_back(toggle);
    // Looks at the whole group while one member reports. A sum of 2 would mean that the new toggle
    // went on before the old one was off.
    toggle->onChange.Add([&] {
      int on = 0;
      for (auto* each : toggles) on += each->Value();
      EXPECT_LE(on, 1);
      reports.push_back(Toggle::Current()->node->name + (Toggle::Current()->Value() ? "+" : "-"));
    });
  }
  // A silent change reports nothing at once, but the first frame still announces every toggle's
  // starting state. The list is cleared after that, so it then holds later changes only.
  toggles[0]->SetSilently(true);
  EXPECT_TRUE(reports.empty());
  Frame();
  EXPECT_EQ(reports, (std::vector<std::string>{"0+", "1-", "2-"})) << "each tells its first state once";
  reports.clear();
  Tap({100, 0});
  EXPECT_EQ(reports, (std::vector<std::string>{"0-", "1+"}));
  // A tap on the toggle that is on cannot empty the group, whereas SetValue(false) from code can.
  Tap({100, 0});
  EXPECT_EQ(reports.size(), 2u) << "one of the group stays on";
  EXPECT_EQ(Toggle::ActiveOf(7), toggles[1]);
  toggles[1]->SetValue(false);
  EXPECT_EQ(Toggle::ActiveOf(7), nullptr);
  EXPECT_EQ(Toggle::Current(), nullptr);

  // Toggle 0 is on when the group is hidden, and it is also the first to return. The choice made
  // in between must still win over it.
  toggles[0]->SetValue(true);
  for (auto* toggle : toggles) toggle->onChange.Clear(), toggle->node->SetActive(false);
  toggles[2]->SetValue(true);
  for (auto* toggle : toggles) toggle->node->SetActive(true);
  EXPECT_EQ(Toggle::ActiveOf(7), toggles[2]) << "it was chosen while all were hidden";
  EXPECT_FALSE(toggles[0]->Value());
}

TEST_F(Controls, AHandlerMayChangeTheValueItIsNotifiedOf) {
  auto* bar = AddWidget<Widget>(camera, "bar", {0, 0}, 200, 20)->node->Add<ProgressBar>();
  int reports = 0;
  // Setting 0.8 calls this once, and its own SetValue(0.5) calls it a second time. The nested call
  // then sets 0.5 again, which is no change, so the recursion ends at two reports.
  bar->onChange.Add([&] {
    ++reports;
    bar->SetValue(0.5f);
  });
  bar->SetValue(0.8f);
  EXPECT_EQ(bar->Value(), 0.5f);
  EXPECT_EQ(reports, 2);
  bar->SetValue(0.5f);
  EXPECT_EQ(reports, 2);
  bar->SetValue(7);
  // NaN is unequal even to itself, so if the bar stored it, a check for a changed value would
  // succeed on every set.
  bar->SetValue(std::nanf(""));
  EXPECT_EQ(bar->Value(), 0.5f);
}

TEST_F(Controls, SpriteAnimationsPlayOnceOrLoop) {
  Frame();  // the first frame after a start counts as 0 seconds
  auto atlas = std::make_shared<Atlas>();
  // The names are out of order on purpose: sorted as plain text step_10 would come before step_2,
  // but the frames must run 1, 2, 10. The prefix step_ leaves out stop.
  for (const char* name : {"step_10", "step_1", "step_2", "stop"})
    atlas->Add({.name = name, .width = 8, .height = 8});
  auto* sprite = AddWidget<Sprite>(camera, "dancer", {0, 0}, 8, 8);
  sprite->SetAtlas(atlas);
  auto* frames = sprite->node->Add<SpriteAnimation>();
  frames->framesPerSecond = 10;
  frames->SetPrefix("step_");
  frames->PlayOnce();
  // Three frames at 10 per second last 0.3 seconds, so after 0.55 it has stopped and stays on the
  // last one.
  World::Frame(0.55);
  EXPECT_EQ(sprite->SpriteName(), "step_10");
  EXPECT_FALSE(frames->IsPlaying());
  frames->Play();
  EXPECT_EQ(sprite->SpriteName(), "step_1");
  // 0.45 seconds is frame 4 counted from 0, and 4 modulo 3 is 1, the second name.
  World::Frame(0.45);
  EXPECT_EQ(sprite->SpriteName(), "step_2") << "once round";
}

TEST_F(Controls, ASliderFollowsTheFinger) {
  auto* slider = AddWidget<Widget>(camera, "slider", {0, 0}, 200, 40, true)->node->Add<Slider>();
  WaitForTouches();
  // The slider spans -100 to 100, so x = -50 gives 50 / 200 = 0.25. Once touched it follows the
  // finger even far above its area, and past the end it stops at 1.
  Touch(TouchPhase::Began, {-50, 0});
  EXPECT_NEAR(slider->Value(), 0.25, 0.01);
  Touch(TouchPhase::Moved, {50, 300});
  EXPECT_NEAR(slider->Value(), 0.75, 0.01);
  Touch(TouchPhase::Moved, {500, 0});
  EXPECT_EQ(slider->Value(), 1);
}

TEST_F(Controls, TypedAccentsCombineWithThePreviousLetter) {
  auto* box = AddWidget<Widget>(camera, "field", {0, 0}, 200, 40, true);
  auto* field = box->node->Add<InputField>();
  field->label = AddWidget<Label>(box->node, "label", {0, 0}, 180, 20);
  // The finished name is exactly six UTF-16 units, with e and both accents merged into one. Left
  // separate, the accents would use up the room for the n; the exclamation mark is the one that
  // must not fit.
  field->SetCharacterLimit(6);
  Frame();
  Tap({0, 0});
  for (const char* text : {"Nguye", "\u0302", "\u0303", "n", "!"}) {  // accents sent as separate characters
    Input::Post({.kind = InputEvent::Kind::Text, .text = text});
    Frame();
  }
  EXPECT_EQ(field->Value(), "Nguyễn");
  // The caret goes to the start and has to stay there through SetValue, so what follows is typed
  // before the n. The last string is three Hangul letters that merge into one syllable.
  Input::PostKey(Key::Home);
  Frame();
  field->SetValue("n");
  for (const char* text : {"ê", "\u0323", "\u1112\u1161\u11ab"}) {
    Input::Post({.kind = InputEvent::Kind::Text, .text = text});
    Frame();
  }
  EXPECT_EQ(field->Value(), "ệ한n") << "at the caret";
}

TEST_F(Controls, TypedTextEndsAtTheLimit) {
  auto* box = AddWidget<Widget>(camera, "field", {0, 0}, 200, 40, true);
  auto* label = AddWidget<Label>(box->node, "label", {0, 0}, 180, 20);
  label->SetText("Your name");
  auto* field = box->node->Add<InputField>();
  field->SetCharacterLimit(5);
  int changes = 0, submits = 0;
  field->AddChange([&] { ++changes; });
  // Adds 1 only if Current is this field during the call, so the count checks the sender too.
  field->AddSubmit([&] { submits += InputField::Current() == field; });
  Frame();
  EXPECT_EQ(label->Text(), "Your name");
  Tap({0, 0});
  ASSERT_TRUE(field->HasFocus());
  auto type = [&](const char* text) {
    Input::Post({.kind = InputEvent::Kind::Text, .text = text});
    Frame();
  };
  auto press = [&](Key key) {
    Input::PostKey(key);
    Frame();
  };
  // Two units, then two for the note, make four of five. Of "cd" only the c still fits.
  type("ab");
  type("\U0001F3B5");
  type("cd");
  EXPECT_EQ(field->Value(),
            "ab\U0001F3B5"
            "c")
      << "the note counts as two";
  press(Key::Left);
  press(Key::Left);
  press(Key::Right);  // moves past both UTF-16 units of the note
  press(Key::Backspace);
  EXPECT_EQ(field->Value(), "abc");
  press(Key::Home);
  press(Key::Delete);
  // After Delete "bc" is left, so there is room for three of the eight characters.
  type("[ff0000]");
  EXPECT_EQ(field->Value(), "[ffbc") << "it goes to the caret, as much as there is room for";
  // Three typed texts, Backspace, Delete and the cut-off text make six. Moving the caret does not
  // count.
  EXPECT_EQ(changes, 6);
  press(Key::Return);
  EXPECT_EQ(submits, 1);
  EXPECT_FALSE(field->HasFocus());

  // A limit of 0 means no limit.
  field->SetCharacterLimit(0);
  field->kind = InputKind::Number;
  field->SetValue("12");
  Tap({0, 0});
  press(Key::Home);
  type("x");
  type("3");
  EXPECT_EQ(field->Value(), "312") << "what is not taken moves nothing";
  // Full-width digits are accepted in a number field and stored as ordinary ones.
  type("４０");
  EXPECT_EQ(field->Value(), "34012");
  press(Key::Return);
  // An emptied field shows the label's original text again, as it did before the first typing.
  field->SetValue("");
  EXPECT_EQ(label->Text(), "Your name");
}

TEST_F(Controls, CharactersOfSeveralCodesAreEditedAsOne) {
  auto* box = AddWidget<Widget>(camera, "field", {0, 0}, 200, 40, true);
  auto* label = AddWidget<Label>(box->node, "label", {0, 0}, 180, 20);
  label->SetAlignment(Alignment::Left);
  auto* field = box->node->Add<InputField>();
  Frame();
  Tap({0, 0});
  auto press = [&](std::initializer_list<Key> keys) {
    for (Key key : keys) Input::PostKey(key);
    Frame();
  };
  for (const std::string sign :
       {"\U0001F468\u200D\U0001F469\u200D\U0001F467\u200D\U0001F466",  // emoji of a family
        "\U0001F44D\U0001F3FD", "\u2764\uFE0F", "1\uFE0F\u20E3", "\U0001F1F5\U0001F1F1", "x\u0323\u0302",
        "\U0001F426\u200D\u2B1B",                                                     // emoji of a black bird
        "\U0001F3F4\U000E0067\U000E0062\U000E0065\U000E006E\U000E0067\U000E007F"}) {  // flag of England
    SCOPED_TRACE(sign);
    field->SetCharacterLimit(0);
    // From the end, Left passes the b and Backspace must remove the whole second sign, not just
    // its last code.
    field->SetValue(sign + sign + "b");
    press({Key::End, Key::Left, Key::Backspace});
    EXPECT_EQ(field->Value(), sign + "b");
    press({Key::Home, Key::Right});
    // Typed after the first sign, it makes sign, a, b. Delete from the start then has to take the
    // sign in one go.
    Input::Post({.kind = InputEvent::Kind::Text, .text = "a"});
    press({Key::Home, Key::Delete});
    EXPECT_EQ(field->Value(), "ab");

    // The limit is the length of the sign alone, so with the a before it the text is one unit too
    // long. Part of a sign must not be kept.
    field->SetCharacterLimit(static_cast<int>(Utf16Length(sign)));
    field->SetValue("a" + sign);
    EXPECT_EQ(field->Value(), "a") << "there is no room for all of it";

    field->SetCharacterLimit(0);
    field->SetValue(sign);
    // The left-aligned label begins at x = -90, so these taps fall on and around the sign.
    // Backspace then removes nothing or all of it, depending on the side, but a caret inside would
    // leave a fragment.
    for (float x = -90; x < -60; x += 2) {
      Tap({x, 0});
      press({Key::Backspace});
      EXPECT_TRUE(field->Value() == sign || field->Value().empty()) << "tapped at " << x;
      field->SetValue(sign);
    }
  }
  field->SetValue("o\u200D\U0001F680");
  press({Key::End, Key::Backspace});
  EXPECT_EQ(field->Value(), "o\u200D") << "a rocket without its woman belongs to no letter";
}

TEST_F(Controls, TheCaretStaysInPlaceWhenAHandlerChangesTheText) {
  auto* box = AddWidget<Widget>(camera, "field", {0, 0}, 200, 40, true);
  auto* field = box->node->Add<InputField>();
  std::function<std::string(std::string)> mended;
  // Changes the text from within its own notification. The functions used here leave a text they
  // have already mended as it is, so this settles after one correction.
  field->AddChange([&] { field->SetValue(mended(field->Value())); });
  Frame();
  Tap({0, 0});
  const struct {
    std::function<std::string(std::string)> mended;
    std::string typed, result;  // before the last two letters of "Rosie"; then "!"
  } cases[] = {{[](auto text) { return Replace(text, "😀", ""); }, "😀", "Ros!ie"},
               {[](auto text) { return Replace(text, "😀", ""); }, "n😀n", "Rosnn!ie"},
               {[](auto text) { return Cut(text, 0, 7); }, "ett", "Rosett!"},
               {[](auto text) { return Replace(text, "i", "II"); }, "t", "Rost!IIe"}};
  for (auto& [mend, typed, result] : cases) {
    // The neutral function comes first, because calling an empty std::function throws and "Rosie"
    // must be set unmended: the last rule would turn its i into II.
    mended = [](auto text) { return text; };
    field->SetValue("Rosie");
    mended = mend;
    for (Key key : {Key::End, Key::Left, Key::Left}) Input::PostKey(key);
    // Both texts wait for the same frame, so the handler has to mend the first before the
    // exclamation mark shows where the caret went. With "ett", Rosettie is cut to Rosetti, the
    // mark goes in after Rosett, and the next cut drops the i.
    for (auto& text : {typed, std::string("!")}) Input::Post({.kind = InputEvent::Kind::Text, .text = text});
    Frame();
    EXPECT_EQ(field->Value(), result);
  }
  mended = [](auto text) { return text; };
  Input::PostKey(Key::End);
  Frame();
  // The caret was at the end, so it must move along when code appends to the text.
  field->SetValue(field->Value() + "[:(1)]");
  Input::Post({.kind = InputEvent::Kind::Text, .text = "?"});
  Frame();
  EXPECT_EQ(field->Value(), "Rost!IIe[:(1)]?");
}

TEST_F(Controls, PastedTextLosesLineBreaksAndInvisibleCharacters) {
  auto* box = AddWidget<Widget>(camera, "field", {0, 0}, 200, 40, true);
  auto* field = box->node->Add<InputField>();
  field->kind = InputKind::Password;
  Frame();
  Tap({0, 0});
  // A break inside the text turns into a space, while one at the end of a piece vanishes, so no
  // space follows the t.
  for (const char* text : {"se\ncr", "et\r\n"}) {
    Input::Post({.kind = InputEvent::Kind::Text, .text = text});
    Frame();
  }
  EXPECT_EQ(field->Value(), "se cret");
  field->kind = InputKind::Standard;
  // SetValue filters as typing does: special spaces become plain ones, and direction marks and
  // zero-width characters go.
  field->SetValue("\u200E\u202AŁukasz\u00A0Nowak\u3000II\u202C\u200B\u2028");
  EXPECT_EQ(field->Value(), "Łukasz Nowak II");
}

TEST_F(Controls, SelectedTextCanBeCopiedCutAndOverwritten) {
  auto* box = AddWidget<Widget>(camera, "field", {0, 0}, 400, 120, true);
  auto* label = AddWidget<Label>(box->node, "label", {0, 0}, 400, 100);
  label->SetOverflow(Overflow::ClampContent);
  label->SetAlignment(Alignment::Left);
  auto* field = box->node->Add<InputField>();
  field->multiline = true;
  field->SetValue("one two\nthree four\nfive");
  Frame();
  Tap({0, 0});
  auto press = [&](std::initializer_list<Key> keys) {
    for (Key key : keys) Input::PostKey(key);
    Frame();
  };
  auto type = [&](const char* text) {
    Input::Post({.kind = InputEvent::Kind::Text, .text = text});
    Frame();
  };
  // Home goes to the start of the whole text, not of the row, so Down leads to the start of
  // "three".
  press({Key::Home, Key::Down});
  press({Key::Shift, Key::Right});
  Input::PostKey(Key::Right);
  // Shift counts as held until this event, so the selection grows over two frames, by one letter
  // in each.
  Input::Post({.kind = InputEvent::Kind::Key, .code = static_cast<int>(Key::Shift), .down = false});
  type(Keyboard::kCopy);
  EXPECT_EQ(Phone::Instance().TextFromClipboard(), "th");
  type("T");
  EXPECT_EQ(field->Value(), "one two\nTree four\nfive");
  // The caret stands after the T, so Up puts it after the o of the first row.
  press({Key::Up, Key::Backspace});
  EXPECT_EQ(field->Value(), "ne two\nTree four\nfive") << "a row higher";
  Touch(TouchPhase::Began, {-199, 0});  // drags from the middle line's start, as a mouse does
  Touch(TouchPhase::Moved, {199, 0});
  Touch(TouchPhase::Ended, {199, 0});
  type(Keyboard::kCut);
  EXPECT_EQ(field->Value(), "ne two\n\nfive");
  type(Keyboard::kSelectAll);
  press({Key::Delete});
  EXPECT_EQ(field->Value(), "");
}

TEST_F(Controls, ADropDownSelectsAnItemAndClosesOnATapOutside) {
  auto* menu = AddWidget<Sprite>(camera, "menu", {0, 100}, 200, 40, true)->node->Add<DropDown>();
  for (auto* item : {"one", "two", "three"}) menu->AddItem(item);
  std::string chosen;
  menu->AddChange([&] { chosen = DropDown::Current()->Value(); });
  Frame();
  Tap({0, 100});
  ASSERT_TRUE(menu->IsOpen());
  Frame();
  // The menu's lower edge is at 100 - 20 = 80 and the first row starts 12 below it, at 68. One and
  // a half rows of 44 further down is y = 2, the middle of the second row.
  Tap({0, 100 - 20 - 6 - 6 - 44 * 1.5f});
  EXPECT_EQ(chosen, "two");
  EXPECT_EQ(menu->Index(), 1);
  Frame();
  EXPECT_FALSE(menu->IsOpen());
  int sent = 0;
  AddWidget<Sprite>(camera, "send", {-300, -200}, 100, 40, true)->node->Add<Button>()->SetClick([&] {
    ++sent;
  });
  // The tap on the menu's own button must close the list without opening it again, and the one on
  // "send" must not reach that button.
  for (Vector2 beside :
       {Vector2(-300, 200), Vector2(0, 100), Vector2(-300, -200)}) {  // nothing, the menu's button, "send"
    Tap({0, 100});
    Frame();
    ASSERT_TRUE(menu->IsOpen());
    Tap(beside);
    Frame();
    EXPECT_FALSE(menu->IsOpen());
  }
  EXPECT_EQ(sent, 0) << "it was only to close the list";
  Tap({0, 100});
  Frame();
  // This is y = 24, exactly on the border between the first and second row, which selects nothing
  // and leaves the list open.
  Tap({0, 100 - 20 - 6 - 6 - 44});
  EXPECT_TRUE(menu->IsOpen()) << "between two rows";
}

TEST_F(Controls, GridsSkipHiddenChildrenAndSortByName) {
  auto* node = new Node("grid", camera);
  for (auto* name : {"c", "a", "b", "d"}) AddWidget<Widget>(node, name, {0, 0}, 50, 50);
  auto* grid = node->Add<Grid>();
  grid->cellWidth = grid->cellHeight = 60;
  grid->maxPerLine = 2;
  // Without a, the order of creation gives c, b, d. With two per line b takes the second cell and
  // d starts the next line.
  node->Find("a")->SetActive(false);
  grid->Reposition();
  EXPECT_EQ(Vector2(node->Find("b")->LocalPosition()), Vector2(60, 0));
  EXPECT_EQ(Vector2(node->Find("d")->LocalPosition()), Vector2(0, -60));
  node->Find("a")->SetActive(true);
  // Sorted by name with a back in place, c is third and moves to the start of the second line.
  grid->sorting = Sorting::ByName;
  grid->Reposition();
  EXPECT_EQ(Vector2(node->Find("c")->LocalPosition()), Vector2(0, -60));

  auto* table = node->Add<Table>();
  // Rows take the height of their content and children are centred in them: a, 100 high, sits at
  // -50, and b, 50 high, at -100 - 25 = -125.
  node->Find("a")->Get<Widget>()->SetHeight(100);
  table->sorting = Sorting::ByName;
  table->Reposition();
  EXPECT_EQ(node->Find("a")->LocalPosition().y, -50);
  EXPECT_EQ(node->Find("b")->LocalPosition().y, -125);
}
