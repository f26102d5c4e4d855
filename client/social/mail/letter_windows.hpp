#pragma once
#include "client/model/mail/email_manager.hpp"
#include "client/model/session/awaited_answer.hpp"
#include "client/ui/ui_window.hpp"
#include "engine/base/held.hpp"

// What both reading windows are: opened with [the letter's number, a callback for the mailbox], they ask for
// its text.
class ReadingWindow : public UIWindow {
 public:
  int emailId = 0;
  OnBoolChange callback;
  Held<Qm::CS_PacketNoteReadRes> readRes;

  void OnOpen(Args pars) override;

 protected:
  static std::string Path(std::string_view child);
  bool TakeAnswer(const Bytes& ms);  // false when it is about another letter
  void ShowWords(std::string_view contentLabel);
};

// A letter without attachments. OK throws it away.
class EmailTextWindow : public ReadingWindow {
 public:
  void OnInit() override;
  void onEmailReadRes(const Bytes& ms);
  void SetBtnStatus();
  void OnClickOk(Node* go);
  void OnClickCloseEmailText(Node* go);
};

// A letter with things in it: to be taken, or to be paid for a friend who asks for them.
class EmailGiftWindow : public ReadingWindow {
 public:
  int needDiamondsNum = 0, needGoldNum = 0;
  Ref<Node> diamonds, gold, DoubleCost, OneCost;

  void OnInit() override;
  void OnOpen(Args pars) override;
  void OnClose() override;

  void onEmailReadRes(const Bytes& ms);
  void FillEmailReward();
  void FillEmailText();
  void FillAskForItem(Node* area);
  std::string GetShowText(std::int64_t num);
  void OnClickCloseEmailText(Node* go);
  void OnClickGoto(Node* go);

  void OnClickSave(Node* go);
  void onEmailRewardSavRes(const Bytes& ms);
  void OnClickAccept(Node* go);
  void ReturnCallBack(bool b);
  void onEmailSendRes(const Bytes& ms);
  void OnClickRefuse(Node* go);
  void onEmailRewardRefuseRes(const Bytes& ms);

  // Given by the scripts
  void CaculateCost();
  void FillEmailItemInfo(Node* rewardGo, int id);

 private:
  bool IsRequest() const;
  bool IsOpenRequest();  // else a tip says why not
  void LeaveSettled();   // the letter is gone
  // Ends the wait for an answer. When that was a yes, the window leaves with the tip.
  bool Settle(Qm::ret_error_code result, int tip);
  AwaitedAnswer awaited{[this](bool isGranted) {
    AwaitedAnswer::Say(isGranted);
    if (isGranted) LeaveSettled();
  }};
};
