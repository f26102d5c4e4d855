/*
 * Plays the ceremony as six chains of timed steps read from a table, acted by copies of the
 * avatars while the originals on stage are hidden. StartWedding makes the copies and calls each
 * handler once. A handler takes its chain's next step through StartNextStep, which queues a Tick
 * that calls the same handler again when the step's time is up. OnUpdate advances the ticks.
 * WeddingFinish, reached from an exhausted chain or from OnClose, removes the copies and restores
 * the room, once.
 */
#include "client/couples/wedding/wedding_march_window.hpp"

#include "client/config/local_config_files.hpp"
#include "client/config/rows/guides.hpp"
#include "client/core/game.hpp"
#include "client/core/upstairs.hpp"
#include "client/couples/wedding/wedding_scene_build.hpp"
#include "client/model/couples/lovers_tree_mgr.hpp"
#include "client/protocol/messages/rooms.hpp"
#include "client/protocol/messages/social_rooms.hpp"
#include "client/world/scene/camera_control.hpp"
#include "client/world/scene/scene_controller.hpp"
#include "client/world/scene/scene_manager.hpp"

CLASS(WeddingMarchWindow, UIWindow);
FIELDS(WeddingMarchWindow, _Tick1, _Tick2, _uselist1, _npctalk, _maleanim, _femaleanim, _witnessanim,
       _bestmananim, _bestgirlanim, _worker, _male, _female, _witness, _BestMan1, _BestMan2, _BestGirl1,
       _BestGirl2, _camctrl, _ignoreNextDelay, _enterfinish, _NPC, _LabelText, _LabelTitle);
RECORD(WeddingMarchWindow::workplanning);
FIELDS(WeddingMarchWindow::workplanning, title, content, time);
RECORD(WeddingMarchWindow::Tick);
FIELDS(WeddingMarchWindow::Tick, _planning, _time, _totaltime, _break, _callback);
MAY_BE_NONE(WeddingMarchWindow, NpcTalk, ended);
MAY_BE_NONE(WeddingMarchWindow, MaleAnim, ended);
MAY_BE_NONE(WeddingMarchWindow, FeMaleAnim, ended);
MAY_BE_NONE(WeddingMarchWindow, WitnessAnim, ended);
MAY_BE_NONE(WeddingMarchWindow, BestManAnim, ended);
MAY_BE_NONE(WeddingMarchWindow, BestGirlAnim, ended);
MAY_BE_NONE(WeddingMarchWindow, ShowName, step);

using namespace Qm;

