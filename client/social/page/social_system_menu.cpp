/*
 * Runs a menu of actions on one player and sends the requests behind its buttons. Two things
 * decide which buttons show: the mask m_curmenulist says which ones this menu may have, and
 * handleMenuList chooses among those by whether the player is followed or blocked. The click
 * handlers take their target from m_curusersn, m_curusername and m_coupleid. Successful friend
 * answers and all block list answers go through onRefresh, which replays the stored onUser
 * arguments so that the buttons follow the new relation.
 */
#include "client/social/page/social_system_menu.hpp"

#include "client/core/texts.hpp"
#include "client/model/couples/lovers_tree_mgr.hpp"
#include "client/model/friends/friend_texts.hpp"
#include "client/model/friends/social_system_mgr.hpp"
#include "client/model/items/item_data_manager.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/model/session/game_net_handler.hpp"
#include "client/protocol/messages/friends.hpp"
#include "client/protocol/messages/shop.hpp"
#include "client/social/page/personal_detail.hpp"
#include "client/ui/boxes/box.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "client/ui/ui_manager.hpp"
#include "client/world/scene/effect_target.hpp"

CLASS(SocialSystemMenu, UIWindow);
FIELDS(SocialSystemMenu, all, selfType, personType, socialType, samecity, rankType, rankCoupleType,
       ladderrankType, m_Data, m_PersonalInfo, m_Return, m_SelectBoard, m_BtnSelectBoard, KissItEffect, m_btn,
       m_curmenulist, m_curusersn, m_curusername, m_coupleid, m_uiparam, m_oldparam, trigged,
       lastpersonalboard);

using namespace Qm;

namespace {

constexpr int kAskToUnfollow = 2509, kBlocked = 4023, kUnblocked = 4024, kUnfollowed = 4025;

SocialSystemMgr& Relations() { return SocialSystemMgr::Ins(); }
void Say(int text) { TopUI::Instance().ShowTip(text, 0.5f); }

}  // namespace

// Until another target is set, the handlers act on the player's own id, name and couple. If the
// own data is not there yet, the id and couple stay 0 and the name stays empty.
SocialSystemMenu::SocialSystemMenu() {
  auto self = RoleManager::Instance().SelfData();
  if (!self) return;
  m_curusersn = self->ID;
  m_curusername = self->Name;
  m_coupleid = static_cast<int>(self->CoupleID);
}

void SocialSystemMenu::OnInit() {
  SCRIPTED(SocialSystemMenu, OnInit);
  UIWindow::OnInit();
}

void SocialSystemMenu::OnOpen(Args pars) {
  SCRIPTED(SocialSystemMenu, OnOpen, pars);
  UIWindow::OnOpen(pars);
}

void SocialSystemMenu::OnClose() {
  SCRIPTED(SocialSystemMenu, OnClose);
  UIWindow::OnClose();
}

void SocialSystemMenu::OnDestroy() {
  SCRIPTED(SocialSystemMenu, OnDestroy);
  UIWindow::OnDestroy();
}

void SocialSystemMenu::ShowInfo(int board, std::shared_ptr<RoleData> data, bool showReturn) {
  SCRIPTED(SocialSystemMenu, ShowInfo, board, data, showReturn);
}
void SocialSystemMenu::HideInfo() { SCRIPTED(SocialSystemMenu, HideInfo); }
void SocialSystemMenu::onUser(Args pars) { SCRIPTED(SocialSystemMenu, onUser, pars); }
void SocialSystemMenu::OnReturnClick(Node* go) { SCRIPTED(SocialSystemMenu, OnReturnClick, go); }

void SocialSystemMenu::onRefresh(Args pars) {
  SCRIPTED(SocialSystemMenu, onRefresh, pars);
  // This replays m_uiparam and not pars, so m_uiparam must still hold the mask, player, name and
  // couple of the current target. That is why the answer handlers can pass an empty list.
  onUser(Args(m_uiparam));
}

void SocialSystemMenu::OnBtnSelectBoard() {
  SCRIPTED(SocialSystemMenu, OnBtnSelectBoard);
  UIManager::OpenWindow("PersonalBoardSelect");
}

