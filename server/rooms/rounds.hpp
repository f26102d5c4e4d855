#pragma once
// A round of a room: everybody loads, all begin together, scores go round, and the results are paid.
#include "client/config/rows/outlines.hpp"
#include "server/rooms/rooms.hpp"

namespace Server::Rounds {

void RequireReady(Room& room, Session& player);  // that he is the master, and nobody need be waited for
void Start(Room& room);  // with its song and mode, whoever is ready; refuses when they have no chart
bool Runs(Room& room);
int Serial(Room& room);                     // tells one round of a server from the next; 0 between them
const Qm::ChartOutline& Chart(Room& room);  // of the one that runs
const Qm::ChartOutline* ChartOf(GameServer& server, int song, int mode, int diff);  // or none

// Back to waiting; everybody hears the results, also who has no line just now.
void Close(Room& room, std::shared_ptr<Message> results, int except = 0);
void EndNow(Room& room);  // with the scores so far, if one runs
void GoOnWithout(Room& room, int usersn);
void TellSurely(Room& room, std::shared_ptr<Message> push);  // also who has no line just now
void CatchUp(Session& player);                               // sends what was missed without a line

}  // namespace Server::Rounds
