/*
 * Builds the JSON texts that ask the phone to pick, take or cut a picture. The public functions
 * differ only in the type, the cutting and the sizes they hand to Command, which adds the target
 * folder and a file name made from the local time. Nothing is sent from here: the caller gets the
 * text and has to pass it on.
 */
#include "client/model/media/photo_operate_cmd.hpp"

#include <ctime>

#include "engine/data/json.hpp"
#include "engine/device/device.hpp"

CLASS(PhotoOperateCmd, Object);

namespace {
std::int64_t LocalTicks() {  // 100 ns units since the year 1
  constexpr std::int64_t kSecondsBefore1970 = 62'135'596'800, kTicksAMillisecond = 10'000;
  const std::int64_t now = Time::Utc();
  const std::time_t seconds = now / 1000;
  std::tm local{};
  // Fills `tm_gmtoff`, the zone's offset in seconds east of UTC, with summer time included.
  localtime_r(&seconds, &local);
  // The clock counts milliseconds, so the offsets are scaled to these first. Midnight UTC on 1
  // January 1970, one hour east, gives (62,135,596,800 + 3,600) * 1000 * 10,000 =
  // 621,356,004,000,000,000.
  return (now + (kSecondsBefore1970 + local.tm_gmtoff) * 1000) * kTicksAMillisecond;
}

std::string Command(const char* type, bool cut, int aspectX, int aspectY, int width, int height,
                    const std::string& source = {}) {
  // Numbers and the flag are written as text, not as JSON numbers or booleans.
  Json command = Json::Object({{"type", type},
                               {"cut", cut ? "1" : "0"},
                               {"aspectX", std::to_string(aspectX)},
                               {"aspectY", std::to_string(aspectY)},
                               {"width", std::to_string(width)},
                               {"height", std::to_string(height)}});
  // An empty source leaves the key out altogether.
  if (!source.empty()) command.Set("srcfilepath", source);
  command.Set("filefloder", PhotoOperateCmd::GetPublicFolder());
  command.Set("filename", std::to_string(LocalTicks()) + ".jpg");
  return command.Write();
}
}  // namespace

std::string PhotoOperateCmd::GetPublicFolder() {
  SCRIPTED_STATIC(PhotoOperateCmd, GetPublicFolder);
  // Ends in a slash, so a file name can be appended directly.
  return Device::persistentPath + "/photos/";
}

std::string PhotoOperateCmd::getPickPhotoRandomSizeCmd(bool cut, int aspectX, int aspectY) {
  SCRIPTED_STATIC(PhotoOperateCmd, getPickPhotoRandomSizeCmd, cut, aspectX, aspectY);
  // Width and height of 0 stand for no fixed size.
  return Command("PickPhoto", cut, aspectX, aspectY, 0, 0);
}
std::string PhotoOperateCmd::getPickPhotoInitSizeCmd(int width, int height) {
  SCRIPTED_STATIC(PhotoOperateCmd, getPickPhotoInitSizeCmd, width, height);
  // The size also serves as the aspect ratio: 300 by 200 is cut at 300:200.
  return Command("PickPhoto", true, width, height, width, height);
}
std::string PhotoOperateCmd::getTakePhotoRandomSizeCmd(bool cut, int aspectX, int aspectY) {
  SCRIPTED_STATIC(PhotoOperateCmd, getTakePhotoRandomSizeCmd, cut, aspectX, aspectY);
  return Command("TakePhoto", cut, aspectX, aspectY, 0, 0);
}
std::string PhotoOperateCmd::getTakePhotoInitSizeCmd(int width, int height) {
  SCRIPTED_STATIC(PhotoOperateCmd, getTakePhotoInitSizeCmd, width, height);
  return Command("TakePhoto", true, width, height, width, height);
}
std::string PhotoOperateCmd::getCutPhotoRandomSizeCmd(std::string srcfile, int aspectX, int aspectY) {
  SCRIPTED_STATIC(PhotoOperateCmd, getCutPhotoRandomSizeCmd, srcfile, aspectX, aspectY);
  return Command("CutPhoto", true, aspectX, aspectY, 0, 0, srcfile);
}
std::string PhotoOperateCmd::getCutPhotoInitSizeCmd(std::string srcfile, int width, int height) {
  SCRIPTED_STATIC(PhotoOperateCmd, getCutPhotoInitSizeCmd, srcfile, width, height);
  return Command("CutPhoto", true, width, height, width, height, srcfile);
}
