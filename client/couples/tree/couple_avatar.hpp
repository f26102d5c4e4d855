#pragma once
#include "client/model/couples/lovers_tree_mgr.hpp"
#include "client/ui/child_window.hpp"

// Selects the couple shown below the lovers' tree, with its name and menu. Set by the panels beside it;
// suspended while the ranking is open, which shows its own selection.
class CoupleAvatar : public ChildWindow {
 public:
  explicit CoupleAvatar(Node* root);
  ~CoupleAvatar() override;
  static void selectCoupleId(int id);  // 0: none
  static int getSelectCoupleId();
  void setCoupleId(int id);
  void sendMsg(int id);
  void onCoupleInfoRes(const Bytes& ms);
  void Destroy() override;

  std::map<int, LoversTreeMgr::Couple> _coupleInfos;  // known couples, by id

 private:
  void Show(LoversTreeMgr::Couple couple);  // null: shows nobody
  void OnRankingToggled(Args news);

  static inline CoupleAvatar* live = nullptr;
  int _curcoupleid = 0;
  bool isSuspended = false;
};
