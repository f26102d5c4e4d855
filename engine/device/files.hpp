#pragma once
// Files of the device. Paths are UTF-8 with "/". Files are replaced atomically, so that a crash or a full
// disk leaves the old one intact. Outside of `FileLimit` no file exists, and opening, writing or listing
// there throws.
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

class Files {
 public:
  static bool Exists(const std::string& path);           // a file, not a folder
  static std::int64_t Length(const std::string& path);   // 0 if there is none
  static std::int64_t LastUse(const std::string& path);  // seconds since 1970; or the last change, if later
  static std::optional<std::string> Read(const std::string& path);
  static std::optional<std::string> Read(const std::string& path, std::int64_t from, std::int64_t count);
  static void Write(const std::string& path, std::string_view bytes);   // creates missing folders; throws
  static void Append(const std::string& path, std::string_view bytes);  // throws
  static bool Delete(const std::string& path);                          // true if nothing is left there
  static void Copy(const std::string& from, const std::string& to);     // throws
  static void Rename(const std::string& from, const std::string& to);   // throws; replaces the target
  static bool MakeFolder(const std::string& path);
  static std::vector<std::string> List(const std::string& folder,
                                       std::string_view ending = {});  // names of files

  static std::string Join(std::string_view folder, std::string_view name);
  static std::string NormalizePath(std::string_view path);  // "\" as "/", runs of "/" as one

  // True for a plain file name, without any path.
  static bool IsBareName(std::string_view name);
  static bool IsMd5(std::string_view name);  // 32 hex digits
};
