#pragma once
#include "client/ui/lists/chat_update_helper.hpp"
#include "engine/widgets/private_fields.hpp"
#include "engine/widgets/scroll_view.hpp"

// Long lists: only the rows near the view have objects, and these are used again and again. For short ones
// see short_list.hpp.
//
//   class RankCell : public TableView::ElementBase { ... update() fills it for row `slot` ... };
//   list = std::make_unique<TableView::TableScrollView<RankCell>>(GetChild("Ranks/View/Board/Row"));
//   list->setData(rows, {...});
namespace TableView {

// The cell of one row.
class ElementBase : public Object {
 public:
  using Action = Callback<void(ElementBase*)>;
  virtual void reset();             // clears what it shows; the windows call it
  virtual void setObject(Node* o);  // its own copy of the template: look up the widgets here
  virtual void update();            // shows row `slot`; here by calling extParam[0] with the cell
  void setShow(bool on);            // hidden cells stay alive, without size

  Ref<Node> root;
  int slot = 0;
  Args extParam;
  std::vector<std::int64_t> entries;  // that it shows, if the list knows them
  float stoodAt = 0;                  // below the view's top, when the list was filled anew
};

ENUM(CellType, SameHeight, DiffHeight);

struct Progress {  // where a list stands
  Vector3 scrollpos{0};
  Vector2 paneloffset{0};
  std::vector<std::pair<std::int64_t, float>> read;  // the entries in view, and how far below its top
};

// The list without its kind of cell. Scripts use it as it is, with cells that call a function of theirs.
class ScrollList : public Object {
 public:
  using Progress = TableView::Progress;
  using CellType = TableView::CellType;
  using RowHeight = Callback<int(int)>;
  using Number = Callback<std::int64_t(int)>;

  ScrollList() = default;  // for scripts, which call InitOn
  explicit ScrollList(Node* row, Object* host = nullptr) { InitOn(row, host); }
  // The original row lies on its board, and that in the scroll view. The host, a ChatWindowUpdate, ticks the
  // list while it moves; when none is given, the view has one.
  void InitOn(Node* row, Object* host = nullptr);
  // The same with its parts. Without a host rows change only with the data.
  void Init(ScrollView* scrollview, Widget* board, Widget* element, Object* host = nullptr);
  static Maybe<ScrollList> Of(const ScrollView& view);  // whose rows it moves
  ~ScrollList() override { Destroy(); }

  MethodCallback1 enterbottomdownEvent;  // the last row is in view: once for each new data and each movement

  void setProgressBar(ProgressBar* bar);
  void setCellType(CellType type, RowHeight getCellHeight = nullptr);  // for the next setData
  // By a number of their own, such as a player's: so what she reads stays under her eye, though others come
  // or go above it. Beyond the last entry it is 0.
  void KnowEntriesBy(Number number, int inRow = 1);
  void setData(int rows, Args params = {});  // begins at the top
  void Refill(int rows, Args params, bool keepsPlace = true);
  Progress GetProgress();
  void SetProgress(Progress progress);
  void reflash();
  std::vector<std::shared_ptr<ElementBase>> GetAllElement() const { return elementList; }  // that show a row
  void Destroy();                                                                          // leaves the host

  int totalcellnum = 0;

 protected:
  REFLECTED(ScrollList);
  virtual std::shared_ptr<ElementBase> NewElement() { return std::make_shared<ElementBase>(); }
  using Cells = std::vector<std::shared_ptr<ElementBase>>;
  Cells elementList;  // showing a row

 private:
  void Take(int rows, Args params);
  std::vector<std::int64_t> EntriesIn(int row) const;
  Cells::iterator UnmovedCell(int row);
  int Top(int row);  // the height of the rows before it
  int Height() { return Top(totalcellnum); }
  int RowAt(float height);  // the last row that begins at or above it
  void Recycle();
  void Show(int row);
  void CheckAllChatState(Value = {});
  void ReachBottom();
  void ShowBar();
  void OnBarMoved();  // by a finger
  void OnDragStarted();
  void OnStoppedMoving();
  float Scrolled() const;
  std::optional<float> HowFarHasMoved(const Progress& place);

  Ref<ScrollView> scrollview;
  Ref<Panel> panel;
  Ref<Widget> board, element;
  Ref<ProgressBar> progressBar;
  ChatInfo::Host host;
  Cells freeelementList;
  Args extParam;
  RowHeight getCellHeight;
  Number numberOf;
  int entriesInRow = 1;
  Progress cameTo;        // by itself; so long as nobody scrolls, what she reads belongs where it stood then
  std::vector<int> tops;  // of rows with heights of their own, and of the end
  int cellheight = 0;
  float panelheightfix = 0, defaultBarSize = 0;
  bool bottomReached = false, moving = false, showingBar = false;
};

template <class T>
class TableScrollView : public ScrollList {
 public:
  using ScrollList::ScrollList;
  std::vector<T*> GetAllElement() const {  // those that show a row
    std::vector<T*> cells;
    for (auto& cell : elementList) cells.push_back(static_cast<T*>(cell.get()));
    return cells;
  }

 private:
  std::shared_ptr<ElementBase> NewElement() override { return std::make_shared<T>(); }
};

}  // namespace TableView
