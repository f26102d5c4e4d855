#pragma once
#include "client/ui/lists/chat_update_helper.hpp"
#include "engine/widgets/private_fields.hpp"
#include "engine/widgets/scroll_view.hpp"

// Long lists: only rows near the view have objects, which are reused. For short ones see short_list.hpp.
//
//   class RankCell : public TableView::ElementBase { ... update() fills it for row `slot` ... };
//   list = std::make_unique<TableView::TableScrollView<RankCell>>(GetChild("Ranks/View/Board/Row"));
//   list->setData(rows, {...});
namespace TableView {

// The cell of one row.
class ElementBase : public Object {
 public:
  using Action = Callback<void(ElementBase*)>;
  virtual void reset();             // clears the cell; called by windows
  virtual void setObject(Node* o);  // sets its copy of the template; look up widgets here
  virtual void update();            // shows row `slot`; by default extParam[0](cell)
  void setShow(bool on);            // scales hidden cells to 0

  Ref<Node> root;
  int slot = 0;
  Args extParam;
  std::vector<std::int64_t> entries;  // ids of its entries, if known
  float offsetBefore = 0;             // distance below the view's top before a refill
};

ENUM(CellType, SameHeight, DiffHeight);

struct Progress {  // a scroll position
  Vector3 scrollpos{0};
  Vector2 paneloffset{0};
  std::vector<std::pair<std::int64_t, float>> read;  // entries in view, and distances below its top
};

// The list without a cell class. Scripts use it directly, with cells that call a script function.
class ScrollList : public Object {
 public:
  using Progress = TableView::Progress;
  using CellType = TableView::CellType;
  using RowHeightCallback = Callback<int(int)>;
  using Number = Callback<std::int64_t(int)>;

  ScrollList() = default;  // for scripts, which call InitOn
  explicit ScrollList(Node* row, Object* host = nullptr) { InitOn(row, host); }
  // `row` is the original, a child of the board inside the scroll view. `host`, a ChatWindowUpdate, updates
  // the list while it moves; by default the view's own.
  void InitOn(Node* row, Object* host = nullptr);
  // InitOn with each part given. Without a host, rows change only with the data.
  void Init(ScrollView* scrollview, Widget* board, Widget* element, Object* host = nullptr);
  static Maybe<ScrollList> Of(const ScrollView& view);  // the list on `view`
  ~ScrollList() override;

  MethodCallback1 enterbottomdownEvent;  // raised at the last row: once per data set and movement

  void setProgressBar(ProgressBar* bar);
  void setCellType(CellType type,
                   RowHeightCallback getCellHeight = nullptr);  // takes effect with the next setData
  // Identifies entries, such as by player number, so that a refill keeps the visible ones in place. `number`
  // returns 0 past the last entry.
  void KnowEntriesBy(Number number, int inRow = 1);
  void setData(int rows, Args params = {});  // fills the list, from its top
  void Refill(int rows, Args params, bool keepsPlace = true);
  Progress GetProgress();
  void SetProgress(Progress progress);
  void reflash();
  std::vector<std::shared_ptr<ElementBase>> GetAllElement() const { return elementList; }  // rows in use
  void Destroy();                                                                          // leaves the host

  int totalcellnum = 0;

 protected:
  REFLECTED(ScrollList);
  virtual std::shared_ptr<ElementBase> NewElement() { return std::make_shared<ElementBase>(); }
  using Cells = std::vector<std::shared_ptr<ElementBase>>;
  Cells elementList;  // showing a row

 private:
  void Take(int rows, Args params);
  std::vector<std::int64_t> EntryIdsInRow(int row) const;
  Cells::iterator FindUnmovedCell(int row);
  int Top(int row);  // the height of all rows before `row`
  int Height() { return Top(totalcellnum); }
  int RowAtHeight(float height);  // the last row that begins at or above `height`
  void Recycle();
  void Show(int row);
  void CheckAllChatState(Value = {});
  void OnBottomReached();
  void UpdateScrollBar();
  void OnBarMoved();  // called while a finger moves the bar
  void OnDragStarted();
  void OnStoppedMoving();
  float ScrolledDistance() const;
  std::optional<float> MovementSince(const Progress& place);

  Ref<ScrollView> scrollview;
  Ref<Panel> panel;
  Ref<Widget> board, element;
  Ref<ProgressBar> progressBar;
  ChatInfo::Host host;
  Cells freeelementList;
  Args extParam;
  RowHeightCallback getCellHeight;
  Number numberOf;
  int entriesInRow = 1;
  Progress returnTarget;  // position after a refill; the target of later ones until the player scrolls
  std::vector<int> tops;  // tops of the rows with DiffHeight, and the end
  int cellheight = 0;
  float panelheightfix = 0, defaultBarSize = 0;
  bool bottomReached = false, moving = false, showingBar = false;
};

template <class T>
class TableScrollView : public ScrollList {
 public:
  using ScrollList::ScrollList;
  std::vector<T*> GetAllElement() const {  // rows in use
    std::vector<T*> cells;
    for (auto& cell : elementList) cells.push_back(static_cast<T*>(cell.get()));
    return cells;
  }

 private:
  std::shared_ptr<ElementBase> NewElement() override { return std::make_shared<T>(); }
};

}  // namespace TableView
