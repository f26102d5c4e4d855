#pragma once
#include <functional>

#include "engine/widgets/scroll_view.hpp"

// The reading position of a list of any kind. Restores it after the list was refilled or resized, even if
// rows were added or removed.
class SavedScrollPosition {
 public:
  explicit SavedScrollPosition(ScrollView& view);
  bool IsEmpty() const { return !left.rows; }
  bool Return(ScrollView& view);                   // false while there are no rows
  bool IsUnchanged(const ScrollView& view) const;  // true if neither scrolled nor refilled since Return
  bool AreRowsBack() const { return shown.rows >= left.rows; }  // true if at least as many rows are back

 private:
  struct Look {
    Vector2 scrolled{0};
    float rows = 0;  // number of rows; their size in lists whose rows all exist
  };
  static Look ReadScrollState(const ScrollView& view);

  Look left, shown;
  std::function<void(ScrollView&)> back;
};
