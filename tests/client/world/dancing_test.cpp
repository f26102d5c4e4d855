/*
 * Checks that dancers change between waiting, dancing and missing for any song, and that the text
 * of a timeline is either read in full or refused.
 */
#include "client/world/avatar/dance_animator.hpp"
#include "tests/client/world/town.hpp"

// Plays the dances of a song that has its own, and of one without, with misses.
TEST(WorldDancing, DancersHaveMotionsForAnySongAndForMisses) {
  Town town;
  Role* role = Town::PlaceAvatar(Town::MakePlayer(1, "Ravi", Gender::Boy));
  DanceAnimator* dance = role->DanceAnimator();
  for (unsigned song : {20021u, 99999u}) {  // song 99999 has no dance of its own
    dance->SetMotions(song);
    // Holds for both songs, so the one without a dance must be given motions from elsewhere.
    EXPECT_GT(DancingManager::Instance().GetDanceMotion(song)->size(), 10u);
    auto animator = role->Controller()->Animator();
    EXPECT_EQ(animator->State(), "m_daiji001");
    dance->Play(30.5f);
    Town::Frames(20);
    EXPECT_TRUE(animator->State().starts_with("dance_")) << animator->State();
    // A miss interrupts the dance, and its end must lead back into one.
    dance->PlayIsMissed(true);
    Town::Frames(20);
    EXPECT_EQ(animator->State(), "m_miss_01");
    dance->PlayIsMissed(false);
    Town::Frames(20);
    EXPECT_TRUE(animator->State().starts_with("dance_")) << animator->State();
  }
}

TEST(WorldDancing, TimelinesAreParsedAndDamagedOnesRefused) {
  auto& dances = DancingManager::Instance();
  auto motions = dances.Analyze("0\nstep\n0\n2\n1\n-----\n2\nturn\n0.25\n1.5\n0.75\n-----\n");
  ASSERT_EQ(motions->size(), 2u);
  // 2 is the key from the record's first line, not an index: the two records have the keys 0 and
  // 2.
  const MotionData& turn = motions->at(2);
  EXPECT_EQ(turn.ClipName, "turn");
  EXPECT_FLOAT_EQ(turn.NormalizedTime, 0.25f);
  EXPECT_FLOAT_EQ(turn.Speed, 0.75f);
  // One ends too early, one has a letter for a number, and one has "nan", which number parsers may
  // accept.
  for (auto* damaged : {"0\nstep\n0\n", "0\nstep\nx\n2\n1\n-----\n", "nan\nstep\n0\n2\n1\n-----\n"})
    EXPECT_ANY_THROW(dances.Analyze(damaged)) << damaged;
  Singletons::Clear();
}
