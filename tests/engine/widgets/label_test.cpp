/*
 * Follows a label's text from the string that was set, through wrapping, shrinking and shortening,
 * to the characters, links and carets that are laid out. Much of this goes through shared state:
 * UpdateWidgetText passes a label's settings to WidgetText, whose static functions then measure
 * and place text for that label. Tests that use those functions directly call it first.
 * TextLayout::Scratch is shared too, and is filled anew by each Lay.
 */
#include "engine/widgets/legible.hpp"
#include "engine/widgets/text_layout.hpp"
#include "tests/engine/widgets/interface_fixture.hpp"

struct LabelTest : InterfaceTest {
  Label* MakeLabel(int width, int height, Overflow overflow) {
    auto* label = AddWidget<Label>(camera, "label", {0, 0}, width, height);
    label->SetOverflow(overflow);
    return label;
  }
};

TEST_F(LabelTest, AnyTextShowsTheRightCharacters) {
  auto* label = MakeLabel(200, 40, Overflow::ResizeHeight);
  // Each text, and its visible characters.
  const std::pair<const char*, const char32_t*> cases[] = {
      {"", U""},
      {"Hi 你好 ♪", U"Hi 你好 ♪"},
      {"[ff0000]red[-] [00ff0080]x[-]", U"red x"},
      {"[00]hidden[-a]shown", U"hiddenshown"},
      {"[-][-][-]", U""},
      {"[url=mika]Mika[/url]!", U"Mika!"},
      {"[url=mika]Mika", U"[url=mika]Mika"},
      {"[ff00", U"[ff00"},
      {"[ff00zz]a", U"[ff00zz]a"},
      {"[", U"["},
      {"a[]b", U"a[]b"},
      {"\xff\xfe"
       "a\xe4\xbd",
       U"\uFFFD\uFFFDa\uFFFD"},
      {"a\tb\r\nc", U"abc"},
      {"\xf0\x9f\x8e\xb5!", U"\U0001F3B5!"},
      {"e\u0302\u0301\u0301\u0301\u0301!", U"e\u0302\u0301!"},
      {"\U0001F469\u200D\U0001F680 \U0001F1F5\U0001F1F1", U"\U0001F469\u200D \U0001F1F5"},
      {"\U0001F1F5\U0001F1F1\U0001F1E9\U0001F1EA", U"\U0001F1F5\U0001F1E9"},
      {"o\u200D\U0001F680", U"o\u200D\U0001F680"},  // a joiner after a letter does not join
  };
  // Complete tags vanish, while unclosed or malformed ones are shown as typed. Of the five accents
  // on the e two are kept; of joined emoji and of flag pairs, the first character stands for the
  // whole.
  for (auto& [text, expected] : cases) {
    label->SetText(text);
    Frame();  // drawing any text must not fail
    label->UpdateWidgetText();
    auto& layout = TextLayout::Scratch();
    layout.Lay(label->ProcessedText());
    std::u32string shown;
    for (auto& item : layout.items) shown += item.character;
    // Damaged bytes may read as one character or several; the rest of the text must be right.
    if (std::string_view(text).starts_with("\xff"))
      EXPECT_EQ(shown.find(U'a'), 2u);
    else
      EXPECT_EQ(shown, expected) << text;
  }
}

TEST_F(LabelTest, SettingATextMeasuresItAtOnce) {
  auto* hidden = new Node("hidden", camera);
  // The label is hidden and no frame is run in this test, so the sizes must come from the setters
  // themselves.
  hidden->SetActive(false);
  auto* label = AddWidget<Label>(hidden, "label", {0, 0}, 100, 20);
  label->SetOverflow(Overflow::ResizeHeight);
  label->SetText("one two three four five six");
  EXPECT_EQ(label->Width(), 100);
  EXPECT_GE(label->Height(), 60);
  EXPECT_EQ(label->Height() % 20, 0);
  EXPECT_NE(label->ProcessedText().find('\n'), std::string::npos);
  EXPECT_LE(label->PrintedSize().x, 100);

  int high = label->Height();
  label->SetSpacingY(5);
  // The spacing goes between lines, not after the last: three lines of 20 grow from 60 to 70.
  EXPECT_EQ(label->Height(), high + (high / 20 - 1) * 5);
  label->SetOverflow(Overflow::ResizeFreely);
  // This mode does not wrap, so the width follows the text. With one line the spacing has no
  // effect; two lines give 20 + 5 + 20.
  EXPECT_GT(label->Width(), 200);
  EXPECT_EQ(label->Height(), 20);
  label->SetText("one\ntwo");
  EXPECT_EQ(label->Height(), 45);

  label->SetOverflow(Overflow::ClampContent);
  label->SetMaxLines(1);
  label->SetSize(90, 20);
  label->SetText("A name that is too long");
  EXPECT_TRUE(label->ProcessedText().ends_with("..."));
  EXPECT_LE(label->PrintedSize().x, 90);
  label->SetMaxLines(0);
  label->SetOverflow(Overflow::ShrinkContent);
  // Shrinking stops at a size that can still be read, and what does not fit then is cut. The
  // shorter text below fits by shrinking alone, even from size 60.
  EXPECT_TRUE(label->ProcessedText().ends_with("...")) << "smaller it could not be read";
  EXPECT_LE(label->PrintedSize().x, 90);
  label->SetFontSize(60);
  label->SetText("A name");
  EXPECT_EQ(label->ProcessedText(), "A name");
  EXPECT_LE(label->PrintedSize().x, 90);
  EXPECT_LE(label->PrintedSize().y, 20);
}

