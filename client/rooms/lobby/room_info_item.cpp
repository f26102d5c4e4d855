/*
 * Binds the widgets of a room cell, fills the anchor layout, and turns a tap into a request to
 * enter. The constructors look up widgets by path, with prefixes that let two differently nested
 * layouts share one lookup. Ordinary rooms are filled by script through SetInfo, while
 * SetAnchorInfo stores its record and sets _isAnchor. OnClick later uses that flag to choose
 * between the two Enter overloads, which are static and so also work without a cell.
 */
#include "client/rooms/lobby/room_info_item.hpp"

#include "client/config/data_manager.hpp"
#include "client/model/player/role_data.hpp"
#include "client/model/rooms/room.hpp"
#include "client/model/session/game_net_handler.hpp"
#include "client/ui/ui_manager.hpp"

CLASS(RoomInfoItem, ChildWindow);
CONSTRUCTOR(RoomInfoItem, Node*);
FIELDS(RoomInfoItem, _baseRoot, _password, _danceRoot, _SingRoot, _anchorRoot, _roomIndex0, _roomIndex1,
       _roomIndex2, _roomIndexbg, _roombg, _teamMode, _topSprite, _roomName, _gameMode, _maleCnt, _femaleCnt,
       _allPlayerCnt, _gameStates, _roomPlayers, _stateObjs);
FIELDS(RoomInfoItem, _anchorRoomState, _anchorIcon, _anchorName, _anchorRoomName, _anchorPopula,
       _anchorRoomPepole, _topEffect, _roomInfo, _anchorInfo, _isAnchor);
CLASS(CarnivalRoomInfo, RoomInfoItem);
CONSTRUCTOR(CarnivalRoomInfo, Node*);

namespace {

constexpr int kStates = 3, kDancers = 4;

// Adds up the points of the levels already completed and the points gained in the current one.
// With units of 100, 200 and 300, a poplevel of 3 and a popexp of 50, the first two units count
// and the result is 350. The sum is kept in 64 bits and clamped at the end, so large values can't
// overflow an int.
int Popularity(const Qm::AnchorInfo& anchor) {
  std::int64_t points = anchor.popexp;
  int level = 1;
  for (int fills : DataManager::Instance()._popularLevelExpDatas->GetUnits())
    if (level++ < anchor.poplevel) points += fills;
  return ClampToInt(points);
}

}  // namespace

// The prefixes are joined to the names as they are, so a non-empty one must end in a slash:
// "Base/" gives "Base/LabelName", and an empty one gives "LabelName" directly under the root.
RoomInfoItem::RoomInfoItem(Node* root, const std::string& base, const std::string& counts)
    : ChildWindow(root) {
  _roombg = root->Get<Sprite>();
  _roomIndex0 = GetChildComponent<Sprite>(base + "SpriteIndex0");
  _roomIndex1 = GetChildComponent<Sprite>(base + "SpriteIndex1");
  _roomIndex2 = GetChildComponent<Sprite>(base + "SpriteIndex2");
  _roomIndexbg = GetChildComponent<Sprite>(base + "SpriteIndexBg");
  _roomName = GetChildComponent<Label>(base + "LabelName");
  _password = GetChild(base + "SpriteLock");
  _maleCnt = GetChildComponent<Label>(counts + "LabelMale");
  _femaleCnt = GetChildComponent<Label>(counts + "LabelFemale");
  _allPlayerCnt = GetChildComponent<Label>(counts + "LabelAll");
  _topSprite = GetChildComponent<Sprite>("TopSprite");
  _topEffect = GetChildComponent<EffectTarget>("TopSprite/TopEffect");
  Listener::Get(root)->onClick.Set({this, &RoomInfoItem::OnClick});
}

