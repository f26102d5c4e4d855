/*
 * Unpacks a box into its parts and gives a player those parts; an item that is no box passes
 * through unchanged, so callers need not ask first.
 */
#include "server/player/boxes.hpp"

namespace Server {

std::vector<Boxes::Part> Boxes::Contents(GameServer& server, int code, int count) {
  const auto box = server.catalogue.Item(code);
  if (!box || box->type != static_cast<int>(Qm::BIGTYPE::BIGTYPE_BOX)) return {{code, count}};
  std::vector<Part> lines;
  for (std::size_t i = 0; i < std::min(box->subItems.size(), box->subItemNums.size()); ++i) {
    // `kForEver` is a mark, not an amount, so it is not multiplied. Otherwise 3 boxes with 2
    // pieces each give 6.
    const int each = box->subItemNums[i];
    lines.push_back({box->subItems[i], each == Bag::kForEver ? each : each * std::max(count, 1)});
  }
  return lines;
}

void Boxes::Reward(GameServer& server, int usersn, int code, int count) {
  for (auto [part, pieces] : Contents(server, code, count)) Bag::Reward(server, usersn, part, pieces);
}

}  // namespace Server
