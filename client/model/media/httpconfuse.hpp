#pragma once
#include "engine/base/value.hpp"

// Scrambles the values of the media service's forms, and unscrambles its replies. Only ASCII survives.
class httpconfuse : public Object {
 public:
  static inline std::string key;  // the setting "MediaKey", from the first use on

  static std::string converToRc4(std::string _src);
  static std::string rc4converBack(std::string _src);
  static std::string rc4converBack(Bytes _src);
};
