// Screenshots that the player can keep as files.
#include "client/core/dir_container.hpp"
#include "client/core/game.hpp"
#include "client/media/image_share_tool.hpp"
#include "client/media/picture_upload.hpp"
#include "client/model/platform/sdkhelper.hpp"
#include "client/ui/overlay/photograph.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "engine/base/calendar.hpp"
#include "engine/device/files.hpp"
#include "engine/widgets/interface.hpp"

// Takes and saves screenshots, for scripts.
class Screenshots : public Object {
 public:
  // The picture is not ready on return. Photograph::Take runs as a job of Game, and its callback
  // opens the result window with the picture.
  static void Take();
  static std::shared_ptr<Texture> Of(Widget* part, std::shared_ptr<Texture> shot);  // cuts out `part`
  // Saves to the player's own files. Returns the path, or "" with a tip if that fails.
  static std::string Keep(std::shared_ptr<Texture> picture);
};

// Base of two windows that show a screenshot. Opened with the picture.
class PictureWindow : public UIWindow {
 public:
  void OnClose() override;

 protected:
  std::string Show(Args pars);  // returns the saved file; empty if that failed
  static void OpenShareWindow(const std::string& place);

 private:
  std::vector<TopName> overlay;  // parts to show again on closing
};

// Shows a result's screenshot, to share it.
class GameResultTakePhotoWindow : public PictureWindow {
 public:
  void OnOpen(Args pars) override;
  void OnCloseClick();
  void UpFinish(std::string path);
};

// A screenshot of the world, uploaded for sharing.
class TakePhotoWindow : public PictureWindow {
 public:
  void OnOpen(Args pars) override;
  void OnCloseClick();
  void UpFinish(std::string url);
};

// One edition has its logo in its pictures.
class GameLogoWindow : public UIWindow {};
// Has no code of its own. TakePhotoWindow closes it by name.
class LogoWindow : public UIWindow {};

CLASS(Screenshots, Object);
METHODS(Screenshots, Of, Keep);
CLASS(PictureWindow, UIWindow);
CLASS(GameResultTakePhotoWindow, PictureWindow);
CLASS(TakePhotoWindow, PictureWindow);
CLASS(GameLogoWindow, UIWindow);
CLASS(LogoWindow, UIWindow);

namespace {

// Decides which share window opens and whether the close buttons also close a logo window.
bool HasLogoOnScreenshots() { return sdkhelper::Instance().sdk() == "taiguo"; }

// The next picture overwrites this file.
std::string TemporaryPicturePath() { return DirContainer::Instance().cache() + "/test.jpg"; }

// Writes "2026-12-26 22.20.05.jpg", or " 2.jpg" for another one in that second.
std::string Write(const Picture& picture) {
  // Encoded once, so the temporary file and the player's copy have the same bytes.
  const std::string bytes = picture.Jpeg();
  // TakePhotoWindow uploads from this fixed path, so it has to be filled before Write returns.
  Files::Write(TemporaryPicturePath(), bytes);
  const std::string place =
      Files::Join(PictureUpload::Folder(), Date::Local(Time::Utc()).Text("yyyy-MM-dd HH.mm.ss"));
  std::string file = place + ".jpg";
  // Counts up until a name is free, so an earlier picture is not overwritten. A third one in the
  // same second finds the plain name and " 2" taken and gets " 3.jpg".
  for (int copy = 2; Files::Exists(file); ++copy) file = Format("{0} {1}.jpg", place, copy);
  Files::Write(file, bytes);
  return file;
}

}  // namespace

void Screenshots::Take() {
  SCRIPTED_STATIC(Screenshots, Take);
  Game::Instance()->Run(Photograph::Take(
      [](auto picture) { Qm::UIManager::OpenWindow("GameResultTakePhotoWindow", {picture}); }));
}

