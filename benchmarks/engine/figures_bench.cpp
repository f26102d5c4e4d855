/*
 * Builds one clip, mesh and controller that all figures share, then gives each figure its own bone
 * nodes, animator and skin. The timed part advances the world and then poses each skin, so it
 * covers both steps. Bone names and chains must agree between the clip's paths, the mesh's joints
 * and the nodes.
 */
#include "benchmarks/bench.hpp"
#include "engine/animation/animator.hpp"
#include "engine/graphics/renderer.hpp"
#include "engine/objects/world.hpp"

// Measures the mean time to animate 20 figures for a frame and to compute their skin matrices.
// Each figure has 60 bones and cross-fades between two clips. Draws nothing.
BENCH(skinned_figures, "ms") {
  constexpr int kFigures = 20, kBones = 60, kKeys = 30;
  auto clip = std::make_shared<AnimationClip>();
  clip->length = 4;
  clip->loop = true;
  auto mesh = std::make_shared<Mesh>();
  std::string path;
  for (int bone = 0; bone < kBones; ++bone) {
    std::string name = "bone" + std::to_string(bone);
    // Bone 12 gets the path bone10/bone11/bone12, and bone 20 starts a new chain.
    path = bone % 10 ? path + "/" + name : name;  // chains of ten bones
    AnimationClip::Track track{path, AnimationClip::Kind::Rotation, {}, {}};
    for (int key = 0; key < kKeys; ++key) {
      Quaternion turn = FromEuler({static_cast<float>(key), static_cast<float>(bone), 5});
      // Spreads the keys over the whole clip: key 0 is at 0 and key 29 at 4 * 29 / 29 = 4, the
      // clip's length.
      track.times.push_back(4.0f * static_cast<float>(key) / (kKeys - 1));
      track.values.emplace_back(turn.x, turn.y, turn.z, turn.w);
    }
    clip->tracks.push_back(std::move(track));
    mesh->joints.push_back({name, Matrix(1)});
  }
  auto controller = std::make_shared<AnimationController>();
  controller->states = {{"dance", clip, 1, true}, {"other", clip, 1.5f, true}};
  controller->first = "dance";

  std::vector<SkinnedMesh*> skins;
  for (int i = 0; i < kFigures; ++i) {
    auto* figure = new Node("figure");
    Node* above = figure;
    for (int bone = 0; bone < kBones; ++bone) {
      // Returns to the figure at every tenth bone, to match the track paths above.
      if (bone % 10 == 0) above = figure;
      above = new Node("bone" + std::to_string(bone), above);
      above->SetLocalPosition({0, 0.1f, 0});
    }
    auto* animator = figure->Add<Animator>();
    animator->SetController(controller);
    // Far outlasts the roughly 15 seconds of frames below, so that both clips stay blended
    // throughout.
    animator->CrossFade("other", 1000);
    auto* skin = figure->Add<SkinnedMesh>();
    skin->mesh = mesh;
    skin->Bind(figure);
    skins.push_back(skin);
  }
  // Runs one frame untimed, to keep first-frame work out of the result.
  World::Frame(0.03);
  double seconds = SecondsOf(
      [&] {
        for (int frame = 0; frame < 50; ++frame) {
          World::Frame(0.03);
          for (auto* skin : skins) skin->Pose();
        }
      },
      10);
  World::Clear();
  // A round has 50 frames, so 0.1 seconds would give 2 ms.
  return seconds / 50 * 1000;
}
