/*
 * Shows the wishes of one role in a table and keeps them current. SetData picks the role,
 * sendMineGiftReq asks for its wishes, and onWishRes stores the answer in _WishInfos. setWishData
 * then sorts or prunes that list, picks the table or an empty state, and has UpdateCell fill rows
 * by slot. A timer that re-arms itself counts remainsec down in the same shared wishes. Successful
 * deletions, new wishes and gifts lead to another request.
 */
#include "client/model/player/role_manager.hpp"
#include "client/protocol/messages/mail.hpp"
#include "client/protocol/messages/shop.hpp"
#include "client/ui/ask_while_open.hpp"
#include "client/ui/child_window.hpp"
#include "client/ui/lists/short_list.hpp"
#include "client/wishes/wish_cell.hpp"
#include "engine/base/held.hpp"

using namespace Qm;

// The personal page's tab of wishes.
class PersonalWish : public ChildWindow {
 public:
  explicit PersonalWish(Node* root);
  void SetData(std::shared_ptr<RoleData> role);
  void OnOpen() override;
  void Destroy() override;
  void RefreshUI();
  void sendMineGiftReq(bool force);
  void setWishData();
  void UpdateCell(int slot, Node* cell);
  void onLookClick(std::shared_ptr<WishInfo> wish);
  void onDelClick(std::shared_ptr<WishInfo> wish);
  void onWishAgainClick(std::shared_ptr<WishInfo> wish);
  void onWishClick(Node* clicked);
  void onWishManagerClick(Node* clicked);
  void onWishRes(const Bytes& ms);
  void onDelWishRes(const Bytes& ms);
  void onSendWishRes(const Bytes& ms);
  void onShopSendRes(const Bytes& ms);
  void BeginWishTick();
  void onWishTick(Args pars);

  Ref<Node> mHasGift, mNoGift, mMineNoGift, mWishMan;
  Held<TableUISet> mTable;
  Held<RoleData> mData;
  std::vector<WishCell::Wish> _WishInfos;
  bool isMine = false, isManager = false, sendMineMsgOnce = false;
};
CLASS(PersonalWish, ChildWindow);
CONSTRUCTOR(PersonalWish, Node*);
FIELDS(PersonalWish, mHasGift, mNoGift, mMineNoGift, mWishMan, mTable, mData, _WishInfos, isMine, isManager,
       sendMineMsgOnce);
MAY_BE_NONE(PersonalWish, SetData, role);

PersonalWish::PersonalWish(Node* root) : ChildWindow(root) {
  mHasGift = GetChild("HasGift");
  mNoGift = GetChild("OtherNoGift");
  mMineNoGift = GetChild("NoGift");
  mWishMan = GetChild("HasGift/btn_gift_log");
  mTable = std::make_shared<TableUISet>(GetChild("HasGift/Scroll View/Grid"),
                                        TableUISet::FillCellCallback(this, &PersonalWish::UpdateCell));
  Listen<CS_PacketItemWishInfobySNReqRes>({this, &PersonalWish::onWishRes});
  Listen<CS_PacketItemWishDelRes>({this, &PersonalWish::onDelWishRes});
  Listen<CS_PacketItemWishRes>({this, &PersonalWish::onSendWishRes});
  Listen<CS_PacketItemShopSendRes>({this, &PersonalWish::onShopSendRes});
  OnTap("NoGift/ButtonWish", {this, &PersonalWish::onWishClick});
  OnTap("HasGift/btn_gift_log", {this, &PersonalWish::onWishManagerClick});
}

void PersonalWish::SetData(std::shared_ptr<RoleData> role) {
  SCRIPTED(PersonalWish, SetData, role);
  mData = role;
  // The former role's wishes go at once, even when the new role is null; in that case the flags
  // below keep their values.
  _WishInfos.clear();
  if (!role) return;
  isMine = role->ID == RoleManager::Instance().SelfData()->ID;
  // The button lies under HasGift, so on the player's own page it also disappears while the list
  // is empty.
  mWishMan->SetActive(isMine);
  // Nothing has been answered for this role yet, so the next sendMineGiftReq has to ask instead of
  // showing the stored list.
  sendMineMsgOnce = false;
}

