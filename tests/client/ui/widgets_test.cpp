/*
 * Builds small widgets and scrolling lists, mostly from XML strings, and compares their texts,
 * sizes and positions after each change. Widgets turns the XML into nodes below the interface
 * camera, and Lists adds one scroll list on top of that for the tests of long lists. The tests set
 * data or call scripts directly and run frames where an effect needs time to appear. Rows are 20
 * high in a view of 100 unless a test sets other heights, so offsets can be worked out by hand:
 * row 12 begins 240 below the top.
 */
#include <numeric>

#include "client/core/helper.hpp"
#include "client/ui/child_window.hpp"
#include "client/ui/lists/short_list.hpp"
#include "client/ui/lists/table_view.hpp"
#include "client/ui/widgets/image_animations.hpp"
#include "client/ui/widgets/ui_label.hpp"
#include "engine/templates/template.hpp"
#include "tests/client/ui/stage.hpp"

namespace {

// Tests small widgets as templates place them.
struct Widgets : Stage {
  // The XML is served by a temporary asset source that answers to a single path and yields nothing
  // for others. It is removed once the template is instantiated, so that the next call can offer
  // its own text under the same name. The caller gets a node that has already lived for one frame.
  Node* CreateFromXml(const std::string& xml) {
    Assets::AddSource("widgets", [xml](std::string_view path) -> std::optional<std::string> {
      return path == "widgets.tmpl" ? std::optional(xml) : std::nullopt;
    });
    Node* node = Assets::Load<Template>("widgets.tmpl")->Instantiate(World::Find("NormalUI/Camera"));
    Assets::RemoveSource("widgets");
    Frames(1);
    return node;
  }
};

TEST_F(Widgets, LabelsTakeTheirTextByLanguageIdOrKey) {
  Node* node = CreateFromXml(R"(<object name="Labels">
    <Label name="Id" mLanguageId="268" text="design"/><Label name="Key" mLanguageKey="news_title"/>
    <Label name="Own" text="own" font="UI/Fonts/gameFont.font"/></object>)");
  auto label = [&](const char* name) { return node->Find(name)->Get<UILabel>(); };
  EXPECT_EQ(label("Id")->Text(), Helper::GetLanguage(268));
  EXPECT_EQ(label("Key")->Text(), "News");
  EXPECT_EQ(label("Own")->Text(), "own");

  std::string heard;
  label("Own")->SetOnTextChangeCallback([&](std::string text) { heard += text + " "; });
  // Setting the same text twice counts as one change, so three calls are heard as "one two ".
  for (auto* text : {"one", "one", "two"}) label("Own")->SetText(text);
  EXPECT_EQ(heard, "one two ");
  auto clear = Script::Run("return function(label) label.text = nil end", "clear")
                   .To<std::shared_ptr<ScriptFunction>>();
  // The first nil turns "two" into an empty text, which the callback hears as a lone space. The
  // second changes nothing, so just one space is added.
  for (int i = 0; i < 2; ++i) (*clear)(label("Own"));
  EXPECT_EQ(heard, "one two  ") << "a script's nil is no text";
  auto* early = (new Node("Early", node))->Add<UILabel>();
  early->SetText("mine");
  // The key arrives after the text but before the label's first frame, and must not replace what
  // was set by hand.
  early->SetLangueKey("268");
  Frames(1);
  EXPECT_EQ(early->Text(), "mine") << "who speaks first is right";
  std::vector<int> lines;
  // This overload reports through the vector, a single 0 for a text of one line, and does not call
  // the callback.
  label("Own")->SetText("first", lines);
  EXPECT_EQ(heard, "one two  ") << "quietly";
  EXPECT_EQ(lines, std::vector{0});
}

TEST_F(Widgets, ScriptsMayGiveEachColourItsOwnLabel) {
  Node* node = CreateFromXml(R"(<object name="Parts"><Label name="Text"/></object>)");
  auto show = Script::Run(R"(return function(label)
    local tool = MultiColorLabelTool(label, true)
    tool:Begin()
    tool:addStr('A', 'ff0000')
    tool:addStr('B', '00ff00')
    tool:End()
  end)",
                          "colours")
                  .To<std::shared_ptr<ScriptFunction>>();
  (*show)(node->Find("Text")->Get<UILabel>());
  // The children are the label itself, now switched off, and one for each addStr call. The label
  // for B also carries the A before it, under the code [00], and gives the colour 00ff00 to B
  // alone.
  ASSERT_EQ(node->ChildCount(), 3);
  EXPECT_FALSE(node->Child(0)->Active());
  EXPECT_EQ(node->Child(2)->Get<UILabel>()->Text(), "[00]A[-a][00ff00]B[-]");
}

