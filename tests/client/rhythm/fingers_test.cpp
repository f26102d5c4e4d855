// Tests which results dancers of different skill get with each chart: the client judges, the server grades.
#include "server/rooms/rounds.hpp"
#include "server/rooms/tally.hpp"
#include "tests/client/rhythm/rehearsing.hpp"

namespace {

constexpr int kEasy = 1, kHard = 3;

struct DancerAccuracy {
  double late = 0, unsteady = 0;  // seconds
  int leavesOut = 0;
};
constexpr DancerAccuracy kExact{}, kSteady{.late = 0.01, .unsteady = 0.02},
    kCasual{.late = 0.02, .unsteady = 0.045, .leavesOut = 20};

struct DanceSkill : Rehearsing, testing::WithParamInterface<std::tuple<int, int>> {  // mode and song
  const int mode = std::get<0>(GetParam()), song = std::get<1>(GetParam());

  // Plays one chart with the given accuracy and lets the server's tally grade what the client
  // judged. The score sent during the round is not used.
  Qm::PacketRecord Dance(int diff, const DancerAccuracy& person) {
    PerfectPlayer hands;
    hands.late = person.late, hands.unsteady = person.unsteady, hands.leavesOut = person.leavesOut;
    Rehearse({.mode = mode, .song = song, .diff = diff});
    DanceTo(game->m_LeftTime, 1.0 / 15);
    std::optional<Server::Tally> tally;
    // The chart is looked up inside the server's callback, so the tally is an optional that is
    // filled there and read afterwards.
    server.Do([&] { tally.emplace(*Server::Rounds::FindChart(server, song, mode, diff)); });
    for (DanceScore score : judged) tally->Count(static_cast<Qm::PANJUNG>(score));
    return tally->Result();
  }
};

// Range leaves out its end: modes 1 to 4 with songs 20021 to 20028 make 32 pairs.
INSTANTIATE_TEST_SUITE_P(, DanceSkill, testing::Combine(testing::Range(1, 5), testing::Range(20021, 20029)));

}  // namespace

TEST_P(DanceSkill, HigherSkillEarnsBetterGrades) {
  using enum Qm::RANK_PANDING;
  int exact = 0;
  for (int diff = kEasy; diff <= kHard; ++diff) {
    // The new score moves into exact and the previous one into easier. The first round compares
    // with 0, and after the loop exact holds the score of the hard chart, which the checks below
    // need.
    const int easier = std::exchange(exact, Dance(diff, kExact).score);
    EXPECT_GT(exact, easier) << "difficulty " << diff;
  }
  const auto steady = Dance(kHard, kSteady), casual = Dance(kHard, kCasual);
  EXPECT_EQ(steady.rank_panding, RANK_S);
  EXPECT_LE(steady.score, exact);
  EXPECT_LT(casual.rank_panding, RANK_S);
  EXPECT_GE(casual.rank_panding, RANK_C) << "hard is no wall";
  EXPECT_LT(casual.score, steady.score);
  EXPECT_GE(Dance(kEasy, kCasual).rank_panding, RANK_B) << "beginners are treated kindly";
}