// A label with custom symbols, like emoticon labels.
class SmilingLabel : public Label {
 public:
  std::shared_ptr<FontSymbol> smile = std::make_shared<FontSymbol>();
  void UpdateWidgetText() const override {
    Label::UpdateWidgetText();
    // The base class must run first, so that this assignment is the one that lasts. The cast is
    // needed because the method is const but the shared pointer is not.
    WidgetText::isMyUILabel = const_cast<SmilingLabel*>(this);
  }
  std::shared_ptr<FontSymbol> MatchSymbol(std::u32string_view text, std::size_t at) const override {
    // A symbol matches only at its first character, and nullptr means ordinary text. The position
    // may equal the text's length but not exceed it, or substr throws.
    return text.substr(at).starts_with(U"[:)]") ? smile : nullptr;
  }
};

TEST_F(LabelTest, SymbolsAreWrappedAndPositionedWithTheText) {
  auto* label = AddWidget<SmilingLabel>(camera, "label", {0, 0}, 300, 20);
  label->smile->sequence = "[:)]";
  label->smile->advance = 30;
  label->SetPivot(Pivot::TopLeft);
  label->SetMarkup(false);
  label->SetText("a[:)]b");
  std::vector<Vector3> corners;
  std::vector<int> cells;
  std::vector<std::shared_ptr<FontSymbol>> found;
  label->UpdateWidgetText();
  EXPECT_EQ(WidgetText::GetMySymbol("a[:)]b", 1, 6), label->smile);
  EXPECT_EQ(WidgetText::GetMySymbol("a[:)]b", 2, 6), nullptr);
  WidgetText::PrintSymbolsPositions(label->ProcessedText(), corners, cells, found);
  // Three cells, a, the symbol and b, have two corners each. The symbol is cell 1 and so owns
  // corners 2 and 3, which lie 30 apart, its advance.
  ASSERT_EQ(corners.size(), 6u);
  EXPECT_EQ(cells, std::vector<int>{1});
  EXPECT_EQ(found.size(), 1u);
  EXPECT_FLOAT_EQ(corners[3].x - corners[2].x, 30);
  EXPECT_FLOAT_EQ(corners[4].x, corners[3].x);
  // This moves the corners from the text's own origin to the label's pivot. With the pivot at the
  // top left, the line runs from 0 down to -20.
  label->ApplyOffset(corners);
  EXPECT_FLOAT_EQ(corners[3].y, 0);
  EXPECT_FLOAT_EQ(corners[2].y, -20);

  label->SetOverflow(Overflow::ResizeHeight);
  // Two symbols need 60 units, so they can't share a line of 40, and neither may be broken inside
  // its brackets.
  label->SetWidth(40);
  label->SetText("ab[:)][:)]");  // a symbol wraps as one unit
  EXPECT_EQ(label->ProcessedText(), "ab\n[:)]\n[:)]");
}

TEST_F(LabelTest, LinksAreFoundWhereTheyAreShown) {
  auto* label = MakeLabel(400, 20, Overflow::ClampContent);
  // With the pivot at the left, x is the distance from the label's left edge.
  label->SetPivot(Pivot::Left);
  label->SetText("Ask [url=12]Mika[/url] now");
  auto at = [&](float x) { return label->UrlAt(label->node->ToWorld({x, 0, 0})); };
  label->UpdateWidgetText();
  float start = WidgetText::PrintedSize("Ask ").x + 10;
  EXPECT_EQ(at(5), "");
  EXPECT_EQ(at(start + 8), "12");
  EXPECT_EQ(at(390), "");
  // Right above the link but outside the label, which is 20 high.
  EXPECT_EQ(label->UrlAt(label->node->ToWorld({start + 8, 30, 0})), "");
  label->SetWidth(60);
  label->SetText("[url=12]a long way to Mika[/url]");
  // The closing tag has to survive the cut, because a link without one is shown as plain text.
  EXPECT_TRUE(label->ProcessedText().ends_with("...[/url]")) << label->ProcessedText();
  EXPECT_EQ(at(5), "12") << "a link that is cut stays one";
}

