#pragma once
#include "client/karaoke/room/sing_lists.hpp"
#include "client/rooms/waiting/room_window.hpp"
#include "engine/base/held.hpp"

// Base of the windows of karaoke and anchors' rooms between songs. Nobody walks there.
class SingRoomWindow : public RoomWindow {
 public:
  void OnInit() override;
  void OnOpen(Args pars) override;
  void UpdateUI() override;

  virtual void OnClickStart() = 0;
  virtual void OnClickSelectSong() = 0;
  void OnClickReturn();
  void OnClickMenu();
  void OnClickPlayerList();
  void OnClickGift();
  void OnClickInvite();
  void OnClickMixer();
  void OnClickItem();
  void SetRoomPosRes(const Bytes& stream);
  void StartGameRes(const Bytes& stream);

  Held<Room> _room;
  Held<SingLists> lists;
  bool _isStart = false;  // a start request is pending

 protected:
  virtual std::string Title() = 0;
  virtual bool MayStart() = 0;
  void StartSong(int song);
};

// For karaoke rooms, where the owner of the first song in the queue sings next.
class SingWattingWindow : public SingRoomWindow {
 public:
  void OnInit() override;
  void OnClickStart() override;
  void OnClickSelectSong() override;
  void OnRoomItemClick();

 private:
  std::string Title() override;
  bool MayStart() override;
};
