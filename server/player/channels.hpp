#pragma once

namespace Server {

class Session;

// Puts a player in a channel of his game server and tells him so; a channel that does not exist is refused.
void EnterChannel(Session& player, int channel);

// Those who stay there hear of it; nothing happens when the player is already back on another line.
void LeaveChannel(Session& player);

}  // namespace Server