TEST_F(Widgets, AListGrowsAndShrinksWithItsPage) {
  Node* page = CreateFromXml(R"(<Widget name="Page" width="400" height="300"><object name="View">
    <Panel clipping="Hard" baseClip="0 0 400 300"/><ScrollView/><FillsWidth/>
    <object name="Grid" at="-150 0"><Grid maxPerLine="4" cellWidth="100" cellHeight="100"/></object>
    <object name="Rows"><Grid maxPerLine="1"/><Widget name="Row" width="380"/></object></object></Widget>)");
  const auto grid = page->Find("View/Grid")->Get<Grid>();
  auto state = [&] {
    return std::tuple(page->Find("View")->Get<Panel>()->BaseClip().z, grid->maxPerLine, grid->cellWidth,
                      grid->node->LocalPosition().x, page->Find("View/Rows/Row")->Get<Widget>()->Width());
  };
  const auto designed = state();
  page->Get<Widget>()->SetWidth(650);
  // Six cells of 100 fit into 650 and leave 50, shared by the five gaps: 100 + 50 / 5 = 110. The
  // first centre is 50 inside the left edge, at -325 + 50 = -275. The row grows by as much as the
  // page, from 380 to 630.
  EXPECT_EQ(state(), std::tuple(650.0f, 6, 110.0f, -275.0f, 630)) << "what is left lies between the cells";
  page->Get<Widget>()->SetWidth(400);
  // Returning to the designed width must restore the exact values, so resizing may not add up
  // errors.
  EXPECT_EQ(state(), designed);
}

TEST_F(Widgets, TwoColumnsWidenUntilAThirdFits) {
  Node* page = CreateFromXml(R"(<Widget name="Page" width="200" height="300"><object name="View">
    <Panel clipping="Hard" baseClip="0 0 200 300"/><ScrollView/><FillsWidth/>
    <object name="Grid" at="-50 0"><Grid maxPerLine="2" cellWidth="100" cellHeight="100"/></object></object></Widget>)");
  const auto grid = page->Find("View/Grid")->Get<Grid>();
  struct Case {
    int page, columns;
    float cell, first;
  };
  // With two columns the spare width is shared by three gaps, including those at the edges: at 260
  // each gets 60 / 3 = 20, so the cell is 120 and the first centre -60. At 300 a third column fits
  // without any spare. The later cases shrink again, to show that the third column goes away.
  for (const auto& [width, columns, cell, first] :
       {Case{260, 2, 120, -60}, {300, 3, 100, -100}, {230, 2, 110, -55}, {200, 2, 100, -50}}) {
    page->Get<Widget>()->SetWidth(width);
    EXPECT_EQ(std::tuple(grid->maxPerLine, grid->cellWidth, grid->node->LocalPosition().x),
              std::tuple(columns, cell, first))
        << width;
  }
}

TEST_F(Widgets, AnAnimatedImageShowsItsPicturesInTurn) {
  auto animation =
      CreateFromXml(R"(<Image name="Star"><UITextureAlpha/><UITextureAnimation2 firstDelay="0.2"/></Image>)")
          ->Get<UITextureAnimation2>();
  EXPECT_FALSE(animation) << "without pictures it is gone";

  Node* node = new Node("Star", World::Find("NormalUI/Camera"));
  auto* image = node->Add<Image>();
  node->Add<UITextureAlpha>();
  animation = node->Add<UITextureAnimation2>();
  // The two pictures are separate objects with the same content, so the test tells them apart by
  // pointer.
  for (int i = 0; i < 2; ++i) animation->textures.push_back(std::make_shared<Texture>(Picture(1, 1)));
  animation->alphas = animation->textures;
  animation->showTimes = {0.09f, 0.39f};
  std::string seen;
  for (int i = 0; i < 24; ++i) {
    Frames(1);
    seen += image->GetTexture() == animation->textures[1] ? '1' : '0';
  }
  // The first picture lasts 3 frames and the second 12, then the cycle repeats. That fits frames
  // of a thirtieth of a second, where 0.09 and 0.39 seconds are 2.7 and 11.7 frames, rounded up.
  EXPECT_EQ(seen, "000111111111111000111111");
}

TEST_F(Widgets, AShortListHasARowForEachEntry) {
  Node* node =
      CreateFromXml(R"(<object name="Page"><object name="Grid"><Grid maxPerLine="1" cellHeight="10"/></object>
    <object name="Row"/></object>)");
  std::vector<std::unique_ptr<ChildWindow>> rows;
  auto show = [&](std::vector<std::string> names) {
    FillRows(
        node->Find("Row"), rows, names,
        [](ChildWindow& row, auto& name, int i) { row.m_Root->name = name + std::to_string(i); },
        node->Find("Grid"));
    std::string seen;
    // A row's name holds its entry and index, so one string shows the order, the places and that
    // no row of a longer list before is left over.
    for (Node* row : node->Find("Grid")->Get<Grid>()->ChildList())
      seen += Format("{0}:{1} ", row->name, row->LocalPosition().y);
    return seen;
  };
  EXPECT_EQ(show({"a", "b"}), "a0:0 b1:-10 ");
  EXPECT_EQ(show({"c"}), "c0:0 ");
  EXPECT_EQ(show({"d", "e", "f"}), "d0:0 e1:-10 f2:-20 ");
  EXPECT_EQ(rows.size(), 3u);
  EXPECT_EQ(show({}), "");
}

