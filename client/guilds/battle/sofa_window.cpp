/*
 * Shows the best dancers of a guild as posed avatars in a separate podium scene. ChangeShowGuild
 * stores the guild and requests its players; their answer triggers a profile request for each
 * place, and when the last profile is in, the avatars are added one per frame. Player numbers,
 * profiles and avatars share one order, so an index is a podium place, and the sizes of _roledata
 * and _roles tell which place comes next. The scene's GuildSofaPosition supplies the spots and the
 * camera, and switches the main camera off while it exists.
 */
#include "client/guilds/battle/sofa_window.hpp"

#include "client/core/client_msg_dispatcher.hpp"
#include "client/core/prefab_manager.hpp"
#include "client/core/timer_manager.hpp"
#include "client/guilds/battle/battle_parts.hpp"
#include "client/protocol/messages/guild_battles.hpp"
#include "client/protocol/messages/lobby.hpp"
#include "client/resources/resource_manager.hpp"
#include "client/resources/scene_loader.hpp"
#include "client/ui/ask_while_open.hpp"
#include "client/ui/ui_manager.hpp"
#include "client/world/avatar/role.hpp"
#include "engine/objects/world.hpp"

CLASS(GuildSofaPosition, LuaBehaviour);
FIELDS(GuildSofaPosition, _pos, _pos2, _maincam, _midx, _leftx, _rightx);
CLASS(GuildBattleSofaWindow, UIWindow);
FIELDS(GuildBattleSofaWindow, _topguild, _normalguild, _topname, _normalname, _guildid, _guildname, _guildidx,
       _player, _roledata, _playersn, _score, _cnt, _roles);

using namespace Qm;

namespace {
// Both position lists in the scene need a spot for each place in use, since AddRole reads them
// with at().
constexpr std::size_t kPlaces = 10;
// Loading and closing must use the same name, or the scene would stay open.
const std::string kScene = "jiazu_01";
}  // namespace

void GuildSofaPosition::Start() { ClientMsgDispatcher::Instance().Dispatch(MH_MainCamera, MA_Hide, {true}); }
// Undoes what Start did. It runs when the scene goes, so the main camera returns without the
// window's help.
void GuildSofaPosition::OnDestroy() {
  LuaBehaviour::OnDestroy();
  ClientMsgDispatcher::Instance().Dispatch(MH_MainCamera, MA_Hide, {false});
}

void GuildBattleSofaWindow::OnInit() {
  SCRIPTED(GuildBattleSofaWindow, OnInit);
  Listen<CS_PacketBattleRankPlayerRes>({this, &GuildBattleSofaWindow::onBattleRankPlayerRes});
  Listen<CS_PacketUserinfoDetailRes>({this, &GuildBattleSofaWindow::onUserInfoRes});
}

void GuildBattleSofaWindow::OnOpen(Args pars) {
  SCRIPTED(GuildBattleSofaWindow, OnOpen, pars);
  UIWindow::OnOpen(pars);
  // No guild may be chosen yet on opening; RequestPlayers then sends nothing, and ChangeShowGuild
  // asks later.
  AskWhileOpen::Now(Root, {this, &GuildBattleSofaWindow::RequestPlayers});
}

void GuildBattleSofaWindow::OnClose() {
  SCRIPTED(GuildBattleSofaWindow, OnClose);
  // Comes first because it also stops the timer, which would otherwise go on adding avatars after
  // closing.
  ClearRoles();
  UnLoadScene();
  UIWindow::OnClose();
}

void GuildBattleSofaWindow::LoadScene() {
  SCRIPTED(GuildBattleSofaWindow, LoadScene);
  Common::SceneLoader::LoadSceneAdditive(kScene);
}

// Unloads in the next frame: scenes load then, and a pending one would stay.
void GuildBattleSofaWindow::UnLoadScene() {
  SCRIPTED(GuildBattleSofaWindow, UnLoadScene);
  World::Post([] {
    World::Close(kScene);
    // Follows the closing, as the scene's assets are still in use before it.
    Common::ResourceManager::UnloadUnusedAssets();
  });
}

// The guild

void GuildBattleSofaWindow::ChangeShowGuild(int guildid, std::string guildname, int guildslot) {
  SCRIPTED(GuildBattleSofaWindow, ChangeShowGuild, guildid, guildname, guildslot);
  // Choosing the guild already shown keeps its avatars and sends no new request.
  if (guildid == _guildid) return;
  _guildid = guildid;
  _guildname = guildname;
  _guildidx = guildslot;
  param = {guildid, guildname, guildslot};  // reopens with the same guild
  _topname->SetText(guildname);
  _normalname->SetText(guildname);
  // Index 0, the first in the ranking, has its own decoration; the other guilds share the normal
  // one.
  _topguild->SetActive(guildslot == 0);
  _normalguild->SetActive(guildslot != 0);
  // Needs the new _guildid, which goes into the request and is later compared with the answer.
  RequestPlayers();
  // Also stops the timer, so no more avatars of the former guild appear.
  ClearRoles();
  Common::ResourceManager::UnloadUnusedAssets();
}

void GuildBattleSofaWindow::RequestPlayers() {
  if (!_guildid) return;
  Client::Send<CS_PacketBattleRankPlayerReq>([&](auto& request) { request.guildid = _guildid; });
}

