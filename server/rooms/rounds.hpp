#pragma once
// A round: all clients load and begin together, share their scores, and get results and rewards.
#include "client/config/rows/outlines.hpp"
#include "server/rooms/rooms.hpp"

namespace Server::Rounds {

void RequireReady(Room& room, Session& player);  // refuses if not master, not all ready, or teams are unfair
void Start(Room& room);  // whether or not all are ready; refuses when the song has no chart for the mode
bool IsRunning(Room& room);
int Serial(Room& room);                     // unique id of the round; 0 between rounds
const Qm::ChartOutline& Chart(Room& room);  // chart of the current round
const Qm::ChartOutline* FindChart(GameServer& server, int song, int mode, int diff);  // null if there is none

// Ends the round and sends the results to all but `except`; disconnected players get them later.
void Close(Room& room, std::shared_ptr<Message> results, int except = 0);
void EndNow(Room& room);  // ends the round, if one runs; scores count
void RemoveDancer(Room& room, int usersn);
// Ends the round for a player whose client has forgotten it. Has no effect while the round loads.
void LeaveRound(Room& room, Session& player);
void TellReliably(Room& room, std::shared_ptr<Message> push);  // ResendLatest sends it again
void ResendLatest(Session& player);  // sends the start or results again: a dead connection may have lost them

}  // namespace Server::Rounds
