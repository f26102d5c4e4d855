#pragma once
#include "client/config/data_manager.hpp"
#include "client/ui/lists/table_view.hpp"
#include "client/ui/ui_window.hpp"
#include "engine/base/held.hpp"
#include "engine/widgets/widgets.hpp"

// The player's invitation code, and the rewards for inviting others.
class ListNaiveBoyWindow : public UIWindow {
 public:
  struct DataDef {
    Held<Qm::InviteTaskInfo> _info;  // none when the table lacks the task
    int _curvalue = 0;
  };

  void OnInit() override;
  void OnDestroy() override;
  void OnOpen(Args pars) override;
  void OnClose() override;
  void setMsg();
  void setData(bool keepPosition);
  void setCell(TableView::ElementBase* cell);
  void onInfoRes(const Bytes& stream);
  void onGetRes(const Bytes& stream);
  void onCloseClick(Node* go);
  void onCopyClick(Node* go);
  void onShareInviteClick(Node* go);
  void onInviteResClick(Node* go);

  Ref<Label> _myinviteCodelab;
  std::vector<std::shared_ptr<DataDef>> _inviteTaskInfos;

 private:
  Held<TableView::ScrollList> _table;
  bool hasTasks = false;
};

// A poster with the invitation code. Opened with [true] for a built-in picture, with [false, a snapshot], or
// with nothing to capture the screen; drawn and shared in Lua (content/scripts/social/poster.lua).
class InviteNaiveBoyWindow : public UIWindow {
 public:
  void OnInit() override;
  void OnDestroy() override;
  void OnOpen(Args pars) override;
  void OnClose() override;
  void onCloseClick(Node* go);
  void setRandomBg();
  void TakePhoto();
  Routine work();
  void UpFinish(std::string url);

  Ref<Widget> _mask;
  Ref<Image> _bg, _bg2;
  Ref<Label> _mycodelab;
  bool _randombg = true;
  int _cnt = 0;
};
