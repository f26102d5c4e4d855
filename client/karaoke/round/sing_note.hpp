#pragma once
#include <deque>

#include "client/core/lua_behaviour.hpp"
#include "client/core/prefab_manager.hpp"
#include "client/model/songs/bms_data.hpp"
#include "engine/base/held.hpp"

class Sprite;

// A note of a karaoke song: a bar on its lane, with a cell for each sixteenth. A cell fills if the voice is
// on that lane as it passes the judge line.
class SingNote : public LuaBehaviour {
 public:
  // From the template
  Ref<Sprite> _background;
  Ref<Node> _fillAll, _fillLeft, _fillCenter, _fillRight;
  std::string missedSprite;

  void SetNote(BmsNote note, float shortDuration, int width);
  bool UpdateNote(float musicTime, float voice);  // true once judged; the voice is a lane, 0 to 5
  void SetVisible(bool visible);
  void ReInit();
  void FillLongNote(int index);
  int AllNoteNum() const { return _length; }
  int HitNoteNum() const { return static_cast<int>(_hited.size()); }

  BmsNote _note;
  int _width = 0, _length = 0;  // cell width; length in cells
  float _shortDuration = 0, _posx = 0;
  std::vector<int> _hited;

 private:
  void StoreInitialLook();
  void Mark(float time);

  Held<ObjectPool> _fillleftcon, _fillrightcon, _fillcentercon;
  int bgwidth = 0, centerwidth = 0;
  std::string firstSprite;
  bool _init = false;
};

// A pool of notes.
class SingNoteBag : public Object {
 public:
  SingNoteBag(Node* prab, Node* parent, bool visible, int initdata);  // visible: free notes are hidden
  SingNote* GetItem();
  void FreeItem(SingNote* note);

 private:
  void CreateItem();
  std::deque<Ref<SingNote>> _freelist;
  Ref<Node> _prab, _parent;
  bool _visible;
};

// A positioned note that uses a bar of a SingNoteBag only while shown.
class SingNoteCon : public Object {
 public:
  SingNoteCon(std::shared_ptr<SingNoteBag> bag, float posx, float posy);
  void SetNote(BmsNote note, float shortDuration, int width);
  bool UpdateNote(float musicTime, float voice);
  void SetVisible(bool visible);

 private:
  Ref<SingNote> _singnote;
  Held<SingNoteBag> _bag;
  float _posx, _posy, _shortDuration = 0;
  BmsNote _note;
  int _width = 0;
};
