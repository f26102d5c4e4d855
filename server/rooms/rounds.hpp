#pragma once
// A round: all clients load and begin together, share their scores, and get results and rewards.
#include "client/config/rows/outlines.hpp"
#include "server/rooms/rooms.hpp"

namespace Server::Rounds {

void RequireReady(Room& room, Session& player);  // refuses if not master, not all ready, or teams are unfair
void Start(Room& room);  // ready or not; refuses when the song has no chart for the mode
bool IsRunning(Room& room);
int Serial(Room& room);                     // unique id of the round; 0 between rounds
const Qm::ChartOutline& Chart(Room& room);  // the current round's
const Qm::ChartOutline* FindChart(GameServer& server, int song, int mode, int diff);  // or null

// Ends the round and sends the results, later to disconnected players.
void Close(Room& room, std::shared_ptr<Message> results, int except = 0);
void EndNow(Room& room);  // if a round runs; scores count
void RemoveDancer(Room& room, int usersn);
void SendLatest(Session& player);  // the start or the results, which a dead connection may have lost
void ForgetResults(Room& room);    // they are not sent again once the next song has begun

}  // namespace Server::Rounds
