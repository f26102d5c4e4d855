/*
 * Controls the overlay: which of its parts are visible, tips, the player's riches and the rose
 * button. Parts are either containers inside this node or chat boards that open as windows, and
 * SetVisible handles both by name for Show, Hide and HideAll. Wake registers the instance; Start
 * then collects the containers and hides everything, so Show has its full effect only after Start.
 * Tips are passed on to the Tip found in Start.
 */
#include "client/ui/overlay/top_ui.hpp"

#include "client/core/amounts.hpp"
#include "client/core/client_msg_dispatcher.hpp"
#include "client/core/helper.hpp"
#include "client/core/upstairs.hpp"
#include "client/ui/overlay/tip.hpp"
#include "client/ui/overlay/trotting_horse_lamp.hpp"
#include "client/ui/ui_manager.hpp"
#include "engine/objects/world.hpp"
#include "engine/physics/physics.hpp"
#include "engine/widgets/button.hpp"
#include "engine/widgets/interface.hpp"

CLASS(TopUIContainer, LuaBehaviour);
FIELDS(TopUIContainer, uiBoard, uiName);
CLASS(RichesLabels, LuaBehaviour);
FIELDS(RichesLabels, goldLabel, diamondLabel, physicalLabel);
CLASS(TopUI, LuaBehaviour);
FIELDS(TopUI, BannerCount, BannerId, BannerType, RollTimes, BanerVipLv);
METHODS(TopUI, Camera);

// Being static, these start at 0 and outlive a change of instance in Wake.
int TopUI::BannerCount, TopUI::BannerId, TopUI::BannerType, TopUI::RollTimes, TopUI::BanerVipLv;

namespace {
// Parts of the overlay that are windows of their own.
constexpr std::pair<TopName, const char*> kBoards[] = {
    {TopName::Chat, "SmallChatBoard"},
    {TopName::Chat2, "SmallChatBoardRoom"},
    {TopName::ChatCoupleHouse, "SmallChatBoardCoupleHouse"}};

bool Contains(const std::vector<TopName>& names, TopName name) {
  return std::find(names.begin(), names.end(), name) != names.end();
}
}  // namespace

void TopUIContainer::SetVisible(bool visible) {
  SCRIPTED(TopUIContainer, SetVisible, visible);
  uiBoard->SetActive(visible);
}

TopUI& TopUI::Instance() {
  if (!instance) {
    // The placeholder has no children, hence no parts and no Tip, but callers get an object to
    // call. The return below relies on Wake setting instance during Add.
    Node* placeholder = new Node("TopUI");
    World::KeepAcrossScenes(placeholder);
    placeholder->Add<TopUI>();
  }
  return *instance;
}

Maybe<InterfaceCamera> TopUI::Camera() const { return node->GetInChildren<InterfaceCamera>(); }

void TopUI::Wake() {
  LuaBehaviour::Wake();
  // The newcomer wins: a placeholder made by Instance gives way to an overlay that wakes later.
  if (instance && instance.get() != this) Destroy(instance->node);
  instance = this;
  for (Node* child : node->Children()) child->SetActive(true);
  if (Node* rose = node->Find("Rose")) {
    roseCollider = rose->Get<BoxCollider>();
    rose->Need<Button>()->onClick.Add({this, &TopUI::onRoseBtnClicked});
  }
}

void TopUI::Start() {
  mTip = node->GetInChildren<::Tip>();
  for (auto* container : node->AllInChildren<TopUIContainer>()) mContainers.push_back(container);
  HideAll();
}

// Listed names are shown or hidden as `visible` says; the others are hidden if `othersToo` is set
// and left alone if not. Show({Riches}) thus closes the three chat boards and hides the other
// containers, while Hide({Chat}) closes just "SmallChatBoard".
void TopUI::SetVisible(const std::vector<TopName>& names, bool visible, bool othersToo) {
  for (auto& [name, board] : kBoards) {
    const bool listed = Contains(names, name);
    if (listed && visible) {
      Qm::UIManager::OpenWindow(board);
    } else if (listed || othersToo) {
      Qm::UIManager::CloseWindow(board, true);
    }
  }
  auto isBoard = [](TopName name) {
    return std::any_of(std::begin(kBoards), std::end(kBoards),
                       [&](auto& board) { return board.first == name; });
  };
  for (auto& container : mContainers) {
    // A container that bears a board's name is not shown, since the window takes its place.
    const bool listed = Contains(names, container->uiName) && !isBoard(container->uiName);
    if (listed || othersToo) container->SetVisible(listed && visible);
  }
}

