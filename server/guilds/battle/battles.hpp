#pragma once
// The weekly battle of the guilds: its calendar, who has signed up, who meets whom, and what a run earns.
#include "client/protocol/guild_battles.hpp"
#include "server/guilds/battle/battle_kept.hpp"
#include "server/guilds/battle/recordings.hpp"
#include "server/guilds/guilds.hpp"
#include "server/rooms/rooms.hpp"

namespace Server::Battles {

constexpr int kFamily = 4;  // the hundreds of the battle's game modes

GuildBattles::Plan Plan(GameServer& server);
bool IsOn(GameServer& server);  // songs can be danced now

// The one that runs or comes next. What is over by now, also while the server was off, has been ended and
// paid.
Kept::GuildBattle& Current(GameServer& server);
// The one whose results count for now: the latest that has begun.
Kept::GuildBattle& Shown(GameServer& server);

Kept::BattleGuild* Find(Kept::GuildBattle& battle, int guild);          // or none: it has not signed up
void SignUp(GameServer& server, Kept::GuildBattle& battle, int guild);  // with those seen last
void Pair(GameServer& server, Kept::GuildBattle& battle);               // those that have signed up
// May dance for his guild: he is in its line-up, or has come since, and there is room.
bool IsChosen(GameServer& server, Kept::GuildBattle& battle, int usersn);
// Has danced in the battle that runs, and so has to stay in his guild.
bool Needs(GameServer& server, int usersn);

const Qm::GuildBattleSongInfo* SongOf(const Kept::GuildBattle& battle, int id);              // or none
GuildBattles::Runs RunsOf(const Kept::GuildBattle& battle, const Kept::BattleGuild& guild);  // and its rival
// What a guild's dancers have earned among these runs.
std::map<int, int> Points(GameServer& server, const Kept::GuildBattle& battle, int guild,
                          const GuildBattles::Runs& runs);
std::map<int, int> Points(GameServer& server, const Kept::GuildBattle& battle,
                          const Kept::BattleGuild& guild);  // against its rival
// The guilds of a battle, the best first.
std::vector<std::shared_ptr<Qm::GuildBattleSignedGuild>> Standings(GameServer& server,
                                                                   const Kept::GuildBattle& battle);

// Runs. They go by their numbers in the battle, from 1.
using Run = std::shared_ptr<Qm::GuildBattleUserSongInfo>;
Run BeginRun(GameServer& server, const Kept::GuildBattle& battle, int guild, int usersn, int song);
int AddRun(Kept::GuildBattle& battle, Run run);                                  // complete or broken off
void TellOfRun(GameServer& server, const Kept::GuildBattle& battle, int guild);  // both guilds see it at once
Kept::BattleRecording& RecordingOf(GameServer& server, int run);
BattleRecordings::Frame FrameOf(GameServer& server, const Kept::GuildBattle& battle,
                                const Qm::GuildBattleUserSongInfo& run,
                                std::shared_ptr<Qm::PacketRecord> result);

// The inhabitants' part
void SignTheTownUp(GameServer& server, Kept::GuildBattle& battle);
void LetTheTownDance(GameServer& server, Kept::GuildBattle& battle);

}  // namespace Server::Battles
