#include "client/ui/overlay/tip.hpp"

#include "client/core/helper.hpp"
#include "client/core/prefab_manager.hpp"
#include "client/ui/overlay/dimming.hpp"
#include "client/ui/overlay/top_ui.hpp"
#include "engine/widgets/interface.hpp"

CLASS(Tip, LuaBehaviour);
FIELDS(Tip, sprite);

void Tip::Wake() {
  LuaBehaviour::Wake();
  sprite->node->SetActive(false);
}

void Tip::ShowTipMessage(std::string message, float duration, MethodCallback1 function) {
  SCRIPTED(Tip, ShowTipMessage, message, duration, function);
  constexpr float kLettersASecond = 16, kLongestRead = 6;
  const float toRead = std::min(static_cast<float>(Units(message)) / kLettersASecond, kLongestRead);
  messages.push_back({message, std::max(duration, toRead), function});
  ShowNext();
}

void Tip::ShowNext() {
  if (!isfree || messages.empty()) return;
  if (newest) newest->mayStay = false;
  const Message message = std::move(messages.front());
  messages.pop_front();
  CellPtr cell = Create(message.text);
  cell->before = newest;
  cell->time = message.time;
  cell->callback = message.callback;
  newest = cell;
  cells.push_back(cell);
  isfree = false;
  auto* label = cell->root->Need("Label")->Need<Label>();
  label->Run(Live(cell));
  label->Run(Push(cell));
}

Tip::CellPtr Tip::Create(const std::string& text) {
  constexpr int kEnds = 36, kRims = 16;  // of the plate beside its text, above and below it
  auto cell = std::make_shared<Cell>();
  cell->root = PrefabManager::Instantiate(sprite->node);
  cell->root->SetActive(true);
  cell->animator = cell->root->Get<Animator>();
  auto* plate = cell->root->Need<Sprite>();
  plate->SetAlpha(0);  // the animation shows it
  auto* label = cell->root->Need("Label")->Need<Label>();
  label->SetText(text);
  plate->SetWidth(static_cast<int>(label->PrintedSize().x) + 2 * kEnds);
  plate->SetHeight(std::max(plate->Height(), static_cast<int>(label->PrintedSize().y) + 2 * kRims));
  FindRoom(plate->LocalSize());
  cell->startY = cell->root->LocalPosition().y;
  cell->height = static_cast<float>(sprite->Height());  // its rise frees no more, however many lines it has
  return cell;
}

// Over a scene below the upper row. Over a window in that row, beside the currencies: what it tells about is
// mostly the window's first line.
void Tip::FindRoom(Vector2 size) {
  constexpr float kRises = 64, kOverScene = 199, kUpperRow = 41, kCurrencies = 508, kMargin = 8;
  const Vector2 half = InterfaceRoot::Size() / 2.0f;
  const auto camera = InterfaceCamera::For(node);
  if (!camera) return;
  const Vector3 usual = camera->GetCamera()->WorldToScreen(node->Parent()->ToWorld({0, kOverScene, 0}));
  const auto below = InterfaceCamera::TopMost(Vector2(usual));
  const auto layer = below ? InterfaceRoot::Of(below.get()) : nullptr;
  Vector2 place(0, kOverScene);
  if (layer && layer->node->name == "NormalUI") {
    place.y = half.y - std::max(kUpperRow, size.y / 2 + kMargin);
    if (std::ranges::count(TopUI::Instance().Shown(), TopName::Riches) && !Dimming::ShadeIsShown())
      place.x = std::max(std::min(0.0f, half.x - kCurrencies - size.x / 2), size.x / 2 + kMargin - half.x);
  }
  node->SetLocalPosition({place.x, place.y - kRises, 0});
}

Routine Tip::Live(CellPtr cell) {
  cell->animator->Play("topui1");
  do {
    co_await NextFrame();
    Report(cell);
  } while (cell->animator->NormalizedTime() < 1);

  for (const double since = Time::Real(); cell->mayStay && Time::Real() - since <= cell->time;)
    co_await NextFrame();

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

// Once it has made room, the next one comes.
void Tip::Report(const CellPtr& cell) {
  if (cell->reported || std::abs(cell->root->LocalPosition().y - cell->startY) <= cell->height) return;
  cell->reported = true;
  isfree = true;
  ShowNext();
}

// A tip that is in the way of a new one hurries more and more.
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
