/*
 * Runs the wedding room before the ceremony: the garden with its light rings, the list of players,
 * the top bar and the buttons. RoomSceneInit saves the camera and fills `_partyPos`, and
 * RoomSceneClean relies on both to put the view back. Taps on rings only send requests; the list
 * and the avatars are refreshed when the server answers. Arrays such as `_lightRing` and
 * `_Partymembers` are indexed by part, which is the staff value minus one. OnClose sets `_isExit`,
 * and the handlers that test it ignore messages arriving later.
 */
#include "client/couples/wedding/wedding_waiting_window.hpp"

#include "client/core/helper.hpp"
#include "client/couples/wedding/wedding_light_ring_pos.hpp"
#include "client/couples/wedding/wedding_scene_build.hpp"
#include "client/model/couples/hong_bao_mgr.hpp"
#include "client/model/couples/lovers_tree_mgr.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/model/rooms/room.hpp"
#include "client/model/rooms/room_texts.hpp"
#include "client/net/client.hpp"
#include "client/protocol/messages/blessings.hpp"
#include "client/protocol/messages/couples.hpp"
#include "client/protocol/messages/rooms.hpp"
#include "client/protocol/messages/rounds.hpp"
#include "client/protocol/messages/shop.hpp"
#include "client/protocol/messages/social_rooms.hpp"
#include "client/ui/boxes/box.hpp"
#include "client/ui/lists/short_list.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "client/ui/ui_manager.hpp"
#include "client/world/avatar/role.hpp"
#include "client/world/scene/camera_control.hpp"
#include "client/world/scene/effect_target.hpp"
#include "client/world/scene/scene_controller.hpp"
#include "client/world/scene/scene_manager.hpp"
#include "engine/base/sort.hpp"
#include "engine/widgets/second_taps.hpp"
#include "engine/widgets/widgets.hpp"

CLASS(WeddingWaitingWindow, RoomWindow);
FIELDS(WeddingWaitingWindow, _partyPos, _lightRing, _lightRingClose, _Partymembers, _playerList,
       _memberItemPfb, _hongbaoNumbg1, _hongbaoNumbg2, _danceSlot, _watchSlot, _scrollView, _grid,
       _MemberList, _topSongName, _topBpm, _topModeName, _topSceneName, _hongbaoNum, eff);
MAY_BE_NONE(WeddingWaitingWindow, GetUserInfoByStaff, 0);

using namespace Qm;
using enum WEDDING_STAFF;

namespace {

const std::string kPeople = "Container/TopRight/PlayersContainer", kList = kPeople + "/BG/Scroll View";
// RoomSceneInit indexes this by part, so it must have an entry for each of the kParts parts.
constexpr int kRings[] = {86, 84, 84, 85, 85};  // effect ids, by part
constexpr std::size_t kFirstSpot = 2;           // index in weddingPositions; the couple has the first two
constexpr int kCouple = 2;
// The list closes last, since the others reopen it.
constexpr const char* kRedPackets[] = {"HongBaoDetailWindow", "HongBaoSendWindow", "HongBaoListWindow"};

int Self() { return RoleManager::Instance().UID(); }

// Moves the shared camera itself, so whoever calls this must have saved the old view if it is to
// come back.
void PlaceCamera(const Vector3& position, const Quaternion& rotation) {
  Node* camera = CameraControl::Instance->node;
  camera->SetPosition(position);
  camera->SetRotation(rotation);
}

}  // namespace

// Returns the first player who holds the part, or null if it is free or there is no room. It is
// static so that the rows can use it without a window.
WeddingWaitingWindow::Slot WeddingWaitingWindow::FindStaffMember(WEDDING_STAFF staff) {
  const auto& room = Room::CurrentRoom();
  // An id of 0 marks an empty slot. It is tested before the player's record is read, so an empty
  // slot can't count as a holder.
  for (int slot = 0; room && slot < std::ssize(room->Players); ++slot)
    if (room->SlotID(slot) != 0 && room->Players.at(slot)->staff == staff) return room->Players.at(slot);
  return nullptr;
}

