#pragma once
#include "client/core/lua_behaviour.hpp"
#include "engine/widgets/label.hpp"

// A drop-down list that opens upwards. The board's pivot is its bottom; it has the touch box and this
// component, and the selection's label as a child.
class ChatChannelPop : public LuaBehaviour {
 public:
  std::string value() const { return _selectitem; }
  std::vector<std::string> items() const { return _items; }
  void setSelect(std::string item);  // runs onChange
  void setLight();
  void OnSelect(bool open);
  void setState(bool open);
  int MinHeight();
  int MaxHeight();
  void RebuildItem();
  Routine StartAnim();

  void Wake() override;
  void Start() override;
  void OnClick() override;
  void OnDisable() override;

  Ref<Widget> _board, _spline, _uptag, _downtag;
  Ref<Label> _curselect;
  Color _norcolor, _selectcolor;
  int _startspace = 60, _endspace = 20, _linespace = 4;
  std::vector<std::string> _items;
  std::string _selectitem;
  std::vector<Ref<Label>> _itemLabels;
  CallbackList<> onChange;
  bool _isopen = false, _animfinish = true;
  float _animspeed = 400;

 private:
  int Pitch() const { return _linespace + _curselect->Height(); }
  void ResizeBoard(int height);
  int _minheight = 0;
};
