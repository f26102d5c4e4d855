// A window is not redrawn while nothing in it changes. These tests redraw it anyway, and compare.
#include "tests/client/playing.hpp"
#include "tests/frame_watcher.hpp"
#include "tests/hidden_window.hpp"

// Checks that a frame which was not redrawn still shows the right picture. A drawn frame is stored
// in `shown`; a kept one is painted after all and its pixels are compared. The test taps, scrolls,
// types and cuts the line, then wants over 120 kept frames, so it cannot pass without comparisons.
struct StillWindow : Playing {
  static constexpr int kWidth = 480, kHeight = 320;
  HiddenWindow window{kWidth, kHeight};
  Picture shown;
  int kept = 0;
  // Comes last, as its callback uses the members above.
  const FrameWatcher eyes{[this] { CompareKeptPicture(); }};

  void CompareKeptPicture() {
    if (!Screen::WasFrameKept()) {
      shown = Screen::Shot();
      return;
    }
    ++kept;
    Screen::Repaint();
    EXPECT_TRUE(shown.pixels == Screen::Shot().pixels) << "a picture was kept that had changed";
  }
};

TEST_F(StillWindow, KeptPicturesEqualFreshlyDrawnOnes) {
  auto look = [&](double seconds = 0.5) { Seconds(seconds); };
  Tap("CommunityWindow/BottomRight/TaskWindow");
  for (auto* tab : {"Prizes", "Growth", "Online", "Daily"}) {
    Tap(Format("TaskWindow/Tabs/{0}", tab));
    look();
  }
  Drag({kWidth / 2, kHeight / 3}, {kWidth / 2, kHeight / 2});
  look(2);  // until the list stops scrolling
  Tap("TaskWindow/Tabs/Achievements");
  look();
  Open("ChatWindow");
  Type("ChatWindow/Container/Bottom/RightFloorArea/multi/txt/InputChat", "Anybody here?");
  look(1);
  server.CutLines();
  look(3);
  EXPECT_GT(kept, 120);
}
