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
