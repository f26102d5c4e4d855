#pragma once
#include "engine/common.hpp"
#include "engine/widgets/label.hpp"
#include "engine/widgets/private_fields.hpp"

// Builds a text of coloured parts: as one text with mark-up, or, with `recreate`, as one label per part, each
// laid out like the whole but showing only its part.
class MultiColorLabelTool : public Object {
 public:
  explicit MultiColorLabelTool(Label* label = nullptr, bool recreate = false)
      : label(label), recreate(recreate) {}
  void Begin();
  void addStr(std::string text, std::string color);  // `color`: "ffae00"
  void End();
  std::string getshortcmd();
  std::vector<std::string> getcmd();
  void SetLabel(Label* target, bool clear);  // `clear` destroys the part labels

 private:
  REFLECTED(MultiColorLabelTool);
  struct Cell {
    std::string color, str;
  };
  void Show();
  std::string Text(std::size_t from, std::size_t to) const;
  Ref<Label> label;
  bool recreate, building = false;
  std::vector<Ref<Label>> parts;
  std::vector<Cell> cells;
  std::optional<std::string> whole;  // created on first use after End
  std::optional<std::vector<std::string>> each;
};

// Shows a text whose parts have different outlines, with one copy of the label for each part.
class OutLineMultiLabel : public Object {
 public:
  explicit OutLineMultiLabel(Label* root);
  void setText(std::vector<std::string> colorsAndTexts);  // colour, text, colour, text ...
  static void setString(Label* root, std::vector<std::string> colorsAndTexts);

 private:
  Ref<Label> root;
  std::string copyName;
  std::vector<Ref<Label>> copies;
};

// Hexadecimal pairs for red, green, blue and alpha. A missing one counts 255; any other character throws.
Color ParseHexColor(std::string_view text);

// Colours that scripts may use by name.
struct Colors {
  static Color BLUE_DARK, BLUE_LIGHT, ORANGE, NAME_BLUE, ITEM_PURPLE, NUMBER_YELLOW;
};
