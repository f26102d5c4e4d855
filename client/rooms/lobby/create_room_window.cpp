/*
 * Runs the dialogs that create a room. The base window holds the name, password and selected scene
 * and sends the request, while the dance and karaoke windows supply the scenes, the check of
 * access and their own request fields. A tap on OK there passes the scene check first, then the
 * base's name checks, then OnSetParams. Opening, the arrows and the karaoke toggles set _sceneId
 * and then call UpdateScenes, so picture and request speak of the same scene. The base OnOpen has
 * to run before a subclass selects a scene, because it finds the widgets that ShowScene fills.
 */
#include "client/rooms/lobby/create_room_window.hpp"

#include "client/config/data_manager.hpp"
#include "client/core/helper.hpp"
#include "client/model/guide/guide_manager.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/model/rooms/room_texts.hpp"
#include "client/model/session/game_net_handler.hpp"
#include "client/net/client.hpp"
#include "client/pieces/picture.hpp"
#include "client/rooms/lobby/hall_window.hpp"
#include "client/rooms/lobby/team_mode_choice.hpp"
#include "client/ui/ask_while_open.hpp"
#include "client/ui/boxes/box.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "client/ui/ui_manager.hpp"
#include "engine/base/signs.hpp"

CLASS(CreateRoomWindow, UIWindow);
FIELDS(CreateRoomWindow, _roomName, _roomPwd, _teamMode, _roomkind, _sceneIcon, _sceneName, _vipTag, _randTag,
       _weddingTag, _sceneId, _sceneIds);
CLASS(CreateDanceRoomWindow, CreateRoomWindow);
FIELDS(CreateDanceRoomWindow, popUpList, _spriteTeamMode);
CLASS(CreateKTVRoomWindow, CreateRoomWindow);
FIELDS(CreateKTVRoomWindow, _normalRoom, _vipRoom, _pepoleNum, _isRand, _normalRoomIds, _vipRoomIds);
CLASS(CreateCarnivalRoomWindow, CreateRoomWindow);

using namespace Qm;
using enum ROOMKIND;

namespace {

constexpr int kComeAndDance = 217, kOpensAtVip = 371, kComeAndSing = 1161, kForbiddenName = 2386,
              kStayAWhile = 8041;

// A scene's `jurisdiction`: 0 for all, 1 to 98 a VIP level, or these.
constexpr int kFirstVip = 1, kLastCheckedVip = 98, kForWeddings = 100, kNeverOffered = 200;
// These are scene ids, compared with _sceneId, and not values of `jurisdiction` like those above.
constexpr int kWeddingScene = 101, kGrandWeddingScene = 102;
constexpr int kVipPage = 2;  // page of RechargeWindow
// Password that locks the room of a player's first show. The server unlocks it afterwards.
constexpr const char* kNoKey = "*";

}  // namespace

void CreateRoomWindow::OnInit() {
  SCRIPTED(CreateRoomWindow, OnInit);
  Listen<CS_PacketRoomCreateRes>({this, &CreateRoomWindow::CreateRoomRes});
}

void CreateRoomWindow::OnOpen(Args pars) {
  SCRIPTED(CreateRoomWindow, OnOpen, pars);
  _roomkind = pars.Get<ROOMKIND>(0);
  _teamMode = 0;
  _roomName = GetChildComponent<InputField>("Roomname");
  _roomName->SetValue(_roomkind == ROOMKIND_KTV   ? Helper::GetLanguage(kComeAndSing)
                      : _roomkind == ROOMKIND_SNS ? Helper::GetLanguage(kStayAWhile)
                                                  : Helper::GetLanguage(kComeAndDance));
  _roomPwd = GetChildComponent<InputField>("Password");
  // For other kinds the scene widgets are not looked up, so ShowScene, which uses them unchecked,
  // must not run.
  if (_roomkind == ROOMKIND_NORMAL || _roomkind == ROOMKIND_KTV) {
    _sceneIcon = GetChildComponent<Image>("SelectScene/SceneIcon");
    _sceneName = GetChildComponent<Label>("SelectScene/LabelSceneName");
    _randTag = GetChild("SelectScene/RandTag");
    _randTag->SetActive(false);
    _vipTag = GetChild("SelectScene/VipTag");
    _weddingTag = GetChild("SelectScene/WeddingTag");
    OnTap("SelectScene/Left", {this, &CreateRoomWindow::OnClickLeft});
    OnTap("SelectScene/Right", {this, &CreateRoomWindow::OnClickRight});
    AskWhileOpen::Now(Root, [] { GameNetHandler::Instance().GetWeddingRooms(); });
  }
  OnTap("Ensure", {this, &CreateRoomWindow::OnClickOK});
  OnTap("Cancel", {this, &CreateRoomWindow::OnClickCancel});
  if (GuideManager::Instance().IsForceGuiding()) _roomPwd->SetValue(kNoKey);
}

