/*
 * Highlights one line of lyrics in step with its notes. One label holds the whole line and another
 * the words up to the current one, which a moving clip area uncovers from the left. After SetData,
 * UpdateLyric is called with the song time: during a note it interpolates the uncovered width, and
 * at the note's end it moves on to the next word. It passes at most one note per call, so it has
 * to be called often.
 */
#include "client/karaoke/round/sing_lyric.hpp"

CLASS(SingLyric, LuaBehaviour);
FIELDS(SingLyric, _lyric1, _lyric2, _clipPanel, _lyric, _words, _notes, _lyricWidth, _noteIndex, _wordIndex,
       _shortDuration, _fromLength, _toLength);

void SingLyric::SetData(std::string lyric, Lyric::Items words, std::vector<BmsNote> notes,
                        float shortDuration) {
  SCRIPTED(SingLyric, SetData, lyric, words, notes, shortDuration);
  constexpr float kClipHeight = 42;
  _lyric = std::move(lyric);
  _words = std::move(words);
  _notes = std::move(notes);
  _shortDuration = shortDuration;
  _lyric1->SetText(_lyric);
  _lyric2->SetText("");
  _lyricWidth = static_cast<int>(_lyric1->PrintedSize().x);
  const auto width = static_cast<float>(_lyricWidth);
  _clipPanel->node->SetLocalPosition({-width / 2, 0, 0});
  _clipPanel->SetBaseClip({0, 0, width, kClipHeight});
  Reveal(0);
  _fromLength = 0;
  _noteIndex = 0;
  _wordIndex = -1;
}

void SingLyric::Reveal(float width) {
  _clipPanel->SetClipOffset({width - static_cast<float>(_lyricWidth) / 2, 0});
}

// Seconds to highlight the note, and a short rest after it.
float SingLyric::HighlightSeconds() const {
  auto isSixteenth = [&](float seconds) { return std::abs(seconds - _shortDuration) < 0.01f; };
  const BmsNote& note = _notes.at(_noteIndex);
  // A sixteenth followed by a sixteenth's rest is highlighted through the rest. With sixteenths of
  // 0.125 s, a note from 1.0 to 1.125 before one at 1.25 takes 0.25 s.
  const bool restFollows =
      _noteIndex + 1 < std::ssize(_notes) && isSixteenth(_notes[_noteIndex + 1].Time() - note.FEnd());
  return note.FDuration() * (restFollows && isSixteenth(note.FDuration()) ? 2 : 1);
}

bool SingLyric::UpdateLyric(float time) {
  SCRIPTED(SingLyric, UpdateLyric, time);
  if (_notes.empty() || _words.empty()) return false;
  // -1 means that no word is loaded yet.
  if (_wordIndex == -1) SetNextWorld();
  if (_noteIndex >= std::ssize(_notes)) return true;
  const float since = time - _notes.at(_noteIndex).Time(), seconds = HighlightSeconds();
  if (since < 0) return false;
  if (since < seconds) return Reveal(Lerp(_fromLength, _toLength, since / seconds)), false;
  ++_noteIndex;
  CheckBlankSpace();
  SetNextWorld();
  Reveal(_fromLength);
  return _noteIndex == std::ssize(_notes);
}

void SingLyric::SetNextWorld() {
  SCRIPTED(SingLyric, SetNextWorld);
  if (_wordIndex + 1 < std::ssize(_words)) {
    ++_wordIndex;
    _toLength = UpdateWorld();
  } else {
    // With no words left, both ends are equal and the highlight stands still during further notes.
    _fromLength = _toLength = _lyric2->PrintedSize().x;
  }
}

void SingLyric::CheckBlankSpace() {
  SCRIPTED(SingLyric, CheckBlankSpace);
  // A blank is a word without a note, so it is passed at once and uses up no time.
  if (_wordIndex + 1 < std::ssize(_words) && _words.at(_wordIndex + 1) == " ") {
    ++_wordIndex;
    _fromLength = _toLength = UpdateWorld();
  } else {
    _fromLength = _lyric2->PrintedSize().x;
  }
}

float SingLyric::UpdateWorld() {
  SCRIPTED(SingLyric, UpdateWorld);
  std::string sung;
  for (int i = 0; i <= _wordIndex; ++i) sung += _words.at(i);
  _lyric2->SetText(sung);
  return _lyric2->PrintedSize().x;
}
