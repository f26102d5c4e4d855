#include "client/model/shop/constellation_manager.hpp"

#include <ctime>

RECORD(ConstellationInfo);
CONSTRUCTOR(ConstellationInfo, std::string, int, int, int, int);
FIELDS(ConstellationInfo, Name, Begin, End);
CLASS(ConstellationManager, LuaObjectBase);

namespace {

std::tm LocalDate() {
  const std::time_t now = Time::Utc() / 1000;
  std::tm date{};
  localtime_r(&now, &date);
  return date;
}

int DayOfThisYear(int month, int day) {
  std::tm date = LocalDate();
  date.tm_mon = month - 1;
  date.tm_mday = day;
  date.tm_hour = 12;  // no change of the clocks moves noon to another day
  std::mktime(&date);
  return date.tm_yday + 1;
}

}  // namespace

ConstellationInfo::ConstellationInfo(std::string name, int beginMonth, int beginDay, int endMonth, int endDay)
    : Name(std::move(name)),
      Begin(DayOfThisYear(beginMonth, beginDay)),
      End(DayOfThisYear(endMonth, endDay)) {}

void ConstellationManager::AddContellation(std::shared_ptr<ConstellationInfo> sign) {
  SCRIPTED(ConstellationManager, AddContellation, sign);
  if (!mConstellations.emplace(sign->Begin, sign).second)
    throw std::runtime_error(Format("two signs begin on day {0}", sign->Begin));
}

std::string ConstellationManager::GetConstellation(int dayOfYear) {
  SCRIPTED(ConstellationManager, GetConstellation, dayOfYear);
  for (auto each = mConstellations.rbegin(); each != mConstellations.rend(); ++each) {
    auto& sign = *each->second;
    const bool hasBegun = dayOfYear >= sign.Begin, lasts = dayOfYear <= sign.End;
    if (sign.Begin <= sign.End ? hasBegun && lasts : hasBegun || lasts) return sign.Name;
  }
  return {};
}

int ConstellationManager::Today() {
  SCRIPTED(ConstellationManager, Today);
  return LocalDate().tm_yday + 1;
}
