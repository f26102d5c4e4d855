#pragma once
#include <string>
#include <string_view>

// Persistent settings: integers, floats and texts by key. Changes are saved within a second, and when the app
// pauses or ends.
class Settings {
 public:
  static void Open(std::string file);  // a damaged file is renamed, and the settings are reset
  static bool Has(std::string_view key);
  static int GetInt(std::string_view key, int otherwise = 0);
  static float GetFloat(std::string_view key, float otherwise = 0);
  static std::string GetText(std::string_view key, std::string otherwise = {});
  static void SetInt(std::string_view key, int value);
  static void SetFloat(std::string_view key, float value);
  static void SetText(std::string_view key, std::string value);
  static void Delete(std::string_view key);
  static void Save();  // writes changes at once; after a failure, the next call tries again
};
