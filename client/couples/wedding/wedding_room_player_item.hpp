#pragma once
#include "client/protocol/records/rooms.hpp"
#include "client/ui/boxes/message_boxes.hpp"
#include "client/ui/child_window.hpp"
#include "engine/base/held.hpp"

class Label;
class Sprite;

// Row of a player in a wedding room. The couple assigns parts from its menu, and may kick guests.
class WeddingRoomPlayerItem : public ChildWindow {
 public:
  using Slot = std::shared_ptr<Qm::PacketSlotUserInfo>;
  explicit WeddingRoomPlayerItem(Node* root);
  void SetInfo(Slot info, int index);
  void OnClose() override;

  void OnClickItem(Node* object);
  void OnClickKick(Node* object);
  void OnKickCallBack(bool yes);
  void OnRedPacketsKick(Node* object);

  void OnSetPastor(Value param);
  void OnSetNormal(Value param);
  void OnSetBestMan(Value param);
  void OnSetBestGirl(Value param);
  void OnLook(Value param);
  void AddFriend(Value param);
  void ToChat(Value param);
  Slot GetUserInfoByStaff(Qm::WEDDING_STAFF staff);  // none if the part is free

  Ref<Label> _name;
  Ref<Node> _redPackets, _KickBtn;
  Ref<Sprite> _icon;
  Held<Qm::PacketSlotUserInfo> _slotuserinfo;
  int _slotIndex = 0, _usersn = 0;
  int _popid = 0;  // the menu opened last; 0: none

 private:
  void CloseMenu();
  void RequestRole(Qm::WEDDING_STAFF staff);
  std::vector<MenuButton> Menu();
  void AddPart(std::vector<MenuButton>& menu, std::vector<Qm::WEDDING_STAFF> parts, int give,
               void (WeddingRoomPlayerItem::*giver)(Value));
};
