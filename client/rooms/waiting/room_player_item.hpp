#pragma once
#include "client/protocol/records/rooms.hpp"
#include "client/ui/boxes/message_boxes.hpp"
#include "client/ui/child_window.hpp"
#include "engine/base/held.hpp"

class Label;
class Sprite;

// One player in a room's list. A tap opens the menu of actions for the player.
class RoomPlayerItem : public ChildWindow {
 public:
  explicit RoomPlayerItem(Node* root);
  // `canClick` is false during a song: then no menu entry leaves the room.
  void SetInfo(std::shared_ptr<Qm::PacketSlotUserInfo> data, int index, bool canClick);
  void OnClickItem(Node* object);
  void OnClickKick(Node* object);

  Ref<Sprite> _bg, _MountTag;
  Ref<Label> _name, _MountTip;
  Ref<Node> _readyTag, _masterTag, _KickBtn, _tumblerGo;
  int _slotIndex = 0;
  Held<Qm::PacketBaseInfo> _baseInfo;
  Held<Qm::PacketGuildInfo> _guildInfo;
  bool _canClick = true;

 private:
  void ShowMountTag(int usersn);
  std::vector<MenuButton> Menu() const;
};
