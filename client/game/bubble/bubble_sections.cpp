// Breaks divide a bubble chart into sections. In a section before a show time, hits fill a bar.
#include "client/game/bubble/bubble_dance_controller.hpp"
#include "client/game/rhythm/dance_game.hpp"
#include "client/model/songs/dance_song_data.hpp"
#include "client/world/scene/effect_target.hpp"
#include "client/world/sound/sound_controller.hpp"
#include "engine/device/device.hpp"
#include "engine/widgets/widgets.hpp"

namespace {
constexpr int kFinalShowTime = 2, kPercentNeeded = 80;
constexpr unsigned kOverflowSound = 2017;
constexpr double kBannerSeconds = 1;
}  // namespace

void BubbleDanceController::OnPrepareDatas() {
  SCRIPTED(BubbleDanceController, OnPrepareDatas);
  keyHint->SetActive(!Device::IsPhone() && !m_IsReplay);
  // Runs parallel to m_Breaks: entry i holds the possible hits of the section that ends at break
  // i.
  m_NotesNum.assign(m_Breaks.size(), 0);
  auto count = [&](int line, int hits) {
    const auto next = std::ranges::lower_bound(m_Breaks, line, {}, &BreakNote::startLine);
    if (next != m_Breaks.end()) m_NotesNum[next - m_Breaks.begin()] += hits;
  };
  for (auto& note : m_AllShortNotes[kOnlyKey]) count(note->noteLine, 1);
  for (auto& note : m_AllLongNotes[kOnlyKey])
    count(note->startLine, IsSlide(*note) ? static_cast<int>(note->longPos.size()) + 1
                                          : (note->endLine - note->startLine + 1) / 2);
  // Walks backwards, so an erase does not shift the entries still to be visited. Both lists lose
  // the same index, or the counts would belong to the wrong breaks.
  for (auto i = std::ssize(m_Breaks) - 1; i >= 0; --i) {
    if (m_NotesNum[i] > 0 || m_Breaks[i]->isShowTime) continue;
    m_Breaks.erase(m_Breaks.begin() + i);
    m_NotesNum.erase(m_NotesNum.begin() + i);
  }
}

void BubbleDanceController::CountShowTimeHit() {
  ++m_ShowTimeJudgeCount;
  m_ShowTimeBar->SetValue(static_cast<float>(m_ShowTimeJudgeCount) /
                          static_cast<float>(std::max(m_ShowTimeNotesNum, 1)));
  const bool overflows = m_ShowTimeJudgeCount > m_ShowTimeNotesNum;
  // The exchange returns the former state, so effect and sound come when the count first exceeds
  // the need. With 80 needed, hit 80 fills the bar, hit 81 sets them off and hit 82 does nothing
  // more.
  if (std::exchange(showshowtimefulleffect, overflows) || !overflows) return;
  m_ShowtimeBarEffect->ShowEffect(0);
  SoundController::Instance->PlaySoundEffect(kOverflowSound);
}

// True for lesson and newcomer songs.
bool BubbleDanceController::HasOneShowTime() const {
  const auto song = m_Game->m_SongData->ID();
  return song == DanceSongData::kLesson || song == DanceSongData::kLesson + 1;
}

void BubbleDanceController::OnLateUpdate() {
  SCRIPTED(BubbleDanceController, OnLateUpdate);
  if (!m_Start || m_Breaks.empty() || LinesUntilDue(m_Breaks.front()->startLine) > 0) return;
  const auto passed = m_Breaks.front();
  // Must run before the count is reset below, because it reports the hits of the section that has
  // just ended.
  if (passed->isShowTime) OnShowTime();
  ++m_Round;
  m_Breaks.erase(m_Breaks.begin());
  m_ShowTimeRoud = !m_Breaks.empty() && m_Breaks.front()->isShowTime;
  if (m_ShowTimeRoud) {
    m_ShowTimeJudgeCount = 0;
    // Breaks are erased from the front but m_NotesNum is not, so m_Round is the index of the
    // coming section. The product is computed in 64 bits and rounded down: 33 hits give 26.
    m_ShowTimeNotesNum = static_cast<int>(std::int64_t{m_NotesNum.at(m_Round)} * kPercentNeeded / 100);
  }
  if (passed->isShowTime && (showTimeNum >= kFinalShowTime || HasOneShowTime())) return;
  StopRoutine("OnBreak");
  Run(OnBreak(passed), "OnBreak");
}

void BubbleDanceController::OnShowTime() {
  SCRIPTED(BubbleDanceController, OnShowTime);
  ++showTimeNum;
  ReportShowTime(showTimeNum, m_ShowTimeJudgeCount >= m_ShowTimeNotesNum,
                 showTimeNum == kFinalShowTime || HasOneShowTime());
  m_ShowTimeBarLayer->SetActive(false);
  m_ShowTimeBar->SetValue(0);
  m_Combo->node->SetActive(false);
  m_ShowtimeBarEffect->HideEffect();
}

// Announces the next section for a second.
Routine BubbleDanceController::OnBreak(std::shared_ptr<BreakNote> breaknote) {
  SCRIPTED_ROUTINE(BubbleDanceController, OnBreak, breaknote);
  // Waits for the length of the break less the banner's second, so the banner ends with the break.
  // For 32 lines at 8 per second it waits 3 seconds.
  co_await Seconds(static_cast<float>(breaknote->endLine - breaknote->startLine) / m_LinePerSecond -
                   kBannerSeconds);
  if (m_ShowTimeRoud) {
    m_FinishMoveLayer->SetActive(true);
    m_ShowTimeBarLayer->SetActive(true);
    m_ShowTimeBar->SetValue(0);
  } else {
    m_RoundLabel->SetText(std::to_string(m_Round + 1));
    m_RoundLayer->SetActive(true);
  }
  m_Combo->node->SetActive(false);
  co_await Seconds(kBannerSeconds);
  m_FinishMoveLayer->SetActive(false);
  m_RoundLayer->SetActive(false);
}
