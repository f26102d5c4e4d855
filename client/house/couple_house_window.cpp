/*
 * Runs the screen of a couple's house: the baby's panel and buttons, the foldable button bar, and
 * the furniture a player can tap to use. Opening looks up the controls and furniture first, since
 * everything later works on those references, and then UpdateBaby chooses between the normal view,
 * the adoption window and a notice about the required level. Afterwards messages refresh the
 * display, while OnUpdate reads touches and moves the bar. Seats are not changed here directly:
 * taps become requests, and UpdateUI shows the stick or the leave button according to the slot the
 * house reports.
 */
#include "client/house/couple_house_window.hpp"

#include "client/babies/care_windows.hpp"
#include "client/model/babies/baby_manager.hpp"
#include "client/model/babies/baby_texts.hpp"
#include "client/model/house/couple_house.hpp"
#include "client/protocol/messages/babies.hpp"
#include "client/ui/boxes/box.hpp"
#include "client/ui/ui_manager.hpp"
#include "client/world/avatar/baby.hpp"
#include "client/world/avatar/name_board_controller.hpp"
#include "client/world/avatar/role.hpp"
#include "client/world/scene/camera_control.hpp"
#include "client/world/scene/scene_controller.hpp"
#include "client/world/scene/scene_input_receiver.hpp"
#include "client/world/scene/scene_manager.hpp"
#include "client/world/scene/stick.hpp"
#include "engine/input/input.hpp"
#include "engine/physics/physics.hpp"
#include "engine/widgets/second_taps.hpp"

CLASS(CoupleHouseWindow, UIWindow);
FIELDS(CoupleHouseWindow, adoptLayer, BottomRight, topRight, topRight1, babySelect, barBabyFeed, barBabyHappy,
       barBabyActivity, labelBabyFeed, labelBabyHappy, labelBabyActivity, genderFeed, genderHappy,
       genderActivity, btnBabyFeed, btnBabyPlay, btnBabyOut, btnCancelOut, feedhelp, happyhelp, activityhelp,
       btnMale, btnFemale, spriteMaleSelect, spriteFemaleSelect, _buttonbg, adoptBtn, taskBtn, taskDot,
       growthBtn, growthDot, photoBtn, shopBtn, leaveBtn, _bottomrightgrid, _hidebuttonsprite, _controller,
       yizi, bed, _MaterialNormal, _MaterialHighLight, hidestate, touchStates, m_CurrentHitObj);
MAY_BE_NONE(CoupleHouseWindow, m_CurrentHitObj);
MAY_BE_NONE(CoupleHouseWindow, SelectObj, object);
MAY_BE_NONE(CoupleHouseWindow, UseHouseObj, object);

using namespace Qm;
using enum SOCIAL_ROOM_POS;

namespace {

constexpr int kAdoptLevel = 8253, kTooYoung = 8288, kNoSuchBaby = 8319, kAboutFood = 8321, kAboutJoy = 8322,
              kAboutActivity = 8323, kRides = 8414;
constexpr int kGrownUp = 3;  // stage
// The sign tells the direction and the size tells whether the bar moves: 2 and -2 are in motion, 1
// and -1 are at rest. OnHide relies on the sign alone.
constexpr int kOpen = 1, kClosed = -1, kOpening = 2, kClosing = -2;
// The bar shifts by the same 85 that a cell grows, from -75 to -160, so width and position reach
// their ends together.
constexpr float kBarStep = 10, kCellWidth = 85, kGridOpen = -160, kGridClosed = -75;

int Self() { return RoleManager::Instance().UID(); }
CoupleHouse* House() { return CoupleHouse::CurrentHouse.get(); }
// Null without a house, and also when GetRole finds no own role, so callers must check it.
Role* Me() { return House() ? House()->GetRole(Self()) : nullptr; }
int CurrentBaby() { return House() ? House()->m_CurrentBabyId : 0; }
void ShowChat() { TopUI::Instance().Show({TopName::ChatCoupleHouse}); }

// False while the own role data is missing. A level equal to the configured one is enough.
bool HasCoupleLevelForBaby() {
  auto self = RoleManager::Instance().SelfData();
  return self && self->CoupleLv >= Helper::GetGlobalConfig("ADOPT_LEVEL");
}

// True if `hit` is the furniture or a child of it.
bool Contains(const Ref<Node>& furniture, const Node* hit) {
  // The walk starts at the hit node itself and ends above the root. Furniture that was not found
  // is null and matches nothing.
  for (; hit; hit = hit->Parent())
    if (furniture && hit == furniture.get()) return true;
  return false;
}

}  // namespace

