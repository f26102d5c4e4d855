#pragma once
#include "client/core/callbacks.hpp"
#include "engine/objects/node.hpp"

// Fetches files that the package lacks, with dependencies: a pet, a baby's body, a rare place.
class OptionalFiles : public Object {
 public:
  static bool AreHere(std::string path);
  // Downloads missing files, then calls `done`: at once if none was missing, never if `owner` was destroyed
  // meanwhile. `progress` gets 0 to 1 in each frame until then.
  static void Fetch(Node* owner, std::string path, Callback<void(bool areHere)> done,
                    OnFloatChange progress = nullptr);
};
