/*
 * Shows the signs of buildings at free places on the screen, and tappable labels. A
 * BuildingNameBoard enters itself in the controller's list when it wakes. Its rank tells how early
 * it should be placed, and FindPlace then takes a rectangle from the shared FreePlaces, which
 * later boards have to avoid. SetData fills in the sign and may start a routine that changes the
 * lock's sprite.
 */
#include "client/world/scene/building_name_board.hpp"

#include "client/world/avatar/name_board_controller.hpp"
#include "client/world/scene/camera_control.hpp"

CLASS(BuildingNameBoard, FloatingWords);
FIELDS(BuildingNameBoard, board, label, labelgray, normalbg, specbg, action, mark);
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
  // Comes last, because ShowLock reads `action` and looks for its sprite inside labelgray.
  if (!isvalid) Run(ShowLock());
}

void BuildingNameBoard::Wake() {
  LuaBehaviour::Wake();
  auto* names = NameBoardController::Instance.get();
  if (!names) return;
  // Signs of buildings that are gone leave empty references, which are cleared here so that the
  // list does not grow with each visit.
  std::erase_if(names->signs, [](auto& sign) { return !sign; });
  names->signs.emplace_back(this);
}

// The result is in the parent's space, as FindPlace compares it with the local position. It needs
// `mark`, the camera control and the name board controller to exist.
Vector3 BuildingNameBoard::Home() const {
  return node->Parent()->ToLocal(NameBoards::PlaceOver(*mark, CameraControl::Instance->MainCamera(),
                                                       NameBoardController::Instance->BoardCamera()));
}

// Signs come before names, as they are buttons; those near the middle of the screen come first.
float BuildingNameBoard::PlacementRank(Vector3) {
  constexpr float kBeforeNames = 0.9f;
  // x is 0 in the middle. A sign halfway to the edge gets 0.9 * 0.5 = 0.45 on top of kSigns, and
  // the clamp stops signs beyond the edge at 0.9.
  return kSigns + kBeforeNames * Clamp01(2 * std::abs(Home().x) / InterfaceRoot::Size().x);
}

void BuildingNameBoard::FindPlace(FreePlaces& places) {
  constexpr float kFarthest = 64;
  const Vector2 size = board->LocalSize();
  Vector3 at = Home();
  // The position is the board's centre, while the rectangle starts at a corner, hence the halves.
  const Rect wish{at.x - size.x / 2, at.y - size.y / 2, size.x, size.y};
  // Ignores the previous place, which may be the only one left for another sign.
  way = places.OffsetToFreePlace(wish, kFarthest, std::nullopt);
  // A sign without a free place within reach is hidden and takes no space from others.
  if (!way) return Vanish();
  places.Take(FreePlaces::Moved(wish, *way));
  at += Vector3(*way, 0);
  if (node->LocalPosition() != at) node->SetLocalPosition(at);
  node->SetActive(true);
}

Routine BuildingNameBoard::ShowLock() {
  // A routine may outlast the state it began in, so the sprite is looked up after this wait and
  // not before.
  co_await NextFrame();
  const auto sign = labelgray->node->GetInChildren<Sprite>();
  if (!sign) co_return;
  bool isUnbuilt = action == UINames::UnopenWindow;
  sign->SetSprite(isUnbuilt ? "pic_shequ_jianzao" : "pic_yingdao_suo");
  co_await NextFrame();
  sign->MakePixelPerfect();
  // Keeps x and sets only the height, which differs between the two pictures.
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
