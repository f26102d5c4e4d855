#pragma once
#include "client/rooms/lobby/room_info_item.hpp"
#include "client/ui/ui_window.hpp"

// A lobby: the rooms of one kind in the player's channel, updated by server pushes, with buttons to create,
// search and quickly join one.
class HallWindow : public UIWindow {
 public:
  void OnInit() override;
  void OnOpen(Args pars) override;  // in Lua, which finds the widgets
  void OnClose() override;
  bool OnUpdate(float seconds) override;
  virtual void RefreshRooms(bool forcezere);  // `forcezere` scrolls to the top

  void GetRoomListReq(Qm::ROOMKIND roomkind);
  void GetAchorRoomListReq();
  void SetInLobbyReq(bool inLobby);
  void GetRoomListRes(const Bytes& ms);
  void GetRoomUpdateRes(const Bytes& ms);
  void GetRoomDeleteRes(const Bytes& ms);
  void GetAchorRoomListRes(const Bytes& ms);
  void CreateRoomRes(const Bytes& ms);
  void UpdateRoom(std::shared_ptr<Qm::PacketRoomInfo> room);
  void DeleteRoom(int roomno);
  void RefreshAchorRoomlist(std::vector<std::shared_ptr<Qm::AnchorInfo>> list);
  void WaitRefeshFinish(Args pars);

  void OnReconnect(Args pars);
  void OnSearchRoom(Args pars);     // [number]
  void OnFastJoinEnter(Args pars);  // [game mode]; multiples of 100: all modes of a family

  void OnClickRetrun();
  void OnClickCreate();
  void OnClickSearch();
  void OnClickFastJoin();
  void OnClickMyRoom();
  void OnClickMenu();
  void OnClickPlayers();
  void OnClickDanceMovie();
  void OnRoomTopClicked();
  void OnSelectToggleWating();
  void OnSelectToggleMode();
  void OnSelectKTVToggle();
  void OnSelectAnchorToggle();

  Ref<Label> _title, _labChanel, _labelTopTime;
  std::vector<Ref<Toggle>> _toggleModle;  // all modes, then each
  Ref<Toggle> _toggleWaiting, _toggleKTV, _toggleAnchor;
  Ref<Grid> _grid;
  Ref<ScrollView> _scrollview;
  Ref<Node> _roomInfoPfb, _taskRedDot, _FastJoin, _myRoom, _spriteTopTime;
  Ref<Button> _btnTop;
  Ref<Sprite> _btnTopSprite;
  float _topTimeShowTime = 0;
  bool _isShowTopTime = false;  // shows how long the player's room is on top

  Qm::ROOMKIND _roomkind{};
  Qm::GAMEMODE _gamemode = Qm::GAMEMODE::GAMEMODE_ALL;
  std::vector<std::shared_ptr<Qm::PacketRoomInfo>> _roomInfoDatas;  // in the server's order
  std::vector<std::shared_ptr<RoomInfoItem>> _roomInfos;            // created on demand, and reused
  bool _waitRefesh = false, _needRefesh = false;                    // batches pushes, twice a second
  static inline bool playerlistopen = false;

 protected:
  virtual std::shared_ptr<RoomInfoItem> NewCell(Node* root) { return std::make_shared<RoomInfoItem>(root); }
  void Show(std::size_t cell, const std::shared_ptr<Qm::PacketRoomInfo>& room);
  void FinishRefresh();

 private:
  RoomInfoItem& Cell(std::size_t index);
  void ArrangeCells(std::size_t used);
  void RefreshSoon();
  void FillCellsInSight();
  Routine FillCellsEachFrame();
  bool isKnown = false;  // a list has arrived
  bool fills = false;
};

class SingHallWindow : public HallWindow {
 public:
  void OnInit() override;
};

class DanceHallWindow : public HallWindow {
 public:
  void OnInit() override;
};

// The social rooms, without filters.
class CarnivalHallWindow : public HallWindow {
 public:
  void OnInit() override;
  void OnOpen(Args pars) override;
  void OnClose() override;
  void RefreshRooms(bool forcezere) override;

 private:
  std::shared_ptr<RoomInfoItem> NewCell(Node* root) override {
    return std::make_shared<CarnivalRoomInfo>(root);
  }
};