// Setup

void CoupleHouseWindow::OnInit() {
  SCRIPTED(CoupleHouseWindow, OnInit);
  Listen<CS_PacketBabyInfoRes>({this, &CoupleHouseWindow::OnGetBabyInfo});
  Listen(MH_Baby, MA_RefreshBaby, {this, &CoupleHouseWindow::UpdateBaby});
  Listen(MH_Baby, MA_RedDot, {this, &CoupleHouseWindow::UpdateRedDot});
  Listen(MH_Baby, MA_Refresh, {this, &CoupleHouseWindow::UpdateUI});
  Listen(MH_RoleInfo, MA_Refresh, [this](Args) {  // the couple may level up at home
    // Only matters while the notice about the required level is up. UpdateBaby then finds the
    // level sufficient and opens BabyAdoptWindow.
    if (adoptLayer && adoptLayer->IsActive() && HasCoupleLevelForBaby()) UpdateBaby({});
  });
}

void CoupleHouseWindow::OnDestroy() {
  SCRIPTED(CoupleHouseWindow, OnDestroy);
  UIWindow::OnDestroy();
  // These two windows are opened from here and work on this house's baby, so they must not outlive
  // this window.
  for (const char* panel : {"BabyFeedWindow", "BabyPlayWindow"})
    if (UIManager::GetWindow(panel)) UIManager::CloseWindow(panel, true);
}

void CoupleHouseWindow::OnOpen(Args pars) {
  SCRIPTED(CoupleHouseWindow, OnOpen, pars);
  ShowChat();
  FindParts();
  FindFurniture();
  _controller->AlwaysShow = true;
  _controller->mRole = Me();
  GetChildComponent<Label>("Container/BabyAdopt/label")
      ->SetText(Format(Helper::GetLanguage(kAdoptLevel), Helper::GetGlobalConfig("ADOPT_LEVEL")));
  // Fingers remembered from an earlier opening would otherwise still count as touches on the
  // scene.
  touchStates.clear();
  UpdateBaby({});
  if (!IsOpen()) return;  // replaced by BabyAdoptWindow
  UpdateRedDot({});
  UpdateUI({});
  StartUpdate();
}

void CoupleHouseWindow::OnClose() { SCRIPTED(CoupleHouseWindow, OnClose); }