namespace {

// A cell with kNoStep adds nothing to its chain; kPause adds a step that takes its time but starts
// no clip or speech.
constexpr const char *kNoStep = "0", *kPause = "1";  // values in the table WeddingPlanning
constexpr const char* kControllers = "Motion/Role/Common/";
constexpr float kCrossFade = 0.2f;

std::string NameOf(const LoversTreeMgr::Person& person) { return person ? person->Name : std::string(); }
std::string NameOfPartner(int which) { return NameOf(LoversTreeMgr::Ins().GetCacheWeddingVeil(which)); }

void Replace(std::string& text, std::string_view mark, const std::string& by) {
  // Goes on behind the inserted text, so a name that contains the mark itself can't be replaced
  // over and over.
  for (std::size_t at = 0; (at = text.find(mark, at)) != std::string::npos; at += by.size())
    text.replace(at, mark.size(), by);
}

// Fills in the partners' names; other braces stay.
std::string FillInNames(std::string text) {
  // The table spells a line break as a backslash and an n. Converted before the names go in, so
  // that names are left as they are.
  Replace(text, "\\n", "\n");
  Replace(text, "{0}", NameOfPartner(0));
  Replace(text, "{1}", NameOfPartner(1));
  return text;
}

void SetAnimations(Role& role, const std::string& controller) {
  role.Controller()->SetAnimatorController(
      Assets::Load<AnimationController>(kControllers + controller + ".controller"));
}

// Builds a second avatar from the person's data, so the march can strip and animate it without
// touching the one in the room.
Role* MakeAvatarCopy(const LoversTreeMgr::Person& person) {
  Node* node = PrefabManager::Load(person->Name, "Avatar/Role", RoleManager::Instance().RoleRoot());
  auto* role = node->Add<Role>();
  role->SetData(person, false, false);
  role->HidePet();
  role->RemovePart(IndependentPart::HandTake);
  return role;
}

Role* MakePartnerAvatar(int which, const char* controller) {
  auto person = LoversTreeMgr::Ins().GetCacheWeddingVeil(which);
  // The null result leaves the model's field empty, and the steps of its chain then play on
  // nobody.
  if (!person) return nullptr;
  Role* role = MakeAvatarCopy(person);
  role->RemovePart(IndependentPart::Wing);
  role->RemovePart(IndependentPart::Shoulder);
  role->SetPosition(Vector3(0));  // clips of the march end at the garden's origin
  role->node->SetLocalAngles(Vector3(0));
  SetAnimations(*role, controller);
  role->RemoveToMuchPart(IndependentPart::Ring);
  return role;
}

Role* MakeHelperAvatar(const LoversTreeMgr::Person& person, const char* place) {
  // Checked before the mark is looked up: a part without a person needs no mark, while a filled
  // part in a garden without its mark throws.
  if (!person) return nullptr;
  const auto scene = SceneManager::Instance().CurrentController();
  Node* mark = scene ? scene->node->Find(place) : nullptr;
  if (!mark) throw std::runtime_error(std::string("the wedding garden lacks ") + place);
  Role* role = MakeAvatarCopy(person);
  role->SetPosition(mark->Position());
  role->node->SetAngles(mark->Angles());
  SetAnimations(*role, "npc_wedding");
  return role;
}

bool IsOnStage(const Room& room, std::size_t slot) {
  // Slots 0 and 1 belong to the couple and count whatever their staff value is; other players
  // count only if they have a part.
  return slot < 2 || room.Players.at(slot)->staff != WEDDING_STAFF::STAFF_NONE;
}

}  // namespace

// Calls back once, with the step that has just ended. With a total of 2 and frames of 0.5 seconds,
// that is in the fourth call. _break is set first, so the tick has already ended when the handler
// runs, and a step of 0 seconds ends at its first update.
bool WeddingMarchWindow::Tick::update(float seconds) {
  if (_break) return false;
  _time += seconds;
  if (_time < _totaltime) return false;
  _break = true;
  _callback(_planning);
  return true;
}

void WeddingMarchWindow::Tick::reset() {
  _time = 0;
  _break = false;
}

void WeddingMarchWindow::OnInit() {
  SCRIPTED(WeddingMarchWindow, OnInit);
  Listen<CS_PacketRoomLeaveNoticeRes>({this, &WeddingMarchWindow::LeaveRoomNoticeRes});
  Listen<CS_PacketEnterRoomNoticeRes>({this, &WeddingMarchWindow::EnterRoomNoticeRes});
  Listen(MH_Activity, MA_Refresh, {this, &WeddingMarchWindow::IgnoreNextDelay});
  Listen(MH_Room, MA_Refresh, {this, &WeddingMarchWindow::HideReplacedAvatars});
}

void WeddingMarchWindow::OnDestroy() {
  SCRIPTED(WeddingMarchWindow, OnDestroy);
  StopListening();
}

