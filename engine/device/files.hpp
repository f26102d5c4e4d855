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
  static bool Exists(const std::string& path);           // true for a file, not for a folder
  static std::int64_t Length(const std::string& path);   // 0 if there is none
  static std::int64_t LastUse(const std::string& path);  // last access or change, in seconds since 1970
  static std::optional<std::string> Read(const std::string& path);
  static std::optional<std::string> Read(const std::string& path, std::int64_t from, std::int64_t count);
  static void Write(const std::string& path, std::string_view bytes);   // creates folders; throws on failure
  static void Append(const std::string& path, std::string_view bytes);  // throws on failure
  static bool Delete(const std::string& path);                          // true if nothing is left there
  static void Copy(const std::string& from, const std::string& to);     // throws on failure
  static void Rename(const std::string& from, const std::string& to);   // replaces `to`; throws on failure
  static bool MakeFolder(const std::string& path);
  static std::vector<std::string> List(const std::string& folder,
                                       std::string_view ending = {});  // lists only files

  static std::string Join(std::string_view folder, std::string_view name);
  static std::string NormalizePath(std::string_view path);  // turns "\" into "/", and repeated "/" into one

  // True for a plain file name, without any path.
  static bool IsBareName(std::string_view name);
  static bool IsMd5(std::string_view name);  // 32 hex digits
};
