#pragma once
// Skins of chat bubbles. A skin is the template UI/LD/ChatPreview/ID; its origin is its tail: lower left, or
// lower right if flipped.
#include <map>

#include "client/core/lua_behaviour.hpp"
#include "client/core/singleton.hpp"
#include "engine/widgets/sprite.hpp"

class Template;

// One skin, around a rectangle for the content.
class ChatCellBg : public LuaBehaviour {
 public:
  void reset();
  void SetDimensions(int w, int h, Vector3 offset);  // never smaller than the borders
  void setLabel(Node* lab);                          // placed at the rectangle's corner near the tail
  void SetDepth(int depth);
  void SetFlip(bool flip);

  Ref<Sprite> _bg;
  Ref<Widget> _realrect;
  bool _flip = false;
  int _depth = 0;
  Vector2 _minsize{0};
  Ref<Node> _label;
};

// Shows one skin at a time, and caches the others.
class ChatCellBgs : public LuaBehaviour {
 public:
  static constexpr int kNone = -1;
  void SetCellBg(int id, int w, int h);
  void SetCellBg(Vector3 offset, int id, int w, int h);
  void SetCellBgfun(int id, int w, int h);
  void setShow(int id, bool show);
  void setLabel(Node* lab);
  void SetFlip(bool flip);
  // Fits skin `id` around `content`, whose origin is at its upper left.
  void Surround(Node* content, int id, Vector2 size);
  Rect BoundsIn(const Node* space) const;  // bounds of the visible skin, without decorations

  bool _flip = false;
  int _depth = 0, _curshowid = kNone;
  std::map<int, Ref<ChatCellBg>> _childs;
  Ref<Node> _label;
  Vector3 _offset{0};
  Color plainTint;  // tint of the default skin, which is white
};

class ChatCellBgInstance : public Singleton<ChatCellBgInstance> {
 public:
  Maybe<Node> getCellInstance(int id);  // none without a template

 private:
  std::map<int, std::shared_ptr<Template>> _cells;
};