void WeddingMarchWindow::OnOpen(Args pars) {
  SCRIPTED(WeddingMarchWindow, OnOpen, pars);
  if (WeddingSceneBuild::Ins) WeddingSceneBuild::Ins->taizi->SetActive(true);
  // Drops ticks left from an earlier opening, which would otherwise go on calling the handlers
  // beside the new ones.
  _Tick1.clear();
  _Tick2.clear();
  _worker = {{1, {this, &WeddingMarchWindow::NpcTalk}},     {3, {this, &WeddingMarchWindow::MaleAnim}},
             {4, {this, &WeddingMarchWindow::FeMaleAnim}},  {5, {this, &WeddingMarchWindow::WitnessAnim}},
             {6, {this, &WeddingMarchWindow::BestManAnim}}, {7, {this, &WeddingMarchWindow::BestGirlAnim}}};
  InitCfg();
  UIWindow::OnOpen(pars);
  _NPC = GetChild("Mask/Bottom/NPC");
  _NPC->SetActive(false);  // hidden, since late guests may join in a pause
  _LabelText = GetChildComponent<Label>("Mask/Bottom/NPC/Label");
  _LabelTitle = GetChildComponent<Label>("Mask/Bottom/NPC/Labeltitle");
  _LabelTitle->SetText(NameOf(LoversTreeMgr::Ins().GetPastorData()));
  TopUI::Instance().HideAll();
  StartUpdate();
  // Comes last, since it calls the handlers at once: they need the chains from InitCfg, and
  // NpcTalk writes to the labels bound above.
  StartWedding();
}

void WeddingMarchWindow::OnClose() {
  SCRIPTED(WeddingMarchWindow, OnClose);
  // Does nothing if the ceremony has ended by itself, as WeddingFinish has then run before it
  // closed the window.
  WeddingFinish(true);
  UIWindow::OnClose();
}

// Each row can feed all six chains, but each chain runs on its own times. A skipped cell takes no
// time, even if the row gives one, so columns stay in step only if their times add up: male steps
// of 2 and 3 seconds end after 5, whatever the other columns hold. Waiting has to be written as a
// pause.
void WeddingMarchWindow::InitCfg() {
  SCRIPTED(WeddingMarchWindow, InitCfg);
  for (Steps* chain : {&_npctalk, &_maleanim, &_femaleanim, &_witnessanim, &_bestmananim, &_bestgirlanim})
    chain->clear();
  const std::string speakers[] = {NameOfPartner(0), NameOfPartner(1),
                                  NameOf(LoversTreeMgr::Ins().GetPastorData())};
  auto add = [](Steps& chain, const std::string& content, float time, const std::string& title = {}) {
    if (content != kNoStep) chain.push_back(std::make_shared<workplanning>(title, content, time));
  };
  for (auto& row : LocalConfigFile("WeddingPlanning.csv").GetCfg()) {
    // Speakers 0 and 1 are the partners and 2 is the pastor, who also speaks for numbers out of
    // range: -1 or 5 gives his name.
    const bool isKnown = row->name >= 0 && row->name < std::ssize(speakers);
    add(_npctalk, row->talk, row->time1, speakers[isKnown ? row->name : 2]);
    add(_maleanim, row->maleanim, row->time2);
    add(_femaleanim, row->femaleanim, row->time3);
    add(_witnessanim, row->witness, row->time4);
    add(_bestmananim, row->groomsman, row->time5);
    add(_bestgirlanim, row->bridesmaid, row->time6);
  }
}

