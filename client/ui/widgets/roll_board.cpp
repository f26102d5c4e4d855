/*
 * Shows texts on a wheel whose position, m_RollPos, is counted in entries. Init measures the wheel
 * from two marks and has to run before SetStrList, which copies the template entry. A drag turns
 * the wheel directly; letting go gives it a speed, and Update then runs fixed steps that slow it
 * until it settles on an entry and reports the text. Both ways go through Turn, which keeps the
 * position in range and calls Place.
 */
#include "client/ui/widgets/roll_board.hpp"

#include "client/core/helper.hpp"
#include "client/core/prefab_manager.hpp"
#include "engine/widgets/interface.hpp"

CLASS(RollBorad, Object);
FIELDS(RollBorad, normalColor, m_RollPos);

namespace {
constexpr float kLeastSpeed = 50, kSlowDown = 20, kNear = 0.01f, kShown = 3;
}

void RollBorad::Init(Node* go, MethodCallback2 callback) {
  SCRIPTED(RollBorad, Init, go, callback);
  auto* listener = Listener::Get(go);
  listener->onPress.Set({this, &RollBorad::OnPress});
  listener->onDrag.Set({this, &RollBorad::OnDrag});
  selected = callback;
  original = Helper::GetGo(go, "Scroll View/LabelPfb");
  original->SetActive(false);
  centerColor = original->Need<Label>()->GetColor();
  const Node* first = go->Need("Scroll View/Pos_0");
  const Node* second = go->Need("Scroll View/Pos_1");
  center = first->LocalPosition();
  // The mark's scale is the cosine of the angle between entries. With scale 0.8 and Pos_1 60 above
  // Pos_0, the sine is 0.6, the radius 100 and the arc about 64. The scale must lie between 0 and
  // 1, and Pos_1 above Pos_0, so that distance is positive and a step has the sign of speed.
  angle = std::acos(second->LocalScale().x);
  radius = (second->LocalPosition().y - center.y) / std::sin(angle);
  distance = radius * angle;
}

void RollBorad::SetStrList(std::vector<std::string> list, std::string select) {
  SCRIPTED(RollBorad, SetStrList, list, select);
  texts = std::move(list);
  while (entries.size() > texts.size()) {
    Destroy(entries.back().label->node);
    entries.pop_back();
  }
  while (entries.size() < texts.size()) {
    Node* copy = PrefabManager::Instantiate(original.get(), original->Parent());
    entries.push_back({copy->Get<Label>(), Helper::GetGo(copy, "Sprite")});
  }
  rolling = false;
  speed = 0;
  m_RollPos = 0;
  middle = nullptr;
  for (std::size_t i = 0; i < texts.size(); ++i) {
    entries[i].label->SetText(texts[i]);
    entries[i].label->SetColor(normalColor);
    // The last of several equal texts wins; if none matches, the wheel starts at entry 0. The
    // callback is not called here.
    if (texts[i] == select) m_RollPos = static_cast<float>(i);
  }
  if (entries.empty()) return;
  middle = entries[static_cast<std::size_t>(m_RollPos)].label;
  middle->SetColor(centerColor);
  Place();
}

// Places entries around an endless wheel; hides those on its back.
void RollBorad::Place() {
  const auto count = static_cast<float>(Count());
  for (std::size_t i = 0; i < entries.size(); ++i) {
    float away = static_cast<float>(i) - m_RollPos;
    // Takes the shorter way round: with 10 entries and the position at 9.5, entry 0 is -9.5 away
    // and becomes 0.5.
    if (std::abs(away) > count / 2) away += away < 0 ? count : -count;
    Node* entry = entries[i].label->node;
    entry->SetActive(std::abs(away) <= kShown);
    const float size = std::abs(std::cos(away * angle));
    entry->SetLocalPosition({center.x, center.y - radius * std::sin(away * angle), 0});
    entry->SetLocalScale({(size + 1) / 2, size, 1});
    if (entries[i].backing) entries[i].backing->SetLocalScale({2 / (size + 1), 1, 1});  // keeps its width
  }
}

void RollBorad::Turn(float by) {
  const auto count = static_cast<float>(Count());
  // fmod keeps the sign, so a negative result is lifted by count. A tiny negative one can round up
  // to count itself, hence the second test. Callers rule out an empty wheel, where fmod would give
  // NaN.
  m_RollPos = std::fmod(m_RollPos + by, count);
  if (m_RollPos < 0) m_RollPos += count;
  if (m_RollPos >= count) m_RollPos = 0;
  if (std::abs(m_RollPos - std::round(m_RollPos)) < kNear) LogInfo("Play roll sound");
  Place();
}

void RollBorad::EnsureLeastSpeed() {
  if (std::abs(speed) < kLeastSpeed) speed = speed > 0 ? kLeastSpeed : -kLeastSpeed;
}

bool RollBorad::Update(float seconds) {
  SCRIPTED(RollBorad, Update, seconds);
  if (dragging || !rolling || entries.empty()) return false;
  // The slowdown is a fixed amount for each step, so it does not depend on the frame rate.
  for (int due = steps.Take(seconds); due > 0; --due)
    if (!Step()) return false;
  return true;
}

bool RollBorad::Step() {
  const float before = m_RollPos, step = speed * FrameSteps::kSeconds / distance;
  if (std::abs(speed) > kLeastSpeed) {
    Turn(step);
    // A speed of 130 falls to 110, 90, 70 and 50; from then on the wheel looks for an entry to
    // stop at.
    speed -= speed > 0 ? kSlowDown : -kSlowDown;
    EnsureLeastSpeed();
    return true;
  }
  // Stops at the next entry, even if the step would pass it.
  const float next = speed > 0 ? std::ceil(before - kNear) : std::floor(before + kNear);
  // The margin catches an entry just passed: from 3.005 forwards, next is 3 and not 4, and the
  // wheel goes back by 0.005.
  if (std::abs(next - before) > std::abs(step) + kNear) return Turn(step), true;
  Turn(next - before);
  // A position just below count rounds up to count; the remainder makes that entry 0.
  Settle(static_cast<int>(std::lround(m_RollPos)) % Count());
  return false;
}

void RollBorad::Settle(int index) {
  rolling = false;
  speed = 0;
  middle = entries[static_cast<std::size_t>(index)].label;
  middle->SetColor(centerColor);
  if (selected) selected(texts[static_cast<std::size_t>(index)]);
}

void RollBorad::Release() {
  SCRIPTED(RollBorad, Release);
  // The position may stay between two entries, and no text is reported.
  rolling = false;
}

void RollBorad::OnPress(Node*, bool down) {
  dragging = down;
  if (down) {
    pressed = Time::Real();
    dragged = 0;
    return;
  }
  // A press without a drag only holds the wheel: rolling and speed are kept, so a turning wheel
  // goes on.
  if (dragged == 0 || entries.empty()) return;
  const auto held = static_cast<float>(Time::Real() - pressed);
  // A quick flick keeps its pace: 60 units in 0.2 seconds give 300 a second. After a longer hold
  // only the direction to the nearest entry counts, such as forwards from 2.7, and
  // EnsureLeastSpeed supplies the size.
  speed = held < 0.3f ? dragged / std::max(held, 0.001f) : std::round(m_RollPos) > m_RollPos ? 1.0f : -1.0f;
  EnsureLeastSpeed();
  rolling = true;
}

void RollBorad::OnDrag(Node*, Vector2 delta) {
  if (entries.empty()) return;
  delta *= InterfaceRoot::PixelSize();
  dragged += delta.y;
  if (middle) middle->SetColor(normalColor);
  middle = nullptr;
  Turn(delta.y / distance);
}