WeddingWaitingWindow::Slot WeddingWaitingWindow::GetUserInfoByStaff(WEDDING_STAFF staff) {
  SCRIPTED(WeddingWaitingWindow, GetUserInfoByStaff, staff);
  return FindStaffMember(staff);
}

// Lifetime

void WeddingWaitingWindow::OnInit() {
  SCRIPTED(WeddingWaitingWindow, OnInit);
  UIWindow::OnInit();
  _playerList = GetChild(kPeople);
  _danceSlot = GetChildComponent<Toggle>(kPeople + "/ToggleWuChi");
  _watchSlot = GetChildComponent<Toggle>(kPeople + "/TogglePangGuan");
  _scrollView = GetChildComponent<ScrollView>(kList);
  _grid = GetChildComponent<Grid>(kList + "/Grid");
  _memberItemPfb = GetChild(kList + "/Grid/PlayerItem");
  // This row is the pattern handed to FillRows and stands for no player, so it stays hidden.
  _memberItemPfb->SetActive(false);
  _topSongName = GetChildComponent<Label>("Container/Top/LabelSongName");
  _topBpm = GetChildComponent<Label>("Container/Top/LabelBpm");
  _topModeName = GetChildComponent<Label>("Container/Top/LabelModeName");
  _topSceneName = GetChildComponent<Label>("Container/Top/LabelSceneName");
  _hongbaoNum = GetChildComponent<Label>("Container/TopRight/ButtonHongbao/Count");
  _hongbaoNumbg1 = GetChild("Container/TopRight/ButtonHongbao/Narrow");
  _hongbaoNumbg2 = GetChild("Container/TopRight/ButtonHongbao/Wide");
  eff = GetChildComponent<EffectTarget>("Effect");

  using This = WeddingWaitingWindow;
  SecondTaps::RestAfterWindows(GetChild("Container/TopLeft/Return"));
  OnTap("Container/TopLeft/Return", {this, &This::OnReturn});
  OnTap("Container/TopLeft/ButtonMenu", {this, &This::OnMenu});
  OnTap("Container/TopLeft/BG", {this, &This::OnChangeRoomName});
  OnTap("Container/TopRight/ButtonSetting", {this, &This::OnHostSetting});
  OnTap("Container/TopRight/ButtonHongbao", {this, &This::OnHongBaoCheck});
  OnTap("Container/TopRight/ButtonPlayers", {this, &This::OnSwitchRoleList});
  OnTap("Container/BottomRight/Grid/Invite", {this, &This::OnInvite});
  OnTap("Container/BottomRight/Grid/Gift", {this, &This::OnGift});
  OnTap("Container/BottomRight/Grid/Received", {this, &This::onRecvRedPacketClick});
  OnTap("Container/BottomRight/Begin", {this, &This::OnBegin});
  // Both tabs share a handler without arguments, because UpdateMemberList reads the state of the
  // toggles itself.
  for (auto& tab : {_danceSlot, _watchSlot}) tab->SetChange({this, &This::OnSwitchPlayerSlot});

  Listen<CS_PacketRoomWeddingStaffRes>({this, &This::WeddingStaffRes});
  // The cast makes the object match the class that owns the method; the same goes for the other
  // handlers taken from RoomWindow.
  Listen<CS_PacketItemSendPresentRes>({static_cast<RoomWindow*>(this), &RoomWindow::onItemSendRes});
  Listen<CS_PacketCoupleHongBaoRes>({this, &This::OnRedPacketsRes});
  Listen<CS_PacketEnterRoomNoticeRes>({this, &This::EnterRoomNoticeRes});
  Listen<CS_PacketRoomLeaveNoticeRes>({this, &This::LeaveRoomNoticeRes});
  Listen<CS_PacketRoomSlotlistRes>({this, &This::GetRoomSlotlistRes});
  Listen(MH_LoversTree, MA_CoupleChange, {this, &This::onCoupleChange});
  Listen(MH_HongBao, MA_Refresh, {this, &This::HongBaoRefresh});
  Listen(MH_Room, MA_Refresh, {static_cast<RoomWindow*>(this), &RoomWindow::UpdateRoomUI});
}

