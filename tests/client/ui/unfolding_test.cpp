// Tests unfolding a phone, or resizing the client's window, while a window or list is open.
#include "engine/graphics/screen.hpp"
#include "engine/widgets/widgets.hpp"
#include "tests/client/full_bag.hpp"
#include "tests/client/playing.hpp"

using namespace Qm;

namespace {

struct ScreenResizing : Playing {
  // Returns the texts of visible cells in reading order.
  std::vector<std::string> VisibleCells(const std::string& cells) {
    // The key sorts cells from top to bottom, then from left to right. Heights are negated because
    // a greater y lies higher, and rounded in steps of 0.02 so that tiny differences within a row
    // cannot mix up its order: 0.5 becomes -25 and sorts before 0.3, which becomes -15.
    std::map<std::pair<float, float>, std::string> seen;
    for (Node* cell : WaitFor(cells)->Children()) {
      const auto widget = cell->GetInChildren<Widget>();
      // A cell cut by the view's edge counts only while its centre is inside the panel around it.
      if (!cell->Active() || !widget || !Panel::Of(cell->Parent())->IsInside(widget->WorldCenter())) continue;
      std::string& says = seen[{-std::round(cell->Position().y * 50), cell->Position().x}];
      if (cell->name.starts_with("Choice")) says = cell->name;  // the bag's cells show only pictures
      for (auto* label : cell->AllInChildren<Label>()) says += ' ' + label->Text();
    }
    std::vector<std::string> all;
    for (auto& [at, says] : seen) all.push_back(says);
    return all;
  }
};

}  // namespace

TEST_F(ScreenResizing, ListsKeepTheirPositionWhenTheScreenIsResized) {
  server.Do([&] { FillTheBag(server, usersn); });
  for (std::string cells :
       {"BagWindow/Right/Page/Things/View/Grid", "ShopWindow/Right/Shelves/Goods/View/Cells"}) {
    Open(cells.substr(0, cells.find('/')));
    if (cells.starts_with("Bag")) Tap("BagWindow/Right/Page/Extras");
    Seconds(2);
    auto* view = WaitFor(cells)->GetInParents<ScrollView>().get();
    const Vector2 middle = PointOf(view->node);
    for (int drags : {3, 50}) {  // 50 drags reach the end of the list
      // The loop variable itself counts down, and the second round starts where the first left the
      // list, so the sizes are tried after 3 drags and again after 50 more.
      for (; drags; --drags) Drag(middle, middle + Vector2(0, 250), 0.1), Seconds(1);
      Shot("before");
      const auto before = VisibleCells(cells);
      for (auto [width, height] : {std::pair(1600, 720), {2200, 900}, {1024, 768}, {960, 640}}) {
        Screen::SetSize(width, height);
        Seconds(1);
        Shot("after");
        // The first visible cell must survive each size. The whole set is compared only after the
        // last size, 960 by 640.
        EXPECT_TRUE(std::ranges::count(VisibleCells(cells), before.front()))
            << before.front() << " at a width of " << width;
        EXPECT_FALSE(view->RestrictWithinBounds(false)) << "no gap at its end";
      }
      EXPECT_EQ(VisibleCells(cells), before) << "folded again, as it was";
    }
  }
}

TEST_F(ScreenResizing, AMenuClosesWhenTheScreenIsResized) {
  Lua("Qm.UIManager.OpenWindow('PopupMenuWindow', { Vector2(600, 300), { MenuButton { _name = 'Greet' } } "
      "})");
  WaitFor("PopupMenuWindow");
  Seconds(1);
  EXPECT_TRUE(Sees("PopupMenuWindow"));
  Screen::SetSize(1600, 720);
  Seconds(0.5);
  EXPECT_FALSE(Sees("PopupMenuWindow"));
}

TEST_F(ScreenResizing, PresentsStayAtTheBottomAndFillTheirShelf) {
  const std::string board = "PresentWindow/Mask/Board/";
  Open("PresentWindow");
  Seconds(1);
  const Vector2 middle = PointOf(WaitFor(board + "item_list"));
  Drag(middle, middle - Vector2(100, 0));
  // Screen points depend on the resolution; the factor turns them into interface units, which can
  // be compared from one screen size to the next.
  const auto height = [&] {
    return PointOf(WaitFor(board + "Background/Page")).y * InterfaceRoot::PixelSize();
  };
  const float before = height();
  for (auto [width, screenHeight] : {std::pair(1600, 720), {1024, 768}}) {
    Screen::SetSize(width, screenHeight);
    Seconds(0.5);
    EXPECT_NEAR(height(), before, 1) << width;
    EXPECT_NEAR(WaitFor(board + "item_list")->Need<Panel>()->WorldCorners()[0].x,
                WaitFor(board + "Shelf")->Need<Widget>()->WorldCorners()[0].x, 0.01f)
        << "also when she has scrolled";
    // At 1600 by 720 this probes (800, 715), five pixels from the screen's edge, where something
    // of the window must still be topmost.
    EXPECT_TRUE(InterfaceCamera::TopMost({width / 2, screenHeight - 5})->IsBelow(WaitFor("PresentWindow")));
  }
}
