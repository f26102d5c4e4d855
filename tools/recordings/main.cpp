// Makes the recordings that inhabitants share in the library: `build/play/recordings content/recordings
// [NAME]`. Dances or sings a real round, saves it on the result screen, and makes an inhabitant its owner.
#include <cstdio>
#include <filesystem>

#include "client/model/records/game_record_manager.hpp"
#include "client/model/records/sing_game_recorder.hpp"
#include "client/model/rooms/room.hpp"
#include "client/net/client.hpp"
#include "client/protocol/messages/karaoke.hpp"
#include "client/protocol/messages/rooms.hpp"
#include "engine/device/files.hpp"
#include "engine/sound/microphone.hpp"
#include "server/rooms/rooms.hpp"
#include "server/town/inhabitants.hpp"
#include "tools/live/recorded_round.hpp"

namespace {

constexpr int kKaraoke = 50;

// `mode` picks the way to play as well as the recorder's type. With kKaraoke, `diff` and `stage`
// have no effect.
struct RecordingPlan {
  const char *who, *file;  // the owner; the file name, which identifies the upload
  int mode, song, diff, stage;
};
// The file names end in song and mode, as in `zola-20021-50`. They must differ, since the
// recordings share one folder.
const RecordingPlan kWanted[] = {
    {"Zolimba", "zola-20021-50", kKaraoke, 20021, 1, 1}, {"Linlu", "lin-20023-50", kKaraoke, 20023, 1, 1},
    {"Kofimbo", "kofi-20025-1", 1, 20025, 2, 2},         {"Junjolo", "jun-20022-2", 2, 20022, 3, 1},
    {"Noorli", "noor-20026-3", 3, 20026, 2, 1},          {"Ravolo", "ravi-20024-4", 4, 20024, 2, 2},
};

// Returns when the result window is open, because MakeRecording then taps Save in it.
void Sing(LiveGame& game, int song) {
  constexpr double kLongestSong = 180;
  // The song's own lead track takes the microphone's place before the room is made, so the round
  // has a voice from its start.
  auto lead = AudioClip::FromBytes("lead", *Files::Read(Format("content/songs/music/{0}-lead.mp3", song)));
  lead->LoadNow();
  Microphone::StandIn(lead);
  Client::Send<Qm::CS_PacketRoomCreateReq>([&](auto& request) {
    request.roomname = "Evening songs";
    request.roomkind = Qm::ROOMKIND::ROOMKIND_KTV;
    request.gamemode = Qm::GAMEMODE::SINGLE_GAMEMODE_KSONG;
    request.passwd = "rehearsal";
    request.stage = request.wutai = 0;
  });
  // Requests take effect later, so each step waits for the one before: the room's window before
  // the song is chosen, and the song in the room's list before Begin is tapped.
  game.WaitFor("SingWattingWindow/Container/BottomRight/SelectSong", 60);
  Client::Send<Qm::CS_PacketRoomSelectSongReq>([&](auto& request) { request.song = song; });
  game.Until("the song's turn", [] { return !Room::CurrentRoom()->Songs.empty(); });
  game.Tap("SingWattingWindow/Container/BottomRight/Begin");
  game.WaitFor("DanceResultWindow", kLongestSong);
}

// Replaces the player `maker` by `owner` everywhere.
void ChangeOwner(Session& owner, int maker, GameRecorder& recorder) {
  // The recorder must be loaded already. Only numbers equal to `maker` change, so other players of
  // the round keep theirs.
  Qm::RoomInfoRecord& info = *recorder.roomInfo;
  auto rename = [&](int& usersn) {
    if (usersn == maker) usersn = owner.usersn;
  };
  // The slot is described anew from the owner's data, as a new number alone would leave the
  // maker's description in it. Slots without baseinfo are skipped.
  for (auto& slot : info.players)
    if (slot->baseinfo && slot->baseinfo->usersn == maker)
      Server::Rooms::DescribePlayer(owner.server, owner.usersn, *slot);
  rename(info.self);
  // `rename` compares the number, but the nick below is replaced without a check, so the maker
  // must be the room's master.
  rename(info.roominfo->mastersn);
  info.roominfo->masternick = Server::Players::Base(owner.server, owner.usersn).nick;
  // Sing sets a password for its room, which has no place in a shared recording.
  info.roominfo->passwdstr.clear();
  if (auto* sung = dynamic_cast<SingGameRecorder*>(&recorder))
    for (auto& result : sung->ktvGameRecord->results) rename(result->usersn);
  // A karaoke recorder leaves here. Dances also carry the player's number in each score and
  // action.
  auto* danced = dynamic_cast<DanceRecorder*>(&recorder);
  if (!danced) return;
  for (auto& result : danced->baseInfo->results) rename(result->usersn);
  for (auto& group : danced->baseInfo->playerScores)
    for (auto& score : group->scores) rename(score->id);
  for (auto& group : danced->baseInfo->playerAction)
    for (auto& action : group->actions) rename(action->id);
}

bool MakeRecording(const RecordingPlan& wanted, const std::string& folder) {
  const std::string home = std::filesystem::absolute(Format("build/home/recording_{0}", wanted.who));
  // With an empty home, the round saved below is the first in the list, which `at(0)` relies on.
  std::filesystem::remove_all(home);
  LiveGame game({.home = home});
  Session* owner = nullptr;
  // The pointer is used again after the round, so `game` and its server must live until then.
  game.server.Do([&] {
    owner = &Server::Inhabitants::Named(game.server, wanted.who);
    Server::Inhabitants::Reserve(*owner);  // keeps the owner out of the round
  });
  if (wanted.mode == kKaraoke)
    Sing(game, wanted.song);
  else
    RecordedRound{wanted.mode, wanted.song, wanted.diff, wanted.stage}.Dance(game);
  game.Tap("DanceResultWindow/Buttons/Save");
  auto& records = GameRecordManager::Instance();
  // The mode's factory creates the recorder type that ChangeOwner tells apart by its casts. Both
  // `at` calls throw if there is no such mode or no recording.
  auto recorder = records.Modes().at(wanted.mode)();
  recorder->Load(Bytes(*Files::Read(records.ListRecordings().at(0))));
  game.server.Do([&] { ChangeOwner(*owner, game.usersn, *recorder); });
  const std::string name = Format("{0}.replay", wanted.file);
  std::printf("%s: %d points\n", name.c_str(), recorder->getHotGoals());
  return recorder->Save(std::filesystem::absolute(folder) / name);
}

}  // namespace

// The try covers the whole body: an exception ends with 1, like a failed save, and wrong usage
// with 2. NAME is compared with `who`, not with the file name.
int main(int count, char** words) try {
  if (count < 2) return std::fprintf(stderr, "recordings FOLDER [NAME]\n"), 2;
  for (auto& wanted : kWanted)
    if ((count < 3 || std::string(words[2]) == wanted.who) && !MakeRecording(wanted, words[1])) return 1;
} catch (const std::exception& error) {
  std::fprintf(stderr, "%s\n", error.what());
  return 1;
}
