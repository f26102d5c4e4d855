#pragma once
// Singing rooms, with one singer at a time: karaoke rooms, where players take turns, and anchors' rooms.
#include "client/config/rows/songs.hpp"
#include "client/protocol/messages/media.hpp"
#include "client/protocol/records/singing.hpp"
#include "server/rooms/kinds.hpp"

namespace Qm {
struct CS_PacketGameStartReq;
}

namespace Server::Karaoke {

constexpr int kFreeSeat = kFreeSingersSeat, kClosedSeat = 254;

const Qm::KSongInfo* Song(GameServer& server, int id);  // null if unknown or closed

// A room's songs (queue.cpp). The first entry is the current or the next song.
std::vector<Qm::AnchorSong>& Queue(Room& room);
void TellQueue(Room& room);
void SkipSinger(Room& room, int singer, int by);  // removes the song of a singer who does not start

// A singer's turn (turn.cpp): handles the round requests of singing rooms.
int Singer(Room& room);  // 0 between songs
int Serial(Room& room);  // serial number of the turn; 0 between songs
void Start(Room& room, Session& player, const Qm::CS_PacketGameStartReq&);
void Report(Room& room, Session& player, const Qm::PacketInGameEcho& echo);
void Finish(Room& room, Session& player, bool isStopped);

// Comments on the current song: comments.cpp.
void Comment(Session& player, const Qm::CS_PacketEvaluateMediaReq& request,
             Qm::CS_PacketEvaluateMediaRes& answer);

}  // namespace Server::Karaoke
