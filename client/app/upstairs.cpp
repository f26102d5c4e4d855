/*
 * Connects an interface of the core to the managers, windows and scene classes that do the work.
 * One group of functions follows the life of the app: created, started, paused, ended. The others
 * mostly forward a single call. Many first check that GameStart or the singleton concerned exists,
 * so that script-only runs do nothing here and a mere question does not create a manager.
 */
#include "client/core/upstairs.hpp"
#include "client/chat/voice/chat_record.hpp"

#include "client/app/game_start.hpp"
#include "client/app/game_updater.hpp"
#include "client/chat/boards/waiting_room_chat_bubble.hpp"
#include "client/config/rows/guides.hpp"
#include "client/core/dir_container.hpp"
#include "client/core/prefab_manager.hpp"
#include "client/model/babies/baby_manager.hpp"
#include "client/model/chat/chat_manager.hpp"
#include "client/model/couples/hong_bao_mgr.hpp"
#include "client/model/couples/lovers_tree_mgr.hpp"
#include "client/model/friends/social_system_mgr.hpp"
#include "client/model/guide/guide_manager.hpp"
#include "client/model/guilds/guild_battle_mgr.hpp"
#include "client/model/guilds/guild_manager.hpp"
#include "client/model/pets/pet_manager.hpp"
#include "client/model/platform/sdkhelper.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/model/rooms/room.hpp"
#include "client/model/session/game_net_handler.hpp"
#include "client/model/songs/music_manager.hpp"
#include "client/model/tasks/task_manager.hpp"
#include "client/model/voice/record_permission.hpp"
#include "client/net/client.hpp"
#include "client/pay/riches.hpp"
#include "client/platform/desktop_host.hpp"
#include "client/resources/resource_manager.hpp"
#include "client/rooms/lobby/follow_windows.hpp"
#include "client/social/page/social_system_menu.hpp"
#include "client/ui/boxes/message_boxes.hpp"
#include "client/ui/overlay/red_dot_manager.hpp"
#include "client/ui/ui_manager.hpp"
#include "client/ui/widgets/ui_label.hpp"
#include "client/world/scene/overlook.hpp"
#include "client/world/scene/scene_input_receiver.hpp"
#include "client/world/scene/scene_manager.hpp"
#include "client/world/scene/work_lead.hpp"
#include "engine/base/held.hpp"
#include "engine/device/settings.hpp"
#include "engine/objects/world.hpp"

namespace {
// False in tools and tests that run only the scripts.
bool IsGameClientRunning() { return GameStart::Instance() != nullptr; }

// Handlers run in order of registration, so the managers must register before any window.
void CreateManagers() {
  // The results are dropped; the calls matter because a singleton is built on first use. A new
  // manager that handles messages belongs in this list too.
  GameNetHandler::Instance();
  ChatManager::Instance();
  MusicManager::Instance();
  PetManager::Instance();
  BabyManager::Instance();
  GuildManager::Instance();
  TaskManager::Instance();
  SocialSystemMgr::Instance();
  RedDotManager::Instance();
  LoversTreeMgr::Instance();
  GuildBattleMgr::Instance();
  HongBaoMgr::Instance();
}
}  // namespace

void Upstairs::OnScriptsFailed() {
  if (IsGameClientRunning()) GameStart::Failed();
}

void Upstairs::SetGameStartActive(bool shown) {
  // Enabling the node again triggers GameStart's OnEnable, which runs the start steps once more.
  if (IsGameClientRunning()) GameStart::Instance()->node->SetActive(shown);
}

void Upstairs::OnGameCreated() {
  if (!IsGameClientRunning()) return;
  DesktopHost::Begin();
  sdkhelper::Instance().Init();
  PrefabManager::Load("UI/LD/Install/RetainShader", nullptr);
}

void Upstairs::OnGameStarted() {
  if (!IsGameClientRunning()) return;
  // The loop goes over a copy of the roots, because keeping a node may take it out of the scene's
  // own list.
  if (Scene* first = World::FindScene("Game"))  // the scene's objects must persist
    for (Node* node : std::vector(first->Roots())) World::KeepAcrossScenes(node);
  MessageBoxWindowEquipmentWarning::CheckEquipentSupport();
  RecordPermission::Instance().Auth(nullptr);
  DirContainer::Instance().init();
  DirContainer::Instance().clear();
  CreateManagers();
}

void Upstairs::OnGamePaused(bool paused, float secondsAway) {
  // Both limits are in seconds. After 5 seconds away neither applies, after 20 the recording
  // permission is tested again, and after 75 the connection is closed as well.
  constexpr float kTimeToChangeSettings = 10, kLineIsOld = 60;
  // Stands before the check for a running client, so settings are saved in script-only runs too.
  if (paused) Settings::Save();  // the app may never resume
  if (!IsGameClientRunning()) return;
  // Asks whether the chat manager exists first, so that a pause does not create one only to write
  // an empty log.
  if (paused && ChatManager::Exists()) ChatManager::Instance().FlushLog();
  // Reconnects after a long pause, instead of replaying the queued messages.
  auto& line = *Client::Instance().tcpClient;
  // Closes the line only for a player who is in the game and still connected; at other times there
  // is no session to renew.
  if (secondsAway > kLineIsOld && GameNetHandler::Instance().isInGame && line.IsConnected()) line.Close();
  if (!paused) Client::Instance().OnPlayerTouch();  // the player is back
  // The handler hears of both directions, pause and return, and on return only after an old line
  // has been closed.
  GameNetHandler::Instance().QieHouTai(paused);
  // The player may have used the time to change the permission in the system's settings.
  if (secondsAway > kTimeToChangeSettings) RecordPermission::Instance().reTestAuth(nullptr);
}

