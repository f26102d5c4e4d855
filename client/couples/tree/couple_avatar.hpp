#pragma once
#include "client/model/couples/lovers_tree_mgr.hpp"
#include "client/ui/child_window.hpp"

// Which couple stands below the lovers' tree, with its name and menu around it. The panels beside it choose.
// While the ranking is open, its own couple stands there, and the choice waits.
class CoupleAvatar : public ChildWindow {
 public:
  explicit CoupleAvatar(Node* root);
  ~CoupleAvatar() override;
  static void selectCoupleId(int id);  // 0: nobody
  static int getSelectCoupleId();
  void setCoupleId(int id);
  void sendMsg(int id);
  void onCoupleInfoRes(const Bytes& ms);
  void Destroy() override;

  std::map<int, LoversTreeMgr::Couple> _coupleInfos;  // those that are known, by their numbers

 private:
  void Show(LoversTreeMgr::Couple couple);  // none empties the lawn
  void GiveWay(Args news);

  static inline CoupleAvatar* live = nullptr;
  int _curcoupleid = 0;
  bool givesWay = false;
};