void WeddingWaitingWindow::OnDestroy() {
  SCRIPTED(WeddingWaitingWindow, OnDestroy);
  RoomWindow::OnDestroy();
}

void WeddingWaitingWindow::OnOpen(Args pars) { SCRIPTED(WeddingWaitingWindow, OnOpen, pars); }
void WeddingWaitingWindow::UpdateUI() { SCRIPTED(WeddingWaitingWindow, UpdateUI); }

bool WeddingWaitingWindow::OnUpdate(float seconds) {
  SCRIPTED(WeddingWaitingWindow, OnUpdate, seconds);
  return false;
}

void WeddingWaitingWindow::OnClose() {
  SCRIPTED(WeddingWaitingWindow, OnClose);
  // Set before the scene is taken down, so that a late reply doesn't refresh avatars or rows of a
  // closed window.
  _isExit = true;
  RoomSceneReset();
  RoomSceneClean();
  for (const char* window : kRedPackets)
    if (UIManager::GetWindow(window)) UIManager::CloseWindow(window);
  UIWindow::OnClose();
}

// The scene

void WeddingWaitingWindow::RoomSceneInit() {
  SCRIPTED(WeddingWaitingWindow, RoomSceneInit);
  auto& couple = LoversTreeMgr::Ins();
  Node* camera = CameraControl::Instance->node;
  // The view has to be saved before the guests' camera position is applied below. It is kept in
  // LoversTreeMgr, where RoomSceneClean reads it.
  couple.campos = camera->Position();
  couple.camrotation = camera->Rotation();

  auto& spots = SceneManager::Instance().CurrentController()->weddingPositions;
  // The copy below would read past the end of a shorter list. On a first set-up `_partyPos` is
  // still empty when this throws, so RoomSceneClean then leaves the camera alone.
  if (spots.size() < kFirstSpot + kParts) throw std::runtime_error("this place is no wedding garden");
  // Skips the couple's two places: part 0 stands at weddingPositions[2] and part 3 at
  // weddingPositions[5].
  _partyPos.assign(spots.begin() + kFirstSpot, spots.begin() + kFirstSpot + kParts);
  // Gives each part an empty entry in advance, so indexing by part works even where no ring or
  // avatar is ever set.
  for (auto* nodes : {&_lightRing, &_lightRingClose}) nodes->assign(kParts, {});
  _Partymembers.assign(kParts, {});

  auto* garden = WeddingSceneBuild::Ins.get();
  if (garden) garden->taizi->SetActive(false);
  // Clears what an earlier set-up left at the spots, or the new rings would be added to the old
  // ones. It needs `_partyPos`, so it can't come before the assignment.
  RemoveAllLightRing();
  for (std::size_t part = 0; part < kParts; ++part) {
    Node* ring = Helper::LoadEffect(kRings[part], _partyPos.at(part).get());
    // If the effect can't be loaded, the part keeps empty entries and just has no ring to tap.
    if (!ring) continue;
    ring->SetRotation(Quaternion(1, 0, 0, 0));
    _lightRing.at(part) = ring;
    _lightRingClose.at(part) = ring->Find("guanbi");
    if (const auto touch = ring->Get<WeddingLightRingPos>())
      touch->setHandle({this, &WeddingWaitingWindow::LightRingClick});
  }
  // The rings work without the garden's extra objects; the rest of the set-up needs them.
  if (!garden) return;
  if (garden->pangguancam) {
    // Players without a seat see the garden from the guests' position, while seated ones keep the
    // camera where it is. The node only marks a position and direction, so it is switched off
    // afterwards.
    if (!Here().PlayerInSofa(Self()))
      PlaceCamera(garden->pangguancam->Position(), garden->pangguancam->Rotation());
    garden->pangguancam->SetActive(false);
  }
  if (garden->ef) garden->ef->SetActive(false);
}

