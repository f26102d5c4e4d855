/*
 * Draws 16 random hexadecimal digits at the first call and keeps them in the store, so later calls
 * return the same id.
 */
#include "server/core/town.hpp"

#include "server/core/game_server.hpp"
#include "server/core/random_bytes.hpp"
#include "server/core/town_kept.hpp"

std::string Server::TownId(GameServer& server) {
  constexpr std::size_t kDigits = 16;
  std::string id;
  const bool isKept = server.Do([&] {
    auto& town = server.store.Get<Kept::Town>();
    // 256 is a multiple of 16, so the remainder favours no digit.
    if (town.id.empty())
      for (unsigned char byte : RandomBytes(kDigits)) town.id += "0123456789abcdef"[byte % 16];
    id = town.id;
  });
  if (!isKept) throw std::runtime_error("the town's database takes no records");
  return id;
}
