#pragma once
#include "engine/widgets/bars.hpp"
#include "engine/widgets/panel.hpp"

ENUM(ScrollMovement, Horizontal, Vertical, Both);

// Scrolls a clipping panel: moves its node, and its clip offset by the opposite. Content stays within the
// view; short content stays at the start.
class ScrollView : public Component {
 public:
  CallbackList<> onDragStarted, onDragFinished, onStoppedMoving;  // onStoppedMoving: when at rest again

  ScrollMovement movement = ScrollMovement::Vertical;
  float wheelFactor = 0.25f;  // 0: the wheel does not scroll
  bool momentum = true;
  float momentumAmount = 35;
  bool restrictWithin = true;  // drags beyond the ends spring back
  Ref<ProgressBar> horizontalBar, verticalBar;

  Maybe<Panel> GetPanel() const;
  bool CanMoveHorizontally() const { return movement != ScrollMovement::Vertical; }
  bool CanMoveVertically() const { return movement != ScrollMovement::Horizontal; }
  Rect Bounds() const;  // area of the active content, in the panel's space
  void InvalidateBounds() { measured = false; }
  void ResetPosition();                                        // scrolls to the start
  void MoveBy(Vector2 units);                                  // moves only panel and clip offset
  void SetPosition(float x, float y, bool updateBars = true);  // 0 to 1; (0, 1) is the bottom
  Vector2 GetPosition() const;
  void UpdateBars();
  bool RestrictWithinBounds(bool instant);           // true if the content had to move
  Vector2 CurrentMomentum() const { return speed; }  // multiply by `momentumAmount` for DecaySpeed
  void StopMoving();
  bool IsMoving() const { return dragging || moving; }
  bool IsFast() const;  // true if too fast to hit a row

  // Called with touches that began on the content, and with the wheel.
  void Press(bool down);
  void Drag(Vector2 pixels);
  void Scroll(float wheel);

  void Start() override;
  void LateUpdate() override;
  void OnDisable() override;

 private:
  void ScrollToBars();
  Vector2 DistanceOutOfBounds() const;  // how far the content must move to lie within the view
  std::pair<Vector2, Vector2> DistancesToEnds() const;
  Vector2 speed{0};
  double lastDrag = 0;
  bool held = false, dragging = false, moving = false, updatingBars = false;
  mutable bool measured = false;
  mutable std::int64_t measuredIn = 0;  // frame number
  mutable Rect bounds;
};

// Moves a panel to a local position like a spring.
class SpringPanel : public Component {
 public:
  static SpringPanel* Begin(Node* panel, const Vector3& position, float strength,
                            Callback<void()> finished = {});
  static void Stop(Node* panel);
  Vector3 target{0};
  float strength = 10;
  Callback<void()> onFinished;
  void LateUpdate() override;
};

// Returns the distance covered in `seconds` by a decaying speed, and reduces `speed` accordingly.
Vector3 DecaySpeed(Vector3& speed, float strength, float seconds);