// Fills the references to the controls and connects the buttons. Panels fetched through `hidden`
// start switched off. Paths given to the helpers leave out "Container/", which the helpers add.
void CoupleHouseWindow::FindParts() {
  const auto child = [this](const char* path) {
    return Ref<Node>(GetChild(std::string("Container/") + path));
  };
  const auto button = [this, child](const char* path, void (CoupleHouseWindow::*step)()) {
    OnTap(std::string("Container/") + path, Callback<void()>(this, step));
    return child(path);
  };
  const auto hidden = [child](const char* path) {
    Ref<Node> node = child(path);
    node->SetActive(false);
    return node;
  };
  button("TopLeft/Return", &CoupleHouseWindow::OnReturnClicked);
  adoptLayer = hidden("BabyAdopt");
  BottomRight = hidden("BottomRight");
  topRight = hidden("TopRight");
  if (auto& names = NameBoardController::Instance)
    names->keptClear = GetChildComponent<Widget>("Container/TopRight/Plate");
  topRight1 = hidden("TopRight1");
  // The members are references to the window's own fields, so assigning to them in the loop fills
  // the window. One entry describes one of the three rows, which are built alike.
  struct Value {
    const char* name;
    Ref<ProgressBar>& bar;
    Ref<Label>& label;
    Ref<Sprite>& gender;
    Ref<Node>& help;
    void (CoupleHouseWindow::*explain)();
  };
  for (auto& value : {Value{"BabyFeed", barBabyFeed, labelBabyFeed, genderFeed, feedhelp,
                            &CoupleHouseWindow::OnFeedHelpClicked},
                      Value{"BabyHappy", barBabyHappy, labelBabyHappy, genderHappy, happyhelp,
                            &CoupleHouseWindow::OnHappyHelpClicked},
                      Value{"BabyActivity", barBabyActivity, labelBabyActivity, genderActivity, activityhelp,
                            &CoupleHouseWindow::OnActivityHelpClicked}}) {
    // Both forms are needed: `path` is complete for GetChildComponent, while `row` goes to
    // `button`, which adds "Container/" itself. For food they are "Container/TopRight/BabyFeed"
    // and "TopRight/BabyFeed".
    const std::string row = std::string("TopRight/") + value.name, path = "Container/" + row;
    value.bar = GetChildComponent<ProgressBar>(path + "/progressBar");
    value.label = GetChildComponent<Label>(path + "/progressBar/label");
    value.gender = GetChildComponent<Sprite>(path + "/gender");
    value.help = button((row + "/btnHelp").c_str(), value.explain);
  }
  btnBabyFeed = button("TopRight/BabyFeed/button", &CoupleHouseWindow::OnFeedClicked);
  btnBabyPlay = button("TopRight/BabyHappy/button", &CoupleHouseWindow::OnPlayClicked);
  btnBabyOut = button("TopRight/BabyActivity/button", &CoupleHouseWindow::OnOutClicked);
  btnCancelOut = button("TopRight/BabyActivity/buttonCancel", &CoupleHouseWindow::OnCancelOutClicked);
  babySelect = hidden("TopRight/babySelect");
  btnMale = button("TopRight/babySelect/btnMale", &CoupleHouseWindow::OnBabySelectMale);
  btnFemale = button("TopRight/babySelect/btnFemale", &CoupleHouseWindow::OnBabySelectFemale);
  spriteMaleSelect = hidden("TopRight/babySelect/btnMale/selected");
  spriteFemaleSelect = hidden("TopRight/babySelect/btnFemale/selected");
  _buttonbg = child("BottomRight/Background");
  _bottomrightgrid = GetChildComponent<Grid>("Container/BottomRight/Grid");
  _hidebuttonsprite = GetChildComponent<Sprite>("Container/BottomRight/Hide/Sprite");
  OnTap("Container/BottomRight/Hide", {this, &CoupleHouseWindow::OnHide});
  adoptBtn = button("BottomRight/btnAdopt", &CoupleHouseWindow::OnAdoptClicked);
  taskBtn = button("BottomRight/Grid/btnTask", &CoupleHouseWindow::OnBtnTaskClicked);
  taskDot = child("BottomRight/Grid/btnTask/RedDot");
  growthBtn = button("BottomRight/Grid/btnGrowth", &CoupleHouseWindow::OnBtnGrowthClicked);
  growthDot = child("BottomRight/Grid/btnGrowth/RedDot");
  photoBtn = button("BottomRight/Grid/TakePhoto", &CoupleHouseWindow::OnTakePhoto);
  shopBtn = button("BottomRight/Grid/btnShop", &CoupleHouseWindow::OnBtnShopClicked);
  leaveBtn = button("BottomRight/Leave", &CoupleHouseWindow::onBtnLeaveClicked);
  // Stays hidden until UpdateUI finds the player in a seat.
  leaveBtn->SetActive(false);
  _controller = GetChildComponent<Stick>("Container/Left/Controller");
}

void CoupleHouseWindow::FindFurniture() {
  constexpr int kChairs = 3;
  // Emptied first, because opening again would otherwise append the chairs a second time.
  yizi.clear();
  bed = nullptr;
  const auto scene = SceneManager::Instance().CurrentController();
  // Each chair gets its entry in order, so yizi1 is at index 0 and yizi3 at index 2. UseHouseObj
  // sends this index, so leaving an entry out would make later chairs report the wrong place.
  for (int chair = 1; scene && chair <= kChairs; ++chair)
    yizi.push_back(scene->node->Find(Format("yizi/yizi{0}", chair)));
  if (scene) bed = scene->node->Find("bed/bed1");
  _MaterialNormal = Material::Load("Texture/Materials/bed.mat");
  _MaterialHighLight = Material::Load("Texture/Materials/bed 1.mat");
}

// Display

void CoupleHouseWindow::OnGetBabyInfo(const Bytes& ms) {
  SCRIPTED(CoupleHouseWindow, OnGetBabyInfo, ms);
  UpdateBaby({});
}

