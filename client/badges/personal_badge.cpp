/*
 * Shows one player's badges inside a larger page and lets the owner wear them. SetData names the
 * player and must come before OnOpen for the first request to be sent. OnOpen listens and
 * requests; an accepted answer fills BadgeDic, from which FillBage draws the tabs and cells.
 * Another player's badges are requested repeatedly while the tab is open, and unchanged answers
 * are skipped. Wear answers change the marks in place and copy the worn list to the shown data.
 */
#include "client/badges/personal_badge.hpp"

#include "client/model/items/item_texts.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/protocol/messages/quests.hpp"
#include "client/ui/ask_while_open.hpp"

CLASS(PersonalBadge, ChildWindow);
CONSTRUCTOR(PersonalBadge, Node*);
FIELDS(PersonalBadge, isMine, tabContainer, labNoBadge, badgeGoPool, tabGoPool, BadgeDic, mData, curSelectGo,
       hasBadgeGo);
MAY_BE_NONE(PersonalBadge, SetData, data);

using namespace Qm;

PersonalBadge::PersonalBadge(Node* root) : ChildWindow(root) {
  tabContainer = GetChildComponent<Table>("HasBadge/Board/Scroll View/TableContainer");
  labNoBadge = GetChildComponent<Label>("OtherNoBadge");
  hasBadgeGo = GetChild("HasBadge");
}

void PersonalBadge::SetData(std::shared_ptr<RoleData> data) {
  SCRIPTED(PersonalBadge, SetData, data);
  mData = data;
  // This decides what a click does, which empty text appears and whether requests repeat, so it
  // must be right before the cells are drawn.
  if (data) isMine = data->ID == RoleManager::Instance().UID();
}

void PersonalBadge::OnOpen() {
  SCRIPTED(PersonalBadge, OnOpen);
  // Drops earlier subscriptions, so that opening twice without closing does not handle each answer
  // twice.
  StopListening();
  Listen<CS_PacketBadgeInfoRes>({this, &PersonalBadge::OnBadgeInfoRes});
  Listen<CS_PacketBadgeEquipRes>({this, &PersonalBadge::OnEquipBadgeRes});
  AskWhileOpen::Now(m_Root, {this, &PersonalBadge::RefreshUI});
  // Holds a Ref and tests it, as the tab may be gone when the timer fires. The player's own badges
  // are requested just once per opening.
  AskWhileOpen::Often(m_Root, [self = Ref(this)] {
    if (self && !self->isMine) self->RefreshUI();
  });
}

void PersonalBadge::OnClose() {
  SCRIPTED(PersonalBadge, OnClose);
  StopListening();
  // The cells go with their tabs, so their pool only needs clearing.
  for (auto& tab : std::exchange(tabGoPool, {})) DestroyNow(tab.get());
  badgeGoPool.clear();
  // Without this, the same answer after reopening would count as unchanged and the emptied tab
  // would stay blank.
  shown.clear();
  labNoBadge->node->SetActive(false);
  ChildWindow::OnClose();
}

void PersonalBadge::Destroy() {
  SCRIPTED(PersonalBadge, Destroy);
  StopListening();
}

void PersonalBadge::RefreshUI() {
  SCRIPTED(PersonalBadge, RefreshUI);
  if (mData) BadgeShelves::RequestBadges(mData->ID);
}

void PersonalBadge::OnBadgeInfoRes(const Bytes& stream) {
  SCRIPTED(PersonalBadge, OnBadgeInfoRes, stream);
  auto& manager = BadgeMgr::Ins();
  // Answers to other windows' requests arrive here too; StoreBadges gets the shown player's id to
  // tell them apart.
  if (!mData || !manager.StoreBadges(stream, mData->ID)) return;
  // The exchange stores the new answer and compares the previous one with it. The player's own
  // answers are drawn even when equal.
  if (std::exchange(shown, stream) == stream && !isMine) return;  // skips unchanged answers
  // The list is read without a test, which relies on StoreBadges having set it whenever it returns
  // true.
  BadgeDic = manager.GetBadgeLstByOwneIds(*manager.HasFinishBadgeIdLst);
  FillBage();
}

