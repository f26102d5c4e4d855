/*
 * Keeps the settings as one JSON object in memory and writes it to a file when something in it has
 * changed. Open replaces the object and the path, so it comes before the other calls. Setters and
 * Delete only change memory and mark it as changed; Save does the writing and clears the mark.
 */
#include "engine/device/settings.hpp"

#include "engine/base/log.hpp"
#include "engine/base/reflect.hpp"
#include "engine/data/json.hpp"
#include "engine/device/files.hpp"

CLASS(Settings, void);
METHODS(Settings, Has, GetInt, GetFloat, GetText, SetInt, SetFloat, SetText, Delete, Save);

namespace {

std::string path;
Json values = Json::Object();
bool changed = false, hasFailed = false;  // at the last save

void Set(std::string_view key, Json value) {
  // An equal value leaves the mark alone, so setting the same thing again causes no write.
  if (values[key] == value) return;
  values.Set(key, std::move(value));
  changed = true;
}

}  // namespace

void Settings::Open(std::string file) {
  path = std::move(file);
  // Reset before reading, so that a missing or damaged file leaves an empty object.
  values = Json::Object();
  changed = hasFailed = false;
  auto bytes = Files::Read(path);
  if (!bytes) return;
  try {
    Json read = Json::Parse(*bytes);
    if (!read.Is(Json::Kind::Object)) throw std::runtime_error("no list of keys");
    // Reached only by a JSON object; other content throws above and never gets into the settings.
    values = std::move(read);
  } catch (const std::exception& error) {
    LogError("The settings in " + path + " are damaged (" + error.what() +
             "). They begin anew; the old file is kept beside it.");
    RunGuarded("setting the damaged settings aside", [] { Files::Rename(path, path + ".damaged"); });
  }
}

bool Settings::Has(std::string_view key) { return !values[key].Is(Json::Kind::Missing); }
// A value of another kind counts as absent: a key that holds the text "5" gives `otherwise`.
int Settings::GetInt(std::string_view key, int otherwise) {
  return values[key].Is(Json::Kind::Number) ? values[key].Int() : otherwise;
}
float Settings::GetFloat(std::string_view key, float otherwise) {
  return values[key].Is(Json::Kind::Number) ? static_cast<float>(values[key].Number()) : otherwise;
}
std::string Settings::GetText(std::string_view key, std::string otherwise) {
  return values[key].Is(Json::Kind::Text) ? values[key].Text() : otherwise;
}
void Settings::SetInt(std::string_view key, int value) { Set(key, value); }
void Settings::SetFloat(std::string_view key, float value) { Set(key, value); }
void Settings::SetText(std::string_view key, std::string value) { Set(key, RepairUtf8(value)); }

void Settings::Delete(std::string_view key) {
  if (!Has(key)) return;
  Json::Members left = values.AllMembers();
  std::erase_if(left, [&](auto& member) { return member.first == key; });
  values = Json::Object(std::move(left));
  changed = true;
}

void Settings::Save() {
  if (!changed || path.empty()) return;
  try {
    Files::Write(path, values.WriteIndented());
    changed = hasFailed = false;
  } catch (const std::exception& error) {  // the next call tries again, and logs no second line
    // Sets the flag and yields its old value, so only the first of several failures in a row is
    // logged. `changed` stays true.
    if (!std::exchange(hasFailed, true))
      LogError(std::string("The settings could not be saved: ") + error.what());
  }
}
