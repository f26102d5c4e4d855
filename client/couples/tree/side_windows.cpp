// The small windows around the lovers' tree.
#include "client/model/couples/lovers_tree_mgr.hpp"
#include "client/model/friends/social_system_mgr.hpp"
#include "client/model/house/couple_house.hpp"
#include "client/social/page/personal_detail.hpp"
#include "client/ui/lists/short_list.hpp"
#include "engine/widgets/drop_down.hpp"

using namespace Qm;

// The menu for the couple below the tree. Opened with [couple, player to view], or with nothing for the own
// couple.
class LoversTreeLeftMenu : public UIWindow {
 public:
  void OnOpen(Args pars) override;
  void onFollowClick();
  void onGoLookClick();
  void onBlessClick();
  void onBlessListClick();
  void OnMarryHelpClick();
  void OnHomeClick();

  // onBlessClick blesses `_coupleid`, and onGoLookClick visits `_usersn`.
  int _coupleid = 0, _usersn = 0;
};
CLASS(LoversTreeLeftMenu, UIWindow);
FIELDS(LoversTreeLeftMenu, _coupleid, _usersn);

void LoversTreeLeftMenu::OnOpen(Args pars) {
  SCRIPTED(LoversTreeLeftMenu, OnOpen, pars);
  const auto self = RoleManager::Instance().SelfData();
  const int own = static_cast<int>(self->CoupleID);
  _coupleid = pars.Get<int>(0, own);
  // With no parameters this is the player. With a couple alone, the number from before is kept:
  // [40] changes only `_coupleid`, [40, 7] changes both.
  _usersn = pars.Get<int>(1, pars.size() ? _usersn : self->ID);
  auto& couples = LoversTreeMgr::Ins();
  // This is about the player's own marriage, even when the menu is for another couple, so the help
  // button depends on the player and not on the couple in view.
  const bool isMarried =
      couples.coupleInfo && couples.coupleInfo->couplestatus == COUPLE_STATUS::COUPLE_STATUS_MARRIAGE;
  // Couple 0 is neither own nor other, so for it the help button is the only one that can appear.
  const bool isOwn = _coupleid && _coupleid == own, isOther = _coupleid && !isOwn;
  // Sets visibility and handler together. Each opening goes through all the buttons, because one
  // shown last time may have to be hidden now.
  auto button = [this](const char* name, bool isShown, void (LoversTreeLeftMenu::*step)()) {
    const std::string path = std::string("mask/left/") + name;
    GetChild(path)->SetActive(isShown);
    OnTap(path, Callback<void()>(this, step));
  };
  button("ButtonFollowIt", isOwn, &LoversTreeLeftMenu::onFollowClick);
  button("ButtonGoLook", isOther, &LoversTreeLeftMenu::onGoLookClick);
  button("ButtonBless", isOther, &LoversTreeLeftMenu::onBlessClick);
  button("ButtonHome", isOwn && isMarried, &LoversTreeLeftMenu::OnHomeClick);
  button("ButtonBlessList", isOwn && isMarried, &LoversTreeLeftMenu::onBlessListClick);
  button("BtnHelp", !isMarried, &LoversTreeLeftMenu::OnMarryHelpClick);
  // Must come after the last button, when it is settled which ones are visible, so that the grid
  // lays out the final set.
  GetChildComponent<Grid>("mask/left")->Reposition();
}

void LoversTreeLeftMenu::onFollowClick() {
  SCRIPTED(LoversTreeLeftMenu, onFollowClick);
  LoversTreeMgr::Ins().EnterRoom(LoversTreeMgr::Ins().couplesn());
}

void LoversTreeLeftMenu::onGoLookClick() {
  SCRIPTED(LoversTreeLeftMenu, onGoLookClick);
  // A static choice, set before the visit is requested so that it is in place when the page opens.
  PersonalDetail::curSelectType = PersonalDetail::kCoupleTab;
  SocialSystemMgr::Ins().GoLookPlayer(_usersn);
}

void LoversTreeLeftMenu::onBlessClick() {
  SCRIPTED(LoversTreeLeftMenu, onBlessClick);
  LoversTreeMgr::Ins().SendCoupleBless(_coupleid);
}