void PersonalBadge::FillBage() {
  SCRIPTED(PersonalBadge, FillBage);
  constexpr int kOwnsNone = 2496, kHasNone = 2497;
  hasBadgeGo->SetActive(!BadgeDic.empty());
  labNoBadge->node->SetActive(BadgeDic.empty());
  labNoBadge->SetText(Helper::GetLanguage(isMine ? kOwnsNone : kHasNone));
  // Must be read before FillCategories refills the pool. Only the first fill after opening scrolls
  // to the start, so a repeated answer does not move the list under the reader.
  const bool wasShown = !tabGoPool.empty();
  BadgeShelves::FillCategories(*tabContainer, tabGoPool, BadgeDic,
                               [&](Node* tab, auto& badges, int pos) { FillTabItemInfo(tab, badges, pos); });
  if (!wasShown) GetChildComponent<ScrollView>("HasBadge/Board/Scroll View")->ResetPosition();
}

void PersonalBadge::FillTabItemInfo(Node* go, BadgeMgr::Category list, int pos) {
  SCRIPTED(PersonalBadge, FillTabItemInfo, go, list, pos);
  BadgeShelves::FillCategory(*go, badgeGoPool, list, pos,
                             [&](Node* cell, auto& badge) { FillBadgeItemInfo(cell, badge); });
}

void PersonalBadge::FillBadgeItemInfo(Node* go, BadgeMgr::Badge info) {
  SCRIPTED(PersonalBadge, FillBadgeItemInfo, go, info);
  BadgeShelves::FillCell(*go, *info);
  // Another player's badges have nothing to choose, so a click goes straight to the description.
  Listener::Get(go)->onClick.Set(
      {this, isMine ? &PersonalBadge::OnClickItem : &PersonalBadge::OnClickMenuBtnLook});
}

void PersonalBadge::OnClickItem(Node* go) {
  SCRIPTED(PersonalBadge, OnClickItem, go);
  constexpr int kLook = 2144, kPutOn = 9121;
  // Cells of other players are not wired to this method, so the test matters for calls that come
  // another way.
  if (!isMine) return;
  BadgeShelves::OpenMenu(go, {kLook, {this, &PersonalBadge::OnClickMenuBtnLook}},
                         {Texts::kTakeOff, {this, &PersonalBadge::OnClickTakeOff}},
                         {kPutOn, {this, &PersonalBadge::OnClickPutOn}});
}

void PersonalBadge::OnClickMenuBtnLook(Node* obj) {
  SCRIPTED(PersonalBadge, OnClickMenuBtnLook, obj);
  curSelectGo = obj;
  BadgeShelves::ShowDescription(*obj);
}

void PersonalBadge::OnClickPutOn(Node* obj) {
  SCRIPTED(PersonalBadge, OnClickPutOn, obj);
  curSelectGo = obj;
  BadgeShelves::SendWearRequest(*obj, true);
}

void PersonalBadge::OnClickTakeOff(Node* obj) {
  SCRIPTED(PersonalBadge, OnClickTakeOff, obj);
  curSelectGo = obj;
  BadgeShelves::SendWearRequest(*obj, false);
}

void PersonalBadge::OnEquipBadgeRes(const Bytes& stream) {
  SCRIPTED(PersonalBadge, OnEquipBadgeRes, stream);
  for (int badge : BadgeShelves::HandleWearAnswer(stream)) BadgeShelves::UpdateWornMarks(badgeGoPool, badge);
  // HandleWearAnswer updates the player's own record, while mData may be a separate object for the
  // same player, so the list is copied over.
  if (auto me = RoleManager::Instance().SelfData(); me && isMine) mData->BadgeIdLst = me->BadgeIdLst;
}
