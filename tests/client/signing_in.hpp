#pragma once
#include "client/model/session/game_net_handler.hpp"
#include "server/core/accounts.hpp"
#include "tests/client/playing.hpp"

// Signs out, and in again as another player, or as the same one. Returns when the game enters the town.
inline void SignInAs(LiveGame& game, int usersn) {
  const std::string password = "jingle-jangle";
  std::string account;
  game.server.Do([&] {
    auto& login = game.server.store.Get<Kept::Login>(usersn);
    login.password = Server::Accounts::Digest(password);
    account = login.name;
  });
  GameNetHandler::Instance().ReturnLoginUI();
  game.WaitFor("LoginWindow");
  if (game.Sees("LoginWindow/Welcome")) game.Tap("LoginWindow/Welcome/Other");
  game.WaitFor("LoginWindow/Board/Account/Input")->Get<InputField>()->SetValue(account);
  game.Type("LoginWindow/Board/Password/Input", password);
  game.Tap("LoginWindow/Board/SignIn");
  game.Tap("FirstWindow/Start");
}
