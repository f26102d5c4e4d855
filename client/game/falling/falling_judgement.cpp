// Judges the falling notes when a finger presses, releases or slides over a key.
#include "client/game/falling/vos_dance_controller.hpp"
#include "client/world/sound/sound_controller.hpp"

using enum DanceScore;
using enum NOTESTATE;

// Marks the key and remembers the finger even before the match starts, but returns true just when
// a note or bomb took the press. HandleTouch shows a touch ring on false, and a paused lesson
// stays paused until something is hit.
bool VosDanceController::PressKey(int touchId, DanceKey* key) {
  SCRIPTED(VosDanceController, PressKey, touchId, key);
  key->PressKey(false);
  m_PressedKey[touchId] = key;
  if (!m_Start || !CheckKeyRate(key->Index())) return false;
  ResumeLesson();
  return true;
}

void VosDanceController::ReleaseKey(int touchId, DanceKey* key) {
  SCRIPTED(VosDanceController, ReleaseKey, touchId, key);
  key->ReleaseKey();
  m_PressedKey.erase(touchId);
  if (m_Start) CheckKeyRelease(key->Index());
}

void VosDanceController::MoveOutKey(int touchId, DanceKey* key) {
  SCRIPTED(VosDanceController, MoveOutKey, touchId, key);
  key->MoveOutKey();
  m_PressedKey.erase(touchId);
  if (m_Start) CheckKeyMoveOut(key->Index());
}

void VosDanceController::MoveInKey(int touchId, DanceKey* key) {
  SCRIPTED(VosDanceController, MoveInKey, touchId, key);
  key->MoveInKey();
  m_PressedKey[touchId] = key;
  // The waiting segment of a slide is tried first; failing that, sliding in counts as a press and
  // may hit a tap, a bomb or a new head.
  if (!m_Start || CheckKeyMoveIn(key->Index()) || !CheckKeyRate(key->Index())) return;
  // Must come before HideGuideFinger, which does nothing while m_isPause is set.
  ResumeLesson();
  HideGuideFinger();
}

// Passes a slide on to the pressed key under its arrow, as keyboards cannot slide.
void VosDanceController::PassSlideToKey(int keyId) {
  // A key qualifies if the segment it holds continues on keyId and ends within the window or is
  // overdue. Releasing it makes that next segment current, so HandleTouch calls this before
  // PressKey, whose CheckKeyMoveIn then finds it.
  for (int from = 0; from < kDanceKeys; ++from) {
    const LongNote* held = m_CurrentLongNotes.at(from).get();
    if (from != keyId && held && held->notestate == NOTESTATE_INJUDGE && held->nextLongNote &&
        static_cast<int>(held->nextLongNote->keyIndex) == keyId &&
        LinesUntilDue(held->endLine) <= rateLine.at(kWindow))
      CheckKeyRelease(from);
  }
}

bool VosDanceController::CheckKeyRate(int key) {
  SCRIPTED(VosDanceController, CheckKeyRate, key);
  if (ShortNote* tap = GetCurrentShortNote(key, 0)) {
    // A bomb scores as a miss, yet the press counts as used and returns true.
    if (tap->noteNum == kBombNote) {
      constexpr unsigned kBombSound = 2032;
      SoundController::Instance->PlaySoundEffect(kBombSound);
      ShowBoomEffect(key);
      UpdateScore(DS_Miss);
      tap->OnMiss();
      return true;
    }
    // This just hides the object; UpdateShortNotes sees NOTESTATE_JUDGED and returns it to its
    // pool.
    if (tap->noteObj) tap->noteObj->SetActive(false);
    ShowHitEffect(key);
    UpdateScore(GetScore(std::abs(LinesUntilDue(tap->noteLine))));
    tap->notestate = NOTESTATE_JUDGED;
    return true;
  }
  if (CheckKeyMoveIn(key)) return true;  // slides may also be continued by pressing
  LongNote* head = GetCurrentLongNote(key, 0);
  if (!head) return false;
  SetCurrentLongNote(head);
  StartHold(*head);
  if (!IsSlideStep(head))
    UpdateScore(GetScore(std::abs(LinesUntilDue(head->startLine))));  // slides are judged at the arrow
  return true;
}

