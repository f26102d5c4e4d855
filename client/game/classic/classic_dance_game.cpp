/*
 * Runs a match from the count-down on the song's first beats to the scores of its steps.
 * OnUpdateGame moves two linked states forward, one stage per call, and play begins with the go
 * signal. A local grade goes through OnGetScore to OnPlayerMissed, which keeps the result, records
 * it and makes the dancer react; then it is sent to the room. Scores that come in through GetScore
 * are gathered and handed to the base class together after a quiet beat. A player who leaves has
 * the gathered score set to zero.
 */
#include "client/game/classic/classic_dance_game.hpp"

#include "client/game/classic/classics_dance_recoder.hpp"
#include "client/game/rhythm/match_windows.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/model/records/game_record_manager.hpp"
#include "client/model/rooms/room.hpp"
#include "client/model/songs/dance_song_data.hpp"
#include "client/world/avatar/dance_animator.hpp"
#include "engine/animation/tween.hpp"

// An empty subclass gives this window a type of its own to register.
class ClassicsDanceWindow : public MatchWindow {};
CLASS(ClassicsDanceWindow, MatchWindow);

CLASS(ClassicDanceGame, DanceGame);
FIELDS(ClassicDanceGame, m_BoysTime, m_GirlsTime, baseScores, m_GameState, m_ReadyGoState, m_preUseMiss,
       m_preUserScore);

using enum GameState;
using enum ReadyGoState;

void ClassicDanceGame::SetRecorder() {
  SCRIPTED(ClassicDanceGame, SetRecorder);
  GameRecordManager::Instance().SetRecorder(std::make_shared<ClassicsDanceRecoder>());
}

void ClassicDanceGame::OnAwake() {
  SCRIPTED(ClassicDanceGame, OnAwake);
  m_GameMode = Qm::GAMEMODE::SINGLE_GAMEMODE_CLASSIC;
}

void ClassicDanceGame::LoadGameData() {
  SCRIPTED(ClassicDanceGame, LoadGameData);
  constexpr unsigned kLessonTempo = 62;
  constexpr float kShowBeats = 16, kLongestShow = 9;
  SetUpLessonSong(kLessonTempo);
  DanceGame::LoadGameData();
  // Sixteen beats, but at most 9 seconds: beats of 0.5 s give 8 s, while beats of 0.97 s would
  // give 15.5 s and are cut to 9.
  m_ShowtimeTime = std::min(kShowBeats * m_SongData->BeatTime(), kLongestShow);
}

// The count-down

void ClassicDanceGame::OnUpdateGame(float tick) {
  SCRIPTED(ClassicDanceGame, OnUpdateGame, tick);
  constexpr unsigned kCountSound = 2051, kReadySound = 2050, kGoSound = 2052;
  // Counts beats from the end of the song's wait. With a wait of 2 s and beats of 0.5 s, beat 3 is
  // reached at 3.5 s.
  auto reached = [&](float beats) {
    return m_MusicTime >= m_SongData->WaitTime() + beats * m_SongData->BeatTime();
  };
  // The branches form a chain in which each stage requires the one before it. If a long frame
  // passes several beats, the following calls catch up one stage at a time, so no sprite is left
  // showing.
  if (m_GameState == STATE_WAITING) {
    if (!reached(0)) return;
    m_GameState = STATE_READYGO;
    ClientMsgDispatcher::Instance().Dispatch(MH_Guild, MA_Show);  // starts a tutorial's cues
  } else if (m_ReadyGoState == STATE_NONE && reached(2)) {
    m_Ready->SetActive(false);
    Count(STATE_3, nullptr, m_Spirt3, kCountSound);
  } else if (m_ReadyGoState == STATE_3 && reached(3)) {
    m_Spirt3->SetActive(false);
    Count(STATE_2, nullptr, m_Spirt2, kCountSound);
  } else if (m_ReadyGoState == STATE_2 && reached(4)) {
    m_Spirt2->SetActive(false);
    Count(STATE_1, nullptr, m_Spirt1, kCountSound);
  } else if (m_ReadyGoState == STATE_1 && reached(5)) {
    // The 1 fades out here and is switched off three beats later, when the go signal comes.
    Count(STATE_READY, m_Spirt1, m_Ready, kReadySound);
  } else if (m_ReadyGoState == STATE_READY && reached(8)) {
    m_Spirt1->SetActive(false);
    Count(STATE_GO, m_Ready, m_Go, kGoSound);
    m_GameState = STATE_PLAYING;
    StartRoutine("HideGo");
  }
}

