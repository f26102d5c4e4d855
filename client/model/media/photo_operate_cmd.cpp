#include "client/model/media/photo_operate_cmd.hpp"

#include <ctime>

#include "engine/data/json.hpp"
#include "engine/device/device.hpp"

CLASS(PhotoOperateCmd, Object);

namespace {
std::int64_t LocalTicks() {  // of 100 ns, since the year 1
  constexpr std::int64_t kSecondsBefore1970 = 62'135'596'800, kTicksAMillisecond = 10'000;
  const std::int64_t now = Time::Utc();
  const std::time_t seconds = now / 1000;
  std::tm local{};
  localtime_r(&seconds, &local);
  return (now + (kSecondsBefore1970 + local.tm_gmtoff) * 1000) * kTicksAMillisecond;
}
}  // namespace

std::string PhotoOperateCmd::GetPublicFolder() {
  SCRIPTED_STATIC(PhotoOperateCmd, GetPublicFolder);
  return Device::persistentPath + "/photos/";
}

std::string PhotoOperateCmd::getPickPhotoRandomSizeCmd(bool cut, int aspectX, int aspectY) {
  SCRIPTED_STATIC(PhotoOperateCmd, getPickPhotoRandomSizeCmd, cut, aspectX, aspectY);
  return Json::Object({{"type", "PickPhoto"},
                       {"cut", cut ? "1" : "0"},
                       {"aspectX", std::to_string(aspectX)},
                       {"aspectY", std::to_string(aspectY)},
                       {"width", "0"},
                       {"height", "0"},
                       {"filefloder", GetPublicFolder()},
                       {"filename", std::to_string(LocalTicks()) + ".jpg"}})
      .Write();
}
