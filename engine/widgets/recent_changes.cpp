#include "engine/widgets/recent_changes.hpp"

#include "engine/physics/physics.hpp"
#include "engine/widgets/input_field.hpp"
#include "engine/widgets/interface.hpp"
#include "engine/widgets/list_rows.hpp"
#include "engine/widgets/panel.hpp"
#include "engine/widgets/sprite.hpp"

namespace {

constexpr double kNever = std::numeric_limits<double>::infinity();
constexpr double kRolls = 0.25;  // maximum seconds between steps of a rolling number, such as a score

struct RowContent : Component {
  std::string name;  // see ListRows::Name
};
CLASS(RowContent, Component);

struct Written {
  std::optional<std::string> before;           // text in the previous frame, if it changed since
  bool byPlayer = false, wasByPlayer = false;  // the latest change, and the previous one
  double changed = -kNever, since = -kNever;   // `since` ignores the steps of rolling numbers
  double priced = -kNever;                     // last price change that was not by the player
};
std::unordered_map<Ref<Label>, Written> words;  // labels that changed recently

struct NewContent {
  Ref<Node> part;
  bool byPictures = false;  // found by sprite names: ignored for rows with a name
  double since = kNever;    // infinite until a frame has shown it
};
std::vector<NewContent> renewed;
constexpr double kRests = 0.15;  // a pause of this length ends a slide

struct Slide {
  Ref<Node> list;
  double began;
  double ended = kNever;  // infinite until a frame has shown its last step
  Vector3 way{0};
};
std::vector<Slide> slides;

std::vector<std::uint32_t> boxes;                 // ids of active touch boxes
std::unordered_map<std::uint32_t, double> shown;  // time since which each box is shown
double uncovered = -kNever;                       // time at which a full-screen cover went

void UpdateBoxes(double now) {
  static std::vector<std::uint32_t> current;
  current.clear();
  for (auto* collider : Collider::All()) current.push_back(collider->handle.id);
  if (current == boxes) return;
  std::swap(current, boxes);
  std::unordered_map<std::uint32_t, double> before;
  std::swap(before, shown);
  for (auto id : boxes) {
    const auto known = before.find(id);
    shown.emplace(id, known == before.end() ? now : known->second);
  }
}

bool IsDigit(char c) { return c >= '0' && c <= '9'; }
bool IsLetter(char c) { return (c | 32) >= 'a' && (c | 32) <= 'z'; }

// True at "3" or "x3", but not within a name like "Guest12".
bool IsNumberAt(std::string_view text, std::size_t at) {
  return at < text.size() && IsDigit(text[at]) &&
         !(at > 1 && IsLetter(text[at - 1]) && IsLetter(text[at - 2])) && !(at > 0 && IsDigit(text[at - 1]));
}

// Reads a number, such as 1,200, and moves `at` past it.
double ReadNumber(std::string_view text, std::size_t& at) {
  double number = 0;
  for (; at < text.size(); ++at) {
    const bool joins = (text[at] == ',' || text[at] == '.') && at + 1 < text.size() && IsDigit(text[at + 1]);
    if (IsDigit(text[at]))
      number = number * 10 + (text[at] - '0');
    else if (!joins)
      break;
  }
  return number;
}

// True if the text changed. Clocks do not count, nor numbers that change by one, unless they are prices.
bool HasTextChanged(std::string_view before, std::string_view after, bool isPrice) {
  std::size_t i = 0, j = 0;
  while (i < before.size() && j < after.size()) {
    if (IsNumberAt(before, i) && IsNumberAt(after, j)) {
      const bool isClock = j > 0 && after[j - 1] == ':';
      const double was = ReadNumber(before, i), is = ReadNumber(after, j);
      if (!isClock && std::abs(is - was) > (isPrice ? 0 : 1)) return true;
    } else if (before[i++] != after[j++]) {
      return true;
    }
  }
  return i < before.size() || j < after.size();
}

bool IsPrice(const Label& label) {
  return RecentChanges::isPrice && std::ranges::any_of(label.Text(), IsDigit) &&
         RecentChanges::isPrice(label);
}

// True if the label belongs to `target`, not to a touchable object below it.
bool BelongsTo(const Label& label, const Node* target) {
  const auto camera = InterfaceCamera::For(target);
  if (!label.node->IsBelow(target) || !camera) return false;
  const auto touched =
      InterfaceCamera::TopMost(Vector2(camera->GetCamera()->WorldToScreen(label.WorldCenter())));
  return !touched || touched.get() == target || !touched->IsBelow(target);
}

const RowContent* RowOf(const Node* part) { return part->GetInParents<RowContent>(); }

// Sprite names, which with its texts identify a row's content.
std::string SpriteNamesOf(const Node* row) {
  std::string names;
  for (auto* sprite : row->AllInChildren<Sprite>()) names += sprite->SpriteName() + '\n';
  return names;
}

}  // namespace

