#pragma once
#include "client/ui/lists/chat_update_helper.hpp"
#include "client/ui/ui_window.hpp"
#include "engine/base/held.hpp"

// A window that hosts its own lists: its update runs theirs while they move.
class ListWindow : public UIWindow, public ChatInfo::ChatWindowUpdate {
 public:
  void OnOpen(Args pars) override;  // call before making lists
  void OnClose() override;
  bool OnUpdate(float seconds) override;
  void AttachUpdate(MethodCallback2 callback) override;
  void DettachUpdate(MethodCallback2 callback) override;

  Held<ChatInfo::UpdateHelp> updateHelp;  // a new one at each opening
};