// Chooses what the house shows. With a baby it is the normal view; without one, a sufficient
// couple level opens BabyAdoptWindow and a lower level shows the notice. It runs at opening and
// again on baby messages, so it may be called in any of these states.
void CoupleHouseWindow::UpdateBaby(Args pars) {
  SCRIPTED(CoupleHouseWindow, UpdateBaby, pars);
  if (!House() || !IsOpen()) return;
  // Looked up again, because Me() may have given null when the window opened.
  _controller->mRole = Me();
  if (!BabyManager::Instance().MyBabyInfo().empty()) {
    adoptLayer->SetActive(false);
    UpdateBabyInfo();
    // Must follow the hiding of adoptLayer, since UpdateUI keeps the stick off while that layer is
    // active.
    UpdateUI({});
    return ShowChat();
  }
  if (HasCoupleLevelForBaby()) return void(UIManager::OpenWindow("BabyAdoptWindow"));
  adoptLayer->SetActive(true);
  _controller->node->SetActive(false);
  TopUI::Instance().HideAll();
}

void CoupleHouseWindow::UpdateBabyInfo() { SCRIPTED(CoupleHouseWindow, UpdateBabyInfo); }

void CoupleHouseWindow::UpdateRedDot(Args pars) {
  SCRIPTED(CoupleHouseWindow, UpdateRedDot, pars);
  auto& babies = BabyManager::Instance();
  taskDot->SetActive(babies.m_BabyTaskReady || babies.m_BabyTaskRewardReady);
  growthDot->SetActive(babies.m_BabyEvolutionReady);
}

void CoupleHouseWindow::UpdateUI(Args pars) {
  SCRIPTED(CoupleHouseWindow, UpdateUI, pars);
  auto slot = House() ? House()->GetSlotInfo(Self()) : nullptr;
  // No slot and a slot at POS_NONE both mean that the player is not seated.
  const bool isSeated = slot && slot->pos != POS_NONE;
  // The stick needs both conditions: a seated player leaves with the button instead, and the
  // notice about the level allows no walking.
  _controller->node->SetActive(!isSeated && !adoptLayer->IsActive());
  leaveBtn->SetActive(isSeated);
}

// Buttons

void CoupleHouseWindow::OnReturnClicked() {
  SCRIPTED(CoupleHouseWindow, OnReturnClicked);
  // Only sends the request; the window is not closed here.
  CoupleHouse::SendEnterCoupleHouse(false);
}

void CoupleHouseWindow::OnAdoptClicked() {
  SCRIPTED(CoupleHouseWindow, OnAdoptClicked);
  auto& babies = BabyManager::Instance().MyBabyInfo();
  // Only the first baby's stage counts. Stage 2 gives the tip, stage 3 opens the window, and with
  // no baby the window opens as well.
  if (!babies.empty() && babies[0]->evol < kGrownUp) return TopUI::Instance().ShowTip(kTooYoung);
  UIManager::OpenWindow("BabyAdoptWindow");
}

void CoupleHouseWindow::OnBtnTaskClicked() {
  SCRIPTED(CoupleHouseWindow, OnBtnTaskClicked);
  UIManager::OpenWindow("BabyTaskWindow", {CurrentBaby()});
}
void CoupleHouseWindow::OnBtnGrowthClicked() {
  SCRIPTED(CoupleHouseWindow, OnBtnGrowthClicked);
  UIManager::OpenWindow("BabyGrowthWindow", {CurrentBaby()});
}
void CoupleHouseWindow::OnBtnShopClicked() {
  SCRIPTED(CoupleHouseWindow, OnBtnShopClicked);
  // A config value of 0 keeps the shop shut and shows a tip instead.
  if (!Helper::GetGlobalConfig("BABY_SHOP_OPEN")) return TopUI::Instance().ShowTip(Texts::kShopOpensSoon);
  UIManager::OpenWindow("BabyShopWindow", {CurrentBaby()});
}

void CoupleHouseWindow::OnTakePhoto() { SCRIPTED(CoupleHouseWindow, OnTakePhoto); }

void CoupleHouseWindow::OnFeedHelpClicked() {
  SCRIPTED(CoupleHouseWindow, OnFeedHelpClicked);
  Box::Tell("house_food", kAboutFood);
}
void CoupleHouseWindow::OnHappyHelpClicked() {
  SCRIPTED(CoupleHouseWindow, OnHappyHelpClicked);
  Box::Tell("house_joy", kAboutJoy);
}
void CoupleHouseWindow::OnActivityHelpClicked() {
  SCRIPTED(CoupleHouseWindow, OnActivityHelpClicked);
  Box::Tell("house_activity", kAboutActivity);
}

