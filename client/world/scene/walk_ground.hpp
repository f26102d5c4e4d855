#pragma once
#include "client/world/scene/scene_input_receiver.hpp"
#include "engine/graphics/renderer.hpp"

// Where one may walk in a scene, and ways around what stands there. It sits on the hidden mesh of the area
// and is told which mesh holds the blocks; a tap on the ground goes to the scripts.
class WalkGround : public SceneInputReceiver {
 public:
  static inline Ref<WalkGround> Instance;
  // None: the one on the own object, and "walk_blocks" and "walk_raised" beside it.
  Ref<MeshRenderer> area, blocks, raised;

  // The corners of the way, the last one being the goal or the nearest place to it. Empty when there is none.
  std::vector<Vector3> FindWay(Vector3 from, Vector3 to);
  Vector3 Nearest(Vector3 point);  // where one may stand
  bool IsFree(Vector3 point);
  float Away(Vector3 point);                    // from the ground, seen from above; 0 on it
  Vector3 Slide(Vector3 from, Vector3 to);      // where such a step ends, led along what stands in its way
  static float Rise(Vector3 from, Vector3 to);  // of the ground over steps: whoever walks there rises with it

  void Wake() override;
  void _OnClick() override;
  void WalkTo(Vector3 point);  // the player's own avatar; the scripts do it

 private:
  struct Cell {
    int x, z;
    bool operator==(const Cell&) const = default;
  };
  struct Triangle {  // of a mesh, seen from above
    Triangle(const MeshRenderer& mesh, std::size_t first);
    bool Holds(Vector2 at, float margin) const;
    Vector2 corners[3];
    float size = 0, height = 0;  // an upright one has no size
  };
  static std::vector<Triangle> Flat(const MeshRenderer& mesh);
  void Measure();
  void Fill(const MeshRenderer& mesh, char value, float margin);
  void LeaveOut(const std::array<Vector3, 3>& triangle);
  void KeepLargestPart();
  float HeightAt(const Vector3& point) const;
  Cell CellOf(const Vector3& point) const;
  Vector3 MiddleOf(Cell cell) const;  // on the ground below all steps
  Vector3 PointOf(Cell cell) const;
  bool IsOpen(Cell cell) const;
  bool IsStraight(const Vector3& from, const Vector3& to) const;
  struct Share {
    float free;     // of the cells around a point, 0 to 1
    Vector2 grows;  // where to, and by how much a cell
  };
  Share ShareAt(const Vector3& point) const;
  bool MayStand(const Vector3& point) const;  // also in the corners that a slanted wall leaves of its cells
  std::optional<Cell> NearestCell(const Vector3& point) const;

  static constexpr float kCell = 0.3f, kMargin = 0.25f;  // a body's width from walls
  static constexpr float kEdge = 0.55f;  // the free share where ground ends: blocks that touch leave no gap
  Vector2 corner{0};
  int width = 0, depth = 0;
  float height = 0;
  std::vector<char> free;
  std::vector<Triangle> steps;
};

// Something to sit on, swim in or ride. Its notes say which kind of place it is, and which of its kind.
class SceneSeat : public SceneInputReceiver {
 public:
  void _OnClick() override;
  void Use();  // the scripts lead the player's own avatar there
};

// A house that opens a window.
class BuildingEntrance : public SceneInputReceiver {
 public:
  std::string window;
  void _OnClick() override;
};