void RecentChanges::Update(double now, double past) {
  UpdateBoxes(now);
  uncovered = std::min(uncovered, now);
  for (auto& each : renewed) each.since = std::min(each.since, now);
  for (auto& each : slides) each.ended = std::min(each.ended, now);
  std::erase_if(renewed, [&](auto& each) { return each.since < past; });
  std::erase_if(slides, [&](auto& each) { return !each.list || each.ended < past; });
  for (auto& [label, text] : words) {
    if (!label || !text.before) continue;
    const bool isPrice = IsPrice(*label), isOther = HasTextChanged(*text.before, label->Text(), isPrice);
    const bool stoodThere = !text.before->empty();  // false when loaded data fills in
    text.before.reset();
    if (!isOther) continue;
    const bool isHersAsBefore = std::exchange(text.wasByPlayer, text.byPlayer) == text.byPlayer;
    const bool rolls = std::exchange(text.changed, now) > now - kRolls && isHersAsBefore;
    if (rolls && !isPrice) continue;
    text.since = now;
    if (isPrice && stoodThere && !text.byPlayer) text.priced = now;
  }
  std::erase_if(words, [&](auto& each) { return !each.first || each.second.changed < past; });
}

double RecentChanges::UnchangedSince(const Node* target) {
  double since = uncovered;
  if (!target) return since;
  const auto box = target->Get<Collider>();
  if (box) {
    const auto known = shown.find(box->handle.id);
    since = std::max(since, known == shown.end() ? kNever : known->second);
  }
  const auto row = RowOf(target);
  const bool isNamed = row && !row->name.empty();
  for (auto& each : renewed) {
    if (!each.part || (each.byPictures && isNamed)) continue;
    const bool tellsRow = row && !isNamed && each.part->IsBelow(row->node);
    if (tellsRow || target->IsBelow(each.part.get())) since = std::max(since, each.since);
  }
  if (!box || target->Get<InputField>()) return since;  // keys target whole windows; fields change by typing
  if (isNamed && target == row->node) return since;
  for (auto& [label, text] : words)
    if (label && (row && !isNamed ? label->node->IsBelow(row->node) : BelongsTo(*label, target)))
      since = std::max(since, text.before && HasTextChanged(*text.before, label->Text(), IsPrice(*label))
                                  ? kNever
                                  : text.since);
  return since;
}

bool RecentChanges::HasPriceChanged(const Node* target, double since) {
  const auto panel = target && !RowOf(target) ? Panel::Of(target) : nullptr;
  return panel && std::ranges::any_of(words, [&](auto& each) {
           const auto& [label, text] = each;
           return text.priced > since && label && !RowOf(label->node) && Panel::Of(label->node) == panel;
         });
}

void RecentChanges::NoteTextChange(Label* label, std::string before) {
  if (!label->IsActive()) return;
  Written& text = words[label];
  if (text.before) return;
  auto isTyped = [](const InputEvent& event) {
    return event.kind == InputEvent::Kind::Text || event.kind == InputEvent::Kind::Key;
  };
  text.before = std::move(before);
  text.byPlayer = InterfaceCamera::CurrentTouch() || label->node->GetInParents<InputField>() ||
                  std::ranges::any_of(Input::Events(), isTyped);
}

void RecentChanges::MarkScreenNew() { uncovered = kNever; }

void RecentChanges::NoteWindowClosed(const Node* window) {
  constexpr Vector2 kCorner(1);  // an object hit there covers the whole screen
  const auto top = InterfaceCamera::TopMost(kCorner);
  if (top && top->IsBelow(window)) MarkScreenNew();
}

void RecentChanges::MarkNew(Node* part) { renewed.push_back({part}); }

void RecentChanges::NoteSlide(Node* list, Vector3 step) {
  const double now = Time::Real();
  auto slide = std::ranges::find_if(
      slides, [&](auto& each) { return each.list.get() == list && now < each.ended + kRests; });
  if (slide == slides.end()) slide = slides.insert(slide, {list, now});
  slide->ended = kNever;
  slide->way += step;
}

Vector3 RecentChanges::SlideDistance(const Node* target, double endedAfter, double begunAfter) {
  Vector3 way(0);
  for (auto& each : slides)
    if (each.ended > endedAfter && each.began > begunAfter && target && each.list &&
        target->IsBelow(each.list.get()))
      way += each.way;
  return way;
}

void ListRows::Refill(Node* row, const Callback<void()>& fill) {
  const Ref<Node> kept = row;  // `fill` may destroy `row`
  row->GetOrAdd<RowContent>();
  const std::string before = SpriteNamesOf(row);
  fill();
  if (kept && SpriteNamesOf(row) != before) renewed.push_back({row, true});
}

void ListRows::Name(Node* part, const std::string& shown) {
  if (std::exchange(part->GetOrAdd<RowContent>()->name, shown) == shown) return;
  RecentChanges::MarkNew(part);
  EndRest(part);
}