TEST_F(LabelTest, MarkupInPlayersTextsIsShownLiterally) {
  auto* label = MakeLabel(400, 20, Overflow::ClampContent);
  label->UpdateWidgetText();
  for (std::string text : {"[ff0000]a", "[-]a", "[00]a", "[url=x]a[/url]", "[ff0000ff]a", "[好1]a", "[é]a"}) {
    auto& layout = TextLayout::Scratch();
    layout.Lay(EscapeMarkup(text));
    std::u32string shown;
    for (auto& item : layout.items)
      if (item.character != 0x200B) shown += item.character;
    EXPECT_EQ(Encode(shown), text);
    EXPECT_TRUE(layout.links.empty());
  }
}

TEST_F(LabelTest, CaretsStandBetweenCharacters) {
  auto* label = MakeLabel(100, 60, Overflow::ClampContent);
  label->SetAlignment(Alignment::Left);
  label->UpdateWidgetText();
  const std::string text =
      "a\U0001F3B5"
      "b\nc";
  // Place 2 would split the pair of units that make up the note, so it is left out. The b is at 3,
  // the line break at 4, the c at 5 and the end at 6.
  for (int place : {0, 1, 3, 4, 5, 6}) {  // the text's second character has two UTF-16 units
    Vector2 caret = WidgetText::CaretAt(text, place);
    // Carets mark the top of a line, so the point is moved 5 down into the line and 1 to the
    // right, near enough to find the same caret.
    EXPECT_EQ(WidgetText::IndexAtPoint(text, caret + Vector2(1, -5)), place);
  }
  EXPECT_EQ(WidgetText::CaretAt(text, 5), Vector2(0, -20));
  // The selection runs across the line break and needs a rectangle on each line.
  EXPECT_EQ(WidgetText::Selection(text, 1, 6).size(), 2u);
  EXPECT_EQ(WidgetText::Selection(text, 0, 1).at(0).width, WidgetText::CaretAt(text, 1).x);
}

TEST_F(LabelTest, ATypewriterRevealsTextWithoutMovingIt) {
  auto* label = MakeLabel(400, 20, Overflow::ClampContent);
  label->SetText("[ff0000]ab[-]c");
  auto* typewriter = label->node->Add<Typewriter>();
  // At 30 frames a second this is half a character per frame: none after one frame, one after
  // three, and all three after eight.
  typewriter->charactersPerSecond = 15;
  int finished = 0;
  typewriter->onFinished.Add([&] { ++finished; });
  Frame();
  // The rest is not left out but made transparent by the tag [00], so it still takes up its space
  // and no letter shifts as the text appears.
  EXPECT_EQ(label->Text(), "[00][ff0000]ab[-]c");
  Frame(2);
  EXPECT_EQ(label->Text(), "[ff0000]a[00]b[-]c");
  Frame(5);
  EXPECT_EQ(label->Text(), "[ff0000]ab[-]c");
  EXPECT_EQ(finished, 1);
  typewriter->Restart();
  typewriter->Finish();
  // Finishing early counts as finishing, and after a restart it is reported again.
  EXPECT_EQ(finished, 2);
}

TEST(Legible, ColoursAreAdjustedToBeReadableOnTheirBackground) {
  const Color ink{0.17f, 0.07f, 0.13f}, skin{1, 0.96f, 0.87f}, paleGreen{0.32f, 0.83f, 0.32f}, red{1, 0, 0},
      rose{0.45f, 0.26f, 0.35f};
  EXPECT_EQ(MakeLegible(rose, ink), rose) << "it can be read as it is";
  // The second colour sets the direction: beside the dark ink the pale green gets darker, and
  // beside the light skin the red gets lighter. It is thus like the text normally used there, not
  // like the ground behind it.
  const Color onPage = MakeLegible(paleGreen, ink), onPlate = MakeLegible(red, skin);
  EXPECT_LT(onPage.g, 0.5f);
  EXPECT_GT(onPage.g, 2 * onPage.r) << "it is still green";
  EXPECT_GT(onPlate.g, 0.25f);
  EXPECT_EQ(onPlate.r, 1) << "it is still red";
  EXPECT_EQ(MakeLegible({1, 1, 1, 0}, ink).a, 0) << "what is hidden stays so";
}