// Switches the selection to the baby of the given gender. If a close-up is running, it moves to
// the new baby.
void CoupleHouseWindow::Choose(GENDER gender) {
  if (!House()) return;
  // Kept in a Ref, since this baby is still needed after ChangeSelect to end its part in the
  // close-up.
  Ref<Baby> before = House()->CurrentBaby();
  House()->ChangeSelect(gender);
  UpdateBabyInfo();
  if (CoupleHouse::isCloseUp && House()->CurrentBaby() != before.get()) {  // shows the other baby close up
    // Takes back the Stop(true) that OnFeedClicked gave this baby. OnFeedClicked then sets up the
    // camera and visibility for the new one.
    if (before) before->Stop(false);
    OnFeedClicked();
  }
  auto baby = House()->CurrentBabyData();
  // Judged by the selection that results: if it is empty or still of the other gender, there is no
  // such baby to show.
  if (!baby || baby->gender != gender) Box::Tell(kNoSuchBaby);
}
void CoupleHouseWindow::OnBabySelectMale() {
  SCRIPTED(CoupleHouseWindow, OnBabySelectMale);
  Choose(GENDER::GENDER_MALE);
}
void CoupleHouseWindow::OnBabySelectFemale() {
  SCRIPTED(CoupleHouseWindow, OnBabySelectFemale);
  Choose(GENDER::GENDER_FEMALE);
}

// Shows the baby close up, until BabyFeedWindow ends it.
void CoupleHouseWindow::OnFeedClicked() {
  SCRIPTED(CoupleHouseWindow, OnFeedClicked);
  Baby* baby = House() ? House()->CurrentBaby() : nullptr;
  if (!baby) return;
  if (const auto foods = UIManager::GetWindow<BabyFeedWindow>())
    foods->showWin();
  else if (!UIManager::OpenWindow("BabyFeedWindow"))
    return;
  // Everything from here on changes the scene, so it waits until the window is there.
  // BabyFeedWindow ends the close-up; without it the other figures would stay hidden.
  baby->Stop(true);
  // This baby may still be hidden from a close-up of the other one.
  baby->Hide(false);
  CameraControl::Instance->SetSpecialCamera(baby->node->Position());
  // Empty places in the lists of babies and roles are skipped.
  for (auto& other : House()->m_Babies)
    if (other && other.get() != baby) other->Hide(true);
  for (auto& role : House()->m_Roles)
    if (role) role->Hide(true);
}

void CoupleHouseWindow::OnPlayClicked() {
  SCRIPTED(CoupleHouseWindow, OnPlayClicked);
  if (const auto toys = UIManager::GetWindow<BabyPlayWindow>())
    toys->showWin();
  else
    UIManager::OpenWindow("BabyPlayWindow");
}

void CoupleHouseWindow::SendBabyOut(int baby, bool out) {
  Client::Send<CS_PacketBabyOutReq>([&](auto& request) {
    request.babyid = baby;
    request.out = out;
  });
}
void CoupleHouseWindow::OnOutClicked() {
  SCRIPTED(CoupleHouseWindow, OnOutClicked);
  auto baby = House() ? House()->CurrentBabyData() : nullptr;
  // Goes on only if the baby's usersn is 0 or the own number. A baby that carries another player's
  // number is left alone.
  if (!baby || (baby->usersn && baby->usersn != Self())) return;
  toTakeOut = baby->id;  // kept, since the selection may change during the question
  UIManager::OpenWindow("BabyOutConfirmWindow", {OnBoolChange(this, &CoupleHouseWindow::OnTakeOutConfirmed)});
}
void CoupleHouseWindow::OnTakeOutConfirmed(bool yes) {
  SCRIPTED(CoupleHouseWindow, OnTakeOutConfirmed, yes);
  // Uses the id stored by OnOutClicked, not the current selection. Declining sends nothing.
  if (yes) SendBabyOut(toTakeOut, true);
}
void CoupleHouseWindow::OnCancelOutClicked() {
  SCRIPTED(CoupleHouseWindow, OnCancelOutClicked);
  SendBabyOut(CurrentBaby(), false);
}

void CoupleHouseWindow::onBtnLeaveClicked() {
  SCRIPTED(CoupleHouseWindow, onBtnLeaveClicked);
  // Null stands for leaving the current seat.
  UseHouseObj(nullptr);
}

