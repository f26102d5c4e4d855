#include <unistd.h>

#include "benchmarks/bench.hpp"
#include "client/protocol/messages/lobby.hpp"
#include "client/rooms/lobby/hall_window.hpp"
#include "client/ui/ui_manager.hpp"
#include "engine/objects/world.hpp"
#include "tools/live/live_game.hpp"

namespace {

// Returns an encoded list of `count` rooms. Lists with different `shift` differ in every row.
Bytes ListOfRooms(int count, int shift) {
  auto list = Message::New<Qm::CS_PacketRoomlistRes>();
  for (int number = 1 + shift; number <= count + shift; ++number) {
    auto& room = *list->roominfo.emplace_back(std::make_shared<Qm::PacketRoomInfo>());
    room.roomno = number;
    room.roomname = Format("Roof party {0}", number);
    room.gamemode = static_cast<Qm::GAMEMODE>(1 + number % 4);
    room.state = static_cast<Qm::FIELD_STATE>(1 + number % 3);
    room.maxuser = 4;
    room.curmaleuser = number % 3;
    room.curfemaleuser = 1 + number % 2;
  }
  return Bytes(list->Encode());
}

}  // namespace

// Measures the time from the receipt of a list of 500 rooms until the end of the frame that shows the rooms.
// Draws nothing. Returns the fastest of 20 lists.
BENCH(lobby_refresh, "ms") {
  const auto home = std::filesystem::temp_directory_path() / Format("lobby_bench_{0}", getpid());
  double seconds = 0;
  {
    LiveGame game({.home = home});
    game.Open("DanceHallWindow");
    const auto hall = Qm::UIManager::GetWindow<DanceHallWindow>();
    const Bytes lists[] = {ListOfRooms(500, 0), ListOfRooms(500, 1)};
    int turn = 0;
    seconds = SecondsOf(
        [&] {
          hall->GetRoomListRes(lists[turn++ % 2]);
          World::Frame(1.0 / 30);
        },
        20);
  }
  std::filesystem::remove_all(home);
  Time::UseSystemClock();
  return 1000 * seconds;
}
