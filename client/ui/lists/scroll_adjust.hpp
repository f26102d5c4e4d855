#pragma once
#include "client/core/lua_behaviour.hpp"
#include "client/ui/widgets/buttons.hpp"
#include "engine/widgets/grid.hpp"
#include "engine/widgets/scroll_view.hpp"

// On a grid inside a scroll view: lets whole cells come to rest, and steps through them with two buttons.
class UIScrollAdjust : public LuaBehaviour {
 public:
  float springStrength = 8;
  Ref<UIButton> moveForward, moveBackward;
  void Repos();  // to the cell that is nearest to the middle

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
  std::vector<Ref<Node>> mShowChilds;  // the cells that are shown
  Vector3 mStartPos{0};
  int mShowNum = 1, mShowIndex = 0;  // cells that fill the view; the first one of them
};

// Also steps on by itself after five seconds without a touch, turns back at the ends, and tells which cell is
// shown.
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
