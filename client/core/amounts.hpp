#pragma once
#include "engine/common.hpp"

// Shortens amounts for counters: "999999", "1230K", "123M".
class Amounts : public Object {
 public:
  static std::string Short(std::int64_t amount);
};
