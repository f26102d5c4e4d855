/*
 * Answers yes-or-no questions about the player's settings by reading the device's store at each
 * call, so a changed setting takes effect at once.
 */
#include "client/model/player/sys_set_manger.hpp"

#include "engine/device/settings.hpp"

CLASS(SysSetManger, Object);
METHODS(SysSetManger, IsRefuseInvite, IsRefuseOrder, IsCloseShake);

SysSetManger& SysSetManger::Ins() {
  static SysSetManger ins;
  return ins;
}

// Just the value 1 means yes; any other number counts as no.
bool SysSetManger::IsRefuseInvite() const { return Settings::GetInt("RefuseInvite") == 1; }
bool SysSetManger::IsRefuseOrder() const { return Settings::GetInt("RefuseOrder") == 1; }
bool SysSetManger::IsCloseShake() const { return Settings::GetInt("RefuseShake") == 1; }