void WeddingWaitingWindow::RoomSceneReset() { SCRIPTED(WeddingWaitingWindow, RoomSceneReset); }

void WeddingWaitingWindow::RoomSceneClean() {
  SCRIPTED(WeddingWaitingWindow, RoomSceneClean);
  for (auto& sign : _lightRingClose)
    if (sign) sign->SetActive(false);
  // Parts without an avatar have an empty entry, hence the test.
  for (auto& role : _Partymembers)
    if (role) ::Destroy(role->node);
  // Filled spots show that RoomSceneInit got past its check and saved a view. Without that, the
  // stored position could be unset or left from another visit.
  const bool wasSetUp = !_partyPos.empty();
  if (Room::CurrentRoom() && wasSetUp)
    PlaceCamera(LoversTreeMgr::Ins().campos, LoversTreeMgr::Ins().camrotation);
}

void WeddingWaitingWindow::RemoveAllLightRing() {
  SCRIPTED(WeddingWaitingWindow, RemoveAllLightRing);
  // Goes from the last child to the first, so the indexes still to come stay valid even if a child
  // is removed at once: three children are taken as 2, 1, 0. An empty spot counts as having none.
  // Everything below a spot goes, not only rings.
  for (auto& spot : _partyPos)
    for (int child = spot ? spot->ChildCount() : 0; child-- > 0;) ::Destroy(spot->Child(child));
}

void WeddingWaitingWindow::LightRingClick(Node* ring) {
  SCRIPTED(WeddingWaitingWindow, LightRingClick, ring);
  // A null `ring` must be refused, since it would match the empty entry of a part whose effect
  // didn't load.
  const auto found = std::ranges::find_if(_lightRing, [&](auto& each) { return ring && each.get() == ring; });
  if (found == _lightRing.end()) return;
  const int part = static_cast<int>(found - _lightRing.begin());
  LogInfo(Format("light ring {0}", part));
  // Staff values start one above the index: ring 0 asks for value 1 and ring 4 for value 5.
  auto staff = static_cast<WEDDING_STAFF>(part + 1);
  // A part held by someone else is left alone, and one's own is given up by asking for STAFF_NONE.
  // For example, ring 2 asks for value 3 while it is free, and a second tap after the grant asks
  // for STAFF_NONE. Nothing changes on screen until WeddingStaffRes.
  if (auto holder = GetUserInfoByStaff(staff)) {
    if (holder->baseinfo->usersn != Self()) return;
    staff = STAFF_NONE;
  }
  Client::Send<CS_PacketRoomWeddingStaffReq>([&](auto& request) {
    request.usersn = Self();
    request.staff = staff;
  });
}
MAY_BE_NONE(WeddingWaitingWindow, LightRingClick, ring);

void WeddingWaitingWindow::ReflashAvatar() {
  SCRIPTED(WeddingWaitingWindow, ReflashAvatar);
  for (auto staff : {STAFF_MC, STAFF_BESTMAN, STAFF_BESTMAN2, STAFF_BRIDESMAID, STAFF_BRIDESMAID2})
    ReflashAvatar(staff);
}
void WeddingWaitingWindow::ReflashAvatar(WEDDING_STAFF staff) {
  SCRIPTED(WeddingWaitingWindow, ReflashAvatar, staff);
}

// The list of players