void PersonalWish::OnOpen() {
  SCRIPTED(PersonalWish, OnOpen);
  AskWhileOpen::EachDay(m_Root, {this, &PersonalWish::RefreshUI});
  // Another player's page is asked for with force, since without it sendMineGiftReq would just
  // redraw the stored list after the first answer.
  AskWhileOpen::Often(m_Root, [self = Ref(this)] {
    if (self && !self->isMine) self->sendMineGiftReq(true);
  });
}

void PersonalWish::Destroy() {
  SCRIPTED(PersonalWish, Destroy);
  // The timer calls a method of this object, so it must be gone before the object is.
  TimerManager::Instance().DelTimer({this, &PersonalWish::onWishTick});
  StopListening();
  ChildWindow::Destroy();
}

void PersonalWish::RefreshUI() {
  SCRIPTED(PersonalWish, RefreshUI);
  sendMineGiftReq(false);
}

void PersonalWish::sendMineGiftReq(bool force) {
  SCRIPTED(PersonalWish, sendMineGiftReq, force);
  if (!mData) return;
  // Another's page that was already answered is redrawn from the stored list unless forced. The
  // player's own page asks the server whatever force says.
  if (!isMine && sendMineMsgOnce && !force) return setWishData();
  Client::Send<CS_PacketItemWishInfobySNReqReq>([&](auto& request) { request.othersn = mData->ID; });
}

void PersonalWish::setWishData() {
  SCRIPTED(PersonalWish, setWishData);
  // Own wishes that ran out stay, because they can be made again, and sink to the end: remaining
  // times 50, 0, 300 become 300, 50, 0. On another's page they are removed, which leaves 50, 300.
  if (isMine)
    std::ranges::stable_sort(_WishInfos, std::greater{}, &WishInfo::remainsec);
  else
    std::erase_if(_WishInfos, [](auto& wish) { return wish->remainsec < 1; });
  // Exactly one of the three is active: the table for a filled list, otherwise the empty state for
  // the own page or the one for another's.
  mHasGift->SetActive(!_WishInfos.empty());
  mNoGift->SetActive(_WishInfos.empty() && !isMine);
  mMineNoGift->SetActive(_WishInfos.empty() && isMine);
  mTable->setData(static_cast<int>(_WishInfos.size()));
}

void PersonalWish::UpdateCell(int slot, Node* cell) {
  SCRIPTED(PersonalWish, UpdateCell, slot, cell);
  // A copy of the shared pointer, so the handlers below keep their wish even after an answer has
  // replaced _WishInfos.
  const auto wish = _WishInfos.at(static_cast<std::size_t>(slot));
  // An own unpaid wish outside delete mode waits. Its remainsec then decides between the two parts
  // below: 1 or more shows SprIsInpool, 0 or less shows BtnAgain.
  const bool manages = isManager && isMine, waits = isMine && !manages && !wish->payersn;
  cell->name = std::to_string(wish->id);
  ListRows::Name(cell, cell->name);
  WishCell::ShowOwner(*cell, *wish);
  WishCell::ShowWishedItems(*cell, *wish);
  cell->Need("BtnFinish")->SetActive(!manages && wish->payersn);
  cell->Need("SprIsInpool")->SetActive(waits && wish->remainsec > 0);
  WishCell::OnTap(*cell, "BtnLook", !isMine && !wish->payersn,
                  [self = Ref(this), wish] { self->onLookClick(wish); });
  WishCell::OnTap(*cell, "BtnDel", manages, [self = Ref(this), wish, row = Ref(cell)] {
    ListRows::Rest(&*row);
    self->onDelClick(wish);
  });
  WishCell::OnTap(*cell, "BtnAgain", waits && wish->remainsec < 1,
                  [self = Ref(this), wish] { self->onWishAgainClick(wish); });
}

