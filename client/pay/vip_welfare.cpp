/*
 * Shows the gift that belongs to the player's VIP level and lists what is in it. Opening stores
 * the level, writes it into the heading and then fills the rows from it, so the level has to be
 * known first. A gift that is a box is replaced by its contents, and each row gets a picture, a
 * name and an amount worded by the kind of item. Closing returns through the window manager.
 */
#include "client/core/spans.hpp"
#include "client/core/texts.hpp"
#include "client/model/items/item_data_manager.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/pieces/item_picture.hpp"
#include "client/protocol/enums.hpp"
#include "client/ui/lists/short_list.hpp"
#include "client/ui/overlay/top_ui.hpp"

// The daily VIP gift.
class VipWelfare : public UIWindow {
 public:
  void OnOpen(Args pars) override;
  void FillReward();
  void FillItemTexture(Image* texture, std::shared_ptr<Item> item);
  std::string FillRewardNum(std::shared_ptr<Item> item, int num);
  void OnCloseUI(Node* go);
  void OnGotReward(Node* go);  // implemented in Lua

  int vipLv = 0;

 private:
  // Row nodes handed to FillRows together with the template row, kept as a member so that they
  // outlast one call of FillReward.
  std::vector<Ref<Node>> rewards;
};
CLASS(VipWelfare, UIWindow);
FIELDS(VipWelfare, vipLv);

void VipWelfare::OnOpen(Args pars) {
  SCRIPTED(VipWelfare, OnOpen, pars);
  constexpr int kForLevel = 2051;
  OnTap("Mask/Sprite/btnClose", {this, &VipWelfare::OnCloseUI});
  OnTap("Mask/Sprite/btnEnsure", {this, &VipWelfare::OnGotReward});
  vipLv = RoleManager::Instance().SelfData()->VIPLevel;
  GetChildComponent<Label>("Mask/Sprite/redList/Label")
      ->SetText(Format(Helper::GetLanguage(kForLevel), vipLv));
  FillReward();
  TopUI::Instance().HideHorseLamp();
  TopUI::Instance().HideAll();
}

void VipWelfare::FillReward() {
  SCRIPTED(VipWelfare, FillReward);
  auto& catalogue = ItemDataManager::Instance();
  int code = 0, count = 0;
  Helper::GetVipWelfareReward(vipLv, code, count);
  std::vector<std::pair<int, int>> things{{code, count}};
  // Players see what a box holds instead of the box: sub-items {A, B} with amounts {1, 3} become
  // the rows A, 1 and B, 3. The two lists run in parallel, and at() throws if an item has no
  // amount.
  if (auto box = catalogue.GetItem(code); box->Type == static_cast<int>(Qm::BIGTYPE::BIGTYPE_BOX)) {
    things.clear();
    for (std::size_t i = 0; i < box->SubItems.size(); ++i)
      things.emplace_back(box->SubItems[i], box->SubItemNums.at(i));
  }
  FillRows(GetChild("Mask/Sprite/Board/DragablePanel/Grid/RewardItem1"), rewards, things,
           [&](Node* entry, auto& thing) {
             auto item = catalogue.GetItem(thing.first);
             FillItemTexture(entry->Need("background/Icon")->Need<Image>(), item);
             entry->Need("background/numLab")
                 ->Need<Label>()
                 ->SetText(item->Name + "\n" + FillRewardNum(item, thing.second));
           });
}

void VipWelfare::FillItemTexture(Image* texture, std::shared_ptr<Item> item) {
  SCRIPTED(VipWelfare, FillItemTexture, texture, item);
  ItemPicture::Show(texture, item);
  texture->node->SetLocalScale({0.8f, 0.8f, 1});
}

// Words the amount by bag type: 5 of a counted item gives "X5", while a timed item gives its
// number of days, or the text for "for ever" when the number is -1.
std::string VipWelfare::FillRewardNum(std::shared_ptr<Item> item, int num) {
  SCRIPTED(VipWelfare, FillRewardNum, item, num);
  switch (static_cast<BagType>(item->BagType)) {
    case BagType::NUM:
      return "X" + std::to_string(num);
    case BagType::TIME:
      return num == -1 ? Helper::GetLanguage(Texts::kForEver) : std::to_string(num) + Spans::DayOrDays(num);
  }
  // Other bag types have no amount, so their row shows the name followed by an empty line.
  return {};
}

void VipWelfare::OnCloseUI(Node* go) {
  SCRIPTED(VipWelfare, OnCloseUI, go);
  Qm::UIManager::ReturnOpenWindow();
}

void VipWelfare::OnGotReward(Node* go) { SCRIPTED(VipWelfare, OnGotReward, go); }
