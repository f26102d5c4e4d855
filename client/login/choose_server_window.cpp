/*
 * Lets the player pick a server from tabbed pages of cards. OnOpen builds the pages from the list
 * already at hand and asks for a fresh one, whose arrival builds them again. Build sorts servers
 * into pages and sets up the tabs, ShowPage fills the cards for one page, and Choose records the
 * selection and updates the button and tips. Nodes for tabs and cards are copied from the first
 * one when needed, then reused or hidden, never removed. Only OnEnter saves the choice and tells
 * the caller.
 */
#include "client/login/choose_server_window.hpp"

#include "client/core/helper.hpp"
#include "client/login/server_state.hpp"
#include "client/model/session/game_net_handler.hpp"
#include "client/net/client.hpp"
#include "client/ui/ui_manager.hpp"
#include "engine/device/settings.hpp"
#include "engine/widgets/widgets.hpp"

using namespace Qm;

CLASS(ChooseServerWindow, UIWindow);

void ChooseServerWindow::OnInit() {
  SCRIPTED(ChooseServerWindow, OnInit);
  UIWindow::OnInit();
  OnTap("Board/Enter", {this, &ChooseServerWindow::OnEnter});
  OnTap("Board/Close", {this, &ChooseServerWindow::OnClickClose});
  Listen<CS_PacketGsListRes>({this, &ChooseServerWindow::onGsListRes});
}

void ChooseServerWindow::OnOpen(Args pars) {
  SCRIPTED(ChooseServerWindow, OnOpen, pars);
  UIWindow::OnOpen(pars);
  chosen = pars.Get(0, 0);
  callback = pars.Get(1, OnIntChange());
  // Shows something at once, since the reply to the request below may take a while or fail to
  // come.
  Build();
  GameNetHandler::Instance().GsListReq();
}

void ChooseServerWindow::onGsListRes(const Bytes& stream) {
  SCRIPTED(ChooseServerWindow, onGsListRes, stream);
  Build();
}

void ChooseServerWindow::Build() {
  Servers all, forYou;
  auto& played = Client::Instance().gslist;
  for (auto& [id, server] : ClientConfigs::Instance().serverList) all.push_back(server);
  // Lists played servers first, then new ones, then those not busy.
  auto add = [&](auto wanted) {
    for (auto& server : all)
      if (forYou.size() < kOnAPage && wanted(*server) &&
          std::find(forYou.begin(), forYou.end(), server) == forYou.end())
        forYou.push_back(server);
  };
  // One pass per played server keeps the order of `played`; an id that is not in the list adds
  // nothing.
  for (int known : played) add([&](auto& server) { return server.serverId == known; });
  add([](auto& server) { return server.isnew; });
  add([](auto& server) {
    return server.serverStatus == static_cast<int>(ServerStatus::ServerStatus_Normal);
  });

  pages.assign(1, forYou);
  std::vector<std::string> names{Helper::GetLanguage("servers_for_you")};
  for (std::size_t end = all.size(); end > 0;) {  // the newest first
    // With 20 servers, this yields 17 – 20, then 9 – 16, then 1 – 8. The 1 is subtracted so that
    // an end of 8 gives a begin of 0; otherwise the page would be empty and the loop would not
    // end.
    std::size_t begin = (end - 1) / kOnAPage * kOnAPage;
    pages.emplace_back(all.begin() + static_cast<std::ptrdiff_t>(begin),
                       all.begin() + static_cast<std::ptrdiff_t>(end));
    names.push_back(Format("{0} – {1}", begin + 1, end));
    end = begin;
  }

  auto first = GetChild("Board/Tabs/View/Tab");
  if (tabs.empty()) tabs.push_back(first);
  while (tabs.size() < pages.size()) {
    Node* tab = Widget::AddChild(first->Parent(), first);
    // Each copy hangs 68 lower than the one before: the third tab lies 136 below the first.
    tab->SetLocalPosition(first->LocalPosition() - Vector3(0, 68.0f * static_cast<float>(tabs.size()), 0));
    tabs.push_back(tab);
  }
  for (std::size_t i = 0; i < tabs.size(); ++i) {
    // After a longer list, more tabs may exist than pages.
    bool isUsed = i < pages.size();
    tabs[i]->SetActive(isUsed);
    if (!isUsed) continue;
    for (const char* state : {"On/Label", "Off/Label"})
      tabs[i]->Need(state)->Need<Label>()->SetText(names[i]);
    const auto show = [this, i] {
      // The tab being switched off reports a change as well; only the one switched on may show its
      // page.
      if (Toggle::Current()->Value()) ShowPage(static_cast<int>(i));
    };
    tabs[i]->Need<Toggle>()->onChange.Set({this, show});
  }
  // Skips an empty page of suggestions, unless there are no servers at all and it is the only
  // page.
  const int open = forYou.empty() && pages.size() > 1 ? 1 : 0;
  // Silent, because the page is shown explicitly below and would otherwise be filled twice.
  tabs[static_cast<std::size_t>(open)]->Need<Toggle>()->SetSilently(true);
  ShowPage(open);
}

