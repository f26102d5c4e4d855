#pragma once
#include "engine/animation/clip.hpp"

// Blends clips into a pose for a root and the nodes below it, then writes it to them.
class Pose {
 public:
  void SetRoot(Node* root);
  void Begin();  // resets the pose to rest
  void Add(const std::shared_ptr<AnimationClip>& clip, float time, float weight = 1);
  void StartFade();      // saves the visible pose; call before the first weighted `Add`
  void AddSaved();       // adds the pose saved by StartFade
  void Write(bool all);  // `all`: also nodes that no clip has moved since Begin

  // Calls the clip's events in (from, to] on the root's components.
  static void RaiseEvents(Node& root, const AnimationClip& clip, float from, float to);

 private:
  struct Slot {
    Ref<Node> node;
    AnimationClip::Kind kind;
    Vector4 rest, value, kept;
    Vector3 axis{0};      // rotation axis from the old clip to the new one, in the previous frame
    float halfAngle = 0;  // half the rotation about `axis`, in radians
    bool touched = false;
  };
  struct Binding {
    std::weak_ptr<AnimationClip> clip;  // detects that another clip reuses the address
    std::vector<int> slots;             // index in `slots` per track, -1 for none
  };
  static void Blend(Slot& slot, const Vector4& to, float weight);
  const std::vector<int>& Bind(const std::shared_ptr<AnimationClip>& clip);
  Node* root = nullptr;
  std::vector<Slot> slots;
  std::unordered_map<const AnimationClip*, Binding> bindings;
};
