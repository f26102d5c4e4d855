#pragma once
#include "client/couples/wedding/wedding_room_player_item.hpp"
#include "client/rooms/waiting/room_window.hpp"

class Grid;
class Role;
class ScrollView;
class Toggle;

// The window of a wedding garden before and after the ceremony. Guests request a part by tapping its ring of
// light; the couple assigns parts in the list, and starts. Display and the guests' places:
// content/scripts/couples/wedding_room.lua.
class WeddingWaitingWindow : public RoomWindow {
 public:
  using Slot = WeddingRoomPlayerItem::Slot;
  static constexpr int kParts = 5;  // parts of the staff; each has a ring of light
  static Slot FindStaffMember(Qm::WEDDING_STAFF staff);

  void OnInit() override;
  void OnDestroy() override;
  void OnOpen(Args pars) override;
  void OnClose() override;
  bool OnUpdate(float seconds) override;
  void UpdateUI() override;

  // The scene
  void RoomSceneInit();
  void RoomSceneReset();
  void RoomSceneClean();
  void RemoveAllLightRing();
  void LightRingClick(Node* ring);
  void ReflashAvatar();
  void ReflashAvatar(Qm::WEDDING_STAFF staff);
  Slot GetUserInfoByStaff(Qm::WEDDING_STAFF staff);  // none if the part is free

  void UpdateMemberList();
  void OnSwitchRoleList();
  void OnSwitchPlayerSlot();
  void setTopUI();
  void onCoupleChange(Args pars);
  void HongBaoRefresh(Args pars);

  void OnBegin(Node* button);
  void OnReturn(Node* button);
  void OnInvite(Node* button);
  void OnGift(Node* button);
  void OnMenu(Node* button);
  void OnHostSetting(Node* button);
  void OnChangeRoomName(Node* button);
  void onRecvRedPacketClick(Node* button);
  void OnHongBaoCheck(Node* button);

  void WeddingStaffRes(const Bytes& stream);
  void OnRedPacketsRes(const Bytes& stream);
  void EnterRoomNoticeRes(const Bytes& stream);
  void LeaveRoomNoticeRes(const Bytes& stream);
  void GetRoomSlotlistRes(const Bytes& stream);

  std::vector<Ref<Node>> _partyPos, _lightRing, _lightRingClose;  // by part
  std::vector<Ref<Role>> _Partymembers;                           // doubles of the staff, if scripts make any
  Ref<Node> _playerList, _memberItemPfb, _hongbaoNumbg1, _hongbaoNumbg2;
  Ref<Toggle> _danceSlot, _watchSlot;  // show couple and staff; show other guests
  Ref<ScrollView> _scrollView;
  Ref<Grid> _grid;
  std::vector<std::shared_ptr<WeddingRoomPlayerItem>> _MemberList;
  Ref<Label> _topSongName, _topBpm, _topModeName, _topSceneName, _hongbaoNum;
  Ref<Component> eff;  // an EffectTarget

 private:
  std::vector<int> SlotsInListOrder();
};
