#pragma once
#include "client/protocol/records/rooms.hpp"
#include "client/protocol/records/singing.hpp"
#include "client/ui/child_window.hpp"
#include "client/world/scene/effect_target.hpp"
#include "engine/base/held.hpp"
#include "engine/widgets/widgets.hpp"

// One room of a lobby: a dance room, a karaoke room or an anchor's. A tap enters it.
class RoomInfoItem : public ChildWindow {
 public:
  explicit RoomInfoItem(Node* root);

  virtual void SetInfo(std::shared_ptr<Qm::PacketRoomInfo> info);  // implemented in Lua
  void SetAnchorInfo(std::shared_ptr<Qm::AnchorInfo> info);
  void OnClick(Node* go);
  static Color ConverStr2Color(std::string s);  // "rrggbbaa"; missing parts are ff

  static void Enter(const Qm::PacketRoomInfo& room);  // asks for a locked room's password
  static void Enter(std::shared_ptr<Qm::AnchorInfo> anchor);

  Ref<Node> _baseRoot, _password, _danceRoot, _SingRoot, _anchorRoot;
  Ref<Sprite> _roomIndex0, _roomIndex1, _roomIndex2, _roomIndexbg, _roombg, _teamMode, _topSprite;
  Ref<Label> _roomName, _gameMode, _maleCnt, _femaleCnt, _allPlayerCnt;
  std::vector<Ref<Label>> _gameStates;
  std::vector<Ref<Sprite>> _roomPlayers;
  std::vector<Ref<Node>> _stateObjs, _anchorRoomState;
  Ref<Image> _anchorIcon;
  Ref<Label> _anchorName, _anchorRoomName, _anchorPopula, _anchorRoomPepole;
  Ref<EffectTarget> _topEffect;

  Held<Qm::PacketRoomInfo> _roomInfo;
  Held<Qm::PacketRoomInfo> coming;  // room to show once the cell is visible
  Held<Qm::AnchorInfo> _anchorInfo;
  bool _isAnchor = false;

 protected:
  // The common parts: number and name below `base`, player counts below `counts`.
  RoomInfoItem(Node* root, const std::string& base, const std::string& counts);
};

// One social room.
class CarnivalRoomInfo : public RoomInfoItem {
 public:
  explicit CarnivalRoomInfo(Node* root) : RoomInfoItem(root, "", "") {}
  void SetInfo(std::shared_ptr<Qm::PacketRoomInfo> info) override;
};
