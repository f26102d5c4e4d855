#pragma once
#include "engine/graphics/renderer.hpp"

class Program;

// Figures, pets and rides that share their surface, drawn in one call: one mesh of all of them, and a row of
// bones for each in a texture.
class Crowd : public Renderer {
 public:
  struct Member {
    const SkinnedMesh* skin;
    std::size_t part;  // of its mesh
    auto operator<=>(const Member&) const = default;
  };
  static bool CanJoin(const Renderer& renderer);
  // Large meshes make up four crowds, so that few have to be copied when one changes.
  static constexpr unsigned kGroups = 4;
  static unsigned GroupOf(const Renderer& renderer);
  // The stand-in of these, who are sorted by this. Who asks again with the same key gets it back, and it is
  // made anew only when somebody has joined, left, or changed their mesh.
  static Crowd* Of(std::size_t key, std::vector<Member>& members);
  static void ForgetUnseen();  // once a frame

  const std::shared_ptr<Mesh>* Shape() const override { return &mesh; }
  Ball Bounds() const override { return {}; }
  void BindPoses(const Program& program) const;

  static constexpr std::size_t kMost = 256;  // a corner has a byte for its owner

 private:
  void Gather();
  void AddPoses();
  std::vector<Member> members;
  std::vector<std::shared_ptr<Mesh>> made;  // of these; kept, so that no other mesh takes their address
  std::shared_ptr<Mesh> mesh = std::make_shared<Mesh>();
  std::int64_t used = 0;
  int firstRow = 0;
};
