// Players in a house: arrival, avatars, walks and seats.
#include "client/model/house/couple_house.hpp"

#include "client/core/helper.hpp"
#include "client/core/prefab_manager.hpp"
#include "client/core/upstairs.hpp"
#include "client/model/babies/baby_manager.hpp"
#include "client/model/couples/lovers_tree_mgr.hpp"
#include "client/model/items/item_texts.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/model/rooms/room_texts.hpp"
#include "client/model/session/game_net_handler.hpp"
#include "client/net/client.hpp"
#include "client/protocol/messages/babies.hpp"
#include "client/protocol/messages/couple_house.hpp"
#include "client/protocol/messages/shop.hpp"
#include "client/ui/boxes/box.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "client/ui/ui_manager.hpp"
#include "client/world/avatar/baby.hpp"
#include "client/world/avatar/role.hpp"
#include "client/world/scene/camera_control.hpp"
#include "engine/base/release_later.hpp"

// Keeps the client's picture of a couple's house. Server messages change the slots in m_RoleList,
// and UpdateRole turns those slots into the avatars in m_Roles, then refreshes the bed poses and
// the babies. Until OnEnterScene has set enterRoomFinish and BabyManager knows a baby, UpdateRole
// builds nothing, so earlier messages change only the data. Requests for a seat go out one at a
// time, guarded by iswaitingenterposres. SetCurrentHouse replaces the current house and releases
// the one before it.
RECORD(CoupleHouse);
FIELDS(CoupleHouse, CurrentHouse, iswaitingenterposres, isCloseUp, m_BabyDatas, m_Babies, m_CurrentBabyId,
       m_RoleList, m_Roles, enterRoomFinish);
METHODS(CoupleHouse, SetCurrentHouse, RoleList, SetRoleList);
MAY_BE_NONE(CoupleHouse, CurrentHouse);
MAY_BE_NONE(CoupleHouse, SetCurrentHouse, 1);

using namespace Qm;
using enum SOCIAL_ROOM_POS;

namespace {

int Self() { return RoleManager::Instance().UID(); }
void Tell(MsgAction action, Args pars = {}) {
  ClientMsgDispatcher::Instance().Dispatch(MH_Baby, action, pars);
}
// Accepts server messages as well as slots, since both carry posx, posy and posz.
Vector3 PlaceOf(const auto& news) { return {news.posx, news.posy, news.posz}; }
Vector3 FacingOf(const auto& news) { return {news.dirx, news.diry, news.dirz}; }
Vector3 ToVector(const PositionInfo& place) { return {place.x, place.y, place.z}; }

}  // namespace

// Lifetime

CoupleHouse::CoupleHouse() { Init(); }

// AppReset and OnReconnect call this from inside the house that is being replaced, so the old
// house has to outlive the assignment; ReleaseLater sees to that. Clearing iswaitingenterposres
// keeps a request left unanswered in the old house from blocking seats in the next one.
void CoupleHouse::SetCurrentHouse(std::shared_ptr<CoupleHouse> house) {
  iswaitingenterposres = false;
  auto& last = ReleaseLater(CurrentHouse);
  CurrentHouse = std::move(house);
  if (last) last->Release();
}

// Runs from the constructor, so a house hears the server while its scene is still loading. The
// handlers can therefore run before there are any avatars, and they rely on UpdateRole and
// UpdateBaby to check enterRoomFinish.
void CoupleHouse::Init() {
  SCRIPTED(CoupleHouse, Init);
  Listen<CS_PacketBabyInRoomRes>({this, &CoupleHouse::OnEnterCoupleHouseRes});
  Listen<CS_PacketBabyWalkRes>({this, &CoupleHouse::OnWalkRes});
  Listen<CS_PacketHouseEnterPosRes>({this, &CoupleHouse::OnCoupleHouseEnterPos});
  Listen<CS_PacketBabyInfoRes>({this, &CoupleHouse::OnGetBabyInfo});
  Listen<CS_PacketBabyAdoptRes>({this, &CoupleHouse::OnBabyAdoptRes});
  Listen<CS_PacketBabyCallbackRes>({this, &CoupleHouse::OnBabyCallBackRes});
  Listen<CS_PacketBabyFeedRes>({this, &CoupleHouse::OnBabyFeedRes});
  Listen<CS_PacketBabyPlayRes>({this, &CoupleHouse::OnBabyPlayRes});
  Listen<CS_PacketBabyOutRes>({this, &CoupleHouse::OnBabyOutRes});
  Listen<CS_PacketBabyEvolRes>({this, &CoupleHouse::OnBabyEvolUpRes});
  Listen<CS_PacketBabyRenameRes>({this, &CoupleHouse::OnBabyRenameRes});
  Listen<CS_PacketItemShopBuyRes>({this, &CoupleHouse::onShopBuyRes});
  Listen(MH_RESET, MA_RESET, {this, &CoupleHouse::AppReset});
  Listen(MH_Reconnect, MA_Refresh, {this, &CoupleHouse::OnReconnect});
}