void ChooseServerWindow::ShowPage(int page) {
  constexpr float kColumn = 338, kRow = 96;
  auto first = GetChild("Board/Cards/Card");
  if (cards.empty()) cards.push_back(first);
  auto& servers = pages.at(static_cast<std::size_t>(page));
  while (cards.size() < servers.size()) {
    auto place = cards.size();
    Node* card = Widget::AddChild(first->Parent(), first);
    card->SetLocalPosition(
        {kColumn * static_cast<float>(place % 2), -kRow * static_cast<float>(place / 2), 0});
    cards.push_back(card);
  }
  auto& played = Client::Instance().gslist;
  for (std::size_t i = 0; i < cards.size(); ++i) {
    const Ref<Node> card = cards[i];
    card->SetActive(i < servers.size());
    if (i >= servers.size()) continue;
    auto server = servers[i];
    Color ink = CanEnterServer(*server) ? Color{0.169f, 0.075f, 0.133f, 1} : Color{0.455f, 0.259f, 0.353f, 1};
    bool isKnown = std::find(played.begin(), played.end(), server->serverId) != played.end();
    card->Need("Name")->Need<Label>()->SetText(server->serverName);
    card->Need("Name")->Need<Label>()->SetColor(ink);
    card->Need("State")->Need<Sprite>()->SetColor(ServerStateColor(*server, false));
    card->Need("Note")->Need<Label>()->SetText(
        isKnown ? Format(Helper::GetLanguage("server_known"), ServerStateText(*server))
                : ServerStateText(*server));
    // A server the player already knows is not advertised as new.
    card->Need("New")->SetActive(server->isnew && !isKnown);
    auto* toggle = card->Need<Toggle>();
    // The card may have shown another page's server, and its old handler would still choose that
    // one.
    toggle->onChange.Clear();
    toggle->SetSilently(server->serverId == chosen);
    const auto choose = [this, id = server->serverId] {
      if (Toggle::Current()->Value()) Choose(id);
    };
    toggle->onChange.Set({this, choose});
  }
  // Refreshes the button and tips even if the chosen server is not on this page, as its state may
  // have changed with a new list.
  Choose(chosen);
}

void ChooseServerWindow::Choose(int serverId) {
  chosen = serverId;
  auto& list = ClientConfigs::Instance().serverList;
  auto found = list.find(chosen);
  // An id that is not in the list, such as the default 0, leaves the button disabled. The iterator
  // is read only when this is true.
  bool canEnter = found != list.end() && CanEnterServer(*found->second);
  GetChildComponent<Button>("Board/Enter")->SetIsEnabled(canEnter);
  const std::string tips = list.empty() ? Helper::GetLanguage("servers_asked")
                           : canEnter   ? found->second->tips
                                        : std::string();
  GetChildComponent<Label>("Board/Tips")->SetText(tips);
}

void ChooseServerWindow::OnEnter() {
  SCRIPTED(ChooseServerWindow, OnEnter);
  Settings::SetInt("SERVERID", chosen);
  // Copied before the window closes, so that nothing after CloseWindow reads its members.
  auto tell = callback;
  int server = chosen;
  UIManager::CloseWindow("ChooseServerWindow");
  tell(server);
}

void ChooseServerWindow::OnClickClose() {
  // Leaves without saving or calling back, so the earlier choice stands.
  SCRIPTED(ChooseServerWindow, OnClickClose);
  UIManager::CloseWindow("ChooseServerWindow");
}