void GuildBattleSofaWindow::onBattleRankPlayerRes(const Bytes& ms) {
  SCRIPTED(GuildBattleSofaWindow, onBattleRankPlayerRes, ms);
  const auto answer = Message::Read<CS_PacketBattleRankPlayerRes>(ms);
  // Drops a late answer for a guild that was left in the meantime.
  if (answer->guildid != _guildid) return;
  // The full list is kept for the score window and the podium takes a shortened copy: of 14
  // dancers, _playersn keeps 14 and _player 10.
  _playersn = _player = answer->playersn;
  // The minimum keeps a shorter list as it is; a plain resize to 10 would pad it with zeros as
  // player numbers.
  _player.resize(std::min(_player.size(), kPlaces));
  _score = answer->score;
  _cnt = answer->cnt;
  // Cleared before the requests, because its size tells onUserInfoRes whose profile is due next.
  _roledata.clear();
  for (int usersn : _player)
    Client::Send<CS_PacketUserinfoDetailReq>([&](auto& request) { request.targetsn = usersn; });
  GetChild("mask/Empty")->SetActive(_player.empty());
  if (_player.empty()) LogError(Format("guild rank player:{0}", _guildid));
}

// Reads answers in podium order, and skips others.
void GuildBattleSofaWindow::onUserInfoRes(const Bytes& ms) {
  SCRIPTED(GuildBattleSofaWindow, onUserInfoRes, ms);
  if (_roledata.size() >= _player.size()) return;
  auto data = std::make_shared<RoleData>();
  data->UpdateUserInfoDetail(Message::Read<CS_PacketUserinfoDetailRes>(ms));
  // With _player {7, 3, 9} and one profile stored, the next one taken is that of player 3. This
  // keeps _roledata in step with the places.
  if (data->ID != _player.at(_roledata.size())) return;
  _roledata.push_back(data);
  if (_roledata.size() == _player.size()) setAllRole();
}

// Dancers

void GuildBattleSofaWindow::ClearRoles() {
  TimerManager::Instance().DelTimer({this, &GuildBattleSofaWindow::AddRole});
  // Empties _roles before destroying the avatars, so the next AddRole starts at place 0 again.
  for (auto& role : std::exchange(_roles, {}))
    if (role) ::Destroy(role->node);
}

void GuildBattleSofaWindow::setAllRole() {
  SCRIPTED(GuildBattleSofaWindow, setAllRole);
  ClearRoles();
  AddRole({});
}

// One per frame: an avatar is costly.
void GuildBattleSofaWindow::AddRole(Args) {
  const auto podium = World::FindComponent<GuildSofaPosition>();
  const std::size_t place = _roles.size();
  // Ends the chain: without the scene or after the last profile, no further timer is set.
  if (!podium || place >= _roledata.size()) return;
  auto& data = _roledata[place];
  // Changes the shared profile itself, which the score window receives too; that window reads none
  // of these three values.
  data->GuildInfo = nullptr;
  data->SetMountID(0);  // there is no room for rides
  data->PetInfo = nullptr;
  auto* role = PrefabManager::Load(data->Name, "Avatar/Role", podium->_maincam->node)->Add<Role>();
  // Being in the list makes ClearRoles responsible for the avatar, and moves the next call on to
  // the following place.
  _roles.push_back(role);
  role->SetData(data, false, false);
  role->ShowName(true, true);
  role->HidePet();
  role->RemovePart(IndependentPart::Wing);
  role->RemovePart(IndependentPart::Leg);
  Node* spot = &*(data->Gender == Gender::Boy ? podium->_pos : podium->_pos2).at(place);
  role->SetPosition(spot->Position());
  role->node->SetRotation(spot->Rotation());
  role->RemoveToMuchPart(IndependentPart::Ring);
  // Poses are numbered from 1 with two digits: place 0 plays jiazu_pose_01 and place 9 plays
  // jiazu_pose_10.
  role->PlayAnimation(Format("jiazu_pose_{0:D2}", place + 1), 0, 0, 1, false);
  TimerManager::Instance().AddFarmeTimer(1, {this, &GuildBattleSofaWindow::AddRole});
}

// Links

void GuildBattleSofaWindow::onCloseClick() {
  SCRIPTED(GuildBattleSofaWindow, onCloseClick);
  UIManager::ReturnOpenWindow();
}
void GuildBattleSofaWindow::onbsgzClick() {
  SCRIPTED(GuildBattleSofaWindow, onbsgzClick);
  BattleParts::OpenRules();
}
void GuildBattleSofaWindow::onjfpmClick() {
  SCRIPTED(GuildBattleSofaWindow, onjfpmClick);
  UIManager::OpenWindow("GuildBattleRankWindow");
}
void GuildBattleSofaWindow::oncsdfClick() {
  SCRIPTED(GuildBattleSofaWindow, oncsdfClick);
  // Going back from the scores leads to this podium.
  UIManager::RemoveOpenHistroy("GuildBattleSingleScore");
  // Hands over profiles for the podium places but numbers, scores and counts for all dancers. The
  // score window requests the missing profiles when their rows are drawn.
  UIManager::OpenWindow("GuildBattleSingleScore", {_roledata, _playersn, _score, _cnt});
}
