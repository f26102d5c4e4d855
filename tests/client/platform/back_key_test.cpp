/*
 * Checks that Escape goes back one step at a time and asks to quit only when no step is left, or
 * at once on a phone. The first two tests press the key in a running game. The last inspects the
 * template of every configured window but one, and requires each dialog to offer a button that
 * Escape can use or to be a listed exception.
 */
#include "client/config/data_manager.hpp"
#include "client/ui/ui_manager.hpp"
#include "client/world/sound/sound_effect.hpp"
#include "engine/templates/template.hpp"
#include "engine/widgets/widgets.hpp"
#include "tests/client/playing.hpp"

TEST_F(Playing, EscapeLeadsBackOnADesktopAndAsksToQuitOnAPhone) {
  // Returns whether the question about quitting is open afterwards. False therefore means that the
  // key was spent on a step back, or on closing that very question.
  auto escape = [this] {
    Seconds(0.5);  // windows that have just opened ignore keys, like taps
    Input::PostKey(Key::Escape);
    Seconds(1);
    return Sees("QuitAppWindow");
  };
  for (auto* window : {"BagWindow", "Email", "ShopWindow"}) {
    Tap(std::string("CommunityWindow/BottomRight/") + window);
    WaitFor(window);
    EXPECT_FALSE(escape()) << window;
    EXPECT_TRUE(Sees("CommunityWindow")) << window;
  }
  const std::string page = "PersonalWindow/Mask/Page/Details/";
  Tap("CommunityWindow/TopLeft/Face");
  Tap(page + "Face/Change");
  WaitFor(page + "HeadMenu");  // the menu reaches far beyond the screen
  EXPECT_FALSE(escape());
  EXPECT_TRUE(Sees(page + "Face") && !Sees(page + "HeadMenu"));
  EXPECT_FALSE(escape());
  Tap("CommunityWindow/BottomRight/ShopWindow");
  Tap("ShopWindow/Right/Others");
  WaitFor("ShopWindow/Right/Doors");
  EXPECT_FALSE(escape());
  EXPECT_TRUE(Sees("ShopWindow/Right/Cart") && !Sees("ShopWindow/Right/Doors"));
  Tap("ShopWindow/Right/Cart");
  WaitFor("CartWindow");
  EXPECT_FALSE(escape());
  EXPECT_TRUE(Sees("ShopWindow") && !Sees("CartWindow")) << "one step at a time";
  EXPECT_FALSE(escape());
  for (std::string window : {"MountWindow", "HallMenuWindow"}) {
    Open(window);  // HallMenuWindow closes by a tap beside it
    Seconds(1);
    EXPECT_FALSE(escape()) << window;
    EXPECT_FALSE(Sees(window)) << window;
  }
  Open("GMWindow");
  Type("GMWindow/Board/Ask/InputInfo", "My feathers fell off");
  EXPECT_FALSE(escape());
  EXPECT_TRUE(Sees("GMWindow")) << "who stops writing loses nothing";
  EXPECT_FALSE(escape());
  EXPECT_FALSE(Sees("GMWindow"));
  EXPECT_TRUE(escape()) << "from the square there is no way back";
  EXPECT_FALSE(escape()) << "it is taken back";
  Qm::UIManager::OpenWindow("DanceGameInfoTip");  // the window hides itself, as there is no song
  EXPECT_TRUE(escape());

  Tap("QuitAppWindow/Mask/Background/Cancel");
  Tap("CommunityWindow/BottomRight/BagWindow");
  // On a phone the key asks to quit even with the bag open. The exchange keeps the real platform,
  // which is put back for later tests.
  const auto here = std::exchange(Device::platform, PlatformKind::Android);
  EXPECT_TRUE(escape());
  Device::platform = here;
}

