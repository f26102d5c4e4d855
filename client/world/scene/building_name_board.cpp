#include "client/world/scene/building_name_board.hpp"

CLASS(BuildingNameBoard, LuaBehaviour);
FIELDS(BuildingNameBoard, label, labelgray, normalbg, specbg, action);
CLASS(NameBoard, LuaBehaviour);
FIELDS(NameBoard, label, button, mAction, Building);

void BuildingNameBoard::SetData(std::string name, UINames ui, bool isvalid) {
  SCRIPTED(BuildingNameBoard, SetData, name, ui, isvalid);
  action = ui;
  label->SetText(name);
  labelgray->SetText(name);
  label->node->SetActive(isvalid);
  labelgray->node->SetActive(!isvalid);
  bool isHall = ui == UINames::DanceHallWindow || ui == UINames::SingHallWindow;
  normalbg->SetActive(!isHall);
  specbg->SetActive(isHall);
  if (!isvalid) Run(ShowLock());
}

Routine BuildingNameBoard::ShowLock() {
  co_await NextFrame();
  auto* sign = labelgray->node->GetInChildren<Sprite>();
  if (!sign) co_return;
  bool isUnbuilt = action == UINames::UnopenWindow;
  sign->SetSprite(isUnbuilt ? "pic_shequ_jianzao" : "pic_yingdao_suo");
  co_await NextFrame();
  sign->MakePixelPerfect();
  sign->node->SetLocalPosition({sign->node->LocalPosition().x, isUnbuilt ? 5 : 2, 0});
}

void NameBoard::Wake() {
  LuaBehaviour::Wake();
  button->AddClick({this, &NameBoard::OnClicked});
}
void NameBoard::SetName(std::string name, Node* building, std::string action) {
  SCRIPTED(NameBoard, SetName, name, building, action);
  label->SetText(name);
  Building = building;
  mAction = action;
}
void NameBoard::OnClicked() { SCRIPTED(NameBoard, OnClicked); }
