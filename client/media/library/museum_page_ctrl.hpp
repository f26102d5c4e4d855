#pragma once
#include "client/core/callbacks.hpp"
#include "engine/objects/node.hpp"
#include "engine/widgets/label.hpp"

// A label in a row of pages. Its object has "Checkmark" and "Background", each with a "Label".
class MuseumPageState : public Object {
 public:
  explicit MuseumPageState(Node* root = nullptr);
  void setCallBack(MethodCallback2 callback, Value param);
  void Enable(bool e);
  void Select();
  void unSelect();
  void setString(std::string str);
  void OnClick(Node* go);

  Ref<Node> _root, _lighttype, _normaltype;
  Ref<Label> _lightLabel, _normalLabel;
  bool _enable = true;
  MethodCallback2 _callback;
  Value _param;
};

// A tab's pages. The callback only gets clicks.
class MuseumPageCtrl : public Object {
 public:
  void Init(std::vector<Node*> objects);
  void setString(std::vector<std::string> titles);  // clears the current page
  void setCallBack(MethodCallback2 callback);
  void setDefault(int slot);
  void ChildClickCallBack(Value index);
  int cursel() const { return _cursel; }

  std::vector<std::shared_ptr<MuseumPageState>> _childs;
  int _cursel = -1;
  MethodCallback2 _callback;

 private:
  void Highlight();
};
