#include "client/config/data_manager.hpp"
#include "client/world/sound/sound_effect.hpp"
#include "engine/templates/template.hpp"
#include "engine/widgets/widgets.hpp"
#include "tests/client/playing.hpp"

TEST_F(Playing, EscapeLeadsBackOnADesktopAndAsksToQuitOnAPhone) {
  auto escape = [this] {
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
  Tap("CommunityWindow/BottomRight/ShopWindow");
  Tap("ShopWindow/Right/Cart");
  WaitFor("CartWindow");
  EXPECT_FALSE(escape());
  EXPECT_TRUE(Sees("ShopWindow") && !Sees("CartWindow")) << "one step at a time";
  EXPECT_FALSE(escape());
  for (auto* window : {"MountWindow", "HallMenuWindow"}) {  // the second has no button for it
    Open(window);
    Seconds(1);
    EXPECT_FALSE(escape()) << window;
    EXPECT_FALSE(Sees(window));
  }
  Open("GMWindow");
  Type("GMWindow/Board/Ask/InputInfo", "My feathers fell off");
  EXPECT_FALSE(escape());
  EXPECT_TRUE(Sees("GMWindow")) << "who stops writing loses nothing";
  EXPECT_FALSE(escape());
  EXPECT_FALSE(Sees("GMWindow"));
  EXPECT_TRUE(escape()) << "from the square there is no way back";

  Tap("QuitAppWindow/Mask/Background/Cancel");
  Tap("CommunityWindow/BottomRight/BagWindow");
  const auto here = std::exchange(Device::platform, PlatformKind::Android);
  EXPECT_TRUE(escape());
  Device::platform = here;
}

// What a player takes for a way back is one to Escape, too, and nothing else is.
TEST_F(Playing, EscapeKnowsTheWayBackFromEveryWindow) {
  constexpr std::uint32_t kLeaves = 2001;
  const std::set<std::string> losesSomething{"UpFileProgress", "CreateRoleWindow"};
  const std::set<std::string> words{"Cancel", "Back", "Close", "Not now"};
  const std::set<std::string> signs{"sign_back", "sign_close", "sign_door", "sign_left"};
  Node* asleep = new Node("Asleep");
  asleep->SetActive(false);
  int found = 0;
  for (auto [name, row] : DataManager::Instance()._windowConfigDatas->GetUnits()) {
    if (row->winName == "WindowGallery") continue;  // shows all pieces
    Node* window = Assets::Load<Template>("UI/" + row->templateName + ".tmpl")->Instantiate(asleep);
    for (auto* button : window->AllInChildren<Button>()) {
      if (button->node->GetInParents<ScrollView>()) continue;  // is about one line of a list
      auto sound = button->node->Get<SoundEffect>();
      auto icon = button->node->Get<Sprite>();
      if (auto face = button->node->Find("Face/Icon")) icon = face->Get<Sprite>();
      const std::string sign = icon && icon->SpriteName().starts_with("sign_") ? icon->SpriteName() : "";
      auto label = button->node->GetInChildren<Label>();
      const std::string word = label ? label->Text() : "";
      const bool leaves = sound && sound->soundID == kLeaves;
      found += leaves;
      if (leaves && !sign.empty()) EXPECT_TRUE(signs.contains(sign)) << button->node->Path() << " " << sign;
      if (words.contains(word) || sign == "sign_back" || sign == "sign_close")
        EXPECT_NE(leaves, losesSomething.contains(row->winName)) << button->node->Path();
    }
    DestroyNow(window);
  }
  EXPECT_GT(found, 150);
}
