// Pictures of the game's own screen, which the player keeps as files.
#include "client/core/dir_container.hpp"
#include "client/core/game.hpp"
#include "client/media/picture_upload.hpp"
#include "client/model/platform/sdkhelper.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "engine/base/calendar.hpp"
#include "engine/device/files.hpp"
#include "engine/graphics/screen.hpp"

// Takes them; the scripts say when.
class Screenshots : public Object {
 public:
  static void Take();

 private:
  static Routine Capture(std::string window);  // shows the picture
};

// Shows a result's picture, and then where it lies. Opened with the picture.
class GameResultTakePhotoWindow : public UIWindow {
 public:
  void OnOpen(Args pars) override;
  void OnClose() override;
  void OnCloseClick();
  void UpFinish(std::string path);

 private:
  std::vector<TopName> overlay;  // that it hides
};

CLASS(Screenshots, Object);
CLASS(GameResultTakePhotoWindow, UIWindow);

namespace {

// "2026-12-26 22.20.05.jpg"; the working copy serves what shares it at once.
std::string Keep(const Picture& picture) {
  const std::string bytes = picture.Jpeg();
  Files::Write(DirContainer::Instance().cache() + "/test.jpg", bytes);
  const std::string name = Date::Local(Time::Utc()).Text("yyyy-MM-dd HH.mm.ss") + ".jpg";
  const std::string file = Files::Join(PictureUpload::Folder(), name);
  Files::Write(file, bytes);
  return file;
}

}  // namespace

void Screenshots::Take() {
  SCRIPTED_STATIC(Screenshots, Take);
  Game::Instance()->Run(Capture("GameResultTakePhotoWindow"));
}

Routine Screenshots::Capture(std::string window) {
  co_await EndOfFrame();
  Qm::UIManager::OpenWindow(window, {Screen::Copy()});
}

void GameResultTakePhotoWindow::OnOpen(Args pars) {
  SCRIPTED(GameResultTakePhotoWindow, OnOpen, pars);
  overlay = TopUI::Instance().Shown();
  TopUI::Instance().Show({TopName::Tip});
  OnTap("Mask/TopRight/ButtonClose", {this, &GameResultTakePhotoWindow::OnCloseClick});
  auto picture = pars.Get<std::shared_ptr<Texture>>(0);
  auto image = GetChildComponent<Image>("Mask");
  image->SetTexture(picture);
  image->CropToFill();
  std::string file;
  try {
    file = Keep(picture->Read());
  } catch (const std::exception& fault) {
    LogWarning(fault.what());
    return TopUI::Instance().ShowTip(Helper::GetLanguage("shot_unsaved"));
  }
  UpFinish(file);
}

void GameResultTakePhotoWindow::OnClose() {
  SCRIPTED(GameResultTakePhotoWindow, OnClose);
  TopUI::Instance().Show(overlay);
  UIWindow::OnClose();
}

void GameResultTakePhotoWindow::UpFinish(std::string path) {
  SCRIPTED(GameResultTakePhotoWindow, UpFinish, path);
  constexpr int kPicture = 2;
  const bool isLumo = sdkhelper::Instance().sdk() == "taiguo";
  Qm::UIManager::OpenWindow(isLumo ? "LumoSelectSharePlatform" : "SelectSharePlatform", {path, kPicture});
}

void GameResultTakePhotoWindow::OnCloseClick() {
  SCRIPTED(GameResultTakePhotoWindow, OnCloseClick);
  Qm::UIManager::CloseWindow(Name());
}
