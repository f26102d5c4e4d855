/*
 * Shows one text whose parts differ in colour or outline. Either mark-up colours the parts inside
 * one label, or copies of the label lie over each other, each hiding other parts as transparent
 * text so that its own lands in the right place. MultiColorLabelTool gathers cells between Begin
 * and End and caches the texts built from them; OutLineMultiLabel keeps its copies as named
 * siblings of the root.
 */
#include "client/ui/widgets/colored_texts.hpp"

#include "client/core/prefab_manager.hpp"

CLASS(MultiColorLabelTool, Object);
PRIVATE_FIELDS(MultiColorLabelTool, label, recreate);
CLASS(OutLineMultiLabel, Object);
RECORD(Colors);
FIELDS(Colors, BLUE_DARK, BLUE_LIGHT, ORANGE, NAME_BLUE, ITEM_PURPLE, NUMBER_YELLOW);

static Color Bytes(float r, float g, float b) { return {r / 255, g / 255, b / 255, 1}; }
// The first three are not scaled to 0-1: scripts may expect these values.
Color Colors::BLUE_DARK{25, 99, 151, 1}, Colors::BLUE_LIGHT{9, 186, 180, 1}, Colors::ORANGE{251, 116, 69, 1};
Color Colors::NAME_BLUE = Bytes(5, 209, 233), Colors::ITEM_PURPLE = Bytes(255, 0, 246),
      Colors::NUMBER_YELLOW = Bytes(255, 174, 0);

Color ParseHexColor(std::string_view text) {
  float parts[4] = {1, 1, 1, 1};
  // A pair is read when both its characters are there: "ffae00" gives 1, 174/255 and 0, and alpha
  // keeps its default of 1.
  for (std::size_t i = 0; i < 4 && text.size() >= i * 2 + 2; ++i) {
    auto value = ToNumber<int>(text.substr(i * 2, 2), 16);
    // A pair such as "-1" could parse as a negative number, hence the second test.
    if (!value || *value < 0) throw std::runtime_error("no colour: " + std::string(text));
    parts[i] = static_cast<float>(*value) / 255;
  }
  return {parts[0], parts[1], parts[2], parts[3]};
}

static std::string MakeTransparent(const std::string& text) {
  return text.empty() ? text : "[00]" + text + "[-a]";
}

static Label* CopyOf(Label* label) {
  return PrefabManager::Instantiate(label->node, label->node->Parent())->Get<Label>();
}

void MultiColorLabelTool::Begin() {
  SCRIPTED(MultiColorLabelTool, Begin);
  cells.clear();
  building = true;
}

void MultiColorLabelTool::addStr(std::string text, std::string color) {
  SCRIPTED(MultiColorLabelTool, addStr, text, color);
  cells.push_back({color, text});
}

void MultiColorLabelTool::End() {
  SCRIPTED(MultiColorLabelTool, End);
  // An End without a Begin changes nothing. Otherwise the cached texts are dropped, since they
  // were built from the former cells.
  if (!std::exchange(building, false)) return;
  whole.reset();
  each.reset();
  Show();
}

std::string MultiColorLabelTool::Text(std::size_t from, std::size_t to) const {
  std::string text;
  for (std::size_t i = from; i < to; ++i) text += cells[i].str;
  return text;
}

std::string MultiColorLabelTool::getshortcmd() {
  SCRIPTED(MultiColorLabelTool, getshortcmd);
  if (!whole) {
    whole.emplace();
    for (const Cell& cell : cells) *whole += "[" + cell.color + "]" + cell.str + "[-]";
  }
  return *whole;
}

std::vector<std::string> MultiColorLabelTool::getcmd() {
  SCRIPTED(MultiColorLabelTool, getcmd);
  if (!each) {
    each.emplace();
    // For two cells A and B in colours x and y the texts are "[x]A[-][00]B[-a]" and
    // "[00]A[-a][y]B[-]": the same characters, with one visible part each.
    for (std::size_t i = 0; i < cells.size(); ++i)
      each->push_back(MakeTransparent(Text(0, i)) + "[" + cells[i].color + "]" + cells[i].str + "[-]" +
                      MakeTransparent(Text(i + 1, cells.size())));
  }
  return *each;
}

void MultiColorLabelTool::SetLabel(Label* target, bool clear) {
  SCRIPTED(MultiColorLabelTool, SetLabel, target, clear);
  label = target;
  if (clear)
    for (auto& part : parts) Destroy(part ? part->node : nullptr);
  // The parts are copies of the former label, so they are forgotten even when they are not
  // destroyed.
  parts.clear();
  Show();
}

void MultiColorLabelTool::Show() {
  if (!label) return;
  label->node->SetActive(!recreate);
  // Hiding all parts first keeps the surplus ones dark when the new text has fewer cells.
  for (auto& part : parts) part->node->SetActive(false);
  if (!recreate) return label->SetText(getshortcmd());
  const auto texts = getcmd();
  for (std::size_t i = 0; i < texts.size(); ++i) {
    if (i == parts.size()) parts.push_back(CopyOf(label.get()));
    parts[i]->SetText(texts[i]);
    parts[i]->node->SetActive(true);
  }
}

OutLineMultiLabel::OutLineMultiLabel(Label* root)
    : root(root), copyName(Format("{0}_outlineclone", root->node->Id())) {
  root->node->SetActive(false);
  // setString makes a new object on each call, so copies from earlier calls are found again by a
  // name that holds the root's id.
  for (Node* sibling : root->node->Parent()->Children())
    if (sibling->name == copyName) copies.push_back(sibling->Get<Label>());
}

void OutLineMultiLabel::setText(std::vector<std::string> colorsAndTexts) {
  SCRIPTED(OutLineMultiLabel, setText, colorsAndTexts);
  // An odd last entry, a colour without its text, is dropped.
  const std::size_t count = colorsAndTexts.size() / 2;
  while (copies.size() < count) {
    copies.push_back(CopyOf(root.get()));
    copies.back()->node->name = copyName;
  }
  std::string before;
  for (std::size_t i = 0; i < copies.size(); ++i) {
    copies[i]->node->SetActive(i < count);
    if (i >= count) continue;
    const std::string& text = colorsAndTexts[i * 2 + 1];
    copies[i]->SetEffectColor(ParseHexColor(colorsAndTexts[i * 2]));
    copies[i]->SetText("[00]" + before + "[-a]" + text);
    before += text;
  }
}

void OutLineMultiLabel::setString(Label* root, std::vector<std::string> colorsAndTexts) {
  SCRIPTED_STATIC(OutLineMultiLabel, setString, root, colorsAndTexts);
  OutLineMultiLabel(root).setText(colorsAndTexts);
}
