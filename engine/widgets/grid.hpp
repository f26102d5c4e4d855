#pragma once
#include "engine/widgets/widget.hpp"

ENUM(Arrangement, Horizontal, Vertical);
ENUM(Sorting, Built, ByName, Custom);

// Lays its children out in cells of one size. Hidden children take no place.
class Grid : public Component {
 public:
  Callback<void()> onReposition;  // laid out
  std::function<int(const Node*, const Node*)>
      order;  // of Sorting::Custom: below 0 when the first one comes first

  Arrangement arrangement = Arrangement::Horizontal;
  Sorting sorting = Sorting::Built;
  Pivot pivot = Pivot::TopLeft;
  int maxPerLine = 0;  // 0: one endless line
  float cellWidth = 200, cellHeight = 200;
  bool hideInactive = true;
  float GetCellWidth() const { return cellWidth; }
  float GetCellHeight() const { return cellHeight; }
  void SetCellWidth(float value) { cellWidth = value; }
  void SetCellHeight(float value) { cellHeight = value; }

  void AddChild(Node* child);
  Node* GetChild(int index) const;  // of those that have a place
  int Index(const Node* child) const;
  std::vector<Node*> ChildList() const;
  void Reposition();                                      // now
  void RepositionLater() { CallLater("Reposition", 0); }  // at the next update
  void Start() override { Reposition(); }
};

// Lays its children out in rows that are as high as their content.
class Table : public Component {
 public:
  Callback<void()> onReposition;
  int columns = 1;       // 0: one endless row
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
