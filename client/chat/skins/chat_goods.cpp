/*
 * Works out what a row of the chat table costs this player and whether it can be used, and carries
 * out the purchase. OwnershipText decides between owned and not owned for both pickers;
 * OfferPurchase asks the player, Buy sends the request, and RecordPurchase enters the result in
 * the player's record, which OwnershipText reads from then on.
 */
#include "client/chat/skins/chat_goods.hpp"

#include "client/core/spans.hpp"
#include "client/core/texts.hpp"
#include "client/model/chat/chat_manager.hpp"
#include "client/model/items/item_texts.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/model/session/asked_once.hpp"
#include "client/protocol/messages/chat_skins.hpp"
#include "client/ui/boxes/box.hpp"
#include "client/ui/overlay/top_ui.hpp"

using namespace Qm;
using Spans::kDay;

namespace {
constexpr int kAskToBuy = 2294, kDefault = 2394;
}  // namespace

// The order matters: the default row needs no record, and an owned row is found before the VIP
// check, so it stays usable even if the player's level is below the row's. An empty result means
// the caller has to show the terms instead.
std::optional<std::string> ChatGoods::OwnershipText(const ChatSettingInfo& row) {
  if (row.def) return Helper::GetLanguage(kDefault);
  for (auto& owned : RoleManager::Instance().SelfData()->GetPenInfo()) {
    if (owned->itemcode != row.id) continue;
    if (owned->remainsec > ChatManager::maxLimitTimeItem) return Helper::GetLanguage(Texts::kForEver);
    // Rounds up to whole days, so the last second still shows as 1 day, and one second more than
    // kDay shows as 2.
    return Format(Helper::GetLanguage(Texts::kForDays), (owned->remainsec + kDay - 1) / kDay);
  }
  // A row without a record still counts as owned for good if it is free and the player's VIP level
  // suffices.
  if (NeedsVip(row) || row.price > 0) return {};
  return Helper::GetLanguage(Texts::kForEver);
}

bool ChatGoods::NeedsVip(const ChatSettingInfo& row) {
  return row.vip > RoleManager::Instance().SelfData()->VIPLevel;
}

std::string ChatGoods::CurrencySign(const ChatSettingInfo& row) {
  return row.moneytype == MONEYTYPE::GCASH ? "[:(103)]" : "[:(102)]";
}

void ChatGoods::ShowIcon(const Ref<Sprite>& sprite, const ChatSettingInfo& row) {
  auto skins = Assets::Load<Atlas>("UI/social.atlas");
  // The name is cleared first, so that the old name is not paired with the new atlas. Icons
  // missing from the social atlas are looked up in the shared one.
  sprite->SetSprite("");
  sprite->SetAtlas(skins->Find(row.icon) ? skins : Atlas::Shared());
  sprite->SetSprite(row.icon);
}

bool ChatGoods::OfferPurchase(const ChatSettingInfo& row, OnBoolChange answer) {
  // Money can't replace the VIP level: the player gets a tip, `answer` is not called, and false
  // tells the caller that no box was opened.
  if (NeedsVip(row)) return TopUI::Instance().ShowTip(Texts::kNeedsVip), false;
  const auto duration =
      row.day ? std::to_string(row.day) + Spans::DayOrDays(row.day) : Helper::GetLanguage(Texts::kForEver);
  // The box cannot show money icons.
  const auto currency = row.moneytype == MONEYTYPE::GCASH ? Helper::GetLanguage("chat_skins_gold")
                                                          : Helper::GetLanguage("chat_skins_diamonds");
  return Box::Ask(row.name, Format(Helper::GetLanguage(kAskToBuy), row.price, currency, row.name, duration),
                  answer);
}

void ChatGoods::Buy(int id) {
  AskedOnce::Ask<CS_PacketBuyPenReq>([&](auto& request) { request.itemcode = id; });
}

void ChatGoods::RecordPurchase(const ChatSettingInfo& row) {
  auto& all = RoleManager::Instance().SelfData()->PenInfo;
  if (std::ranges::count(all, row.id, &PenInfo::itemcode)) return;  // already sent by the server
  auto bought = all.emplace_back(std::make_shared<PenInfo>());
  bought->itemcode = row.id;
  bought->type = static_cast<PENBG_TYPE>(row.type);
  // A row with 0 days is sold for good. Twice the limit is clearly above maxLimitTimeItem, the
  // test by which OwnershipText tells "for good" from a number of days.
  bought->remainsec = row.day ? row.day * kDay : 2 * ChatManager::maxLimitTimeItem;
}
