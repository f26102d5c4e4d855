/*
 * Shows friends or recent contacts in a scrolling table and hands the picked one to the opener's
 * callback. A tab change fills m_ShowPlayer and gives the table only its size; each cell then
 * fetches its own record from the window by slot. A tap travels back by the same slot, is stored
 * as the selection, and closes the window, which then runs the callback.
 */
#include "client/model/chat/chat_text.hpp"
#include "client/model/friends/social_system_mgr.hpp"
#include "client/ui/lists/table_view.hpp"
#include "engine/base/held.hpp"

// Picks a friend or a recent contact to talk to. Opened with a callback, which gets the Qm.FriendInfo.
class InviteChatWindow : public UIWindow {
 public:
  enum Kind { kFriends = 2, kRecent };
  class Element;

  void OnOpen(Args pars) override;
  void OnSwicthToggle();
  void ReSetScrollView();
  void onElementClick(int slot);
  void OnCloseClick();

  Ref<Toggle> m_ToggleFriend, m_ToggleRecent;
  // Null until a player is picked. Once set, it blocks further picks and makes OnCloseClick run
  // the callback.
  Held<Qm::FriendInfo> curSelectFriendInfo;
  // Cells index into this by slot, so a change to it must be followed by ReSetScrollView.
  SocialSystemMgr::List m_ShowPlayer;
  int m_CurType = kFriends;
  MethodCallback2 methodCallback;
  Held<TableView::ScrollList> tableScrollView;
};

// List parameter: the window.
class InviteChatWindow::Element : public TableView::ElementBase {
 public:
  void setObject(Node* o) override;
  void update() override;
  void UpdateStatus();
  void UpdatePos();
  std::string GetDistance();
  void OnBgClick(Node* cell);

  Held<Qm::FriendInfo> mFriendInfo;

 private:
  template <class T>
  T* Part(const char* name) {
    return root->Need(name)->Need<T>();
  }
  // Relies on setData passing the window as the first list parameter.
  InviteChatWindow& Window() { return *extParam.Get<InviteChatWindow*>(0); }
  Color normalColor, lightColor;  // offline; online
};

CLASS(InviteChatWindow, UIWindow);
FIELDS(InviteChatWindow, m_ToggleFriend, m_ToggleRecent, curSelectFriendInfo, m_ShowPlayer, m_CurType,
       methodCallback, tableScrollView);
CLASS(InviteChatWindow::Element, TableView::ElementBase);
FIELDS(InviteChatWindow::Element, mFriendInfo);

namespace {

// Sorts behind real distances. A float's maximum is exact as a double, so comparing with == works.
constexpr double kUnknown = std::numeric_limits<float>::max();

bool IsOffline(const Qm::FriendInfo& player) { return player.status == Qm::USER_STATUS::USER_STATUS_OFFLINE; }

double MetresTo(const Qm::FriendInfo& player) {
  auto& social = SocialSystemMgr::Ins();
  const double metres =
      SocialSystemMgr::CalcDistanceByPos({social.Posx(), social.Posy()}, {player.xpos, player.ypos});
  // An xpos of 0 counts as no position. Non-finite results are replaced too, since NaN would upset
  // the sort and can't be turned into an int.
  return player.xpos == 0 || !std::isfinite(metres) ? kUnknown : metres;
}

}  // namespace

void InviteChatWindow::OnOpen(Args pars) {
  SCRIPTED(InviteChatWindow, OnOpen, pars);
  UIWindow::OnOpen(pars);
  methodCallback = pars.Get<MethodCallback2>(0, nullptr);
  m_ToggleFriend = GetChildComponent<Toggle>("Container/tab/ToggleFriend");
  m_ToggleRecent = GetChildComponent<Toggle>("Container/tab/ToggleRecent");
  tableScrollView = std::make_shared<TableView::TableScrollView<Element>>(
      GetChild("Container/Scroll ViewUserList/Container/SocialSystemfriendItem"));
  tableScrollView->setProgressBar(GetChildComponent<ProgressBar>("Container/Scroll Bar"));
  // Both tabs share one handler, which reads just the friend toggle to tell which is on.
  for (auto& tab : {m_ToggleFriend, m_ToggleRecent})
    tab->onChange.Set({this, &InviteChatWindow::OnSwicthToggle});
  OnTap("Container/ButtonClose", {this, &InviteChatWindow::OnCloseClick});
}

void InviteChatWindow::OnSwicthToggle() {
  SCRIPTED(InviteChatWindow, OnSwicthToggle);
  m_CurType = m_ToggleFriend->Value() ? kFriends : kRecent;
  m_ShowPlayer =
      m_CurType == kFriends ? SocialSystemMgr::Ins().FriendList() : SocialSystemMgr::Ins().RecentlyList();
  // Online friends come first, then nearer ones; ties keep their order. Online at 5 km, online at
  // an unknown distance, offline at 100 m is a sorted list. Recent contacts stay in the order
  // given.
  if (m_CurType == kFriends)
    std::ranges::stable_sort(m_ShowPlayer, {},
                             [](auto& player) { return std::pair(IsOffline(*player), MetresTo(*player)); });
  ReSetScrollView();
}

