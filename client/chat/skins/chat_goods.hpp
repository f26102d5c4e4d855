#pragma once
// What the pickers of bubbles and of pens share: the terms of a row of the chat's table for this player.
#include "client/config/rows/events.hpp"
#include "client/core/callbacks.hpp"

class Sprite;

namespace ChatGoods {

// "Default", "For good", "3 days"; nothing when the player may not use it.
std::optional<std::string> Holding(const Qm::ChatSettingInfo& row);
bool NeedsVip(const Qm::ChatSettingInfo& row);  // more than he has
std::string CurrencySign(const Qm::ChatSettingInfo& row);
void ShowIcon(const Ref<Sprite>& sprite, const Qm::ChatSettingInfo& row);

bool Offer(const Qm::ChatSettingInfo& row, OnBoolChange answer);  // false when he is not asked
void Buy(int id);
void NoteBought(const Qm::ChatSettingInfo& row);  // in the player's record

}  // namespace ChatGoods
