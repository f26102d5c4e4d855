/*
 * Runs the steps of a classic match: it reads them from a file or a recording, gives each a chart
 * line and judges the player's input. PrepareDatas must fill the rounds before OnStartMusic
 * selects the first step. From then on m_Round and m_CurNoteNum name the current step, and the
 * keys, its line and the input windows follow from them. A step ends by a beat tap or by
 * CheckMissKey; both go through JudgeNotes, which scores it, moves to the next step and starts a
 * show time at the end of a round.
 */
#include "client/game/classic/classics_dance_controller.hpp"

#include <charconv>

#include "client/config/tables.hpp"
#include "client/game/classic/classics_dance_beat_bar.hpp"
#include "client/game/rhythm/dance_game.hpp"
#include "client/model/records/game_record_manager.hpp"
#include "client/model/songs/dance_song_data.hpp"
#include "client/model/songs/sing_song_data.hpp"
#include "client/resources/resource_loader.hpp"
#include "client/world/scene/effect_target.hpp"
#include "client/world/sound/sound_controller.hpp"
#include "engine/assets/text_asset.hpp"
#include "engine/widgets/second_taps.hpp"
#include "engine/widgets/widgets.hpp"

CLASS(ClassicsDanceController, DanceController);
FIELDS(ClassicsDanceController, m_BeatBar, m_ButtonBeat, m_ControlButtons, m_BeatEffect, m_ControlEffect,
       m_RoundLabel, m_RoundFinishSprite, m_RoundFinishScore150, m_RoundFinishScore120, m_NotesBackground,
       m_NotesBackCover, m_NotesSpriteLight, m_NotePfb, m_NotesGrid, m_NoteSpriteName, m_Finger,
       m_ScoreEffects, m_Rules, m_TargetKeys, m_ClickKeys, m_StepData, m_RoundSection, m_StepCouplePart,
       m_StepCoupleDance, m_NotesList, m_BackgroundMinWidth, m_GridWidth, beatcenter, m_WaitBeat,
       m_CurNoteNum, m_Round, m_CurrentNoteLine, m_ShowNotes, rateLine, maxNoteCount, showfingle,
       showTimeNum);

using enum DanceScore;

namespace {

constexpr int kLinesPerBar = 32, kBarsPerStep = 2, kBarsBetweenRounds = 3;
constexpr int kTooLate = 8;  // lines after a step's line at which it is missed
constexpr float kPressSeconds = 0.3f, kJudgementSeconds = 0.7f;
constexpr unsigned kJudgementSounds[] = {2029, 2030, 2031, 2032, 2032};  // by DanceScore
constexpr unsigned kComboToShow = 5;
constexpr int kHitsToLearn = 2;

// The step lists run through the whole song from index 0, in the order of the file. They match the
// steps as played only if the file is sorted by round.
int ValueOrZero(const std::vector<int>& list, int index) {
  return index >= 0 && index < std::ssize(list) ? list[index] : 0;
}

}  // namespace

void ClassicsDanceController::OnAwake() {
  SCRIPTED(ClassicsDanceController, OnAwake);
  MakeKeyRow();
  for (auto& button : m_ControlButtons) {
    Listener::Get(button->node)->SetPress({this, &ClassicsDanceController::OnNoteKey});
    SecondTaps::AllowQuickTaps(button->node);
  }
  Listener::Get(m_ButtonBeat->node)->SetPress({this, &ClassicsDanceController::OnBeat});
  SecondTaps::AllowQuickTaps(m_ButtonBeat->node);
  // The mark belongs to the beat bar, but PulseKeyRow lights it together with the row.
  beatcenter = m_BeatBar->m_PerfectCenter->Get<Sprite>();
  ShowButtons(false);
}

void ClassicsDanceController::ShowButtons(bool shown) {
  m_ButtonBeat->node->SetActive(shown);
  for (auto& button : m_ControlButtons) button->node->SetActive(shown);
}

Held<ClassicsDanceRecoder> ClassicsDanceController::Recording() const {
  // Empty if the base has no recorder or one of another class, so callers test it first.
  return std::dynamic_pointer_cast<ClassicsDanceRecoder>(DanceController::Recording());
}

// The chart