// Returns the slots in list order: first seats, staff, other guests.
std::vector<int> WeddingWaitingWindow::SlotsInListOrder() {
  auto& players = Here().Players;
  std::vector<int> order(players.size());
  for (std::size_t slot = 0; slot < order.size(); ++slot) order[slot] = static_cast<int>(slot);
  // The first seats keep their order, and only the slots after them are sorted. The minimum keeps
  // the span valid when there are fewer slots than seats.
  auto guests = std::span(order).subspan(std::min<std::size_t>(Room::kDancers, order.size()));
  Sort(guests, [&](int one, int other) {
    auto rank = [&](int slot) {
      const auto staff = Here().SlotID(slot) != 0 ? players.at(slot)->staff : STAFF_NONE;
      // Players without a part and empty slots get the largest rank and so go last: staff values
      // 3, none and 1 are listed as 1, 3, none.
      return staff == STAFF_NONE ? INT_MAX : static_cast<int>(staff);
    };
    return rank(one) < rank(other) ? -1 : 0;
  });
  return order;
}

void WeddingWaitingWindow::UpdateMemberList() {
  SCRIPTED(WeddingWaitingWindow, UpdateMemberList);
  Room& room = Here();
  FillRows(_memberItemPfb.get(), _MemberList, SlotsInListOrder(),
           [&](WeddingRoomPlayerItem& item, int slot, int place) {
             // There is a row for each slot, so the row of an empty slot is closed and not left
             // out.
             if (room.SlotID(slot) == 0) return item.Close();
             auto& player = room.Players.at(slot);
             // Two digits make the order of the names agree with the numbers: player_1_03 comes
             // before player_1_10, and the room's master comes before both.
             item.m_Root->name =
                 player->ismaster ? "player_0_00" : Format("player_1_{0:00}", place);  // sort order
             // Passes the slot and not the place in the list, because sorting can make them differ
             // and the kick request goes by slot.
             item.SetInfo(player, slot);
             // The first tab shows the couple and everyone with a part, the second the other
             // guests. A row is open only while its own tab is on.
             const bool isParty = place < kCouple || player->staff != STAFF_NONE;
             (isParty ? _danceSlot : _watchSlot)->Value() ? item.Open() : item.Close();
           });
  // Scrolls back only after a change of tab. Updates caused by the server leave the list where the
  // player has scrolled it.
  if (std::exchange(_needRepos, false)) _scrollView->ResetPosition();
}

void WeddingWaitingWindow::OnSwitchRoleList() {
  SCRIPTED(WeddingWaitingWindow, OnSwitchRoleList);
  _playerList->SetActive(!_playerList->IsActive());
  SecondTaps::Ignore();
  // Tested after the switch above, so the rows are brought up to date when the list appears and
  // not when it is hidden.
  if (_playerList->IsActive()) UpdateMemberList();
}

void WeddingWaitingWindow::OnSwitchPlayerSlot() {
  SCRIPTED(WeddingWaitingWindow, OnSwitchPlayerSlot);
  // Must be set before the call, because UpdateMemberList uses up the flag.
  _needRepos = true;
  UpdateMemberList();
}

// Room and wedding state

void WeddingWaitingWindow::setTopUI() {
  SCRIPTED(WeddingWaitingWindow, setTopUI);
  constexpr int kHasBegun = 2446, kNotYet = 2447, kVip = 2448, kPlain = 2450, kCapacity = 2452;
  const auto& info = *Here().RoomInfo;
  auto& weddings = LoversTreeMgr::Ins().weddingRoomInfoList;
  // A room that isn't in the list of weddings counts as not begun, just like one whose `startsec`
  // is 0.
  const auto own = std::ranges::find_if(weddings, [&](auto& each) { return each->roomno == info.roomno; });
  const bool hasBegun = own != weddings.end() && (*own)->startsec != 0;
  const bool isVip = info.roomkind == ROOMKIND::ROOMKIND_VIP_WEDDING;
  // Each kind has two texts in a row: 2448 and 2449 for VIP, 2450 and 2451 for plain. The labels
  // are named after song and speed, but here they show the wedding's state and kind.
  const int kind = isVip ? kVip : kPlain;
  _topSongName->SetText(Helper::GetLanguage(hasBegun ? kHasBegun : kNotYet));
  _topBpm->SetText(Helper::GetLanguage(kind));
  _topModeName->SetText(Helper::GetLanguage(kind + 1));
  _topSceneName->SetText(
      Format(Helper::GetLanguage(kCapacity),
             Helper::GetGlobalConfig(isVip ? "MARRIAGE_ROOM_NUM_VIP" : "MARRIAGE_ROOM_NUM_N")));
}

