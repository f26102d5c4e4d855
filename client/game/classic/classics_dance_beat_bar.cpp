/*
 * Moves a ball across a bar in time with the music and leaves a fading marker where the player
 * tapped. Wake takes the path from the template, and UpdateMusic then places the ball from the
 * chart line alone, so a skipped frame does no harm. Beat stores the time from which UpdateMusic
 * fades the marker, while Miss dims the bar until StartBeat restores it.
 */
#include "client/game/classic/classics_dance_beat_bar.hpp"

#include "client/model/songs/dance_song_data.hpp"
#include "engine/widgets/widgets.hpp"

CLASS(ClassicsDanceBeatBar, LuaBehaviour);
FIELDS(ClassicsDanceBeatBar, m_MoveBall, m_HitBall, m_PerfectCenter, m_LabelRound, m_root, m_StartPos,
       m_EndPos, m_PerfectPos, m_BeatLength, m_BeatTime);

void ClassicsDanceBeatBar::Wake() {
  LuaBehaviour::Wake();
  // Has to be read before UpdateMusic first moves the ball, or the path would start elsewhere.
  m_StartPos = m_MoveBall->LocalPosition();
  m_EndPos = {-m_StartPos.x, m_StartPos.y, m_StartPos.z};
  m_PerfectPos = m_PerfectCenter->LocalPosition();
  m_BeatLength = static_cast<float>(m_PerfectCenter->Need<Widget>()->Width());
  node->SetActive(false);
}

void ClassicsDanceBeatBar::Init(std::shared_ptr<DanceSongData> data) {
  SCRIPTED(ClassicsDanceBeatBar, Init, data);
  node->SetActive(false);
  m_HitBall->Need<Widget>()->SetAlpha(0);
}

void ClassicsDanceBeatBar::StartDance() {
  SCRIPTED(ClassicsDanceBeatBar, StartDance);
  node->SetActive(true);
}

void ClassicsDanceBeatBar::UpdateMusic(float judgeline) {
  SCRIPTED(ClassicsDanceBeatBar, UpdateMusic, judgeline);
  constexpr float kRun = 32, kToTheMark = 24, kLeadIn = 10 * kRun;  // chart lines
  const float share = std::fmod(judgeline + kToTheMark + kLeadIn, kRun) / kRun;
  m_MoveBall->SetLocalPosition(m_StartPos + (m_EndPos - m_StartPos) * share);
  // Falls from 1 to 0 during the second after the hit.
  m_HitBall->Need<Widget>()->SetAlpha(static_cast<float>(std::max(1 - (Time::Real() - m_BeatTime), 0.0)));
}

void ClassicsDanceBeatBar::Beat() {
  SCRIPTED(ClassicsDanceBeatBar, Beat);
  m_HitBall->SetLocalPosition(m_MoveBall->LocalPosition());
  m_HitBall->Need<Widget>()->SetAlpha(1);
  m_BeatTime = Time::Real();
}

void ClassicsDanceBeatBar::Miss() {
  SCRIPTED(ClassicsDanceBeatBar, Miss);
  node->Need<Widget>()->SetAlpha(0.5f);
}

void ClassicsDanceBeatBar::StartBeat() {
  SCRIPTED(ClassicsDanceBeatBar, StartBeat);
  node->Need<Widget>()->SetAlpha(1);
}

void ClassicsDanceBeatBar::ShowTime() {
  SCRIPTED(ClassicsDanceBeatBar, ShowTime);
  node->Need<Widget>()->SetAlpha(0);
}

void ClassicsDanceBeatBar::Hide(bool h) {
  SCRIPTED(ClassicsDanceBeatBar, Hide, h);
  m_root->SetActive(!h);
}
