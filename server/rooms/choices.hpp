#pragma once
// Rules for a room's name, song and stage, and the settings of dance rooms.
#include "client/config/rows/songs.hpp"
#include "server/rooms/rooms.hpp"

namespace Qm {
struct CS_PacketRoomCreateReq;
}

namespace Server::Choices {

constexpr int kEasy = 1, kHard = 3;

bool IsValidRoomName(const std::string& name);
bool IsValidRoomPassword(const std::string& password);
bool IsDanceMode(Qm::GAMEMODE mode);  // solo, teams or couples
bool MayUseStage(Session& player, Qm::ROOMKIND kind, int stage);
int StageFor(Session& player, const Qm::CS_PacketRoomCreateReq& request);  // the stage of a new room
// Raised for a stage reserved for couples. A feature grants it by setting `may`.
struct StagePermissionQuery {
  int stage;
  bool& may;
};
int SocialStage(GameServer& server);

const Qm::DanceSongInfo* Song(GameServer& server, int id, int mode);  // null without charts for `mode`
bool IsLesson(const Qm::DanceSongInfo& song);
int PickRandomSong(GameServer& server, int mode);  // 0: there is none
// The lesson's song is only for the teacher's own rooms. If it was chosen in a waiting room, SongToDance
// replaces it with a newcomer's first song.
void ChooseSong(Room& room, int song);
int SongToDance(Room& room);
void TellSong(Room& room);
void ReplaceLostSong(Room& room);  // if it was withdrawn, or has no charts for the room's mode
// Fills in the settings of a new dance room.
void FillDanceSettings(Session& player, const Qm::CS_PacketRoomCreateReq& request,
                       Qm::PacketRoomInfo& settings);

}  // namespace Server::Choices
