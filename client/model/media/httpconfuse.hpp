#pragma once
#include "engine/base/value.hpp"

// Encrypts form values for the media service and decrypts its replies. Supports ASCII only.
class httpconfuse : public Object {
 public:
  static inline std::string key;  // the setting "MediaKey", read on first use

  static std::string converToRc4(std::string _src);
  static std::string rc4converBack(std::string _src);
  static std::string rc4converBack(Bytes _src);
};
