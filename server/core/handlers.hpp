#pragma once
// Handlers, in lists at the top level of a source. Each runs as one job, except those for events and for
// leaving players, which run within the caller's. A job's changes to the store and its messages take effect
// only if it succeeds.
#include "server/core/session.hpp"

namespace Server {

struct Handler {
  enum Kind { Request, Push, Starting, Leaving, Event } kind = Request;
  std::size_t ids = 0;  // message ids, or the hash of the event's type
  std::function<void(Session&, std::string_view body)> run;
  std::function<void(Session&, const void* event)> notice;
};

class Handlers {
 public:
  Handlers(std::initializer_list<Handler> list);  // at most one per request; any number of other kinds
  static const std::vector<Handler>& Find(Handler::Kind kind, std::size_t ids = 0);
};

template <class T>
std::uint32_t MessageKeyOf() {
  return Frames::Ids{static_cast<int>(T::kFamily), static_cast<int>(T::kMessage)}.Key();
}

struct Refusal : std::runtime_error {
  explicit Refusal(Qm::ret_error_code code) : runtime_error("refused: " + NameOf(code)), code(code) {}
  Qm::ret_error_code code;
};
// Unless `condition`: ends the handler, rolls back its changes, and answers with `otherwise`.
inline void Require(bool condition, Qm::ret_error_code otherwise) {
  if (!condition) throw Refusal(otherwise);
}

// Handles a request that has no fixed answer.
template <class Request>
Handler On(std::function<void(Session&, const Request&)> run) {
  return {Handler::Request, MessageKeyOf<Request>(),
          [run](Session& player, std::string_view body) { run(player, *Message::Read<Request>(body)); }};
}

// Handles a request that has one answer, sent after the handler's other messages. If its `res` reports
// success, the request's number is stored, so that a purchase is known even if its answer is lost.
template <class Request, class Reply>
Handler Answer(void (*run)(Session&, const Request&, Reply&)) {
  return On<Request>([run](Session& player, const Request& request) {
    auto answer = Message::New<Reply>();
    if constexpr (requires { answer->res; }) {
      try {
        run(player, request, *answer);
        if (answer->res == Qm::ret_error_code::ERROR_NONE) player.StoreGrantedRequest();
      } catch (const Refusal& refusal) {
        player.RollBack();
        answer->res = refusal.code;
      }
    } else {
      run(player, request, *answer);
    }
    player.Send(*answer);
  });
}

// An inhabitant's reaction to a message it receives.
template <class Push>
Handler OnInhabitantMessage(void (*run)(Session& me, const Push&)) {
  return {Handler::Push, MessageKeyOf<Push>(),
          [run](Session& me, std::string_view body) { run(me, *Message::Read<Push>(body)); }};
}

inline Handler OnServerStart(void (*run)(GameServer&)) {
  return {Handler::Starting, 0, [run](Session& nobody, std::string_view) { run(nobody.server); }};
}

// Runs when a player leaves the game server, for whatever reason.
inline Handler OnPlayerLeaving(void (*run)(Session&)) {
  return {Handler::Leaving, 0, [run](Session& player, std::string_view) { run(player); }};
}

// Handles an event that another feature raises for a player, in the same job: `Raise(player, LooksChanged{})`
// there, `When(ShowNewLooks)` here.
template <class Event>
Handler When(void (*run)(Session&, const Event&)) {
  return {Handler::Event, typeid(Event).hash_code(), nullptr,
          [run](Session& player, const void* event) { run(player, *static_cast<const Event*>(event)); }};
}
// With SkipIfDamaged as `guard`, a damaged record does not stop the other handlers.
template <class Event>
void Raise(Session& player, const Event& event,
           void (*guard)(GameServer&, const std::function<void()>&) = nullptr) {
  for (auto& handler : Handlers::Find(Handler::Event, typeid(Event).hash_code())) {
    const auto tell = [&] { handler.notice(player, &event); };
    guard ? guard(player.server, tell) : tell();
  }
}

}  // namespace Server
