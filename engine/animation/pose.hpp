#pragma once
#include "engine/animation/clip.hpp"

// The nodes below a root that clips animate, with their rest pose. Clips are blended, then written.
class Pose {
 public:
  void SetRoot(Node* root);
  void Begin();  // all at rest
  void Add(const std::shared_ptr<AnimationClip>& clip, float time, float weight = 1);
  void StartFade();      // saves the visible pose; call before the first weighted `Add`
  void AddKept();        // adds the kept pose
  void Write(bool all);  // all that clips have ever moved, or only what they moved since Begin

  // Calls the clip's events in (from, to] on the root's components.
  static void RaiseEvents(Node& root, const AnimationClip& clip, float from, float to);

 private:
  struct Slot {
    Ref<Node> node;
    AnimationClip::Kind kind;
    Vector4 rest, value, kept;
    Vector3 axis{0};      // of the turn from the old clip to the new one, in the last frame
    float halfAngle = 0;  // of that turn, in radians
    bool touched = false;
  };
  struct Binding {
    std::weak_ptr<AnimationClip> clip;  // another clip may reuse its address
    std::vector<int> slots;             // one for each track, -1 for none
  };
  static void Blend(Slot& slot, const Vector4& to, float weight);
  const std::vector<int>& Bind(const std::shared_ptr<AnimationClip>& clip);
  Node* root = nullptr;
  std::vector<Slot> slots;
  std::unordered_map<const AnimationClip*, Binding> bindings;
};
