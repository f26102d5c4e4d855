#pragma once
#include "client/model/mail/email_manager.hpp"
#include "client/ui/lists/reading_place.hpp"
#include "client/ui/ui_window.hpp"

// The mailbox: system letters in one tab, players' letters in the other.
class Email : public UIWindow {
 public:
  static constexpr int kSystemTab = 1, kPlayerTab = 2;
  int tabIdx = kSystemTab;
  std::vector<Ref<Node>> m_InBoxGoList;
  Ref<Node> curTabGo;

  void OnInit() override;
  void OnOpen(Args pars) override;
  void OnClose() override;

  void InitUI();
  void OnShowPlayerEmail(Node* go);  // shows system letters, despite its name
  void OnShowSysEmail(Node* go);     // shows players' letters
  void OnClickCloseEmail(Node* go);
  void OnClickReadEmail(Node* go);
  void OnClioseEmail(bool b);
  void onEmailListRes(const Bytes& ms);
  void FillEmailList(int tab);
  void FillInBoxEmailItemInfo(Node* item, EmailManager::Note note);
  void DistoryCloneGo();
  std::string LeftDelTime(int sec);
  std::string EmailSendTime(int sec);

 private:
  void SelectTab(int tab);
  void RememberScrollPosition();
  std::optional<SavedScrollPosition> readingPlace;  // restored with the next list
  bool isKnown = false;                             // letters received since opening
  bool opensNewLetters = false;                     // opens the tab with new letters, if no tab was requested
};
