#pragma once
#include "client/protocol/records/rooms.hpp"
#include "client/ui/boxes/message_boxes.hpp"
#include "client/ui/child_window.hpp"
#include "engine/base/held.hpp"

class Label;
class Sprite;

// One occupied slot in a room's list of people. A tap on it offers what can be done with that player.
class RoomPlayerItem : public ChildWindow {
 public:
  explicit RoomPlayerItem(Node* root);
  // Without `canClick`, in the middle of a song, nothing in the menu leads away from the room.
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
  void ShowMount(int usersn);
  std::vector<MenuButton> Menu() const;
};
