#pragma once
// What the pool, the personal page and the window of one wish show alike.
#include "client/protocol/records/items.hpp"
#include "engine/objects/node.hpp"

namespace WishCell {

using Wish = std::shared_ptr<Qm::WishInfo>;
constexpr std::size_t kSlots = 5;

void ShowOwner(Node& cell, const Qm::WishInfo& wish);
void ShowGoods(Node& cell, const Qm::WishInfo& wish);                   // in "Rewards/1" to "Rewards/5"
int ShowGood(Node& slot, const Qm::WishInfo& wish, std::size_t place);  // gives its item; 0 hides the slot
void OnTap(Node& cell, const char* button, bool isShown, Callback<void()> handler);
void WishAgain(const Wish& wish);

}  // namespace WishCell
