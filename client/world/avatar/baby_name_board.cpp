/*
 * Fills a baby's floating board, keeps it over the baby and shows what the baby gains. `SetData`
 * must come first, as it binds the baby and cameras that the other steps read. The baby then
 * passes in a position every frame, which moves the whole node, while `FindPlace` shifts just the
 * panel inside it to avoid other boards. The label's alpha hides the name until it is laid out;
 * the panel's alpha hides a board that finds no room.
 */
#include "client/world/avatar/baby_name_board.hpp"

#include "client/core/helper.hpp"
#include "client/core/prefab_manager.hpp"
#include "client/world/avatar/baby.hpp"
#include "client/world/avatar/name_board_controller.hpp"
#include "client/world/scene/camera_control.hpp"
#include "engine/animation/tween.hpp"

CLASS(BabyNameBoard, FloatingWords);
FIELDS(BabyNameBoard, nameLabel, labelAddFeed, labelAddHappy, labelAddActivity, m_Expression, m_Select,
       m_InTask, add, panel, mData, babyTransform, camTransform, mIsExtra, animlist);

namespace {
constexpr int kFeedText = 8273, kHappyText = 8274, kActivityText = 8327;
constexpr float kDepthOfUnit = 10000, kExpressionSeconds = 3, kRiseSeconds = 1;
constexpr Vector3 kOutOfSight(-10000), kRisesTo(0, 200, 0);
}  // namespace

void BabyNameBoard::Wake() {
  LuaBehaviour::Wake();
  // Transparent rather than inactive, so that the label still takes part in the layout.
  nameLabel->SetAlpha(0);
}

void BabyNameBoard::Start() { Run(ShowAfterLayout()); }
Routine BabyNameBoard::ShowAfterLayout() {  // shows the name once it is laid out
  co_await NextFrame();
  nameLabel->SetAlpha(1);
}

void BabyNameBoard::OnDestroy() {
  LuaBehaviour::OnDestroy();
  // Uses the stored id because the baby may be gone by now: its own `OnDestroy` destroys this
  // board.
  mIsExtra ? NameBoradController2::Remove(babyId) : NameBoardController::Remove(babyId);
}

void BabyNameBoard::SetData(Baby* baby) {
  SCRIPTED(BabyNameBoard, SetData, baby);
  if (!baby) return;
  mData = baby;
  babyTransform = baby->node;
  babyId = baby->node->Id();
  // A camera above the baby, as in a preview, takes precedence over the main camera.
  sceneCamera = baby->node->GetInParents<Camera>();
  if (!sceneCamera && CameraControl::Instance) sceneCamera = CameraControl::Instance->MainCamera();
  camTransform = sceneCamera ? sceneCamera->node : nullptr;
  Node* pool = node->Parent();
  // Expects the board in a pool whose parent holds the camera; otherwise `boardCamera` is null.
  boardCamera = pool && pool->Parent() ? pool->Parent()->GetInChildren<Camera>() : nullptr;
  UpdateData();
}

void BabyNameBoard::UpdateData() {
  SCRIPTED(BabyNameBoard, UpdateData);
  // Needs `mData`. The name is escaped so that markup typed into it appears as plain text.
  nameLabel->SetText(Format("Lv.{0} {1}", mData->babyData->level, EscapeMarkup(mData->babyData->name)));
  node->SetLocalPosition(kOutOfSight);  // hidden until it is placed
}

void BabyNameBoard::UpdatePosition(Vector3 position) {
  SCRIPTED(BabyNameBoard, UpdatePosition, position);
  if (node->Position() != position) node->SetPosition(position);
  // Updated even if the position is unchanged, since the distance to the camera can change without
  // it.
  UpdateDepth();
}
void BabyNameBoard::UpdateDepth() {
  SCRIPTED(BabyNameBoard, UpdateDepth);
  if (!babyTransform || !camTransform) return;
  const float distance = glm::distance(babyTransform->Position(), camTransform->Position());
  // A distance of 12.5 gives -125000, so boards 0.01 apart still differ by 100. Clamping matters
  // beyond about 214748 units, where an int would overflow.
  panel->SetDepth(-ClampToInt(distance * kDepthOfUnit));  // nearer boards on top
}

