/*
 * Shows one pen of the picker and reacts to taps on it. setUI works out whether the player may use
 * the pen and keeps the result in _ishold, which decides whether a tap reports the pen to the
 * owner's callback or leads through a purchase box to a request.
 */
#include "client/chat/skins/pen_cell.hpp"

#include "client/chat/skins/chat_goods.hpp"

RECORD(PenCell);
CONSTRUCTOR(PenCell, Node*, std::shared_ptr<Qm::ChatSettingInfo>, OnIntChange);
FIELDS(PenCell, _root, _settinginfo, _callback, _ishold);
METHODS(PenCell, penid);

// Takes over a node that may still be hidden. The icon is set just once, as the row stays the same
// for the cell's lifetime.
PenCell::PenCell(Node* root, std::shared_ptr<Qm::ChatSettingInfo> row, OnIntChange callback)
    : _root(root), _settinginfo(std::move(row)), _callback(std::move(callback)) {
  root->SetActive(true);
  Listener::Get(root)->SetClick({this, &PenCell::onClick});
  ChatGoods::ShowIcon(root->Need("SpriteIcon")->Need<Sprite>(), *_settinginfo);
  setUI();
}

void PenCell::setUI() {
  SCRIPTED(PenCell, setUI);
  constexpr float kGrey = 0.5f;
  const auto& row = *_settinginfo;
  const auto holding = ChatGoods::OwnershipText(row);
  // Kept for onClick, which doesn't check ownership again: until setUI runs once more, a pen
  // bought meanwhile would still be offered for sale.
  _ishold = holding.has_value();
  const auto terms = ChatGoods::NeedsVip(row) ? Format(Helper::GetLanguage("chat_skins_vip"), row.vip)
                                              : Format("{0}{1}", row.price, ChatGoods::CurrencySign(row));
  _root->Need("LabelName")->Need<Label>()->SetText(row.name);
  _root->Need("LabelTitle")->Need<Label>()->SetText(holding.value_or(terms));
  _root->Need("SpriteIcon")->Need<Sprite>()->SetColor(_ishold ? Color{} : Color{kGrey, kGrey, kGrey, 1});
}

// To be called when the player's pens or VIP level may have changed.
void PenCell::reset() {
  SCRIPTED(PenCell, reset);
  setUI();
}

void PenCell::onClick(Node* cell) {
  SCRIPTED(PenCell, onClick, cell);
  _ishold ? _callback(penid()) : shopbuy();
}

void PenCell::shopbuy() {
  SCRIPTED(PenCell, shopbuy);
  ChatGoods::OfferPurchase(*_settinginfo, {this, &PenCell::buy});
}

// Sends the request and leaves the cell as it is; the new state shows after the next reset.
void PenCell::buy(bool yes) {
  SCRIPTED(PenCell, buy, yes);
  if (yes) ChatGoods::Buy(penid());
}

// Changes only the highlight of this cell, so the one lit before must be switched off separately.
void PenCell::setLight(bool show) {
  SCRIPTED(PenCell, setLight, show);
  _root->Need("SpriteLight")->Need<Sprite>()->SetAlpha(show ? 1 : 0);
}
