#pragma once
// Compares rendered pictures with reference pictures in the repository.
#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>

#include "engine/graphics/picture.hpp"

// `name` is a file below tests/pictures. At most `share` of the pixels may differ by more than `tolerance` of
// 255 in a colour: edges vary between graphics cards. On failure, the new picture and the difference are in
// build/pictures. UPDATE_PICTURES=1 makes the new picture the reference.
inline void ExpectPicture(const Picture& picture, const std::string& name, int tolerance = 12,
                          double share = 0.005) {
  std::filesystem::path kept = "tests/pictures/" + name + ".png", fresh = "build/pictures/" + name + ".png",
                        difference = "build/pictures/" + name + ".difference.png";
  if (std::getenv("UPDATE_PICTURES")) {
    std::filesystem::create_directories(kept.parent_path());
    return picture.Save(kept);
  }
  std::filesystem::create_directories(fresh.parent_path());
  if (!std::filesystem::exists(kept)) {
    picture.Save(fresh);
    FAIL() << "there is no " << kept << " yet; if " << fresh << " is right, keep it with UPDATE_PICTURES=1";
  }
  Picture differing;
  double found = picture.Difference(Picture::Load(kept), tolerance, &differing);
  if (found <= share) return;
  picture.Save(fresh);
  if (!differing.pixels.empty()) differing.Save(difference);
  ADD_FAILURE() << found * 100 << " % of " << name << " differ: see " << fresh << " and " << difference;
}
