#pragma once
#include "server/player/players.hpp"
#include "tests/errors.hpp"
#include "tools/live/new_player.hpp"

// A player simulated inside the server: without client or connection, but with the real request handlers.
class Guest {
 public:
  Guest(GameServer& server, const std::string& nick, const std::string& address = {}) : server(server) {
    bool isNew = false;
    server.Do([&] {
      usersn = Server::Players::Find(server, nick);
      isNew = !usersn || server.FindPlayer(usersn);  // false if `nick` is known but offline after a restart
      if (isNew) usersn = server.accounts.Add(Format("guest.{0}", server.store.Highest<Kept::Login>()));
    });
    if (isNew) NewPlayer::Make(server, usersn, nick);
    server.Do([&] {
      session = &server.Admit(usersn);
      session->inbox = [heard = heard](const std::string& body) { heard->push_back(body); };
      if (!address.empty()) server.accounts.RememberAddress(usersn, address);
    });
  }
  template <class Request>
  void Send(std::function<void(Request&)> fill = nullptr) {  // returns when the request is handled
    server.Do([&] { session->Ask<Request>(0, fill); });
  }
  template <class Reply, class Request>
  std::shared_ptr<Reply> Ask(std::function<void(Request&)> fill = nullptr) {
    Heard<Reply>();
    Send<Request>(fill);
    auto replies = Heard<Reply>();
    if (replies.empty()) throw std::runtime_error(std::string("no ") + Reply::Table().name);
    return replies.back();
  }
  template <class Push>
  std::vector<std::shared_ptr<Push>> Heard() {  // returns the messages received since the last call
    std::vector<std::shared_ptr<Push>> found;
    server.Do([&] {
      std::erase_if(*heard, [&](auto& body) {
        return Frames::ReadIds(body).Key() == Server::MessageKeyOf<Push>() &&
               found.emplace_back(Message::Read<Push>(body));
      });
    });
    return found;
  }
  int usersn = 0;

 private:
  GameServer& server;
  Session* session = nullptr;
  std::shared_ptr<std::vector<std::string>> heard = std::make_shared<std::vector<std::string>>();
};
