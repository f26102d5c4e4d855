#pragma once
#include "client/model/couples/lovers_tree_mgr.hpp"
#include "client/ui/lists/table_view.hpp"
#include "client/ui/ui_window.hpp"

// Writes a love letter, and stays open until the server answers. Opened with [recipient].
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

// Announces a new couple. Opened with [text]; closes by itself.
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
  Ref<Image> tex1, tex2;  // plain letter, fine letter
  int sender = 0;

 private:
  void Answer(bool accept);
};

// A letter delivered by a rose. Opened with [sender, nick, text, kind].
class RecvConfessionWindow : public LetterWindow {
 public:
  void OnOpen(Args pars) override;
  void OnCloseClick1();
  void onReplyRes(const Bytes& ms);  // for scripts: opens the tree after an acceptance

 protected:
  void OnAnswered() override { OnCloseClick1(); }
};

// Lists unanswered letters, and shows the selected one.
class MyRecvLoveLetter : public LetterWindow {
 public:
  // List parameters: the letters and a tap callback.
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
