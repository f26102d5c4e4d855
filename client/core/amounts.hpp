#pragma once
#include "engine/common.hpp"

// How much of something there is, short enough for a counter: "999999", "1230K", "123M".
class Amounts : public Object {
 public:
  static std::string Short(std::int64_t amount);
};
