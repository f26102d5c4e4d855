/*
 * Steps through a timeline of dance motions against its own music clock and cross-fades the
 * animator to each motion as it falls due. SetAnimator, SetGender and SetMotions come first; then
 * Play starts the clock, Update advances it and Take moves the next motion to current. The missed,
 * special and showTime flags only keep Update from calling Enter, so the timeline still moves on
 * behind another clip, and ContinueDance joins it at the present position. Showtimes run as
 * routines that read showTimeLength and showTimeStart, and end by resuming or stopping the dance.
 */
#include "client/world/avatar/dance_animator.hpp"

#include "engine/base/time.hpp"

CLASS(DanceAnimator, LuaBehaviour);

namespace {
constexpr const char* kIdle = "dance_daiji_01";
constexpr float kSoloClip = 9, kCoupleClip = 8;  // seconds that the showtime clips last
}  // namespace

std::string DanceAnimator::Own(std::string_view clip) const {
  return (gender == Gender::Boy ? "m_" : "w_") + std::string(clip);
}

void DanceAnimator::Fade(const std::string& clip, float speed, float start) {
  animator->speed = speed;
  // With start 4, a frame of 0.02 s and speed 1.5, the clip is entered at 3.98 * 1.5 = 5.97 s. A
  // start of 0 gives a slightly negative time.
  const float now = start - Time::Frame();  // the animator adds this frame's time
  animator->CrossFade(clip, kFade, now * speed);
}

void DanceAnimator::SetAnimator(Animator* value) {
  SCRIPTED(DanceAnimator, SetAnimator, value);
  animator = value;
}
void DanceAnimator::SetGender(Gender value) {
  SCRIPTED(DanceAnimator, SetGender, value);
  gender = value;
}

void DanceAnimator::SetMotions(unsigned id) {
  SCRIPTED(DanceAnimator, SetMotions, id);
  motions = *DancingManager::Instance().GetDanceMotion(id);
  auto controller = Assets::Find<AnimationController>(Format("Dancing/{0}.controller", id));
  if (!controller)
    controller =
        Assets::Load<AnimationController>(Format("Dancing/{0}.controller", DancingManager::kFallback));
  animator->SetController(controller);
  animator->speed = 1;
  animator->Play(Own("daiji001"));
}

// The choreography

void DanceAnimator::Take() {
  // Precondition: motions is not empty, which the callers check. Motions are used up, so a second
  // run of the song needs SetMotions again.
  current = motions.begin()->second;
  motions.erase(motions.begin());
}
void DanceAnimator::Enter() {
  // Adds the time since the last Update, unless paused, because musicTime is only as fresh as that
  // call.
  const double now = musicTime + (isPaused ? 0 : Time::Real() - lastTime);
  const float passed =
      current.Duration > 0 ? (static_cast<float>(now) - current.BeginTime) / current.Duration : 0;
  // The motion may begin part of the way in: with NormalizedTime 0.5, BeginTime 10, Duration 4 and
  // a clock at 11, passed is 0.25, share is 0.625 and the fade starts at 2.5 s.
  const float share = current.NormalizedTime + (1 - current.NormalizedTime) * passed;
  Fade(current.ClipName, current.Speed, share * current.Duration);
}

void DanceAnimator::Update() {
  if (!isPlaying || isPaused) return;
  double now = Time::Real();
  musicTime += static_cast<float>(now - std::exchange(lastTime, now));
  // A motion that begins at 10 and lasts 4 gives way at 13.97, a little early. At most one motion
  // is taken per call.
  if (current.BeginTime + current.Duration > musicTime + kAhead) return;
  if (motions.empty()) {
    isPlaying = false;
    return;
  }
  Take();
  if (!missed && !special && !showTime) Enter();
}

void DanceAnimator::Play() {
  SCRIPTED(DanceAnimator, Play);
  if (motions.empty()) return;
  isPlaying = true;
  lastTime = Time::Real();
  musicTime = 0;
  Take();
  Enter();
}

void DanceAnimator::Play(float time) {
  SCRIPTED(DanceAnimator, Play, time);
  // Motions that ended before time are dropped; one that ends exactly then stays.
  auto isOver = [=](const MotionData& motion) { return motion.BeginTime + motion.Duration < time; };
  while (!motions.empty() && isOver(motions.begin()->second)) motions.erase(motions.begin());
  if (motions.empty()) return;
  isPlaying = true;
  lastTime = Time::Real();
  musicTime = time;
  Take();
  ContinueDance();
}

