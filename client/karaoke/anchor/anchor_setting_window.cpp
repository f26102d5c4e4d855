/*
 * Moves a price in fixed steps between two configured limits and sends it to the server on
 * confirmation. OnOpen loads the limits and the current price into fields, on which the add and
 * reduce buttons then work locally. Nothing is sent before OnClickOK, and the window then stays
 * open until a fitting answer arrives.
 */
#include "client/core/helper.hpp"
#include "client/model/rooms/room.hpp"
#include "client/protocol/messages/karaoke.hpp"
#include "client/ui/ui_manager.hpp"
#include "engine/widgets/label.hpp"

// The anchor sets the price of a request.
class AnchorSettingWindow : public UIWindow {
 public:
  void OnInit() override;
  void OnOpen(Args pars) override;
  void UpdatePrice();
  void OnClickOK();
  void OnClickAdd();
  void OnClickReduce();
  void OnClickClose();
  void AnchorSetPriceRes(const Bytes& stream);

  Ref<Label> labelpriceRange, labelprice, labeladdPopula;
  int minPrice = 0, maxPrice = 0, pice = 0, picePerPopula = 0;
};

CLASS(AnchorSettingWindow, UIWindow);
FIELDS(AnchorSettingWindow, labelpriceRange, labelprice, labeladdPopula, minPrice, maxPrice, pice,
       picePerPopula);

namespace {
constexpr int kStep = 10, kRange = 478, kPopularity = 479;
}

void AnchorSettingWindow::OnInit() {
  SCRIPTED(AnchorSettingWindow, OnInit);
  // The labels are looked up once here; OnOpen and UpdatePrice write to them, so OnInit has to run
  // first.
  labelpriceRange = GetChildComponent<Label>("LabelMoneyRange");
  labelprice = GetChildComponent<Label>("LabelMoney");
  labeladdPopula = GetChildComponent<Label>("LabelAddPopula");
  OnTap("BtnClose", {this, &AnchorSettingWindow::OnClickClose});
  OnTap("Ensure", {this, &AnchorSettingWindow::OnClickOK});
  OnTap("BtnAdd", {this, &AnchorSettingWindow::OnClickAdd});
  OnTap("BtnReduce", {this, &AnchorSettingWindow::OnClickReduce});
  Listen<Qm::CS_PacketAchorSetPriceRes>({this, &AnchorSettingWindow::AnchorSetPriceRes});
}

void AnchorSettingWindow::OnOpen(Args pars) {
  SCRIPTED(AnchorSettingWindow, OnOpen, pars);
  auto anchor = Room::CurrentRoom() ? Room::CurrentRoom()->anchorInfo : nullptr;
  // Throws before any field or label is changed.
  if (!anchor) throw std::logic_error("the player is in no anchor's room");
  minPrice = Helper::GetGlobalConfig("ANCHOR_COST_limit");
  // The upper limit depends on the anchor's level, so level 3 reads "ANCHOR_COST_3"; the lower
  // limit is the same for all levels.
  maxPrice = Helper::GetGlobalConfig(Format("ANCHOR_COST_{0}", anchor->level));
  picePerPopula = Helper::GetGlobalConfig("SING_MONEY_POPULAR");
  // Steps count from the current price, not from minPrice: a price of 25 goes on to 35 and 45.
  pice = anchor->mcash;
  labelpriceRange->SetText(Format(Helper::GetLanguage(kRange), minPrice, maxPrice));
  UpdatePrice();
}

void AnchorSettingWindow::UpdatePrice() {
  SCRIPTED(AnchorSettingWindow, UpdatePrice);
  labelprice->SetText(std::to_string(pice));
  // Shows the popularity for the chosen price: at a price of 30 and a picePerPopula of 2 it is 60.
  labeladdPopula->SetText(Format(Helper::GetLanguage(kPopularity), pice * picePerPopula));
}

void AnchorSettingWindow::OnClickAdd() {
  SCRIPTED(AnchorSettingWindow, OnClickAdd);
  // A step that would pass the limit is refused whole, not shortened. With a maximum of 100, 90
  // goes to 100, but 95 stays at 95.
  if (pice + kStep > maxPrice) return;
  pice += kStep;
  UpdatePrice();
}

void AnchorSettingWindow::OnClickReduce() {
  SCRIPTED(AnchorSettingWindow, OnClickReduce);
  // The same rule downwards: with a minimum of 10, 20 goes to 10, but 15 stays.
  if (pice - kStep < minPrice) return;
  pice -= kStep;
  UpdatePrice();
}

void AnchorSettingWindow::OnClickOK() {
  SCRIPTED(AnchorSettingWindow, OnClickOK);
  Room::AnchorSetPriceReq(pice);
}

void AnchorSettingWindow::AnchorSetPriceRes(const Bytes& stream) {
  SCRIPTED(AnchorSettingWindow, AnchorSetPriceRes, stream);
  using enum Qm::ret_error_code;
  const auto result = Message::Read<Qm::CS_PacketAchorSetPriceRes>(stream)->res;
  // Both of these results count as done and close the window. After any other result it stays open
  // with the chosen price, so the player can try again.
  if (result == ERROR_NONE || result == ERROR_ANCHOR_SET_PRICE_NOTICE) OnClickClose();
}

void AnchorSettingWindow::OnClickClose() {
  SCRIPTED(AnchorSettingWindow, OnClickClose);
  Qm::UIManager::CloseWindow(Name(), true);
}
