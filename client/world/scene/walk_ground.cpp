/*
 * Turns the meshes of a scene into a grid of free and blocked cells, then answers questions about
 * standing, sliding and path finding from it. Wake finds the meshes and builds the grid; the
 * queries just read `free`, `steps` and the grid's measures. Points are judged with FreeShareAt,
 * which smooths between cells, while FindWay searches whole cells and then straightens the result
 * with IsWayFree. Without an area mesh the grid stays empty, and Nearest, Slide and FindWay accept
 * the wanted place. Taps on the ground and seats go to scripts, those on entrances open a window.
 */
#include "client/world/scene/walk_ground.hpp"

#include <queue>

#include "client/ui/ui_manager.hpp"
#include "client/world/scene/solid_things.hpp"

CLASS(WalkGround, SceneInputReceiver);
FIELDS(WalkGround, Instance, area, blocks, raised);
METHODS(WalkGround, FindWay, Nearest, IsFree, Slide);
CLASS(SceneSeat, SceneInputReceiver);
CLASS(BuildingEntrance, SceneInputReceiver);
FIELDS(BuildingEntrance, window);

static float Cross(Vector2 a, Vector2 b) { return a.x * b.y - a.y * b.x; }

// Returns the distance of `point` from a segment, seen from above.
static float DistanceToSegment(const Vector3& from, const Vector3& to, const Vector3& point) {
  const Vector2 way(to.x - from.x, to.z - from.z), off(point.x - from.x, point.z - from.z);
  const float length = glm::dot(way, way);
  return glm::distance(off, way * (length > 0 ? Clamp01(glm::dot(off, way) / length) : 0));
}

// Keeps the height of the last corner, so triangles are taken as level. `size` is twice the area,
// and its sign tells the winding.
WalkGround::Triangle::Triangle(const MeshRenderer& mesh, std::size_t first) {
  for (std::size_t k = 0; k < 3; ++k) {
    const Vector3 point = mesh.node->ToWorld(mesh.mesh->vertices[mesh.mesh->indices[first + k]].position);
    corners[k] = {point.x, point.z};
    height = point.y;
  }
  size = Cross(corners[1] - corners[0], corners[2] - corners[0]);
}

bool WalkGround::Triangle::Contains(Vector2 at, float margin) const {
  for (std::size_t k = 0; k < 3; ++k) {
    const Vector2 edge = corners[(k + 1) % 3] - corners[k];
    // The cross product divided by the edge's length is the distance from that edge, positive
    // inside once the sign of `size` evens out the winding. A margin of 0.25 thus accepts points
    // up to 0.25 outside an edge.
    if (Cross(edge, at - corners[k]) * (size > 0 ? 1.0f : -1.0f) < -margin * glm::length(edge)) return false;
  }
  return true;
}

std::vector<WalkGround::Triangle> WalkGround::TrianglesOf(const MeshRenderer& mesh) {
  // Upright triangles cover no ground, and the sign of their size says nothing about the winding.
  constexpr float kUpright = 1e-5f;
  std::vector<Triangle> found;
  for (std::size_t i = 0; i + 2 < mesh.mesh->indices.size(); i += 3)
    if (const Triangle triangle(mesh, i); std::abs(triangle.size) >= kUpright) found.push_back(triangle);
  return found;
}

void WalkGround::Wake() {
  SceneInputReceiver::Wake();
  Instance = this;
  if (!area) area = node->Get<MeshRenderer>();
  for (auto [mesh, name] : {std::pair(&blocks, "walk_blocks"), {&raised, "walk_raised"}})
    if (Node* beside = !*mesh && node->Parent() ? node->Parent()->Find(name) : nullptr)
      *mesh = beside->Get<MeshRenderer>();
  BuildGrid();
}