// Room functions such as the countdown take a missing current room as the signal to stop.
void Upstairs::OnGameEnded() { Room::SetCurrentRoom(nullptr); }

std::string Upstairs::InstalledPath(const std::string& path) {
  // Looks the path up in the resource table and returns the stored file's name under files/. A
  // path without an entry comes back unchanged.
  auto& resources = Common::ResourceManager::Instance();
  auto entry = resources.GetResourceData(resources.GetResourceKey(path).value_or(""));
  return entry ? "files/" + resources.GetResourceFileName(entry->key, entry->suffix) : path;
}

void Upstairs::UnloadUnusedAssets() { Common::ResourceManager::UnloadUnusedAssets(); }

void Upstairs::ChooseFont(const std::string& language) {
  if (IsGameClientRunning()) GameFonts::Choose(language);
}

void Upstairs::GetOwnRiches(int& gold, int& diamond, int& tili) {
  // Before the player's data has arrived the three outputs keep their values, so callers must
  // initialise them.
  if (auto self = RoleManager::Instance().SelfData())
    gold = self->Gold, diamond = self->Diamond, tili = self->Tili;
}

std::string Upstairs::Edition() { return sdkhelper::Instance().sdk(); }
bool Upstairs::SignsInByPlatform() { return sdkhelper::Instance().Issdklogin(); }
void Upstairs::QuitApp() { sdkhelper::Instance().QuitApp(); }

void Upstairs::RunIfFeatureOff(const std::string& editions, int index, MethodCallback1 action) {
  GlobalSwitchManager::Instance().ExecuteAction(editions, index, action, false);
}

bool Upstairs::IsGaming() { return Room::IsGaming(); }
bool Upstairs::IsStarRewardTaken(int id) { return MusicManager::Instance().IsStarRewardTaken(id); }
void Upstairs::OfferTopUp() { Riches::OfferTopUp(); }
void Upstairs::OfferGold(MethodCallback1 changed) { Riches::OfferGold(std::move(changed)); }

Routine Upstairs::TrackDeviceLocation() { return SocialSystemMgr::Ins().StartGPS(); }
void Upstairs::FollowIntoRoom(int usersn) { QuicklyEnterRoom::EnterRoom(usersn); }

bool Upstairs::ShowPlayerOnOpenPage(std::shared_ptr<RoleData> data) {
  const auto menu = Qm::UIManager::GetWindow<SocialSystemMenu>();
  // False tells the caller that no page is open and nothing was shown, so it has to present the
  // player in another way.
  if (!menu || !menu->IsOpen()) return false;
  menu->ShowInfo(Held(data)->PersonalBoardID, data, true);
  return true;
}

void Upstairs::ChangeScene(const std::string& scene, MethodCallback1 arrived, int loadingPicture) {
  SceneManager::Instance().ChangeScene(scene, arrived, loadingPicture);
}

void Upstairs::AddWorkLead(Args steps) { WorkLead::WorkLeadPack::AddWorkLead(steps); }
void Upstairs::ClickScene(Vector2 screenPoint) { SceneInputReceiver::Tap(screenPoint); }

void Upstairs::DragScene(Vector2 delta) {
  // There is no Overlook in some situations, and the drag is then dropped.
  if (Overlook::Instance) Overlook::Instance->Drag(delta);
}

void Upstairs::PressScene(bool down) {
  // A release is passed on like a press, so that the view learns when the finger is lifted.
  if (Overlook::Instance) Overlook::Instance->OnPress(down);
}

Maybe<Object> Upstairs::FindWindow(const std::string& name) { return Qm::UIManager::GetWindow(name).get(); }

void Upstairs::FetchAdverts() {
  // Runs on the updater because its node survives scene changes, so a download is not cut off when
  // the player moves on.
  if (auto updater = GameUpdater::Instance()) updater->Run(updater->DonloadChargeAd(), "DonloadChargeAd");
}

void Upstairs::UpdateChat(float seconds) {
  // Unlike the voice functions below, this creates the chat manager if needed, but only in a
  // running client.
  if (IsGameClientRunning()) ChatManager::Instance().Update(seconds);
}

void Upstairs::UpdateVoiceMessages(float seconds) {
  // No recorder means no voice message was ever handled, so there is nothing to update.
  if (ChatRecord::Exists()) ChatRecord::Instance().Update(seconds);
}

bool Upstairs::AreVoiceMessagesBlocked() {
  // Without a recorder nothing is blocked.
  return ChatRecord::Exists() && ChatRecord::Instance().IsRefuseWork();
}

void Upstairs::ShowChatBubble(Role* role, bool shown) {
  shown ? WaitingRoomChatBubble::ShowBubble(role) : WaitingRoomChatBubble::HideBubble(role);
}

// Checked every time without creating the manager; no manager means no guide is running.
bool Upstairs::IsGuiding() { return GuideManager::Exists() && GuideManager::Instance().IsGuiding(); }

void Upstairs::AddGuideStep(const Value& row) {
  // Converts the script's row into a typed step. Adding a step creates the manager if it does not
  // exist yet.
  GuideManager::Instance().AddGuideConfig(row.To<GuideManager::Step>());
}

void Upstairs::ClearGuideSteps() { GuideManager::Instance().ClearGuideConfig(); }
