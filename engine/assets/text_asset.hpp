#pragma once
#include "engine/assets/assets.hpp"

// Any file as it is, and as a text whose damaged bytes read as U+FFFD.
class TextAsset : public Asset {
 public:
  std::string text;
  Bytes bytes;
};
