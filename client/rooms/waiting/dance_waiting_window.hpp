/*
 * Adds to RoomWindow what a dance room needs between rounds: handlers for taps and server answers,
 * and the Show methods through which UpdateUI redraws the room.
 */
#pragma once
#include "client/rooms/waiting/room_window.hpp"
#include "engine/base/held.hpp"

class DanceSongData;

// A dance room between rounds: next song, teams, dancing or watching, ready state, start.
class DanceWaitingWindow : public RoomWindow {
 public:
  void OnInit() override;
  void OnOpen(Args pars) override;
  bool OnUpdate(float seconds) override;
  void UpdateUI() override;

  void OnBegin();
  void OnReady();
  void OnCancel();
  void OnWatch();
  void OnEnter();
  void OnTeamRed();
  void OnTeamBlue();
  void OnHostSetting();
  void OnSwitchPlayerSlot();
  void OnPlace(int slot);
  void StartGameRes(const Bytes& stream);
  void GuideSpecialOperation(Args pars);

  // Null if the client doesn't know the room's song; ShowNextRound sets it on each redraw.
  Held<DanceSongData> mSongData;
  bool _isStart = false;  // start requested
  // Real time in seconds of the last accepted tap on Ready, not of every click.
  float _lastClickTime = 0;

 private:
  bool Lists(int slot) override;
  void ShowNextRound();
  void ShowButtons();
  void ShowTeams();
  void ShowSlotPlates();
  void JoinTeam(Qm::TEAMIDX team);
};
