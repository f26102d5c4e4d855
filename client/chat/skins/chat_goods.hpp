#pragma once
// Shared by the bubble and pen pickers: this player's terms for a row of the chat table.
#include "client/config/rows/events.hpp"
#include "client/core/callbacks.hpp"

class Sprite;

namespace ChatGoods {

// "Default", "For good", "3 days"; none if the player may not use it.
std::optional<std::string> OwnershipText(const Qm::ChatSettingInfo& row);
bool NeedsVip(const Qm::ChatSettingInfo& row);  // the player's VIP level is too low
std::string CurrencySign(const Qm::ChatSettingInfo& row);
void ShowIcon(const Ref<Sprite>& sprite, const Qm::ChatSettingInfo& row);

bool OfferPurchase(const Qm::ChatSettingInfo& row, OnBoolChange answer);  // false if nothing was asked
void Buy(int id);
void RecordPurchase(const Qm::ChatSettingInfo& row);  // adds it to the player's record

}  // namespace ChatGoods
