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
void GoOnWithout(Room& room, int usersn);
void TellReliably(Room& room, std::shared_ptr<Message> push);  // later to disconnected players
void SendMissed(Session& player);                              // messages missed while offline

}  // namespace Server::Rounds
