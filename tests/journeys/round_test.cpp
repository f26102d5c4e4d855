/*
 * Dances one round in each of PerfectPlayer's modes, then checks the player's result and coins.
 */
#include "client/model/records/game_record_manager.hpp"
#include "tests/client/playing.hpp"
#include "tools/journey/journeys.hpp"
#include "tools/journey/perfect_player.hpp"

namespace {
struct RoundJourney : Playing, testing::WithParamInterface<std::size_t> {};
// The parameter is an index into Modes(), not a mode's number; a mode added there gets its own
// named test.
INSTANTIATE_TEST_SUITE_P(, RoundJourney, testing::Range<std::size_t>(0, PerfectPlayer::Modes().size()),
                         [](auto& each) { return PerfectPlayer::Modes()[each.param].name; });
}  // namespace

TEST_P(RoundJourney, APlayerDancesWithThreeInhabitants) {
  OpenARoom(*this);
  DanceARound(*this, PerfectPlayer::Modes()[GetParam()].number);
  const auto& results = GameRecordManager::Instance().Dance()->baseInfo->results;
  // Stops the test on a wrong count, before results[0] is read.
  ASSERT_EQ(results.size(), 4u);
  EXPECT_EQ(results[0]->usersn, usersn);
  EXPECT_EQ(results[0]->miss, 0);
  EXPECT_EQ(RoleManager::Instance().SelfData()->PartyDanceCoin, 6);
}