void WeddingMarchWindow::StartWedding() {
  SCRIPTED(WeddingMarchWindow, StartWedding);
  stage.PlayMarch();
  auto& couple = LoversTreeMgr::Ins();
  _male = MakePartnerAvatar(0, "man_wedding");
  _female = MakePartnerAvatar(1, "woman_wedding");
  _witness = MakeHelperAvatar(couple.GetPastorData(), "zhanwei_siyi");
  _BestMan1 = MakeHelperAvatar(couple.GetBestMan1Data(), "zhanwei_banlang_1");
  _BestMan2 = MakeHelperAvatar(couple.GetBestMan2Data(), "zhanwei_banlang_2");
  _BestGirl1 = MakeHelperAvatar(couple.GetBestGirl1Data(), "zhanwei_banniang_1");
  _BestGirl2 = MakeHelperAvatar(couple.GetBestGirl2Data(), "zhanwei_banniang_2");

  // Read before PlayCameraShots puts the wedding's controller in its place.
  _camctrl = CameraControl::Instance->Animator()->GetController();
  // Any scene other than this one gets the second set of shots.
  const bool isByDay = SceneManager::Instance().Current() == "wutai_010";
  stage.PlayCameraShots(isByDay ? "Motion/cam/wedding_cam_010.controller"
                                : "Motion/cam/wedding_cam_011.controller");

  // Loops over a copy, so a handler that changes _worker doesn't disturb the loop. The null step
  // tells a handler that nothing has ended yet.
  const auto handlers = _worker;
  for (auto& [key, begin] : handlers) begin(nullptr);
  HideReplacedAvatars({});
  if (WeddingSceneBuild::Ins && WeddingSceneBuild::Ins->ef) WeddingSceneBuild::Ins->ef->SetActive(true);
}

// The clock

void WeddingMarchWindow::AddTick(std::shared_ptr<Tick> tick) {
  SCRIPTED(WeddingMarchWindow, AddTick, tick);
  (_uselist1 ? _Tick2 : _Tick1).push_back(tick);
}

bool WeddingMarchWindow::IsTickEmpty() {
  SCRIPTED(WeddingMarchWindow, IsTickEmpty);
  // Looks at the list that AddTick fills, not at the one OnUpdate is going through.
  return (_uselist1 ? _Tick2 : _Tick1).empty();
}

void WeddingMarchWindow::IgnoreNextDelay(Args pars) {
  SCRIPTED(WeddingMarchWindow, IgnoreNextDelay, pars);
  _ignoreNextDelay = true;
}

bool WeddingMarchWindow::OnUpdate(float seconds) {
  SCRIPTED(WeddingMarchWindow, OnUpdate, seconds);
  // Counts one frame as no time after IgnoreNextDelay, so a long gap before it doesn't use up the
  // steps; the exchange clears the flag for the next frame.
  if (std::exchange(_ignoreNextDelay, false)) seconds = 0;
  auto& running = _uselist1 ? _Tick1 : _Tick2;
  // Ticks still running are carried over to the other list, and those that have ended are dropped,
  // their handler having queued any successor. The loop stops once a handler has finished the
  // wedding, since the models are gone by then.
  for (std::size_t i = 0; i < running.size() && !_enterfinish; ++i)
    if (auto tick = running[i]; !tick->update(seconds)) AddTick(tick);
  running.clear();
  // Only now does the list filled during this frame become the next one to run; swapping before
  // the loop's end would send new ticks to the list being run.
  _uselist1 = !_uselist1;
  return false;
}

// The chains of steps

WeddingMarchWindow::Step WeddingMarchWindow::StartNextStep(Steps& chain, TickTimeCallBack handler) {
  // An exhausted chain queues no further tick, so its handler isn't called again.
  if (chain.empty()) {
    if (IsTickEmpty()) WeddingFinish(false);
    return nullptr;
  }
  const Step step = chain.front();
  chain.erase(chain.begin());
  // The tick holds the step taken off the chain and later passes it to the handler as `ended`.
  AddTick(std::make_shared<Tick>(step, 0.0f, step->time, false, handler));
  // A pause has its tick queued like any other step, so the chain waits; the null only keeps the
  // handler from starting something new.
  return step->content == kPause ? nullptr : step;
}

void WeddingMarchWindow::Play(const Ref<Role>& role, const Step& step) {
  // The role is missing when nobody has the part. The caller has already taken the step by then,
  // so the chain keeps its timing.
  if (role && step) role->PlayAnimation(step->content, kCrossFade, 0, 1, false);
}

