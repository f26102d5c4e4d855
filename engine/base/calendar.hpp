#pragma once
#include <cstdint>
#include <string>
#include <string_view>

// A moment on the calendar. Moments themselves are milliseconds since 1970, UTC, as Time::Utc() gives them.
struct Date {
  int year = 1970, month = 1, day = 1, hour = 0, minute = 0, second = 0;
  int weekday = 4;  // 0 is Sunday
  int dayOfYear = 1;

  static Date Local(std::int64_t utc);
  static Date Utc(std::int64_t utc);
  std::int64_t FromLocal() const;  // the moment at which local clocks show it
  std::int64_t FromUtc() const;
  static int DaysInMonth(int year, int month);
  static bool IsLeapYear(int year) { return year % 4 == 0 && (year % 100 != 0 || year % 400 == 0); }

  // "yyyyMMddHHmmss", "yy-MM-dd", "M/d H:mm"; other characters stay.
  std::string Text(std::string_view pattern) const;
  bool operator==(const Date&) const = default;
};

// Clocks that the game's files and messages use: units of 100 ns.
std::int64_t TicksSinceYear1601(std::int64_t utc);  // UTC
