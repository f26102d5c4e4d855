#pragma once
#include "client/core/lua_behaviour.hpp"

class DanceSongData;
class Label;

// A ball crosses the bar once per bar of music, and passes the mark on the beat of a step. It runs from its
// place in the template to the mirrored one; the mark must be at three quarters.
class ClassicsDanceBeatBar : public LuaBehaviour {
 public:
  // From the template
  Ref<Node> m_MoveBall, m_PerfectCenter, m_root;
  Ref<Node> m_HitBall;  // shows briefly where the ball was hit
  Ref<Label> m_LabelRound;

  Vector3 m_StartPos{0}, m_EndPos{0}, m_PerfectPos{0};
  float m_BeatLength = 0;
  double m_BeatTime = -1000;  // time of the last hit, by Time::Real

  void Init(std::shared_ptr<DanceSongData> data);
  void StartDance();
  void UpdateMusic(float judgeline);
  void Beat();
  void Miss();
  void StartBeat();
  void ShowTime();
  void Hide(bool h);

  void Wake() override;
};
