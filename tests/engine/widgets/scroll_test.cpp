/*
 * Drives a scroll view with simulated touches and checks where its content ends up. The fixture
 * stacks twenty rows, each 50 high, in a hard-clipped panel of 400 by 300, so the content is 1000
 * high and can scroll by 700. Scrolling moves the view's node while the panel's clip offset moves
 * the opposite way. Tests swipe, usually end the touch themselves, run frames until momentum or
 * spring-back has settled, and then compare offsets, clicks and events.
 */
#include "tests/engine/widgets/interface_fixture.hpp"

struct ScrollTest : InterfaceTest {
  void SetUp() override {
    InterfaceTest::SetUp();
    auto* node = new Node("list", camera);
    panel = node->Add<Panel>();
    panel->SetDepth(1);
    panel->SetClipping(Clipping::Hard);
    panel->SetClipSoftness({0, 0});
    panel->SetBaseClip({0, 0, 400, 300});
    view = node->Add<ScrollView>();
    // Row i is centred at 125 - 50 * i, so row 0 spans 100 to 150 and touches the view's top edge,
    // and row 4 is centred at -75.
    for (int i = 0; i < 20; ++i)
      rows.push_back(AddRectangle(node, std::to_string(i), {0, 125 - i * 50}, 400, 50, true));
    Frame(2);
  }
  // An image has four vertices, so the vertices of the shown batches divided by four give the
  // number of images drawn.
  static std::size_t CountDrawnImages() {
    std::size_t vertices = 0;
    for (auto* batch : Batch::All())
      if (batch->shown) vertices += batch->vertices.size();
    return vertices / 4;
  }
  float ScrollOffset() const { return view->node->LocalPosition().y; }
  // Moves in four equal steps, so Swipe(-100, 100) passes -50, 0, 50 and 100. The finger stays
  // down afterwards: callers send Ended themselves and can check the offset before momentum sets
  // in.
  void Swipe(float from, float to) {
    Touch(TouchPhase::Began, {0, from});
    for (int i = 1; i <= 4; ++i)
      Touch(TouchPhase::Moved, {0, from + (to - from) * static_cast<float>(i) / 4});
  }
  Panel* panel;
  ScrollView* view;
  std::vector<Image*> rows;
};

TEST_F(ScrollTest, ADragScrollsAndNeverClicks) {
  std::vector<std::string> clicks, events;
  for (auto* row : rows)
    Listener::Get(row->node)->onClick.Add([&](Node* node) { clicks.push_back(node->name); });
  view->onDragStarted.Add([&] { events.push_back("started"); });
  view->onDragFinished.Add([&] { events.push_back("finished"); });
  view->onStoppedMoving.Add([&] { events.push_back("stopped"); });
  Tap({0, 125});
  EXPECT_EQ(clicks, std::vector<std::string>{"0"});
  // Six rows of 50 fill the height of 300; the limit leaves room for one more.
  EXPECT_LE(CountDrawnImages(), 7u) << "only rows in view are drawn";

  Swipe(-100, 100);
  EXPECT_NEAR(ScrollOffset(), 200, 1);
  // The clip offset cancels the node's movement of 200, which keeps the clipped area in place on
  // the screen.
  EXPECT_NEAR(panel->ClipOffset().y, -200, 1);
  EXPECT_EQ(panel->WorldCorners()[1], (root->Find("Camera")->ToWorld({-200, 150, 0})))
      << "the view itself stays";
  Touch(TouchPhase::Ended, {0, 100});
  Frame(200);
  EXPECT_EQ(clicks.size(), 1u);
  EXPECT_EQ(events, (std::vector<std::string>{"started", "finished", "stopped"}));
  EXPECT_GT(ScrollOffset(), 200) << "the momentum carries it further";
  EXPECT_FALSE(view->IsMoving());

  view->ResetPosition();
  Swipe(-100, 0);
  Touch(TouchPhase::Ended, {0, 0});
  Tap({0, 0});  // the tap stops the list without a click
  EXPECT_EQ(clicks.size(), 1u);
  EXPECT_EQ(view->CurrentMomentum(), Vector2(0));

  // A row outside the view takes no touch.
  Tap({0, 170});
  // The list is scrolled by about 100 here, so a row does lie at 170, but that is above the view's
  // edge at 150.
  EXPECT_EQ(clicks.size(), 1u);
}

