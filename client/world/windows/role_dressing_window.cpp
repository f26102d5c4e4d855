/*
 * Lets the player try an item on with the board window as a preview, which is reopened in its
 * dressing layout. Boards that were open are closed first and remembered in boardWasOpen and
 * shownCouple; the back button, not OnClose, brings one of them back. Taps on variants go through
 * dressing, which changes the clothes in the FittingRoom and then marks the cells again.
 */
#include "client/world/windows/role_dressing_window.hpp"

#include "client/core/client_msg_dispatcher.hpp"
#include "client/core/path_manager.hpp"
#include "client/model/items/item_data_manager.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/pieces/item_picture.hpp"
#include "client/ui/lists/short_list.hpp"
#include "client/ui/ui_manager.hpp"
#include "client/world/avatar/fitting_room.hpp"
#include "engine/objects/world.hpp"

CLASS(RoleDressingItem, ChildWindow);
CONSTRUCTOR(RoleDressingItem, Node*);
CLASS(RoleDressingWindow, UIWindow);
MAY_BE_NONE(RoleDressingWindow, dressing, cell);

namespace {

constexpr int kPreviewOrder = 63, kDressingOrder = 66;  // camera orders of the preview, above windows
constexpr int kAvatarPart = 0;
constexpr const char* kCouple = "CoupleBoardWindow";

}  // namespace

RoleDressingItem::RoleDressingItem(Node* object) : ChildWindow(object) {}

void RoleDressingItem::SetData(std::shared_ptr<Item> value) {
  SCRIPTED(RoleDressingItem, SetData, value);
  item = value;
  auto image = GetChildComponent<Image>("tex_item");
  ItemPicture::Show(image, item);
  image->MakePixelPerfect();
  image->node->SetLocalScale(Vector3(0.8f));
}
void RoleDressingItem::setCorner(bool isShow) {
  SCRIPTED(RoleDressingItem, setCorner, isShow);
  GetChild("spr_on")->SetActive(isShow);
}

void RoleDressingWindow::OnOpen(Args pars) {
  SCRIPTED(RoleDressingWindow, OnOpen, pars);
  OnTap("Mask/TopLeft/Return", {this, &RoleDressingWindow::onBtnBackClicked});
  // Anything but an item in first place counts as none: nothing is put on, the variants are hidden
  // and the preview is widened.
  auto item =
      pars.size() > 0 && pars[0].Is<std::shared_ptr<Item>>() ? pars.Get<std::shared_ptr<Item>>(0) : nullptr;
  const auto board = Qm::UIManager::GetWindow("RoleBoardWindow");
  // Noted before the board is closed and reopened below; later the answer would be about the
  // preview.
  boardWasOpen = board && board->IsOpen();
  if (boardWasOpen) Qm::UIManager::CloseWindow("RoleBoardWindow", true);
  const auto couple = Qm::UIManager::GetWindow(kCouple);  // the couple's board uses the same camera
  shownCouple = couple && couple->IsOpen() ? std::optional(couple->param) : std::nullopt;
  if (shownCouple) Qm::UIManager::CloseWindow(kCouple, true);
  // The 2 is the board's dressing layout, which opens DragRoleBoard2Window. ShowItemGroup may need
  // that window, so it must come after this.
  Qm::UIManager::OpenWindow("RoleBoardWindow", {RoleManager::Instance().SelfData(), 2});
  // There is no cell to mark yet; ShowItemGroup fills the cells afterwards and marks them itself.
  if (item) dressing(item, nullptr);
  const auto cameraNode = World::Find("RoleCamera/Camera");
  camera = cameraNode ? cameraNode->Get<Camera>() : nullptr;
  if (camera) camera->order = kDressingOrder;
  GetChild("Mask/Right")->SetActive(item && item->Group > 0);
  ShowItemGroup(item ? item->Group : 0);
}

