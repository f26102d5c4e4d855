#pragma once
#include "client/ui/widgets/moving_panels.hpp"

// The panel with the player's own couple. Filled by scripts.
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
  void ShowStatement(std::string words);  // the couple's motto, unless the player is editing it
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
  void onStatementSubmit();  // on Return, or when the panel closes

 private:
  std::string shownWords;  // motto before the player's edits
};
