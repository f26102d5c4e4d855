#include "client/world/dance_animator.hpp"
#include "tests/client/world/town.hpp"

TEST(WorldDancing, ATimelineIsReadOrRefused) {
  auto& dances = DancingManager::Instance();
  auto motions = dances.Analyze("0\nstep\n0\n2\n1\n-----\n2\nturn\n0.25\n1.5\n0.75\n-----\n");
  ASSERT_EQ(motions->size(), 2u);
  const MotionData& turn = motions->at(2);
  EXPECT_EQ(turn.ClipName, "turn");
  EXPECT_FLOAT_EQ(turn.NormalizedTime, 0.25f);
  EXPECT_FLOAT_EQ(turn.Speed, 0.75f);
  for (auto* damaged : {"0\nstep\n0\n", "0\nstep\nx\n2\n1\n-----\n", "nan\nstep\n0\n2\n1\n-----\n"})
    EXPECT_ANY_THROW(dances.Analyze(damaged)) << damaged;
  Singletons::Clear();
}
