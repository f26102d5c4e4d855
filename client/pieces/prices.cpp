/*
 * Recognises prices in windows, checks whether the player can pay, and fills the price pieces.
 * ShowsPrice is the common test for a node: IsPrice widens it to the label's surroundings for
 * RecentChanges, and StandsIn applies it to a whole tree of nodes. CanPay compares the price with
 * the player's own data and shows the shortage itself, so callers need only stop when it returns
 * false. PriceTag shows one amount or "Free", CostDisplay one or two currencies.
 */
#include "client/pieces/prices.hpp"

#include "client/model/items/item_data_manager.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/model/shop/shop_data_manager.hpp"
#include "client/pieces/cost_boxes.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "engine/widgets/input_field.hpp"
#include "engine/widgets/recent_changes.hpp"
#include "engine/widgets/sprite.hpp"

CLASS(PriceTag, Object);
CLASS(CostDisplay, Object);

namespace {

// In a template: marks a label that shows the player's money, not a price.
struct Purse : Component {};
CLASS(Purse, Component);

bool IsDigit(char c) { return c >= '0' && c <= '9'; }
bool IsLetter(char c) { return c >= 'a' && c <= 'z'; }

// Walks back from each place where the currency occurs until it meets a digit or a letter. In "40
// gold" it passes the space and finds the 0; in "40 red gold" it stops at the d of "red", and in
// "gold 40" nothing stands before the word. Both texts must be in lower case, as IsLetter knows no
// capitals.
bool FollowsNumber(std::string_view currency, std::string_view words) {
  if (currency.empty()) return false;
  for (auto at = words.find(currency); at != words.npos; at = words.find(currency, at + 1))
    for (auto before = at; before > 0 && !IsLetter(words[before - 1]); --before)
      if (IsDigit(words[before - 1])) return true;
  return false;
}

// True for a text such as "40 gold", ignoring colour mark-up.
bool NamesCurrency(const Label& label) {
  const std::string words = Lower(label.Text());
  // A cheap test first: a text without both a digit and a letter can't match, and needs no update
  // of the widget text.
  if (std::ranges::none_of(words, IsDigit) || std::ranges::none_of(words, IsLetter)) return false;
  // The markup flag belongs to WidgetText, not to this label, so the label has to be updated right
  // before the flag is read.
  label.UpdateWidgetText();
  if (!WidgetText::markup) return false;  // players wrote the text
  const std::string currencies = Helper::GetLanguage("price_words");
  return std::ranges::any_of(Split(currencies, ','),
                             [&](auto currency) { return FollowsNumber(currency, words); });
}

bool IsCurrencyIcon(const Node* node) {
  const auto sprite = node->Get<Sprite>();
  return sprite && (sprite->SpriteName() == "coin" || sprite->SpriteName() == "gem");
}

// Detects prices by node name, currency icon, or currency name after a number: new shops need no
// registration.
bool ShowsPrice(const Node* node) {
  const std::string name = Lower(node->name);
  const auto label = node->Get<Label>();
  return name.find("price") != name.npos || name.find("cost") != name.npos || IsCurrencyIcon(node) ||
         (label && NamesCurrency(*label));
}

// True if the label or a node around it shows a price.
bool IsPrice(const Label& label) {
  constexpr float kOneLine = 12;
  const Node *node = label.node, *around = node->Parent();
  // Siblings share a parent, so their local heights can be compared. An icon 5 units higher than
  // the label is beside it, one 20 units higher belongs to another row.
  auto isBeside = [&](const Node* other) {
    return std::abs(other->LocalPosition().y - node->LocalPosition().y) < kOneLine && IsCurrencyIcon(other);
  };
  // Comes first, because a label with the player's money often has a currency icon next to it and
  // would pass the tests below.
  if (node->Get<Purse>()) return false;
  return ShowsPrice(node) || std::ranges::any_of(node->Children(), IsCurrencyIcon) ||
         (around && (ShowsPrice(around) || std::ranges::any_of(around->Children(), isBeside)));
}

// Registers IsPrice while static variables are initialised; the comma expression only gives the
// assignment a value to store.
const bool isKnown = (RecentChanges::isPrice = IsPrice, true);

}  // namespace