void ClassicsDanceController::PrepareDatas(Qm::GAMEMODE mode, std::shared_ptr<DanceSongData> songdata,
                                           int diff, DanceGame* game, float speedRate) {
  // Whatever mode and speed the caller asks for, the base gets the classic mode and a speed of 1.
  SCRIPTED(ClassicsDanceController, PrepareDatas, mode, songdata, diff, game, speedRate);
  // The base loads no notes in this mode.
  DanceController::PrepareDatas(Qm::GAMEMODE::SINGLE_GAMEMODE_CLASSIC, songdata, diff, game, 1);
  m_WaitBeat = songdata->WaitBeat();
  m_BeatBar->Init(songdata);
  m_Rules->SetActive(!m_IsReplay && !IsLesson());
  try {
    for (auto& step : ReadSteps(*songdata, diff)) {
      const bool couples = game->m_TeamMode == DanceGame::kCouples;
      // The couple column holds codes whose tens digit tells the partners apart; see IsOwn.
      m_StepData[step->Period].push_back(couples ? step->CoupleStepDirection : step->StepDirection);
      // The first step of a round creates its entry with the 3 bars of pause, and each step adds
      // 2. A round of four steps is thus 3 + 4 * 2 = 11 bars long.
      m_RoundSection.try_emplace(step->Period, kBarsBetweenRounds).first->second += kBarsPerStep;
      m_StepCouplePart.push_back(step->Part);
      m_StepCoupleDance.push_back(step->Dance);
    }
  } catch (const std::exception& fault) {
    throw DamagedChart(Format("name:{0} id:{1} diff:{2}: {3}", songdata->Name(), songdata->ID(),
                              NameOf(static_cast<BpmCoefficient>(diff)), fault.what()));
  }
}

ClassicsDanceRecoder::Steps ClassicsDanceController::ReadSteps(const DanceSongData& song, int diff) {
  ClassicsDanceRecoder::Steps steps;
  auto played = std::dynamic_pointer_cast<ClassicsDanceRecoder>(GameRecordManager::Instance().CurRecorder());
  // A replay prefers the steps stored in its recording, so it stays true to the match even if the
  // step file differs. An older recording, or one without steps, falls through to the file.
  if (m_IsReplay && !m_isGuide && played && played->recordVer >= GameRecorder::kFirstWithTexts)
    steps = played->GetDanceSteps();
  if (!steps.empty()) return steps;

  const std::string path = Format("music/Classic/{0}-{1}.bytes", song.ID(), diff);
  auto file = Common::ResourceLoader::Exists(path) ? Common::ResourceLoader::Load<TextAsset>(path) : nullptr;
  if (!file) throw DamagedChart("There is no step file " + path);
  auto table = std::make_shared<QmUtils::DataVector<Qm::DanceStep>>();
  if (!table->Load(Bytes(file->text))) throw DamagedChart(Format("The step file {0} is damaged", path));
  for (auto step : table->GetUnits()) {
    steps.push_back(step);
    // Stores the step for a later replay, which reads it back through GetDanceSteps.
    if (auto recorder = Recording()) recorder->AddDanceStep(step);
  }
  // Without steps HasCurrentStep would stay false, and nothing could be entered or judged.
  if (steps.empty()) throw DamagedChart(Format("The step file {0} has no steps", path));
  return steps;
}

int ClassicsDanceController::CountStepsOfRound() const {
  // Uses find because operator[] would add an empty round, and IsLastRound would then take it for
  // a real one. The 0 for an absent round makes HasCurrentStep false after the last round, which
  // ends input and misses.
  auto round = m_StepData.find(m_Round);
  return round == m_StepData.end() ? 0 : static_cast<int>(round->second.size());
}

bool ClassicsDanceController::IsLastRound(int num) {
  SCRIPTED(ClassicsDanceController, IsLastRound, num);
  // Rounds must be numbered without gaps: with rounds 1, 2 and 4, the show time after round 2
  // counts as the final one.
  return !m_StepData.contains(num);
}

int ClassicsDanceController::getCouplePart(int step) {
  SCRIPTED(ClassicsDanceController, getCouplePart, step);
  return ValueOrZero(m_StepCouplePart, step);
}

int ClassicsDanceController::getCoupleDance(int step) {
  SCRIPTED(ClassicsDanceController, getCoupleDance, step);
  return ValueOrZero(m_StepCoupleDance, step);
}

int ClassicsDanceController::GetJudgeLine() {
  SCRIPTED(ClassicsDanceController, GetJudgeLine);
  int bars = 1 + kBarsPerStep * m_CurNoteNum;
  for (auto [round, length] : m_RoundSection)
    if (round >= 1 && round < m_Round) bars += length;
  return bars * kLinesPerBar;
}