// The entrance has a second clip for girls.
void WeddingMarchWindow::PlayPartnerClip(const Ref<Role>& role, const Step& step) {
  if (!role || !step) return;
  // Goes by the avatar's gender, not by its place in the couple: "jinchang" becomes "jinchang_la"
  // for any partner who isn't a boy, and other clips are the same for both.
  const bool isOther =
      role->Data()->Gender != Gender::Boy && step->content.find("jinchang") != std::string::npos;
  role->PlayAnimation(step->content + (isOther ? "_la" : ""), kCrossFade, 0, 1, false);
}

void WeddingMarchWindow::NpcTalk(Step ended) {
  SCRIPTED(WeddingMarchWindow, NpcTalk, ended);
  // `ended` is null in the first call. Hiding the box after a spoken step leaves it hidden if a
  // pause follows or the chain is over; otherwise the lines below show it again with the new text.
  if (ended && ended->content != kPause) _NPC->SetActive(false);
  const Step step = StartNextStep(_npctalk, {this, &WeddingMarchWindow::NpcTalk});
  if (!step) return;
  _NPC->SetActive(true);
  _LabelText->SetText(FillInNames(step->content));
  _LabelTitle->SetText(step->title);
}
void WeddingMarchWindow::MaleAnim(Step ended) {
  SCRIPTED(WeddingMarchWindow, MaleAnim, ended);
  PlayPartnerClip(_male, StartNextStep(_maleanim, {this, &WeddingMarchWindow::MaleAnim}));
}
void WeddingMarchWindow::FeMaleAnim(Step ended) {
  SCRIPTED(WeddingMarchWindow, FeMaleAnim, ended);
  PlayPartnerClip(_female, StartNextStep(_femaleanim, {this, &WeddingMarchWindow::FeMaleAnim}));
}
void WeddingMarchWindow::WitnessAnim(Step ended) {
  SCRIPTED(WeddingMarchWindow, WitnessAnim, ended);
  Play(_witness, StartNextStep(_witnessanim, {this, &WeddingMarchWindow::WitnessAnim}));
}
void WeddingMarchWindow::BestManAnim(Step ended) {
  SCRIPTED(WeddingMarchWindow, BestManAnim, ended);
  const Step step = StartNextStep(_bestmananim, {this, &WeddingMarchWindow::BestManAnim});
  if (!step) return;
  // Both share one chain and move alike; StartNextStep is called once for the pair, as each call
  // takes a step. BestGirlAnim works the same way.
  for (auto& role : {_BestMan1, _BestMan2}) Play(role, step);
  LogInfo("man:" + step->content);
}
void WeddingMarchWindow::BestGirlAnim(Step ended) {
  SCRIPTED(WeddingMarchWindow, BestGirlAnim, ended);
  const Step step = StartNextStep(_bestgirlanim, {this, &WeddingMarchWindow::BestGirlAnim});
  if (!step) return;
  for (auto& role : {_BestGirl1, _BestGirl2}) Play(role, step);
  LogInfo("girl:" + step->content);
}

// Gives the addresses of the fields, so callers see their present values; a field is empty where
// nobody has the part and must be tested before use.
std::array<Ref<Role>*, 7> WeddingMarchWindow::Models() {
  return {&_male, &_female, &_witness, &_BestMan1, &_BestMan2, &_BestGirl1, &_BestGirl2};
}

bool WeddingMarchWindow::ShowName(Step step) {
  SCRIPTED(WeddingMarchWindow, ShowName, step);
  for (auto* model : Models())
    if (*model) (*model)->ShowName(true, false);
  return true;
}

// Hiding the avatars that doubles replace

void WeddingMarchWindow::EnterRoomNoticeRes(const Bytes& ms) {
  SCRIPTED(WeddingMarchWindow, EnterRoomNoticeRes, ms);
  if (Message::Read<CS_PacketEnterRoomNoticeRes>(ms)->slotidx < 2) HideReplacedAvatars({});
}
void WeddingMarchWindow::LeaveRoomNoticeRes(const Bytes& ms) {
  SCRIPTED(WeddingMarchWindow, LeaveRoomNoticeRes, ms);
}

