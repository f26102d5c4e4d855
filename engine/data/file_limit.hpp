#pragma once
#include <optional>
#include <string>
#include <vector>

// Limits which files the process may open by name, as it runs the scripts of a friend's server. Code that
// opens a file passes its path through here first, unless no script can choose it. Without a limit, paths
// stay as they are.
class FileLimit {
 public:
  // Files in the folders `written` may be read and changed, and those in `read` only read. In `added` files
  // may be read, and new pictures created. The lists may also name single files.
  // Names from which other programs take commands can't be created or changed.
  static void Set(const std::vector<std::string>& written, const std::vector<std::string>& read = {},
                  const std::vector<std::string>& added = {});
  static void Lift();
  // Also allows reading `file`, which the player has handed over. Ignores folders.
  static void AllowReading(const std::string& file);

  enum class Use {
    Read,
    Write,
    Replace,    // deletes or renames: a link itself, not its target
    MakeFolder  // does nothing if it exists
  };
  // Returns the path to open, without links and "..", or nothing if it lies outside of the limit.
  static std::optional<std::string> Find(const std::string& path, Use use);

  // Like Find, but throw outside of the limit.
  static std::string PathToRead(const std::string& path);
  static std::string PathToWrite(const std::string& path);
  static std::string PathToReplace(const std::string& path);
  static std::string PathToMakeFolder(const std::string& path);

  // True if `path` lies in `folder`, or is `folder` itself.
  static bool FolderContains(const std::string& folder, const std::string& path);
};
