#pragma once
#include <cstdint>
#include <string>

#include "engine/base/names.hpp"

ENUM(PlatformKind, Desktop, Editor, Android, iPhone);
ENUM(LocationStatus, Stopped, Initializing, Running, Failed);

struct DeviceLocation {
  bool enabled = false;  // allowed by the user
  LocationStatus status = LocationStatus::Stopped;
  float latitude = 0, longitude = 0;
  std::int64_t time = 0;  // last fix, in seconds since 1970
};

// The device that the game runs on. The defaults are for desktops; the game and tests set what they need.
struct Device {
  static inline std::string persistentPath = ".";  // where the game keeps its own files
  static inline std::string dataPath = ".";        // the installed package, or a developer's folder
  static inline PlatformKind platform = PlatformKind::Desktop;
  static inline int network = 1;  // 0 none, 1 wireless, 2 mobile
  static inline int screenWidth = 960, screenHeight = 640;
  static inline int framesPerSecond = 30;
  static inline bool keepAwake = false;
  static inline DeviceLocation location;
  static inline bool quit = false;  // ends the main loop

  static bool IsPhone() { return platform == PlatformKind::Android || platform == PlatformKind::iPhone; }
  static int Processors();
  static std::string SystemName();
  static std::string Model();
  static std::string Id();                       // random, created once and kept in the settings
  static void OpenAddress(std::string address);  // http and https only, in the system's browser
  static void StartLocation(float accuracy, float distance);
};
