#include "client/ui/top_ui.hpp"
#include "tests/client/ui/stage.hpp"

using Qm::UIManager;

namespace {

// The gallery is a window of the scripts alone.
struct WindowGallery : Stage {
  WindowGallery() {
    UIManager::OpenWindow("WindowGallery");
    Frame(3);
  }
  static void TapBox(const std::string& name) { Tap("WindowGallery/Pages/Boxes/" + name); }
};

TEST_F(WindowGallery, ShowsEveryBox) {
  Picture("gallery_boxes");
  for (auto [button, window] : {std::pair("Notice", "MessageBoxWindow/Mask/Background/OKOne"),
                                {"Question", "MessageBoxWindow/Mask/Background/OK"},
                                {"CountDown", "MessageBoxCountDownWindow/Mask/Background/OK"},
                                {"Above", "MessageBoxWindow2/Mask/Background/OKOne"},
                                {"Price", "MessageBoxChatSettingWindow/Mask/Background/OK"},
                                {"Short", "MessagePersonalTip/Button"},
                                {"Quit", "QuitAppWindow/Mask/Background/Cancel"}}) {
    TapBox(button);
    Wait(0.4);
    Picture(std::string("gallery_") + button);
    Tap(window);
    Wait(0.4);
    EXPECT_FALSE(World::Find(std::string("NormalUI/Camera/") + window)) << button;
  }
}

}  // namespace