// Undoes Init. A released house that went on listening would build avatars again with the next
// message.
void CoupleHouse::Release() {
  SCRIPTED(CoupleHouse, Release);
  StopListening();
  ClearRolesAndBaby();
}

void CoupleHouse::OnEnterScene() {
  SCRIPTED(CoupleHouse, OnEnterScene);
  // Has to be set before UpdateRole, which returns at once without it. This call builds the
  // avatars for slots that arrived during loading.
  enterRoomFinish = true;
  UpdateRole();
  UIManager::OpenWindow("CoupleHouseWindow");
}

void CoupleHouse::OnLeaveScene() {
  SCRIPTED(CoupleHouse, OnLeaveScene);
  UIManager::OpenWindow("CommunityWindow");
}

// `pars`: [seconds away, is a new connection]. Replaced by the scripts, which enter the house again.
void CoupleHouse::OnReconnect(Args pars) {
  SCRIPTED(CoupleHouse, OnReconnect, pars);
  // A missing second value counts as false, and the house stays.
  if (pars.Get<bool>(1, false)) SetCurrentHouse(nullptr);
}

void CoupleHouse::AppReset(Args pars) {
  SCRIPTED(CoupleHouse, AppReset, pars);
  SetCurrentHouse(nullptr);
}

// Players

void CoupleHouse::SetRoleList(std::vector<std::shared_ptr<Slot>> people) {
  m_RoleList = std::move(people);
  UpdateRole();
}

// Skips empty entries and slots without baseinfo. UpdateRole takes a null result as the sign that
// a player has left.
Held<CoupleHouse::Slot> CoupleHouse::GetSlotInfo(int usersn) {
  SCRIPTED(CoupleHouse, GetSlotInfo, usersn);
  for (auto& slot : m_RoleList)
    if (slot && slot->baseinfo && slot->baseinfo->usersn == usersn) return slot;
  return nullptr;
}

Maybe<Role> CoupleHouse::GetRole(int usersn) {
  SCRIPTED(CoupleHouse, GetRole, usersn);
  for (auto& role : m_Roles)
    if (role && role->Data() && role->Data()->ID == usersn) return role.get();
  return nullptr;
}

// Given the player's own id, this finds the partner's avatar, or null while the partner has none.
Maybe<Role> CoupleHouse::GetOtherRole(int usersn) {
  SCRIPTED(CoupleHouse, GetOtherRole, usersn);
  for (auto& role : m_Roles)
    if (role && role->Data() && role->Data()->ID != usersn) return role.get();
  return nullptr;
}

// Ignores an index that is out of range or already empty, so ClearRolesAndBaby can try each place.
// The chat bubble goes first, while the avatar still exists. The slot in m_RoleList stays, so
// UpdateRole could build the avatar again.
void CoupleHouse::TryRemoveRole(int index) {
  SCRIPTED(CoupleHouse, TryRemoveRole, index);
  if (index < 0 || index >= std::ssize(m_Roles) || !m_Roles[index]) return;
  Upstairs::ShowChatBubble(m_Roles[index].get(), false);
  Destroy(m_Roles.at(index)->node);
  m_Roles.at(index) = nullptr;
}

void CoupleHouse::ClearRolesAndBaby() {
  SCRIPTED(CoupleHouse, ClearRolesAndBaby);
  for (int index = 0; index < static_cast<int>(kPlaces); ++index) TryRemoveRole(index), TryRemoveBaby(index);
}