void LoversTreeLeftMenu::onBlessListClick() {
  SCRIPTED(LoversTreeLeftMenu, onBlessListClick);
  UIManager::OpenWindow("BlessListViewWindow");
}

void LoversTreeLeftMenu::OnMarryHelpClick() {
  SCRIPTED(LoversTreeLeftMenu, OnMarryHelpClick);
  UIManager::OpenWindow("MarryHelpWindow");
}

void LoversTreeLeftMenu::OnHomeClick() {
  SCRIPTED(LoversTreeLeftMenu, OnHomeClick);
  CoupleHouse::SendEnterCoupleHouse(true);
}

// Explains how to marry.
class MarryHelpWindow : public UIWindow {
 public:
  void OnOpen(Args pars) override;
  void InitElement();
  void UpdateUI();
  void OnClickCloseUI();

  Ref<Grid> grid;
  Ref<Node> itemGo;
  std::vector<std::string> marryHelpInfos;

 private:
  // The rows for the help lines, kept in the window and handed to FillRows at each opening.
  std::vector<Ref<Node>> lines;
};
CLASS(MarryHelpWindow, UIWindow);
FIELDS(MarryHelpWindow, grid, itemGo, marryHelpInfos);

void MarryHelpWindow::OnOpen(Args pars) {
  SCRIPTED(MarryHelpWindow, OnOpen, pars);
  UIWindow::OnOpen(pars);
  // Has to run before UpdateUI, which reads the template row and the lines prepared here.
  InitElement();
  UpdateUI();
}

void MarryHelpWindow::InitElement() {
  SCRIPTED(MarryHelpWindow, InitElement);
  constexpr const char* kGrid = "Mask/Board/Scroll View/Grid";
  constexpr int kHelp = 7010;
  grid = GetChildComponent<Grid>(kGrid);
  itemGo = GetChild(std::string(kGrid) + "/labItem");
  OnTap("Mask/Container/BtnClose", {this, &MarryHelpWindow::OnClickCloseUI});
  // One language text holds all the lines with '|' between them: "a|b" gives two rows. The local
  // keeps the text alive while its pieces are copied, and hides the field of the same name, which
  // holds the rows.
  const std::string lines = Helper::GetLanguage(kHelp);
  // Without this, a second opening would list every line twice.
  marryHelpInfos.clear();
  for (auto line : Split(lines, '|')) marryHelpInfos.emplace_back(line);
}

// Makes the rows match marryHelpInfos, one row for each entry, with `itemGo` as the template.
void MarryHelpWindow::UpdateUI() {
  SCRIPTED(MarryHelpWindow, UpdateUI);
  FillRows(itemGo.get(), lines, marryHelpInfos,
           [](Node* line, auto& words) { line->Need("Label_fen")->Need<Label>()->SetText(words); });
}

void MarryHelpWindow::OnClickCloseUI() {
  SCRIPTED(MarryHelpWindow, OnClickCloseUI);
  UIManager::CloseWindow(Name(), true);
}

// Tells that a proposal needs more closeness. With any parameter, explains how closeness grows.
class LoversTreeCloseLimitWindow : public UIWindow {
 public:
  void OnOpen(Args pars) override;
  void OnCloseClick();
  void OnGameClick();
  void OnShopClick();
};
CLASS(LoversTreeCloseLimitWindow, UIWindow);

void LoversTreeCloseLimitWindow::OnOpen(Args pars) {
  SCRIPTED(LoversTreeCloseLimitWindow, OnOpen, pars);
  constexpr int kTooEarly = 2441, kHowItGrows = 2442;
  UIWindow::OnOpen(pars);
  OnTap("Mask/ButtonClose", {this, &LoversTreeCloseLimitWindow::OnCloseClick});
  // The two names do not mean no and yes here: ButtonNO leads to the dance hall and ButtonOK to
  // the shop.
  OnTap("Mask/ButtonNO", {this, &LoversTreeCloseLimitWindow::OnGameClick});
  OnTap("Mask/ButtonOK", {this, &LoversTreeCloseLimitWindow::OnShopClick});
  // Only the number of parameters counts, not their values. Both texts are formatted with the
  // configured level for marriage.
  GetChildComponent<Label>("Mask/LabelContent")
      ->SetText(Format(Helper::GetLanguage(pars.size() ? kHowItGrows : kTooEarly),
                       Helper::GetGlobalConfig("MARRIAGE_LVL")));
}

