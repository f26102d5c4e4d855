#pragma once
#include "client/model/friends/boards.hpp"
#include "client/pieces/payment.hpp"
#include "client/ui/child_window.hpp"
#include "client/ui/ui_window.hpp"
#include "engine/base/held.hpp"
#include "engine/widgets/widgets.hpp"

class Item;

// One board in the chooser, with its price or remaining time.
class PersonalBoardItemInfo : public ChildWindow {
 public:
  explicit PersonalBoardItemInfo(Node* root);
  void SetData(Args pars);  // `pars`: [item]
  void refreshUI();
  void OnClose() override;
  void OnUserInfoUpdate(const Bytes& stream);
  void onClick();
  void OnBtnBuyClicked();
  static std::string GetTimeText(std::uint32_t seconds);

  Ref<Node> gameObject;
  Ref<Button> btn, btnBuy;
  Ref<Label> nameLab, labelOwn, goldcost, diamondcost;
  Ref<Image> iconTex;
  Ref<Sprite> frame, own;
  Held<Item> item;
};

// Lists all boards. A tap previews one on the page behind; OK equips it, or leads to its purchase.
class PersonalBoardSelect : public UIWindow, public Boards {
 public:
  void OnInit() override;
  void OnDestroy() override;
  void OnOpen(Args pars) override;
  void OnSwitchPersonalBoard(Args values);
  void OnBuyPersonalBoard(Args values);
  void OnClickOk();
  void onBtnCloseClicked(Node* go);

  Ref<Node> itemGO, btnClose;
  Ref<Grid> itemView;
  Ref<Button> btnOk;
  std::vector<std::shared_ptr<PersonalBoardItemInfo>> itemList;
  std::vector<std::shared_ptr<Item>> items;
  int currentselectid = 0;
};

// Buys a board for some days or for ever. Opened with [item code].
class PersonalBoardBuy : public UIWindow {
 public:
  void OnInit() override;
  void OnDestroy() override;
  void OnOpen(Args pars) override;
  void OnChangeDays();
  void OnClickOk();
  void onBtnCloseClicked(Node* go);

  Ref<Node> itemGO, btnClose, btnCancel, spriteGold, spriteDiamond;
  Ref<Grid> itemView;
  std::vector<Ref<Toggle>> toggleList;
  Ref<Button> btnOk;
  Ref<Label> labelPrice;
  int itemcode = 0, selectedshopid = 0;

 private:
  Purchase purchase;
};
