/*
 * Switches the process's TZ variable for a scope and restores it afterwards.
 */
#pragma once
#include <cstdlib>
#include <ctime>
#include <optional>
#include <string>

// Sets this process's time zone during its lifetime.
struct InZone {
  explicit InZone(const std::string& zone) { Go(zone.c_str()); }
  ~InZone() { Go(home ? home->c_str() : nullptr); }
  InZone(const InZone&) = delete;
  InZone& operator=(const InZone&) = delete;

 private:
  static void Go(const char* zone) {
    zone ? setenv("TZ", zone, true) : unsetenv("TZ");
    tzset();
  }
  // Read before the constructor's body changes TZ; empty means TZ was unset, and the destructor
  // unsets it again.
  const std::optional<std::string> home =
      std::getenv("TZ") ? std::optional<std::string>(std::getenv("TZ")) : std::nullopt;
};
