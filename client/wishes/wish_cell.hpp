#pragma once
// Shared by the wish pool, the personal page and the window of one wish.
#include "client/protocol/records/items.hpp"
#include "engine/objects/node.hpp"

namespace WishCell {

using Wish = std::shared_ptr<Qm::WishInfo>;
constexpr std::size_t kSlots = 5;

void ShowOwner(Node& cell, const Qm::WishInfo& wish);
void ShowWishedItems(Node& cell, const Qm::WishInfo& wish);                   // in "Rewards/1" to "Rewards/5"
int ShowWishedItem(Node& slot, const Qm::WishInfo& wish, std::size_t place);  // returns its item, 0 if hidden
void OnTap(Node& cell, const char* button, bool isShown, Callback<void()> handler);
void WishAgain(const Wish& wish);

}  // namespace WishCell
