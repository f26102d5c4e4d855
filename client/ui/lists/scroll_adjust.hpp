#pragma once
#include "client/core/lua_behaviour.hpp"
#include "client/ui/widgets/buttons.hpp"
#include "engine/widgets/grid.hpp"
#include "engine/widgets/scroll_view.hpp"

// On a grid inside a scroll view: snaps to whole cells, and steps through them with two buttons.
class UIScrollAdjust : public LuaBehaviour {
 public:
  float springStrength = 8;
  Ref<UIButton> moveForward, moveBackward;
  void Repos();  // snaps to the nearest cell

  void Start() override;

 protected:
  virtual void OnDragFinished();
  virtual void OnAdjustFinish();
  virtual void OnMoveForward();
  virtual void OnMoveBackward();
  virtual void Begin() { Repos(); }
  virtual void Adjust();
  void Spring();
  int Cells() const { return static_cast<int>(mShowChilds.size()); }
  Vector3 PanelCenter() const;

  Ref<ScrollView> mScrollView;
  std::vector<Ref<Node>> mShowChilds;  // active cells
  Vector3 mStartPos{0};
  int mShowNum = 1, mShowIndex = 0;  // cells per view; index of the first in view
};

// Steps on by itself as well, after five seconds without a touch; turns back at the ends, and reports the
// current cell.
class UIScrollAdjustAuto : public UIScrollAdjust {
 protected:
  void OnDragFinished() override;
  void OnAdjustFinish() override;
  void OnMoveForward() override;
  void OnMoveBackward() override;
  void Begin() override;
  void Adjust() override;

 private:
  void OnDragStart();
  Routine AutoDrag();
  bool isDraging = false, movingLeft = false;
  float waiteTime = 5;
};
