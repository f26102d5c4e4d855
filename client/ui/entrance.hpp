#pragma once
#include "client/core/callbacks.hpp"

// A button, door or sign that leads to another feature. While that is still being built, it says so.
class Entrance : public Object {
 public:
  static bool Open(std::string window, Args pars = {});  // false when it has not opened
  static bool IsBuilt(std::string window);               // it has a class, in the client or in the scripts
  static void ComingSoon();                              // the tip alone
};
