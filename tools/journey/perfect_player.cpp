/*
 * Turns a match's chart into touches and posts them as the music reaches their lines. When a match
 * has started, Step calls the plan of its mode, which fills `planned` through Touch and Press;
 * from then on Step posts what is due in each input phase. The handler is registered once per
 * process and serves the instance that `playing` points to.
 */
#include "tools/journey/perfect_player.hpp"

#include "client/model/songs/dance_song_data.hpp"
#include "engine/objects/world.hpp"

namespace {

PerfectPlayer* playing = nullptr;

// A local static exists from the first call on, so modes can register from other files during
// static initialization, whose order between files is not fixed.
std::vector<PerfectPlayer::Mode>& RegisteredModes() {
  static std::vector<PerfectPlayer::Mode> modes;
  return modes;
}

}  // namespace

bool PerfectPlayer::Add(Mode mode) {
  // Inserts before the first greater number: 3 added to 1, 2, 5 lands before the 5.
  RegisteredModes().insert(
      std::ranges::find_if(RegisteredModes(), [&](auto& other) { return other.number > mode.number; }), mode);
  return true;
}

const std::vector<PerfectPlayer::Mode>& PerfectPlayer::Modes() { return RegisteredModes(); }

PerfectPlayer::PerfectPlayer() {
  static std::once_flag once;
  std::call_once(once, [] {  // runs before touches are read
    World::On(World::Phase::Input, "the perfect player", [] {
      if (playing) playing->Step();
    });
  });
  playing = this;
}

PerfectPlayer::~PerfectPlayer() {
  playing = nullptr;
  // The planned releases vanish with this object, so touches still held are ended here.
  for (auto& touch : Input::Touches()) Input::PostTouch(touch.finger, TouchPhase::Cancelled, touch.position);
}

void PerfectPlayer::Touch(float line, int finger, TouchPhase phase, Vector2 point) {
  Hand& hand = hands[finger];
  if (phase == TouchPhase::Began) {
    // Drawn when a touch begins and kept in `hands` for its moves and its end, so the whole touch
    // shifts or drops out together. With leavesOut = 3, touches 3, 6 and 9 are missing.
    const double off = late + (unsteady > 0 ? std::normal_distribution(0.0, unsteady)(chance) : 0);
    hand = {.off = static_cast<float>(off) / game->m_SongData->StickTime(),
            .leftOut = leavesOut > 0 && ++touches % leavesOut == 0};
  }
  if (!hand.leftOut)
    planned.emplace(line + hand.off, InputEvent{.phase = phase, .code = finger, .position = point});
}

void PerfectPlayer::Press(float from, float to, int finger, Vector2 point) {
  constexpr float kTapSeconds = 0.08f;  // the shortest tap of a thumb
  Touch(from, finger, TouchPhase::Began, point);
  Touch(std::max(to, from + kTapSeconds / game->m_SongData->StickTime()), finger, TouchPhase::Ended, point);
}

void PerfectPlayer::Step() {
  if (!game) {
    const auto found = World::FindComponent<DanceGame>();
    if (!found || !found->m_IsStart || found->m_IsReplay) return;
    game = found;
    planned.clear();
    hands.clear();
    // Back to the default seed, so a plan repeated with the same settings errs in the same way.
    chance.seed();
    touches = 0;
    for (auto& mode : Modes())
      if (mode.number == static_cast<int>(game->m_GameMode)) mode.plan(*game, *this);
  }
  const double songBegan = game->m_LastTime - game->m_MusicTime;  // when the song was heard to begin
  while (!planned.empty()) {
    auto [line, event] = *planned.begin();
    event.time = songBegan + (line + 1) * game->m_SongData->StickTime();
    if (event.time > Time::Real()) break;
    // Only beginnings are held back, so a finger already down can still move and lift.
    if (!rests || event.phase != TouchPhase::Began) Input::Post(event);
    planned.erase(planned.begin());
  }
}
