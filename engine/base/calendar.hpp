#pragma once
#include <cstdint>
#include <string>
#include <string_view>

// A date and time of day. Moments are milliseconds since 1970, UTC, as from Time::Utc().
struct Date {
  int year = 1970, month = 1, day = 1, hour = 0, minute = 0, second = 0;
  int dayOfYear = 1;

  static Date Local(std::int64_t utc);
  static Date Utc(std::int64_t utc);
  std::int64_t LocalToUtc() const;  // milliseconds since 1970

  // "yyyyMMddHHmmss", "yy-MM-dd", "M/d H:mm"; other characters stay.
  std::string Text(std::string_view pattern) const;
  bool operator==(const Date&) const = default;
};
