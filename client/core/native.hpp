#pragma once
#include <map>
#include <string>

#include "client/core/singleton.hpp"
#include "engine/base/callback.hpp"
#include "engine/objects/component.hpp"

// Sends requests to the phone's host app as JSON commands; replies are JSON with the command's number. Main
// thread only.
class ExcuNativeInterface : public Object {
 public:
  using Reply = std::map<std::string, std::string>;
  using NativeCallBack = Callback<void(Reply)>;

  static void ExcuNative(std::string cmd, NativeCallBack fun = nullptr);
  static void Excu(std::string str);    // handles a reply of the host
  static void DonotListern(Object* o);  // drops the object's callbacks
};

// The object to which the host app delivers its messages.
class MobileMessageAcceptor : public Component {
 public:
  void Wake() override;
  void JavaInterface(std::string param);
  void IOSInterface(std::string param);
  void log(std::string message);
  void getPhoto(std::string param);
  void GetPhotoPath(std::string param);
};

class NativeFunctions : public Object {
 public:
  static inline bool isShowingDialog = false;
  static void ShowNativeDialog(std::string title, std::string message, std::string ok, std::string cancel,
                               Callback<void(bool)> callback);
  static void ShowNativeDialog(std::string title, std::string message, std::string ok,
                               Callback<void(bool)> callback);
  static void OnNativeDialogCallback(ExcuNativeInterface::Reply cmd);
  static void QuiteGame();
  static void Restart();  // throws if the device cannot restart
};
