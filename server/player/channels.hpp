#pragma once
// Channels: where players of one game server meet.

namespace Server {

class GameServer;
class Session;

struct LeavingChannel {};           // raised before the player leaves the channel
struct MissedMessagesRequested {};  // raised as the client enters a game server and fetches missed messages

namespace Channels {
bool HasFreePlace(GameServer& server, int gameServer, int channel);
bool IsForBeginners(int channel);
int FindFreeChannel(GameServer& server, int gameServer);  // the first that is not full; 0 if all are
// Returns the game server to offer: with most followed players, else `last`, and for newcomers the fullest.
int PickGameServer(Session& player, int last);
// Returns the channel to start in: with most followed players, else the fullest. 0 if all are full.
int PickStartChannel(Session& player, int gameServer);
// Moves a player to a channel of the same game server and answers; refuses full or unknown channels.
void Enter(Session& player, int channel);
}  // namespace Channels

}  // namespace Server
