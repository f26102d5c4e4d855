/*
 * Lets the player adopt a new baby or take back an earlier one, with a live preview for each
 * choice. OnOpen binds the buttons and opens a camera per preview; a tap sends a request, and the
 * window changes only when the server's answer arrives. The answer handler hides the other
 * choices, remembers the chosen baby in m_Baby and lets Welcome move its layer forward, after
 * which timers play the greeting and show the OK button. Answers and timers can arrive after the
 * window has closed, so handlers check for that. The cameras must be closed again on every way
 * out.
 */
#include "client/babies/baby_preview.hpp"
#include "client/core/helper.hpp"
#include "client/core/prefab_manager.hpp"
#include "client/core/timer_manager.hpp"
#include "client/model/babies/baby_manager.hpp"
#include "client/model/house/couple_house.hpp"
#include "client/model/session/awaited_answer.hpp"
#include "client/net/client.hpp"
#include "client/protocol/messages/babies.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "client/world/sound/sound_controller.hpp"
#include "engine/animation/tween.hpp"

using namespace Qm;
using enum GENDER;

// Adopts a new baby, or takes back an earlier one. The baby steps forward and greets.
class BabyAdoptWindow : public UIWindow {
 public:
  void OnInit() override;
  void OnOpen(Args pars) override;
  void OnClose() override;
  void OnDestroy() override;
  void OnReturnClicked();
  void OnBtnOkClicked();
  void OnAdoptRandomClicked();
  void OnAdoptBoyClicked();
  void OnAdoptGirlClicked();
  void OnCallBackBaby1Clicked();
  void OnCallBackBaby2Clicked();
  void OnOldBabyClicked();
  void OnNewBabyClicked();
  // GENDER_NONE asks for a random baby.
  void SendBabyAdoptReq(GENDER gender);
  void SendBabyCallBackReq(int babyid);
  void OnBabyAdoptRes(const Bytes& ms);
  void OnBabyCallBackRes(const Bytes& ms);
  // This and the next three take Args because timers call them, though PlayAnimation is also
  // called directly.
  void ShowRandomEffect(Args pars);
  void CreateRandomBaby(Args pars);
  void PlayAnimation(Args pars);
  void ShowOkBtn(Args pars);

  // These nodes are looked up on each opening, together with their tap handlers.
  Ref<Node> btnAdoptRandom, btnAdoptBoy, btnAdoptGirl, btnCallBackBaby1, btnCallBackBaby2, btnOldBaby,
      btnNewBaby, btnOk;
  Ref<Node> layerOldBaby, layerNewBaby, boyLayer, girlLayer, randomLayer, oldBabyLayer1, oldBabyLayer2;
  Ref<Camera> CameraBoy, CameraGirl, CameraRandom, CameraOldBaby1, CameraOldBaby2;
  // The preview fills these through a callback, so each stays empty until its baby has been
  // created.
  Ref<Baby> babyboy, babygirl, babyrandom, oldbaby1, oldbaby2;
  Ref<Baby> m_Baby;  // the baby that steps forward
  Ref<Node> genderboy, gendergirl, genderrandom, topleft, rendombabysprite;
  // Ids of the earlier babies by slot; 0 marks an empty slot.
  std::vector<int> oldbabyid = std::vector<int>(2);

 private:
  using Group = Ref<Camera> BabyAdoptWindow::*;
  // Takes pointers to members, so that one function can fill whichever camera and baby field
  // belongs to the preview.
  void ShowBaby(Group camera, Ref<Baby> BabyAdoptWindow::* baby, const std::string& group,
                std::shared_ptr<BabyData> data, bool isNew);
  void ShowFormerBaby(int slot, const BabyManager::Record& baby);
  void ShowPage(bool isOld);
  void HidePreview(Group camera, const Ref<Node>& layer);
  void Welcome(const Ref<Node>& layer, float seconds, float greetsAfter, float okAfter);
  void ClosePreviews();
  // Adoption and taking back share this one wait, and both answer handlers end it before they read
  // the message.
  AwaitedAnswer wish{[](bool isGranted) {
    AwaitedAnswer::Say(isGranted);
    if (isGranted) UIManager::ReturnOpenWindow();  // returns to the house, which shows the baby
  }};
};