// Shows no avatars without a baby: instead the players see how to get one.
void CoupleHouse::UpdateRole() {
  SCRIPTED(CoupleHouse, UpdateRole);
  if (!enterRoomFinish || BabyManager::Instance().MyBabyInfo().empty()) return;
  // Players who have left must go before m_Roles is replaced below: an avatar that is merely not
  // carried over would drop out of the list with its node still in the scene.
  for (int index = 0; index < static_cast<int>(kPlaces); ++index)
    if (m_Roles.at(index) && !GetSlotInfo(m_Roles.at(index)->Data()->ID)) TryRemoveRole(index);
  // Built apart from m_Roles because GetRole still searches the old list, and a player's index may
  // change. If m_Roles holds players 7 and 9 and m_RoleList now holds only 9, then 7 has just been
  // destroyed and 9 moves from place 1 to place 0 with the same avatar. The size stays kPlaces,
  // which the loops with at() need.
  std::vector<Ref<Role>> roles(kPlaces);
  for (std::size_t i = 0; i < std::min(kPlaces, m_RoleList.size()); ++i) {
    auto data = RoleData::GetRoleData(m_RoleList[i]);
    data->SetMountID(0);  // no rides indoors
    if (Role* known = GetRole(data->ID)) {
      known->UpdateData(data);
      // The list may have brought new slot objects. OnCoupleHouseEnterPos writes the seat into the
      // slot from m_RoleList and ShowBaby reads it through player, so both must point to the same
      // one.
      known->player = m_RoleList.at(i);
      roles[i] = known;
    } else {
      roles[i] = MakeRole(data, m_RoleList.at(i));
    }
  }
  m_Roles = std::move(roles);
  // Repeated on each update, since an avatar made during a close-up would otherwise be visible.
  if (isCloseUp)
    for (auto& role : m_Roles)
      if (role) role->Hide(true);
  // Both look avatars up with GetRole, so they have to follow the assignment of m_Roles.
  UpdateBedPlayers();
  UpdateBaby();
}

Role* CoupleHouse::MakeRole(const std::shared_ptr<RoleData>& data, const std::shared_ptr<Slot>& slot) {
  Role* role =
      PrefabManager::Load(data->Name, "Avatar/Role", RoleManager::Instance().RoleRoot())->Add<Role>();
  role->SetData(data, false, false);
  Upstairs::ShowChatBubble(role, true);
  role->player = slot;  // no name board: the two know each other
  if (data->ID == Self() && CameraControl::Instance) {
    // Lock before SetPosition: the view is made for the room's middle, where avatars start.
    CameraControl::Instance->Lock(role->Controller());
    role->Controller()->SetRange(Vector2(0), Vector2(0));  // only the camera stays off the walls
  }
  role->SetPosition(PlaceOf(*slot));
  role->SetDirection(FacingOf(*slot));
  // Someone already seated when the avatar is made goes straight to the seat, so a player who
  // arrives later sees the partner sitting.
  if (slot->pos != POS_NONE) role->UseObject(slot->pos, slot->point, PlaceOf(*slot), FacingOf(*slot));
  return role;
}

// Requests

void CoupleHouse::SendEnterCoupleHouse(bool enter) {
  SCRIPTED_STATIC(CoupleHouse, SendEnterCoupleHouse, enter);
  constexpr float kHisX = 0.5f, kHerX = -1, kInFront = 0.5f;
  auto& couple = LoversTreeMgr::Ins().coupleInfo;
  Client::Send<CS_PacketBabyInRoomReq>([&](auto& request) {
    request.inRoom = enter;
    if (!enter) return;
    // The two start side by side, 1.5 units apart: x is 0.5 for the player whose id is malesn and
    // -1 for the other. Without coupleInfo it is -1 as well.
    request.posx = couple && couple->malesn == Self() ? kHisX : kHerX;
    request.posz = kInFront;
  });
}

void CoupleHouse::SendCoupleHouseEnterPos(SOCIAL_ROOM_POS pos, int point, Vector3 position,
                                          Vector3 direction) {
  SCRIPTED_STATIC(CoupleHouse, SendCoupleHouseEnterPos, pos, point, position, direction);
  // Drops further requests until the first is settled. The flag falls with a refusal, with the
  // player's own success or with a change of house.
  if (iswaitingenterposres) return;
  Role* me = CurrentHouse ? CurrentHouse->GetRole(Self()) : nullptr;
  // Without an avatar to ask, swimming is refused. This happens before the flag is set, so the
  // player can choose another seat at once.
  if (pos == POS_SWIM && !(me && me->CheckCanSwim())) {
    Box::Tell(Texts::kNoSwimwear);
    return;
  }
  Client::Send<CS_PacketHouseEnterPosReq>([&](auto& request) {
    request.pos = pos;
    request.point = point;
  });
  iswaitingenterposres = true;
}

// Server messages

void CoupleHouse::OnEnterCoupleHouseRes(const Bytes& ms) {
  SCRIPTED(CoupleHouse, OnEnterCoupleHouseRes, ms);
  auto news = Message::Read<CS_PacketBabyInRoomRes>(ms);
  const auto alive = CurrentHouse;  // keeps `this` alive
  const bool isMine = news->usersn == Self();
  if (isMine && !news->inRoom) {
    SetCurrentHouse(nullptr);
    GameNetHandler::Instance().GetSelfUserInfoReq();
  } else if (!isMine && news->inRoom) {
    // An arrival brings the complete list of players, not just the new one, so it replaces the old
    // list.
    SetRoleList(news->userinfo);
  } else if (!isMine) {
    // With the slot gone, UpdateRole finds no entry for this player and removes the avatar.
    if (auto slot = GetSlotInfo(news->usersn)) std::erase(m_RoleList, slot);
    UpdateRole();
  }
  Tell(MA_RefreshBaby);
}

