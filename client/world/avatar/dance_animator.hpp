#pragma once
#include "client/core/lua_behaviour.hpp"
#include "client/model/player/role_parts.hpp"
#include "client/model/songs/dancing_manager.hpp"
#include "engine/animation/animator.hpp"

// Dances an avatar through the choreography of a song, by a clock of its own, and through the special clips
// of a match: misses, cheers, openings, couple dances and showtimes. While one of these shows, the
// choreography runs on unseen and is entered again where the music has come to.
class DanceAnimator : public LuaBehaviour {
 public:
  void SetAnimator(Animator* animator);
  void SetGender(Gender gender);
  void SetMotions(unsigned id);  // of a song; shows the idle pose

  void Play();
  void Play(float time);  // joins at that second of the music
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
  std::string Own(std::string_view clip) const;                      // "m_" or "w_" before it
  void Fade(const std::string& clip, float speed, float start = 0);  // `start` in seconds of music
  void Take();   // the next motion of the timeline becomes the current one
  void Enter();  // fades to the current motion, at the position of the music
  Routine Show(std::string clip, float length, bool danceend);
  void EndShow(bool danceend);

  Timeline motions;  // what is still to come
  MotionData current;
  Ref<Animator> animator;
  Gender gender = Gender::None;
  bool isPlaying = false, isPaused = false, isEnding = false;
  bool missed = false, special = false, showTime = false;  // each hides the choreography
  float musicTime = 0, showTimeLength = 9, showTimeStart = 0, oldSpeed = 1;
  double lastTime = 0;
  std::string coupleShowTime;
};