void InviteChatWindow::ReSetScrollView() {
  SCRIPTED(InviteChatWindow, ReSetScrollView);
  // A selection belongs to the list it was made from, so a new list starts without one.
  curSelectFriendInfo = nullptr;
  tableScrollView->setData(static_cast<int>(m_ShowPlayer.size()), {this});
  GetChild("Container/Empty")->SetActive(m_ShowPlayer.empty());
}

void InviteChatWindow::onElementClick(int slot) {
  SCRIPTED(InviteChatWindow, onElementClick, slot);
  // Ignores a slot outside the current list, and a second tap once a player is chosen.
  if (slot < 0 || slot >= std::ssize(m_ShowPlayer) || curSelectFriendInfo) return;
  curSelectFriendInfo = m_ShowPlayer[slot];
  OnCloseClick();
}

// Serves the close button and a pick alike; the callback runs only if a player was picked.
void InviteChatWindow::OnCloseClick() {
  SCRIPTED(InviteChatWindow, OnCloseClick);
  Qm::UIManager::CloseWindow(Name());
  if (curSelectFriendInfo) methodCallback(curSelectFriendInfo);
}

void InviteChatWindow::Element::setObject(Node* o) {
  SCRIPTED(Element, setObject, o);
  ElementBase::setObject(o);
  // The colours have to be read here, before UpdateStatus recolours LabelName, which is the source
  // of the online colour.
  normalColor = Part<Label>("LabelLight")->GetColor();
  lightColor = Part<Label>("LabelName")->GetColor();
  Listener::Get(o)->SetClick({this, &Element::OnBgClick});
}

// Fills the cell for its current slot. mFriendInfo must be set first, because UpdatePos and
// UpdateStatus read it.
void InviteChatWindow::Element::update() {
  SCRIPTED(Element, update);
  constexpr int kHighestBadge = 10;
  mFriendInfo = Window().m_ShowPlayer.at(slot);
  const auto& player = *mFriendInfo;
  Part<Label>("LabelName")->SetText(ChatText::Nick(player.name));
  Part<Label>("Label_dengji")->SetText(Format(Helper::GetLanguage("chat_window_level"), player.level));
  UpdatePos();
  UpdateStatus();
  // Badges exist for levels 1 to 10: level 3 uses v3, while 0 and 11 get none.
  const bool isVip = player.viplevel >= 1 && player.viplevel <= kHighestBadge;
  Part<Sprite>("SpriteVip")->SetSprite(isVip ? Format("v{0}", player.viplevel) : "");
  Part<Sprite>("SpriteIconBg")
      ->SetSprite(player.gender == Qm::GENDER::GENDER_MALE ? "ring_boy" : "ring_girl");
  RoleData::GetHeadIcon(player.usersn, Part<Image>("IconHead"), player.headicon, player.headiconurl,
                        player.md5);
}

// The online and offline marks appear only in the friends list, but the text colours follow the
// status in both lists.
void InviteChatWindow::Element::UpdateStatus() {
  SCRIPTED(Element, UpdateStatus);
  const bool away = IsOffline(*mFriendInfo), marks = Window().m_CurType == kFriends;
  root->Need("SpriteStateOff")->SetActive(marks && away);
  root->Need("SpriteStateOn")->SetActive(marks && !away);
  for (auto* label : {"LabelName", "LabelDistance"})
    Part<Label>(label)->SetColor(away ? normalColor : lightColor);
}

void InviteChatWindow::Element::UpdatePos() {
  SCRIPTED(Element, UpdatePos);
  Part<Label>("LabelDistance")->SetText(GetDistance());
}

// Gives metres below 1 km, one decimal below 100 km and whole kilometres beyond: 850 gives 850m,
// 1500 gives 1.5km, 250900 gives 250km. The unknown distance is caught first because it would not
// fit into an int.
std::string InviteChatWindow::Element::GetDistance() {
  SCRIPTED(Element, GetDistance);
  constexpr int kKilometre = 1000, kFar = 100 * kKilometre;
  if (!mFriendInfo || MetresTo(*mFriendInfo) == kUnknown) return "---";
  const int metres = static_cast<int>(MetresTo(*mFriendInfo));
  if (metres < kKilometre) return Format("{0}m", metres);
  return metres < kFar ? Format("{0:0.0}km", metres / double{kKilometre})
                       : Format("{0}km", metres / kKilometre);
}

void InviteChatWindow::Element::OnBgClick(Node* cell) {
  SCRIPTED(Element, OnBgClick, cell);
  Window().onElementClick(slot);
}