// Also hides names and chat bubbles, as in a film. Repeated after each change in the room, which shows all
// avatars again.
void WeddingMarchWindow::HideReplacedAvatars(Args) {
  // After the end this must do nothing, or a change in the room would hide the avatars that
  // WeddingFinish has just shown.
  if (!_enterfinish && IsOpen()) ShowReplacedAvatars(false);
}

// When hiding, only avatars with a double disappear, while names and bubbles go for everyone: a
// guest in slot 5 without a part stays visible but nameless. When showing, every avatar found in
// the room's slots becomes visible again. Without a room the loop doesn't start.
void WeddingMarchWindow::ShowReplacedAvatars(bool shown) {
  auto room = Room::CurrentRoom();
  for (std::size_t slot = 0; room && slot < room->Players.size(); ++slot) {
    Role* role = room->GetRole(room->SlotID(static_cast<int>(slot)));
    if (!role) continue;
    if (shown || IsOnStage(*room, slot)) role->SetVisible(shown);
    role->ShowName(shown, false);
    Upstairs::ShowChatBubble(role, shown);  // reopens the bubbles at the end
  }
}

// The end of the ceremony

void WeddingMarchWindow::WeddingFinish(bool clean) {
  SCRIPTED(WeddingMarchWindow, WeddingFinish, clean);
  // The flag is set before anything else, because closing the window below leads back here through
  // OnClose. It also keeps room events from hiding the avatars again. `clean` is true when the
  // window is closed from outside and false when the steps have run out.
  if (std::exchange(_enterfinish, true)) return;
  for (auto* model : Models())
    if (*model) ::Destroy((*model)->node);
  if (auto room = Room::CurrentRoom()) room->iswedding = false;

  // Has to come before ReturnCoupleToStage, which locks the camera to the player's avatar from the
  // position restored here.
  stage.RestoreMusicAndCamera();
  ShowReplacedAvatars(true);
  ReturnCoupleToStage(clean);
  if (clean) return;
  UIManager::CloseWindow(Name(), true);
  // Captures nothing of the window, which is closed by then, and asks for the room again because
  // the player may have left it in the meantime.
  Game::Instance()->DelayFrames(1, [](Args) {
    if (Room::CurrentRoom()) UIManager::OpenWindow("WeddingWaitingWindow", {true});
  });
}

// Puts the couple back on the stage. A partner's camera then follows at its offset from the origin.
void WeddingMarchWindow::ReturnCoupleToStage(bool clean) {
  const auto scene = SceneManager::Instance().CurrentController();
  for (int which : {0, 1}) {
    auto person = LoversTreeMgr::Ins().GetCacheWeddingVeil(which);
    Role* role = person ? RoleManager::Instance().GetRole(person->ID) : nullptr;
    // Skips a partner who has no avatar or no place and goes on with the other: a garden with a
    // single position serves only partner 0.
    if (!role || !scene || std::ssize(scene->weddingPositions) <= which) continue;
    const Vector3 place = scene->weddingPositions[static_cast<std::size_t>(which)]->Position();
    role->SetPosition(place);
    role->node->SetLocalAngles(Vector3(0));
    if (person->ID == RoleManager::Instance().UID()) {
      // Locked while the avatar stands at the origin, since the restored camera position is meant
      // relative to it. With the camera at (0, 3, 8) and a place of (2, 0, 1), the camera ends up
      // at (2, 3, 9); locking at the place itself would give a wrong offset.
      role->SetPosition(Vector3(0));
      CameraControl::Instance->Lock(role->Controller());
      role->SetPosition(place);
      // Sent only by a partner's own client, and only if the ceremony wasn't cut short by closing
      // the window.
      if (!clean) Client::Send<CS_PacketRoomWeddingStaffRewardReq>();
    }
    role->UpdateData(role->Data());
    role->ChangeMount(role->MountID(), false);
  }
}
