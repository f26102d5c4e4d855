// The photos in the inhabitants' albums.
#include "tools/build/build.hpp"

// Each photo has its own stamp, so a new one does not publish the others again. They join the
// recordings.
static void ReleasePhotos(Build& build) {
  for (auto& photo : build.Files("photos", ".jpg"))
    if (build.Changed("photo " + photo.stem().string(), {photo}, ""))
      build.Release("recordings" / photo.filename(), Build::Read(photo));
}
static const bool added = Build::AddStep(Build::Stage::Assets, "photos", ReleasePhotos);
