// The key row of a step: its target keys, the entered ones, and its display.
#include "client/core/helper.hpp"
#include "client/core/prefab_manager.hpp"
#include "client/game/classic/classics_dance_beat_bar.hpp"
#include "client/game/classic/classics_dance_controller.hpp"
#include "client/game/rhythm/dance_game.hpp"
#include "client/world/scene/effect_target.hpp"
#include "engine/animation/clip_player.hpp"
#include "engine/widgets/widgets.hpp"

using Recorder = ClassicsDanceRecoder;

namespace {

constexpr int kRoundText = 818000;

void PlayKeyHitEffect(Node* icon) {
  constexpr float kSeconds = 0.2f, kSpeed = 2.5f;
  if (!icon->IsActive()) return;  // in a long frame, a key may be pressed before the row is shown
  icon->Need<EffectTarget>()->ShowEffect(kSeconds);
  auto* clips = icon->Need<ClipPlayer>();
  clips->SetSpeed("Entered", kSpeed);
  clips->Play("Entered");
}

}  // namespace

void ClassicsDanceController::MakeKeyRow() {
  // These icons are made once and reused by all steps, so their number is also the longest
  // possible row.
  for (int i = 0; i < maxNoteCount; ++i) {
    Node* icon = PrefabManager::Instantiate(m_NotePfb.get(), m_NotePfb->Parent());
    icon->name = Format("note_{0}", i);
    icon->SetLocalScale(Vector3(1));
    icon->SetActive(false);
    m_NotesList.push_back(icon->Get<Sprite>());
  }
  // Measured before SetTargetKeys changes the width, which it works out from this value each time.
  m_BackgroundMinWidth = static_cast<float>(m_NotesBackground->Width());
  m_GridWidth = m_NotesGrid->cellWidth;
  m_NotesBackground->node->SetActive(false);
}

bool ClassicsDanceController::IsOwn(int key) const {
  // Key 12 is button 2 for the partner with gender value 1; key 2 is for both. Outside couples the
  // tens digit is ignored.
  const int who = key / 10;
  return who == 0 || m_Game->m_TeamMode != DanceGame::kCouples || who == static_cast<int>(m_Game->m_MyGender);
}

void ClassicsDanceController::SetTargetKeys(std::vector<int> keys) {
  SCRIPTED(ClassicsDanceController, SetTargetKeys, keys);
  // Charts and recordings may be invalid: drop keys without a button or a place in the row.
  std::erase_if(keys, [&](int key) { return key < 0 || ButtonOfKey(key) >= std::ssize(m_ControlButtons); });
  // Keeps the later m_NotesList.at calls within range.
  keys.resize(std::min(keys.size(), m_NotesList.size()));
  m_TargetKeys = std::move(keys);
  // Needs the new keys in place, and also drops presses left from the step before.
  ResetKeyRow();
  const bool shared = !std::ranges::all_of(m_TargetKeys, [&](int key) { return IsOwn(key); });
  m_NotesBackground->node->Need("Partner")->SetActive(shared && !m_Rules->Active());  // `m_Rules` lies there
  // Converted before subtracting, since an unsigned 0 - 1 would wrap. With a minimum width of 100
  // and cells of 60, four keys give 280, and one key or none gives 100.
  const float further = static_cast<float>(m_TargetKeys.size()) - 1;
  m_NotesBackground->SetWidth(static_cast<int>(m_BackgroundMinWidth + m_GridWidth * std::max(further, 0.0f)));
  m_NotesBackCover->SetWidth(m_NotesBackground->Width());
}

void ClassicsDanceController::ResetKeyRow() {
  m_ClickKeys.clear();
  for (std::size_t i = 0; i < m_TargetKeys.size(); ++i) {
    Sprite& icon = *m_NotesList.at(i);
    icon.SetSprite(m_NoteSpriteName.at(ButtonOfKey(m_TargetKeys[i])) + "1");
    // The partner's keys appear as half-transparent black shapes.
    icon.SetColor(IsOwn(m_TargetKeys[i]) ? Color{1, 1, 1, 1} : Color{0, 0, 0, 0.5f});
    icon.node->Need<EffectTarget>()->HideEffect();
  }
}

int ClassicsDanceController::GetNextKey() {
  SCRIPTED(ClassicsDanceController, GetNextKey);
  std::size_t own = 0;
  // Skips as many own keys as there are presses. In the row own, partner, own with one press, the
  // third key is next.
  for (int key : m_TargetKeys)
    if (IsOwn(key) && ++own > m_ClickKeys.size()) return ButtonOfKey(key);
  return kNoKey;
}

