#pragma once
#include "client/core/lua_behaviour.hpp"
#include "client/model/songs/bms_data.hpp"
#include "client/model/songs/lyric.hpp"

class Label;
class Panel;

// One line of lyrics, highlighted word by word with the notes.
class SingLyric : public LuaBehaviour {
 public:
  // From the template: the line, and the highlighted part, in the panel with its left end at 0.
  Ref<Label> _lyric1, _lyric2;
  Ref<Panel> _clipPanel;

  void SetData(std::string lyric, Lyric::Items words, std::vector<BmsNote> notes, float shortDuration);
  bool UpdateLyric(float time);  // true when its notes are over
  void SetNextWorld();
  void CheckBlankSpace();
  float UpdateWorld();  // returns the width up to the current word's end

  std::string _lyric;
  Lyric::Items _words;
  std::vector<BmsNote> _notes;
  int _lyricWidth = 0, _noteIndex = 0, _wordIndex = -1;
  float _shortDuration = 0, _fromLength = 0, _toLength = 0;

 private:
  void Reveal(float width);
  float HighlightSeconds() const;
};
