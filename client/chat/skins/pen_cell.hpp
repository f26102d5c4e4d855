#pragma once
#include "client/config/rows/events.hpp"
#include "client/core/callbacks.hpp"
#include "engine/base/held.hpp"
#include "engine/objects/node.hpp"

// One colour pen in a picker, on a copy of content/ui/chat/pen.tmpl. A tap calls back with its id, or offers
// to buy it; the picker handles the purchase and resets its cells.
class PenCell : public Object {
 public:
  PenCell() = default;
  PenCell(Node* root, std::shared_ptr<Qm::ChatSettingInfo> row, OnIntChange callback);
  void setUI();
  void reset();
  void onClick(Node* cell);
  void shopbuy();
  void buy(bool yes);
  void setLight(bool show);
  int penid() const { return _settinginfo->id; }

  Ref<Node> _root;
  Held<Qm::ChatSettingInfo> _settinginfo;
  OnIntChange _callback;
  bool _ishold = false;
};
