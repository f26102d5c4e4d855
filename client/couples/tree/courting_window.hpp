#pragma once
#include "client/ui/widgets/moving_panels.hpp"

// The panel between a proposal and the wedding: to wait for the answer, give it, or open the garden.
class CourtingWindow : public MoveInterface {
 public:
  CourtingWindow(Node* go, ChatInfo::ChatWindowUpdate* update);
  void regionMsg();
  void unRegionMsg();
  void Destroy() override;
  void OnOpen() override;
  void OnClose() override;
  void OnRefresh() override;
  void beginMoveWork() override;
  void endMoveWork() override;
  std::uint32_t roomRemainTime();  // seconds for which the garden stays open
  void RemainRoomTick(Value seconds);
  void onCoupleChange(Args pars);
  void onBackClick();
  void onCreateRoomClick();
  void onEnterRoomClick();
  void onOKClick();
  void onNOClick();

 private:
  ChatInfo::Host host;
};