void DanceAnimator::ContinueDance() {
  SCRIPTED(DanceAnimator, ContinueDance);
  missed = special = false;
  Enter();
}

void DanceAnimator::StopDance(bool ending, bool playIdle) {
  SCRIPTED(DanceAnimator, StopDance, ending, playIdle);
  isPlaying = false;
  // Once isEnding is set, later calls still stop the clock but do not start the idle clip again.
  if (!playIdle || isEnding) return;
  isEnding = ending;
  CallLater("PlayIdle", 0);
}
void DanceAnimator::PlayIdle() {
  SCRIPTED(DanceAnimator, PlayIdle);
  Fade(kIdle, 1);
}

void DanceAnimator::PauseDance(bool pause) {
  SCRIPTED(DanceAnimator, PauseDance, pause);
  // Saves the speed only on the change to paused, or a repeated pause would store 0 and the
  // animator would stay frozen after the resume.
  if (pause && !isPaused)
    oldSpeed = std::exchange(animator->speed, 0.0f);
  else if (!pause && isPaused)
    animator->speed = oldSpeed;
  isPaused = pause;
}
void DanceAnimator::OnPause(bool) { lastTime = Time::Real(); }  // pauses do not count

// Clips of a match

void DanceAnimator::PlayIsMissed(bool value) {
  SCRIPTED(DanceAnimator, PlayIsMissed, value);
  if (value) Fade(Own("miss_01"), 1);
  // A repeated miss has restarted its clip by now and needs no more. False goes on if either flag
  // is set, so it also ends a cheer or couple dance.
  if (value == missed && !special) return;
  missed = value;
  special = false;
  if (!value) ContinueDance();
}

void DanceAnimator::playCheerUp(bool isMissed) {
  SCRIPTED(DanceAnimator, playCheerUp, isMissed);
  special = true;
  Fade(Own(isMissed ? "miss_01" : "jiayou_01"), 1);
}

void DanceAnimator::PlayCoupleDance(int danceindex, bool isMissed, float speed) {
  SCRIPTED(DanceAnimator, PlayCoupleDance, danceindex, isMissed, speed);
  special = true;
  if (isMissed)
    Fade(Own("miss_01"), 1);
  else
    Fade(Own(Format("ql_dance_{0:D2}", danceindex)), speed);
}

void DanceAnimator::PlayTeamOpen(int team, int index) {
  SCRIPTED(DanceAnimator, PlayTeamOpen, team, index);
  animator->speed = 1;
  // Team 2 with index 0 plays "L_zudui_02"; other teams or indices only reset the speed.
  if ((team == 1 || team == 2) && (index == 0 || index == 1))
    animator->Play(Format("{0}_zudui_0{1}", index == 0 ? "L" : "R", team));
}
void DanceAnimator::PlayCoupleOpen(int team, int index) {
  SCRIPTED(DanceAnimator, PlayCoupleOpen, team, index);
  animator->speed = 1;
  if ((team == 1 || team == 2) && (index == 0 || index == 1))
    animator->Play(Format("{0}_ql_open_0{1}", index == 0 ? "m" : "w", team));
}
void DanceAnimator::StopTeamOpen() {
  SCRIPTED(DanceAnimator, StopTeamOpen);
  animator->speed = 1;
  animator->Play(kIdle);
}

// Showtimes

namespace {
// Players who join late see the clip from `start`, or from its beginning if a third has passed.
float LateJoinStart(float length, float start) { return length / 3 < start ? 0 : start; }
}  // namespace