CLASS(BabyAdoptWindow, UIWindow);
FIELDS(BabyAdoptWindow, btnAdoptRandom, btnAdoptBoy, btnAdoptGirl, btnCallBackBaby1, btnCallBackBaby2,
       btnOldBaby, btnNewBaby, layerOldBaby, layerNewBaby, btnOk, CameraBoy, CameraGirl, CameraRandom,
       CameraOldBaby1, CameraOldBaby2, babyboy, babygirl, babyrandom, oldbaby1, oldbaby2, m_Baby, boyLayer,
       girlLayer, randomLayer, oldBabyLayer1, oldBabyLayer2, genderboy, gendergirl, genderrandom, topleft,
       rendombabysprite, oldbabyid);

namespace {
constexpr int kChosenSound = 2013, kGreetSound = 2076;
constexpr const char *kNew = "Container/NewBaby/", *kOld = "Container/OldBaby/";
// The two places have the same position and differ only in the flag: false for new babies, true
// for earlier ones.
constexpr BabyPreview::Place kStands{Vector3(0, -0.06f, 0.67f) * Baby::kScale, false};
constexpr BabyPreview::Place kStandsGrown{kStands.position, true};
}  // namespace

void BabyAdoptWindow::OnInit() {
  SCRIPTED(BabyAdoptWindow, OnInit);
  // Registered at initialisation rather than on each opening, so reopening the window does not add
  // the handlers again.
  Listen<CS_PacketBabyAdoptRes>({this, &BabyAdoptWindow::OnBabyAdoptRes});
  Listen<CS_PacketBabyCallbackRes>({this, &BabyAdoptWindow::OnBabyCallBackRes});
}

