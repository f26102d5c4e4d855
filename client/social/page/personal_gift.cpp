/*
 * Lists the gifts a player has received. SetData chooses the player and OnOpen starts the refresh.
 * One's own gifts come from the present log, which is requested from the server and merged into
 * mminegifts; another player's are read from the RoleData. Both ways end in UpdateGifts, which
 * rebuilds the cells only if the list has changed.
 */
#include "client/social/page/personal_gift.hpp"

#include "client/core/amounts.hpp"
#include "client/model/items/item.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/pieces/item_cell.hpp"
#include "client/pieces/item_picture.hpp"
#include "client/protocol/messages/shop.hpp"
#include "client/ui/ask_while_open.hpp"
#include "client/ui/ui_manager.hpp"

CLASS(PersonalGift, ChildWindow);
CONSTRUCTOR(PersonalGift, Node*);
FIELDS(PersonalGift, mHasGift, mNoGift, mGiftItem, mGiftItem1, mScrollView, mGrid, mGrid1, giftLogBtn, mData,
       isMine, sendMineMsgOnce);
MAY_BE_NONE(PersonalGift, SetData, data);
RECORD(PersonalGift::GiftDef);
FIELDS(PersonalGift::GiftDef, id, num);
CLASS(PersonalGift::GiftItem, Object);
CONSTRUCTOR(PersonalGift::GiftItem, Node*);
METHODS(PersonalGift::GiftItem, GetRoot);

namespace {

constexpr std::size_t kOnAShelf = 3;
constexpr float kIconScale = 0.8f;

// Activates the copy, so the original can stay hidden as a template.
Node* AddCopy(Node& original, Grid& grid) {
  Node* copy = original.Copy(grid.node);
  copy->SetActive(true);
  return copy;
}

}  // namespace

PersonalGift::GiftItem::GiftItem(Node* root)
    : root(root),
      gift(root->Find("Gift1")),
      numLabel(Helper::GetElement<Label>(root, "Gift1/LabelNum")),
      nameLabel(Helper::GetElement<Label>(root, "Gift1/LabelName")),
      iconTexture(Helper::GetElement<Image>(root, "Gift1/TextureIcon")) {}

void PersonalGift::GiftItem::setData(GiftDef def) {
  SCRIPTED(GiftItem, setData, def);
  auto item = ItemCell::ThingOf(def.id);
  giftdef = def;
  gift->SetActive(true);
  numLabel->SetText(Amounts::Short(def.num));
  ItemPicture::Show(iconTexture.get(), item);
  iconTexture->node->SetLocalScale(Vector3(kIconScale));
  nameLabel->SetText(item->Name);
}

PersonalGift::PersonalGift(Node* root) : ChildWindow(root) {
  mHasGift = GetChild("HasGift");
  mNoGift = GetChild("NoGift");
  mScrollView = GetChildComponent<ScrollView>("HasGift/Scroll View");
  mGrid = GetChildComponent<Grid>("HasGift/Scroll View/Grid");
  mGiftItem = GetChild("HasGift/Scroll View/Grid/UserDetailGiftItem");
  // The shelves are optional: in a layout without Grid1, mGrid1 stays null and UpdateGifts makes
  // none. The log button below is looked up in the same way.
  if (Node* shelves = FindChild("HasGift/Scroll View/Grid1")) {
    mGrid1 = shelves->Get<Grid>();
    mGiftItem1 = shelves->Find("UserDetailGiftItem");
  }
  if (Node* log = FindChild("HasGift/btn_gift_log")) {
    giftLogBtn = log->Get<Button>();
    giftLogBtn->onClick.Add({this, &PersonalGift::onBtnGiftLogClicked});
  }
  Listen<Qm::CS_PacketItemPresentLogRes>({this, &PersonalGift::onPresentLogRes});
  Listen<Qm::CS_PacketItemSendPresentRes>([this](const Bytes& stream) {
    const auto present = Message::Read<Qm::CS_PacketItemSendPresentRes>(stream);
    // A present sent to oneself while one's own page is set changes the log on the server. It has
    // to be requested again here, because sendMineGiftReq does not repeat its request once the log
    // has loaded.
    if (mData && isMine && present->targetsn == static_cast<int>(mData->ID))
      Client::Send<Qm::CS_PacketItemPresentLogReq>();
  });
}

void PersonalGift::Destroy() {
  SCRIPTED(PersonalGift, Destroy);
  ChildWindow::Destroy();
  StopListening();
}

// Null means no player: RefreshUI then does nothing, and isMine keeps its former value. Setting a
// player draws no gifts yet, but clears the request flag, so that the next refresh asks for the
// log again.
void PersonalGift::SetData(std::shared_ptr<RoleData> data) {
  SCRIPTED(PersonalGift, SetData, data);
  mData = data;
  if (!data) return;
  isMine = data->ID == RoleManager::Instance().UID();
  sendMineMsgOnce = false;
  if (giftLogBtn) giftLogBtn->node->SetActive(isMine);
}