std::shared_ptr<Texture> Screenshots::Of(Widget* part, std::shared_ptr<Texture> shot) {
  const Picture screen = shot->Read();
  const auto camera = InterfaceCamera::For(part->node)->GetCamera();
  // Corners 0 and 2 lie opposite each other and are enough to describe the rectangle.
  const auto corners = part->WorldCorners();
  const Vector3 low = camera->WorldToScreen(corners[0]), high = camera->WorldToScreen(corners[2]);
  // Screen y counts from the bottom and picture rows from the top, so y is flipped and `high`
  // gives the top row. On a screen 1080 high, y from 200 to 500 becomes rows 580 to 880. The
  // clamps keep right >= left and bottom >= top, so a part outside the screen gives an empty
  // picture and no negative size.
  const int left = std::clamp(static_cast<int>(low.x), 0, screen.width),
            right = std::clamp(static_cast<int>(high.x), left, screen.width),
            top = std::clamp(screen.height - static_cast<int>(high.y), 0, screen.height),
            bottom = std::clamp(screen.height - static_cast<int>(low.y), top, screen.height);
  Picture picture(right - left, bottom - top);
  // Copies row by row because the two pictures differ in width, with four values per pixel.
  // Nothing is copied when the width is 0.
  for (int y = top; y < bottom && left < right; ++y)
    std::copy_n(screen.At(left, y), picture.width * 4, picture.At(0, y - top));
  return std::make_shared<Texture>(std::move(picture));
}

// A failure in reading, encoding or writing ends here as a tip and an empty path, so callers test
// the path and need no try block.
std::string Screenshots::Keep(std::shared_ptr<Texture> picture) {
  try {
    return Write(picture->Read());
  } catch (const std::exception& fault) {
    LogWarning(fault.what());
    TopUI::Instance().ShowTip(Helper::GetLanguage("shot_unsaved"));
    return {};
  }
}

std::string PictureWindow::Show(Args pars) {
  // Read before the next line replaces it, or OnClose would bring back nothing but the tips.
  overlay = TopUI::Instance().Shown();
  // Tips stay visible because Keep reports a failed save with one.
  TopUI::Instance().Show({TopName::Tip});
  auto picture = pars.Get<std::shared_ptr<Texture>>(0);
  auto image = GetChildComponent<Image>("Mask");
  image->SetTexture(picture);
  image->CropToFill();
  return Screenshots::Keep(picture);
}

// `place` is a local file for a result and the uploaded address for a picture of the world.
void PictureWindow::OpenShareWindow(const std::string& place) {
  constexpr int kPicture = 2;
  Qm::UIManager::OpenWindow(HasLogoOnScreenshots() ? "LumoSelectSharePlatform" : "SelectSharePlatform",
                            {place, kPicture});
}

void PictureWindow::OnClose() {
  SCRIPTED(PictureWindow, OnClose);
  TopUI::Instance().Show(overlay);
  UIWindow::OnClose();
}

// Picture of a result

void GameResultTakePhotoWindow::OnOpen(Args pars) {
  SCRIPTED(GameResultTakePhotoWindow, OnOpen, pars);
  OnTap("Mask/TopRight/ButtonClose", {this, &GameResultTakePhotoWindow::OnCloseClick});
  const std::string file = Show(pars);
  // If saving failed, the window still shows the picture but offers no sharing.
  if (!file.empty()) UpFinish(file);
}

void GameResultTakePhotoWindow::UpFinish(std::string path) {
  SCRIPTED(GameResultTakePhotoWindow, UpFinish, path);
  OpenShareWindow(path);
}

void GameResultTakePhotoWindow::OnCloseClick() {
  SCRIPTED(GameResultTakePhotoWindow, OnCloseClick);
  if (HasLogoOnScreenshots()) Qm::UIManager::CloseWindow("GameLogoWindow");
  Qm::UIManager::CloseWindow(Name());
}

// Picture of the world

void TakePhotoWindow::OnOpen(Args pars) {
  SCRIPTED(TakePhotoWindow, OnOpen, pars);
  OnTap("Mask/TopRight/ButtonClose", {this, &TakePhotoWindow::OnCloseClick});
  // A path from Show means that Write has already filled the temporary file, which is the one
  // uploaded here.
  if (!Show(pars).empty())
    ImageShareTool::getInstance()->StartWork(TemporaryPicturePath(), {this, &TakePhotoWindow::UpFinish});
}

void TakePhotoWindow::UpFinish(std::string url) {
  SCRIPTED(TakePhotoWindow, UpFinish, url);
  // The upload ends some time later, and the player may have closed the window by then.
  if (IsOpen()) OpenShareWindow(url);
}

void TakePhotoWindow::OnCloseClick() {
  SCRIPTED(TakePhotoWindow, OnCloseClick);
  if (HasLogoOnScreenshots()) Qm::UIManager::CloseWindow("LogoWindow");
  Qm::UIManager::ReturnOpenWindow();
}
