/*
 * Declares a window that requests the received presents on opening and fills its rows when the
 * answer arrives.
 */
#pragma once
#include "client/protocol/records/items.hpp"
#include "client/ui/ui_window.hpp"

// Received presents, the latest first.
class PresentLogWindow : public UIWindow {
 public:
  void OnInit() override;
  void OnOpen(Args pars) override;
  void onItemPresentLogRes(const Bytes& ms);

  std::vector<std::shared_ptr<Qm::ItemPresent>> logs;

 private:
  std::vector<Ref<Node>> rows;
};