// Accepts a name only if ValidateText gives it back unchanged, so a name that it would alter is
// refused as a whole and not sent in altered form. An empty name gets here too when the field has
// a placeholder.
bool CreateRoomWindow::IsName(std::string name) {
  SCRIPTED_STATIC(CreateRoomWindow, IsName, name);
  return Helper::ValidateText(name, false) == name && CanBeTitle(name);
}

void CreateRoomWindow::OnClickOK(Node* go) {
  SCRIPTED(CreateRoomWindow, OnClickOK, go);
  const std::string& name = _roomName->Value();
  const bool hasProposal = !_roomName->Placeholder().empty();  // used by the server if the name is empty
  if (Trim(name).empty() && !hasProposal)
    return TopUI::Instance().ShowTip(Helper::GetLanguage("lobby_needs_name"));
  if (!IsName(name)) return TopUI::Instance().ShowTip(kForbiddenName);
  auto request = Message::New<CS_PacketRoomCreateReq>();
  request->roomname = name;
  request->roomkind = _roomkind;
  request->passwd = _roomPwd->Value();
  request->teammode = _teamMode;
  // Runs after the common fields are set, so an override can still replace them.
  OnSetParams(request);
  // The sender borrows `request` by reference and so may run only within this call.
  creation.Ask([&] { Client::Channel().Send(request); });
}

// Closes on a refusal as well as on success, since the answer is not read here.
void CreateRoomWindow::CreateRoomRes(const Bytes& ms) {
  SCRIPTED(CreateRoomWindow, CreateRoomRes, ms);
  creation.End();
  UIManager::CloseWindow(Name());
}

void CreateRoomWindow::OnClickCancel(Node* go) {
  SCRIPTED(CreateRoomWindow, OnClickCancel, go);
  UIManager::CloseWindow(Name());
}

void CreateRoomWindow::OnSetParams(std::shared_ptr<CS_PacketRoomCreateReq> req) {
  SCRIPTED(CreateRoomWindow, OnSetParams, req);
}

void CreateRoomWindow::OnSetSceneIds(std::vector<int>& sceneIds) {
  SCRIPTED(CreateRoomWindow, OnSetSceneIds, sceneIds);
}

void CreateRoomWindow::UpdateScenes() { SCRIPTED(CreateRoomWindow, UpdateScenes); }

void CreateRoomWindow::OnClickLeft(Node* go) {
  SCRIPTED(CreateRoomWindow, OnClickLeft, go);
  Turn(-1);
}

void CreateRoomWindow::OnClickRight(Node* go) {
  SCRIPTED(CreateRoomWindow, OnClickRight, go);
  Turn(1);
}

// Refreshes the list before moving, because the karaoke list depends on the toggles and on the
// scenes that still exist.
void CreateRoomWindow::Turn(int step) {
  OnSetSceneIds(_sceneIds);
  if (_sceneIds.empty()) return;
  const auto count = std::ssize(_sceneIds);
  // If the current scene is no longer listed, the search ends at `count`, which the remainder
  // turns into 0. The step then starts from the first scene.
  const auto at = (std::ranges::find(_sceneIds, _sceneId) - _sceneIds.begin()) % count;
  // Adding `count` keeps the sum from going negative: with 4 scenes, a step of -1 from index 0
  // gives (0 - 1 + 4) % 4 = 3, the last one.
  _sceneId = _sceneIds[(at + step + count) % count];
  UpdateScenes();
}

void CreateRoomWindow::Select(const std::vector<int>& scenes) {
  if (scenes.empty()) return;
  _sceneId = scenes.front();
  UpdateScenes();
}

