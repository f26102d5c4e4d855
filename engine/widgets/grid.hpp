#pragma once
#include "engine/widgets/widget.hpp"

ENUM(Arrangement, Horizontal, Vertical);
ENUM(Sorting, Built, ByName, Custom);

// Lays out its children in cells of one size. Skips hidden children by default.
class Grid : public Component {
 public:
  Callback<void()> onReposition;
  std::function<int(const Node*, const Node*)>
      order;  // for Sorting::Custom: negative if the first node comes first

  Arrangement arrangement = Arrangement::Horizontal;
  Sorting sorting = Sorting::Built;
  Pivot pivot = Pivot::TopLeft;
  int maxPerLine = 0;  // 0: unlimited
  float cellWidth = 200, cellHeight = 200;
  bool hideInactive = true;
  float GetCellWidth() const { return cellWidth; }
  float GetCellHeight() const { return cellHeight; }
  void SetCellWidth(float value) { cellWidth = value; }
  void SetCellHeight(float value) { cellHeight = value; }

  void AddChild(Node* child);
  Node* GetChild(int index) const;  // counts only laid-out children
  int Index(const Node* child) const;
  std::vector<Node*> ChildList() const;
  void Reposition();                                      // lays out now
  void RepositionLater() { CallLater("Reposition", 0); }  // at the next update
  void Start() override { Reposition(); }
};

// Lays out its children in rows as high as their content.
class Table : public Component {
 public:
  Callback<void()> onReposition;
  int columns = 1;       // 0: all in one row
  bool follows = false;  // lays out again when a child's size changes
  bool downwards = true, hideInactive = true;
  Sorting sorting = Sorting::Built;
  Pivot pivot = Pivot::TopLeft;
  Vector2 padding{0};  // around each child
  std::vector<Node*> ChildList() const;
  void Reposition();
  void RepositionLater() { CallLater("Reposition", 0); }
  void Start() override;
};
