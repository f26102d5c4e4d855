#pragma once
#include "client/world/scene/scene_input_receiver.hpp"
#include "engine/graphics/renderer.hpp"

// The walkable ground of a scene, with path finding around obstacles. Sits on the hidden mesh of the area; a
// tap on the ground goes to the scripts.
class WalkGround : public SceneInputReceiver {
 public:
  static inline Ref<WalkGround> Instance;
  // Defaults: the mesh of this node, and "walk_blocks" and "walk_raised" beside it.
  Ref<MeshRenderer> area, blocks, raised;

  // Returns the corners of the path; the last is the goal or the nearest free place. Empty if there is none.
  std::vector<Vector3> FindWay(Vector3 from, Vector3 to);
  Vector3 Nearest(Vector3 point);  // the nearest free place
  bool IsFree(Vector3 point);
  float DistanceToGround(Vector3 point);                    // horizontal distance to the ground; 0 on it
  Vector3 Slide(Vector3 from, Vector3 to);                  // end of the step, sliding along obstacles
  static float HeightDifference(Vector3 from, Vector3 to);  // height difference of the ground, with its steps

  void Wake() override;
  void _OnClick() override;
  void WalkTo(Vector3 point);  // walks the player's own avatar there; in Lua

 private:
  struct Cell {
    int x, z;
    bool operator==(const Cell&) const = default;
  };
  struct Triangle {  // a mesh's triangle, seen from above
    Triangle(const MeshRenderer& mesh, std::size_t first);
    bool Contains(Vector2 at, float margin) const;
    Vector2 corners[3];
    float size = 0, height = 0;  // `size` is 0 if upright
  };
  static std::vector<Triangle> TrianglesOf(const MeshRenderer& mesh);
  void BuildGrid();
  void Fill(const MeshRenderer& mesh, char value, float margin);
  void BlockCells(const std::array<Vector3, 3>& triangle);
  void KeepLargestPart();
  float HeightAt(const Vector3& point) const;
  Cell CellOf(const Vector3& point) const;
  Vector3 MiddleOf(Cell cell) const;  // on the ground below all steps
  Vector3 StandingPointOf(Cell cell) const;
  bool IsOpen(Cell cell) const;
  bool IsWayFree(const Vector3& from, const Vector3& to) const;
  struct Share {
    float free;     // free share of the cells around a point
    Vector2 grows;  // gradient of `free`, per cell
  };
  Share FreeShareAt(const Vector3& point) const;
  bool MayStand(const Vector3& point) const;  // true also in cells partly cut by a slanted wall
  std::optional<Cell> NearestCell(const Vector3& point) const;

  static constexpr float kCell = 0.3f, kMargin = 0.25f;  // `kMargin` keeps a body's width from walls
  static constexpr float kEdge = 0.55f;  // minimum free share; leaves no gap between touching blocks
  Vector2 corner{0};
  int width = 0, depth = 0;
  float height = 0;
  std::vector<char> free;
  std::vector<Triangle> steps;
};

// Something to sit on, swim in, ride or play at. Its `Notes` have the place's kind and number.
class SceneSeat : public SceneInputReceiver {
 public:
  void _OnClick() override;
  void Use();  // leads the player's avatar there, in Lua
};

// A house that opens a window when tapped.
class BuildingEntrance : public SceneInputReceiver {
 public:
  std::string window;
  void _OnClick() override;
};
