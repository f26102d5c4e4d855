/*
 * Measures how far the dancers' clips drift from the song's beat, and fails when the gap grows too
 * wide. The fixture turns both the music time and an animator's progress into beats and compares
 * the two. One test runs in every mode that PerfectPlayer knows, at ten frames a second, and
 * disturbs dancer 12 with misses and a show time. The other joins as a watcher who hears of a show
 * time late.
 */
#include "client/model/songs/dance_song_data.hpp"
#include "client/model/songs/dancing_manager.hpp"
#include "client/world/avatar/role.hpp"
#include "client/world/avatar/role_controller.hpp"
#include "engine/objects/world.hpp"
#include "tests/client/rhythm/rehearsing.hpp"

namespace {

constexpr int kOther = 12;
constexpr double kSlowFrame = 0.1;

struct Beats : Rehearsing {
  float BeatsPassed() const {  // returns the song's position in beats
    // Beats count from the first entry of the song's dance motions, so the position is negative
    // before that moment.
    const float first = DancingManager::Instance().GetDanceMotion(game->m_SongData->ID())->begin()->first;
    return (game->m_MusicTime - first) / game->m_SongData->BeatTime();
  }
  // Returns how many beats a dancer is ahead of the song; none while a clip fades in or has no beats.
  std::optional<float> BeatsAhead(const Animator& animator) const {
    constexpr float kDance = 8, kShow = 16;  // beats per clip
    const std::string state = animator.State();
    const bool isShow = state.starts_with("Showtime");
    if (isShow && game->m_GameMode != Qm::GAMEMODE::SINGLE_GAMEMODE_CLASSIC)
      return {};  // show clips of other modes last 9 seconds
    if (animator.NextLength() > 0 || state == "dance_daiji_01" || (!isShow && !state.starts_with("dance_")))
      return {};
    // The remainder drops whole clips, as a dance clip repeats every 8 beats: progress 1.25 is
    // beat 10, and with the song at beat 18.1 the difference of -8.1 becomes -0.1. For show clips
    // the period is 1, so only the place within a beat counts.
    return std::remainder(animator.NormalizedTime() * (isShow ? kShow : kDance) - BeatsPassed(),
                          isShow ? 1 : kDance);
  }
};
struct OnTheBeat : Beats, testing::WithParamInterface<std::size_t> {};
INSTANTIATE_TEST_SUITE_P(, OnTheBeat, testing::Range<std::size_t>(0, PerfectPlayer::Modes().size()),
                         [](auto& each) { return PerfectPlayer::Modes()[each.param].name; });

}  // namespace

TEST_P(OnTheBeat, DancersStayInTimeAfterMissesAndInShowTimes) {
  constexpr float kEnd = 60;
  const auto& mode = PerfectPlayer::Modes()[GetParam()];
  Rehearse({.mode = mode.number, .song = 20026, .stage = "roof_terrace"});
  PerfectPlayer hands;
  hands.leavesOut = 9;
  std::set<std::string> seen;
  for (bool stumbles = false, shows = false; game && game->m_MusicTime < kEnd; Step(kSlowFrame)) {
    if (!game->m_IsStart) continue;
    // The exchange lets a post happen only when the state changes, for example at beats 32 and 40.
    // std::fmod keeps the sign, so a negative position counts as below 8, too.
    if (const bool now = std::fmod(BeatsPassed(), 32) < 8;
        now != std::exchange(stumbles, now))  // misses during 8 of every 32 beats
      World::Post([this, now] { game->OnPlayerMissed(kOther, now); });
    if (game->inShowTime && !std::exchange(shows, true))
      World::Post([this] { game->OnShowTime(kOther, game->showtimenum, true, false); });
    for (int id : {usersn, kOther}) {
      const Animator& animator = *game->m_Roles.at(id)->Controller()->Animator();
      const std::string state = animator.State();
      // The search starts at index 2 to pass over the first underscore of names such as w_miss_01,
      // which becomes w_miss.
      seen.insert(state.substr(0, state.find('_', 2)));
      EXPECT_NEAR(BeatsAhead(animator).value_or(0), 0, 0.2f)
          << state << " of " << id << " at " << game->m_MusicTime;
      EXPECT_NE(state, "dance_daiji_01") << id << " stands idle at " << game->m_MusicTime;
      if (HasFailure()) return;
    }
  }
  EXPECT_TRUE(seen.contains("w_miss"));
  if (mode.name == "Classic") EXPECT_TRUE(seen.contains("Showtime"));
}

TEST_F(Beats, AWatcherWhoIsNotifiedLateSeesTheShowTimeOnTheBeat) {
  constexpr float kLate = 0.15f, kStart = 48 * 0.4f + kLate;
  Rehearse({.mode = 1, .song = 20026, .stage = "roof_terrace", .slot = Room::kDancers});
  DanceTo(kStart);
  World::Post([this] { game->OnShowTime(kOther, 1, true, false); });
  DanceTo(kStart + 2);
  const Animator& animator = *game->m_Roles.at(kOther)->Controller()->Animator();
  EXPECT_TRUE(animator.State().starts_with("Showtime"));
  // Unlike value_or above, value() throws if the clip cannot be measured, so a clip that is still
  // fading in cannot pass.
  EXPECT_NEAR(BeatsAhead(animator).value(), 0, 0.05f);
}