// Parses "1|3|2" as 0, 2, 1, skipping invalid keys.
std::vector<int> ClassicsDanceController::GetKeys() {
  SCRIPTED(ClassicsDanceController, GetKeys);
  std::vector<int> keys;
  if (!HasCurrentStep()) return keys;
  for (auto token : Split(m_StepData[m_Round][m_CurNoteNum - 1], '|')) {
    const auto digits = Trim(token);
    int value = 0;
    // A token such as "2x" fails the end test. An empty one, or a number too large for int, leaves
    // the value at 0 and is dropped by the second test.
    if (std::from_chars(digits.begin(), digits.end(), value).ptr == digits.end() && value > 0)
      keys.push_back(value - 1);
  }
  return keys;
}

void ClassicsDanceController::SetTargetNotes() {
  SCRIPTED(ClassicsDanceController, SetTargetNotes);
  if (!HasCurrentStep()) return;
  SetTargetKeys(GetKeys());
  // Recorded after SetTargetKeys has dropped unusable keys, so the recording holds the row as it
  // was shown.
  if (auto recorder = Recording())
    for (int key : m_TargetKeys) recorder->AddGameKeys(m_MusicTime, key);
}

// The music

void ClassicsDanceController::OnStartMusic() {
  SCRIPTED(ClassicsDanceController, OnStartMusic);
  // Comes first, since the line, the keys and the row below are all worked out from these two
  // numbers.
  m_Round = m_CurNoteNum = 1;
  m_CurrentNoteLine = GetJudgeLine();
  ShowStepNumber(1);
  SetTargetNotes();
  ShowNotes(true);
  ShowButtons(true);
}

void ClassicsDanceController::CheckInput() {
  SCRIPTED(ClassicsDanceController, CheckInput);  // nothing to do: OnNoteKey gets the presses
}

void ClassicsDanceController::OnLateUpdate() {
  SCRIPTED(ClassicsDanceController, OnLateUpdate);
  m_BeatBar->UpdateMusic(m_JudgeLine);
  PulseKeyRow();
  // The bar and the pulse above also run before the first line and in replays; the rest is for
  // live play.
  if (m_JudgeLine < 0 || !HasCurrentStep() || m_IsReplay) return;
  UpdateKeyRowVisibility();
  UpdateLesson();
}

// Input

bool ClassicsDanceController::AcceptsTouches() const {
  // A lesson takes touches just while it is paused.
  return !m_IsReplay && m_JudgeLine >= 0 && HasCurrentStep() && (!IsLesson() || m_isPause);
}

void ClassicsDanceController::OnNoteKey(Node* button, bool pressed) {
  SCRIPTED(ClassicsDanceController, OnNoteKey, button, pressed);
  const TouchTimeScope then(*this);
  if (pressed && AcceptsTouches() && IsNoteWithinLines(kRowLead)) UpdateNoteKey(button);
}

void ClassicsDanceController::UpdateNoteKey(Node* button) {
  SCRIPTED(ClassicsDanceController, UpdateNoteKey, button);
  // One button may stand in the list under several numbers. The press then keeps them all and
  // matches a key if one of them fits.
  std::vector<int> numbers;
  for (int number = 0; number < std::ssize(m_ControlButtons); ++number)
    if (m_ControlButtons[number]->node == button) numbers.push_back(number);
  // Once the player's keys are complete, further presses are ignored instead of spoiling the row.
  if (numbers.empty() || GetNextKey() == kNoKey) return;
  m_ClickKeys.push_back(numbers);
  // Recorded before the check, because a wrong press clears m_ClickKeys.
  if (auto recorder = Recording())
    for (int number : numbers) recorder->AddSelfHitKey(m_MusicTime, number);
  CheckInputKeys();
  AdvanceLessonAfterKey();
  m_ControlEffect.at(numbers[0])->ShowEffect(kPressSeconds);
}

void ClassicsDanceController::OnBeat(Node* button, bool pressed) {
  SCRIPTED(ClassicsDanceController, OnBeat, button, pressed);
  const TouchTimeScope then(*this);
  if (pressed && AcceptsTouches() && IsNoteWithinLines(IsLesson() ? 0 : kTapLead)) UpdateBeat();
}