// Fills the grid: a cell is free inside the area and away from blocks.
void WalkGround::BuildGrid() {
  if (!area || !area->mesh) return;
  Vector2 low(1e9f), high(-1e9f);
  for (auto& vertex : area->mesh->vertices) {
    Vector3 point = area->node->ToWorld(vertex.position);
    low = glm::min(low, Vector2(point.x, point.z));
    high = glm::max(high, Vector2(point.x, point.z));
    height = point.y;
  }
  corner = low;
  width = static_cast<int>((high.x - low.x) / kCell) + 1;
  depth = static_cast<int>((high.y - low.y) / kCell) + 1;
  free.assign(static_cast<std::size_t>(width) * depth, 0);
  // The order matters: blocks close cells that the area opened, `steps` must be known before
  // BlockCells asks for heights, and the largest part can be chosen once nothing more gets
  // blocked.
  Fill(*area, 1, 0);
  if (blocks && blocks->mesh) Fill(*blocks, 0, kMargin);
  if (raised && raised->mesh) steps = TrianglesOf(*raised);
  SolidThings::Visit([this](auto& triangle) { BlockCells(triangle); });
  KeepLargestPart();
}

// Blocks cells with scenery at knee to chest height: counters, tables, bushes, benches.
void WalkGround::BlockCells(const std::array<Vector3, 3>& triangle) {
  constexpr float kKnee = 0.35f, kChest = 0.9f, kHighestFloor = 1;
  const auto& [a, b, c] = triangle;
  const Vector3 low = glm::min(a, glm::min(b, c)), high = glm::max(a, glm::max(b, c));
  // With the ground at 0, heights from 0.35 to 1.9 pass this cheap test. meetsBody then narrows
  // them to the floor beneath: on a step 0.5 high, 0.85 to 1.4.
  if (high.y < height + kKnee || low.y > height + kHighestFloor + kChest) return;  // most triangles
  const auto meetsBody = [&] {  // checked last: most things lie off the grid
    const float floor = HeightAt((low + high) / 2.0f);
    return high.y >= floor + kKnee && low.y <= floor + kChest;
  };
  const Cell from = CellOf(low - kMargin), to = CellOf(high + kMargin);
  for (int z = std::max(from.z, 0); z <= std::min(to.z, depth - 1); ++z)
    for (int x = std::max(from.x, 0); x <= std::min(to.x, width - 1); ++x) {
      char& cell = free[static_cast<std::size_t>(z * width + x)];
      // Measures to the edges, since walls are lines from above. The middle of a wide tabletop can
      // stay free here and is left to KeepLargestPart.
      for (int side = 0; side < 3 && cell; ++side) {
        if (DistanceToSegment(triangle[side], triangle[(side + 1) % 3], MiddleOf({x, z})) >= kMargin)
          continue;
        // The floor is taken at the triangle's middle, so the answer holds for the remaining cells
        // too.
        if (!meetsBody()) return;
        cell = 0;
      }
    }
}

// Drops enclosed ground that no way leads to, like the middle of a carousel.
void WalkGround::KeepLargestPart() {
  // Flood fill over the four sides of a cell. FindWay takes a diagonal just where both side cells
  // are open, so it can't leave a part found here.
  std::vector<char> unseen = std::exchange(free, std::vector<char>(free.size()));
  std::vector<std::size_t> largest;
  for (std::size_t first = 0; first < unseen.size(); ++first) {
    std::vector<std::size_t> part;
    const auto add = [&](int x, int z) {
      const auto cell = static_cast<std::size_t>(z * width + x);
      // The bounds come first, as a cell number computed outside the grid could fall into another
      // row. Clearing `unseen` on entry keeps a cell from being added twice.
      if (x >= 0 && z >= 0 && x < width && z < depth && std::exchange(unseen[cell], 0)) part.push_back(cell);
    };
    add(static_cast<int>(first) % width, static_cast<int>(first) / width);
    for (std::size_t i = 0; i < part.size(); ++i) {
      const int x = static_cast<int>(part[i]) % width, z = static_cast<int>(part[i]) / width;
      add(x - 1, z), add(x + 1, z), add(x, z - 1), add(x, z + 1);
    }
    if (part.size() > largest.size()) largest = std::move(part);
  }
  for (const auto cell : largest) free[cell] = 1;
}

