// Only for the gallery: a list of thousands of rows, and a dialog that opens.
#include "client/ui/lists/chat_update_helper.hpp"
#include "client/ui/lists/table_view.hpp"
#include "engine/widgets/label.hpp"

// Shows a scrolling list of made-up rows. Start wires a ScrollList to the view, board, element and
// bar before setData gives it the row count and the function that fills a cell.
class GalleryList : public Component {
 public:
  Ref<ScrollView> view;
  Ref<Widget> board, element;
  Ref<ProgressBar> bar;
  int rows = 10000;

  void Start() override {
    list = std::make_unique<TableView::ScrollList>();
    list->Init(view.get(), board.get(), element.get(), ChatUpdateHelper::GetInstance(node));
    list->setProgressBar(bar.get());
    // Works out each text from the slot alone, so a cell can be filled for any row without stored
    // data. Slot 9 gives Dancer 10, Level 4 (63 % 60 + 1) and Score 999,127. With 10000 rows the
    // last score is 30,097, still above zero.
    TableView::ElementBase::Action fill = [](TableView::ElementBase* cell) {
      auto set = [&](std::string_view path, const std::string& text) {
        cell->root->Find("Row/" + std::string(path))->Get<Label>()->SetText(text);
      };
      set("Name", Format("Dancer {0}", cell->slot + 1));
      set("Note", Format("Level {0}", cell->slot * 7 % 60 + 1));
      set("Score", Format("{0:N0}", 1'000'000 - cell->slot * 97));
    };
    list->setData(rows, {fill});
  }
  void OnDestroy() override { list.reset(); }

 private:
  std::unique_ptr<TableView::ScrollList> list;
};
CLASS(GalleryList, Component);
FIELDS(GalleryList, view, board, element, bar, rows);

// A tap shows or hides `target`.
class GalleryShow : public Component {
 public:
  Ref<Node> target;
  void OnClick() override { target->SetActive(!target->Active()); }
};
CLASS(GalleryShow, Component);
FIELDS(GalleryShow, target);
