// The two windows that start a tutorial.
#include "client/core/helper.hpp"
#include "client/model/rooms/room.hpp"
#include "client/model/rooms/room_texts.hpp"
#include "client/model/tutorial/dance_movie_mgr.hpp"
#include "client/ui/boxes/box.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "client/ui/ui_manager.hpp"
#include "client/ui/ui_window.hpp"
#include "engine/widgets/widgets.hpp"

using GameType = DanceMovieMgr::GameType;
using Qm::UIManager;

constexpr int kAboutArrows = 2323, kAboutFallingNotes = 2324, kAboutDrums = 2325, kAboutBubbles = 2326;

// Lists the modes. Opened with any parameter, it leads back to the settings.
class DanceMovieSelWindow : public UIWindow {
 public:
  void OnOpen(Args pars) override;
  void onCloseClick(Node* go);
  void onEnterClick(Node* go);
  void EnterDanceMovie();
  GameType Chosen();

 private:
  // Set anew at each opening, so an earlier opening has no effect on a later one.
  bool _needreturn = false;
};

// Explains the mode that is already chosen.
class DanceMoviePrefixWindow : public UIWindow {
 public:
  void OnOpen(Args pars) override;
  void onCloseClick(Node* go);
  void onOKClick(Node* go);
};

CLASS(DanceMovieSelWindow, UIWindow);
METHODS(DanceMovieSelWindow, Chosen);
CLASS(DanceMoviePrefixWindow, UIWindow);

void DanceMovieSelWindow::OnOpen(Args pars) {
  SCRIPTED(DanceMovieSelWindow, OnOpen, pars);
  UIWindow::OnOpen(pars);
  // Only the number of parameters counts; their values are not read.
  _needreturn = pars.size() > 0;
  OnTap("bg/ButtonNO", {this, &DanceMovieSelWindow::onCloseClick});
  OnTap("bg/ButtonOK", {this, &DanceMovieSelWindow::onEnterClick});
}

void DanceMovieSelWindow::onCloseClick(Node* go) {
  SCRIPTED(DanceMovieSelWindow, onCloseClick, go);
  // Copied before closing, because the window and its members may be gone once CloseWindow
  // returns.
  const bool toSettings = _needreturn;
  UIManager::CloseWindow(Name());
  if (toSettings) UIManager::OpenWindow("SysSet");
}

// Outside a room the tutorial starts at once. Inside one the player is asked first, and the window
// stays open until the answer.
void DanceMovieSelWindow::onEnterClick(Node* go) {
  SCRIPTED(DanceMovieSelWindow, onEnterClick, go);
  if (!Room::CurrentRoom()) return EnterDanceMovie();
  // The choice is taken when the question appears, so changing a toggle afterwards has no effect.
  // The callback holds no pointer to the window and closes it by name.
  Box::Ask("leave_room", Texts::kLeaveToWatch, [type = Chosen()] {
    UIManager::CloseWindow("DanceMovieSelWindow");
    DanceMovieMgr::Instance().Start(type, false);
  });
}

// Each toggle's node is named after its type plus "check", and the first one that is on wins. The
// toggle for paopao is never asked: that type is the result whenever the other three are off, even
// if nothing is chosen.
GameType DanceMovieSelWindow::Chosen() {
  for (auto type : {GameType::music, GameType::dance, GameType::taigu})
    if (GetChildComponent<Toggle>("bg/sc/Grid/" + DanceMovieConfigCell::NameOf(type) + "check")->Value())
      return type;
  return GameType::paopao;
}

void DanceMovieSelWindow::EnterDanceMovie() {
  SCRIPTED(DanceMovieSelWindow, EnterDanceMovie);
  // The toggles must be read while the window still exists, so this comes before closing.
  const GameType type = Chosen();
  UIManager::CloseWindow(Name());
  DanceMovieMgr::Instance().Start(type, false);
}

void DanceMoviePrefixWindow::OnOpen(Args pars) {
  SCRIPTED(DanceMoviePrefixWindow, OnOpen, pars);
  UIWindow::OnOpen(pars);
  OnTap("bg/tl/TitleArea/ButtonClose", {this, &DanceMoviePrefixWindow::onCloseClick});
  OnTap("bg/ButtonOK", {this, &DanceMoviePrefixWindow::onOKClick});
  TopUI::Instance().HideAll();
  const std::map<GameType, int> texts{{GameType::dance, kAboutArrows},
                                      {GameType::music, kAboutFallingNotes},
                                      {GameType::taigu, kAboutDrums},
                                      {GameType::paopao, kAboutBubbles}};
  // A type that is not in the map leaves the label with the text it already had.
  if (auto text = texts.find(DanceMovieMgr::Instance().gamemovietype); text != texts.end())
    GetChildComponent<Label>("bg/talk/content")->SetText(Helper::GetLanguage(text->second));
}

// Only goes back; the tutorial is not started, and its state stays as it was.
void DanceMoviePrefixWindow::onCloseClick(Node* go) {
  SCRIPTED(DanceMoviePrefixWindow, onCloseClick, go);
  UIManager::ReturnOpenWindow();
}

void DanceMoviePrefixWindow::onOKClick(Node* go) {
  SCRIPTED(DanceMoviePrefixWindow, onOKClick, go);
  auto& movies = DanceMovieMgr::Instance();
  if (movies.IsPlaying) return;  // ignores a second tap
  // Cleared before Play, so that a tutorial started from here begins with the flag off.
  movies._isqiangzhiyindao = false;
  movies.Play();
}
