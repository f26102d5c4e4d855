/*
 * Declares a menu of actions on one player together with the masks that say which buttons it may
 * have. BtnSlot numbers the bits, the constants are ready-made masks, and onUser brings a mask
 * along with its target. The buttons sit in m_btn by slot, where the visibility methods match them
 * against m_curmenulist.
 */
#pragma once
#include "client/model/player/role_data.hpp"
#include "client/ui/ui_window.hpp"
#include "engine/base/held.hpp"

class Button;
class EffectTarget;

// Bits of the mask that allows a menu's buttons.
ENUM(BtnSlot, golook, addfriend, privatechat, followit, blackit, unblackit, delfriend, sendgifts, kissit,
     bless, max = 31);

// The player's card on the personal page, with buttons for actions. Lua draws the card and connects the
// buttons (content/scripts/social/menu.lua).
class SocialSystemMenu : public UIWindow {
 public:
  // A set bit allows the button with that number. The mask -513 clears only bit 9, bless, and -514
  // clears bit 0, golook, as well. The mask 195 is 128 + 64 + 2 + 1: sendgifts, delfriend,
  // addfriend and golook. In -2147483647 only bits 31 and 0 are set, which leaves golook alone.
  static constexpr int all = -513, selfType = 1, personType = -514, socialType = all, samecity = 385,
                       rankType = all, rankCoupleType = -2147483647, ladderrankType = 195;

  SocialSystemMenu();
  void OnInit() override;
  void OnOpen(Args pars) override;
  void OnClose() override;
  void OnDestroy() override;

  void ShowInfo(int board, std::shared_ptr<RoleData> data, bool showReturn);
  void HideInfo();
  void onUser(Args pars);  // [mask, player, name, couple]
  void onRefresh(Args pars);
  void OnReturnClick(Node* go);
  void OnBtnSelectBoard();
  void OnSwitchPersonalBoard(Args pars);
  void OnShowKissEffect(Args pars);

  void HideAllBtn();
  // Passing true is a request, not an order: the mask can still keep the button hidden.
  void setObVisible(Node* button, bool show);
  void handleMenuList();

  void OnGoLookButtonClick(Node* go);
  void OnAddFriendButtonClick(Node* go);
  void OnPrivateChatButtonClick(Node* go);
  void OnFollowItButtonClick(Node* go);
  void OnBlackItButtonClick(Node* go);
  void OnUnBlackItButtonClick(Node* go);
  void OnDelFriendButtonClick(Node* go);
  void OnSendGiftsButtonClick(Node* go);
  void OnKissItButtonClick(Node* go);
  void OnBlessButtonClick(Node* go);

  void onAddFriendRes(const Bytes& stream);
  void onDelFriendRes(const Bytes& stream);
  void onAddBlackListRes(const Bytes& stream);
  void onDelBlackListRes(const Bytes& stream);
  void onEquipRes(const Bytes& stream);
  void onItemSendRes(const Bytes& stream);

  Held<RoleData> m_Data;
  Ref<Node> m_PersonalInfo, m_Return, m_SelectBoard;
  Ref<Button> m_BtnSelectBoard;
  Ref<EffectTarget> KissItEffect;
  std::map<BtnSlot, Ref<Node>> m_btn;
  int m_curmenulist = all;
  // The target of the click handlers, at first the player's own id.
  int m_curusersn = 0;
  std::string m_curusername;
  int m_coupleid = 0;
  std::vector<Value> m_uiparam, m_oldparam;  // arguments of onUser; `m_oldparam` is unused
  bool trigged = false;
  int lastpersonalboard = 0;

 private:
  bool HasMenuButton(BtnSlot slot) const;
};
