// Goes from the square through the Dance Hall into a new room, and dances a round.
#include "client/game/songs/dance_setting_window.hpp"
#include "client/model/rooms/room.hpp"
#include "client/ui/ui_manager.hpp"
#include "engine/graphics/camera.hpp"
#include "tools/journey/journeys.hpp"
#include "tools/journey/perfect_player.hpp"

namespace {

const std::string kRoom = "DanceWaitingWindow/Container/", kChooser = "DanceSettingWindow/";

void ChooseMode(Player& player, int mode) {
  player.Tap(kRoom + "BottomRight/Grid/Setting");
  // The test itself taps the arrow before it looks, so the chooser moves on with every try, and at
  // least once even if `mode` was already chosen. While _randMode is set, a matching _gameMode
  // does not count.
  player.Until("the mode", [&] {
    player.Tap(kChooser + "Left/SelectModel/Right");
    const auto chooser = Qm::UIManager::GetWindow<DanceSettingWindow>();
    return !chooser->_randMode && static_cast<int>(chooser->_gameMode) == mode;
  });
  player.Shot("song_choice");
  player.Tap(kChooser + "Bottom/OK");
  // Closing the chooser is not enough: DanceARound may go on only when the room itself has the
  // mode.
  player.Until("the room's mode",
               [&] { return static_cast<int>(Room::CurrentRoom()->RoomInfo->gamemode) == mode; });
}

}  // namespace

void EnterTheHall(Player& player) {
  // The board stands in the scene, not in the interface, so the main camera gives its point, where
  // Tap by path would ask an interface camera.
  player.Tap(Vector2(Camera::Main()->WorldToScreen(player.WaitFor("board_dance_hall")->Position())));
  player.WaitFor("HallWindow");
}

void OpenARoom(Player& player) {
  EnterTheHall(player);
  player.Tap("HallWindow/BottomRight/Create");
  player.Tap("CreateDanceRoomWindow/Ensure");
  player.WaitFor("DanceWaitingWindow");
}

void DanceARound(Player& player, int mode) {
  constexpr double kLongestSong = 120;
  ChooseMode(player, mode);
  const auto room = Room::CurrentRoom();
  player.Until("three who are ready", [&] { return room->AllPlayerExistAndReady(); });
  player.Shot("waiting_room");
  player.Tap(kRoom + "BottomRight/Begin");

  // Needs no further calls: it steps in the frames that the waits below run, until this function
  // returns.
  PerfectPlayer hands;
  player.Until("the count-down", [&] { return room->Game && room->Game->m_Spirt2->IsActive(); }, 60);
  player.Shot("count_down");
  // Ref does not keep the game alive and tests false once it is gone; the wait for the song's end
  // relies on this.
  const Ref<DanceGame> game = room->Game;
  player.Until("the first verse", [&] { return game->m_MusicTime > 20; }, kLongestSong);
  player.Shot("round");
  // A song may reach its last 20 seconds without a show time, which must not fail the journey.
  player.Until("a show time", [&] { return game->inShowTime || game->m_LeftTime < 20; }, kLongestSong);
  player.Seconds(1);
  player.Shot("show_time");
  player.Until("the song's end", [&] { return !game; }, kLongestSong);
  // Either window ends the wait, so being back in the waiting room already is no failure.
  player.Until("the results",
               [&] { return player.Sees("DanceResultWindow") || player.Sees("DanceWaitingWindow"); });
  player.Seconds(4);
  player.Shot("after_the_round");
}
