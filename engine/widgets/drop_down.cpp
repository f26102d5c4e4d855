/*
 * Keeps a chosen text and, on a click, builds a popup list from the items; closing destroys it, so
 * each opening starts afresh. Row clicks lead to SetValue, the one place that changes the value,
 * updates the label and runs the change handlers.
 */
#include "engine/widgets/drop_down.hpp"

#include "engine/physics/physics.hpp"
#include "engine/widgets/button.hpp"
#include "engine/widgets/interface.hpp"
#include "engine/widgets/panel.hpp"
#include "engine/widgets/scroll_view.hpp"

CLASS(DropDown, Component);
PRIVATE_FIELDS(DropDown, items, value, label, panelSprite, rowSprite, rowHeight, fontSize, textColor,
               opensUp);
METHODS(DropDown, Clear, AddItem, Value, SetValue, Index, IsOpen, Open, Close, AddChange, SetChange);

static Ref<DropDown> current;
constexpr int kMostRows = 6;  // more are scrolled

Maybe<DropDown> DropDown::Current() { return current.get(); }

void DropDown::Start() {
  if (!label) label = node->GetInChildren<Label>();
  if (label) label->SetText(value);
}

void DropDown::Clear() {
  items.clear();
  Close();
}

int DropDown::Index() const {
  // Of two equal items, the first is found.
  auto found = std::find(items.begin(), items.end(), value);
  return found == items.end() ? -1 : static_cast<int>(found - items.begin());
}

void DropDown::SetValue(const std::string& text) {
  if (text == value) return;
  value = text;
  if (label) label->SetText(value);
  // The previous list is put back afterwards, so a handler may set the value of another drop-down
  // and still be the current one when that returns.
  auto before = std::exchange(current, Ref<DropDown>(this));
  onChange.Run(StepName("change"));
  current = before;
}

void DropDown::OnClick() { IsOpen() ? Close() : Open(); }

void DropDown::Close() {
  if (list) Destroy(list);
  list = nullptr;
}

// Opens a panel in front of the window, with the rows and a cover. A tap on the cover only closes the list,
// as a button below it may buy or send the choice.
void DropDown::Open() {
  if (IsOpen() || items.empty()) return;
  const auto own = node->Get<Widget>();
  int width = own ? own->Width() : 200;
  // Ten items at a row height of 44 show six rows, 264 units high.
  int shown = std::min(static_cast<int>(items.size()), kMostRows), height = shown * rowHeight;
  Rect room = own ? own->LocalRect() : Rect{-100, -20, 200, 40};

  Node* top = Widget::AddChild(node);
  top->name = "List";
  list = top;
  const auto above = Panel::Of(node);
  int depth = above ? above->Depth() : 0;
  // The tree stays inactive until it is complete and has its layer.
  top->SetActive(false);
  top->Add<Panel>()->SetDepth(depth + 100);
  Node* cover = Widget::AddChild(top);
  cover->name = "Cover";
  cover->SetPosition(InterfaceRoot::Of(node) ? InterfaceRoot::Of(node)->node->Position() : node->Position());
  cover->Add<Widget>()->SetSize(4000, 4000);
  cover->Add<BoxCollider>();
  Listener::Get(cover)->onClick.Add({this, &DropDown::OnCoverClick});
  cover->Need<Widget>()->ResizeBox();

  Node* board = Widget::AddChild(top);
  board->name = "Board";
  float middle = room.Center().x;
  // `edge` is the top of the board. For a widget from -20 to 20 and six rows of 44, opening
  // upwards gives 302; the board is 280 high and so ends at 22, just above the widget.
  float edge = opensUp ? room.y + room.height + 6 + static_cast<float>(height) + 12 : room.y - 6;
  board->SetLocalPosition({middle, edge, 0});
  auto* back = board->Add<Sprite>();
  back->SetSprite(panelSprite);
  back->SetPivot(Pivot::Top);
  back->SetSize(width, height + 16);
  back->SetDepth(1);
  board->Add<BoxCollider>();  // taps between rows neither choose nor close
  back->ResizeBox();

  Node* view = Widget::AddChild(board);
  view->name = "Rows";
  auto* clip = view->Add<Panel>();
  clip->SetDepth(depth + 101);
  clip->SetClipping(Clipping::Hard);
  // Centre and size of the visible part: for a height of 264 it reaches from -6 down to -270, and
  // the first row starts at -6 too.
  clip->SetBaseClip(
      {0, -static_cast<float>(height) / 2 - 6, static_cast<float>(width) - 8, static_cast<float>(height)});
  view->Add<ScrollView>();
  for (int i = 0; i < std::ssize(items); ++i) {
    const std::string& text = items[static_cast<std::size_t>(i)];
    Node* row = Widget::AddChild(view);
    // The name carries the index to OnRowClick.
    row->name = std::to_string(i);
    row->SetLocalPosition({0, -6 - static_cast<float>(rowHeight) * (static_cast<float>(i) + 0.5f), 0});
    auto* face = row->Add<Sprite>();
    face->SetSize(width - 16, rowHeight - 4);
    if (text == value) face->SetSprite(rowSprite);
    row->Add<BoxCollider>();
    face->ResizeBox();
    Listener::Get(row)->onClick.Add({this, &DropDown::OnRowClick});
    auto* words = Widget::AddChild(row)->Add<Label>();
    words->SetOverflow(Overflow::ClampContent);
    words->SetMaxLines(1);
    words->SetSize(width - 44, fontSize + 4);
    words->SetAlignment(Alignment::Left);
    words->SetFontSize(fontSize);
    words->SetColor(textColor);
    words->SetDepth(1);
    words->SetText(text);
  }
  top->SetLayerOfTree(node->layer);
  top->SetActive(true);
}

void DropDown::OnCoverClick(Node*) { Close(); }

void DropDown::OnRowClick(Node* row) {
  // The name is read before Close destroys the row. The list is closed before the handlers run, so
  // they may fill or open it again.
  auto index = ToNumber<std::size_t>(row->name);
  Close();
  if (index && *index < items.size()) SetValue(items[*index]);
}
