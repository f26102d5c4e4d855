#include "client/ui/overlay/tip.hpp"

#include "client/core/helper.hpp"
#include "client/core/prefab_manager.hpp"
#include "client/ui/overlay/dimming.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "engine/widgets/interface.hpp"
#include "engine/widgets/panel.hpp"

CLASS(Tip, LuaBehaviour);
FIELDS(Tip, sprite);

void Tip::Wake() {
  LuaBehaviour::Wake();
  sprite->node->SetActive(false);
}

void Tip::ShowTipMessage(std::string message, float duration, MethodCallback1 function) {
  SCRIPTED(Tip, ShowTipMessage, message, duration, function);
  if (!function && Repeats(message)) return;
  constexpr float kLettersASecond = 16, kLongestRead = 6;
  const float toRead = std::min(static_cast<float>(Utf16Length(message)) / kLettersASecond, kLongestRead);
  messages.push_back({message, std::max(duration, toRead), function, Time::Frames()});
  ShowNext();
}

// A repeated text only restarts the shown tip's time, since a second tip would only push out the same text.
bool Tip::Repeats(const std::string& text) {
  if (!messages.empty()) return messages.back().text == text;
  if (!newest || !newest->mayStay || newest->text != text) return false;
  newest->restsSince = Time::Real();
  return true;
}

void Tip::ShowNext() {
  if (!isfree || messages.empty()) return;
  isfree = false;
  Run(ShowWhenFree());
}

Tip::CellPtr Tip::Create(const std::string& text) {
  auto cell = std::make_shared<Cell>();
  cell->root = PrefabManager::Instantiate(sprite->node);
  cell->root->SetActive(true);
  cell->animator = cell->root->Get<Animator>();
  auto* plate = cell->root->Need<Sprite>();
  plate->SetAlpha(0);  // the animation shows it
  auto* label = cell->root->Need("Label")->Need<Label>();
  label->SetText(text);
  PlaceTip(*label, *plate);
  cell->startY = cell->root->LocalPosition().y;
  cell->height = static_cast<float>(sprite->Height());  // the template's height, even for several lines
  return cell;
}

namespace {

constexpr float kUpperRow = 41, kMargin = 8;  // from the upper edge to its middle; between neighbours
constexpr float kOverScene = 199;             // from the middle of the screen

// A horizontal range.
struct Span {
  float from, to;
  float Width() const { return to - from; }
};

// Returns the free part of `row` beside the title of the node's window.
Span SpanBesideTitle(const Node* inWindow, const Node* space, Span row) {
  constexpr float kCorner = 0.7f;  // prefers the left, as dialogs have their close button at the right
  while (inWindow->Parent() && !inWindow->Parent()->Get<InterfaceCamera>()) inWindow = inWindow->Parent();
  const float upperRow = InterfaceRoot::Size().y / 2 - kUpperRow;
  for (auto* title : inWindow->AllInChildren<Label>()) {
    if (title->node->name != "Title" || !title->IsActive()) continue;
    const auto ribbon = title->node->Parent()->Get<Sprite>();
    Rect place = ribbon ? ribbon->BoundsIn(space) : title->BoundsIn(space);
    if (!ribbon) place.width = title->PrintedSize().x;
    if (std::abs(place.Center().y - upperRow) > kUpperRow) continue;
    const Span left{row.from, place.x - kMargin}, right{place.x + place.width + kMargin, row.to};
    return left.Width() > right.Width() * kCorner ? left : right;
  }
  return row;
}

// True if the window is closing, as dialogs do after a tip.
bool IsWindowClosing(const Node* inWindow) {
  for (; inWindow; inWindow = inWindow->Parent())
    if (const auto panel = inWindow->Get<Panel>(); panel && !panel->takesTaps) return true;
  return false;
}

}  // namespace

Ref<Node> Tip::Below() const {
  const auto camera = InterfaceCamera::For(node);
  if (!camera) return nullptr;
  const Vector3 usual = camera->GetCamera()->WorldToScreen(node->Parent()->ToWorld({0, kOverScene, 0}));
  return InterfaceCamera::TopMost(Vector2(usual));
}

Routine Tip::ShowWhenFree() {
  while (messages.front().requestedIn == Time::Frames() || IsWindowClosing(Below().get()))
    co_await NextFrame();
  if (newest) newest->mayStay = false;
  const Message message = std::move(messages.front());
  messages.pop_front();
  CellPtr cell = Create(message.text);
  cell->before = newest;
  cell->text = message.text;
  cell->time = message.time;
  cell->callback = message.callback;
  newest = cell;
  cells.push_back(cell);
  auto* label = cell->root->Need("Label")->Need<Label>();
  label->Run(Live(cell));
  label->Run(Push(cell));
}

