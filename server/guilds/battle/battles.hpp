#pragma once
// The weekly guild battle: its schedule, sign-ups, pairings, and the points for runs.
#include "client/protocol/guild_battles.hpp"
#include "server/guilds/battle/battle_kept.hpp"
#include "server/guilds/battle/recordings.hpp"
#include "server/guilds/guilds.hpp"
#include "server/rooms/rooms.hpp"

namespace Server::Battles {

constexpr int kFamily = 4;  // hundreds digit of the battle's game modes

GuildBattles::Plan Plan(GameServer& server);
bool IsOn(GameServer& server);  // songs can be danced now

// Returns the running or next battle. First ends past ones and sends their rewards, even after a shutdown.
Kept::GuildBattle& Current(GameServer& server);
// The battle whose results are shown: the latest that has begun.
Kept::GuildBattle& LatestBattle(GameServer& server);

Kept::BattleGuild* Find(Kept::GuildBattle& battle, int guild);          // null: not signed up
void SignUp(GameServer& server, Kept::GuildBattle& battle, int guild);  // with the members seen most recently
void PairGuilds(GameServer& server, Kept::GuildBattle& battle);
// True for members in the line-up, or who joined later while it has room. False for players who have danced
// for another guild.
bool IsChosen(GameServer& server, Kept::GuildBattle& battle, int usersn);
// True if the player has danced in the running battle, and so must stay in the guild.
bool MustStayInGuild(GameServer& server, int usersn);

const Qm::GuildBattleSongInfo* FindSong(const Kept::GuildBattle& battle, int id);  // null: not found
// The runs of a guild and its rival.
GuildBattles::Runs RunsOfBothGuilds(const Kept::GuildBattle& battle, const Kept::BattleGuild& guild);
// Returns the points of each of a guild's dancers, from `runs`.
std::map<int, int> PointsByDancer(GameServer& server, const Kept::GuildBattle& battle, int guild,
                                  const GuildBattles::Runs& runs);
std::map<int, int> PointsByDancer(
    GameServer& server, const Kept::GuildBattle& battle,
    const Kept::BattleGuild& guild);  // from the runs of the guild and its rival
// The guilds of a battle, the best first.
std::vector<std::shared_ptr<Qm::GuildBattleSignedGuild>> Standings(GameServer& server,
                                                                   const Kept::GuildBattle& battle);

// Runs are numbered within the battle, from 1.
using Run = std::shared_ptr<Qm::GuildBattleUserSongInfo>;
Run BeginRun(GameServer& server, const Kept::GuildBattle& battle, int guild, int usersn, int song);
int AddRun(Kept::GuildBattle& battle, Run run);  // returns the run's number
void RefreshBothGuilds(GameServer& server, const Kept::GuildBattle& battle, int guild);
Kept::BattleRecording& RecordingOf(GameServer& server, int run);
BattleRecordings::RunDetails RunDetailsOf(GameServer& server, const Kept::GuildBattle& battle,
                                          const Qm::GuildBattleUserSongInfo& run,
                                          std::shared_ptr<Qm::PacketRecord> result);

// Inhabitants
void SignInhabitantsUp(GameServer& server, Kept::GuildBattle& battle);
void LetInhabitantsDance(GameServer& server, Kept::GuildBattle& battle);

}  // namespace Server::Battles