void WalkGround::Fill(const MeshRenderer& mesh, char value, float margin) {
  for (auto& triangle : TrianglesOf(mesh)) {
    auto& p = triangle.corners;
    Vector2 low = glm::min(p[0], glm::min(p[1], p[2])) - margin,
            high = glm::max(p[0], glm::max(p[1], p[2])) + margin;
    Cell from = CellOf({low.x, 0, low.y}), to = CellOf({high.x, 0, high.y});
    for (int z = std::max(from.z, 0); z <= std::min(to.z, depth - 1); ++z)
      for (int x = std::max(from.x, 0); x <= std::min(to.x, width - 1); ++x) {
        Vector3 middle = MiddleOf({x, z});
        if (triangle.Contains({middle.x, middle.z}, margin))
          free[static_cast<std::size_t>(z * width + x)] = value;
      }
  }
}

float WalkGround::HeightAt(const Vector3& point) const {
  float top = height;
  for (auto& step : steps)
    if (step.height > top && step.Contains({point.x, point.z}, 0)) top = step.height;
  return top;
}

float WalkGround::HeightDifference(Vector3 from, Vector3 to) {
  return Instance ? Instance->HeightAt(to) - Instance->HeightAt(from) : 0;
}

WalkGround::Cell WalkGround::CellOf(const Vector3& point) const {
  auto number = [](float at, int most) {  // clamps to one cell outside, also for NaN
    return at >= 0 && at < static_cast<float>(most) ? static_cast<int>(at) : at > 0 ? most : -1;
  };
  return {number((point.x - corner.x) / kCell, width), number((point.z - corner.y) / kCell, depth)};
}
Vector3 WalkGround::MiddleOf(Cell cell) const {
  return {corner.x + (static_cast<float>(cell.x) + 0.5f) * kCell, height,
          corner.y + (static_cast<float>(cell.z) + 0.5f) * kCell};
}
Vector3 WalkGround::StandingPointOf(Cell cell) const {
  Vector3 point = MiddleOf(cell);
  point.y = HeightAt(point);
  return point;
}
bool WalkGround::IsOpen(Cell cell) const {
  return cell.x >= 0 && cell.z >= 0 && cell.x < width && cell.z < depth &&
         free[static_cast<std::size_t>(cell.z * width + cell.x)];
}

// Interpolates between the middles of cells, so that slanted walls have no steps.
WalkGround::Share WalkGround::FreeShareAt(const Vector3& point) const {
  // Half a cell back gives the lower left of the four cells whose middles surround the point. If
  // the two eastern ones are blocked and the others open, the share falls from 1 to 0 between the
  // middles and reaches `kEdge` at 0.45 of a cell.
  const Cell cell = CellOf(point - kCell / 2);
  const Vector3 middle = MiddleOf(cell);
  const float x = Clamp01((point.x - middle.x) / kCell), z = Clamp01((point.z - middle.z) / kCell);
  const auto open = [&](int east, int north) {
    return IsOpen({cell.x + east, cell.z + north}) ? 1.0f : 0.0f;
  };
  const float here = open(0, 0), east = open(1, 0), north = open(0, 1), both = open(1, 1);
  return {Lerp(Lerp(here, east, x), Lerp(north, both, x), z),
          {Lerp(east - here, both - north, z), Lerp(north - here, both - east, x)}};
}
bool WalkGround::IsFree(Vector3 point) { return IsOpen(CellOf(point)); }
bool WalkGround::MayStand(const Vector3& point) const {
  return IsOpen(CellOf(point)) || FreeShareAt(point).free >= kEdge;
}

