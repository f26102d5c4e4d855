#pragma once
#include "client/model/couples/lovers_tree_mgr.hpp"
#include "client/ui/lists/table_view.hpp"
#include "client/ui/ui_window.hpp"

// Writes a love letter, and stays until the server has answered. Opened with [the reader].
class ConfessReCheckWindow : public UIWindow {
 public:
  void OnInit() override;
  void OnOpen(Args pars) override;
  void onCloseClick();
  void onOKClick();
  void onOK2Click();

  int _usersn = 0;

 private:
  void Send(int type);
  bool isSent = false;
};

// Two have become lovers. Opened with [the news]; closes by itself.
class ConfessOKJumpWindow : public UIWindow {
 public:
  void OnOpen(Args pars) override;
  void cbClose(Args pars);
};

// A love letter, and the reader's choices.
class LetterWindow : public UIWindow {
 public:
  void OnInfoClick();
  void OnRefuseClick();
  void OnAgreeClick();

 protected:
  virtual void OnAnswered() {}
  void ShowLetter(const std::string& sheet, int usersn, const std::string& nick, const std::string& text,
                  int type);
  Ref<Image> tex1, tex2;  // of a plain letter and of a fine one
  int sender = 0;

 private:
  void Answer(bool accept);
};

// The letter that a rose has brought. Opened with [sender, nick, text, kind].
class RecvConfessionWindow : public LetterWindow {
 public:
  void OnOpen(Args pars) override;
  void OnCloseClick1();
  void onReplyRes(const Bytes& ms);  // for scripts that listen to it: leads to the tree after a yes

 protected:
  void OnAnswered() override { OnCloseClick1(); }
};

// All letters that wait for an answer, and the one that is read.
class MyRecvLoveLetter : public LetterWindow {
 public:
  // Its list's parameters are the letters and the tap.
  class ElementLoveLetter : public TableView::ElementBase {
   public:
    using Click = Callback<void(std::shared_ptr<Qm::ConfessInfo>)>;
    void setObject(Node* o) override;
    void update() override;
    void reset() override;
    void OnBgClick();

   private:
    Held<Qm::ConfessInfo> _curConfessInfo;
  };

  void OnInit() override;
  void OnOpen(Args pars) override;
  void OnClose() override;
  void OnCloseClick();
  void OnCloseClick1();
  void OnDelClick();
  void OnConfessClick(std::shared_ptr<Qm::ConfessInfo> letter);
  void SendConfessInfoReq();
  void OnConfessListRes(const Bytes& ms);
  void onReplyRes(const Bytes& ms);

 private:
  void Fill();
  LoversTreeMgr::Letters letters;
  Held<TableView::TableScrollView<ElementLoveLetter>> list;
};
