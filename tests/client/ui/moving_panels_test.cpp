/*
 * Checks panels that slide and follow paths, and the paged list that gathers items from a server.
 * The panel tests let time pass and compare positions along the way. The list tests play the
 * server themselves: the bag asks for a page through a callback, and the test hands pages back
 * late, twice, out of turn or shifted by other changes. The last test does this at random and
 * compares the result with the server's list.
 */
#include "client/ui/widgets/moving_panels.hpp"

#include <deque>
#include <random>

#include "client/ui/lists/additive_media_bag.hpp"
#include "tests/client/ui/stage.hpp"

namespace {

// `panel` is a Ref so that a test can still ask whether the panel exists after it was destroyed.
struct MovingPanels : Stage {
  Node* root = new Node("Panels");
  Ref<Node> panel = new Node("Panel", root);
  float X() const { return panel->LocalPosition().x; }
};

TEST_F(MovingPanels, SlideInAndAreDestroyedAfterSlidingOut) {
  MoveInterface slide(panel.get(), ChatUpdateHelper::GetInstance(root));
  slide.Enter();
  EXPECT_EQ(X(), 600);
  Frames(2);
  EXPECT_EQ(X(), 600) << "it waits until it is built";
  Seconds(0.2);
  EXPECT_GT(X(), 0);
  EXPECT_LT(X(), 400);
  Seconds(0.4);
  EXPECT_EQ(X(), 0);
  EXPECT_FALSE(slide.isbusy());
  slide.Leave();
  Seconds(0.3);
  EXPECT_LT(X(), -300);
  Seconds(0.3);
  EXPECT_FALSE(panel);
}

TEST_F(MovingPanels, FollowTheirPathAndReportItsEnd) {
  int finished = 0;
  const VoidCallBack done = [&] { ++finished; };
  // Each point has its own time. At 0.5 s the panel is halfway to 100, so at 50. At 1.25 s it is
  // halfway from 100 back to 50, so at 75. It reaches 50 after 1.5 s and rests there for the last
  // 0.5 s before the callback runs.
  MovePipeLine::Begin(panel.get(), {{0, 0, 0}, {100, 0, 0}, {50, 0, 0}}, {1, 0.5f, 0.5f}, done);
  Seconds(0.5);
  EXPECT_NEAR(X(), 50, 4);
  Seconds(0.75);
  EXPECT_NEAR(X(), 75, 8);
  Seconds(0.6);
  EXPECT_EQ(finished, 0) << "it rests at the last point";
  EXPECT_EQ(X(), 50);
  Seconds(0.3);
  EXPECT_EQ(finished, 1);
  // With a single point there is no way to go, so the callback runs during the call and the panel
  // is not even moved to that point.
  MovePipeLine::Begin(panel.get(), {{0, 0, 0}}, {1, 2}, done);  // an empty path ends at once
  EXPECT_EQ(finished, 2);
  EXPECT_EQ(X(), 50);
}

TEST(AdditiveMediaBag, RequestsPagesInTurnAndKeepsTheirOrder) {
  using List = std::vector<int>;
  List asked;
  AdditiveMediaBag<int> bag([&](int page) { asked.push_back(page); });
  EXPECT_TRUE(bag.SendMsg());
  EXPECT_FALSE(bag.SendMsg()) << "one is under way";
  // The item is added while page 1 is under way and is also part of that page, yet it is listed
  // once.
  bag.AddDataToBegin(5);
  bag.NewPageReach({5, 1}, 1);
  EXPECT_TRUE(bag.SendMsg());
  bag.NewPageReach({7}, 3);  // ignored: page 2 was requested
  bag.NewPageReach({3, 9}, 2);
  bag.NewPageReach({3, 9}, 2);  // the same page arrives twice
  EXPECT_TRUE(bag.SendMsg());
  bag.NewPageReach({7}, 3);
  EXPECT_EQ(bag.data(), (List{5, 1, 3, 9, 7}));
  bag.AddDataToBegin(2);
  EXPECT_TRUE(bag.DelDataByCondition(3, std::equal_to<int>()));
  EXPECT_FALSE(bag.DelDataByCondition(4, std::equal_to<int>()));
  EXPECT_EQ(bag.data(), (List{2, 5, 1, 9, 7}));
  EXPECT_TRUE(bag.SendMsg());
  // An empty page marks the end of the list, and after it nothing more is requested.
  bag.NewPageReach({}, 4);
  EXPECT_TRUE(bag.isrecvfinish());
  EXPECT_FALSE(bag.SendMsg()) << "that was the last one";
  EXPECT_EQ(asked, (List{1, 2, 3, 4}));

  // With a comparison function items go where they sort, so 3 lands between 1 and 5 although it is
  // added to the end.
  AdditiveMediaBag<int> sorted([](int) {}, [](int a, int b) { return a - b; });
  sorted.NewPageReach({5, 1}, 1);
  sorted.AddDataToEnd(3);
  EXPECT_EQ(sorted.data(), (List{1, 3, 5}));
}

TEST(AdditiveMediaBag, ListsItemsOnceWhenNewOnesShiftThePages) {
  using List = std::vector<int>;
  int asked = 0;
  // The third function gives each item a key, by which repeated items are recognized. Without a
  // comparison function they stay in the order of arrival.
  AdditiveMediaBag<int> bag([&](int page) { asked = page; }, nullptr, [](int item) { return item; });
  bag.SendMsg();
  bag.NewPageReach({9, 8, 7}, 1);
  bag.SendMsg();
  // The two new entries push 8 and 7 from page 1 to page 2, so 6 is the one item not yet known.
  bag.NewPageReach({8, 7, 6}, 2);  // the server has added two entries
  EXPECT_EQ(bag.data(), (List{9, 8, 7, 6}));
  bag.SendMsg();
  // With five entries added in all, page 3 brings nothing new. Unlike an empty page, it must not
  // end the list, so page 4 is still requested.
  bag.NewPageReach({8, 7, 6}, 3);  // the server has added three more entries
  EXPECT_EQ(bag.data(), (List{9, 8, 7, 6}));
  EXPECT_TRUE(bag.SendMsg()) << "there may be older ones";
  EXPECT_EQ(asked, 4);
}

TEST(AdditiveMediaBag, MissesNoItemsWhenDeletionsShiftThePages) {
  // The seed fixes all the random choices, so a failing case can be repeated from the number
  // printed with it.
  for (unsigned seed = 1; seed <= 2000; ++seed) {
    std::minstd_rand dice(seed);
    std::vector<int> server(dice() % 15);
    // Fills the list from its end, so three items read 3, 2, 1. All values differ, so each can be
    // its own key.
    std::iota(server.rbegin(), server.rend(), 1);
    std::deque<std::function<void()>> answers;  // answers that are delivered later
    AdditiveMediaBag<int> bag(
        [&](int page) {
          // Pages have three items. With seven items page 3 holds one, and page 4 starts at min(9,
          // 7) = 7 and is therefore empty.
          const auto from = std::min<std::size_t>((page - 1) * 3, server.size());
          const auto to = std::min<std::size_t>(from + 3, server.size());
          const std::vector<int> items(server.begin() + from, server.begin() + to);
          // The page's content is fixed when it is requested but delivered later, so items deleted
          // in between can still be in it.
          answers.push_back([&bag, items, page] { bag.NewPageReach(items, page); });
        },
        nullptr, [](int item) { return item; });
    // Delivers the oldest answer first, so pages and deletions reach the bag in the order in which
    // the server produced them.
    auto hear = [&] {
      if (answers.empty()) return false;
      std::exchange(answers.front(), nullptr)();
      answers.pop_front();
      return true;
    };
    for (int i = 0; i < 20; ++i) {
      if (dice() % 3 == 0) hear();
      if (dice() % 3 == 0) bag.SendMsg();
      if (dice() % 9 == 0) bag.reset();  // leaves and reopens the list
      // Zero stands for no item: the server's values start at 1, so nothing is erased then. An
      // item already erased on the server also yields no second notice.
      const int gone = bag.data().empty() ? 0 : bag.data()[dice() % bag.data().size()];
      if (dice() % 3 == 0 && std::erase(server, gone))
        answers.push_back([&bag, gone] { bag.DelDataByCondition(gone, std::equal_to<int>()); });
    }
    // A new page is requested only once no answer is waiting. The loop ends when the bag wants no
    // more, and then both lists must be equal.
    while (hear() || bag.SendMsg()) {
    }
    ASSERT_EQ(bag.data(), server) << seed;
  }
}

}  // namespace
