#pragma once
#include "client/core/callbacks.hpp"
#include "engine/objects/node.hpp"

// For a file that the package leaves out, or that names such files: a pet, a baby's body, a rare place.
class OptionalFiles : public Object {
 public:
  static bool AreHere(std::string path);
  // Fetches what it lacks, and tells whether all is here then; at once when nothing was missing, and never
  // when the owner has gone meanwhile.
  // `progress`: from 0 to 1, in each frame until then.
  static void Fetch(Node* owner, std::string path, Callback<void(bool areHere)> done,
                    OnFloatChange progress = nullptr);
};
