/*
 * Checks that texts fit into the labels of the real window templates. Each test instantiates a
 * template, reads or sets the text of its labels and compares it with the processed text, where an
 * ending of three dots shows that something was cut. The copies are destroyed before the next
 * template is loaded, so only one is alive at a time.
 */
#include "client/model/items/item_data_manager.hpp"
#include "engine/templates/template.hpp"
#include "engine/widgets/label.hpp"
#include "tests/client/playing.hpp"

// Long texts are cut with dots, without an error: fine for players' words, but not for our own.
TEST_F(Playing, NoTemplateTruncatesItsOwnTexts) {
  const std::filesystem::path assets = "build/content/assets";
  // Copies made below an inactive node are not visible, so whole windows can be built just to read
  // their labels.
  Node* asleep = new Node("Asleep");
  asleep->SetActive(false);
  int labels = 0;
  for (auto& file : std::filesystem::recursive_directory_iterator(assets / "UI")) {
    // Assets are loaded by names such as "UI/mail/EmailGiftWindow.tmpl", so the folder in front is
    // taken off.
    const std::string path = file.path().lexically_relative(assets).string();
    if (!path.ends_with(".tmpl") || path.starts_with("UI/Gallery")) continue;  // the gallery truncates texts
    Node* made = Assets::Load<Template>(path)->Instantiate(asleep);
    for (auto* label : made->AllInChildren<Label>()) {
      ++labels;
      // A text that itself ends in dots, such as "Loading...", passes. Only dots that processing
      // has added count as a cut.
      EXPECT_TRUE(label->Text().ends_with("...") || !label->ProcessedText().ends_with("..."))
          << label->node->Path() << ": " << label->Text();
    }
    DestroyNow(made);
  }
  // Without this the test would also pass if the loop found no templates or no labels.
  EXPECT_GT(labels, 100);
}

// A room's plate has one line for its name.
TEST_F(Playing, DefaultRoomNamesFitTheirPlates) {
  // A name is either the number of a language entry or the key of a server text, both written as
  // strings.
  const std::pair<const char*, std::vector<std::string>> rooms[] = {
      {"UI/karaoke/SingWattingWindow.tmpl", {"1161", "server_room_karaoke"}},
      {"UI/waiting/SocialRoomWindow.tmpl", {"8041", "server_room_social"}},
      {"UI/waiting/DanceWaitingWindow.tmpl",
       {"217", "server_room_easy", "server_room_falling", "server_room_drum", "server_room_bubbles",
        "server_room_teams", "server_room_couples", "server_room_fast"}}};
  for (auto& [window, names] : rooms) {
    Node* made = Assets::Load<Template>(window)->Instantiate(new Node("Window"));
    auto* plate = made->Need("Container/TopLeft/LabelRoomName")->Need<Label>();
    for (auto& name : names) {
      // atoi returns 0 for a key such as "server_room_easy", which selects the lookup by key,
      // while "1161" gives 1161 and the lookup by number.
      const int number = std::atoi(name.c_str());
      // The room number fills the first line, as on a real plate, and leaves one line for the
      // name.
      plate->SetText("001\n" + (number ? Helper::GetLanguage(number) : Helper::GetLanguage(name)));
      EXPECT_FALSE(plate->ProcessedText().ends_with("...")) << plate->Text();
    }
    // Destroying the parent made for this window takes the copy with it.
    DestroyNow(made->Parent());
  }
}

// Every item may be in a letter or be a prize, so all names and descriptions must fit there.
TEST_F(Playing, ItemNamesAndDescriptionsFitTheirWindows) {
  // The pointer to a member chooses which text of an item goes into the label, so one loop serves
  // both names and tips.
  const struct {
    const char *window, *label;
    std::string Item::* words;
  } places[] = {{"mail/EmailGiftWindow", "Item1/Name", &Item::Name},
                {"items/CommonRewardWindow", "Thing/Name", &Item::Name},
                {"items/ItemTip", "Board/Ribbon/Title", &Item::Name},
                {"items/ItemTip", "Board/Tip", &Item::Tip},
                {"boxes/ItemTipCenter", "Sprite/LabName", &Item::Name},
                {"boxes/ItemTipCenter", "Sprite/LabTips", &Item::Tip},
                {"tasks/PinTuWindow", "ItemTip/Tip/Sprite/LabName", &Item::Name},
                {"tasks/PinTuWindow", "ItemTip/Tip/Sprite/LabTips", &Item::Tip},
                {"guilds/battle/GuildBattleItemTip", "Tip/Name", &Item::Name},
                {"guilds/battle/GuildBattleItemTip", "Tip/Tips", &Item::Tip},
                {"shop/CartWindow", "Line/Name", &Item::Name},
                {"shop/ShopWindow", "LabName", &Item::Name}};
  Node* asleep = new Node("Asleep");
  asleep->SetActive(false);
  for (auto& place : places) {
    Node* made = Assets::Load<Template>(Format("UI/{0}.tmpl", place.window))->Instantiate(asleep);
    const auto labels = made->AllInChildren<Label>();
    // The first label whose path ends with the given one is taken, so the table needs no full
    // paths.
    const auto label =
        std::ranges::find_if(labels, [&](Label* each) { return each->node->Path().ends_with(place.label); });
    // Ends the test if a template no longer has the label, since the loop below would otherwise
    // dereference the end iterator.
    ASSERT_NE(label, labels.end()) << place.window << "/" << place.label;
    std::set<std::string> cut;
    // Item texts write a line break as a backslash and an n. It becomes a real break first,
    // because the breaks decide how many lines are needed.
    for (auto& item : ItemDataManager::Instance().All()) {
      (*label)->SetText(Replace((*item).*place.words, "\\n", "\n"));
      if ((*label)->ProcessedText().ends_with("...")) cut.insert((*label)->Text());
    }
    // The message is built only on failure, so the set has a first element whenever it is read
    // here. Items with the same text count once.
    EXPECT_TRUE(cut.empty()) << place.window << "/" << place.label << " cuts " << cut.size()
                             << ", among them " << *cut.begin();
    DestroyNow(made);
  }
}
