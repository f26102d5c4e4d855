/*
 * Windows that show badges by category: BadgePreviewWindow takes them from the manager's preview
 * list, BadgeMineWindow from the ids the player owns. Opening drops the owned list, draws once
 * from what is left and requests the player's badges; an accepted answer draws again through the
 * virtual Fill. Drawing goes from FillCategories through FillTabItemInfo to FillBadgeItemInfo,
 * with tabs and cells kept in two pools. In BadgeMineWindow a click opens a menu whose choice
 * sends a wear request, and the answer changes only the worn marks, without a redraw.
 */
#include "client/badges/badge_lists.hpp"

#include "client/model/items/item_texts.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/protocol/messages/quests.hpp"
#include "client/ui/ask_while_open.hpp"
#include "client/ui/overlay/top_ui.hpp"

CLASS(BadgeListWindow, UIWindow);
FIELDS(BadgeListWindow, btnClose, curSelectGo, tabContainer, badgeGoPool, tabGoPool);
CLASS(BadgePreviewWindow, BadgeListWindow);
CLASS(BadgeMineWindow, BadgeListWindow);
FIELDS(BadgeMineWindow, mineBadgeDic);

using namespace Qm;

void BadgeListWindow::OnInit() {
  SCRIPTED(BadgeListWindow, OnInit);
  Listen<CS_PacketBadgeInfoRes>({this, &BadgeListWindow::OnBadgeInfoRes});
  UIWindow::OnInit();
}

void BadgeListWindow::OnOpen(Args pars) {
  SCRIPTED(BadgeListWindow, OnOpen, pars);
  TopUI::Instance().Show({TopName::Riches, TopName::Tip});
  UIWindow::OnOpen(pars);
  InitElement();
  // Must come before Fill, which would otherwise draw ownership from the old list until the answer
  // arrives.
  BadgeMgr::Ins().HasFinishBadgeIdLst.reset();  // the list may be another player's
  Fill();
  AskWhileOpen::Now(Root, [] { BadgeShelves::RequestBadges(RoleManager::Instance().UID()); });
}

void BadgeListWindow::InitElement() {
  SCRIPTED(BadgeListWindow, InitElement);
  btnClose = GetChild("Mask/TopLeft/btnClose");
  tabContainer = GetChildComponent<Table>("Mask/Container/Board/DragablePanel/TableContainer");
  OnTap("Mask/TopLeft/btnClose", [] { UIManager::ReturnOpenWindow(); });
}

void BadgeListWindow::OnBadgeInfoRes(const Bytes& stream) {
  SCRIPTED(BadgeListWindow, OnBadgeInfoRes, stream);
  // StoreBadges is given the player's own id and decides whether the answer counts; a refused one
  // leaves the window as it is.
  if (BadgeMgr::Ins().StoreBadges(stream, RoleManager::Instance().UID())) Fill();
}

void BadgeListWindow::FillTabItemInfo(Node* go, BadgeMgr::Category list, int pos) {
  SCRIPTED(BadgeListWindow, FillTabItemInfo, go, list, pos);
  BadgeShelves::FillCategory(*go, badgeGoPool, list, pos,
                             [&](Node* cell, auto& badge) { FillBadgeItemInfo(cell, badge); });
}

void BadgeListWindow::FillBadgeItemInfo(Node* go, BadgeMgr::Badge info) {
  SCRIPTED(BadgeListWindow, FillBadgeItemInfo, go, info);
  BadgeShelves::FillCell(*go, *info);
  // OnClickItem is virtual, so the same wiring shows the description here and opens the menu in
  // BadgeMineWindow.
  Listener::Get(go)->onClick.Set({this, &BadgeListWindow::OnClickItem});
}

void BadgeListWindow::OnClickItem(Node* go) {
  SCRIPTED(BadgeListWindow, OnClickItem, go);
  BadgeShelves::ShowDescription(*go);
}

void BadgeListWindow::OnClickMenuBtnLook(Node* obj) {
  SCRIPTED(BadgeListWindow, OnClickMenuBtnLook, obj);
  curSelectGo = obj;
  BadgeShelves::ShowDescription(*obj);
}

void BadgePreviewWindow::FillBagePreview() {
  SCRIPTED(BadgePreviewWindow, FillBagePreview);
  BadgeShelves::FillCategories(*tabContainer, tabGoPool, BadgeMgr::Ins().BadgePreviewDic(),
                               [&](Node* tab, auto& badges, int pos) { FillTabItemInfo(tab, badges, pos); });
}

void BadgeMineWindow::OnInit() {
  SCRIPTED(BadgeMineWindow, OnInit);
  Listen<CS_PacketBadgeEquipRes>({this, &BadgeMineWindow::OnEquipBadgeRes});
  BadgeListWindow::OnInit();
}

void BadgeMineWindow::FillBageMine() {
  SCRIPTED(BadgeMineWindow, FillBageMine);
  auto& manager = BadgeMgr::Ins();
  // Without an answer yet, an empty id list stands in, so no owned badges are drawn.
  mineBadgeDic = manager.GetBadgeLstByOwneIds(manager.HasFinishBadgeIdLst.value_or(std::vector<int>()));
  // An unset list means that the answer is still awaited, a set one that it is known. The empty
  // notice needs both a set list and no badges, or it would flash on each opening.
  GetChild("Mask/Empty")->SetActive(manager.HasFinishBadgeIdLst && mineBadgeDic.empty());
  BadgeShelves::FillCategories(*tabContainer, tabGoPool, mineBadgeDic,
                               [&](Node* tab, auto& badges, int pos) { FillTabItemInfo(tab, badges, pos); });
}

void BadgeMineWindow::OnClickItem(Node* go) {
  SCRIPTED(BadgeMineWindow, OnClickItem, go);
  constexpr int kLook = 2144, kPutOn = 2288;
  // OpenMenu offers either the second or the third entry, depending on whether the badge is worn.
  // It calls the handlers with the badge's current cell, which may differ from the clicked one
  // after a redraw.
  BadgeShelves::OpenMenu(go, {kLook, {this, &BadgeMineWindow::OnClickMenuBtnLook}},
                         {Texts::kTakeOff, {this, &BadgeMineWindow::OnClickTakeOff}},
                         {kPutOn, {this, &BadgeMineWindow::OnClickPutOn}});
}

void BadgeMineWindow::OnClickPutOn(Node* obj) {
  SCRIPTED(BadgeMineWindow, OnClickPutOn, obj);
  curSelectGo = obj;
  BadgeShelves::SendWearRequest(*obj, true);
}

void BadgeMineWindow::OnClickTakeOff(Node* obj) {
  SCRIPTED(BadgeMineWindow, OnClickTakeOff, obj);
  curSelectGo = obj;
  BadgeShelves::SendWearRequest(*obj, false);
}

void BadgeMineWindow::OnEquipBadgeRes(const Bytes& stream) {
  SCRIPTED(BadgeMineWindow, OnEquipBadgeRes, stream);
  // One answer can change two badges, the one asked about and the one it replaces, so the marks of
  // both are updated.
  for (int badge : BadgeShelves::HandleWearAnswer(stream)) ResetEquipFlag(badge);
}

void BadgeMineWindow::ResetEquipFlag(int badge) {
  SCRIPTED(BadgeMineWindow, ResetEquipFlag, badge);
  BadgeShelves::UpdateWornMarks(badgeGoPool, badge);
}