void CreateRoomWindow::ShowScene(std::string name, std::string thumbnail, int jurisdiction) {
  SCRIPTED(CreateRoomWindow, ShowScene, name, thumbnail, jurisdiction);
  _sceneIcon->SetTexture(LoadPicture("ScenePreview/" + thumbnail));
  _sceneName->SetText(name);
  // The tags exclude each other: 0 shows neither, 30 the VIP tag, 100 and above the wedding tag.
  _vipTag->SetActive(jurisdiction > 0 && jurisdiction < kForWeddings);
  _weddingTag->SetActive(jurisdiction >= kForWeddings);
}

// The level is judged by the given jurisdiction, but the wedding right by _sceneId, so from 100 up
// both must belong to the same scene. With `needsVip`, a scene of level 5 is refused to a player
// of level 3.
bool CreateRoomWindow::MayUseScene(int jurisdiction, bool needsVip) {
  auto me = RoleManager::Instance().SelfData();
  if (needsVip && jurisdiction <= kLastCheckedVip && me->VIPLevel < jurisdiction) {
    // The handler keeps the window's name instead of `this`, so it does not depend on the window
    // still being alive.
    Box::Ask("vip_title", Format(Helper::GetLanguage(kOpensAtVip), jurisdiction), [window = Name()] {
      UIManager::CloseWindow(window);
      UIManager::OpenWindow("RechargeWindow", {kVipPage});
    });
    return false;
  }
  if (jurisdiction < kForWeddings || me->CanUseWeddingScene(_sceneId)) return true;
  if (_sceneId == kWeddingScene) TopUI::Instance().ShowTip(Texts::kNoWeddingStage);
  if (_sceneId == kGrandWeddingScene) TopUI::Instance().ShowTip(Texts::kNoGrandWeddingStage);
  return false;
}

// Dance rooms

void CreateDanceRoomWindow::OnOpen(Args pars) {
  SCRIPTED(CreateDanceRoomWindow, OnOpen, pars);
  CreateRoomWindow::OnOpen(pars);
  _spriteTeamMode = GetChildComponent<Sprite>("TeamMode/SpriteTeamMode");
  popUpList = GetChildComponent<DropDown>("TeamMode/Border");
  // Sprite and menu are both found before the handler is set, since OnSelectTeamMode dereferences
  // both.
  popUpList->SetChange({this, &CreateDanceRoomWindow::OnSelectTeamMode});
  TeamModeChoice::Fill(popUpList.get());
  _sceneIds.clear();
  for (auto [id, scene] : DataManager::Instance()._sceneWaitingRooms->GetUnits())
    _sceneIds.push_back(scene->id);
  Select(_sceneIds);
}

void CreateDanceRoomWindow::OnSelectTeamMode() {
  SCRIPTED(CreateDanceRoomWindow, OnSelectTeamMode);
  _teamMode = TeamModeChoice::Read(&*popUpList, &*_spriteTeamMode);
}

void CreateDanceRoomWindow::UpdateScenes() {
  SCRIPTED(CreateDanceRoomWindow, UpdateScenes);
  auto scene = DataManager::Instance()._sceneWaitingRooms->GetUnit(_sceneId);
  ShowScene(scene->name, scene->thumbnail, scene->jurisdiction);
}

// Turn passes _sceneIds itself, which makes this a harmless self-assignment; another vector
// receives a copy.
void CreateDanceRoomWindow::OnSetSceneIds(std::vector<int>& sceneIds) {
  SCRIPTED(CreateDanceRoomWindow, OnSetSceneIds, sceneIds);
  sceneIds = _sceneIds;
}

void CreateDanceRoomWindow::OnClickOK(Node* go) {
  SCRIPTED(CreateDanceRoomWindow, OnClickOK, go);
  // The level is demanded for each VIP scene here, while karaoke demands it only in a VIP room.
  if (MayUseScene(DataManager::Instance()._sceneWaitingRooms->GetUnit(_sceneId)->jurisdiction, true))
    CreateRoomWindow::OnClickOK(go);
}

void CreateDanceRoomWindow::OnSetParams(std::shared_ptr<CS_PacketRoomCreateReq> req) {
  SCRIPTED(CreateDanceRoomWindow, OnSetParams, req);
  // The selected scene travels as `wutai`, whereas karaoke sends its scene as `stage`.
  req->stage = 1;
  req->wutai = _sceneId;
  req->randstage = true;
  // Without an open hall, or on its tab for all modes, `gamemode` keeps the message's default.
  const auto hall = UIManager::GetWindow<DanceHallWindow>();
  if (hall && hall->_gamemode != GAMEMODE::GAMEMODE_ALL) req->gamemode = hall->_gamemode;  // open tab's mode
}

