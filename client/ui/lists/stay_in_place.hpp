#pragma once
#include "engine/widgets/scroll_view.hpp"

// After a short list that had rows has got them anew: it stays where it is read, or at its end when it has
// become shorter. One that was empty begins at the top. Long lists do so by themselves: ScrollList::Refill.
inline void StayInPlace(ScrollView& list) {
  list.InvalidateBounds();
  list.RestrictWithinBounds(true);
  list.UpdateBars();
}