TEST_F(ScrollTest, ATapMaySlipFurtherAcrossTheListThanAlongIt) {
  int clicks = 0;
  Listener::Get(rows[4]->node)->onClick.Add([&](Node*) { ++clicks; });
  const Vector2 place(0, -75);
  // None of the slips leaves row 4, which spans -100 to -50, so the distance alone decides.
  // Across, 20 still counts as a tap and 26 does not; along the list, 8 does and 12 does not,
  // whatever the slip across.
  for (auto& [slip, isTap] : {std::pair(Vector2(20, 0), true),
                              {Vector2(-15, 8), true},
                              {Vector2(26, 0), false},
                              {Vector2(0, 12), false},
                              {Vector2(14, 12), false}}) {
    clicks = 0;
    WaitForTouches();
    Touch(TouchPhase::Began, place);
    Touch(TouchPhase::Moved, place + slip);
    Touch(TouchPhase::Ended, place + slip);
    EXPECT_EQ(clicks, isTap) << slip.x << ", " << slip.y;
    // Lets any momentum run out before the reset, so that row 4 lies under the touch again for the
    // next case.
    Frame(100);
    view->ResetPosition();
  }
}

TEST_F(ScrollTest, AFlickHasMomentumAtLowFrameRates) {
  // Advances the clock and the world by the same eighth of a second, as at eight frames per
  // second.
  const auto frame = [] {
    constexpr double kEighth = 1.0 / 8;
    Time::Turn(kEighth);
    World::Frame(kEighth);
  };
  // The finger moves in a single frame and is lifted in the next at the same place, so the
  // momentum has to outlast a frame without movement.
  for (const auto& [phase, y] :
       {std::pair(TouchPhase::Began, 0.0f), {TouchPhase::Moved, 40.0f}, {TouchPhase::Ended, 40.0f}}) {
    Input::PostTouch(0, phase, ToPixels({0, y}));
    frame();
  }
  const float released = ScrollOffset();
  frame();
  EXPECT_GT(ScrollOffset(), released + 10);
}

TEST_F(ScrollTest, ADragScrollsRowsThatTakeNoTaps) {
  // Without their colliders the rows take no touch themselves, yet a drag over them must still
  // reach the view.
  for (auto* row : rows) DestroyNow(row->node->Get<BoxCollider>());
  auto* behind = new Node("behind", camera);
  behind->Add<Panel>();
  auto* board = AddWidget<Widget>(behind, "board", {0, 0}, 500, 400, true);
  int clicks = 0;
  Listener::Get(board->node)->onClick.Add([&](Node*) { ++clicks; });
  Swipe(-100, 100);
  EXPECT_NEAR(ScrollOffset(), 200, 1);
  Touch(TouchPhase::Ended, {0, 100});
  // The list has to come to rest first, since a tap on a moving list stops it without a click.
  Frame(200);
  Tap({0, 0});
  EXPECT_EQ(clicks, 1) << "a tap still goes to the board";
  view->ResetPosition();
  behind->Get<Panel>()->SetDepth(2);  // the panel behind now covers the list
  Frame();
  Swipe(-100, 100);
  EXPECT_NEAR(ScrollOffset(), 0, 1);
  Touch(TouchPhase::Ended, {0, 100});
}

TEST_F(ScrollTest, AnOverscrolledListReturnsEvenIfThePressedRowIsGone) {
  Swipe(100, -100);  // swipes beyond the list's start
  // Destroyed while the finger is still down, so the release can no longer go through this row.
  DestroyNow(rows[0]->node);
  Touch(TouchPhase::Ended, {0, -100});
  Frame(100);
  EXPECT_NEAR(view->GetPosition().y, 0, 0.01);
}