// Ranks after the owner's board.
float BabyNameBoard::PlacementRank(Vector3 player) {
  constexpr float kAfterOwner = 0.5f;
  auto owner = mData && mData->m_Owner ? mData->m_Owner->NameBoard() : nullptr;
  // An owner's rank of 3 gives 3.5, unless `kBabies` is greater.
  return owner ? std::max(owner->PlacementRank(player) + kAfterOwner, kBabies) : kBabies;
}
void BabyNameBoard::FindPlace(FreePlaces& places) {
  constexpr float kFarthest = 28;
  // The label's rectangle includes the present shift, which is taken off to search from the
  // unshifted place. The last `way` is passed along as well.
  const Rect name = FreePlaces::Moved(PlaceOf(*nameLabel), -placed);
  way = places.OffsetToFreePlace(name, kFarthest, way);
  if (!way) return Vanish();
  places.Take(FreePlaces::Moved(name, *way));
  if (placed != *way)
    panel->node->SetLocalPosition(panel->node->LocalPosition() +
                                  Vector3(*way - std::exchange(placed, *way), 0));
  panel->SetAlpha(FadedAlpha(panel->GetAlpha(), true));
}
void BabyNameBoard::Vanish() {
  // `placed` is kept, because the panel stays shifted while it is invisible.
  way.reset();
  panel->SetAlpha(0);
}

void BabyNameBoard::UpdateScale(Vector3 scale) {
  SCRIPTED(BabyNameBoard, UpdateScale, scale);
  node->SetLocalScale(scale);
}

void BabyNameBoard::setShow(bool show, bool isExtra) {
  SCRIPTED(BabyNameBoard, setShow, show, isExtra);
  const bool wasShown = node->IsActive();
  node->SetActive(show);
  if (!show) return;
  // Not stored when hiding, since `OnDestroy` needs the value from the last showing.
  mIsExtra = isExtra;
  // A board already on display is not blanked again, which would make it flicker.
  if (wasShown) return;
  nameLabel->SetAlpha(0);
  Run(ShowAfterLayout());
}

void BabyNameBoard::OnExpression(int expression) {
  SCRIPTED(BabyNameBoard, OnExpression, expression);
  static const char* const faces[] = {"biaoqing_002", "biaoqing_001", "biaoqing_003", "biaoqing_004"};
  // Expressions count from 1, so 1 shows "biaoqing_002"; unknown numbers hide the sprite at once.
  const bool isKnown = expression >= 1 && expression <= std::ssize(faces);
  if (isKnown) m_Expression->SetSprite(faces[expression - 1]);
  m_Expression->node->SetActive(isKnown);
  // Gives a new expression its full 3 seconds instead of what the previous one had left.
  StopRoutine("HideExpression");
  StartRoutine("HideExpression");
}
Routine BabyNameBoard::HideExpression() {
  SCRIPTED_ROUTINE(BabyNameBoard, HideExpression);
  co_await Seconds(kExpressionSeconds);
  m_Expression->node->SetActive(false);
}

// Gains

void BabyNameBoard::ShowRisingGain(Label& pattern, int text, int gain) {
  // The label serves as a pattern and is copied, so several gains can rise at once.
  Node* copy = PrefabManager::Instantiate(pattern.node, add.get());
  copy->SetActive(true);
  copy->Need<Label>()->SetText(Format(Helper::GetLanguage(text), gain));
  Tween::Move(copy, kRisesTo, kRiseSeconds);
  animlist.emplace_back(copy);
  // Equal delays make the calls arrive in the order of `animlist`: gains at 0 and 0.4 seconds end
  // at 1 and 1.4. `AnimEnd` can therefore take the front one.
  CallLater("AnimEnd", kRiseSeconds);
}

void BabyNameBoard::OnAddFeed(int feed) {
  SCRIPTED(BabyNameBoard, OnAddFeed, feed);
  ShowRisingGain(*labelAddFeed, kFeedText, feed);
}
void BabyNameBoard::OnAddHappy(int happy) {
  SCRIPTED(BabyNameBoard, OnAddHappy, happy);
  ShowRisingGain(*labelAddHappy, kHappyText, happy);
}
void BabyNameBoard::OnAddActivity(int activity) {
  SCRIPTED(BabyNameBoard, OnAddActivity, activity);
  ShowRisingGain(*labelAddActivity, kActivityText, activity);
}
void BabyNameBoard::AnimEnd() {
  SCRIPTED(BabyNameBoard, AnimEnd);
  if (animlist.empty()) return;
  // The text may already be gone, but its entry is erased all the same, so that each call matches
  // one gain.
  if (animlist.front()) Destroy(animlist.front());
  animlist.erase(animlist.begin());
}

void BabyNameBoard::onChangeNickRes(const Bytes& stream) { SCRIPTED(BabyNameBoard, onChangeNickRes, stream); }
