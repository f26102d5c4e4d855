/*
 * Simulates a turning drum of items. Init measures the drum from two marker nodes and has to run
 * first. ResetIdList keeps one node for each item, BeginRoll gives the kick, and Update advances
 * the roll in fixed steps until one of them ends on an entry and RollFinish calls back. All of
 * this works on m_RollPos, a position in entries that wraps round, which UpdatePos turns into the
 * place and size of the nodes.
 */
#include "client/draws/reel.hpp"

#include "client/model/items/item.hpp"
#include "client/pieces/item_cell.hpp"
#include "client/pieces/item_picture.hpp"

CLASS(LotteryRollBorad, Object);
FIELDS(LotteryRollBorad, OriGo, m_CenterGo, m_ShowGos, m_RollPos, m_RollSpeed, m_SlowDownSpeed, m_MiniSpeed,
       m_CentY, m_AnglePerIndex, m_Radius, m_DistancePerIndex, m_SelectCallBack, m_DragDir, m_StartDragTime);

void LotteryRollBorad::Init(Node* go, MethodCallback3 callBack) {
  SCRIPTED(LotteryRollBorad, Init, go, callBack);
  m_SelectCallBack = callBack;
  OriGo = go->Need("Scroll View/Item");
  OriGo->SetActive(false);
  Node* neighbour = go->Need("Scroll View/Pos_1");
  m_CentY = go->Need("Scroll View/Pos_0")->LocalPosition().y;
  // The neighbour's scale is taken as the cosine of one entry's angle. With scale 0.8 and 60 units
  // above the centre, the sine is 0.6, the radius 100 and an entry about 64 units of arc. The
  // scale must not be 1, as the sine would be 0.
  m_AnglePerIndex = std::acos(neighbour->LocalScale().x);
  m_Radius = (neighbour->LocalPosition().y - m_CentY) / std::sin(m_AnglePerIndex);
  m_DistancePerIndex = m_Radius * m_AnglePerIndex;
}

void LotteryRollBorad::SetIdList(std::vector<int> Ids, int select) {
  SCRIPTED(LotteryRollBorad, SetIdList, Ids, select);
  ResetIdList(Ids, -1);
  m_RollPos = m_RollSpeed = 0;
  m_CenterGo = m_ShowGos.empty() ? nullptr : m_ShowGos[0].get();
  UpdatePos();
}

void LotteryRollBorad::ResetIdList(std::vector<int> Ids, int idx) {
  SCRIPTED(LotteryRollBorad, ResetIdList, Ids, idx);
  // Nodes are dropped and added at the end, so the ones that remain keep their index.
  for (; m_ShowGos.size() > Ids.size(); m_ShowGos.pop_back()) Destroy(m_ShowGos.back().get());
  for (std::size_t i = 0; i < Ids.size(); ++i) {
    if (i == m_ShowGos.size()) {
      m_ShowGos.emplace_back(OriGo->Copy(OriGo->Parent()));
      m_ShowGos.at(i)->name = std::to_string(i);
    }
    if (static_cast<int>(i) != idx) FillItem(&*m_ShowGos.at(i), Ids[i]);
  }
}

void LotteryRollBorad::FillItem(Node* go, int id) {
  SCRIPTED(LotteryRollBorad, FillItem, go, id);
  auto item = ItemCell::ThingOf(id);
  ItemPicture::Show(go->Need("background/Icon")->Need<Image>(), item);
  go->Need("background/Label")->Need<Label>()->SetText(item->Name);
}

void LotteryRollBorad::BeginRoll(Vector2 dir) {
  SCRIPTED(LotteryRollBorad, BeginRoll, dir);
  constexpr float kSecondsOfAKick = 0.1f;
  m_DragDir = dir;
  // The kick also sets the starting position: -200 at 50 units per entry is entry -4, which
  // CheckRollPos wraps to 6 of 10.
  m_RollPos = dir.y / m_DistancePerIndex;
  m_CenterGo = nullptr;
  CheckRollPos();
  UpdatePos();
  m_StartDragTime = static_cast<float>(Time::Real());
  if (dir.y == 0) return;
  m_RollSpeed = dir.y / kSecondsOfAKick;
  CheckSpeed();
}