bool PriceTag::StandsIn(Node* part) {
  SCRIPTED_STATIC(PriceTag, StandsIn, part);
  if (part->Get<InputField>() || part->name == "Symbol") return false;  // player texts and their emoticons
  // Searches depth first and stops at the first price. Parts excluded above are skipped together
  // with their children.
  return ShowsPrice(part) || std::ranges::any_of(part->Children(), StandsIn);
}

bool Prices::CanPay(CostType money, std::int64_t price, Shortage texts) {
  auto me = RoleManager::Instance().SelfData();
  // Holds the id of the text to show, or 0 if the player can pay, so the ids in `texts` must not
  // be 0. With 30 gold and a price of 40 it is texts.gold; with exactly 40 it is 0.
  const int shortage = money == CostType::Gold && me->Gold < price         ? texts.gold
                       : money == CostType::Diamond && me->Diamond < price ? texts.diamonds
                                                                           : 0;
  if (shortage && money == CostType::Gold)
    MoneyExchangeWindow::Offer(shortage, nullptr);
  else if (shortage)
    TopUI::Instance().ShowTip(shortage);
  return !shortage;
}

bool Prices::CanPay(std::int64_t diamonds, std::int64_t gold) {
  // Diamonds are checked first, and a shortage there skips the gold, so the player gets one notice
  // at most.
  return CanPay(CostType::Diamond, diamonds, kInShops) && CanPay(CostType::Gold, gold, kInShops);
}

std::string Prices::CurrencyName(CostType money, std::int64_t price) {
  return Format(Helper::GetLanguage(money == CostType::Diamond ? "price_diamonds" : "price_gold"), price);
}

std::string Prices::PriceText(CostType money, std::int64_t price) {
  return std::to_string(price) + ' ' + CurrencyName(money, price);
}

std::string Prices::UnusedPiecesNote(const ShopItem& offer, std::int64_t pieces) {
  // Whole packs are bought: if 7 pieces need 2 packs of 5, `bought` is 10 and the note names 3
  // left over.
  const std::int64_t bought = offer.PacksNeededFor(pieces) * offer.Pieces();
  if (bought == pieces) return "";
  const auto name = ItemDataManager::Instance().GetItem(offer.ID)->Name;
  return "\n" + Format(Helper::GetLanguage("price_pack"), name, bought, bought - pieces);
}

void PriceTag::Show(Node* tag, CostType money, std::int64_t amount) {
  SCRIPTED_STATIC(PriceTag, Show, tag, money, amount);
  // An amount of 0 hides both icons, empties the label and shows "Free" instead.
  Ref(tag)->Need("spr_diamond")->SetActive(amount && money == CostType::Diamond);
  tag->Need("spr_gold")->SetActive(amount && money != CostType::Diamond);
  tag->Need("lab_price")->Need<Label>()->SetText(amount ? std::to_string(amount) : "");
  tag->Need("Free")->SetActive(!amount);
}

void CostDisplay::Show(Node* parent, std::int64_t gold, std::int64_t diamonds) {
  SCRIPTED_STATIC(CostDisplay, Show, parent, gold, diamonds);
  auto write = [&](const char* path, std::int64_t amount) {
    parent->Need(path)->Need<Label>()->SetText(std::to_string(amount));
  };
  Ref(parent)->Need("Cost")->SetActive(gold && diamonds);
  write("Cost/juchi/gold/CutOffLab", gold);
  write("Cost/juchi/gem/CutOffLab", diamonds);
  // The exact opposite of the condition for "Cost", so one of the two pieces is shown and the
  // other hidden. If both amounts are 0, this one shows a gem and "0".
  parent->Need("OneCost")->SetActive(!gold || !diamonds);
  parent->Need("OneCost/gold")->SetActive(gold != 0);
  parent->Need("OneCost/gem")->SetActive(gold == 0);
  write("OneCost/CutOffLab", gold ? gold : diamonds);
}
