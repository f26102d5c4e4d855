// Display of a karaoke round: the strip of notes, the wheel of lyric lines with ratings, the singer's avatar.
#include <numbers>

#include "client/karaoke/round/sing_controller.hpp"
#include "client/model/rooms/room.hpp"
#include "client/world/avatar/dance_animator.hpp"
#include "client/world/avatar/role.hpp"
#include "client/world/sound/sound_controller.hpp"
#include "engine/animation/clip_player.hpp"
#include "engine/base/time.hpp"

namespace {

constexpr float kSight = 800;          // visible on either side of the strip's parent
constexpr float kAngle = 0.79539883f;  // radians between two lines on the wheel
constexpr float kBreath = 0.1f;        // seconds before and after a line
constexpr float kFirstJudged = 1, kLongPast = 0.5f;
// Stands for a time that never comes: "now > kNever" and "kNever <= now" are both false, so loops
// and checks stop at the ends of the chart without testing indices.
constexpr float kNever = std::numeric_limits<float>::infinity();

// The rating is the number of thresholds passed, so the enum has to run from worst to best,
// starting at 0. The tests are strict: 6 of 10 passes three and gives 3, while 5 of 10 gives 2. A
// line without judged cells counts as perfect.
Qm::PANJUNG JudgementOf(int hit, int all) {
  if (all == 0) return Qm::PANJUNG::PERFECT;
  const float share = static_cast<float>(hit) / static_cast<float>(all);
  return static_cast<Qm::PANJUNG>((share > 0) + (share > 0.3f) + (share > 0.5f) + (share > 0.7f));
}

}  // namespace

// Reads the template's layout, so it has to run before the strip or the lines are moved. The
// radius is chosen so that a line at -kAngle lies exactly where the template has the next line.
void SingController::MeasureNotesAndLyrics() {
  _noteWidth = _notePfb->Need<SingNote>()->_background->Width();
  _containerStartX = _notesContainer->LocalPosition().x;
  _lyricCenterPos = _curLyric->node->LocalPosition();
  _lyricRadius = (_lyricCenterPos.y - _nextLyric->node->LocalPosition().y) / std::sin(kAngle);
}

float SingController::NoteStart(int note) const {
  return note >= 0 && note < std::ssize(_bmsData->Notes()) ? _bmsData->Notes()[note].Time() : kNever;
}

float SingController::NoteEnd(int note) const {
  return note >= 0 && note < std::ssize(_bmsData->Notes()) ? _bmsData->Notes()[note].FEnd() : kNever;
}

float SingController::LineEnd() const {
  if (_lyricIndex < 0 || _lyricIndex >= LyricNum()) return kNever;
  // A line has one note per word: one that starts at note 12 with 5 words ends with note 16.
  return NoteEnd(_lyric->StartIndex()[_lyricIndex] + _lyric->WordLength()[_lyricIndex] - 1);
}

// Finds the current line and notes: listeners may join at any time.
void SingController::FindPlaceInSong() {
  const float now = musicTime();
  // -1 means before the first. Notes that are already over are dropped below without entering the
  // counts, so they don't lower the next rating.
  _lyricIndex = curbmsIndex = -1;
  while (_lyricIndex + 1 < LyricNum() && NoteStart(_lyric->StartIndex()[_lyricIndex + 1]) <= now)
    ++_lyricIndex;
  while (NoteStart(curbmsIndex + 1) <= now) ++curbmsIndex;
  while (!_singNotes.empty() && _singNotes.front()->_note.FEnd() < now) _singNotes.pop_front();
}

// Notes

void SingController::InitDrawNotes() { SCRIPTED(SingController, InitDrawNotes); }

void SingController::DrawNotes() {
  SCRIPTED(SingController, DrawNotes);
  for (const BmsNote& sung : _bmsData->Notes()) {
    Node* bar = PrefabManager::Instantiate(_notePfb.get(), _notesContainer.get());
    const auto note = bar->Get<SingNote>();
    // With a wait of 3 s and a speed of 200, a note at 2 s lies at 1000. MoveNoteStrip shifts the
    // strip back by the same formula, so each note reaches the strip's starting x exactly at its
    // own time.
    note->_posx = (sung.Time() + _waitTime) * _speed;
    bar->SetLocalPosition({note->_posx, _notePoses.at(sung.Level() + 1)->LocalPosition().y, 0});
    note->SetNote(sung, _bmsData->ShotDuration(), _noteWidth);
    note->SetVisible(!ways.hasVoice);
    _singNotes.emplace_back(note);
  }
  // Both lists share the same notes but drop them at different moments: one once judged, the other
  // once out of sight. Without a voice the second stays empty, and all bars remain visible.
  if (ways.hasVoice) _singNotes2 = _singNotes;
  CheckNeedShowNotes(0);
}

