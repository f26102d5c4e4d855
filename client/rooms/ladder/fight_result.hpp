#pragma once
#include "client/model/ladder/ladder_mgr.hpp"
#include "client/ui/lists/table_view.hpp"
#include "client/ui/ui_window.hpp"
#include "engine/base/held.hpp"
#include "engine/widgets/widgets.hpp"

class Room;

// The result of a ladder fight, opened with [records]. Its clip's events start the counting of the scores
// and of the player's points.
class DanceGame1v1ResultWindow : public UIWindow {
 public:
  using Record = std::shared_ptr<Qm::PacketRecord>;
  std::vector<Record> _results;
  Held<Qm::PacketSlotUserInfo> _leftdata, _rightdata, _minedata;
  Held<Qm::PacketRecord> _leftPacketRecord, _rightPacketRecord, _minePacketRecord;
  bool _leftescape = false, _rightescape = false;  // quit before the end
  int _mineID = 0, _autoclosesec = 10, _scoreScrollStep = 0;
  Held<Room> _curroom;
  bool _btncloseclick = false;

  void OnInit() override;
  void OnDestroy() override;
  void OnOpen(Args pars) override;
  void OnClose() override;

  void InitLabel();
  void CheckRecordData();
  void CheckLvUp();
  void onAnimFinish(Args args);
  Routine TopNumWalk(Ref<Label> lab, int from, int to);
  void LabScrollEnd(Label* lab);
  Routine AutoCloseDlg();

  void onOKClick();
  void onSaveClick();
  void OnClickShare();
  static void ChangeSceneFinish();  // the window may be gone by then

 private:
  void FindRecords();
  void ShowSide(const std::string& side, const LadderMgr::Fighter& fighter, const Record& own,
                const Record& rivals, bool hasEscaped);
  void ShowPointsChange();
  void ShowWinner();
  void ShowFinalScores();
  void Shake(Args);
  Ref<Label> points, change, leftScore, rightScore;
  bool hasCounted = false;  // counting has ended
};

// Rewards of the ladder's levels and places. Lua fills the list.
class DanceGame1v1FightRankReward : public UIWindow {
 public:
  Ref<Label> _rewardLab;
  std::shared_ptr<TableView::ScrollList> _tableview = std::make_shared<TableView::ScrollList>();
  Ref<Widget> _topcell, _elementcell;

  void OnOpen(Args pars) override;
  void OnClose() override;
  int getHeight(int slot);
  void setData(TableView::ElementBase* cell);
  void onBackClick();
};
