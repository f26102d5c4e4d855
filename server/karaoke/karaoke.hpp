#pragma once
// Rooms in which one sings and the others listen: karaoke rooms, where all take turns, and anchors' rooms.
#include "client/config/rows/songs.hpp"
#include "client/protocol/messages/media.hpp"
#include "client/protocol/records/singing.hpp"
#include "server/rooms/kinds.hpp"

namespace Qm {
struct CS_PacketGameStartReq;
}

namespace Server::Karaoke {

constexpr int kFreeSeat = kFreeSingersSeat, kClosedSeat = 254;

const Qm::KSongInfo* Song(GameServer& server, int id);  // none unless it may be sung

// The queue: queue.cpp. Its first entry is sung now, or next.
std::vector<Qm::AnchorSong>& Queue(Room& room);
void TellQueue(Room& room);
void PassOver(Room& room, int singer, int by);  // takes out a song that its singer does not begin

// One song: turn.cpp. The requests of a round come here in these rooms.
int Singer(Room& room);  // 0 between songs
int Serial(Room& room);  // tells one song of a room from the next; 0 between them
void Start(Room& room, Session& player, const Qm::CS_PacketGameStartReq&);
void Report(Room& room, Session& player, const Qm::PacketInGameEcho& echo);
void Finish(Room& room, Session& player, bool isStopped);

// A comment on the song that is being sung: comments.cpp.
void Comment(Session& player, const Qm::CS_PacketEvaluateMediaReq& request,
             Qm::CS_PacketEvaluateMediaRes& answer);

}  // namespace Server::Karaoke
