#pragma once
#include <functional>

#include "engine/widgets/scroll_view.hpp"

// Where a list of any kind is read: it leads there again when the list has been filled anew or has another
// width, also when rows have come or gone meanwhile.
class ReadingPlace {
 public:
  explicit ReadingPlace(ScrollView& view);
  bool IsEmpty() const { return !left.rows; }
  bool Return(ScrollView& view);               // false while there are no rows
  bool IsThere(const ScrollView& view) const;  // has returned, and nobody has scrolled or filled it since
  bool HasReturned() const { return shown.rows >= left.rows; }  // to as many rows as there were

 private:
  struct Look {
    Vector2 scrolled{0};
    float rows = 0;  // or, when all of them exist, how much room they take
  };
  static Look LookOf(const ScrollView& view);

  Look left, shown;
  std::function<void(ScrollView&)> back;
};
