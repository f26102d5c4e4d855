#pragma once
// Channels: where players of one game server meet.

namespace Server {

class GameServer;
class Session;

struct LeavesChannel {};  // raised while the player is still in it
struct IsBack {};  // raised once on each line, when the game asks what has come for its player meanwhile

namespace Channels {
bool HasRoom(GameServer& server, int gameServer, int channel);
bool IsForBeginners(int channel);
int WithRoom(GameServer& server, int gameServer);  // the first one that is not full; 0 when all are
// The one that a player is offered: where those are whom he follows, else his last one, and for a newcomer
// where most people are.
int GameServerFor(Session& player, int last);
// The channel in which a player begins: with those whom he follows, else where most people are. 0 when all
// are full.
int EntranceFor(Session& player, int gameServer);
// Puts a player in a channel of his game server and tells him so; one that is full or unknown is refused.
void Enter(Session& player, int channel);
}  // namespace Channels

}  // namespace Server
