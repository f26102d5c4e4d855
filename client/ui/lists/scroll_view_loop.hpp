#pragma once
#include "client/core/frame_steps.hpp"
#include "client/core/lua_behaviour.hpp"
#include "engine/widgets/grid.hpp"
#include "engine/widgets/scroll_view.hpp"

// On a scroll view: shows a long list with few objects. They are added at the edges of the view, one per end
// and frame (more in slow frames), and reused once out of view.
class UIScrollViewLoop : public LuaBehaviour {
 public:
  using DelegateHandler = Callback<void(Node*, Value)>;
  struct IItemObj {
    virtual ~IItemObj() = default;
    virtual void OnShowItem(Node* item, Value data) = 0;
  };
  struct LoopItemInfo {
    Ref<Node> itemObj;
    Ref<Widget> widget;  // child "widget", for size and visibility
    int dataIndex = -1;
    Vector2 gridPos{0};
  };
  using Item = std::shared_ptr<LoopItemInfo>;

  Arrangement arrangement = Arrangement::Horizontal;
  Ref<Node> itemParent;
  int maxPerLine = 0;  // above 1: items form a grid
  Vector2 itemGap{1, 1};
  std::vector<Item> itemsList;  // in use, in the order of the data

  void Init(Node* item, Args datas, DelegateHandler onShow);
  void Init(Node* item, Args datas, IItemObj* onShow);
  void LayOut();  // call after a change of the grid
  // Updates the list and keeps the visible items in place. False if that is impossible. Not for grids.
  using Number = Callback<int(Value)>;
  bool Refill(Args datas, const Number& numberOf);
  // Reading position: the first item whose middle is in view, and its distance below the view's top.
  struct Reading {
    int item = 0;
    float below = 0;
  };
  Reading GetScrollPosition() const;
  void ScrollTo(Reading place);
  int Count() const { return static_cast<int>(datasList.size()); }
  void Update() override;

 private:
  void Validate();
  Item Take();
  Vector2 GridPositionOf(int index) const;
  void Fill(const Item& item, int index);
  void PlaceBeside(const Item& item, const Item& neighbour, float direction);
  float DistanceBelowTop(const Item& item) const;
  float LimitToListEnds(const Item& item, float below) const;
  void ReleaseItem(const Item& item);
  void Name(const Item& item);

  Ref<ScrollView> scrollView;
  Ref<Node> original;
  Args datasList = nullptr;
  DelegateHandler OnItemInit;
  std::deque<Item> free;
  FrameSteps steps;
};
