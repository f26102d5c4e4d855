#pragma once
#include <ranges>

#include "client/core/prefab_manager.hpp"
#include "engine/widgets/list_rows.hpp"

void ArrangeRows(Maybe<Node> layout);  // arranges the children by the grid or table of `layout`, if any

template <class Row>
Row WrapRow(Node* copy) {
  if constexpr (std::is_same_v<Row, Ref<Node>>)
    return Row(copy);
  else
    return Row(new Row::element_type(copy));
}

// Short lists, whose rows all exist. For long ones see table_view.hpp.
//
//   FillRows(GetChild("Board/Players/Grid/Player"), rows, players,
//            [](PlayerCell& row, auto& player) { row.SetData(player); });
//
// Shows each entry in a copy of the original, which is hidden. Copies are reused; surplus ones are hidden.
// They are siblings of the original, or children of `layout`, whose grid or table arranges them. `rows` is a
// vector of Ref<Node>, passed to `fill` as Node*, or of pointers to cells that are constructed from their
// node and keep it as m_Root; `make` replaces that constructor. `fill` may also take the entry's index.
template <class Row, class Entries, class Fill, class Make = Row (*)(Node*)>
void FillRows(Node* original, std::vector<Row>& rows, Entries&& entries, const Fill& fill,
              Node* layout = nullptr, const Make& make = WrapRow<Row>) {
  constexpr bool areNodes = std::is_same_v<Row, Ref<Node>>;
  auto show = [&](std::size_t i, bool on) {
    Node* node;
    if constexpr (areNodes)
      node = &*rows.at(i);  // scripts may shorten the list meanwhile
    else
      node = &*rows.at(i)->m_Root;
    node->SetActive(on);
    return node;
  };

  Ref(original)->SetActive(false);
  std::size_t used = 0;
  for (auto&& entry : entries) {
    if (used == rows.size()) rows.push_back(make(PrefabManager::Instantiate(original, layout)));
    auto fillOne = [&](auto&& row) {
      if constexpr (std::is_invocable_v<const Fill&, decltype((row)), decltype((entry)), int>)
        fill(row, entry, static_cast<int>(used));
      else
        fill(row, entry);
    };
    ListRows::Refill(show(used, true), [&] {
      if constexpr (areNodes)
        fillOne(&*rows.at(used));
      else
        fillOne(*rows.at(used));
    });
    ++used;
  }
  for (std::size_t i = used; i < rows.size(); ++i) show(i, false);
  ArrangeRows(layout ? Maybe(layout) : original->Parent());
}

// Like FillRows, for a given number of cells: copies of the first child of a grid or table. setData may be
// called while it fills. Also used by scripts.
class TableUISet : public Object {
 public:
  using FillCellCallback = Callback<void(int, Node*)>;
  TableUISet() = default;  // for scripts, which call Init
  explicit TableUISet(Node* root, FillCellCallback setcell = nullptr) { Init(root, std::move(setcell)); }
  void Init(Node* root, FillCellCallback setcell);
  void setData(int count);

 private:
  Ref<Node> original;
  std::vector<Ref<Node>> childs;
  FillCellCallback setcell;
  bool filling = false;
  std::deque<int> pending;
};