// The bar of buttons folds up towards the right.

void CoupleHouseWindow::OnHide(Node* target) {
  SCRIPTED(CoupleHouseWindow, OnHide, target);
  // A tap during the movement turns it around: 2 becomes -2, and the bar goes on from the width it
  // has reached.
  hidestate = hidestate > 0 ? kClosing : kOpening;
}

bool CoupleHouseWindow::OnUpdate(float time) {
  SCRIPTED(CoupleHouseWindow, OnUpdate, time);
  CheckInput();
  // Steps that fall due while the bar rests are used up without effect, so they do not pile up for
  // the next movement. If the bar arrives during the loop, hidestate becomes 1 or -1 and the
  // remaining steps do nothing.
  for (int due = steps.Take(time); due > 0; --due)
    if (hidestate == kOpening || hidestate == kClosing) AnimateButtonBar();
  return false;
}

// Moves the bar by one step. Opening from width 0, eight steps reach 80 and x = -155; the ninth
// would give 90, so it snaps to 85 and -160. Folding runs 75, 65 and so on down to 5, and the
// ninth step snaps to 0 and -75.
void CoupleHouseWindow::AnimateButtonBar() {
  const bool opens = hidestate == kOpening;
  Node* bar = _bottomrightgrid->node;
  // Switched on before the first step, because a folded bar is inactive and its growth would not
  // be seen.
  if (opens) _buttonbg->SetActive(true), bar->SetActive(true);
  const float step = opens ? kBarStep : -kBarStep, width = _bottomrightgrid->cellWidth + step;
  const Vector3 place = bar->LocalPosition();
  const bool isThere = opens ? width >= kCellWidth : width <= 0;
  // The snapped width is stored in the grid and also places the entries: at 30 they stand at 0, 30
  // and 60, and at 0 they all lie on one spot.
  const float cell = _bottomrightgrid->cellWidth = isThere ? (opens ? kCellWidth : 0) : width;
  bar->SetLocalPosition({isThere ? (opens ? kGridOpen : kGridClosed) : place.x - step, place.y, place.z});
  // Places the buttons itself: the grid would treat each step as new entries and ignore the current touch.
  for (int i = 0; auto* entry : _bottomrightgrid->ChildList())
    entry->SetLocalPosition({cell * static_cast<float>(i++), 0, entry->LocalPosition().z});
  if (isThere) FinishButtonBar(opens);
}

// Settles the state after the last step. hidestate goes to a resting value, which stops
// AnimateButtonBar from being called again.
void CoupleHouseWindow::FinishButtonBar(bool isOpen) {
  hidestate = isOpen ? kOpen : kClosed;
  _hidebuttonsprite->SetFlip(isOpen ? Flip::Horizontally : Flip::Nothing);
  _buttonbg->SetActive(isOpen);
  _bottomrightgrid->node->SetActive(isOpen);
  // Folding the bar clears the screen: the upper groups and the overlay go with it and come back
  // when it opens.
  for (const char* group : {"Container/TopLeft", "Container/TopRight"}) GetChild(group)->SetActive(isOpen);
  if (!isOpen) return TopUI::Instance().HideAll();
  UpdateBabyInfo();  // both babies may have gone out meanwhile
  ShowChat();
}

// Furniture

void CoupleHouseWindow::CheckInput() {
  SCRIPTED(CoupleHouseWindow, CheckInput);
  // The frame in which the last finger lifts still contains that touch as Ended, so the highlight
  // is removed before this early return applies.
  if (!House() || !Input::TouchCount()) return;
  const Touch* begun = nullptr;  // a touch that began on the scene in this frame
  for (auto& touch : Input::Touches()) {
    auto& state = touchStates[touch.finger];
    if (touch.phase == TouchPhase::Ended || touch.phase == TouchPhase::Cancelled) {
      state = LocalTouchState::TOUCH_NONE;
    } else if (touch.phase == TouchPhase::Began ||
               (touch.phase == TouchPhase::Moved && state == LocalTouchState::TOUCH_NONE)) {
      // A finger is classed when it starts and keeps that class until it lifts, so one that began
      // on a button and slides over the scene never counts as a scene touch. A moving finger with
      // no known start is classed too, but cannot pick furniture because `begun` is set only for a
      // new touch.
      const bool isScene =
          SceneInputReceiver::ReachesScene(touch.position) && !SecondTaps::WasForEarlierContent(touch.finger);
      state = isScene ? LocalTouchState::TOUCH_EMPTY : LocalTouchState::TOUCH_UI;
      if (isScene && touch.phase == TouchPhase::Began) begun = &touch;
    }
  }
  const auto fingers =
      std::ranges::count(touchStates, LocalTouchState::TOUCH_EMPTY, [](auto& each) { return each.second; });
  // Fingers that rest only on buttons also end the highlight.
  if (fingers == 0) return UnSelectObj();
  // Picks only on the frame in which a single scene touch begins. A second finger on the scene
  // gives a count of 2 and selects nothing.
  if (fingers != 1 || !begun) return;
  // SelectObj returns false for null, so a tap beside the furniture only clears the highlight.
  // Calling UseHouseObj with null would make a seated player get up.
  if (Node* object = HitTest(begun->position); SelectObj(object)) UseHouseObj(object);
}