void WeddingWaitingWindow::onCoupleChange(Args pars) {
  SCRIPTED(WeddingWaitingWindow, onCoupleChange, pars);
  // setTopUI reads the current room, so it must not run after closing or without one. The argument
  // count is checked before the tag is read.
  if (!_isExit && Room::CurrentRoom() && pars.size() > 0 && pars.Get<UITag>(0) == UITag::WeddingRoom)
    setTopUI();
}

// Red packets

void WeddingWaitingWindow::HongBaoRefresh(Args pars) {
  SCRIPTED(WeddingWaitingWindow, HongBaoRefresh, pars);
  constexpr int kMostShown = 99, kFirstWide = 10;
  // With 0 the number and both backgrounds are hidden. 1 to 9 use the narrow background and 10 or
  // more the wide one; the number stops at 99, so 120 is shown as 99.
  const int count = HongBaoMgr::Instance().GetNewHongBaoNum();
  _hongbaoNum->node->SetActive(count > 0);
  _hongbaoNumbg1->SetActive(count > 0 && count < kFirstWide);
  _hongbaoNumbg2->SetActive(count >= kFirstWide);
  if (count > 0) _hongbaoNum->SetText(std::to_string(std::min(count, kMostShown)));
}

void WeddingWaitingWindow::onRecvRedPacketClick(Node* button) {
  SCRIPTED(WeddingWaitingWindow, onRecvRedPacketClick, button);
  // With nothing received the tap has no effect, so the window never opens on an empty list.
  if (!LoversTreeMgr::Ins().redPacketGains.empty()) UIManager::OpenWindow("RecvRedPacketsTip");
}

void WeddingWaitingWindow::OnHongBaoCheck(Node* button) {
  SCRIPTED(WeddingWaitingWindow, OnHongBaoCheck, button);
  UIManager::OpenWindow("HongBaoListWindow");
}

// Buttons

void WeddingWaitingWindow::OnBegin(Node* button) {
  SCRIPTED(WeddingWaitingWindow, OnBegin, button);
  constexpr int kSingle = 2454, kMarried = 2455, kMissing = 2456, kSure = 2457;
  auto couple = LoversTreeMgr::Ins().coupleInfo;
  TopUI& overlay = TopUI::Instance();
  // The checks run in this order and the first that fails shows its tip. This one has to come
  // before the status is read through the pointer.
  if (!couple) return overlay.ShowTip(kSingle);
  if (couple->couplestatus == COUPLE_STATUS::COUPLE_STATUS_MARRIAGE) return overlay.ShowTip(kMarried);
  // Slots 0 and 1 are the couple's, and both must be taken before the wedding can start.
  if (Here().SlotID(0) == 0 || Here().SlotID(1) == 0) return overlay.ShowTip(kMissing);
  Box::Ask("wedding_open", kSure, [] { Client::Send<CS_PacketCoupleStartWeddingReq>(); });
}

void WeddingWaitingWindow::OnReturn(Node* button) {
  SCRIPTED(WeddingWaitingWindow, OnReturn, button);
  constexpr int kPartnerIsComing = 2453;
  // Leaving needs a confirmation if `iswedding` is set, or if the player is seated while one of
  // the couple's places is empty. A guest who goes before that leaves at once.
  const bool isCountingDown = Here().iswedding, isWaiting = Here().SlotID(0) == 0 || Here().SlotID(1) == 0;
  if (!isCountingDown && !(isWaiting && Here().PlayerInSofa(Self()))) return LeaveCallBack(true);
  // The answer goes to the same LeaveCallBack that the direct way out calls with true.
  Box::Ask("wedding_open", isCountingDown ? Box::Text("wedding_about_to_begin") : kPartnerIsComing,
           {static_cast<RoomWindow*>(this), &RoomWindow::LeaveCallBack}, {"leave"});
}

