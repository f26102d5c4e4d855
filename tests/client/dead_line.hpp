#pragma once
#include "tests/client/playing.hpp"

// Calls `send`, whose request is lost with the connection. Returns after the reconnect.
template <class Request>
void LoseRequest(LiveGame& game, const std::function<void()>& send) {
  bool isBack = false;
  const EventSubscription news{MH_Reconnect, MA_Refresh,
                               [&](Args news) { isBack |= news.Get<bool>(1, false); }};
  auto sent = [&] { return game.server.Received<Request>().size(); };
  const auto before = sent();
  game.server.Replace<Request>([](Server::Session&, const Request&) {});
  send();
  game.Until("what is lost", [&] { return sent() > before; });
  game.server.Restore<Request>();
  game.server.CutLines();
  game.Until("a new line", [&] {
    const auto search = Qm::UIManager::GetWindow("ReconnectServerWindow");
    return isBack && !(search && search->IsOpen());
  });
  game.Seconds(2 * ConnectionDelay());  // waits until the server answers new requests
}

// Calls `send`, whose answer is lost with the connection. Does not wait for the reconnect.
template <class Request>
void LoseAnswer(LiveGame& game, const std::function<void()>& send) {
  auto sent = [&] { return game.server.Received<Request>().size(); };
  const auto before = sent();
  game.server.Do([&] { game.server.between = [](auto&, auto&) {}; });
  send();
  game.Until("what the server hears", [&] { return sent() > before; });
  game.server.Do([&] { game.server.between = nullptr; });
  game.server.CutLines();
}

inline void WaitForTip(LiveGame& game, const std::string& words) {
  const std::string tip = "TopUI/Tips/Tip(Clone)";
  game.Until(words.c_str(), [&] { return game.Sees(tip) && game.Text(tip) == words; });
}

// Signs out while the client cannot reconnect.
inline void SignOutWhileOffline(LiveGame& game) {
  const std::string signIn = "ReconnectServerWindow/Board/SignIn";
  game.server.Do([&] { game.server.between = [](auto&, auto&) {}; });
  game.Until("the way to sign in", [&] { return game.server.CutLines(), game.Reaches(signIn); });
  game.Tap(signIn);
  game.server.Do([&] { game.server.between = nullptr; });
  game.WaitFor("LoginWindow/Welcome/Continue");
}
