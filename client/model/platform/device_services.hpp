#pragma once
// Small phone services that are called directly, without commands.
#include <cstdint>
#include <string>

#include "engine/base/object.hpp"

// The phone's busy spinner.
class SystemLoading : public Object {
 public:
  static void ShowSystemLoading(std::string str);
  static void HideSystemLoading();
};

class StorageUtil : public Object {  // sizes in bytes
 public:
  static bool externalMemoryAvailable();
  static std::int64_t getAvailableExternalMemorySize();
  static std::int64_t getAvailableInternalMemorySize();
  static std::int64_t getTotalExternalMemorySize();
  static std::int64_t getTotalInternalMemorySize();
  static float GetExternalMemorySize();  // free MiB, external or, without such storage, internal
};

class ClipBoardOp : public Object {
 public:
  static void CopyTo(std::string str);
  static std::string GetTextFromClipboard();
};

class IOSVersionCode : public Object {
 public:
  static int GetIOSVersionCode();
};