TEST_F(ScrollTest, TheContentStaysWithinTheView) {
  Swipe(100, -100);  // swipes beyond the list's start
  EXPECT_LT(ScrollOffset(), -50);
  Touch(TouchPhase::Ended, {0, -100});
  Frame(60);
  EXPECT_NEAR(ScrollOffset(), 0, 1);
  view->SetPosition(0, 1);
  // The end of the list is at 1000 - 300 = 700.
  EXPECT_NEAR(ScrollOffset(), 700, 1);
  EXPECT_NEAR(view->GetPosition().y, 1, 1e-3);
  view->ResetPosition();
  EXPECT_NEAR(ScrollOffset(), 0, 1);

  // Three rows remain, 150 high in a view of 300. The bounds are invalidated before the position
  // is set, so that it is worked out from these rows.
  for (std::size_t i = 3; i < rows.size(); ++i) rows[i]->node->SetActive(false);
  view->InvalidateBounds();
  view->SetPosition(0, 1);
  EXPECT_NEAR(ScrollOffset(), 0, 1) << "short content rests at the top";
}

TEST_F(ScrollTest, TheFirstRowStartsBelowTheSoftEdge) {
  panel->SetClipSoftness({2, 6});
  view->ResetPosition();
  // The softness of 6 applies to the upper and lower edges, so the list starts 6 lower, with its
  // top at 144 instead of 150.
  EXPECT_NEAR(ScrollOffset(), -6, 0.1) << "else its upper edge is faded away";
  Swipe(100, -100);
  Touch(TouchPhase::Ended, {0, -100});
  Frame(100);
  EXPECT_NEAR(ScrollOffset(), -6, 1) << "also after a drag";
  // Six rows are exactly as high as the view, and then no room is added for the soft edge.
  for (std::size_t i = 6; i < rows.size(); ++i) rows[i]->node->SetActive(false);
  view->InvalidateBounds();
  view->ResetPosition();
  EXPECT_NEAR(ScrollOffset(), 0, 0.1) << "what fits exactly loses nothing at its end";
}

TEST_F(ScrollTest, TheScrollBarAndTheListFollowEachOther) {
  auto* groove = AddWidget<Widget>(camera, "bar", {230, 0}, 12, 300, true);
  auto* handle = AddWidget<Widget>(groove->node, "handle", {0, 0}, 12, 300);
  auto* bar = groove->node->Add<ScrollBar>();
  bar->SetDirection(BarDirection::TopToBottom);
  bar->SetForeground(handle);
  view->verticalBar = bar;
  Frame();
  view->Start();
  // The bar shows 300 of 1000, a share of 0.3, and the handle takes that share of the groove: 0.3
  // * 300 = 90.
  EXPECT_NEAR(bar->BarSize(), 0.3, 1e-3);
  EXPECT_NEAR(handle->Height(), 90, 1);
  view->SetPosition(0, 0.5f);
  EXPECT_NEAR(bar->Value(), 0.5, 1e-3);
  EXPECT_NEAR(handle->node->LocalPosition().y, 0, 1);
  Frame();
  // One unit above the groove's lower end at -150, which takes the list to its end.
  Tap({230, -149});
  EXPECT_NEAR(ScrollOffset(), 700, 1);
}

TEST_F(ScrollTest, AShortListHidesItsScrollBarFromTheStart) {
  auto* groove = AddWidget<Widget>(camera, "bar", {230, 0}, 12, 300);
  view->verticalBar = groove->node->Add<ScrollBar>();
  // A single row of 50 fits into the view, so there is nothing to scroll and the bar becomes fully
  // transparent.
  for (auto* row : rows) row->node->SetActive(row == rows.front());
  view->ResetPosition();
  EXPECT_EQ(groove->Alpha(), 0);
}