void BabyAdoptWindow::OnOpen(Args pars) {
  SCRIPTED(BabyAdoptWindow, OnOpen, pars);
  TopUI::Instance().Show({TopName::Riches});
  // Opening a preview overwrites its camera field, so any earlier camera has to be closed while
  // the field still refers to it.
  ClosePreviews();
  // Stores the button's node and binds its tap in one step, so the field and the handler cannot
  // end up on different paths.
  auto button = [this](Ref<Node>& field, const std::string& path, void (BabyAdoptWindow::*handler)()) {
    field = GetChild(path);
    OnTap(path, Callback<void()>(this, handler));
  };
  button(btnAdoptRandom, kNew + std::string("RandomBaby/BtnAdopt"), &BabyAdoptWindow::OnAdoptRandomClicked);
  button(btnAdoptBoy, kNew + std::string("Boy/BtnAdopt"), &BabyAdoptWindow::OnAdoptBoyClicked);
  button(btnAdoptGirl, kNew + std::string("Girl/BtnAdopt"), &BabyAdoptWindow::OnAdoptGirlClicked);
  button(btnCallBackBaby1, kOld + std::string("Baby1/BtnAdopt"), &BabyAdoptWindow::OnCallBackBaby1Clicked);
  button(btnCallBackBaby2, kOld + std::string("Baby2/BtnAdopt"), &BabyAdoptWindow::OnCallBackBaby2Clicked);
  button(btnOldBaby, kNew + std::string("BtnCallBack"), &BabyAdoptWindow::OnOldBabyClicked);
  button(btnNewBaby, kOld + std::string("BtnNewBaby"), &BabyAdoptWindow::OnNewBabyClicked);
  button(btnOk, "Container/BtnOk", &BabyAdoptWindow::OnBtnOkClicked);
  OnTap("Container/TopLeft/Return", {this, &BabyAdoptWindow::OnReturnClicked});
  layerOldBaby = GetChild("Container/OldBaby");
  layerNewBaby = GetChild("Container/NewBaby");
  boyLayer = GetChild("Container/NewBaby/Boy");
  girlLayer = GetChild("Container/NewBaby/Girl");
  randomLayer = GetChild("Container/NewBaby/RandomBaby");
  oldBabyLayer1 = GetChild("Container/OldBaby/Baby1");
  oldBabyLayer2 = GetChild("Container/OldBaby/Baby2");
  genderboy = GetChild("Container/NewBaby/Boy/gender");
  gendergirl = GetChild("Container/NewBaby/Girl/gender");
  genderrandom = GetChild("Container/NewBaby/RandomBaby/gender");
  topleft = GetChild("Container/TopLeft");
  rendombabysprite = GetChild("Container/NewBaby/RandomBaby/spriteRandom");
  // Stays hidden until the welcome is nearly over, when ShowOkBtn reveals it.
  btnOk->SetActive(false);
  ShowPage(false);
  for (auto* path : {"Container/NewBaby/Boy/BtnAdopt/labPrice", "Container/NewBaby/Girl/BtnAdopt/labPrice"})
    GetChildComponent<Label>(path)->SetText(std::to_string(Helper::GetGlobalConfig("ADOPT_MCASH")));

  auto newcomer = [](GENDER gender) { return std::make_shared<BabyData>(gender); };
  const auto& babies = BabyManager::Instance().MyBabyInfo();
  const auto& earlier = BabyManager::Instance().OldBabyInfo();
  // Clears the ids of the previous opening; slots that stay 0 send no request.
  oldbabyid = {0, 0};
  // With a baby at home, the only offer is a new one of the other gender. For a boy at home, the
  // girl's preview opens and moves to the random baby's place, while the boy, the random choice
  // and the button to earlier babies are hidden.
  if (!babies.empty()) {
    const bool isBoy = babies[0]->gender == GENDER_MALE;
    if (isBoy)
      ShowBaby(&BabyAdoptWindow::CameraGirl, &BabyAdoptWindow::babygirl, "NewBaby/Girl",
               newcomer(GENDER_FEMALE), true);
    else
      ShowBaby(&BabyAdoptWindow::CameraBoy, &BabyAdoptWindow::babyboy, "NewBaby/Boy", newcomer(GENDER_MALE),
               true);
    (isBoy ? girlLayer : boyLayer)->SetLocalPosition(randomLayer->LocalPosition());
    for (auto& hidden : {isBoy ? boyLayer : girlLayer, randomLayer, btnOldBaby}) hidden->SetActive(false);
    return;
  }
  ShowBaby(&BabyAdoptWindow::CameraBoy, &BabyAdoptWindow::babyboy, "NewBaby/Boy", newcomer(GENDER_MALE),
           true);
  ShowBaby(&BabyAdoptWindow::CameraGirl, &BabyAdoptWindow::babygirl, "NewBaby/Girl", newcomer(GENDER_FEMALE),
           true);
  // The camera opens without a baby, as the gender is unknown until the server answers.
  // CreateRandomBaby adds the baby later.
  CameraRandom = BabyPreview::Open(*this, "Container/NewBaby/RandomBaby/AvatarShow");
  btnOldBaby->SetActive(!earlier.empty());
  // The page has two slots, so of three earlier babies only the first two are shown.
  for (int slot = 0; slot < std::min<int>(2, static_cast<int>(earlier.size())); ++slot)
    ShowFormerBaby(slot, earlier[static_cast<std::size_t>(slot)]);
  // A single earlier baby takes the random baby's position instead of standing beside an empty
  // slot.
  if (earlier.size() == 1) {
    oldBabyLayer1->SetLocalPosition(randomLayer->LocalPosition());
    oldBabyLayer2->SetActive(false);
  }
}

void BabyAdoptWindow::ShowBaby(Group camera, Ref<Baby> BabyAdoptWindow::* baby, const std::string& group,
                               std::shared_ptr<BabyData> data, bool isNew) {
  // The camera comes first, since the preview is shown through it.
  this->*camera = BabyPreview::Open(*this, "Container/" + group + "/AvatarShow");
  // The callback writes to the field chosen by the caller. It is bound to this window, as the baby
  // may be ready only later.
  BabyPreview::Show((this->*camera).get(), data, {this, [this, baby](Baby* shown) { this->*baby = shown; }},
                    isNew ? kStands : kStandsGrown);
}