TEST_F(Widgets, ListsMayChangeWhileTheyAreFilled) {
  Node* node = CreateFromXml(
      R"(<object name="Set"><Grid cellWidth="10" cellHeight="10"/><object name="Cell"/></object>)");
  std::string filled;
  TableUISet* set = nullptr;
  // The callback reaches the set through a pointer, because the set does not exist yet when the
  // callback is made. The pointer must be assigned before the first setData that reaches cell 2.
  TableUISet cells(node, [&](int i, Node* cell) {
    filled += std::to_string(i) + (cell->Active() ? " " : "? ");
    if (i == 2) set->setData(1);
  });
  set = &cells;
  cells.setData(3);
  // Filling cell 2 starts a nested setData(1), which fills cell 0 again; afterwards the outer call
  // must not bring its own three cells back. A question mark would betray a cell filled while
  // inactive.
  EXPECT_EQ(filled, "0 1 2 0 ");
  EXPECT_EQ(std::ranges::count_if(node->Children(), &Node::Active), 1);
}

// Tolerance for where a list with a soft clipped edge comes to rest.
constexpr float kSoftEdge = 8;

// A list in a view of height 100, with rows of height 20.
struct Lists : Widgets {
  Node* node = CreateFromXml(
      R"(<object name="List"><object name="View"><Panel clipping="Soft" baseClip="0 0 100 100"/><ScrollView/>
    <Widget name="board" at="0 50" pivot="Top" width="100" height="100"><Widget name="element" pivot="Top" width="100" height="20"/></Widget>
    </object></object>)");
  // Must be declared after node, since members are initialised in that order and this one looks up
  // its row there.
  TableView::ScrollList list{node->Find("View/board/element")};
};

TEST_F(Lists, NotifyWhenTheLastRowIsInView) {
  int told = 0;
  list.enterbottomdownEvent = [&] { ++told; };
  // Five rows of 20 just fill the view of 100, so the last is in view and the event comes once. A
  // sixth lies below it. An empty list also reports its end.
  for (auto [rows, bottom] : {std::pair(0, 1), {1, 1}, {5, 1}, {6, 0}}) {
    told = 0;
    list.setData(rows);
    EXPECT_EQ(std::ssize(list.GetAllElement()), rows);
    EXPECT_EQ(told, bottom) << rows;
  }
}

TEST_F(Lists, MayHaveRowsOfDifferentHeights) {
  int asked = 0;
  // Even rows are 20 high and odd ones 60, so each pair takes 80. Row 3 begins at 20 + 60 + 20 =
  // 100.
  list.setCellType(TableView::CellType::DiffHeight, [&](int row) { return ++asked, row % 2 ? 60 : 20; });
  list.setData(1000);
  EXPECT_EQ(asked, 1000) << "once for each row";
  auto shown = [&] {
    std::map<int, float> rows;
    for (auto& cell : list.GetAllElement()) rows[cell->slot] = cell->root->LocalPosition().y;
    return rows;
  };
  EXPECT_LT(shown().size(), 8u);
  EXPECT_EQ(shown()[3], -100);
  // The pane moves up while its clip offset moves down by the same amount. Row 500 follows 250
  // pairs of 80, so it begins at 20000, and row 501 another 20 below.
  list.SetProgress({{0, 40 * 500, 0}, {0, -40 * 500}});
  Frames(2);
  EXPECT_EQ(shown().count(3), 0u);
  EXPECT_EQ(shown()[501], -40 * 500 - 20);
}

TEST_F(Lists, KeepTheirPositionWithoutAGapWhenRowsAreRemoved) {
  constexpr float kPlace = 900;  // scroll position at the end of fifty rows
  // Fifty rows end at 50 * 20 - 100 = 900. Ten rows allow only 200 - 100 = 100, and three do not
  // fill the view, so the list must go back to 0.
  const struct {
    int rows;
    float place;
  } cases[] = {{60, kPlace}, {50, kPlace}, {10, 100}, {3, 0}};
  for (auto& [rows, place] : cases) {
    list.setData(50);
    list.SetProgress({{0, kPlace, 0}, {0, -kPlace}});
    list.Refill(rows, {});
    EXPECT_NEAR(-list.GetProgress().paneloffset.y, place, kSoftEdge) << rows;
  }
}