void SingController::MoveNoteStrip() {
  const float x = _containerStartX - (musicTime() + _waitTime) * _speed;
  _notesContainer->SetLocalPosition({x, 0, 0});
  CheckNeedShowNotes(x);
}

void SingController::CheckNeedShowNotes(float x) {
  SCRIPTED(SingController, CheckNeedShowNotes, x);
  bool oneHasGone = false;
  for (auto& note : _singNotes2) {
    const float left = note->_posx + x;
    const bool hasGone = left + static_cast<float>(note->_length * note->_width) < -kSight;
    oneHasGone |= hasGone;
    note->SetVisible(!hasGone && left <= kSight);
    // Notes are in order of time, so all further ones are out of sight too, and they were hidden
    // when drawn.
    if (left > kSight) break;
  }
  // Drops one note per call; others that have gone are hidden already and follow in later calls.
  if (oneHasGone) _singNotes2.pop_front();
}

void SingController::CheckCountDown() {
  SCRIPTED(SingController, CheckCountDown);
  if (_countDownFinish) return;
  const float left = NoteStart(0) - musicTime();
  _countDownFinish = left <= 0;
  // One mark stands for half a second, rounded: 1.5 s leaves three. At least one stays until the
  // first note begins.
  const int marks = _countDownFinish ? 0 : std::max(static_cast<int>(2 * left + 0.5f), 1);
  for (int i = marks; i < std::ssize(_countDowns); ++i) _countDowns[i]->SetActive(false);
}

void SingController::CheckNoteHit() {
  SCRIPTED(SingController, CheckNoteHit);
  if (musicTime() < kFirstJudged || _singNotes.empty()) return;
  // The judging times of neighbouring notes can overlap, so the second one is updated as well. Its
  // result can be ignored: its hits stay in the note and are counted when it comes to the front.
  if (_singNotes.size() > 1) _singNotes[1]->UpdateNote(musicTime(), _voiceChanel);
  const Ref<SingNote> note = _singNotes.front();
  if (!note->UpdateNote(musicTime(), _voiceChanel)) return;
  _hitNoteNum += note->HitNoteNum();
  _allNoteNum += note->AllNoteNum();
  _singNotes.pop_front();
}

// Lyrics

void SingController::DrawLyric() {
  SCRIPTED(SingController, DrawLyric);
  SetLyricData(&*_curLyric, _lyricIndex);
  SetLyricData(&*_nextLyric, _lyricIndex + 1);
}

void SingController::SetLyricData(SingLyric* display, int index) {
  SCRIPTED(SingController, SetLyricData, display, index);
  // Blanks the display before the first line and after the last.
  if (index < 0 || index >= LyricNum()) return display->SetData({}, {}, {}, 0);
  auto& all = _bmsData->Notes();
  // Both ends are limited to the chart: with 100 notes, a line of 5 words from note 98 gets only
  // notes 98 and 99.
  const auto first = std::min<std::ptrdiff_t>(_lyric->StartIndex()[index], std::ssize(all));
  const auto end = std::min<std::ptrdiff_t>(first + _lyric->WordLength()[index], std::ssize(all));
  display->SetData(_lyric->Item(index), _lyric->Words()[index], {all.begin() + first, all.begin() + end},
                   _bmsData->ShotDuration());
}

// Rolls the wheel to the next line, within a sixteenth.
void SingController::ScrollLyrics() {
  _rollAngle = std::min(_rollAngle + Time::Frame() * kAngle / _bmsData->ShotDuration(), kAngle);
  _isRolling = _rollAngle < kAngle;
  auto place = [&](const Ref<SingLyric>& line, float angle) {
    // The waiting line begins at -2 * kAngle, beyond a quarter turn, where the cosine is negative;
    // the lower limit keeps the scale positive.
    line->node->SetLocalScale(Vector3(std::max(std::cos(angle), 0.001f)));
    line->node->SetLocalPosition(_lyricCenterPos + Vector3(0, _lyricRadius * std::sin(angle), 0));
  };
  place(_lastLyric, _rollAngle);
  place(_curLyric, _rollAngle - kAngle);
  place(_nextLyric, std::max(_rollAngle - 2 * kAngle, -std::numbers::pi_v<float> / 2));
}

