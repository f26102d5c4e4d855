#pragma once
#include "client/model/mail/email_manager.hpp"
#include "client/model/session/awaited_answer.hpp"
#include "client/ui/ui_window.hpp"
#include "engine/base/held.hpp"

// Base of both letter windows. Opened with [letter id, callback for the mailbox]; requests the letter's text.
class ReadingWindow : public UIWindow {
 public:
  int emailId = 0;
  OnBoolChange callback;
  Held<Qm::CS_PacketNoteReadRes> readRes;

  void OnOpen(Args pars) override;

 protected:
  static std::string Path(std::string_view child);
  bool StoreAnswer(const Bytes& ms);  // false for another letter's answer
  void ShowLetterText(std::string_view contentLabel);
};

// A letter without attachments. OK deletes it.
class EmailTextWindow : public ReadingWindow {
 public:
  void OnInit() override;
  void onEmailReadRes(const Bytes& ms);
  void SetBtnStatus();
  void OnClickOk(Node* go);
  void OnClickCloseEmailText(Node* go);
};

// A letter with items: to take, or to pay for a friend who asks for them.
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

  // Implemented in Lua
  void CaculateCost();
  void FillEmailItemInfo(Node* rewardGo, int id);

 private:
  bool IsGiftRequest() const;
  bool IsUnansweredRequest();  // if not, shows the reason
  void DeleteAndClose();       // deletes the letter
  // Ends the wait for an answer. On success shows the tip and closes the window.
  bool Settle(Qm::ret_error_code result, int tip);
  AwaitedAnswer awaited{[this](bool isGranted) {
    AwaitedAnswer::Say(isGranted);
    if (isGranted) DeleteAndClose();
  }};
};