RoomInfoItem::RoomInfoItem(Node* root) : RoomInfoItem(root, "Base/", "Sing/") {
  _baseRoot = GetChild("Base");
  _danceRoot = GetChild("Dance");
  _SingRoot = GetChild("Sing");
  _anchorRoot = GetChild("Anchor");
  _gameMode = GetChildComponent<Label>("Dance/LabelMode");
  _teamMode = GetChildComponent<Sprite>("Dance/SpriteTeamMode");
  for (int i = 0; i < kStates; ++i) {
    _gameStates.emplace_back() = GetChildComponent<Label>(Format("Dance/LabelState{0}", i));
    _stateObjs.emplace_back() = GetChild(Format("Sing/LabelState{0}", i));
  }
  // The sprites are numbered from 1 but the vector from 0, so SpriteP1 is _roomPlayers[0].
  for (int i = 1; i <= kDancers; ++i)
    _roomPlayers.emplace_back() = GetChildComponent<Sprite>(Format("Dance/SpriteP{0}", i));
  _anchorIcon = GetChildComponent<Image>("Anchor/IconHead");
  _anchorName = GetChildComponent<Label>("Anchor/LabelName");
  _anchorRoomName = GetChildComponent<Label>("Anchor/LabelRoomName");
  _anchorPopula = GetChildComponent<Label>("Anchor/LabePopula");
  _anchorRoomPepole = GetChildComponent<Label>("Anchor/LabelAll");
  // The order matters: SetAnchorInfo shows entry 0 while ismaster is set and entry 1 otherwise.
  for (auto* state : {"Anchor/LabelState0", "Anchor/LabelState1"})
    _anchorRoomState.emplace_back() = GetChild(state);
}

void RoomInfoItem::SetInfo(std::shared_ptr<Qm::PacketRoomInfo> info) {
  SCRIPTED(RoomInfoItem, SetInfo, info);
}

void CarnivalRoomInfo::SetInfo(std::shared_ptr<Qm::PacketRoomInfo> info) {
  SCRIPTED(CarnivalRoomInfo, SetInfo, info);
}

void RoomInfoItem::SetAnchorInfo(std::shared_ptr<Qm::AnchorInfo> info) {
  SCRIPTED(RoomInfoItem, SetAnchorInfo, info);
  // The cell carries several layouts at once, so the parts of the others are switched off before
  // the anchor's is shown.
  for (const Ref<Node>& part : {_danceRoot, _SingRoot, _baseRoot, Ref<Node>(_topSprite->node)})
    part->SetActive(false);
  _anchorRoot->SetActive(true);
  _isAnchor = true;
  _anchorInfo = info;
  RoleData::GetHeadIcon(info->usersn, _anchorIcon.get(), info->icon, info->head_url, info->head_md5);
  _anchorName->SetText(info->roomname);
  _anchorRoomName->SetText(info->realroomname);
  _anchorPopula->SetText(std::to_string(Popularity(*info)));
  // The anchor isn't counted among the users, and one place is taken off the maximum: 11 users of
  // 51 with ismaster set read "10/50".
  _anchorRoomPepole->SetText(Format("{0}/{1}", info->curuser - info->ismaster, info->maxuser - 1));
  _anchorRoomState.at(0)->SetActive(info->ismaster);
  _anchorRoomState.at(1)->SetActive(!info->ismaster);
}

void RoomInfoItem::OnClick(Node* go) {
  SCRIPTED(RoomInfoItem, OnClick, go);
  // An anchor record takes precedence. A cell that has neither record yet ignores the tap.
  if (_isAnchor)
    Enter(_anchorInfo);
  else if (_roomInfo)
    Enter(*_roomInfo);
}

void RoomInfoItem::Enter(const Qm::PacketRoomInfo& room) {
  const int kind = static_cast<int>(room.roomkind);
  // A non-empty passwdstr marks a locked room and selects the overload with the extra flag. Both
  // calls pass on the room's kind and song.
  if (room.passwdstr.empty())
    GameNetHandler::EnterRoomReq(room.roomno, "", kind, room.musicid);
  else
    GameNetHandler::EnterRoomReq(room.roomno, room.passwdstr, true, kind, room.musicid);
}

void RoomInfoItem::Enter(std::shared_ptr<Qm::AnchorInfo> anchor) {
  // Stored before the window opens, so that its opening code already finds the new value.
  if (anchor) Room::anchorsn = anchor->usersn;
  Qm::UIManager::OpenWindow("EnterAnchorRoomWindow", {anchor});
}

Color RoomInfoItem::ConverStr2Color(std::string s) {
  SCRIPTED_STATIC(RoomInfoItem, ConverStr2Color, s);
  // Reads two hex digits at the given offset and scales them to 0..1. "ff8000" gives 1, about 0.5
  // and 0, and an alpha of 1 because nothing stands at offset 6. A pair that isn't valid hex also
  // counts as 255.
  auto channel = [digits = Trim(s)](std::size_t at) {
    constexpr int kFull = 255;
    auto value = digits.size() >= at + 2 ? ToNumber<int>(digits.substr(at, 2), 16) : std::nullopt;
    return static_cast<float>(value.value_or(kFull)) / kFull;
  };
  return {channel(0), channel(2), channel(4), channel(6)};
}