void BabyAdoptWindow::ShowFormerBaby(int slot, const BabyManager::Record& baby) {
  // Slots count from 0 but the nodes from 1: slot 1 uses Baby2, CameraOldBaby2 and oldbaby2.
  const std::string group = Format("OldBaby/Baby{0}", slot + 1), path = "Container/" + group;
  const bool isBoy = baby->gender == GENDER_MALE;
  oldbabyid.at(static_cast<std::size_t>(slot)) = baby->id;
  ShowBaby(slot ? &BabyAdoptWindow::CameraOldBaby2 : &BabyAdoptWindow::CameraOldBaby1,
           slot ? &BabyAdoptWindow::oldbaby2 : &BabyAdoptWindow::oldbaby1, group,
           std::make_shared<BabyData>(baby), false);
  GetChildComponent<Sprite>(path + "/gender")->SetSprite(isBoy ? "pic_child_bbk" : "pic_child_nbk");
  GetChildComponent<Sprite>(path + "/BtnAdopt")->SetSprite(isBoy ? "bt_child_nanbaby" : "bt_child_nvbaby");
  GetChildComponent<Sprite>(path + "/dizuo")
      ->SetSprite(isBoy ? "pic_child_nanbaby_bg" : "pic_child_nvbaby_bg");
  // Players choose these names, so markup characters in them must appear as plain text.
  GetChildComponent<Label>(path + "/gender/label")->SetText(EscapeMarkup(baby->name));
  // The price is the level times the cost per level, plus a surcharge for stage 2 or 3. If a level
  // cost 5 and the first surcharge were 100, a level 10 baby at stage 2 would cost 150.
  const int forStage = baby->evol == 2   ? Helper::GetGlobalConfig("BABY_GETBACK_COST_STAR1")
                       : baby->evol == 3 ? Helper::GetGlobalConfig("BABY_GETBACK_COST_STAR2")
                                         : 0;
  GetChildComponent<Label>(path + "/BtnAdopt/labPrice")
      ->SetText(std::to_string(baby->level * Helper::GetGlobalConfig("BABY_GETBACK_COST_LEVEL") + forStage));
}

// The two pages: new and earlier babies

void BabyAdoptWindow::ShowPage(bool isOld) {
  // The pages exclude each other, so both are set together.
  layerOldBaby->SetActive(isOld);
  layerNewBaby->SetActive(!isOld);
}

void BabyAdoptWindow::OnOldBabyClicked() {
  SCRIPTED(BabyAdoptWindow, OnOldBabyClicked);
  ShowPage(true);
}
void BabyAdoptWindow::OnNewBabyClicked() {
  SCRIPTED(BabyAdoptWindow, OnNewBabyClicked);
  ShowPage(false);
}

// Leaves the house if there is no baby to care for.
void BabyAdoptWindow::OnReturnClicked() {
  SCRIPTED(BabyAdoptWindow, OnReturnClicked);
  // Without a current house there is nothing to leave, and the button simply goes back.
  if (BabyManager::Instance().MyBabyInfo().empty() && CoupleHouse::CurrentHouse)
    CoupleHouse::SendEnterCoupleHouse(false);
  else
    UIManager::ReturnOpenWindow();
}
void BabyAdoptWindow::OnBtnOkClicked() {
  SCRIPTED(BabyAdoptWindow, OnBtnOkClicked);
  UIManager::ReturnOpenWindow();
}

// Requests

void BabyAdoptWindow::SendBabyAdoptReq(GENDER gender) {
  SCRIPTED(BabyAdoptWindow, SendBabyAdoptReq, gender);
  // Nothing changes on screen yet; OnBabyAdoptRes continues when the answer comes.
  wish.Ask<CS_PacketBabyAdoptReq>([=](auto& request) { request.gender = gender; });
}
void BabyAdoptWindow::OnAdoptRandomClicked() {
  SCRIPTED(BabyAdoptWindow, OnAdoptRandomClicked);
  // The answer repeats this value as its own gender, which is how the handler recognises a random
  // adoption; the real gender is in the baby's data.
  SendBabyAdoptReq(GENDER_NONE);
}
void BabyAdoptWindow::OnAdoptBoyClicked() {
  SCRIPTED(BabyAdoptWindow, OnAdoptBoyClicked);
  SendBabyAdoptReq(GENDER_MALE);
}
void BabyAdoptWindow::OnAdoptGirlClicked() {
  SCRIPTED(BabyAdoptWindow, OnAdoptGirlClicked);
  SendBabyAdoptReq(GENDER_FEMALE);
}