void PersonalWish::onLookClick(std::shared_ptr<WishInfo> wish) {
  SCRIPTED(PersonalWish, onLookClick, wish);
  UIManager::OpenWindow("WishListWindow", {wish, true});
}

void PersonalWish::onDelClick(std::shared_ptr<WishInfo> wish) {
  SCRIPTED(PersonalWish, onDelClick, wish);
  Client::Send<CS_PacketItemWishDelReq>([&](auto& request) { request.id = wish->id; });
}

void PersonalWish::onWishAgainClick(std::shared_ptr<WishInfo> wish) {
  SCRIPTED(PersonalWish, onWishAgainClick, wish);
  WishCell::WishAgain(wish);
}

void PersonalWish::onWishClick(Node* clicked) {
  SCRIPTED(PersonalWish, onWishClick, clicked);
  UIManager::OpenWindow("WishTip");
}

void PersonalWish::onWishManagerClick(Node* clicked) {
  SCRIPTED(PersonalWish, onWishManagerClick, clicked);
  isManager = !isManager;
  // The mode changes just the buttons of the rows, so the stored list is redrawn without a
  // request.
  setWishData();
}

void PersonalWish::onWishRes(const Bytes& ms) {
  SCRIPTED(PersonalWish, onWishRes, ms);
  auto answer = Message::Read<CS_PacketItemWishInfobySNReqRes>(ms);
  // WishListWindow sends the same request, so an answer may concern another player and is
  // recognised by othersn. Delays stands last so that it gets RefreshUI only for an answer that
  // belongs to this page.
  if (!mData || answer->othersn != static_cast<int>(mData->ID) ||
      ListRows::Delays(mHasGift.get(), {this, &PersonalWish::RefreshUI}))
    return;
  sendMineMsgOnce = true;
  _WishInfos = answer->wishinfo;
  setWishData();
  BeginWishTick();
}

void PersonalWish::onDelWishRes(const Bytes& ms) {
  SCRIPTED(PersonalWish, onDelWishRes, ms);
  if (isMine && Helper::CheckServerErrorCode(Message::Read<CS_PacketItemWishDelRes>(ms)->res))
    sendMineGiftReq(true);
}

void PersonalWish::onSendWishRes(const Bytes& ms) {
  SCRIPTED(PersonalWish, onSendWishRes, ms);
  if (Message::Read<CS_PacketItemWishRes>(ms)->res == ret_error_code{}) sendMineGiftReq(true);
}

void PersonalWish::onShopSendRes(const Bytes& ms) {
  SCRIPTED(PersonalWish, onShopSendRes, ms);
  // Forced, because on another's page the stored list may still show the wish as unpaid.
  if (Message::Read<CS_PacketItemShopSendRes>(ms)->res == ret_error_code{}) sendMineGiftReq(true);
}

void PersonalWish::BeginWishTick() {
  SCRIPTED(PersonalWish, BeginWishTick);
  // A new answer can arrive while a countdown is running. Without this removal two timers would
  // run, and remainsec would fall by 2 per interval.
  TimerManager::Instance().DelTimer({this, &PersonalWish::onWishTick});
  TimerManager::Instance().AddTimer(1, {this, &PersonalWish::onWishTick});
}

void PersonalWish::onWishTick(Args pars) {
  SCRIPTED(PersonalWish, onWishTick, pars);
  bool hasRunOut = false, goesOn = false;
  for (auto& wish : _WishInfos) {
    // A wish at 1 drops to 0 and triggers one redraw. At the next tick it becomes -1, which no
    // longer counts as running out.
    hasRunOut |= --wish->remainsec == 0;
    goesOn |= wish->remainsec > 0;
  }
  // setWishData may erase from _WishInfos, so it has to wait until the loop is over. The ticking
  // ends once no wish has time left.
  if (hasRunOut) setWishData();
  if (goesOn) BeginWishTick();
}
