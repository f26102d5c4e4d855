/*
 * Switches TZ and calls tzset, so that local time follows the given zone until the object is
 * destroyed.
 */
#pragma once
#include <cstdlib>
#include <ctime>
#include <optional>
#include <string>

// Sets this process's time zone during its lifetime.
struct TimeZoneOverride {
  explicit TimeZoneOverride(const std::string& zone) { SetZone(zone.c_str()); }
  ~TimeZoneOverride() { SetZone(home ? home->c_str() : nullptr); }
  TimeZoneOverride(const TimeZoneOverride&) = delete;
  TimeZoneOverride& operator=(const TimeZoneOverride&) = delete;

 private:
  static void SetZone(const char* zone) {
    zone ? setenv("TZ", zone, true) : unsetenv("TZ");
    tzset();
  }
  // Members are initialized before the constructor's body, so this still sees the old value. It is
  // nullopt if TZ was unset.
  const std::optional<std::string> home =
      std::getenv("TZ") ? std::optional<std::string>(std::getenv("TZ")) : std::nullopt;
};
