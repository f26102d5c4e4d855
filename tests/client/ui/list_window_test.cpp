#include "client/ui/lists/list_window.hpp"

#include "tests/client/playing.hpp"

using Qm::UIManager;

// Closes a window while its list moves, and reopens it in the same frame or 3 frames later.
TEST_F(Playing, AListStillUpdatesAfterItsWindowIsReopenedAtOnce) {
  auto leave = [](const std::string& name) {
    if (name == "MuseumWindow")  // this full screen closes when another opens
      UIManager::OpenWindow("CommunityWindow");
    else
      UIManager::CloseWindow(name, true);
  };
  for (const char* name : {"ChatWindow", "MuseumWindow", "WeddingRoomList"}) {
    SCOPED_TRACE(name);
    Open(name);
    Seconds(0.5);
    for (int pause : {0, 3}) {
      Drag({480, 400}, {480, 200});
      leave(name);
      if (pause) Frames(pause);
      UIManager::OpenWindow(name);
      int calls = 0;
      const MethodCallback2 count([&](Value) { ++calls; });
      auto* host = dynamic_cast<ListWindow*>(UIManager::GetWindow(name).get());
      ASSERT_TRUE(host);
      host->AttachUpdate(count);
      Frames(3);
      EXPECT_GT(calls, 1) << "after " << pause;
      host->DettachUpdate(count);
      Frames(2);
    }
    leave(name);
  }
}