bool DanceAnimator::PlayShowTime(bool danceend, float showtimetime, float starttime) {
  SCRIPTED(DanceAnimator, PlayShowTime, danceend, showtimetime, starttime);
  showTimeLength = showtimetime;
  // With a 9 s showtime a start of 3 is kept, while 3.5 becomes 0.
  showTimeStart = LateJoinStart(showtimetime, starttime);
  // Otherwise the older routine would later call EndShowTime in the middle of this one.
  StopRoutine("PlayFailShowTime1");
  StartRoutine("PlayShowTime1", danceend);
  return true;
}
bool DanceAnimator::PlayShowtimeTeam(int index, bool danceend, float showtimetime, float starttime) {
  SCRIPTED(DanceAnimator, PlayShowtimeTeam, index, danceend, showtimetime, starttime);
  showTimeLength = showtimetime;
  showTimeStart = LateJoinStart(showtimetime, starttime);
  StartRoutine(index == 0 ? "PlayShowTimeTeam1" : "PlayShowTimeTeam2", danceend);
  return true;
}
bool DanceAnimator::PlayShowtimeCouple(int index, bool danceend, float showtimetime, float starttime) {
  SCRIPTED(DanceAnimator, PlayShowtimeCouple, index, danceend, showtimetime, starttime);
  showTimeLength = showtimetime;
  showTimeStart = LateJoinStart(showtimetime, starttime);
  coupleShowTime = Own(index == 1 ? "ql_Showtime_01" : "ql_Showtime_02");
  StartRoutine("PlayShowTimeCouple", danceend);
  return true;
}
bool DanceAnimator::PlayFailShowTime(bool danceend, float showtimetime, float starttime) {
  SCRIPTED(DanceAnimator, PlayFailShowTime, danceend, showtimetime, starttime);
  showTimeLength = showtimetime;
  showTimeStart = starttime;
  StopRoutine("PlayShowTime1");
  StartRoutine("PlayFailShowTime1", danceend);
  return true;
}

// Stretches the clip to the length of the showtime.
Routine DanceAnimator::Show(std::string clip, float length, bool danceend) {
  showTime = true;
  // A 9 s clip in a 12 s showtime runs at 0.75, and a start of 4 enters it at about 3 s. A length
  // of 0 falls back to speed 1 rather than dividing by zero.
  Fade(clip, showTimeLength > 0 ? length / showTimeLength : 1, showTimeStart);
  co_await Seconds(showTimeLength - showTimeStart - kAhead);  // before the clip fades to idle
  EndShowTime(danceend);
}
void DanceAnimator::EndShowTime(bool danceend) {
  // Without this, Update would go on skipping Enter for later motions.
  SetShowTimeEndFlag();
  if (danceend)
    StopDance(true, true);
  else
    ContinueDance();
}
void DanceAnimator::SetShowTimeEndFlag() {
  SCRIPTED(DanceAnimator, SetShowTimeEndFlag);
  showTime = false;
}

Routine DanceAnimator::PlayShowTime1(bool danceend) {
  SCRIPTED_ROUTINE(DanceAnimator, PlayShowTime1, danceend);
  co_await Show(danceend ? "Showtime_02" : "Showtime_01", kSoloClip, danceend);
}
Routine DanceAnimator::PlayShowTimeTeam1(bool danceend) {
  SCRIPTED_ROUTINE(DanceAnimator, PlayShowTimeTeam1, danceend);
  co_await Show("L_shuangren_Showtime01", kSoloClip, danceend);
}
Routine DanceAnimator::PlayShowTimeTeam2(bool danceend) {
  SCRIPTED_ROUTINE(DanceAnimator, PlayShowTimeTeam2, danceend);
  co_await Show("R_shuangren_Showtime01", kSoloClip, danceend);
}
Routine DanceAnimator::PlayShowTimeCouple(bool danceend) {
  SCRIPTED_ROUTINE(DanceAnimator, PlayShowTimeCouple, danceend);
  co_await Show(coupleShowTime, kCoupleClip, danceend);
}
Routine DanceAnimator::PlayFailShowTime1(bool danceend) {
  SCRIPTED_ROUTINE(DanceAnimator, PlayFailShowTime1, danceend);
  showTime = true;
  float shown = 0;
  for (auto* clip : {"miss_01", "miss_02"}) {
    Fade(Own(clip), 1);
    co_await NextFrame();
    float length = animator->NextLength();
    shown += length;
    co_await Seconds(length);
  }
  // With a length of 9, clips of 3 and 2 s and a start of 1, idle fills the last 3 s. The start
  // shortens only this rest, as both clips play from their beginning.
  if (const float left = showTimeLength - shown - showTimeStart; left > 0) {
    Fade(kIdle, 1);
    co_await Seconds(left);
  }
  EndShowTime(danceend);
}
