/*
 * Drives the client once per frame: it measures the real time since the previous frame, notes
 * player input, then updates the connection, the windows and the timers. Its node survives scene
 * changes, so routines started on it can outlast the window or scene that asked for them. Those
 * routines take screenshots and hand the picture to a window, or fetch adverts one after another.
 * The time of the latest input is public, and the room countdown reads it to tell whether the
 * master is active.
 */
#include "client/app/game_updater.hpp"

#include "client/config/client_configs.hpp"
#include "client/core/helper.hpp"
#include "client/core/native.hpp"
#include "client/core/timer_manager.hpp"
#include "client/model/pay/advert.hpp"
#include "client/model/platform/sdkhelper.hpp"
#include "client/net/client.hpp"
#include "client/ui/boxes/box.hpp"
#include "client/ui/overlay/photograph.hpp"
#include "client/ui/overlay/touch_effects.hpp"
#include "client/ui/ui_manager.hpp"
#include "engine/base/time.hpp"
#include "engine/device/files.hpp"
#include "engine/device/settings.hpp"
#include "engine/http/http.hpp"
#include "engine/input/input.hpp"
#include "engine/objects/world.hpp"

CLASS(GameUpdater, LuaBehaviour);
FIELDS(GameUpdater, latestDeed);

namespace {

// One edition adds a logo to screenshots and shows them in separate windows.
bool AddsLogoToScreenshots() { return sdkhelper::Instance().sdk() == "taiguo"; }

bool IsUserInput(const InputEvent& event) {  // ignores mouse moves, which may be vibration
  // Events of other kinds always count; a mouse event needs a code of 0 or more.
  return event.kind != InputEvent::Kind::Mouse || event.code >= 0;
}

}  // namespace

void GameUpdater::Wake() {
  instance = this;
  // Without this, the first delta would be measured from 0 rather than from the creation of the
  // updater.
  lastFrame = Time::Real();
  World::KeepAcrossScenes(node);
  LuaBehaviour::Wake();
}

void GameUpdater::Update() {
  double now = Time::Real();
  // The exchange stores the new time and returns the old one: frames at 10.00 and 10.03 give a
  // delta of 0.03 seconds.
  float delta = static_cast<float>(now - std::exchange(lastFrame, now));
  if (std::ranges::any_of(Input::Events(), IsUserInput)) {
    latestDeed = now;
    Client::Instance().OnPlayerTouch();
  }
  // Each part has its own guard, so that an error in one of them need not cost the others their
  // turn in this frame.
  RunGuarded("Client.Update", [&] { Client::Instance().Update(delta); });
  RunGuarded("Qm.UIManager.Update", [&] { Qm::UIManager::Update(delta); });
  RunGuarded("TimerManager.Update", [] { TimerManager::Instance().Update(); });
  // Asks to quit, unless TopTouchEffect handles the key.
  if (Input::KeyDown(Key::Escape) && !World::FindComponent<TopTouchEffect>()) AskToQuit();
}

void GameUpdater::AskToQuit() {
  SCRIPTED(GameUpdater, AskToQuit);
  constexpr int kLeaveTheGame = 361;
  Box::Ask("quit_title", kLeaveTheGame, [] { NativeFunctions::QuiteGame(); }, {"leave"});
}

Routine GameUpdater::ScreenSnapshot(std::string saveName) {
  SCRIPTED_ROUTINE(GameUpdater, ScreenSnapshot, saveName);
  // The logo window has to open before the picture is taken, or the logo would not be in it.
  if (AddsLogoToScreenshots()) Qm::UIManager::OpenWindow("LogoWindow");
  co_await Photograph::Take([](auto picture) {
    if (AddsLogoToScreenshots()) {
      Qm::UIManager::OpenWindow("TakePhotoWindow", {picture});
    } else {
      Qm::UIManager::OpenWindow("InviteNaiveBoyWindow", {false, picture});
      Qm::UIManager::OpenWindow("EmptyWindowForReOpen");
      Qm::UIManager::ReturnOpenWindow();
    }
  });
}

Routine GameUpdater::ResultScreenSnapshot(std::string fileName) {
  SCRIPTED_ROUTINE(GameUpdater, ResultScreenSnapshot, fileName);
  if (AddsLogoToScreenshots()) Qm::UIManager::OpenWindow("GameLogoWindow");
  co_await Photograph::Take([](auto picture) {
    if (AddsLogoToScreenshots()) Qm::UIManager::OpenWindow("GameResultTakePhotoWindow", {picture});
  });
}

Routine GameUpdater::DonloadChargeAd() {
  SCRIPTED_ROUTINE(GameUpdater, DonloadChargeAd);
  std::string address = ClientConfigs::Instance().chargeAdUrl;
  // Without a configured address there are no adverts to fetch, and that is not logged as an
  // error.
  if (address.empty()) co_return;
  auto list = HttpCall::Start(HttpRequest::Get(address));
  co_await list->Wait();
  auto failed = [](const std::string& error) { LogError("GetChargeIcon fail! " + error); };
  if (!list->Error().empty()) {
    failed(list->Error());
    co_return;
  }
  // Adverts load one at a time, and a bad entry or failed download is logged and skipped, so the
  // remaining ones still get their turn.
  for (const auto& advert : Advert::Read(Advert::Clean(std::string(list->Bytes())))) {
    if (!Files::IsBareName(advert->image)) {  // the name becomes part of a path
      failed("no file name: " + advert->image);
      continue;
    }
    if (advert->IsKept()) continue;
    const std::string beside = advert->File() + ".new";  // keeps the old picture until the new is complete
    auto picture = HttpCall::Start(HttpRequest::Get(advert->Address()), beside);
    co_await picture->Wait();
    if (!picture->Error().empty()) {
      failed(picture->Error());
      continue;
    }
    // The finished file replaces the old picture first, and its date is recorded last, so a failed
    // download is not recorded as the current version.
    Files::Rename(beside, advert->File());
    Settings::SetText(advert->Version(), advert->date);
  }
}
