#pragma once
#include "engine/assets/assets.hpp"

// A file's bytes, and its text with damaged bytes as U+FFFD.
class TextAsset : public Asset {
 public:
  std::string text;
  Bytes bytes;
};
