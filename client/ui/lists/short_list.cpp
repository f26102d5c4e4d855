/*
 * Fills short lists whose rows all have objects, one count at a time: a count set during a fill
 * waits for its turn.
 */
#include "client/ui/lists/short_list.hpp"

#include "engine/widgets/grid.hpp"

void ArrangeRows(Maybe<Node> layout) {
  if (const auto grid = layout->Get<Grid>()) grid->Reposition();
  if (const auto table = layout->Get<Table>()) table->Reposition();
}

CLASS(TableUISet, Object);

void TableUISet::Init(Node* layout, FillCellCallback fill) {
  SCRIPTED(TableUISet, Init, layout, fill);
  setcell = fill;
  original = Ref(layout)->Child(0);
  original->SetActive(false);
  childs.assign(layout->Children().begin() + 1, layout->Children().end());
}

void TableUISet::setData(int count) {
  SCRIPTED(TableUISet, setData, count);
  // If a cell calls setData(3) during setData(5), all 5 cells are filled first, then 3 again, and
  // 2 are hidden.
  pending.push_back(count);
  if (filling) return;  // the running pass handles it
  filling = true;
  // Runs on an exception too; otherwise filling would stay set and later calls would only queue.
  struct Done {
    TableUISet& set;
    ~Done() {
      set.filling = false;
      set.pending.clear();
    }
  } done{*this};
  while (!pending.empty()) {
    const int next = std::max(pending.front(), 0);
    pending.pop_front();
    FillRows(original.get(), childs, std::views::iota(0, next), [&](Node* cell, int i) {
      if (setcell) setcell(i, cell);
    });
  }
}