TEST_F(Playing, EscapePressedTwiceInLongFramesLeadsOneStepBack) {
  Tap("CommunityWindow/BottomRight/ShopWindow");
  for (double frame : {0.7, 2.0}) {
    Tap("ShopWindow/Right/Cart");
    WaitFor("CartWindow");
    Seconds(1);
    Input::PostKey(Key::Escape);
    Until("the shop", [this] { return !Sees("CartWindow"); });
    Frames(1);
    // The second press carries a time 0.1 seconds ahead but is handled in a frame of 0.7 or 2
    // seconds. It must be judged by its own time, so soon after the cart closed, and not by the
    // frame's end; otherwise it would close the shop too.
    Input::Post(
        {.kind = InputEvent::Kind::Key, .code = static_cast<int>(Key::Escape), .time = Time::Real() + 0.1});
    Frames(1, frame);
    Seconds(1);
    // Stops at a failure because the next round starts from the open shop.
    ASSERT_TRUE(Sees("ShopWindow/Right/Cart")) << frame;
  }
}

// Escape closes each dialog, except those that would lose something or need an answer.
TEST_F(Playing, EveryDialogHasAWayBackForEscape) {
  constexpr std::uint32_t kLeaves = 2001;
  const std::set<std::string> losesSomething{"UpFileProgress", "ChatRecordWindow", "CreateRoleWindow"};
  const std::set<std::string> wantsAnAnswer{"GuideStartWindow", "Guide2Window", "LaunchWindow",
                                            "ReconnectServerWindow", "yybLoginWindow"};
  const std::set<std::string> closesByATapBeside{"GuildIconDetailWindow"};
  const std::set<std::string> words{"Cancel", "Back", "Close", "Not now"};
  const std::set<std::string> signs{"sign_back", "sign_close", "sign_door", "sign_left"};
  // Windows are built under an inactive node, so they are not shown while being inspected.
  Node* asleep = new Node("Asleep");
  asleep->SetActive(false);
  // Climbs until it meets an inactive node. If that is the common parent, nothing in the window
  // itself hides the button; if it comes earlier, the button is hidden.
  auto isHidden = [&](const Node* node) {
    while (node != asleep && node->Active()) node = node->Parent();
    return node != asleep;
  };
  for (auto [name, row] : DataManager::Instance()._windowConfigDatas->GetUnits()) {
    const std::string& window = row->winName;
    if (window == "WindowGallery") continue;  // a sample of all widgets, not a dialog
    Node* made = Assets::Load<Template>("UI/" + row->templateName + ".tmpl")->Instantiate(asleep);
    const auto buttons = made->AllInChildren<Button>();
    // Windows without buttons and the listed exceptions pass from the start. The others need a
    // visible button outside lists that has the leaving sound.
    bool hasWayBack = buttons.empty() || losesSomething.contains(window) || wantsAnAnswer.contains(window) ||
                      closesByATapBeside.contains(window);
    for (auto* button : buttons) {
      if (button->node->GetInParents<ScrollView>()) continue;  // the button belongs to a list row
      const auto sound = button->node->Get<SoundEffect>();
      const bool leaves = sound && sound->soundID == kLeaves;
      if (leaves && !isHidden(button->node)) hasWayBack = true;

      auto icon = button->node->Get<Sprite>();
      if (auto face = button->node->Find("Face/Icon")) icon = face->Get<Sprite>();
      const std::string sign = icon && icon->SpriteName().starts_with("sign_") ? icon->SpriteName() : "";
      if (leaves && !sign.empty()) EXPECT_TRUE(signs.contains(sign)) << button->node->Path() << " " << sign;
      const auto label = button->node->GetInChildren<Label>();
      // A button that reads or looks like a way back must have the leaving sound, except where
      // leaving loses something, and there it must not. "Cancel" in UpFileProgress, for example,
      // fails if it has that sound.
      if ((label && words.contains(label->Text())) || sign == "sign_back" || sign == "sign_close")
        EXPECT_NE(leaves, losesSomething.contains(window)) << button->node->Path();
    }
    const bool isDialog = std::ranges::any_of(made->AllInChildren<Widget>(), [](auto* widget) {
      return bool(widget->node->GetComponent("DialogShade"));
    });
    if (isDialog) EXPECT_TRUE(hasWayBack) << window;
    DestroyNow(made);
  }
}