// With two entries per row, an odd number added above moves each entry to the other column.
TEST_F(Lists, KeepTheirPositionWhenRowsAboveChange) {
  for (const int inRow : {1, 2}) {
    std::vector<int> entries(100 * inRow);
    std::iota(entries.begin(), entries.end(), 1000);
    // Whole rows only: while the count is odd with two in a row, the division leaves out the last
    // entry, as 205 entries give 102 rows.
    auto fill = [&] { list.Refill(static_cast<int>(std::ssize(entries)) / inRow, {}); };
    auto place = [&](int entry) {  // returns an entry's distance from the view's top
      const auto at = std::ranges::find(entries, entry) - entries.begin();
      return static_cast<float>(at / inRow * 20) + list.GetProgress().paneloffset.y;
    };
    // Identity comes from the entry's value, not its index, which lets the list find a row again
    // after a change. The 0 for an index past the end matches no entry used here.
    list.KnowEntriesBy([&](int i) { return i < std::ssize(entries) ? entries[i] : 0; }, inRow);
    auto cellOf = [&](int entry) {
      for (auto& cell : list.GetAllElement())
        if (std::ranges::count(cell->entries, entry)) return cell->root.get();
      return static_cast<Node*>(nullptr);
    };
    list.setData(100);
    fill();
    const Node* first = cellOf(1000);
    entries.insert(entries.begin(), 2 * inRow, 1);
    fill();
    // At the very top the list does not follow its old first row but shows the new ones, and
    // reuses the node that was there.
    EXPECT_LE(place(1), kSoftEdge) << "she is at the top, and sees who is new";
    EXPECT_EQ(cellOf(1), first) << "a second tap feels other words under it";

    list.SetProgress({{0, 205, 0}, {0, -205}});
    const int read = entries[12 * inRow];
    // Row 12 begins at 240, so at an offset of -205 the entry is 35 below the view's top. Each
    // later change must keep that 35.
    const float before = place(read);
    const Node* underHerFinger = cellOf(read);
    auto expectInPlace = [&](const char* after) {
      fill();
      // With two in a row, entries may be paired anew and land in another node, so the node is
      // compared only for single columns.
      if (inRow == 1) EXPECT_EQ(cellOf(read), underHerFinger) << after;
      EXPECT_EQ(place(read), before) << after << ", " << inRow << " in a row";
    };
    for (int i = 0; i < 2 * inRow; ++i) {
      entries.insert(entries.begin(), 2 + i);
      fill();
    }
    expectInPlace("some came one by one");
    entries.insert(entries.begin(), 30 * inRow, 5);
    expectInPlace("many came at once");
    entries.erase(entries.begin(), entries.begin() + 20 * inRow);
    expectInPlace("many went");
    // The entry moved is the one a row below the entry being read, so a visible neighbour vanishes
    // while the entry itself keeps its index.
    std::swap(entries[0], *std::ranges::find(entries, read + inRow));
    expectInPlace("one of those that she reads went to the top");
  }
}

TEST_F(Lists, KeepVisibleRowsStillWhenOneLeavesAndAnotherArrives) {
  std::vector<int> entries(100);
  std::iota(entries.begin(), entries.end(), 1000);
  list.KnowEntriesBy([&](int i) { return entries[i]; });
  list.setData(100);
  list.SetProgress({{0, 205, 0}, {0, -205}});
  entries.erase(entries.begin() + 12);  // removes a visible row
  list.Refill(99, {});
  // Row 12 lay below the first visible rows, so its removal moves nothing. The arrival at the
  // front then pushes all down by one row, and the offset follows from -205 to -225.
  EXPECT_EQ(list.GetProgress().paneloffset.y, -205);
  entries.insert(entries.begin(), 1);
  list.Refill(100, {});
  EXPECT_EQ(list.GetProgress().paneloffset.y, -225);
}

// Simulates friends who sign out one by one: each moves to the end of the list.
TEST_F(Lists, KeepTheirPositionWhileVisibleRowsLeaveOneByOne) {
  for (const int inRow : {1, 2}) {
    std::vector<int> entries(100 * inRow);
    std::iota(entries.begin(), entries.end(), 1000);
    list.KnowEntriesBy([&](int i) { return entries[i]; }, inRow);
    list.setData(100);
    list.SetProgress({{0, 205, 0}, {0, -205}});
    for (int i = 0; i < 20 * inRow; ++i) {
      const auto first = entries.begin() + 10 * inRow;  // a visible entry
      // The count stays at 100 while a visible entry jumps to the end. A list that followed that
      // entry would be carried to the bottom, so it has to hold on to one that stayed; a drift of
      // one row is allowed.
      std::rotate(first, first + 1, entries.end());
      list.Refill(100, {});
      EXPECT_NEAR(list.GetProgress().paneloffset.y, -205, 20) << i << ", " << inRow << " in a row";
    }
  }
}

}  // namespace
