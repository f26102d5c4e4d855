/*
 * A list that unfolds from a board showing the current choice. A click goes through OnSelect to
 * setState, which starts StartAnim; that builds the rows and moves the board's height step by
 * step, and ResizeBoard shows the rows that fit. _isopen holds the state aimed at, _animfinish
 * whether the board has come to rest there.
 */
#include "client/chat/list/chat_channel_pop.hpp"

#include "engine/widgets/interface.hpp"

CLASS(ChatChannelPop, LuaBehaviour);
FIELDS(ChatChannelPop, _board, _spline, _uptag, _downtag, _curselect, _norcolor, _selectcolor, _startspace,
       _endspace, _linespace, _items, _selectitem, _itemLabels, onChange, _isopen, _animfinish, _animspeed);
METHODS(ChatChannelPop, value, items);

void ChatChannelPop::Wake() {
  LuaBehaviour::Wake();
  // Takes the folded height from the layout, so it must run before the board is first resized.
  _minheight = _board->Height();
}

void ChatChannelPop::Start() {
  LuaBehaviour::Start();
  if (_animfinish) ResizeBoard(_minheight);
}

// Ends the animation at once, since hiding stops its routine.
void ChatChannelPop::OnDisable() {
  LuaBehaviour::OnDisable();
  // Otherwise the next opening would count as no change in setState and be ignored.
  _isopen = false;
  if (_board && _curselect) ResizeBoard(_minheight);
  _animfinish = true;
}

void ChatChannelPop::setSelect(std::string item) {
  SCRIPTED(ChatChannelPop, setSelect, item);
  // Set before the colours and the handlers, which may read the new choice.
  _selectitem = item;
  _curselect->SetText(item);
  setLight();
  onChange.Run(StepName("change"));
}

void ChatChannelPop::setLight() {
  SCRIPTED(ChatChannelPop, setLight);
  for (auto& label : _itemLabels) label->SetColor(label->Text() == _selectitem ? _selectcolor : _norcolor);
}

void ChatChannelPop::OnSelect(bool open) {
  SCRIPTED(ChatChannelPop, OnSelect, open);
  setState(open);
}

void ChatChannelPop::setState(bool open) {
  SCRIPTED(ChatChannelPop, setState, open);
  // The order keeps _isopen untouched while the node is inactive, when no routine could follow it.
  if (!IsActive() || std::exchange(_isopen, open) == open) return;
  StopRoutine("StartAnim");
  StartRoutine("StartAnim");
}

int ChatChannelPop::MinHeight() {
  SCRIPTED(ChatChannelPop, MinHeight);
  return _minheight;
}

int ChatChannelPop::MaxHeight() {
  SCRIPTED(ChatChannelPop, MaxHeight);
  return _startspace + static_cast<int>(_items.size()) * Pitch() + _endspace;
}

void ChatChannelPop::OnClick() {
  SCRIPTED(ChatChannelPop, OnClick);
  if (_animfinish && !_isopen) return OnSelect(true);
  for (auto& label : _itemLabels) {
    // A row is hit within half a pitch above or below its label, so neighbouring rows leave no
    // gap.
    const float above = label->node->ToLocal(InterfaceCamera::LastTouch()).y;
    if (!label->node->Active() || std::abs(above) > static_cast<float>(Pitch()) / 2) continue;
    OnSelect(false);
    return setSelect(label->Text());
  }
  if (_animfinish) OnSelect(false);
}

void ChatChannelPop::RebuildItem() {
  SCRIPTED(ChatChannelPop, RebuildItem);
  for (auto& label : std::exchange(_itemLabels, {})) Destroy(label->node);
  // Counts down, since heights are measured from below and the first item belongs on top: of three
  // items it gets row 3.
  for (int row = static_cast<int>(_items.size()); auto& text : _items) {
    Node* copy = _curselect->node->Copy();
    copy->name = Format("Item{0}", _itemLabels.size());
    copy->SetLocalPosition({0, _startspace + Pitch() * row-- - _curselect->Height() / 2, 0});
    copy->SetActive(false);
    _itemLabels.emplace_back(copy->Get<Label>())->SetText(text);
  }
  setLight();
}

Routine ChatChannelPop::StartAnim() {
  SCRIPTED_ROUTINE(ChatChannelPop, StartAnim);
  // Builds the rows when opening from rest. If reopened while still folding, the board keeps its
  // rows and turns round at its present height.
  if (std::exchange(_animfinish, false) && _isopen) RebuildItem();
  const int start = _board->Height(), way = (_isopen ? MaxHeight() : MinHeight()) - start;
  for (float gone = 0; gone < static_cast<float>(std::abs(way));) {
    co_await NextFrame();
    gone += Time::Frame() * _animspeed;
    // The clamp moves in either direction without overshooting: with 50 to shrink and 20 gone, it
    // gives -20.
    ResizeBoard(start + std::clamp(way, -static_cast<int>(gone), static_cast<int>(gone)));
  }
  _animfinish = true;
}

void ChatChannelPop::ResizeBoard(int height) {
  auto show = [](const Ref<Widget>& widget, bool shown) {
    if (widget) widget->node->SetActive(shown);
  };
  _board->SetHeight(height);
  show(_spline, height > _minheight);
  show(_uptag, height <= _minheight);
  show(_downtag, height >= _startspace + _endspace);
  // The bottom row appears first. With spaces of 30 and 6 and a pitch of 24, the last of three
  // rows needs a height of 60 and the first 108, which is MaxHeight.
  for (int row = static_cast<int>(_itemLabels.size()); auto& label : _itemLabels)
    show(label, height >= _startspace + _endspace + Pitch() * row--);
}