// Places the tip: over a scene, below the upper row; over a window, in that row, beside its title and the
// currencies, since tips are mostly about the window's first line. There the text may wrap once. Next to a
// long title the tip covers the currencies.
void Tip::PlaceTip(Label& label, Sprite& plate) {
  constexpr float kRises = 64, kCurrencies = 508;
  constexpr float kUneven = 1.2f;  // two lines are seldom equally long
  // Padding of the plate: beside the text; above and below it; the same in the upper row.
  constexpr int kEnds = 36, kRims = 16, kRimsInRow = 8;
  const auto fit = [&, least = plate.Height()](int rims) {
    plate.SetWidth(static_cast<int>(label.PrintedSize().x) + 2 * kEnds);
    plate.SetHeight(std::max(least, static_cast<int>(label.PrintedSize().y) + 2 * rims));
  };
  fit(kRims);
  const Vector2 half = InterfaceRoot::Size() / 2.0f;
  const auto below = Below();
  const auto layer = below ? InterfaceRoot::Of(below.get()) : nullptr;
  Vector2 place(0, kOverScene);
  if (layer && layer->node->name == "NormalUI") {
    const Span whole{kMargin - half.x, half.x - kMargin};
    Span row = whole;
    if (std::ranges::count(TopUI::Instance().Shown(), TopName::Riches) && !Dimming::IsShadeShown())
      row.to = half.x - kCurrencies;
    const float words = label.PrintedSize().x;
    const auto holds = [&](Span beside) { return 2 * (beside.Width() - 2 * kEnds) > words * kUneven; };
    Span beside = SpanBesideTitle(below.get(), node->Parent(), row);
    if (!holds(beside)) beside = SpanBesideTitle(below.get(), node->Parent(), whole);  // over the currencies
    if (holds(beside)) {
      row = beside;
      label.SetWidth(std::min(label.Width(), static_cast<int>(beside.Width()) - 2 * kEnds));
      fit(kRimsInRow);
    }
    const Vector2 size = plate.LocalSize();
    place.y = half.y - std::max(kUpperRow, size.y / 2 + kMargin);
    place.x = std::max(std::min(std::max(0.0f, row.from + size.x / 2), row.to - size.x / 2),
                       size.x / 2 + kMargin - half.x);
  }
  node->SetLocalPosition({place.x, place.y - kRises, 0});
}

Routine Tip::Live(CellPtr cell) {
  cell->animator->Play("topui1");
  do {
    co_await NextFrame();
    Report(cell);
  } while (cell->animator->NormalizedTime() < 1);

  const auto rest = cell->root->Need("Rest");  // signs and names avoid it at rest, not while it moves
  rest->SetActive(true);
  cell->restsSince = Time::Real();
  while (cell->mayStay && Time::Real() - cell->restsSince <= cell->time) co_await NextFrame();
  cell->mayStay = false;

  rest->SetActive(false);
  cell->animator->Play("topui2");
  do {
    co_await NextFrame();
    Report(cell);
  } while (cell->animator->NormalizedTime() < 1);
  cell->root->SetActive(false);
  Destroy(cell->root);
  if (newest == cell) newest = nullptr;
  std::erase(cells, cell);
  if (cell->callback) cell->callback();
}

// Shows the next tip once there is room.
void Tip::Report(const CellPtr& cell) {
  if (cell->reported || std::abs(cell->root->LocalPosition().y - cell->startY) <= cell->height) return;
  cell->reported = true;
  isfree = true;
  ShowNext();
}

// Speeds up the previous tip while it is in the way.
Routine Tip::Push(CellPtr cell) {
  for (;; co_await FixedStep()) {
    auto before = cell->before.lock();
    if (!before || !before->root) co_return;
    const bool inTheWay = cell->root->LocalPosition().y > before->root->LocalPosition().y - cell->height;
    before->animator->speed = inTheWay ? before->animator->speed + 0.3f : 1;
  }
}

void Tip::HideTip() {
  SCRIPTED(Tip, HideTip);
  StopAllRoutines();
  messages.clear();
  for (auto& cell : cells) {
    if (!cell->root) continue;
    cell->root->SetActive(false);
    Destroy(cell->root);
  }
  cells.clear();
  newest = nullptr;
  isfree = true;
}