// Sends the id shown when the window opened, as the manager's list may have changed since.
void BabyAdoptWindow::SendBabyCallBackReq(int babyid) {
  SCRIPTED(BabyAdoptWindow, SendBabyCallBackReq, babyid);
  // An id of 0 belongs to an empty slot, so nothing is sent.
  if (babyid) wish.Ask<CS_PacketBabyCallbackReq>([=](auto& request) { request.babyid = babyid; });
}
void BabyAdoptWindow::OnCallBackBaby1Clicked() {
  SCRIPTED(BabyAdoptWindow, OnCallBackBaby1Clicked);
  SendBabyCallBackReq(oldbabyid.at(0));
}
void BabyAdoptWindow::OnCallBackBaby2Clicked() {
  SCRIPTED(BabyAdoptWindow, OnCallBackBaby2Clicked);
  SendBabyCallBackReq(oldbabyid.at(1));
}

// The adopted baby's welcome

void BabyAdoptWindow::HidePreview(Group camera, const Ref<Node>& layer) {
  layer->SetActive(false);
  // ClosePreviews passes even cameras that were not opened in this session, so this works for a
  // choice that was already hidden.
  BabyPreview::Close(this->*camera);
}

void BabyAdoptWindow::Welcome(const Ref<Node>& layer, float seconds, float greetsAfter, float okAfter) {
  // Brings the layer to the origin of its parent while it grows to 1.25 times its size, both in
  // the same time.
  Tween::Move(layer.get(), Vector3(0), seconds);
  Tween::Scale(layer.get(), {1.25f, 1.25f, 1}, seconds);
  auto& timers = TimerManager::Instance();
  // A delay of 0 means no timed greeting: the random baby greets as soon as it has been created.
  if (greetsAfter > 0) timers.AddTimer(greetsAfter, {this, &BabyAdoptWindow::PlayAnimation});
  timers.AddTimer(okAfter, {this, &BabyAdoptWindow::ShowOkBtn});
}

void BabyAdoptWindow::OnBabyAdoptRes(const Bytes& ms) {
  SCRIPTED(BabyAdoptWindow, OnBabyAdoptRes, ms);
  // Comes before any check, so that a refusal ends the wait too.
  wish.End();
  auto answer = Message::Read<CS_PacketBabyAdoptRes>(ms);
  // The default error code stands for success. If the window has closed meanwhile, the welcome is
  // skipped.
  if (answer->res != ret_error_code{} || !answer->babyinfo || !IsOpen()) return;
  // The player may have turned to the other page while waiting, and the chosen layer must be
  // visible.
  OnNewBabyClicked();
  SoundController::Instance->PlaySoundEffect(kChosenSound);
  // With the page and return buttons gone, the OK button is the way out of the welcome.
  btnOldBaby->SetActive(false);
  topleft->SetActive(false);
  if (answer->gender == GENDER_NONE) {
    // For a random baby the layer moves for 1 second, the effect starts at 1.9, the baby appears
    // beneath it at 2, and the OK button follows at 4.
    auto& timers = TimerManager::Instance();
    // The timer carries the real gender from the baby's data, as the one in the answer is still
    // GENDER_NONE.
    timers.AddTimer(2, {this, &BabyAdoptWindow::CreateRandomBaby}, {answer->babyinfo->gender});
    timers.AddTimer(1.9f, {this, &BabyAdoptWindow::ShowRandomEffect});
    HidePreview(&BabyAdoptWindow::CameraGirl, girlLayer);
    HidePreview(&BabyAdoptWindow::CameraBoy, boyLayer);
    btnAdoptRandom->SetActive(false);
    genderrandom->SetActive(false);
    return Welcome(randomLayer, 1, 0, 4);
  }
  const bool isBoy = answer->gender == GENDER_MALE;
  // Only the other gender's preview closes; the chosen one keeps its camera for the welcome.
  HidePreview(isBoy ? &BabyAdoptWindow::CameraGirl : &BabyAdoptWindow::CameraBoy,
              isBoy ? girlLayer : boyLayer);
  for (auto& hidden : {randomLayer, isBoy ? btnAdoptBoy : btnAdoptGirl, isBoy ? genderboy : gendergirl})
    hidden->SetActive(false);
  // Set before the timers, since PlayAnimation greets with whatever baby is stored here.
  m_Baby = isBoy ? babyboy : babygirl;
  // The move takes 2 seconds, the greeting starts as it ends, and the OK button appears a second
  // later.
  Welcome(isBoy ? boyLayer : girlLayer, 2, 2, 3);
}