void ClassicsDanceController::UpdateBeat() {
  SCRIPTED(ClassicsDanceController, UpdateBeat);
  m_BeatBar->UpdateMusic(m_JudgeLine);  // the hit is marked where it was judged
  // Taken before JudgeNotes, which sets m_CurrentNoteLine to the next step.
  const float distance = std::abs(m_JudgeLine - static_cast<float>(m_CurrentNoteLine));
  // A tap with keys still to enter is a miss, however well timed.
  JudgeNotes(GetNextKey() == kNoKey ? GetScore(distance) : DS_Miss);
  if (auto recorder = Recording()) recorder->AddSelfHitKey(m_MusicTime, kRecordedBeat);
  m_BeatEffect->ShowEffect(kPressSeconds);
  AdvanceLessonAfterStep();
}

// Judging

DanceScore ClassicsDanceController::GetScore(float line) {
  SCRIPTED(ClassicsDanceController, GetScore, line);
  const DanceScore grade = Grade(line, rateLine);
  // This mode knows no bad hit: code further on can treat everything but a miss as a hit.
  return grade == DS_Bad ? DS_Miss : grade;
}

void ClassicsDanceController::CheckMissKey() {
  SCRIPTED(ClassicsDanceController, CheckMissKey);
  if (!HasCurrentStep() || m_JudgeLine <= static_cast<float>(m_CurrentNoteLine + kTooLate)) return;
  JudgeNotes(DS_Miss);
  if (m_isNewBee) HideGuideFinger();
}

void ClassicsDanceController::JudgeNotes(DanceScore score) {
  SCRIPTED(ClassicsDanceController, JudgeNotes, score);
  UpdateScore(score);
  // In a round of four steps the number becomes 5 after the last, which starts step 1 of the next
  // round. Only this last step decides whether the show time counts as a success.
  if (++m_CurNoteNum > CountStepsOfRound()) {
    m_CurNoteNum = 1;
    ++m_Round;
    OnShowTime(score != DS_Miss, IsLastRound(m_Round));
  }
  m_CurrentNoteLine = GetJudgeLine();
  // The new line and keys must be in place before the visibility is checked. The next step is then
  // more than 32 lines away, so the old row disappears.
  if (!m_IsReplay) SetTargetNotes();
  UpdateKeyRowVisibility();
}

void ClassicsDanceController::UpdateCombo(DanceScore score) {
  SCRIPTED(ClassicsDanceController, UpdateCombo, score);
  // A hit below perfect ends the combo just as a miss does, and clears allcombo for good.
  m_ComboNum = score == DS_Perfect ? m_ComboNum + 1 : 0;
  allcombo = allcombo && score == DS_Perfect;
  UpdateScoreComboUI(score);
}

void ClassicsDanceController::UpdateScoreComboUI(DanceScore score) {
  SCRIPTED(ClassicsDanceController, UpdateScoreComboUI, score);
  const bool hit = score != DS_Miss;
  hit ? m_BeatBar->Beat() : m_BeatBar->Miss();
  // Equality makes the rules disappear once, at the second hit; misses don't count.
  if (hit && ++stepsHit == kHitsToLearn) m_Rules->SetActive(false);
  // Relies on m_CurNoteNum still naming the judged step, so JudgeNotes raises it only after
  // UpdateScore.
  if (hit && m_CurNoteNum == CountStepsOfRound()) {
    Node* banner = (score == DS_Perfect ? m_RoundFinishScore150 : m_RoundFinishScore120)->node;
    banner->SetActive(true);
    PlayClip(banner, "ScoreBeat");
  }
  // A negative score turns into a huge unsigned number, so this one comparison guards both ends of
  // the table.
  if (const auto grade = static_cast<std::size_t>(score); grade < std::size(kJudgementSounds)) {
    SoundController::Instance->PlaySoundEffect(kJudgementSounds[grade]);
    m_ScoreEffects.at(grade)->ShowEffect(kJudgementSeconds);
  }
  if (m_ComboNum >= kComboToShow) ReportCombo();
  DanceController::UpdateScoreComboUI(score);
}

void ClassicsDanceController::OnShowTime(bool isok, bool isfinal) {
  SCRIPTED(ClassicsDanceController, OnShowTime, isok, isfinal);
  constexpr double kToLastPage = 9, kToLessonsEnd = 12;
  // Takes the whole display away; ShowKeyRow switches the node on again for the next round.
  node->SetActive(false);
  ReportShowTime(++showTimeNum, isok, isfinal);
  if (!IsLesson()) return;
  CallLater("OnShowTimeFinish", kToLastPage);
  m_Game->CallLater("DanceFinish", kToLessonsEnd);
}