void SocialSystemMenu::OnSwitchPersonalBoard(Args pars) {
  SCRIPTED(SocialSystemMenu, OnSwitchPersonalBoard, pars);
  // Draws the card again with the new board and keeps the return button as it was: shown if it is
  // active now, otherwise hidden. Without m_Data there is nobody to draw.
  if (m_Data) ShowInfo(pars.Get<int>(0), m_Data, m_Return && m_Return->Active());
}

void SocialSystemMenu::OnShowKissEffect(Args pars) {
  SCRIPTED(SocialSystemMenu, OnShowKissEffect, pars);
  if (!KissItEffect) return;
  if (pars.Get<bool>(0))
    KissItEffect->ShowEffect(0);
  else
    KissItEffect->HideEffect();
}

// Visible buttons

bool SocialSystemMenu::HasMenuButton(BtnSlot slot) const {
  // A slot's value is the number of its bit. In the mask 385, which is 256 + 128 + 1, bits 8, 7
  // and 0 are set, allowing kissit, sendgifts and golook. The slot max is refused because bit 31
  // is the sign bit: it is set in every negative mask, such as -513, without standing for a
  // button.
  return slot != BtnSlot::max && (m_curmenulist >> static_cast<int>(slot) & 1);
}

void SocialSystemMenu::HideAllBtn() {
  SCRIPTED(SocialSystemMenu, HideAllBtn);
  for (auto& [slot, button] : m_btn) button->SetActive(false);
}

void SocialSystemMenu::setObVisible(Node* button, bool show) {
  SCRIPTED(SocialSystemMenu, setObVisible, button, show);
  // The mask can only take visibility away: a button whose bit is clear stays hidden even if show
  // is true. A node that is not in m_btn is shown or hidden just as asked.
  for (auto& [slot, each] : m_btn)
    if (each.get() == button && !HasMenuButton(slot)) show = false;
  if (button->Active() != show) button->SetActive(show);
}

void SocialSystemMenu::handleMenuList() {
  SCRIPTED(SocialSystemMenu, handleMenuList);
  const bool isBlocked = Relations().IsBlack(m_curusersn), isFriend = Relations().IsFriend(m_curusersn);
  // Of following and unfollowing, only one makes sense for a given player; this is the slot of the
  // other.
  const BtnSlot pointless = isFriend ? BtnSlot::addfriend : BtnSlot::delfriend;
  // For a blocked player only unblackit is asked for. Otherwise unblackit and the pointless slot
  // are hidden and the rest are asked for, so a friend who is not blocked loses addfriend and
  // unblackit. setObVisible then applies the mask.
  for (auto& [slot, button] : m_btn)
    setObVisible(&*button, slot == BtnSlot::unblackit ? isBlocked : !isBlocked && slot != pointless);
}

// Handlers

void SocialSystemMenu::OnGoLookButtonClick(Node* go) {
  SCRIPTED(SocialSystemMenu, OnGoLookButtonClick, go);
  // The tab is static state, so it has to be set before the call that goes to the player. For a
  // player without a couple the previous choice is left alone.
  if (m_coupleid != 0) PersonalDetail::curSelectType = PersonalDetail::kCoupleTab;
  Relations().GoLookPlayer(m_curusersn);
}

void SocialSystemMenu::OnAddFriendButtonClick(Node* go) {
  SCRIPTED(SocialSystemMenu, OnAddFriendButtonClick, go);
  Relations().SendAddFriendtReq(m_curusersn);
}

void SocialSystemMenu::OnPrivateChatButtonClick(Node* go) {
  SCRIPTED(SocialSystemMenu, OnPrivateChatButtonClick, go);
  Relations().PrivateChatPlayer(m_curusersn);
}

void SocialSystemMenu::OnFollowItButtonClick(Node* go) {
  SCRIPTED(SocialSystemMenu, OnFollowItButtonClick, go);
  GameNetHandler::Instance().GoToPlayerRoom({m_curusersn});
}

void SocialSystemMenu::OnBlackItButtonClick(Node* go) {
  SCRIPTED(SocialSystemMenu, OnBlackItButtonClick, go);
  Relations().SendAddBlackListtReq(m_curusersn);
}

void SocialSystemMenu::OnUnBlackItButtonClick(Node* go) {
  SCRIPTED(SocialSystemMenu, OnUnBlackItButtonClick, go);
  Relations().SendDelBlackListtReq(m_curusersn);
}