bool ClassicsDanceController::CheckInputKeys() {
  SCRIPTED(ClassicsDanceController, CheckInputKeys);
  // Checks all presses anew from the first, pairing them with the player's own keys in order and
  // passing over the partner's.
  std::size_t press = 0;  // no iterator, since scripts may replace the list meanwhile
  for (std::size_t i = 0; i < m_TargetKeys.size() && press < m_ClickKeys.size(); ++i) {
    const int key = m_TargetKeys[i];
    if (!IsOwn(key)) continue;
    const int button = ButtonOfKey(key);
    if (!std::ranges::count(m_ClickKeys.at(press), button)) {
      // Also throws away the wrong press itself, so it doesn't count as the start of a new try.
      ResetKeyRow();
      return false;
    }
    m_NotesList.at(i)->SetSprite(m_NoteSpriteName.at(button) + "2");
    // The earlier keys are just painted again; the effect plays for the newest press alone.
    if (++press == m_ClickKeys.size()) PlayKeyHitEffect(m_NotesList.at(i)->node);
  }
  return true;
}

// Show and hide

void ClassicsDanceController::UpdateKeyRowVisibility() {
  // Acts on changes only, so the row isn't rebuilt and recorded again in every frame.
  if (IsNoteWithinLines(kRowLead) == m_ShowNotes) return;
  m_ShowNotes = !m_ShowNotes;
  ShowNotes(m_ShowNotes);
}

void ClassicsDanceController::ShowNotes(bool shownotes) {
  SCRIPTED(ClassicsDanceController, ShowNotes, shownotes);
  auto recorder = Recording();
  ShowKeyRow(shownotes);
  if (shownotes) {
    // The last step of a round goes by a special number, which ShowStepNumber and the recording
    // share.
    const int number = m_CurNoteNum < CountStepsOfRound() ? m_CurNoteNum : Recorder::kLastStep;
    ShowStepNumber(number);
    if (recorder) recorder->AddUICtrl(m_MusicTime, Recorder::kStepLabel, number);
  }
  if (recorder)
    recorder->AddUICtrl(m_MusicTime, Recorder::kRow, shownotes ? Recorder::kRowShown : Recorder::kRowHidden);
  // Auto play starts afresh each time the row is called up, also at the start of the music.
  if (shownotes && m_Auto && !m_IsReplay) OnAuto();
}

// Before the first step, shows only the beat bar.
void ClassicsDanceController::ShowKeyRow(bool shown) {
  if (shown) {
    // OnShowTime switched the node off after the previous round.
    node->SetActive(true);
    m_BeatBar->StartDance();
    // Restores full opacity if the previous step was missed.
    m_BeatBar->StartBeat();
    if (!IsNoteWithinLines(kRowLead)) return;
  }
  m_NotesBackground->node->SetActive(shown);
  for (std::size_t i = 0; i < m_NotesList.size(); ++i) {
    Node* icon = m_NotesList[i]->node;
    // Icons beyond the length of this row stay hidden.
    icon->SetActive(shown && i < m_TargetKeys.size());
    icon->Need<EffectTarget>()->HideEffect();
  }
  // The grid is laid out after the icons have been switched on or off, so that it finds this
  // step's set.
  if (shown) m_NotesGrid->Reposition();
}

void ClassicsDanceController::ShowStepNumber(int number) {
  const bool last = number == Recorder::kLastStep;
  m_RoundLabel->node->SetActive(!last);
  m_RoundFinishSprite->node->SetActive(last);
  if (last)
    m_RoundFinishSprite->node->Need<EffectTarget>()->ShowEffect(0);
  else
    m_RoundLabel->SetText(Format(Helper::GetLanguage(kRoundText), number));
}

// Lights the row in another colour on each beat: white on the beat of the tap, where the mark also swells.
void ClassicsDanceController::PulseKeyRow() {
  constexpr float kBeat = kLinesPerBeat, kHalfBeat = kBeat / 2, kDim = 0.5f, kMarkWidth = 80;
  constexpr int kBeatsPerBar = 4, kLeadIn = 10;  // keeps the remainders above 0 before the first line
  // Is 1 on a beat and 0 halfway between two. The cube below makes the flash short: at 0.5 the
  // light is only 0.5 + 0.5 * 0.125 = 0.5625.
  const float near = std::abs(std::fmod(m_JudgeLine + kLeadIn * kBeat, kBeat) - kHalfBeat) / kHalfBeat;
  const float light = kDim + (1 - kDim) * near * near * near;
  // Rounds to the nearest beat, so the colour changes halfway between beats, where the light is
  // lowest and the jump doesn't show.
  const int beat =
      static_cast<int>((m_JudgeLine + kHalfBeat) / kBeat + kLeadIn * kBeatsPerBar) % kBeatsPerBar;
  auto channel = [&](int own) { return beat == 0 || beat == own ? light : kDim; };
  // Beat 1 lights green, 2 blue and 3 red; on beat 0 all three rise together.
  m_NotesBackCover->SetColor({channel(3), channel(1), channel(2), light});
  for (auto& lamp : m_NotesSpriteLight) lamp->SetColor({1, 1, 1, light});
  beatcenter->SetColor({1, 1, 1, light});
  // On beat 0 the mark grows to 2.5 times its width, 200, and shrinks back to 80. The last case is
  // for lines so early that the lead-in doesn't cover them and the remainder is negative.
  const float swell = beat == 0 ? 1 + 1.5f * near * near : beat > 0 ? 1 : near * near;
  beatcenter->SetWidth(static_cast<int>(kMarkWidth * swell));
}