// Rides with wings and sails need the room that other items use for their variants.
void RoleDressingWindow::WidenPreview() {
  const Ref<UIWindow> frame = Qm::UIManager::GetWindow("DragRoleBoard2Window");
  // The viewport was given this very node as its corner, so the node is moved instead of handing
  // over another.
  frame->GetChild("Mask/BottomRightPos")->SetPosition(frame->GetChild("Mask/BottomRightPos2")->Position());
  frame->GetChild("Mask/DragPanel")->SetLocalPosition({0, -30, 0});
}

void RoleDressingWindow::ShowItemGroup(int group) {
  if (group < 1) return WidenPreview();
  FillRows(
      GetChild("Mask/Right/Item"), cells, ItemDataManager::Instance().GetGroupItems(group),
      [this](RoleDressingItem& cell, auto& item, int i) {
        cell.m_Root->name = Format("item_{0}", i);
        cell.GetButton()->onClick.Set({this, &RoleDressingWindow::onGroupItemClicked});
        cell.SetData(item);
      },
      GetChild("Mask/Right/Items/View/Grid"));
  MarkWornItems();
}

// Marks the worn variants anew, since they replace each other.
void RoleDressingWindow::MarkWornItems() {
  for (auto& cell : cells)
    if (auto item = cell->Data(); item->Type == kAvatarPart) cell->setCorner(FittingRoom::Wears(item));
}

void RoleDressingWindow::onGroupItemClicked() {
  SCRIPTED(RoleDressingWindow, onGroupItemClicked);
  // The handler gets no arguments, so the tapped cell is found by its button.
  for (auto& cell : cells)
    if (cell->GetButton() == Button::Current()) return dressing(cell->Data(), cell.get());
}

void RoleDressingWindow::dressing(std::shared_ptr<Item> item, RoleDressingItem* cell) {
  SCRIPTED(RoleDressingWindow, dressing, item, cell);
  // A worn avatar part is taken off by a second tap, while items of other types are put on each
  // time.
  if (item->Type == kAvatarPart && FittingRoom::Wears(item))
    FittingRoom::TakeOff(item);
  else
    FittingRoom::PutOn(item, true);
  if (cell) MarkWornItems();
}

void RoleDressingWindow::OnClose() {
  SCRIPTED(RoleDressingWindow, OnClose);
  if (camera) camera->order = kPreviewOrder;
  Qm::UIManager::CloseWindow("RoleBoardWindow", true);
}

bool RoleDressingWindow::PostponeCoupleBoard(const Args& couple) {
  // False tells the caller to open the couple's board itself. Otherwise its arguments replace
  // those remembered before, so the latest couple is shown on return.
  const auto tryOn = Qm::UIManager::GetWindow<RoleDressingWindow>();
  if (!tryOn || !tryOn->IsOpen()) return false;
  tryOn->shownCouple = couple;
  return true;
}

void RoleDressingWindow::onBtnBackClicked() {
  SCRIPTED(RoleDressingWindow, onBtnBackClicked);
  // Taken out before closing, so that a later return can't open the same couple again. This window
  // closes before the couple's board opens, because PostponeCoupleBoard holds that board back
  // while this one is open.
  const auto couple = std::exchange(shownCouple, std::nullopt);
  Qm::UIManager::CloseWindow(Name(), true);
  if (couple) Qm::UIManager::OpenWindow(kCouple, *couple);
  // The couple's board goes before the player's own, and at most one of them returns.
  if (couple || !boardWasOpen) return;
  auto self = RoleManager::Instance().SelfData();
  const auto lottery = Qm::UIManager::GetWindow("LotteryWindow");
  bool isLottery = lottery && lottery->IsOpen();
  Qm::UIManager::OpenWindow(
      "RoleBoardWindow", {isLottery ? RoleData::CreateFormGender(self->Gender, self->DefaultAvatar) : self});
  ClientMsgDispatcher::Instance().Dispatch(MH_LotteryTryOn, MA_TryOnLottery, {});
  // Has to follow the opening above: without a layout argument the board opens
  // DragRoleBoardWindow, which starts to listen for this message in its OnOpen.
  ClientMsgDispatcher::Instance().Dispatch(MH_ShowLotteryTaiZi, MA_ShowLotteryTaiZi, {true});
}
