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

  virtual void SetInfo(std::shared_ptr<Qm::PacketRoomInfo> info);  // the scripts'
  void SetAnchorInfo(std::shared_ptr<Qm::AnchorInfo> info);
  void OnClick(Node* go);
  static Color ConverStr2Color(std::string s);  // "rrggbbaa"; what is missing is full

  static void Enter(const Qm::PacketRoomInfo& room);  // a locked one asks for its password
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
  Held<Qm::PacketRoomInfo> coming;  // what it is to show once it is in sight
  Held<Qm::AnchorInfo> _anchorInfo;
  bool _isAnchor = false;

 protected:
  // What every layout has: number and name below one path, the counts of players below another.
  RoomInfoItem(Node* root, const std::string& base, const std::string& counts);
};

// One social room.
class CarnivalRoomInfo : public RoomInfoItem {
 public:
  explicit CarnivalRoomInfo(Node* root) : RoomInfoItem(root, "", "") {}
  void SetInfo(std::shared_ptr<Qm::PacketRoomInfo> info) override;
};
