// Inhabitants in the guild battle: their guilds always sign up, and have danced when a battle begins.
#include "server/core/damaged_record.hpp"
#include "server/guilds/battle/battles.hpp"
#include "server/rooms/rounds.hpp"
#include "server/town/inhabitants.hpp"

namespace Server {

namespace {

// Needs the guild signed up first, as an inhabitant who is not among its dancers gets no run.
void LetDance(Session& inhabitant, Kept::GuildBattle& battle) {
  auto& server = inhabitant.server;
  const int usersn = inhabitant.usersn, songsEach = server.catalogue.Value("FAMILY_MATCH_CHALLENGE_NUM");
  auto* guild = Battles::Find(battle, Guilds::Of(server, usersn));
  if (!guild || !std::ranges::count(guild->dancers, usersn)) return;
  for (int i = 0; i < songsEach; ++i) {
    // The dancer's number shifts the first song, which spreads the runs over the battle. For
    // number 7, with three songs each and five in the battle, the indices are 2, 3 and 4. The
    // battle needs at least one song, or this divides by 0.
    auto& song = *battle.songs[static_cast<std::size_t>(usersn + i) % battle.songs.size()];
    auto* chart =
        Rounds::FindChart(server, song.musicid, static_cast<int>(song.gamemode) % kModesInFamily, song.diff);
    if (!chart) continue;
    const auto run = Battles::BeginRun(server, battle, guild->guild, usersn, song.id);
    const auto result = std::make_shared<Qm::PacketRecord>();
    // Fills `result` through the frame's shared pointer, so the score can be read only after this
    // call.
    const auto file = BattleRecordings::Simulate(Performers::PlanReports(inhabitant, *chart), *chart,
                                                 Battles::RunDetailsOf(server, battle, *run, result));
    run->score = result->score;
    run->iscomplete = true;
    // The battle shares this object, so changing it after AddRun still counts. The run's number
    // replaces the time from BeginRun, and is also the key of the recording below.
    run->sec = Battles::AddRun(battle, run);  // seconds; keeps the runs in order
    auto& recording = Battles::RecordingOf(server, run->sec);
    recording.result = result;
    recording.file = file;
  }
}

}  // namespace

// Signs up the inhabitants' guilds. Leaves the places of long-absent members free for new members.
void Battles::SignInhabitantsUp(GameServer& server, Kept::GuildBattle& battle) {
  for (Session* one : Inhabitants::All(server))
    SkipIfDamaged(server, [&] {
      const int number = Guilds::Of(server, one->usersn);
      auto* guild = Guilds::Find(server, number);
      // Lets the head alone through, so a guild with several inhabitants is signed up once.
      if (!guild || Guilds::Member(*guild, one->usersn)->duty != Guilds::kHead) return;
      SignUp(server, battle, number);
      auto& entry = *battle.guilds.back();
      entry.chosen = 0;
      // Both conditions must hold: a member whom FindPlayer finds stays, however long ago they
      // were seen.
      std::erase_if(entry.dancers, [&](int usersn) {
        return !server.FindPlayer(usersn) &&
               Now() - Guilds::Member(*guild, usersn)->seen >= Inhabitants::kWait;
      });
    });
}

void Battles::LetInhabitantsDance(GameServer& server, Kept::GuildBattle& battle) {
  for (Session* one : Inhabitants::All(server)) SkipIfDamaged(server, [&] { LetDance(*one, battle); });
}

}  // namespace Server