bool LotteryRollBorad::Update(float time) {
  SCRIPTED(LotteryRollBorad, Update, time);
  if (m_ShowGos.empty()) return false;
  // The speed isn't cleared at a stop, so a caller that goes on after false would move the reel
  // again.
  for (int due = steps.Take(time); due > 0; --due)
    if (!Step()) return false;
  return true;
}

bool LotteryRollBorad::Step() {
  constexpr float kSnapsWithin = 0.01f;
  const float before = m_RollPos;
  m_RollPos += m_RollSpeed * FrameSteps::kSeconds / m_DistancePerIndex;
  bool stops = false;
  if (std::abs(m_RollSpeed) > m_MiniSpeed) {
    m_RollSpeed -= std::copysign(m_SlowDownSpeed, m_RollSpeed);
    CheckSpeed();
  } else {  // a step may pass an entry: stop there, too
    // Going from 3.02 to 2.98 crosses entry 3 and stops there. The test needs unwrapped positions,
    // so it comes before CheckRollPos.
    stops = std::abs(std::round(m_RollPos) - m_RollPos) < kSnapsWithin ||
            std::floor(before) != std::floor(m_RollPos);
    if (stops) m_RollPos = std::round(m_RollPos);
  }
  CheckRollPos();
  UpdatePos();
  if (stops) RollFinish();
  return !stops;
}

void LotteryRollBorad::Release() { SCRIPTED(LotteryRollBorad, Release); }

void LotteryRollBorad::UpdatePos() {
  SCRIPTED(LotteryRollBorad, UpdatePos);
  constexpr float kSeenOnEachSide = 3;
  const auto count = static_cast<float>(m_ShowGos.size());
  for (std::size_t i = 0; i < m_ShowGos.size(); ++i) {
    float away = static_cast<float>(i) - m_RollPos;
    // Takes the shorter way round: of 10 entries at position 9, entry 0 is -9 away, which becomes
    // 1.
    if (std::abs(away) > count / 2) away -= std::copysign(count, away);
    const float angle = away * m_AnglePerIndex, facing = std::abs(std::cos(angle));
    m_ShowGos[i]->SetActive(std::abs(away) <= kSeenOnEachSide);
    m_ShowGos[i]->SetLocalPosition({0, m_CentY - m_Radius * std::sin(angle), 0});
    m_ShowGos[i]->SetLocalScale({(facing + 1) / 2, facing, 1});
  }
}

void LotteryRollBorad::CheckRollPos() {
  SCRIPTED(LotteryRollBorad, CheckRollPos);
  const auto count = static_cast<float>(m_ShowGos.size());
  // fmod keeps the sign, so a negative position needs the second round: -4 of 10 stays -4, then
  // becomes 6.
  m_RollPos = m_ShowGos.empty() ? 0 : std::fmod(std::fmod(m_RollPos, count) + count, count);
}

void LotteryRollBorad::CheckSpeed() {
  SCRIPTED(LotteryRollBorad, CheckSpeed);
  if (std::abs(m_RollSpeed) < m_MiniSpeed) m_RollSpeed = std::copysign(m_MiniSpeed, m_RollSpeed);
}

void LotteryRollBorad::RollFinish() {
  SCRIPTED(LotteryRollBorad, RollFinish);
  // Step has rounded and wrapped the position, so the cast loses nothing and the index is in
  // range.
  const int index = static_cast<int>(m_RollPos);
  m_CenterGo = m_ShowGos.at(static_cast<std::size_t>(index));
  if (m_SelectCallBack) m_SelectCallBack(Args{m_CenterGo.get(), index});
}