// Pushes each pace back along the gradient of the free share, so that players slide along walls. From outside
// the ground, as after a cut corner, they can only come back.
Vector3 WalkGround::Slide(Vector3 from, Vector3 to) {
  constexpr float kPace = kCell / 3, kBeyond = kEdge + 0.01f;
  constexpr float kHardly = 0.02f;  // share of the step: below it, stand still without jitter
  constexpr int kTries = 3;
  const Vector3 step(to.x - from.x, 0, to.z - from.z);
  // No pace is longer than a third of a cell, or a fast step could jump over a thin block. A step
  // of 0.25 gives 3 paces of 0.083.
  const int paces = static_cast<int>(glm::length(step) / kPace) + 1;
  const Vector3 pace = step / static_cast<float>(paces);
  Vector3 place = from;
  for (int i = 0; i < paces; ++i) {
    Vector3 next = place + pace;
    for (int tries = 0; tries < kTries; ++tries) {
      const Share share = FreeShareAt(next);
      const float slope = glm::length(share.grows);
      if (share.free >= kEdge || slope == 0) break;
      // The missing share divided by the slope is a distance in cells. At a share of 0.3 and a
      // slope of 1, the push is 0.26 cells, or 0.078 units, unless the pace is shorter.
      const Vector2 back =
          share.grows / slope * std::min((kBeyond - share.free) / slope * kCell, glm::length(pace));
      next += Vector3(back.x, 0, back.y);
    }
    // On the ground both distances are 0, so the move goes on; a pace that leads farther away ends
    // the slide.
    if (DistanceToGround(next) > DistanceToGround(place)) break;
    place = next;
  }
  // Compares progress along the step, not distance, so slipping sideways on a wall hit head-on
  // counts as standing still.
  if (glm::dot(place - from, step) < kHardly * glm::dot(step, step)) return from;
  return place + Vector3(0, HeightDifference(from, place), 0);
}

// Measures from the point, not its cell, or players at the corner of a post could walk through the post.
std::optional<WalkGround::Cell> WalkGround::NearestCell(const Vector3& point) const {
  if (free.empty()) return std::nullopt;
  const Cell at = CellOf(point), cell{std::clamp(at.x, 0, width - 1), std::clamp(at.z, 0, depth - 1)};
  // Searches square rings outward and returns from the first that has an open cell. Inner rows of
  // a ring look at their two ends alone: in ring 2, x is -2 or 2.
  for (int ring = 0; ring < std::max(width, depth); ++ring) {
    std::optional<Cell> best;
    float least = 0;
    for (int z = -ring; z <= ring; ++z)
      for (int x = -ring; x <= ring; x += std::abs(z) == ring ? 1 : std::max(2 * ring, 1))
        if (Cell other{cell.x + x, cell.z + z}; IsOpen(other)) {
          const float away = glm::distance(MiddleOf(other), Vector3(point.x, height, point.z));
          if (best && away >= least) continue;
          least = away;
          best = other;
        }
    if (best) return best;
  }
  return std::nullopt;
}

Vector3 WalkGround::Nearest(Vector3 point) {
  if (!MayStand(point)) {
    const auto cell = NearestCell(point);
    if (!cell) return point;
    point = StandingPointOf(*cell);
  }
  return {point.x, HeightAt(point), point.z};
}

float WalkGround::DistanceToGround(Vector3 point) {
  const auto cell = MayStand(point) ? std::nullopt : NearestCell(point);
  if (!cell) return 0;
  // Measures to the cell's square, not its middle: 0.35 to the east of the middle gives 0.35 -
  // 0.15 = 0.2.
  const Vector3 off = glm::abs(point - MiddleOf(*cell)) - kCell / 2;
  return glm::length(glm::max(Vector2(off.x, off.z), 0.0f));
}