// Returns the piece of furniture itself, not the part that was hit, because UseHouseObj compares
// it with the stored references. Anything else in the scene gives null.
Maybe<Node> CoupleHouseWindow::HitTest(Vector2 point) {
  SCRIPTED(CoupleHouseWindow, HitTest, point);
  // Without a camera there is no hit.
  auto hit =
      CameraControl::Instance ? Physics::Pick(*CameraControl::Instance->MainCamera(), point) : std::nullopt;
  if (!hit) return nullptr;
  LogInfo(hit->node->name);
  for (auto& chair : yizi)
    if (Contains(chair, hit->node.get())) return chair.get();
  return Contains(bed, hit->node.get()) ? bed.get() : nullptr;
}

// Acts on m_CurrentHitObj, so callers must set that first. A MeshRenderer is preferred and a
// SkinnedMesh is the fallback; an object with neither stays unchanged.
void CoupleHouseWindow::SetFurnitureMaterial(const std::shared_ptr<Material>& material) {
  if (!m_CurrentHitObj) return;
  if (const auto mesh = m_CurrentHitObj->GetInChildren<MeshRenderer>())
    mesh->SetMaterial(material);
  else if (const auto skin = m_CurrentHitObj->GetInChildren<SkinnedMesh>())
    skin->SetMaterial(material);
}

bool CoupleHouseWindow::SelectObj(Node* object) {
  SCRIPTED(CoupleHouseWindow, SelectObj, object);
  // Has to come before the assignment: it restores the old object's material, and once
  // m_CurrentHitObj is replaced the old one would stay highlighted.
  UnSelectObj();
  m_CurrentHitObj = object;
  SetFurnitureMaterial(_MaterialHighLight);
  return object != nullptr;
}

// Restores the material but keeps m_CurrentHitObj, so calling it again just sets the normal
// material once more.
void CoupleHouseWindow::UnSelectObj() {
  SCRIPTED(CoupleHouseWindow, UnSelectObj);
  SetFurnitureMaterial(_MaterialNormal);
}

void CoupleHouseWindow::UseHouseObj(Node* object) {
  SCRIPTED(CoupleHouseWindow, UseHouseObj, object);
  Role* me = Me();
  // Also covers a missing house, which is why House() is used below without another check.
  if (!me) return;
  // A driver or someone carrying passengers can neither take a seat nor leave one; both end with
  // the tip.
  if (me->player && (me->Data()->mDriver || !me->Data()->mPassengers.empty()))
    return TopUI::Instance().ShowTip(kRides);
  if (!object) {
    auto slot = House()->GetSlotInfo(Self());
    // Already standing, so there is nothing to ask of the server.
    if (!slot || slot->pos == POS_NONE) return;
    // Movement is ended before the request to leave goes out.
    if (me->isMoving) me->EndMoving();
    return CoupleHouse::SendCoupleHouseEnterPos(POS_NONE, 0, Vector3(0), Vector3(0, 0, 1));
  }
  // The index in yizi is sent as the chair's place, so the first chair gives 0 and the third gives
  // 2.
  for (int chair = 0; chair < std::ssize(yizi); ++chair)
    if (object == yizi[chair].get())
      return me->MoveAndTryToUseObj(object, POS_HOUSE_CHAIR, chair, object->Position(), 1);
  // The bed has a single place, 0. An object that is neither a chair nor the bed is ignored.
  if (object == bed.get()) me->MoveAndTryToUseObj(object, POS_HOUSE_BED, 0, object->Position(), 1);
}