void WeddingWaitingWindow::OnInvite(Node* button) {
  SCRIPTED(WeddingWaitingWindow, OnInvite, button);
  const int slot = Here().SelfSlot();
  // Only slots 0 and 1 may invite. The lower bound also turns away a player for whom SelfSlot
  // gives a negative number.
  if (slot >= 0 && slot < kCouple)
    UIManager::OpenWindow("RoomInviteWindow");
  else
    TopUI::Instance().ShowTip(Texts::kOnlyHostInvites);
}

void WeddingWaitingWindow::OnGift(Node* button) {
  SCRIPTED(WeddingWaitingWindow, OnGift, button);
  // The class name is needed to reach the base's method, since the method here has the same name
  // and hides it.
  RoomWindow::OnGift();
}
void WeddingWaitingWindow::OnMenu(Node* button) {
  SCRIPTED(WeddingWaitingWindow, OnMenu, button);
  RoomWindow::OnMenu();
}
void WeddingWaitingWindow::OnHostSetting(Node* button) {
  SCRIPTED(WeddingWaitingWindow, OnHostSetting, button);
  UIManager::OpenWindow("ModifyRoomName");
}
void WeddingWaitingWindow::OnChangeRoomName(Node* button) {
  SCRIPTED(WeddingWaitingWindow, OnChangeRoomName, button);
  UIManager::OpenWindow("ModifyRoomName");
}

// Server messages

void WeddingWaitingWindow::WeddingStaffRes(const Bytes& stream) {
  SCRIPTED(WeddingWaitingWindow, WeddingStaffRes, stream);
  // The error check comes first, so a refusal still passes through it when the window is already
  // closing. A refused request changes neither the list nor the avatars.
  if (!Helper::CheckServerErrorCode(Message::Read<CS_PacketRoomWeddingStaffRes>(stream)->res) || _isExit)
    return;
  UpdateMemberList();
  ReflashAvatar();
}

void WeddingWaitingWindow::OnRedPacketsRes(const Bytes& stream) {
  SCRIPTED(WeddingWaitingWindow, OnRedPacketsRes, stream);
  constexpr int kPackets = 67;
  // Unlike the staff reply, a failed one is dropped here without going through
  // CheckServerErrorCode.
  if (Message::Read<CS_PacketCoupleHongBaoRes>(stream)->res != ret_error_code::ERROR_NONE || _isExit) return;
  // `eff` is declared with a more general type; the cast holds because OnInit fills it with an
  // EffectTarget.
  auto* effect = static_cast<EffectTarget*>(eff.get());
  effect->setEffectId(kPackets);
  effect->ShowEffect(2);
}

void WeddingWaitingWindow::EnterRoomNoticeRes(const Bytes& stream) {
  SCRIPTED(WeddingWaitingWindow, EnterRoomNoticeRes, stream);
}
void WeddingWaitingWindow::LeaveRoomNoticeRes(const Bytes& stream) {
  SCRIPTED(WeddingWaitingWindow, LeaveRoomNoticeRes, stream);
  // The player who left may have held a part, so the avatars of the parts are gone through again.
  if (!_isExit) ReflashAvatar();
}
void WeddingWaitingWindow::GetRoomSlotlistRes(const Bytes& stream) {
  SCRIPTED(WeddingWaitingWindow, GetRoomSlotlistRes, stream);
  // A new slot list can change who holds which part. Only the avatars are refreshed here, not the
  // rows.
  if (!_isExit) ReflashAvatar();
}