bool VosDanceController::CheckKeyMoveIn(int keyId) {
  SCRIPTED(VosDanceController, CheckKeyMoveIn, keyId);
  LongNote* next = m_CurrentLongNotes.at(keyId).get();
  if (!next || next->notestate != NOTESTATE_UNJUDGED) return false;
  const float off = std::abs(LinesUntilDue(next->startLine));
  if (off > rateLine.at(kWindow)) return false;
  StartHold(*next);
  // Distance is graded only from one slide step to another. Where a hold is on either side,
  // arriving within the window is enough for DS_Perfect.
  UpdateScore(IsSlideStep(next) && IsSlideStep(next->LastNote()) ? GetScore(off) : DS_Perfect);
  return true;
}

void VosDanceController::StartHold(LongNote& note) {
  const int key = static_cast<int>(note.keyIndex);
  lastNum.at(key) = 0;
  StartPressEffect(key);
  note.notestate = NOTESTATE_INJUDGE;
}

// Lifting late is forgiven, unlike sliding off in CheckKeyMoveOut. With a window of 10 lines,
// lifting 12 lines before the end misses the note and lifting 12 lines after it is in time, but
// sliding off 12 lines after it misses.
void VosDanceController::CheckKeyRelease(int keyId) {
  SCRIPTED(VosDanceController, CheckKeyRelease, keyId);
  EndPressEffect(keyId);
  if (auto& note = m_CurrentLongNotes.at(keyId))
    ReleaseNote(keyId, LinesUntilDue(note->endLine) <= rateLine.at(kWindow));
}

void VosDanceController::CheckKeyMoveOut(int keyId) {
  SCRIPTED(VosDanceController, CheckKeyMoveOut, keyId);
  auto& note = m_CurrentLongNotes.at(keyId);
  if (!note) return;
  EndPressEffect(keyId);
  ReleaseNote(keyId, std::abs(LinesUntilDue(note->endLine)) <= rateLine.at(kWindow));
}

// Needs a note in the key's slot, which both callers check. A note that is not being held, such as
// a next segment still waiting, is dropped without a score.
void VosDanceController::ReleaseNote(int keyId, bool inTime) {
  LongNote* note = m_CurrentLongNotes.at(keyId).get();
  // Emptied before SetCurrentLongNote, since the next segment may lie on the same key and would be
  // wiped out otherwise.
  m_CurrentLongNotes.at(keyId) = nullptr;
  if (note->notestate != NOTESTATE_INJUDGE) return;
  if (!inTime) return LongNotesMissed(note, keyId);
  note->notestate = NOTESTATE_JUDGED;
  if (note->nextLongNote) SetCurrentLongNote(note->NextNote());
}

void VosDanceController::LongNotesMissed(LongNote* note, int keyId) {
  SCRIPTED(VosDanceController, LongNotesMissed, note, keyId);
  EndPressEffect(keyId);
  DanceController::LongNotesMissed(note, keyId);
}

// The keys. Charts from outside may have notes in lanes without a key.

Maybe<DanceKey> VosDanceController::GetKey(int keyIndex) {
  SCRIPTED(VosDanceController, GetKey, keyIndex);
  // Compares Index(), not the place in m_Keys, which follows the automatic player's fingers.
  for (auto& key : m_Keys)
    if (key->Index() == keyIndex) return key.get();
  // Callers must expect null; the effect methods below then do nothing.
  return nullptr;
}

bool VosDanceController::GetKeyPressed(int keyId) {
  SCRIPTED(VosDanceController, GetKeyPressed, keyId);
  return std::ranges::any_of(m_Keys, [&](auto& key) { return key->Index() == keyId && key->IsPressed(); });
}

void VosDanceController::ShowHitEffect(int key) {
  SCRIPTED(VosDanceController, ShowHitEffect, key);
  if (DanceKey* found = GetKey(key)) found->HitEffet();
}

void VosDanceController::ShowBoomEffect(int key) {
  SCRIPTED(VosDanceController, ShowBoomEffect, key);
  if (DanceKey* found = GetKey(key)) found->HitEffet();
}

void VosDanceController::StartPressEffect(int key) {
  SCRIPTED(VosDanceController, StartPressEffect, key);
  if (DanceKey* found = GetKey(key)) found->PressEffectStart();
}

void VosDanceController::EndPressEffect(int key) {
  SCRIPTED(VosDanceController, EndPressEffect, key);
  if (DanceKey* found = GetKey(key)) found->PressEffectEnd();
}
