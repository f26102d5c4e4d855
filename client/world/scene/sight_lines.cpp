#include "client/world/scene/sight_lines.hpp"

#include "client/world/scene/solid_things.hpp"
#include "engine/base/time.hpp"

CLASS(SightLines, Component);
FIELDS(SightLines, Instance);
METHODS(SightLines, FreeShare);

namespace {

constexpr float kCell = 0.5f;
constexpr int kSide = 128;                           // cells; larger coordinates wrap around
constexpr float kLowest = 0.4f, kHighest = 3;        // the heights between a figure and its camera
constexpr float kClearance = 0.2f, kNearest = 0.9f;  // camera's distance from obstacles; from the figure
const Vector3 kEyes(0, 0.25f, 0);                    // above a figure's middle
constexpr float kPasses = 0.15f;                     // seconds for which a hidden figure is tolerated
constexpr float kComesIn = 12, kGoesOut = 2.5f;      // share of the remaining way per second

template <class Visit>
void ForEachCell(const Vector3& low, const Vector3& high, Visit visit) {
  auto cell = [](float at) { return static_cast<int>(std::floor(at / kCell)); };
  for (int x = cell(low.x); x <= cell(high.x); ++x)
    for (int z = cell(low.z); z <= cell(high.z); ++z)
      visit(static_cast<std::size_t>(x & (kSide - 1)) * kSide + static_cast<std::size_t>(z & (kSide - 1)));
}

// Share of `way` to the triangle; 1 if it misses.
float ShareToTriangle(const std::array<Vector3, 3>& corners, const Vector3& from, const Vector3& way) {
  const Vector3 side = corners[1] - corners[0], other = corners[2] - corners[0], off = from - corners[0];
  const Vector3 p = glm::cross(way, other), q = glm::cross(off, side);
  const float size = glm::dot(side, p);
  if (std::abs(size) < 1e-9f) return 1;
  const float u = glm::dot(off, p) / size, v = glm::dot(way, q) / size, at = glm::dot(other, q) / size;
  return u >= 0 && v >= 0 && u + v <= 1 && at > 0 ? at : 1;
}

}  // namespace

void SightLines::Wake() {
  Instance = this;
  cells.resize(kSide * kSide);
  links.resize(1);
  SolidThings::Visit([this](auto& triangle) { Note(triangle); });
}

void SightLines::Note(const Triangle& triangle) {
  const Vector3 low = glm::min(triangle[0], glm::min(triangle[1], triangle[2])),
                high = glm::max(triangle[0], glm::max(triangle[1], triangle[2]));
  if (high.y < kLowest || low.y > kHighest) return;
  const auto number = static_cast<std::uint32_t>(triangles.size());
  triangles.push_back(triangle);
  ForEachCell(low, high, [&](auto cell) {
    links.push_back({number, std::exchange(cells[cell], static_cast<std::uint32_t>(links.size()))});
  });
}

float SightLines::FreeShare(const Vector3& from, const Vector3& to) const {
  float free = 1;
  ForEachCell(glm::min(from, to), glm::max(from, to), [&](auto cell) {
    for (auto link = cells[cell]; link; link = links[link].next)
      free = std::min(free, ShareToTriangle(triangles[links[link].triangle], from, to - from));
  });
  return free;
}

float SightLines::EaseCameraDistance(const Vector3& figure, const Vector3& camera) {
  const float length = glm::distance(figure, camera);
  // A figure counts as hidden if its middle or its eyes are covered.
  const float free = std::min(FreeShare(figure, camera), FreeShare(figure + kEyes, camera));
  hiddenFor = free < 1 ? hiddenFor + Time::Frame() : 0;
  const float wanted =
      hiddenFor > kPasses ? std::min(std::max(free * length - kClearance, kNearest) / length, 1.0f) : 1;
  share = Lerp(share, wanted, std::min(Time::Frame() * (wanted < share ? kComesIn : kGoesOut), 1.0f));
  return share;
}
