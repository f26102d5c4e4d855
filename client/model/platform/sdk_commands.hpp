#pragma once
// The texts of commands for the platform's own services; ExcuNativeInterface sends them.
#include <string>

#include "engine/base/object.hpp"

class SdkLoginCmd : public Object {
 public:
  static std::string getplatform();
  static std::string login(std::string type);       // `type` of account, if the edition has several
  static std::string loginout(bool changeAccount);  // answered through LoginOutListen
  static std::string recharge();
  static std::string switchuserListen();
  static std::string SessionFailListen();
  static std::string LoginOutListen();
  static std::string showLumoPlatform();
  static std::string openLumoFaceBook();
};

// Passes one store its keys from the build settings.
class AppConfigParam : public Object {
 public:
  static std::string setParam();
};

// Shares an uploaded picture through the publisher.
class LumoShare : public Object {
 public:
  static std::string FaceBookImage(std::string url);
  static std::string LineImage(std::string url);
};