void BabyAdoptWindow::OnBabyCallBackRes(const Bytes& ms) {
  SCRIPTED(BabyAdoptWindow, OnBabyCallBackRes, ms);
  wish.End();
  auto answer = Message::Read<CS_PacketBabyCallbackRes>(ms);
  if (answer->res != ret_error_code{} || !IsOpen()) return;
  // The position of the id is the slot: with ids 5 and 7, an answer for 7 gives slot 1. An unknown
  // id gives 2, the size of the list.
  const auto slot = std::ranges::find(oldbabyid, answer->babyid) - oldbabyid.begin();
  if (slot == std::ssize(oldbabyid)) {
    // The baby was taken back but is not on display here, so the window closes without a welcome.
    UIManager::ReturnOpenWindow();
    return;
  }
  // As with adoption, makes sure that the page with the chosen layer is showing.
  OnOldBabyClicked();
  SoundController::Instance->PlaySoundEffect(kChosenSound);
  btnNewBaby->SetActive(false);
  topleft->SetActive(false);
  // Hides the slot that was not chosen: slot 1 closes the first camera, slot 0 the second.
  HidePreview(slot ? &BabyAdoptWindow::CameraOldBaby1 : &BabyAdoptWindow::CameraOldBaby2,
              slot ? oldBabyLayer1 : oldBabyLayer2);
  (slot ? btnCallBackBaby2 : btnCallBackBaby1)->SetActive(false);
  m_Baby = slot ? oldbaby2 : oldbaby1;
  Welcome(slot ? oldBabyLayer2 : oldBabyLayer1, 2, 2, 3);
}

void BabyAdoptWindow::ShowRandomEffect(Args pars) {
  SCRIPTED(BabyAdoptWindow, ShowRandomEffect, pars);
  // The window may have closed before the timer fired, and then there is no camera to attach the
  // effect to.
  Node* effect =
      CameraRandom ? PrefabManager::Load("Effect/fx_p/fx_3d/fx_baobaosuiji", CameraRandom->node) : nullptr;
  if (!effect) return;
  effect->SetLocalPosition(Vector3(0, -0.03f, 0.67f) * Baby::kScale);
  // The effect must be on the same layer as the camera's node to be drawn with the preview.
  effect->SetLayerOfTree(CameraRandom->node->layer);
}

void BabyAdoptWindow::CreateRandomBaby(Args pars) {
  SCRIPTED(BabyAdoptWindow, CreateRandomBaby, pars);
  // Without the camera the window has closed since the answer, and no baby is needed.
  if (!CameraRandom) return;
  rendombabysprite->SetActive(false);
  BabyPreview::Show(CameraRandom.get(), std::make_shared<BabyData>(pars.Get<GENDER>(0)),
                    {this,
                     [this](Baby* baby) {
                       // Greets from the callback rather than by a timer, because only here is it
                       // certain that the baby exists. m_Baby must be set first, as PlayAnimation
                       // reads it.
                       m_Baby = babyrandom = baby;
                       PlayAnimation({});
                     }},
                    kStands);
}

void BabyAdoptWindow::PlayAnimation(Args pars) {
  SCRIPTED(BabyAdoptWindow, PlayAnimation, pars);
  // The preview may not have delivered its baby yet; then both the gesture and the sound are left
  // out.
  if (!m_Baby) return;
  m_Baby->PlayAnimation("daiji_02");
  SoundController::Instance->PlaySoundEffect(kGreetSound);
}

void BabyAdoptWindow::ShowOkBtn(Args pars) {
  SCRIPTED(BabyAdoptWindow, ShowOkBtn, pars);
  if (btnOk) btnOk->SetActive(true);
}

void BabyAdoptWindow::ClosePreviews() {
  // Runs on opening, closing and destruction, so it has to tolerate cameras that are already
  // closed.
  for (auto* camera : {&CameraBoy, &CameraGirl, &CameraRandom, &CameraOldBaby1, &CameraOldBaby2})
    BabyPreview::Close(*camera);
}
void BabyAdoptWindow::OnClose() {
  SCRIPTED(BabyAdoptWindow, OnClose);
  ClosePreviews();
}
void BabyAdoptWindow::OnDestroy() {
  SCRIPTED(BabyAdoptWindow, OnDestroy);
  // The previews close while the window's nodes still exist, before the base class finishes the
  // destruction.
  ClosePreviews();
  UIWindow::OnDestroy();
}
