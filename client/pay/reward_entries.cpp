/*
 * Fills the rows for VIP privileges and gift items from the data the caller passes in. Both kinds
 * of gift row go through Show, which looks up the item, keeps it in Data and sets count or
 * duration, icon and quality frame. A later tap reads Data, so a row needs its SetData call first.
 */
#include "client/pay/reward_entries.hpp"

#include "client/core/texts.hpp"
#include "client/model/items/item_data_manager.hpp"
#include "client/pieces/item_cell.hpp"
#include "client/pieces/item_picture.hpp"

CLASS(VipWindowDescInfo, ChildWindow);
CONSTRUCTOR(VipWindowDescInfo, Node*);
CLASS(VipWindowItemInfo, ChildWindow);
FIELDS(VipWindowItemInfo, Data, btn);
CONSTRUCTOR(VipWindowItemInfo, Node*);
CLASS(FirstPayItemInfo, VipWindowItemInfo);
CONSTRUCTOR(FirstPayItemInfo, Node*);

namespace {
constexpr float kIconScale = 0.7f;
}

void VipWindowDescInfo::SetData(int index, std::string desc) {
  SCRIPTED(VipWindowDescInfo, SetData, index, desc);
  // The index counts from 0 and the display from 1, so index 0 reads "1".
  GetChildComponent<Label>("lab_index")->SetText(std::to_string(index + 1));
  GetChildComponent<Label>("lab_desc")->SetText(desc);
}

VipWindowItemInfo::VipWindowItemInfo(Node* root) : ChildWindow(root), btn(root->Get<Button>()) {}

void VipWindowItemInfo::SetData(BagData bagData) {
  SCRIPTED(VipWindowItemInfo, SetData, bagData);
  Show(bagData, "Background/frame", kIconScale);
}

void VipWindowItemInfo::Show(BagData thing, const char* frame, float scale) {
  // The item is dereferenced on the next line, so the ID has to be one that the manager knows.
  Data = ItemDataManager::Instance().GetItem(thing.ID);
  const bool isTimed = Data->BagType == static_cast<unsigned>(BagType::TIME);
  // For timed items Number is a count of days, with -1 standing for no limit. A timed item with 7
  // shows the days text and no count; any other item with 7 shows "7" and no time.
  const std::string time =
      Format(Helper::GetLanguage(thing.Number == -1 ? Texts::kForEver : Texts::kForDays), thing.Number);
  GetChildComponent<Label>("lab_count")->SetText(isTimed ? "" : std::to_string(thing.Number));
  GetChildComponent<Label>("lab_time")->SetText(isTimed ? time : "");
  auto icon = GetChildComponent<Image>("Background/tex_item");
  ItemPicture::Show(icon, Data);
  icon->node->SetLocalScale(Vector3(scale));
  Helper::SetCommomItemQuality(GetChildComponent<Sprite>(frame), Data->Quality);
}

void VipWindowItemInfo::TryOnOrShowTip() {
  // The callback copies the item's ID, so it does not depend on this row when it runs.
  Helper::OpenRoleDressing(Data, [code = Data->ID] { ItemCell::ShowTip(code); });
}

FirstPayItemInfo::FirstPayItemInfo(Node* root) : VipWindowItemInfo(root) {
  // Replaces the root's button set by the base constructor, because here the tap lands on the
  // background.
  btn = &*GetChildComponent<Button>("Background");
}

void FirstPayItemInfo::SetData(BagData bagData, int index) {
  SCRIPTED(FirstPayItemInfo, SetData, bagData, index);
  constexpr int kMainPrize = 4;
  Show(bagData, "Background", index == kMainPrize ? 1 : kIconScale);
  // Has to follow Show, which picks the frame sprite by quality; without this the button could
  // fall back to its earlier normal sprite.
  btn->SetNormalSprite(btn->node->Need<Sprite>()->SpriteName());  // the frame is the button, too
  GetChildComponent<Label>("lab_name")->SetText(Data->Name);
}
