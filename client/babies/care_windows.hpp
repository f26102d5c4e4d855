#pragma once
#include "client/model/items/item.hpp"
#include "client/model/session/awaited_answer.hpp"
#include "client/ui/child_window.hpp"
#include "client/ui/ui_window.hpp"
#include "engine/base/held.hpp"

class CoupleHouse;

// One food or toy: its count with a use button, or its price with a buy button.
class BabyThingInfo : public ChildWindow {
 public:
  explicit BabyThingInfo(Node* row);
  void SetData(Args pars);  // [the item]
  void UpdateData();
  virtual void OnUseClicked() = 0;
  void OnBuyClicked();
  void OnTipsClicked();

  Held<Item> item;

 protected:
  bool IsBabyIdle();  // if false, shows the reason
  template <class Request>
  void Use();
  template <class Answer>
  void HandleUseAnswer(const Bytes& ms);
  AwaitedAnswer use;
};

class BabyFeedItemInfo : public BabyThingInfo {
 public:
  explicit BabyFeedItemInfo(Node* row);
  void OnUseClicked() override;
};

class BabyPlayItemInfo : public BabyThingInfo {
 public:
  explicit BabyPlayItemInfo(Node* row);
  void OnUseClicked() override;

 private:
  int RefusalText(CoupleHouse& house);  // id of a text, or 0
};

// A board of the couple's house that slides in with items for the chosen baby; one board at a time. Closing
// only hides it, and the house shows it again.
class BabyCareWindow : public UIWindow {
 public:
  void OnInit() override;
  void OnOpen(Args pars) override;
  void OnClose() override;
  virtual void showWin();
  void closeWin();
  virtual void onBtnCloseClicked();
  void callbackWinTwn(Args pars);
  void callbackClose(Args pars);
  void UpdateDatas(Args pars);
  using UIWindow::OnRefresh;
  void OnRefresh(Args pars);
  void GetSelfUserInfoRes(const Bytes& stream);
  virtual void OnBabyOut(Args pars);  // [the baby's id]

  std::vector<std::shared_ptr<Item>> items;
  int m_babyid = 0;  // chosen baby

 protected:
  virtual std::vector<std::shared_ptr<Item>> ListedItems() = 0;
  virtual std::unique_ptr<BabyThingInfo> MakeRow(Node* row) = 0;
  virtual void ShowBalance() = 0;
  void SlideOut(float seconds);

 private:
  void SlideIn();
  void UpdateRows();
  std::vector<std::unique_ptr<BabyThingInfo>> itemList;
};

// While the board is open, the house shows only the chosen baby.
class BabyFeedWindow : public BabyCareWindow {
 public:
  void OnClose() override;
  void showWin() override;
  void onBtnCloseClicked() override;
  void OnBabyOut(Args pars) override;

  bool isShow = true;

 private:
  std::vector<std::shared_ptr<Item>> ListedItems() override;
  std::unique_ptr<BabyThingInfo> MakeRow(Node* row) override;
  void ShowBalance() override;
  void EndCloseUp();
};

class BabyPlayWindow : public BabyCareWindow {
 public:
  void showWin() override;
  void onBtnCloseClicked() override;

 private:
  std::vector<std::shared_ptr<Item>> ListedItems() override;
  std::unique_ptr<BabyThingInfo> MakeRow(Node* row) override;
  void ShowBalance() override;
};

// Asks whether to take the baby out. Opened with [OnBoolChange], which is called once, after closing.
class BabyOutConfirmWindow : public UIWindow {
 public:
  void OnOpen(Args pars) override;
  void OnClickOK(Node* button);
  void OnClickCancel(Node* button);

 private:
  void Answer(bool yes);
  OnBoolChange m_CallBack;
  bool m_IsReturn = false;  // true once answered
};
