/*
 * Puts a skin around some content and swaps it when another is wanted. Surround turns the
 * content's size into an offset and passes both down to SetCellBgfun, which copies the skin's
 * template on first use and then fits the copy. ChatCellBgInstance keeps the templates for all
 * bubbles, while each ChatCellBgs keeps its own copies.
 */
#include "client/chat/list/chat_cell_bg.hpp"

#include "client/core/path_manager.hpp"
#include "client/core/prefab_manager.hpp"
#include "client/model/chat/chat_manager.hpp"
#include "engine/templates/template.hpp"

CLASS(ChatCellBg, LuaBehaviour);
FIELDS(ChatCellBg, _bg, _realrect, _flip, _depth, _minsize, _label);
MAY_BE_NONE(ChatCellBg, setLabel, lab);
CLASS(ChatCellBgs, LuaBehaviour);
FIELDS(ChatCellBgs, _flip, _depth, _curshowid, _childs, _label, _offset, plainTint);
METHODS(ChatCellBgs, Surround);
CLASS(ChatCellBgInstance, LuaObjectBase);

void ChatCellBg::reset() {
  SCRIPTED(ChatCellBg, reset);
  _bg->SetDepth(_depth);
  node->SetLocalAngles({0, _flip ? 180 : 0, 0});
}

void ChatCellBg::SetDimensions(int w, int h, Vector3 offset) {
  SCRIPTED(ChatCellBg, SetDimensions, w, h, offset);
  // With a minimum of 40 by 30, a content of 25 by 50 gets a rectangle of 40 by 50.
  _realrect->SetSize(std::max(w, static_cast<int>(_minsize.x)), std::max(h, static_cast<int>(_minsize.y)));
  _bg->AnchorNow();
  if (!_label) return;
  // Reads the rectangle's place, so it must follow the resizing. The offset is then added in the
  // space of the label's parent.
  _label->SetPosition(_realrect->node->Position());
  _label->SetLocalPosition(_label->LocalPosition() + offset);
}

void ChatCellBg::setLabel(Node* lab) {
  SCRIPTED(ChatCellBg, setLabel, lab);
  _label = lab;
}

void ChatCellBg::SetDepth(int depth) {
  SCRIPTED(ChatCellBg, SetDepth, depth);
  _depth = depth;
  reset();
}

void ChatCellBg::SetFlip(bool flip) {
  SCRIPTED(ChatCellBg, SetFlip, flip);
  _flip = flip;
  reset();
}

void ChatCellBgs::SetCellBg(int id, int w, int h) {
  SCRIPTED(ChatCellBgs, SetCellBg, id, w, h);
  SetCellBg(Vector3(0), id, w, h);
}

void ChatCellBgs::SetCellBg(Vector3 offset, int id, int w, int h) {
  SCRIPTED(ChatCellBgs, SetCellBg, offset, id, w, h);
  _offset = offset;
  SetCellBgfun(id, w, h);
}

void ChatCellBgs::SetCellBgfun(int id, int w, int h) {
  SCRIPTED(ChatCellBgs, SetCellBgfun, id, w, h);
  // Comes before the check for kNone, so that asking for no skin still hides the current one.
  if (id != _curshowid) setShow(std::exchange(_curshowid, id), false);
  if (id == kNone) return;
  if (!_childs.contains(id)) {
    Node* original = ChatCellBgInstance::Instance().getCellInstance(id);
    // A skin without a template is stored as an empty entry, so it is not searched for again.
    auto& made = _childs[id] =
        original ? PrefabManager::Instantiate(original, node)->Get<ChatCellBg>() : nullptr;
    if (!made) return;
    made->node->SetLayerOfTree(node->layer);
    made->SetDepth(_depth);
    made->SetFlip(_flip);
    if (id == ChatManager::DEFAULT_SKIN()) made->_bg->SetColor(plainTint);
  }
  if (!_childs[id]) return;
  setShow(id, true);
  _childs[id]->setLabel(_label.get());
  _childs[id]->SetDimensions(w, h, _offset);
}

void ChatCellBgs::setShow(int id, bool show) {
  SCRIPTED(ChatCellBgs, setShow, id, show);
  // Asks contains first, because [] would add an empty entry, which SetCellBgfun takes for a skin
  // without a template.
  if (_childs.contains(id) && _childs[id]) _childs[id]->node->SetActive(show);
}

void ChatCellBgs::setLabel(Node* lab) {
  SCRIPTED(ChatCellBgs, setLabel, lab);
  _label = lab;
}

void ChatCellBgs::SetFlip(bool flip) {
  SCRIPTED(ChatCellBgs, SetFlip, flip);
  _flip = flip;
  for (auto& [id, skin] : _childs)
    if (skin) skin->SetFlip(flip);
}

void ChatCellBgs::Surround(Node* content, int id, Vector2 size) {
  // Rounds up, as the casts below would cut the text's edge: 100.2 by 20.5 becomes 101 by 21.
  size = glm::ceil(size);
  setLabel(content);
  // Leads from the corner at the tail to the content's upper left: up by the height and, if
  // flipped, also left by the width. The size above gives (0, 21), or (-101, 21) flipped.
  SetCellBg({_flip ? -size.x : 0, size.y, 0}, id, static_cast<int>(size.x), static_cast<int>(size.y));
}

Rect ChatCellBgs::BoundsIn(const Node* space) const {
  constexpr Vector2 kEdge{20, 13};  // margin of the plain skin
  const auto shown = _childs.find(_curshowid);
  if (shown == _childs.end() || !shown->second) return {};
  const Rect words = shown->second->_realrect->BoundsIn(space);
  // The margin counts on both sides: 100 by 20 grows to 140 by 46.
  return {words.x - kEdge.x, words.y - kEdge.y, words.width + 2 * kEdge.x, words.height + 2 * kEdge.y};
}

Maybe<Node> ChatCellBgInstance::getCellInstance(int id) {
  SCRIPTED(ChatCellBgInstance, getCellInstance, id);
  if (!_cells.contains(id))
    _cells[id] =
        Assets::Find<Template>(PathManager::Instance().GetUIPrefabPath(Format("ChatPreview/{0}.tmpl", id)));
  return _cells[id] ? _cells[id]->root : nullptr;
}