void TopUI::Show(std::vector<TopName> names) {
  SCRIPTED(TopUI, Show, names);
  SetVisible(names, true, true);
  // The music box is shown first and hidden again if the feature turns out to be off.
  if (Contains(names, TopName::MusicBox))
    Upstairs::RunIfFeatureOff("taiguo", 0, [this] { Hide({TopName::MusicBox}); });
}

// Reads the actual state rather than the last request, so a board closed elsewhere is missing from
// the result. Tip uses this to keep clear of the currencies.
std::vector<TopName> TopUI::Shown() const {
  std::vector<TopName> names;
  for (auto& [name, board] : kBoards)
    if (UIWindow* window = Qm::UIManager::GetWindow(board); window && window->IsOpen()) names.push_back(name);
  for (auto& container : mContainers)
    if (container->uiBoard->Active()) names.push_back(container->uiName);
  return names;
}

void TopUI::Hide(std::vector<TopName> names) {
  SCRIPTED(TopUI, Hide, names);
  SetVisible(names, false, false);
}

void TopUI::HideAll() {
  SCRIPTED(TopUI, HideAll);
  SetVisible({}, false, true);
}

void TopUI::ShowTip(std::string message, float duration, MethodCallback1 callback) {
  SCRIPTED(TopUI, ShowTip, message, duration, callback);
  // The callback does not run for an empty text, nor when there is no Tip and the text is just
  // logged.
  if (message.empty()) return;
  if (mTip)
    mTip->ShowTipMessage(message, duration, callback);
  else
    LogInfo("Tip: " + message);
}

void TopUI::ShowTip(int languageId, float duration, MethodCallback1 callback) {
  SCRIPTED(TopUI, ShowTip, languageId, duration, callback);
  ShowTip(Helper::GetLanguage(languageId), duration, callback);
}

void TopUI::HideTip() {
  SCRIPTED(TopUI, HideTip);
  if (mTip) mTip->HideTip();
}

void TopUI::HideHorseLamp() {
  SCRIPTED(TopUI, HideHorseLamp);
  if (const auto lamp = Helper::GetElement<TrottingHorseLamp>(node, "TrottingHorseLamp"))
    lamp->SetVisible(false);
}

void TopUI::RefreshRiches() {
  SCRIPTED(TopUI, RefreshRiches);
  const auto bar = Helper::GetElement<RichesLabels>(node, "Riches/Riches");
  // A hidden bar keeps its old numbers, so this has to run after the bar is shown.
  if (!bar || !bar->node->IsActive()) return;
  int gold = 0, diamond = 0, tili = 0;
  Upstairs::GetOwnRiches(gold, diamond, tili);
  bar->goldLabel->SetText(Amounts::Short(gold));
  bar->diamondLabel->SetText(Amounts::Short(diamond));
  bar->physicalLabel->SetText(std::to_string(tili));
}

// Returns its argument, even when there is no rose.
bool TopUI::setRoseCollider(bool enabled) {
  SCRIPTED(TopUI, setRoseCollider, enabled);
  if (roseCollider) roseCollider->SetEnabled(enabled);
  return enabled;
}

void TopUI::onRoseBtnClicked() {
  SCRIPTED(TopUI, onRoseBtnClicked);
  ClientMsgDispatcher::Instance().Dispatch(MH_Effect, MA_EffectTopRose, {});
  setRoseCollider(false);  // one tap per notice
}

void TopUI::RemoveAllDialogs() {
  SCRIPTED(TopUI, RemoveAllDialogs);
  for (auto& [name, dialog] : mDialogs) Destroy(dialog);
  // IsDialogShowing goes by these entries, not by the nodes, so they must be removed together.
  mDialogs.clear();
}

bool TopUI::IsDialogShowing(UINames name) {
  SCRIPTED(TopUI, IsDialogShowing, name);
  return mDialogs.contains(name);
}