bool WalkGround::IsWayFree(const Vector3& from, const Vector3& to) const {
  Vector3 way = to - from;
  int steps = static_cast<int>(glm::length(way) / (kCell / 2)) + 1;
  for (int i = 0; i <= steps; ++i)
    if (!MayStand(from + way * (static_cast<float>(i) / static_cast<float>(steps)))) return false;
  return true;
}

std::vector<Vector3> WalkGround::FindWay(Vector3 from, Vector3 to) {
  if (free.empty()) return {to};
  to = Nearest(to);
  from.y = height;
  if (IsWayFree(from, to)) return {to};
  auto start = NearestCell(from), goal = NearestCell(to);
  if (!start || !goal) return {};

  auto index = [this](Cell cell) { return static_cast<std::size_t>(cell.z * width + cell.x); };
  auto rest = [&](Cell cell) {
    // Apart from rounding, the straight line in cells doesn't overestimate the rest of the way, so
    // the search can stop once the goal tops the queue.
    return std::hypot(static_cast<float>(cell.x - goal->x), static_cast<float>(cell.z - goal->z));
  };
  struct Open {
    float cost;
    Cell cell;
    // Reversed, because priority_queue puts the largest on top and the cheapest is wanted.
    bool operator<(const Open& other) const { return cost > other.cost; }
  };
  std::vector<float> costs(free.size(), 1e9f);
  std::vector<int> before(free.size(), -1);
  std::priority_queue<Open> open;
  costs[index(*start)] = 0;
  open.push({rest(*start), *start});
  while (!open.empty() && !(open.top().cell == *goal)) {
    auto [cost, cell] = open.top();
    open.pop();
    if (cost > costs[index(cell)] + rest(cell) + 1e-3f) continue;  // a shorter way was found since
    for (int z = -1; z <= 1; ++z)
      for (int x = -1; x <= 1; ++x) {
        Cell next{cell.x + x, cell.z + z};
        // A diagonal needs both cells beside it open, or the path would cut the corner of a block.
        if ((x == 0 && z == 0) || !IsOpen(next) || !IsOpen(Cell{cell.x + x, cell.z}) ||
            !IsOpen(Cell{cell.x, cell.z + z}))
          continue;
        float way = costs[index(cell)] + (x && z ? 1.4142f : 1.0f);
        if (way >= costs[index(next)]) continue;
        costs[index(next)] = way;
        before[index(next)] = static_cast<int>(index(cell));
        open.push({way + rest(next), next});
      }
  }
  if (open.empty()) return {};

  // Goes back from the goal to the start. The exact goal replaces the middle of its cell, and the
  // start's -1 ends the chain.
  std::vector<Vector3> cells{to};
  for (int at = before[index(*goal)]; at >= 0; at = before[static_cast<std::size_t>(at)])
    cells.push_back(StandingPointOf({at % width, at / width}));
  std::reverse(cells.begin(), cells.end());
  std::vector<Vector3> corners;  // only where the way bends around something
  Vector3 here = from;
  // Keeps the last cell reached in a straight line: if `here` sees cells up to 4 but not 5, cell 4
  // becomes a corner and the next `here`.
  for (std::size_t i = 0; i + 1 < cells.size(); ++i)
    if (!IsWayFree(here, cells[i + 1])) corners.push_back(here = cells[i]);
  corners.push_back(to);
  return corners;
}

void WalkGround::_OnClick() {
  SCRIPTED(WalkGround, _OnClick);
  WalkTo(lastHit);
}
// Has no native part beside the script hook, so walking is up to the scripts.
void WalkGround::WalkTo(Vector3 point) { SCRIPTED(WalkGround, WalkTo, point); }

void SceneSeat::_OnClick() {
  SCRIPTED(SceneSeat, _OnClick);
  Use();
}
void SceneSeat::Use() { SCRIPTED(SceneSeat, Use); }

void BuildingEntrance::_OnClick() {
  SCRIPTED(BuildingEntrance, _OnClick);
  Qm::UIManager::OpenWindow(window, {});
}
