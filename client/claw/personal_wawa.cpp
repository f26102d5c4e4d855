/*
 * Fills the gift shelves of a personal page with the toys a player has caught. Opening the tab
 * requests the list and draws what is at hand; the answer replaces the toys and draws again. The
 * toys are stored with their owner's number, so they show only while the page is on that player.
 * Another player's list is requested again at intervals, the user's own is not.
 */
#include "client/protocol/messages/claw_machine.hpp"
#include "client/social/page/personal_gift.hpp"
#include "client/ui/ask_while_open.hpp"

// The personal page's tab with a player's caught toys, on shelves like the presents.
class PersonalWawa : public PersonalGift {
 public:
  struct GiftItem : PersonalGift::GiftItem {  // own class, so that Lua can patch only toys
    using PersonalGift::GiftItem::GiftItem;
  };
  explicit PersonalWawa(Node* root);
  void OnOpen() override;
  void RefreshUI();
  void sendMineGiftReq();
  void onWawaRes(const Bytes& stream);

 private:
  std::vector<GiftDef> Gifts() const override;
  // Once the page turns to another player the numbers differ, so the old toys stop counting
  // without being cleared.
  bool HasLoaded() const override { return mData && mData->ID == owner; }
  std::unique_ptr<PersonalGift::GiftItem> MakeItem(Node* root) const override {
    return std::make_unique<GiftItem>(root);
  }
  int owner = 0;  // owner of `toys`
  std::vector<GiftDef> toys;
};
CLASS(PersonalWawa, PersonalGift);
CONSTRUCTOR(PersonalWawa, Node*);
CLASS(PersonalWawa::GiftItem, PersonalGift::GiftItem);
CONSTRUCTOR(PersonalWawa::GiftItem, Node*);

PersonalWawa::PersonalWawa(Node* root) : PersonalGift(root) {
  StopListening();  // ignore presents
  Listen<Qm::CS_PacketWawaInfoRes>({this, &PersonalWawa::onWawaRes});
}

void PersonalWawa::OnOpen() {
  SCRIPTED(PersonalWawa, OnOpen);
  AskWhileOpen::Now(m_Root, {this, &PersonalWawa::RefreshUI});
  AskWhileOpen::Often(m_Root, [self = Ref(this)] {
    if (!self || self->isMine) return;
    // Clearing the flag is what lets RefreshUI send again for a list that is already loaded.
    self->sendMineMsgOnce = false;
    self->RefreshUI();
  });
}

void PersonalWawa::RefreshUI() {
  SCRIPTED(PersonalWawa, RefreshUI);
  // The check is needed here because sendMineGiftReq reads mData->ID without one.
  if (mData) sendMineGiftReq();
}

void PersonalWawa::sendMineGiftReq() {
  SCRIPTED(PersonalWawa, sendMineGiftReq);
  // Sends the first time, and again as long as the shown player's list is not loaded. The exchange
  // stands first so that the flag is set in either case.
  if (!std::exchange(sendMineMsgOnce, true) || !HasLoaded())
    Client::Send<Qm::CS_PacketWawaInfoReq>([&](auto& request) { request.usersn = mData->ID; });
  UpdateGifts();
}

void PersonalWawa::onWawaRes(const Bytes& stream) {
  SCRIPTED(PersonalWawa, onWawaRes, stream);
  auto list = Message::Read<Qm::CS_PacketWawaInfoRes>(stream);
  // Drops a late answer about a player the page no longer shows.
  if (!mData || list->usersn != mData->ID) return;
  owner = list->usersn;
  toys.clear();
  // Codes and counts come as parallel lists. Only full pairs are used: three codes with two counts
  // give two toys.
  for (std::size_t i = 0; i < std::min(list->itemcode.size(), list->itemcnt.size()); ++i)
    toys.push_back({list->itemcode[i], list->itemcnt[i]});
  UpdateGifts();
}

// Gives no toys until the shown player's list has arrived, so another player's never appear in the
// meantime.
std::vector<PersonalGift::GiftDef> PersonalWawa::Gifts() const {
  return HasLoaded() ? toys : std::vector<GiftDef>();
}
