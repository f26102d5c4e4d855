/*
 * Keeps the handlers of all lists in one registry, by kind and ids, from which messages and events
 * find theirs.
 */
#include "server/core/handlers.hpp"

namespace Server {

namespace {
// Built on first use, because the lists register during static initialization, in no fixed order
// between sources.
auto& All() {
  static std::map<std::pair<Handler::Kind, std::size_t>, std::vector<Handler>> all;
  return all;
}
}  // namespace

Handlers::Handlers(std::initializer_list<Handler> list) {
  for (auto& handler : list) {
    auto& known = All()[{handler.kind, handler.ids}];
    if (handler.kind == Handler::Request && !known.empty())
      throw std::logic_error(Format("two handlers answer message {0}", handler.ids & 0xffff));
    known.push_back(handler);
  }
}

const std::vector<Handler>& Handlers::Find(Handler::Kind kind, std::size_t ids) {
  static const std::vector<Handler> none;
  auto found = All().find({kind, ids});
  return found == All().end() ? none : found->second;
}

}  // namespace Server
