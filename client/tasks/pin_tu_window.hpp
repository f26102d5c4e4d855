/*
 * Declares a jigsaw window with its nodes and the last state received from the server. One answer
 * replaces completeIds, pinTuTaskProgress and curLightCnt together, and everything drawn later is
 * derived from them. Pieces and slots are matched to list entries by position, so the order of the
 * lists matters.
 */
#pragma once
#include "client/config/rows/guilds.hpp"
#include "client/model/session/awaited_answer.hpp"
#include "client/protocol/records/media.hpp"
#include "client/ui/ui_window.hpp"
#include "engine/base/held.hpp"

// The jigsaw: a picture of twelve pieces, and the tasks that light them.
class PinTuWindow : public UIWindow {
 public:
  using Task = std::shared_ptr<Qm::PicTaskInfo>;

  void OnInit() override;
  void OnDestroy() override;
  void OnOpen(Args pars) override;
  bool OnUpdate(float seconds) override;
  void InitElement();
  void FillDesc();
  void FillTargetIcon();
  void RequestPintuInfo();
  void OnPintuInfoRes(const Bytes& ms);
  void UpdatePintuInfo();
  void OnClickLight();
  void RequestGetReward(int taskid);
  void OnGetPintuRewardRes(const Bytes& ms);
  void OnPreviewReward();
  void PreviewPointReward(int giftId);
  void OnClickClose();
  void OnClickCloseTip(Node* go);
  void OnRefreshPinTuTask(Args pars);
  // Both lookups return null when the configuration has no matching task, so callers have to test
  // the result.
  Task GetPinTuInfoByPuznum(int pNum);
  Task GetPinTuInfoByTaskid(int taskId);

  int rewardId = 0, curLightCnt = 0, lightLimitedCnt = 0;
  std::string desc;
  Ref<Grid> grid;
  Ref<Label> labDescItem, labLimitedCount, labFinishCount, labRewardName, labRewardDesc;
  Ref<Button> btnBack, btnPreview;
  std::vector<Ref<Image>> targetIconArr;
  // effectArr holds the same nodes that carry the images of targetIconArr, so hiding one hides the
  // other.
  std::vector<Ref<Node>> maskIconArr, effectArr;
  std::vector<Ref<Button>> btnArr;
  Ref<Node> btnRewardOk, itemTipGo, itemTipBtnGo;
  Held<Qm::PicTaskInfo> curLightInfo;
  std::vector<int> completeIds;
  std::vector<std::shared_ptr<Qm::PicTaskProcess>> pinTuTaskProgress;

 private:
  // A null progress means that the slot has no task and is hidden.
  void ShowTask(Button& button, const Qm::PicTaskProcess* progress);
  std::vector<Ref<Node>> rules;
  std::int64_t nextDay = 0;  // when pieces can be lit again
  AwaitedAnswer lighting;    // pending until the pieces are updated
};
