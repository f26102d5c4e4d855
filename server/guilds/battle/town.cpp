// Inhabitants in the guild battle: their guilds always sign up, and have danced when a battle begins.
#include "server/guilds/battle/battles.hpp"
#include "server/rooms/rounds.hpp"
#include "server/town/inhabitants.hpp"

namespace Server {

// Signs up the inhabitants' guilds. Leaves the places of long-absent members free for new members.
void Battles::SignInhabitantsUp(GameServer& server, Kept::GuildBattle& battle) {
  for (Session* one : Inhabitants::All(server)) {
    const int number = Guilds::Of(server, one->usersn);
    auto* guild = Guilds::Find(server, number);
    if (!guild || Guilds::Member(*guild, one->usersn)->duty != Guilds::kHead) continue;
    SignUp(server, battle, number);
    auto& entry = *battle.guilds.back();
    entry.chosen = 0;
    std::erase_if(entry.dancers, [&](int usersn) {
      return !server.FindPlayer(usersn) && Now() - Guilds::Member(*guild, usersn)->seen >= Inhabitants::kWait;
    });
  }
}

void Battles::LetInhabitantsDance(GameServer& server, Kept::GuildBattle& battle) {
  const int songsEach = server.catalogue.Value("FAMILY_MATCH_CHALLENGE_NUM");
  for (Session* one : Inhabitants::All(server)) {
    auto* guild = Find(battle, Guilds::Of(server, one->usersn));
    if (!guild || !std::ranges::count(guild->dancers, one->usersn)) continue;
    for (int i = 0; i < songsEach; ++i) {
      auto& song = *battle.songs[static_cast<std::size_t>(one->usersn + i) % battle.songs.size()];
      auto* chart = Rounds::FindChart(server, song.musicid, static_cast<int>(song.gamemode) % kModesInFamily,
                                      song.diff);
      if (!chart) continue;
      const int number = AddRun(battle, BeginRun(server, battle, guild->guild, one->usersn, song.id));
      auto& run = *battle.runs.back();
      auto& recording = RecordingOf(server, number);
      recording.result = std::make_shared<Qm::PacketRecord>();
      recording.file = BattleRecordings::Simulate(Performers::PlanReports(*one, *chart), *chart,
                                                  RunDetailsOf(server, battle, run, recording.result));
      run.score = recording.result->score;
      run.iscomplete = true;
      run.sec = number;  // seconds; keeps the runs in order
    }
  }
}

}  // namespace Server
