#pragma once
#include "engine/graphics/renderer.hpp"

class Program;

// Draws figures, pets and rides with the same material (for shadows, with any) in one call: a merged mesh,
// and a texture with a row of bones for each.
class SkinnedBatch : public Renderer {
 public:
  struct Member {
    const SkinnedMesh* skin;
    std::size_t part;  // index in the mesh's `parts`
    auto operator<=>(const Member&) const = default;
  };
  static bool CanJoin(const Renderer& renderer);
  // Large meshes form four groups, so that fewer are copied when one changes.
  static constexpr unsigned kGroups = 4;
  static unsigned GroupOf(const Renderer& renderer);
  // Returns the merged renderer of `members`, which it sorts. It is cached by `key`, and rebuilt only when a
  // member joins, leaves or changes its mesh.
  static SkinnedBatch* Of(std::size_t key, std::vector<Member>& members);
  static void ForgetUnseen();  // call it once a frame

  const std::shared_ptr<Mesh>* Shape() const override { return &mesh; }
  Ball Bounds() const override { return {}; }
  void BindPoses(const Program& program) const;

  static constexpr std::size_t kMost = 256;  // the owner's index is one byte per vertex

 private:
  void BuildMesh();
  void AddPoses();
  std::vector<Member> members;
  std::vector<std::shared_ptr<Mesh>> made;  // source meshes; kept, so that their addresses stay unique
  std::shared_ptr<Mesh> mesh = std::make_shared<Mesh>();
  std::int64_t used = 0;
  int firstRow = 0;
};
