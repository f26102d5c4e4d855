/*
 * Opens a gallery window and works it with taps and drags, as a player would, then reads the
 * outcome from the nodes on screen. WindowGallery opens the window for each test, and the structs
 * derived from it first tap a tab, so their tests begin on the right page. Where a control answers
 * with a tip, VisibleTips turns the tips on screen into one string to compare. Much of what is
 * checked is animated, so the waits between steps matter: some let a movement finish, others catch
 * it halfway.
 */
#include "client/config/data_manager.hpp"
#include "client/ui/boxes/message_boxes.hpp"
#include "client/ui/lists/scroll_view_loop.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "client/ui/overlay/trotting_horse_lamp.hpp"
#include "tests/client/ui/stage.hpp"

using Qm::UIManager;

namespace {

// The gallery is a window made by scripts alone.
struct WindowGallery : Stage {
  WindowGallery() {
    UIManager::OpenWindow("WindowGallery");
    Frames(3);
  }
  void TapBox(const std::string& name) { Tap("WindowGallery/Pages/Boxes/" + name); }
};

TEST_F(WindowGallery, ShowsEveryMessageBox) {
  Shot("gallery_boxes");
  // Each button is paired with the node that dismisses its box. The same path proves both that the
  // box opened, since it gets tapped, and that it has gone afterwards.
  for (auto [button, window] : {std::pair("Notice", "MessageBoxWindow/Mask/Background/OKOne"),
                                {"Question", "MessageBoxWindow/Mask/Background/OK"},
                                {"CountDown", "MessageBoxCountDownWindow/Mask/Background/OK"},
                                {"Above", "MessageBoxWindow2/Mask/Background/OKOne"},
                                {"Price", "MessageBoxChatSettingWindow/Mask/Background/OK"},
                                {"Short", "MessagePersonalTip/Button"},
                                {"Quit", "QuitAppWindow/Mask/Background/Cancel"}}) {
    TapBox(button);
    Seconds(0.4);
    Shot(std::string("gallery_") + button);
    Tap(window);
    Seconds(0.4);
    EXPECT_FALSE(World::Find(std::string("NormalUI/Camera/") + window)) << button;
  }
}

TEST_F(WindowGallery, MenuRunsTheChosenEntryAndClosesOnATapOutside) {
  TapBox("Menu");
  Seconds(0.2);
  Shot("gallery_menu");
  const std::string grid = "PopupMenuWindow/Container/BL/BG/Grid/";
  EXPECT_EQ(Text(grid + "btn_01"), "Invite");
  Tap(grid + "btn_01");
  Seconds(0.3);
  EXPECT_FALSE(UIManager::GetWindow("PopupMenuWindow")->IsOpen());
  EXPECT_EQ(Text("/TopUI/Tips/Tip(Clone)"), "Invite Noor");
  TapBox("Menu");
  Tap(Vector2(900, 40));
  EXPECT_FALSE(UIManager::GetWindow("PopupMenuWindow")->IsOpen()) << "a tap beside it closes it";
  // The bar belongs to the top layer and not to the menu's window, so a tap there is a separate
  // way to close the menu.
  TopUI::Instance().Show({TopName::Riches});
  TapBox("Menu");
  Tap(PointOf(Find("/TopUI/Riches/Riches/Gold")));
  EXPECT_FALSE(UIManager::GetWindow("PopupMenuWindow")->IsOpen()) << "and one on the bar above";
}

TEST_F(WindowGallery, MenuStaysOnTheScreen) {
  constexpr float kTop = InterfaceRoot::kHeight;
  // The expected heights are 16 plus 56 per entry: 184 for three and 520 for nine. The menu hangs
  // down from the finger if there is room, as at 500. At 40 it would leave the screen, so it
  // stands on the finger instead. Nine entries at 300 fit neither way and are set against the top
  // edge. A finger at 900 puts the menu on its left side.
  for (auto [finger, entries, right, bottom] : {std::tuple(Vector2(50, 500), 3, true, 500 - 184.f),
                                                {{50, 40}, 3, true, 40.f},
                                                {{900, 100}, 3, false, 100.f},
                                                {{50, 300}, 9, true, kTop - 520}}) {
    UIManager::OpenWindow("PopupMenuWindow", {finger, std::vector<MenuButton>(entries)});
    const auto menu = Find("PopupMenuWindow/Container/BL/BG")->Get<Sprite>();
    const Vector2 size = menu->LocalSize(), place(menu->node->LocalPosition());
    EXPECT_EQ(place.x, right ? finger.x + 10 : finger.x - size.x - 10);
    EXPECT_EQ(place.y, bottom) << entries;
    UIManager::CloseWindow("PopupMenuWindow");
    Seconds(0.3);
  }
}

// Returns the texts of the visible tips, the lowest first.
std::string VisibleTips() {
  std::map<float, std::string> tips;
  // The map sorts by height. Tips at the same height are joined under one key, so an overlap still
  // shows in the result.
  for (Node* tip : World::Find("/TopUI/Tips")->Children())
    if (tip->Active()) tips[tip->LocalPosition().y] += tip->GetInChildren<Label>()->Text() + " ";
  std::string all;
  for (auto& [height, text] : tips) all += text;
  return all;
}

TEST_F(WindowGallery, TipsStackUpAndRepeatsShowOnce) {
  TapBox("Tips");
  std::vector<std::string> seen;
  for (int i = 0; i < 90; ++i) {
    Frames(1);
    if (i == 9) Shot("gallery_tips");
    // Only changes are recorded, so the test checks the order of states without depending on how
    // many frames each one lasts.
    if (auto now = VisibleTips(); seen.empty() || seen.back() != now) seen.push_back(now);
  }
  // A new tip comes in at the bottom and lifts the others, so the newest is read first; the oldest
  // leaves first.
  EXPECT_EQ(seen,
            (std::vector<std::string>{"One ", "Two One ", "Three Two One ", "Three Two ", "Three ", ""}));

  int gone = 0;
  // This tip would end after half a second, but HideTip takes it away earlier. The wait of three
  // seconds below is long enough for a stray callback to show up.
  TopUI::Instance().ShowTip("a", 0.5f, VoidCallBack([&] { ++gone; }));
  TopUI::Instance().ShowTip("b");
  Frames(3);
  TopUI::Instance().HideTip();
  TopUI::Instance().ShowTip("c");
  Frames(1);
  EXPECT_EQ(VisibleTips(), "c ") << "at once, when nothing is in its way";
  Seconds(3);
  EXPECT_EQ(gone, 0) << "a tip that was taken away tells nobody";

  seen.clear();
  for (int i = 0; i < 90; ++i) {
    // The same text is asked for at frames 0, 5 and 10, while the first tip is still up. A second
    // copy would appear in the record as "Not yet Not yet ".
    if (i % 5 == 0 && i < 15) TopUI::Instance().ShowTip("Not yet");
    Frames(1);
    if (auto now = VisibleTips(); seen.empty() || seen.back() != now) seen.push_back(now);
  }
  EXPECT_EQ(seen, (std::vector<std::string>{"Not yet ", ""})) << "it does not push itself away";
}

TEST_F(WindowGallery, BannerShowsItsMessageAndThenOnlyTheLatest) {
  auto row = std::make_shared<Qm::BannerInfo>();
  row->type = Qm::HENGFU_TYPE::HENGFU_SYSTEM_GM;
  row->ui = "banner_news";
  row->color = "#fff4df";
  row->outline = "#0d6f68";
  DataManager::Instance()._bannerInfoDatas->LoadList({Value(row)});
  const std::string board = "/TopUI/TrottingHorseLamp/Board";
  EXPECT_FALSE(World::Find(board));
  TapBox("Banner");
  Seconds(5);
  Shot("gallery_banner");
  EXPECT_TRUE(World::Find(board));
  const auto lamp = TrottingHorseLamp::Ins();
  // Both arrive while the first banner is still running. The second replaces the first in waiting,
  // so "late" is never the current content when the banner is looked at again.
  lamp->AddContent(std::make_shared<HorseLampMsg>(HorseLampMsg{1, "late"}));
  lamp->AddContent(std::make_shared<HorseLampMsg>(HorseLampMsg{2, "later"}));
  Seconds(20);
  EXPECT_EQ(lamp->mCurrentContent, "later") << "only the latest message waits";
  Seconds(30);
  EXPECT_FALSE(World::Find(board));

  lamp->SetHide(true);
  // A message that comes while the lamp is hidden is dropped and does not appear once it is shown
  // again.
  lamp->AddContent(std::make_shared<HorseLampMsg>(HorseLampMsg{3, "unseen"}));
  lamp->SetHide(false);
  Frames(3);
  EXPECT_FALSE(lamp->Visible()) << "it waits for the next message";
  // Each pair of digits is one channel, and a pair that is missing or unreadable counts as 1. So
  // "zz00" gives red 1 from the bad pair, green 0, and blue and alpha 1, while 80 as the fourth
  // pair is 128 / 255.
  for (auto [text, color] : {std::pair("FF0000", Color{1, 0, 0, 1}),
                             {"FF000080", {1, 0, 0, 128 / 255.0f}},
                             {"", {1, 1, 1, 1}},
                             {"zz00", {1, 0, 1, 1}}})
    EXPECT_EQ(TrottingHorseLamp::ConverStr2Color(text), color) << text;
}

struct GalleryLists : WindowGallery {
  // The base constructor has already opened the gallery and run its frames, so the tab is there to
  // be tapped.
  GalleryLists() {
    Tap("WindowGallery/Tabs/Lists");
    Seconds(0.5);
  }
  const std::string lists = "WindowGallery/Pages/Lists/";
};

TEST_F(GalleryLists, ShowOnlyRowsNearTheView) {
  Shot("gallery_lists");
  Node* board = Find(lists + "Long/View/Board");
  auto numbers = [&] {
    std::set<int> rows;
    for (Node* row : board->Children())
      if (row->Active() && row->LocalScale().x > 0)
        rows.insert(*ToNumber<int>(row->Find("Name")->Get<Label>()->Text().substr(7)));
    return rows;
  };
  // Row 1 begins at the board's own height and each further row 60 lower. A row is in view if any
  // part of it lies between -242 and 242, which at most ten rows can do at once.
  auto inView = [&](int row) {
    const float top =
        board->LocalPosition().y + board->Parent()->LocalPosition().y - 60 * static_cast<float>(row - 1);
    return top > -242 && top - 60 < 242;
  };
  const Vector2 middle = PointOf(Find(lists + "Long"));
  // The rows are checked before each drag, so the list is seen at its start and at rest after the
  // first two swings. The result of the third is judged by the row numbers below.
  for (int swing = 0; swing < 3; ++swing) {
    const auto rows = numbers();
    for (int row = 1; row < 200; ++row)
      if (inView(row)) EXPECT_TRUE(rows.contains(row)) << row;
    EXPECT_LE(rows.size(), 11u);
    Drag(middle, middle + Vector2(0, 400), 0.1);
    Seconds(2.5);
  }
  EXPECT_GE(*numbers().begin(), 20);
  EXPECT_LE(board->ChildCount(), 14) << "rows that left the view serve again";
}

TEST_F(GalleryLists, LoopingItemsAreCreatedAsTheyComeIntoView) {
  Node* items = Find(lists + "Loop/View/Items");
  const auto count = [&] {
    return std::count_if(items->Children().begin(), items->Children().end(),
                         [](Node* n) { return n->Active(); });
  };
  EXPECT_EQ(items->Child(0)->name, "item_000");
  const auto before = count();
  EXPECT_LT(before, 16);
  const Vector2 middle = PointOf(Find(lists + "Loop"));
  for (int i = 0; i < 8; ++i) Drag(middle, middle + Vector2(0, 120)), Seconds(1);
  Shot("gallery_loop_end");
  EXPECT_LT(count(), 20);
  bool last = false;
  // Forty items at three to a line need fourteen lines, so the last one lies 13 * 110 below the
  // first.
  for (Node* item : items->Children()) last |= item->Active() && item->LocalPosition().y == -110.0f * 13;
  EXPECT_TRUE(last) << "all forty have come into view";
}

TEST_F(GalleryLists, LoopingItemsAppearAsFastAtALowFrameRate) {
  const auto loop = Find(lists + "Loop/View")->Get<UIScrollViewLoop>();
  Seconds(1);
  const auto all = loop->itemsList.size();
  const auto start = loop->GetScrollPosition();
  // Jumping to the end and back empties the view down to one item, which makes the list create the
  // others anew.
  loop->ScrollTo({loop->Count() - 1});
  loop->ScrollTo(start);
  EXPECT_EQ(loop->itemsList.size(), 1u);
  // Five long frames make half a second. Items must therefore appear by the time that has passed,
  // not at a fixed number per frame.
  Frames(5, 0.1);
  EXPECT_EQ(loop->itemsList.size(), all);
}

TEST_F(GalleryLists, SlidesSnapIntoPlaceAndAdvanceAutomatically) {
  // Returns the slide whose centre is within two pixels of the view's centre, or -1 while the
  // slides are between two places.
  auto shown = [&] {
    for (int i = 0; i < 3; ++i) {
      Node* cell = Find(lists + "Slides/View/Cells/Cell" + std::to_string(i));
      if (std::abs(PointOf(cell).x - PointOf(Find(lists + "Slides")).x) < 2) return i;
    }
    return -1;
  };
  EXPECT_EQ(shown(), 0);
  Tap(lists + "Slides/Forward");
  Seconds(2);
  EXPECT_EQ(shown(), 1);
  const Vector2 middle = PointOf(Find(lists + "Slides"));
  Drag(middle, middle - Vector2(160, 0));
  Seconds(2);
  Shot("gallery_slides");
  EXPECT_EQ(shown(), 2);
  // No touch happens here, so the change comes from the timer. Slide 2 is the last, and the next
  // step goes back to 1 instead of jumping to 0.
  Seconds(6.5);
  EXPECT_EQ(shown(), 1) << "it turns back at the end";
}

struct GalleryTexts : WindowGallery {
  GalleryTexts() {
    Tap("WindowGallery/Tabs/Texts");
    Seconds(0.5);
  }
  const std::string texts = "WindowGallery/Pages/Texts/";
};

TEST_F(GalleryTexts, EmoticonsFlowWithTheTextAndLinksCanBeTapped) {
  Node* node = Find(texts + "Talk/Label");
  const auto label = node->Get<Label>();
  EXPECT_EQ(node->ChildCount(), 5);
  for (Node* symbol : node->Children()) EXPECT_EQ(Widget::BoundsOf(symbol, node)->height, 30);
  const Rect room = label->LocalRect();
  std::map<std::string, Vector2> links;  // URL -> a point in its link; "" -> a point beside the links
  // Probes the label every 6 units and keeps the last point found for each URL. Two keys must
  // result: the one link and the empty string for text beside it.
  for (float y = room.y; y < room.y + room.height; y += 6)
    for (float x = room.x; x < room.x + room.width; x += 6) {
      const Vector3 world = node->ToWorld({x, y, 0});
      links[label->UrlAt(world)] = Vector2(InterfaceCamera::For(node)->GetCamera()->WorldToScreen(world));
    }
  ASSERT_EQ(links.size(), 2u);
  Tap(links["noor"]);
  Frames(2);
  EXPECT_EQ(VisibleTips(), "You touched noor ");
  // Lets the first tip disappear, since the next comparison expects a single tip.
  Seconds(2);
  Tap(links[""]);
  Frames(2);
  EXPECT_EQ(VisibleTips(), "You touched the text ");
  // Two symbols share the first line and the third follows a line break, so the places show both
  // the spacing along a line and the step down to the next.
  label->SetText("[b]a[/b][:(3)][:(4)]\n[:(5)]b");
  Frames(2);
  std::vector<Vector2> places;
  for (Node* symbol : node->Children()) places.emplace_back(symbol->LocalPosition());
  ASSERT_EQ(places.size(), 3u);
  EXPECT_EQ(places[0].y, places[1].y);
  EXPECT_GE(places[1].x - places[0].x, 30) << "side by side";
  EXPECT_LT(places[2].x, places[0].x);
  EXPECT_LE(places[2].y, places[0].y - 30) << "on the next line";

  const float left = label->LocalRect().x;
  label->SetPivot(Pivot::BottomRight);
  Frames(2);
  // Another pivot shifts the label's rectangle around its node. The symbols are children with
  // positions of their own, so they have to move by the same distance.
  EXPECT_NEAR(node->Child(0)->LocalPosition().x - places[0].x, label->LocalRect().x - left, 1)
      << "they go with their text";
}

TEST_F(GalleryTexts, DrumPickerSnapsToAnEntry) {
  const Vector2 drum = PointOf(Find(texts + "Drum"));
  Drag(drum, drum + Vector2(0, 90), 0.1);  // flicks the wheel
  std::string month;
  // The moment at which the wheel settles is not fixed, so the test looks after each frame, up to
  // 120 times, and stops at the first tip.
  for (int i = 0; i < 120 && month.empty(); ++i) Frames(1), month = VisibleTips();
  EXPECT_NE(month, "");
  EXPECT_NE(month, "June ");
  // The entry resting at exactly 0 must be the one that the tip named.
  for (Node* entry : Find(texts + "Drum/Scroll View")->Children())
    if (entry->Active() && entry->LocalPosition().y == 0 && entry->Get<Label>())
      EXPECT_EQ(entry->Get<Label>()->Text() + " ", month);
}

TEST_F(GalleryTexts, InputsHaveOneLineAndLongNewsScroll) {
  Tap(texts + "Say");
  Seconds(0.2);
  Tap(texts + "Say");
  Shot("gallery_texts");
  const auto input = Find(texts + "Input")->Get<InputField>();
  input->SetValue("one\nline\n");
  // Line breaks are taken out and not turned into spaces.
  EXPECT_EQ(input->Value(), "oneline");
  Node* news = Find(texts + "News/View");
  const float before = news->LocalPosition().x;
  Seconds(1);
  EXPECT_LT(news->LocalPosition().x, before);
  // The node drifts to the left while its clip moves to the right by the same amount, so their sum
  // stays at 0.
  EXPECT_EQ(news->Get<Panel>()->FinalClip().x + news->LocalPosition().x, 0) << "the view stays where it is";
}

struct GallerySwitches : WindowGallery {
  GallerySwitches() {
    Tap("WindowGallery/Tabs/Switches");
    Seconds(0.5);
  }
  const std::string page = "WindowGallery/Pages/Switches/";
};

TEST_F(GallerySwitches, SlideFlipAndPopWhenTapped) {
  Shot("gallery_switches");
  const auto thumb = [&] { return Find(page + "Slider/Thumb")->LocalPosition().x; };
  EXPECT_EQ(thumb(), 113);
  Tap(page + "Slider");
  Frames(2);
  EXPECT_EQ(VisibleTips(), "Off ");
  const float turning = thumb();
  EXPECT_LT(turning, 113);
  // Switches back on while the thumb is still sliding off. It must turn from its present place,
  // with 20 units of leeway, and not start again from the far end.
  Find(page + "Slider")->Get<Toggle>()->SetValue(true);
  Frames(1);
  EXPECT_GE(thumb(), turning - 20) << "it turns round where it is";
  Seconds(0.5);
  EXPECT_EQ(thumb(), 113);

  Tap(page + "Sound");
  EXPECT_FALSE(Sees(page + "Sound/On"));
  EXPECT_TRUE(Sees(page + "Sound/Off"));

  Tap(page + "Pop");
  Seconds(0.1);
  EXPECT_GT(Find(page + "Pop")->LocalScale().x, 1.02f);
  // The second tap finds the button enlarged. If that size were taken as its normal one, the
  // button would end up larger than 1.
  Tap(page + "Pop");  // taps again during the animation
  Seconds(0.6);
  EXPECT_NEAR(Find(page + "Pop")->LocalScale().x, 1, 1e-4);
}

TEST_F(GallerySwitches, MoveTheWalkerAndHideTheHintLater) {
  Tap(page + "Walk");
  Tap(page + "Brief");
  // Caught halfway: the walker is moving, hence the wide tolerance, and the hint is still there.
  // After 0.45 + 1.65 = 2.1 seconds the hint has gone and the walker rests at an exact place.
  Seconds(0.45);
  EXPECT_NEAR(Find(page + "Walker")->LocalPosition().x, -40, 20);
  EXPECT_TRUE(Sees(page + "Hint"));
  Seconds(1.65);
  EXPECT_FALSE(Sees(page + "Hint"));
  EXPECT_EQ(Find(page + "Walker")->LocalPosition(), Vector3(-130, -150, 0));
}

}  // namespace
