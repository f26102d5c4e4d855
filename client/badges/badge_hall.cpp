/*
 * Shows the badge categories with the player's progress, and a second window for the tasks of one
 * category. Both keep their data in BadgeMgr: answers are stored there first and the view is then
 * filled again. The hall asks for the badges, and once these are stored it asks for the tasks,
 * whose arrival redraws the grid. A tap on a category records its position in the manager and
 * opens the task window, which loads the task list again after each reward received.
 */
#include "client/badges/badge_hall.hpp"

#include "client/badges/badge_shelves.hpp"
#include "client/model/items/item_texts.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/model/session/asked_once.hpp"
#include "client/pieces/picture.hpp"
#include "client/protocol/messages/quests.hpp"
#include "client/ui/ask_while_open.hpp"
#include "client/ui/lists/short_list.hpp"
#include "client/ui/overlay/top_ui.hpp"

CLASS(BadgeFactoryWindow, UIWindow);
FIELDS(BadgeFactoryWindow, btnClose, btnMyBadge, btnBadgePreview, itemPfb, grid, shejiaoSprGO, badgePreviews);
CLASS(BadgeTaskWindow, UIWindow);
FIELDS(BadgeTaskWindow, btnClose, oriGo, labTitle, grid, badgePos, GoPool, guideGetGO, isGuideChecked);

using namespace Qm;

namespace {
constexpr int kFriends = 4;      // a badge category
constexpr int kAtTheBadges = 3;  // opens the personal page at the badges
}  // namespace

void BadgeFactoryWindow::OnInit() {
  SCRIPTED(BadgeFactoryWindow, OnInit);
  Listen<CS_PacketBadgeInfoRes>({this, &BadgeFactoryWindow::OnBadgeInfoRes});
  Listen<CS_PacketAchInfoRes>({this, &BadgeFactoryWindow::onGetQuestInfoRes});
  UIWindow::OnInit();
}

void BadgeFactoryWindow::OnOpen(Args pars) {
  SCRIPTED(BadgeFactoryWindow, OnOpen, pars);
  // Must come before InitElement, which already draws the grid from the manager and would
  // otherwise use what is dropped here.
  BadgeMgr::Ins().ClearData();
  InitElement();
  UIWindow::OnOpen(pars);
  // The request follows InitElement because its answers redraw the grid from the Item node looked
  // up there.
  AskWhileOpen::Now(Root, {this, &BadgeFactoryWindow::RequestBadgeInfo});
  TopUI::Instance().Show({TopName::Riches, TopName::Tip});
}

void BadgeFactoryWindow::InitElement() {
  SCRIPTED(BadgeFactoryWindow, InitElement);
  btnClose = GetChild("Mask/TopLeft/btnClose");
  btnMyBadge = GetChild("Mask/BtnMine");
  btnBadgePreview = GetChild("Mask/BtnLook");
  grid = GetChildComponent<Grid>("Mask/Container/background/Board/DragablePanel/Grid");
  // The Item node under the grid is the pattern FillRows gets for the cells. It is switched off so
  // that it does not appear as a category itself.
  itemPfb = grid->node->Find("Item");
  itemPfb->SetActive(false);
  OnTap("Mask/TopLeft/btnClose", [] { UIManager::ReturnOpenWindow(); });
  OnTap("Mask/BtnMine", {this, &BadgeFactoryWindow::OnClickMyBadge});
  OnTap("Mask/BtnLook", {this, &BadgeFactoryWindow::OnClickBadgePreview});
  // Draws once before any answer has come; onGetQuestInfoRes draws again with the task data.
  FillBadge();
}

void BadgeFactoryWindow::RequestBadgeInfo() {
  SCRIPTED(BadgeFactoryWindow, RequestBadgeInfo);
  BadgeShelves::RequestBadges(RoleManager::Instance().UID());
}

void BadgeFactoryWindow::OnBadgeInfoRes(const Bytes& stream) {
  SCRIPTED(BadgeFactoryWindow, OnBadgeInfoRes, stream);
  // The tasks are requested only if StoreBadges returns true for the player's own id. Otherwise
  // the chain ends here and the grid keeps what it shows.
  if (BadgeMgr::Ins().StoreBadges(stream, RoleManager::Instance().UID())) RequestQuestInfoList();
}

