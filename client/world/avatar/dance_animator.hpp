#pragma once
#include "client/core/lua_behaviour.hpp"
#include "client/model/player/role_parts.hpp"
#include "client/model/songs/dancing_manager.hpp"
#include "engine/animation/animator.hpp"

// Plays the choreography of a song on an avatar, by its own clock, and the special clips of a match: misses,
// cheers, openings, couple dances and showtimes. Meanwhile the choreography runs on unseen, and then resumes
// at the position of the music.
class DanceAnimator : public LuaBehaviour {
 public:
  void SetAnimator(Animator* animator);
  void SetGender(Gender gender);
  void SetMotions(unsigned id);  // loads the choreography of song `id`, and shows the idle pose

  void Play();
  void Play(float time);  // starts at `time` in the music, in seconds
  void ContinueDance();
  void PlayIsMissed(bool missed);
  void playCheerUp(bool missed);
  void PlayCoupleDance(int danceindex, bool missed, float speed);
  void PlayTeamOpen(int team, int index);
  void PlayCoupleOpen(int team, int index);
  void StopTeamOpen();
  bool PlayShowTime(bool danceend, float showtimetime, float starttime);
  bool PlayShowtimeTeam(int index, bool danceend, float showtimetime, float starttime);
  bool PlayShowtimeCouple(int index, bool danceend, float showtimetime, float starttime);
  bool PlayFailShowTime(bool danceend, float showtimetime, float starttime);
  void SetShowTimeEndFlag();
  void StopDance(bool isEnding, bool playIdle);
  void PlayIdle();
  void PauseDance(bool pause);

  Routine PlayShowTime1(bool danceend);
  Routine PlayShowTimeTeam1(bool danceend);
  Routine PlayShowTimeTeam2(bool danceend);
  Routine PlayShowTimeCouple(bool danceend);
  Routine PlayFailShowTime1(bool danceend);

  void Update() override;
  void OnPause(bool paused) override;

 private:
  static constexpr float kFade = 0.5f, kAhead = 0.03f;
  std::string Own(std::string_view clip) const;                      // adds "m_" or "w_"
  void Fade(const std::string& clip, float speed, float start = 0);  // `start` in seconds of music
  void Take();                                                       // moves the next motion to `current`
  void Enter();  // fades to `current`, at the position of the music
  Routine Show(std::string clip, float length, bool danceend);
  void EndShowTime(bool danceend);

  Timeline motions;  // upcoming
  MotionData current;
  Ref<Animator> animator;
  Gender gender = Gender::None;
  bool isPlaying = false, isPaused = false, isEnding = false;
  bool missed = false, special = false, showTime = false;  // each hides the choreography
  float musicTime = 0, showTimeLength = 9, showTimeStart = 0, oldSpeed = 1;
  double lastTime = 0;
  std::string coupleShowTime;
};
