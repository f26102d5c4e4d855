#pragma once
#include "engine/common.hpp"

// The player's settings, stored on the device. The window "SysSet" writes them.
class SysSetManger : public Object {
 public:
  static SysSetManger& Ins();
  bool IsRefuseInvite() const;
  bool IsRefuseOrder() const;
  bool IsCloseShake() const;
};