void BadgeFactoryWindow::RequestQuestInfoList() {
  SCRIPTED(BadgeFactoryWindow, RequestQuestInfoList);
  LogInfo("BadgeFactoryWindow::RequestQuestInfoList");
  Client::Send<CS_PacketAchInfoReq>();
}

// The task window sends the same request, so an answer may arrive here that this window did not
// ask for. Storing and drawing it again is all that happens.
void BadgeFactoryWindow::onGetQuestInfoRes(const Bytes& stream) {
  SCRIPTED(BadgeFactoryWindow, onGetQuestInfoRes, stream);
  BadgeMgr::Ins().StoreTasks(stream);
  FillBadge();
}

// Makes one cell per category. The first badge supplies the position for the whole entry, so an
// entry must hold at least one badge.
void BadgeFactoryWindow::FillBadge() {
  SCRIPTED(BadgeFactoryWindow, FillBadge);
  FillRows(itemPfb.get(), badgePreviews, BadgeMgr::Ins().BadgePreviewDic(), [this](Node* cell, auto& badges) {
    cell->name = std::to_string(badges.front()->pos);
    FillBadgeItemInfo(cell, badges.front()->pos);
  });
}

void BadgeFactoryWindow::FillBadgeItemInfo(Node* go, int pos) {
  SCRIPTED(BadgeFactoryWindow, FillBadgeItemInfo, go, pos);
  auto& manager = BadgeMgr::Ins();
  const int owned = manager.FinishCountByPosition(pos), all = static_cast<int>(manager.BadgesAt(pos).size());
  go->Need("NameBg/Label_cheng")->Need<Label>()->SetText(manager.GetBadgeNameByPos(pos));
  if (pos == kFriends) shejiaoSprGO = go->Find("NameBg");
  // With 3 of 12 badges the bar stands at 0.25 and the label reads "3/12". The lower bound of 1
  // prevents a division by zero for a category without badges.
  go->Need("Progress Bar")
      ->Need<ProgressBar>()
      ->SetValue(static_cast<float>(owned) / static_cast<float>(std::max(all, 1)));
  go->Need("Progress Bar/Fill")->Need<Sprite>()->SetSprite(owned == all ? "bar_fill_lagoon" : "bar_fill");
  go->Need("Progress Bar/Label")->Need<Label>()->SetText(Format("{0}/{1}", owned, all));
  // CheckShowRedDotByPos is consulted only once HasFinishBadgeIdLst is set; until then the flag
  // stays hidden.
  go->Need("FinishFlag")->SetActive(manager.HasFinishBadgeIdLst && manager.CheckShowRedDotByPos(pos));
  // The picture numbers run one behind the positions: position 4 uses "pic_bgditu3".
  ShowPicture(*Helper::GetElement<Image>(go, "Texture"), "Texture", Format("pic_bgditu{0}", pos - 1));
  BadgeShelves::ShowCategoryIcon(*Helper::GetElement<Sprite>(go, "NameBg/SprType"), pos);
  // Cells are filled again with each task answer, so the handler is set, not added; piled-up
  // handlers would open the task window several times per tap.
  Listener::Get(go)->onClick.Set({this, &BadgeFactoryWindow::OnClickBadgeTask});
}

void BadgeFactoryWindow::OnClickMyBadge() {
  SCRIPTED(BadgeFactoryWindow, OnClickMyBadge);
  UIManager::OpenWindow("PersonalWindow", {RoleManager::Instance().SelfData(), kAtTheBadges});
}

void BadgeFactoryWindow::OnClickBadgePreview() {
  SCRIPTED(BadgeFactoryWindow, OnClickBadgePreview);
  UIManager::OpenWindow("BadgePreviewWindow");
}

