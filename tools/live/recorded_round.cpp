/*
 * Creates a room for the chosen song on the live server, requests the start once everyone is
 * ready, and returns the recorder after the result window has appeared.
 */
#include "tools/live/recorded_round.hpp"

#include "client/model/records/game_record_manager.hpp"
#include "client/model/rooms/room.hpp"
#include "client/net/client.hpp"
#include "client/protocol/messages/rooms.hpp"
#include "tools/journey/perfect_player.hpp"

void RecordedRound::Begin(LiveGame& game) const {
  Client::Send<Qm::CS_PacketRoomCreateReq>([&](auto& request) {
    request.roomname = "First steps";
    request.roomkind = Qm::ROOMKIND::ROOMKIND_NORMAL;
    request.gamemode = static_cast<Qm::GAMEMODE>(mode);
    request.musicid = song;
    request.musicdiff = diff;
    request.randmusic = false;
    request.stage = request.wutai = stage;
  });
  game.WaitFor("DanceWaitingWindow");
  game.Until("three who are ready", [] { return Room::CurrentRoom()->AllPlayerExistAndReady(); }, 60);
  Room::StartGameReq(0);
}

std::shared_ptr<DanceRecorder> RecordedRound::Dance(LiveGame& game) const {
  constexpr double kLongestRound = 180;
  Begin(game);
  // Nothing calls it afterwards, but it must stay a named local: it lives until this method
  // returns, thus through the whole wait for the results.
  PerfectPlayer hands;
  game.WaitFor("DanceResultWindow", kLongestRound);
  return GameRecordManager::Instance().Dance();
}