void CoupleHouse::OnWalkRes(const Bytes& ms) {
  SCRIPTED(CoupleHouse, OnWalkRes, ms);
  auto walk = Message::Read<CS_PacketBabyWalkRes>(ms);
  Role* role = walk->usersn == Self() ? nullptr : GetRole(walk->usersn);
  if (!role) return;
  // A usable route needs one direction for each position. With three positions and two directions
  // the avatar makes a single move to posx, posy, posz; with three of each it gets three moves,
  // one after the other.
  if (walk->pos.empty() || walk->pos.size() != walk->dir.size())
    return role->MoveTo(PlaceOf(*walk), FacingOf(*walk), walk->finalstep);
  role->Controller()->StopMove();  // replaces the old route
  for (std::size_t i = 0; i < walk->pos.size(); ++i)
    role->MoveTo(ToVector(*walk->pos[i]), ToVector(*walk->dir[i]), walk->finalstep);
}

void CoupleHouse::OnCoupleHouseEnterPos(const Bytes& ms) {
  SCRIPTED(CoupleHouse, OnCoupleHouseEnterPos, ms);
  auto answer = Message::Read<CS_PacketHouseEnterPosRes>(ms);
  const bool isRefused = answer->res != ret_error_code::ERROR_NONE;
  // The partner's success must not end the wait for the player's own answer. A refusal ends it
  // whatever usersn it carries.
  if (isRefused || answer->usersn == Self()) iswaitingenterposres = false;
  if (isRefused) {
    Helper::CheckServerErrorCode(answer->res);
    return Tell(MA_Refresh);
  }
  LogInfo("playerpos " + NameOf(answer->pos));
  Role* role = GetRole(answer->usersn);
  auto slot = GetSlotInfo(answer->usersn);
  if (!role || !slot) return;
  // The former seat is kept because getting up matters too: when one of two sleepers leaves the
  // bed, the other has to change from the clip for two to the one for a single sleeper.
  const auto before = std::exchange(slot->pos, answer->pos);
  slot->point = answer->point;
  if (answer->pos == POS_NONE) {
    role->StandUp(PlaceOf(*answer), FacingOf(*answer));
  } else {
    role->UseObject(answer->pos, answer->point, Vector3(0), Vector3(0));
    LogInfo("UseObject " + NameOf(answer->pos));
  }
  if (before == POS_HOUSE_BED || answer->pos == POS_HOUSE_BED) UpdateBedPlayers();
  // A baby follows its carrier only while the carrier has no seat, so the change of slot->pos
  // above may start or stop it.
  UpdateBaby();
  Tell(MA_Refresh);
}

// Picks the clips by how many avatars lie in the bed: HOUSEBED for one on either side, HOUSEBED_L
// and HOUSEBED_R for a pair. Point 0 is the left side, any other the right.
void CoupleHouse::UpdateBedPlayers() {
  SCRIPTED(CoupleHouse, UpdateBedPlayers);
  Role* sleepers[2] = {};  // left and right
  int count = 0;
  for (auto& slot : m_RoleList) {
    // A sleeper whose avatar has not been made is not counted; UpdateRole calls this again after
    // making it.
    Role* role = slot->pos == POS_HOUSE_BED ? GetRole(slot->baseinfo->usersn) : nullptr;
    if (!role) continue;
    sleepers[slot->point ? 1 : 0] = role;
    ++count;
  }
  auto play = [](Role* role, const char* clip) { role->PlayAnimation(clip, 0.2f, 0, 1, false); };
  if (count == 1) play(sleepers[0] ? sleepers[0] : sleepers[1], RoleMotion::HOUSEBED);
  // Two sleepers with the same point fill only one entry, so count is 2 but a side is empty, and
  // the clips stay as they are.
  if (count != 2 || !sleepers[0] || !sleepers[1]) return;
  play(sleepers[0], RoleMotion::HOUSEBED_L);
  play(sleepers[1], RoleMotion::HOUSEBED_R);
}

// A purchase changes what the player owns, so the user info is requested again. A failed one shows
// nothing here.
void CoupleHouse::onShopBuyRes(const Bytes& ms) {
  SCRIPTED(CoupleHouse, onShopBuyRes, ms);
  if (Message::Read<CS_PacketItemShopBuyRes>(ms)->res != ret_error_code::ERROR_NONE) return;
  TopUI::Instance().ShowTip(Texts::kItIsYours);
  GameNetHandler::Instance().GetSelfUserInfoReq();
}