void BadgeFactoryWindow::OnClickBadgeTask(Node* go) {
  SCRIPTED(BadgeFactoryWindow, OnClickBadgeTask, go);
  // The position is both stored and passed on. After a tap on category 4 the task window opens
  // with 4, and a later opening without arguments falls back to the stored 4.
  const int pos = BadgeMgr::Ins().OpenTaskReturnType = BadgeShelves::BadgeIdOf(*go);
  UIManager::OpenWindow("BadgeTaskWindow", {pos});
}

void BadgeTaskWindow::OnInit() {
  SCRIPTED(BadgeTaskWindow, OnInit);
  Listen<CS_PacketAchInfoRes>({this, &BadgeTaskWindow::onGetQuestInfoRes});
  Listen<CS_PacketAchGetRes>({this, &BadgeTaskWindow::OnGetQuesetRewardRes});
  // A badge refresh event leads to a new request, not to a redraw of the stored tasks.
  Listen(MH_Badge, MA_Refresh, {this, &BadgeTaskWindow::OnGetQuestInfo});
  UIWindow::OnInit();
}

void BadgeTaskWindow::OnOpen(Args pars) {
  SCRIPTED(BadgeTaskWindow, OnOpen, pars);
  // Set before the steps below, so that they can already read the chosen category.
  badgePos = pars.Get(0, BadgeMgr::Ins().OpenTaskReturnType);
  UIWindow::OnOpen(pars);
  InitElement();
  TopUI::Instance().Show({TopName::Riches, TopName::Tip});
  // Comes last, so the elements are set up before an answer fills them.
  AskWhileOpen::Now(Root, {this, &BadgeTaskWindow::RequestQuestInfoList});
}

// Like FillBadgeTask and OnClickGotoTargetWin, this has no steps here besides the script hook. The
// calls to it still matter, as they fix when the script gets its turn.
void BadgeTaskWindow::InitElement() { SCRIPTED(BadgeTaskWindow, InitElement); }

void BadgeTaskWindow::FillBadgeTask() { SCRIPTED(BadgeTaskWindow, FillBadgeTask); }

void BadgeTaskWindow::OnClickGotoTargetWin(Node* go) { SCRIPTED(BadgeTaskWindow, OnClickGotoTargetWin, go); }

void BadgeTaskWindow::RequestQuestInfoList() {
  SCRIPTED(BadgeTaskWindow, RequestQuestInfoList);
  LogInfo("BadgeTaskWindow::RequestQuestInfoList");
  Client::Send<CS_PacketAchInfoReq>();
}

void BadgeTaskWindow::OnGetQuestInfo(Args pars) {
  SCRIPTED(BadgeTaskWindow, OnGetQuestInfo, pars);
  RequestQuestInfoList();
}

void BadgeTaskWindow::onGetQuestInfoRes(const Bytes& stream) {
  SCRIPTED(BadgeTaskWindow, onGetQuestInfoRes, stream);
  // The tasks are stored before the redraw, so that it can work with the new state.
  BadgeMgr::Ins().StoreTasks(stream);
  FillBadgeTask();
}

void BadgeTaskWindow::OnClickGetTaskReward(Node* go) {
  SCRIPTED(BadgeTaskWindow, OnClickGetTaskReward, go);
  // The id belongs to the parent of the tapped button, so the button must remain a direct child of
  // the node that carries it.
  AskedOnce::Ask<CS_PacketAchGetReq>(
      [&](auto& request) { request.achid = BadgeShelves::BadgeIdOf(*go->Parent()); });
}

void BadgeTaskWindow::OnGetQuesetRewardRes(const Bytes& stream) {
  SCRIPTED(BadgeTaskWindow, OnGetQuesetRewardRes, stream);
  // On an error code there is neither a tip nor a reload, and the list stays as it is.
  if (!Helper::CheckServerErrorCode(Message::Read<CS_PacketAchGetRes>(stream)->res)) return;
  TopUI::Instance().ShowTip(Texts::kGiftIsYours);
  // The list is not edited here. The server is asked for the new state, and onGetQuestInfoRes then
  // stores and shows it.
  RequestQuestInfoList();
}

void BadgeTaskWindow::OnClickCloseUI() {
  SCRIPTED(BadgeTaskWindow, OnClickCloseUI);
  UIManager::ReturnOpenWindow();
}
