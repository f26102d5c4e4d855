/*
 * Answers questions about the machine from the standard library, uname and SDL, and holds no state
 * beyond the static fields of Device. Id goes through Settings, so that later calls return the id
 * that the first one made. OpenAddress logs its failures instead of throwing them, and
 * StartLocation does no more than set a status.
 */
#include "engine/device/device.hpp"

#include <SDL.h>
#include <sys/utsname.h>

#include <random>
#include <thread>

#include "engine/base/log.hpp"
#include "engine/base/reflect.hpp"
#include "engine/device/settings.hpp"

CLASS(Device, void);
FIELDS(Device, persistentPath, dataPath, platform, network, screenWidth, screenHeight, keepAwake, quit,
       framesPerSecond);
METHODS(Device, IsPhone, Processors, SystemName, Model, Id, OpenAddress);

// hardware_concurrency returns 0 if the count is unknown; callers then get 1.
int Device::Processors() { return std::max(1, static_cast<int>(std::thread::hardware_concurrency())); }

std::string Device::SystemName() {
  utsname about;
  uname(&about);
  return std::string(about.sysname) + " " + about.release;
}

std::string Device::Model() {
  utsname about;
  uname(&about);
  return about.machine;
}

std::string Device::Id() {
  std::string id = Settings::GetText("DEVICE_ID");
  if (!id.empty()) return id;
  std::random_device random;
  constexpr int kDigits = 32;  // 128 bits: the id is a guest account's only key
  for (int i = 0; i < kDigits; ++i) id += "0123456789abcdef"[random() % 16];
  Settings::SetText("DEVICE_ID", id);
  Settings::Save();  // saved before an account depends on the id
  return id;
}

void Device::OpenAddress(std::string address) {
  if (!address.starts_with("https://") && !address.starts_with("http://"))
    return LogError("not a web address: " + address);
  if (SDL_OpenURL(address.c_str()) != 0) LogError("no browser opens " + address + ": " + SDL_GetError());
}

void Device::StartLocation(float, float) {
  location.status = location.enabled ? LocationStatus::Running : LocationStatus::Failed;
}