void PersonalGift::OnOpen() {
  SCRIPTED(PersonalGift, OnOpen);
  AskWhileOpen::Now(m_Root, {this, &PersonalGift::RefreshUI});
}

// Until the own log arrives, shows the last known one, never another player's.
void PersonalGift::RefreshUI() {
  SCRIPTED(PersonalGift, RefreshUI);
  if (!mData) return;
  if (isMine)
    sendMineGiftReq();
  else
    UpdateGifts();
}

void PersonalGift::sendMineGiftReq() {
  SCRIPTED(PersonalGift, sendMineGiftReq);
  // The exchange stands first so that it runs on each call. The first refresh after SetData always
  // sends a request; later ones do so only while nothing has loaded.
  if (!std::exchange(sendMineMsgOnce, true) || !HasLoaded()) Client::Send<Qm::CS_PacketItemPresentLogReq>();
  UpdateGifts();
}

void PersonalGift::onPresentLogRes(const Bytes& stream) {
  SCRIPTED(PersonalGift, onPresentLogRes, stream);
  auto log = Message::Read<Qm::CS_PacketItemPresentLogRes>(stream);
  hasCome = true;
  mminegifts.clear();
  // The log holds codes and counts in two parallel lists, read up to the shorter one's end.
  // Entries with the same code are added up at the place of the first: codes 5, 9, 5 with counts
  // 2, 1, 3 give 5 five times and 9 once. The sum is made in 64 bits and clamped to int.
  for (std::size_t i = 0; i < std::min(log->itemcode.size(), log->itemcnt.size()); ++i) {
    auto known = std::ranges::find(mminegifts, log->itemcode[i], &GiftDef::id);
    if (known == mminegifts.end())
      mminegifts.push_back({log->itemcode[i], log->itemcnt[i]});
    else
      known->num = ClampToInt(std::int64_t{known->num} + log->itemcnt[i]);
  }
  UpdateGifts();
}

// Returns a copy, which UpdateGifts can keep and compare with the next one. Another player's
// entries are taken as they come, without adding up equal codes.
std::vector<PersonalGift::GiftDef> PersonalGift::Gifts() const {
  if (isMine) return mminegifts;
  std::vector<GiftDef> gifts;
  if (!mData) return gifts;
  const auto codes = mData->GetGiftItemCode(), counts = mData->GetGiftItemNum();
  for (std::size_t i = 0; i < std::min(codes.size(), counts.size()); ++i)
    gifts.push_back({codes[i], counts[i]});
  return gifts;
}

void PersonalGift::UpdateGifts() {
  SCRIPTED(PersonalGift, UpdateGifts);
  const auto gifts = Gifts();
  mHasGift->SetActive(!gifts.empty());
  // An empty list alone is not enough: until HasLoaded() is true, neither the list nor the notice
  // shows, so the player is not told too early that there are no gifts.
  mNoGift->SetActive(gifts.empty() && HasLoaded());
  // Stores the new list and compares the old one with it; if they are equal, the cells can stay.
  // The visibility is set before this return, because an empty list may stay empty while
  // HasLoaded() changes.
  if (std::exchange(shown, gifts) == gifts) return;
  // Remembers the player of this rebuild and tells whether the last one was for the same player,
  // which decides about the scroll position below.
  const bool wasShown = mData && std::exchange(shownPlayer, mData->ID) == mData->ID;
  // The old cells and shelves go before new ones are added, so that Reposition arranges only the
  // current gifts.
  for (auto& entry : std::exchange(mGiftList, {})) DestroyNow(entry->GetRoot());
  for (auto& shelf : std::exchange(mGiftList1, {})) DestroyNow(shelf.get());
  for (auto& gift : gifts) mGiftList.emplace_back(MakeItem(AddCopy(*mGiftItem, *mGrid)))->setData(gift);
  mGrid->Reposition();
  if (mGrid1) {
    // One shelf for each three gifts begun: 7 gifts give i = 0, 3 and 6, so three shelves, 6 gifts
    // give two, and an empty list gives none.
    for (std::size_t i = 0; i < gifts.size(); i += kOnAShelf)
      mGiftList1.push_back(AddCopy(*mGiftItem1, *mGrid1));
    mGrid1->Reposition();
  }
  if (!wasShown) mScrollView->ResetPosition();  // else keeps it, as new presents come last
}

void PersonalGift::onBtnGiftLogClicked() {
  SCRIPTED(PersonalGift, onBtnGiftLogClicked);
  Qm::UIManager::OpenWindow("PresentLogWindow");
}