void SocialSystemMenu::OnDelFriendButtonClick(Node* go) {
  SCRIPTED(SocialSystemMenu, OnDelFriendButtonClick, go);
  // The id is copied into the lambda, because the menu may show another player, or be gone, by the
  // time the question is answered.
  Box::Ask("page_unfollow", kAskToUnfollow, [usersn = m_curusersn] { Relations().SendDelFriendtReq(usersn); },
           {"page_unfollow"});
}

void SocialSystemMenu::OnSendGiftsButtonClick(Node* go) {
  SCRIPTED(SocialSystemMenu, OnSendGiftsButtonClick, go);
  UIManager::OpenWindow("PresentWindow", {m_curusersn, m_curusername});
}

void SocialSystemMenu::OnKissItButtonClick(Node* go) {
  SCRIPTED(SocialSystemMenu, OnKissItButtonClick, go);
  LoversTreeMgr::Ins().SendConfession(m_curusersn);
}

void SocialSystemMenu::OnBlessButtonClick(Node* go) {
  SCRIPTED(SocialSystemMenu, OnBlessButtonClick, go);
  // A couple id of 0 means there is no couple, so no request is sent.
  if (m_coupleid != 0) LoversTreeMgr::Ins().SendCoupleBless(m_coupleid);
}

// Answers

void SocialSystemMenu::onAddFriendRes(const Bytes& stream) {
  SCRIPTED(SocialSystemMenu, onAddFriendRes, stream);
  const auto result = Message::Read<CS_PacketFriendAddRes>(stream)->res;
  // A player who is already followed counts as a success. That test comes first, so
  // CheckServerErrorCode is not called for this code, and the menu is refreshed as after a new
  // follow.
  if (result != ret_error_code::ERROR_SOCIAL_FRIEND_ALREADY && !Helper::CheckServerErrorCode(result)) return;
  onRefresh({});
  Say(Texts::kYouFollow);
}

void SocialSystemMenu::onDelFriendRes(const Bytes& stream) {
  SCRIPTED(SocialSystemMenu, onDelFriendRes, stream);
  // After a failure the menu stays as it is, since the relation has not changed.
  if (!Helper::CheckServerErrorCode(Message::Read<CS_PacketFriendDelRes>(stream)->res)) return;
  onRefresh({});
  Say(kUnfollowed);
}

void SocialSystemMenu::onAddBlackListRes(const Bytes& stream) {
  SCRIPTED(SocialSystemMenu, onAddBlackListRes, stream);
  // The refresh comes before the result is checked, so the buttons are worked out again even after
  // a failure; only the tip depends on success.
  onRefresh({});
  if (Helper::CheckServerErrorCode(Message::Read<CS_PacketBlackListAddRes>(stream)->res)) Say(kBlocked);
}

void SocialSystemMenu::onDelBlackListRes(const Bytes& stream) {
  SCRIPTED(SocialSystemMenu, onDelBlackListRes, stream);
  onRefresh({});
  if (Helper::CheckServerErrorCode(Message::Read<CS_PacketBlackListDelRes>(stream)->res)) Say(kUnblocked);
}

void SocialSystemMenu::onEquipRes(const Bytes& stream) {
  SCRIPTED(SocialSystemMenu, onEquipRes, stream);
  auto answer = Message::Read<CS_PacketItemEquipRes>(stream);
  // The zero value stands for success here, and any other result ends the handler without a tip
  // from this code.
  if (answer->res != ret_error_code{}) return;
  const int kind = ItemDataManager::Instance().GetItem(answer->itemcode)->SubType;
  // Only interface items are confirmed, either when the item is now in use or when the player's
  // own board is 0. An answer with inuse false while the board is still 5 shows nothing.
  if (kind == static_cast<int>(SMALLTYPE::SMALLTYPE_INTERFACE) &&
      (answer->inuse || RoleManager::Instance().SelfData()->PersonalBoardID == 0))
    Say(Texts::kSaved);
}

void SocialSystemMenu::onItemSendRes(const Bytes& stream) {
  SCRIPTED(SocialSystemMenu, onItemSendRes, stream);
  Message::Read<CS_PacketItemSendPresentRes>(stream);
}