void SingController::CheckLyric() {
  SCRIPTED(SingController, CheckLyric);
  if (_isRolling) ScrollLyrics();
  const float now = musicTime();
  auto& starts = _lyric->StartIndex();
  auto isUnrated = [&] { return _lyricIndex >= 0 && _lyricIndex < LyricNum() && !_showScore; };
  // Rates the line soon after its last note, leaving time for that note to be judged.
  if (isUnrated() && now > LineEnd() + kBreath) ShowScoreRate();
  if (_isRolling || _lyricIndex + 1 >= LyricNum()) return;
  const int next = starts.at(_lyricIndex + 1);
  // The roll starts early enough to end before the next line is sung: with a sixteenth of 0.125 s
  // and a first note at 10 s, it starts after 9.775 s. It also waits for the previous line's last
  // note to end.
  if (now <= NoteStart(next) - _bmsData->ShotDuration() - kBreath || (next > 0 && now <= NoteEnd(next - 1)))
    return;

  if (singersHint) singersHint->SetActive(false);
  _isRolling = true;
  _rollAngle = 0;
  // The line that has rolled out at the top becomes the next one and gets new text below.
  std::tie(_lastLyric, _curLyric, _nextLyric) = std::tuple(_curLyric, _nextLyric, _lastLyric);
  // If lines follow closely, the rating above may not have come yet. This has to happen before
  // _lyricIndex moves on, because ShowScoreRate uses the end of the current line.
  if (isUnrated()) ShowScoreRate();
  _showScore = false;
  SetLyricData(&*_nextLyric, ++_lyricIndex + 1);
  ScrollLyrics();  // places the next line before the frame is drawn
}

void SingController::ShowScoreRate() {
  SCRIPTED(SingController, ShowScoreRate);
  Qm::PANJUNG rate = JudgementOf(_hitNoteNum, _allNoteNum);
  // Lines that passed in the background have no cells to be rated by.
  if (_allNoteNum == 0 && musicTime() > LineEnd() + kLongPast) rate = Qm::PANJUNG::MISS;
  // The next line's cells are counted from zero.
  _hitNoteNum = _allNoteNum = 0;
  _showScore = true;
  if (!_isReplay)
    Room::SendGameScore({rate}, false, false, !SoundController::Instance->MusicAudioOrigin()->mute);
  for (auto& word : _rates) word->SetActive(false);
  // The rating is also the index here, so the template has to list its rating nodes in the order
  // of the enum.
  Node& word = *_rates.at(static_cast<std::size_t>(rate));
  word.SetActive(true);
  word.Need<ClipPlayer>()->Play("ScoreBeat");
}

// The singer's avatar

Maybe<Role> SingController::Singer() {
  // Looked up again on each call until the avatar is found, then kept.
  if (!_role) _role = _room->GetRole(SingerId());
  return _role.get();
}

void SingController::PrepareDance() {
  RunGuarded("The singer's dance", [&] {
    Role* singer = Singer();
    if (!singer) return;
    singer->DanceAnimator()->SetGender(singer->Data()->Gender);
    singer->DanceAnimator()->SetMotions(static_cast<unsigned>(_curSongId));
    singer->StopExpression();
  });
}

void SingController::StartDance() {
  if (_startDance || musicTime() < 0 || !Singer()) return;
  // Set before playing, so a failed start is not tried again every frame. The dance starts at the
  // current song time, which keeps it in step for those who join late.
  _startDance = true;
  RunGuarded("The singer's dance", [&] {
    _role->StopExpression();
    _role->DanceAnimator()->Play(musicTime());
  });
}

void SingController::UpdateMouth() {
  SCRIPTED(SingController, UpdateMouth);
  Role* singer = Singer();
  if (!singer) return;
  // Before the first note, NoteEnd gives infinity and the mouth is left alone. If one note follows
  // another directly, the mouth can close and open again in the same call.
  if (musicTime() > NoteEnd(curbmsIndex)) singer->CloseMouth();
  if (musicTime() <= NoteStart(curbmsIndex + 1)) return;
  // Moves on by one note per call, so after a gap it catches up over several calls.
  ++curbmsIndex;
  singer->OpenMouth();
}
