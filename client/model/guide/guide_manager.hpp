#pragma once
#include "client/net/ears.hpp"

class Node;
class Template;
namespace Qm {
struct NoviceGuide;
}

ENUM(GuideType, GT_Choose, GT_Dialog, GT_Finger, GT_Arrow, GT_Empty);

// Leads a newcomer through the steps of the table NoviceGuide, and tells the server which units are finished.
// The scripts say when a unit may begin (MA_GuideActive); windows and arrows show a step and report the
// answer (MA_GuideNext).
class GuideManager : public Singleton<GuideManager>, public Ears {
 public:
  using Step = std::shared_ptr<Qm::NoviceGuide>;
  GuideManager();

  bool IsGuiding();
  bool IsForceGuiding();
  bool CheckCanOpenWindow(std::string winName, std::string& tip);
  void AddGuideConfig(Step guide);
  void ClearGuideConfig();
  void GetGuideInfoReq();
  void UpdateGuideReq(int unit);
  bool GetActiveGuide(Step guide);  // true if its conditions hold
  static bool IsShown(std::string target);

  bool openGuide = true;  // false: the server has switched the guide off
  std::map<int, Step> guideConfigs;
  std::map<int, std::vector<Step>> guideUnits;
  std::vector<int> unfinishForceGuides, unfinishOptionGuides, finishGuides;
  Held<Qm::NoviceGuide> curentGuide;

 private:
  void onGuideInfoRes(const Bytes& ms);
  void onGuideUpdateRes(const Bytes& ms);
  void OnActiveGuide(Args args);
  void ActiveGuide();
  void FinishiGuide();
  void OnTriggerWindow(Args args);
  void WaiteTriggerGuide(Args args);
  void ShowGuideUI();
  void ShowWeakGuide();
  std::shared_ptr<Template> WeakGuidePfb();
  void OnGuideNext(Args args);
  void OnGuideCloseWeak(Args args);
  void WaitCloseWeakGuide(Args args);
  void AppReset(Args args);

  void Watch(Args);      // ends or repairs stuck steps
  void SkipGuideUnit();  // until the next sign-in or reconnect
  void EndGuide();       // clears the step and its windows
  void CloseGuideWindow();
  void SetMask(bool on);

  std::string openingGuideWindow;
  bool isOpenGuideMaskWindow = false, showNextWeakGuide = false;
  Held<Template> weakGuidePfb;
  Ref<Node> weakGuideGo;
  bool isTriggered = false;
  int failedChecks = 0;
};
