// Copies the tutorials' recordings, made by tools/tutorials.
#include "tools/build/build.hpp"

// One stamp covers all the recordings, so a change to one copies them all. Subfolders are dropped
// from the asset path.
static void CopyTutorials(Build& build) {
  const auto recordings = build.Files("tutorials", ".bytes");
  if (!build.Changed("tutorials", recordings, "")) return;
  for (auto& file : recordings) build.WriteAsset("DanceMovie/" + file.filename().string(), Build::Read(file));
}
static const bool added = Build::AddStep(Build::Stage::Assets, "tutorials", CopyTutorials);