void LoversTreeCloseLimitWindow::OnCloseClick() {
  SCRIPTED(LoversTreeCloseLimitWindow, OnCloseClick);
  UIManager::CloseWindow(Name(), true);
}

void LoversTreeCloseLimitWindow::OnGameClick() {
  SCRIPTED(LoversTreeCloseLimitWindow, OnGameClick);
  // This window goes first, so that it does not stay open beside the next one.
  OnCloseClick();
  UIManager::OpenWindow("DanceHallWindow");
}

void LoversTreeCloseLimitWindow::OnShopClick() {
  SCRIPTED(LoversTreeCloseLimitWindow, OnShopClick);
  OnCloseClick();
  UIManager::OpenWindow("ShopWindow", {1});
}

// A message with a button, for scripts.
class LoveTreeInfoWindow : public UIWindow {
 public:
  void OnOpen(Args pars) override;
  using UIWindow::OnClose;
  // An overload, not an override. The using line above keeps the inherited OnClose visible, which
  // this declaration would otherwise hide.
  void OnClose(Node* go);
};
CLASS(LoveTreeInfoWindow, UIWindow);

void LoveTreeInfoWindow::OnOpen(Args pars) {
  SCRIPTED(LoveTreeInfoWindow, OnOpen, pars);
  UIWindow::OnOpen(pars);
  // The lambda picks the overload that takes a node, since the name alone stands for two methods.
  OnTap("Mask/OKOne", {this, [this](Node* go) { OnClose(go); }});
}

void LoveTreeInfoWindow::OnClose(Node* go) {
  SCRIPTED(LoveTreeInfoWindow, OnClose, go);
  UIManager::CloseWindow(Name(), true);
}

// Selects a friend. Opened with a callback; scripts add the friends.
class LoveLetterWindow : public UIWindow {
 public:
  void OnOpen(Args pars) override;
  void OnButtonOK();
  void OnButtonCancel();

  Ref<DropDown> m_FriendList;
  OnIntChange m_SendCallback;
  // The key is the exact text of the list item, so each friend needs a text of their own: the map
  // holds one number for each text.
  std::map<std::string, int> m_FriendIds;  // by text in the list
};
CLASS(LoveLetterWindow, UIWindow);
FIELDS(LoveLetterWindow, m_FriendList, m_SendCallback, m_FriendIds);

void LoveLetterWindow::OnOpen(Args pars) {
  SCRIPTED(LoveLetterWindow, OnOpen, pars);
  constexpr int kChoose = 2481;
  UIWindow::OnOpen(pars);
  // The callback may be missing; OnButtonOK tests it before the call.
  m_SendCallback = pars.Get<OnIntChange>(0, nullptr);
  OnTap("ButtonOK", {this, &LoveLetterWindow::OnButtonOK});
  OnTap("ButtonCancel", {this, &LoveLetterWindow::OnButtonCancel});
  m_FriendList = GetChildComponent<DropDown>("FriendList");
  m_FriendList->Clear();
  // The first item is a prompt. As long as it has no entry in m_FriendIds, OK with the prompt
  // still selected closes the window and calls nothing.
  m_FriendList->AddItem(Helper::GetLanguage(kChoose));
  m_FriendList->SetValue(Helper::GetLanguage(kChoose));
}

void LoveLetterWindow::OnButtonOK() {
  SCRIPTED(LoveLetterWindow, OnButtonOK);
  const auto tell = m_SendCallback;  // the callback may open this window again
  const auto chosen = m_FriendIds.find(m_FriendList->Value());
  // The number is copied out of the map, because an iterator could become invalid if the callback
  // or a new opening changes the entries.
  const auto usersn = chosen == m_FriendIds.end() ? std::nullopt : std::optional(chosen->second);
  // Closes before the callback runs. In the other order, a window that the callback opened again
  // would be closed at once.
  OnButtonCancel();
  if (usersn && tell) tell(*usersn);
}

// Closes without calling back; OnButtonOK uses it as its closing step too.
void LoveLetterWindow::OnButtonCancel() {
  SCRIPTED(LoveLetterWindow, OnButtonCancel);
  UIManager::CloseWindow(Name(), true);
}
