#include "engine/templates/template.hpp"
#include "engine/widgets/label.hpp"
#include "tests/client/playing.hpp"

// What is too long ends in dots without an error, which suits a player's words but not our own.
TEST_F(Playing, NoTemplateCutsItsOwnWords) {
  const std::filesystem::path assets = "build/content/assets";
  Node* asleep = new Node("Asleep");
  asleep->SetActive(false);
  int labels = 0;
  for (auto& file : std::filesystem::recursive_directory_iterator(assets / "UI")) {
    const std::string path = file.path().lexically_relative(assets).string();
    if (!path.ends_with(".tmpl") || path.starts_with("UI/Gallery")) continue;  // that shows the dots
    Node* made = Assets::Load<Template>(path)->Instantiate(asleep);
    for (auto* label : made->AllInChildren<Label>()) {
      ++labels;
      EXPECT_TRUE(label->Text().ends_with("...") || !label->ProcessedText().ends_with("..."))
          << label->node->Path() << ": " << label->Text();
    }
    DestroyNow(made);
  }
  EXPECT_GT(labels, 100);
}

// Below its number the name has one line.
TEST_F(Playing, NoPlateCutsTheNamesThatWeGiveToRooms) {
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
      const int number = std::atoi(name.c_str());
      plate->SetText("001\n" + (number ? Helper::GetLanguage(number) : Helper::GetLanguage(name)));
      EXPECT_FALSE(plate->ProcessedText().ends_with("...")) << plate->Text();
    }
    DestroyNow(made->Parent());
  }
}
