#pragma once
#include "client/config/client_configs.hpp"
#include "client/core/callbacks.hpp"
#include "client/ui/ui_window.hpp"

// All game servers: the first tab shows played, new and idle ones, the others eight each. Opened with [chosen
// server, callback for the new choice].
class ChooseServerWindow : public UIWindow {
 public:
  void OnInit() override;
  void OnOpen(Args pars) override;
  void onGsListRes(const Bytes& stream);
  void OnEnter();
  void OnClickClose();

  static constexpr int kOnAPage = 8;

 private:
  using Servers = std::vector<std::shared_ptr<ServerItem>>;
  void Build();
  void ShowPage(int page);
  void Choose(int serverId);
  std::vector<Servers> pages;
  std::vector<Ref<Node>> tabs, cards;
  int chosen = 0;
  OnIntChange callback;
};