// Karaoke rooms

void CreateKTVRoomWindow::OnOpen(Args pars) {
  SCRIPTED(CreateKTVRoomWindow, OnOpen, pars);
  CreateRoomWindow::OnOpen(pars);
  _normalRoom = GetChildComponent<Toggle>("ToggleNormal");
  _vipRoom = GetChildComponent<Toggle>("ToggleVIP");
  _pepoleNum = GetChildComponent<Label>("SelectScene/LabelPepole");
  // The scenes are split by the remainder of jurisdiction / 100: 0 and 100 leave 0 and go to the
  // normal list, 30 leaves 30 and goes to the VIP list. 200 would leave 0 as well, so it is sorted
  // out beforehand.
  _normalRoomIds.clear();
  _vipRoomIds.clear();
  for (auto [id, scene] : DataManager::Instance()._sceneDatas->GetUnits())
    if (scene->jurisdiction != kNeverOffered)
      (scene->jurisdiction % kForWeddings == 0 ? _normalRoomIds : _vipRoomIds).push_back(scene->id);
  // The configured stage heads both lists, so Select picks it. Erasing it first avoids a second
  // entry: {4, 7, 9} with 7 configured becomes {7, 4, 9}, and a list without 7 gains it.
  const int first = Helper::GetGlobalConfig("KARAOKE_STAGE");
  for (auto* stages : {&_normalRoomIds, &_vipRoomIds}) {
    std::erase(*stages, first);
    stages->insert(stages->begin(), first);
  }
  if (RoleManager::Instance().SelfData()->VIPLevel > 0) {
    _normalRoom->SetValue(false);
    _vipRoom->SetValue(true);
  }
  // Set after the toggles' starting values, so on a first opening these do not trigger the
  // handler. The call below makes the first selection in either case.
  for (auto& toggle : {_normalRoom, _vipRoom})
    toggle->SetChange({this, &CreateKTVRoomWindow::OnSwitchToggle});
  OnSwitchToggle();
}

void CreateKTVRoomWindow::OnSwitchToggle() {
  SCRIPTED(CreateKTVRoomWindow, OnSwitchToggle);
  OnSetSceneIds(_sceneIds);
  Select(_sceneIds);
}

void CreateKTVRoomWindow::OnSetSceneIds(std::vector<int>& sceneIds) {
  SCRIPTED(CreateKTVRoomWindow, OnSetSceneIds, sceneIds);
  sceneIds = _normalRoom->Value() ? _normalRoomIds : _vipRoomIds;
  // Filtered at each use, because a scene can leave the table while the window is open. A
  // configured stage that the table lacks is dropped here, too.
  std::erase_if(sceneIds, [](int id) { return !DataManager::Instance()._sceneDatas->ContainsKey(id); });
}

void CreateKTVRoomWindow::UpdateScenes() { SCRIPTED(CreateKTVRoomWindow, UpdateScenes); }

void CreateKTVRoomWindow::OnClickOK(Node* go) {
  SCRIPTED(CreateKTVRoomWindow, OnClickOK, go);
  if (!DataManager::Instance()._sceneDatas->ContainsKey(_sceneId))
    return OnSwitchToggle();                 // the scene was removed: show another first
  const bool isForVips = _vipRoom->Value();  // a VIP level is needed on any stage
  // Tests the VIP room itself before the stage. A player of VIP level 2 passes here, but is
  // refused below on a stage of level 5. In a normal room the level tests are skipped and the
  // wedding right still counts.
  if (isForVips && !MayUseScene(kFirstVip, true)) return;
  if (MayUseScene(DataManager::Instance()._sceneDatas->GetUnit(_sceneId)->jurisdiction, isForVips))
    CreateRoomWindow::OnClickOK(go);
}

void CreateKTVRoomWindow::OnSetParams(std::shared_ptr<CS_PacketRoomCreateReq> req) {
  SCRIPTED(CreateKTVRoomWindow, OnSetParams, req);
  req->randstage = _isRand;
  req->stage = _sceneId;
  req->gamemode = GAMEMODE::SINGLE_GAMEMODE_KSONG;
  req->bigktv = _vipRoom->Value();
}
