#pragma once
#include "client/ui/widgets/moving_panels.hpp"

// The panel with the player's own couple. The scripts fill it.
class CoupleInfoWindow : public MoveInterface {
 public:
  CoupleInfoWindow(Node* go, ChatInfo::ChatWindowUpdate* update);
  void regionMsg();
  void unRegionMsg();
  void Destroy() override;
  void OnOpen() override;
  void OnClose() override;
  void OnRefresh() override;
  void beginMoveWork() override;
  void endMoveWork() override;
  void setUI();
  void ShowStatement(std::string words);  // those of the two, unless the player is writing others
  void setSendReqButtonTxt();
  void setLetterNum();
  void onCoupleChange(Args pars);
  void onRingClick();
  void onSendReqClick();
  void onTipClick();
  void onMyLetterClick();
  void onSingleDogClick(Node* go);
  void GoRankWindowClick();
  void onStatementChange();
  void onStatementSubmit();  // with Return, or when the panel goes

 private:
  std::string shownWords;  // before the player has changed them
};
