/*
 * Finds how far a scroll view's content must move to centre a chosen child, limits that to the
 * view's bounds, and starts a spring towards it.
 */
#include "engine/widgets/center_on_child.hpp"

#include "engine/widgets/scroll_view.hpp"

CLASS(CenterOnChild, Component);
FIELDS(CenterOnChild, strength);
METHODS(CenterOnChild, CenterOn);

void CenterOnChild::CenterOn(Node* chosen) {
  const auto view = node->GetInParents<ScrollView>();
  if (!chosen || !view || !view->GetPanel()) return;
  view->StopMoving();
  Node* content = view->node;
  const auto corners = view->GetPanel()->WorldCorners();
  const Vector3 way =
      content->ToLocal((corners[0] + corners[2]) * 0.5f) - content->ToLocal(chosen->Position());
  // Scrolls there and back within this frame, to learn the target that the view's bounds allow.
  const Vector3 from = content->LocalPosition();
  // An axis the view can't scroll keeps its place.
  view->MoveBy({view->CanMoveHorizontally() ? way.x : 0, view->CanMoveVertically() ? way.y : 0});
  view->InvalidateBounds();
  view->RestrictWithinBounds(true);
  const Vector3 target = content->LocalPosition();
  // Undoes the trial move, so the spring starts from where the content was.
  view->MoveBy(from - target);
  view->InvalidateBounds();
  SpringPanel::Begin(content, target, strength);
  // Reported as the movement begins, not on arrival.
  if (onCenter) onCenter(chosen);
}
