// ListRows::Rest: keeps rows that have been answered or deleted for another second.
#include "engine/objects/world.hpp"
#include "engine/widgets/list_rows.hpp"
#include "engine/widgets/widget.hpp"

// Greys rows for a moment and holds back changes to their lists meanwhile. Rest fades a row and
// sets one deadline shared by all resting rows. Wake, run in the input phase, restores their
// opacity once it has passed, then runs the changes queued by Delays. When Delays returns true,
// the caller must skip its change, as the queue will run it.
METHODS(ListRows, Refill, Name, Rest, Delays);

namespace {

constexpr double kRest = 1;
constexpr float kGreyed = 0.4f;

struct RestingRow {
  Ref<Node> row;
  float alpha;  // before it was greyed
};
std::vector<RestingRow> resting;
double restsUntil = 0;

struct Delayed {
  Ref<Node> list;
  Callback<void()> change;
};
std::vector<Delayed> delayed;  // the oldest first

void EndRestIf(const std::function<bool(const Node& row)>& isOver) {
  std::erase_if(resting, [&](const RestingRow& each) {
    if (!each.row) return true;
    if (!isOver(*each.row)) return false;
    each.row->Need<Widget>()->SetAlpha(each.alpha);
    return true;
  });
}

void Wake() {
  EndRestIf([](const Node& row) { return !row.IsActive() || Time::Real() >= restsUntil; });
  if (!resting.empty()) return;
  // Reached only when no row rests in any list, not just the change's own. The queue is emptied
  // first, so a change that calls Delays again adds to a new one.
  for (auto& [list, change] : std::exchange(delayed, {}))
    if (list && list->IsActive()) RunGuarded("a list that has rested", [&] { change(); });
}

const bool joined = (World::On(World::Phase::Input, "resting rows", Wake), true);

}  // namespace

void ListRows::Rest(Node* row) {
  restsUntil = Time::Real() + kRest;
  if (IsResting(row)) return;
  auto* widget = row->Need<Widget>();
  resting.push_back({row, widget->Alpha()});
  widget->SetAlpha(widget->Alpha() * kGreyed);
}

bool ListRows::Delays(Node* list, const Callback<void()>& change) {
  if (std::ranges::none_of(resting, [&](auto& each) { return each.row && each.row->IsBelow(list); }))
    return false;
  delayed.push_back({list, change});
  return true;
}

void ListRows::EndRest(const Node* row) {
  EndRestIf([&](const Node& each) { return &each == row; });
}

bool ListRows::IsResting(const Node* part) {
  return std::ranges::any_of(resting, [&](auto& each) { return each.row && part->IsBelow(each.row.get()); });
}
