// The simulated best rounds of inhabitants, for the rankings.
#include "client/config/rows/songs.hpp"
#include "client/protocol/messages/matches.hpp"
#include "server/core/chance.hpp"
#include "server/player/players.hpp"
#include "server/rooms/choices.hpp"
#include "server/rooms/performers.hpp"
#include "server/rooms/skill.hpp"
#include "server/rooms/tally.hpp"
#include "server/social/rankings.hpp"
#include "server/town/lives.hpp"

namespace Server {

using namespace Qm;

namespace {

// Scores a planned performance instead of a real one: PlanReports yields timed reports for the
// chart, and the judgements in them go into one Tally. Reports of another type than
// CS_PacketGameInGameReq fail the cast and are passed over.
int ScoreOf(Session& me, const ChartOutline& chart) {
  Tally tally(chart);
  for (auto& [time, report] : Performers::PlanReports(me, chart))
    if (auto* notes = dynamic_cast<const CS_PacketGameInGameReq*>(report.get()))
      for (PANJUNG judgement : notes->echo->panding) tally.Count(judgement);
  return tally.Score();
}

// Simulates a dance in falling mode, which scores most. The difficulty rises with the level.
void SimulateDance(Session& me) {
  constexpr int kLevelsToAHarderOne = 12;
  // Integer division gives one step per twelve levels: level 11 stays at kEasy, level 30 gives
  // kEasy + 2, and std::min stops the climb at kHard.
  const int diff = std::min(Choices::kEasy + Players::Base(me.server, me.usersn).level / kLevelsToAHarderOne,
                            Choices::kHard);
  std::vector<const ChartOutline*> charts;
  for (auto& chart : me.server.Rows<ChartOutline>("outlines"))
    if (chart.mode == kFalling && chart.diff == diff) charts.push_back(&chart);
  // If no falling chart has this difficulty, nothing is reported.
  if (!charts.empty())
    Rankings::Report(me.server, RANK_TYPE::RANK_TYPE_DANCE, me.usersn, ScoreOf(me, *PickRandom(charts)));
}

// Reports a score that players can still beat.
void SimulateSong(Session& me) {
  constexpr double kWeakest = 0.6, kRange = 0.3;
  auto& songs = me.server.Rows<KSongInfo>("ksong");
  if (songs.empty()) return;
  // The score if each note earned SING_PERFECT2. With 500 notes worth 100 each this is 50000, and
  // a Skill of 0.5 then reports 50000 * (0.6 + 0.3 * 0.5) = 37500.
  const int best = PickRandom(songs).notes * me.server.catalogue.Value("SING_PERFECT2");
  Rankings::Report(me.server, RANK_TYPE::RANK_TYPE_KSONG, me.usersn,
                   static_cast<int>(best * (kWeakest + kRange * Skill(me))));
}

void ReportBestRounds(Session& me, const Life& life) {
  if (life.dances) SimulateDance(me);
  if (life.songs) SimulateSong(me);
}

const Handlers kBestRounds{When(ReportBestRounds)};

}  // namespace

}  // namespace Server
