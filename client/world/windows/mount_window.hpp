#pragma once
#include "client/model/items/bag_data_manager.hpp"
#include "client/ui/child_window.hpp"
#include "client/ui/ui_window.hpp"
#include "engine/base/held.hpp"
#include "engine/widgets/widgets.hpp"

// One ride of the player: a tap mounts or dismounts it.
class MountWindowItemInfo : public ChildWindow {
 public:
  explicit MountWindowItemInfo(Node* object);
  BagData bagData;
  Held<Item> item;
  void SetData(Args pars);  // [BagData]
  void onClick();
};

// The player's rides, listed by scripts.
class MountWindow : public UIWindow {
 public:
  std::vector<BagData> bagDatas;
  void OnInit() override;
  void OnDestroy() override;
  void OnOpen(Args pars) override;
  void callbackWinTwn(Args pars);
  void callbackClose(Args pars);
  void showWin();
  void onBtnCloseClicked();
  void closeWin();
  void OnBtnSettingClicked();
  void OnBtnGoShopClicked();
  MountWindowItemInfo* AddItem(Node* cell);

 private:
  std::vector<std::unique_ptr<MountWindowItemInfo>> cells;
};

// Settings for invitations to ride and requests to ride along. Sent to the server by the close button.
class MountSetting : public UIWindow {
 public:
  void OnInit() override;
  void OnDestroy() override;
  void OnOpen(Args pars) override;
  void OnClose() override;
  void InitUI();
  void OnCloseSysSet(Node* go);

 private:
  Ref<Toggle> RefuseInvite, RefuseRequire;
};