// Pass null for fading when the caller has already hidden the previous sprite.
void ClassicDanceGame::Count(ReadyGoState state, Ref<Node> fading, Ref<Node> shown, unsigned sound) {
  constexpr float kFadeSeconds = 0.06f;
  m_ReadyGoState = state;
  if (fading) Tween::Fade(fading.get(), 0, kFadeSeconds);
  shown->SetActive(true);
  PlaySound(sound);
}

Routine ClassicDanceGame::HideGo() {
  SCRIPTED_ROUTINE(ClassicDanceGame, HideGo);
  co_await Seconds(m_SongData->BeatTime());
  m_Go->SetActive(false);
}

// Steps and scores

void ClassicDanceGame::OnGetScore(DanceScore score) {
  SCRIPTED(ClassicDanceGame, OnGetScore, score);
  // A grade outside live play must not be sent to the room again.
  if (!IsLive()) return;
  const bool miss = score == DanceScore::DS_Miss;
  OnPlayerMissed(RoleManager::Instance().UID(), miss);
  Room::SendGameScore({static_cast<Qm::PANJUNG>(score)}, miss, false, false);
}

void ClassicDanceGame::OnPlayerMissed(int player, bool miss) {
  SCRIPTED(ClassicDanceGame, OnPlayerMissed, player, miss);
  constexpr int kHit = 1, kMissed = 2;  // recorded values
  // Gains one entry per result in order, while m_preUseMiss keeps just the latest.
  playerJudgedOk[player].push_back(!miss);
  m_preUseMiss[player] = miss;
  Record(player, Action::Missed, miss ? kMissed : kHit);
  // In couples mode the reaction is left to OnCoupleStepResult; otherwise the dancer reacts at
  // once, if there is one.
  if (m_TeamMode == kCouples)
    OnCoupleStepResult(player, miss);
  else if (const auto dancer = DancerOf(player))
    dancer->PlayIsMissed(miss);
}

// Updates the ranking once for all scores of a step, which arrive at about the same time.
void ClassicDanceGame::GetScore(int id, int score, int rank) {
  SCRIPTED(ClassicDanceGame, GetScore, id, score, rank);
  m_preUserScore[id] = score;
  // Restarting the wait with each score puts the update one beat after the last one to arrive.
  StopRoutine("WaitScoreRankTick");
  StartRoutine("WaitScoreRankTick");
}

Routine ClassicDanceGame::WaitScoreRankTick() {
  SCRIPTED_ROUTINE(ClassicDanceGame, WaitScoreRankTick);
  co_await Seconds(m_SongData->BeatTime());
  // Loops over a copy, so a change to the map during the calls cannot disturb the loop.
  const auto scores = m_preUserScore;
  // The map is sorted by id, so the third argument is true just for the last entry: ids 3, 7 and
  // 12 pass 0, 0 and 1. With no scores the body does not run, so rbegin is not touched.
  for (auto [id, score] : scores) DanceGame::GetScore(id, score, id == scores.rbegin()->first);
}

void ClassicDanceGame::OnRoleLeaveRoom(Args pars) {
  SCRIPTED(ClassicDanceGame, OnRoleLeaveRoom, pars);
  // Zeroes an existing score but adds no entry for a player without one. A waiting update then
  // passes on the zero.
  if (auto waiting = m_preUserScore.find(pars.Get<int>(0)); waiting != m_preUserScore.end())
    waiting->second = 0;
  DanceGame::OnRoleLeaveRoom(pars);
}
