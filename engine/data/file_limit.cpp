#include "engine/data/file_limit.hpp"

#include <algorithm>
#include <cstdlib>
#include <filesystem>
#include <memory>
#include <mutex>
#include <stdexcept>

#include "engine/base/signs.hpp"
#include "engine/base/text.hpp"

namespace fs = std::filesystem;

namespace {

struct Places {
  std::vector<std::string> written, read, added;  // paths without links
};
std::mutex mutex;
std::shared_ptr<const Places> allowed;  // null: no limit

std::shared_ptr<const Places> Allowed() {
  std::scoped_lock lock(mutex);
  return allowed;
}

bool IsIn(const std::string& folder, const std::string& path) {
  return !folder.empty() && path.starts_with(folder) &&
         (path.size() == folder.size() || path[folder.size()] == '/' || folder.ends_with('/'));
}

std::optional<fs::path> Real(const fs::path& path) {
  const std::unique_ptr<char, void (*)(void*)> real(::realpath(path.c_str(), nullptr), std::free);
  return real ? std::optional<fs::path>(real.get()) : std::nullopt;
}

std::optional<fs::path> Resolved(const fs::path& path);

// Resolves links in the folders of `path`, but not `path` itself. Returns nothing if it ends in "." or "..".
std::optional<fs::path> ResolveFolder(const fs::path& path) {
  const fs::path name = path.filename(), parent = path.has_parent_path() ? path.parent_path() : ".";
  if (name.empty() && path.has_relative_path()) return ResolveFolder(parent);  // a path like "a/"
  if (name == "." || name == "..") return std::nullopt;
  auto folder = Real(parent);
  if (!folder) folder = Resolved(parent);
  return folder ? std::optional(*folder / name) : std::nullopt;
}

// Follows all links; the end of `path` may be missing. Returns nothing for a link that leads nowhere: a file
// made under its name would lie elsewhere.
std::optional<fs::path> Resolved(const fs::path& path) {
  if (path.empty()) return path;
  std::error_code error;
  auto place = ResolveFolder(path);
  return place && !fs::is_symlink(*place, error) ? place : Real(path);
}

std::vector<std::string> Resolved(const std::vector<std::string>& paths) {
  std::vector<std::string> resolved;
  for (auto& path : paths)
    if (const auto place = Resolved(fs::path(path)); place && !place->empty()) resolved.push_back(*place);
  return resolved;
}

bool IsIn(const std::vector<std::string>& folders, const std::string& path) {
  return std::ranges::any_of(folders, [&](auto& folder) { return IsIn(folder, path); });
}

// False if a name below `folder` is one from which other programs take commands to run. Git does so in any
// folder with a ".git" or "HEAD"; some file systems ignore case, and dots at the end. Names like
// "--to-command=..." are options in `tar *`, and terminals obey control characters.
bool HasSafeNames(const std::string& folder, const std::string& path) {
  const auto below = std::string_view(path).substr(folder.size());
  return WithoutControlCharacters(below) == below && below.find('\n') == below.npos &&
         std::ranges::none_of(Split(below, '/'), [](auto name) {
           return name.starts_with('.') || name.starts_with('-') ||
                  SameText(name.substr(0, name.find_last_not_of(". ") + 1), "HEAD");
         });
}

bool MayWrite(const std::string& folder, const std::string& path, FileLimit::Use use) {
  return IsIn(folder, path) && HasSafeNames(folder, path) &&
         (use != FileLimit::Use::Replace || path != folder);  // new contents are first written beside `path`
}

bool MayAdd(const std::string& folder, const std::string& path, FileLimit::Use use) {
  if (!MayWrite(folder, path, use)) return false;
  std::error_code error;
  const auto kind = fs::symlink_status(path, error).type();
  if (use == FileLimit::Use::MakeFolder) return path == folder || kind == fs::file_type::directory;
  const std::string ending = Lower(fs::path(path).extension().string());
  return use == FileLimit::Use::Replace && kind == fs::file_type::not_found &&
         (ending == ".jpg" || ending == ".jpeg" || ending == ".png");
}

std::string Checked(const std::string& path, FileLimit::Use use) {
  if (auto place = FileLimit::Find(path, use)) return std::move(*place);
  throw std::runtime_error(path + " lies outside of the game's files, or has a name that is not allowed");
}

}  // namespace

void FileLimit::Set(const std::vector<std::string>& written, const std::vector<std::string>& read,
                    const std::vector<std::string>& added) {
  auto places = std::make_shared<const Places>(Resolved(written), Resolved(read), Resolved(added));
  std::scoped_lock lock(mutex);
  allowed = std::move(places);
}

void FileLimit::Lift() {
  std::scoped_lock lock(mutex);
  allowed = nullptr;
}

void FileLimit::AllowReading(const std::string& file) {
  const auto place = Real(file);
  std::error_code error;
  if (!place || !fs::is_regular_file(*place, error)) return;
  std::scoped_lock lock(mutex);
  if (!allowed) return;
  auto places = std::make_shared<Places>(*allowed);
  places->read.push_back(*place);
  allowed = std::move(places);
}

std::optional<std::string> FileLimit::Find(const std::string& path, Use use) {
  const auto places = Allowed();
  if (!places || path.empty()) return path;
  if (path.find('\0') != path.npos) return std::nullopt;  // the system would cut the path there
  const auto place = use == Use::Replace ? ResolveFolder(path) : Resolved(fs::path(path));
  if (!place) return std::nullopt;
  const std::string found = place->string();
  auto writes = [&](auto& folder) { return MayWrite(folder, found, use); };
  auto adds = [&](auto& folder) { return MayAdd(folder, found, use); };
  const bool isAllowed =
      use == Use::Read
          ? IsIn(places->written, found) || IsIn(places->read, found) || IsIn(places->added, found)
          : std::ranges::any_of(places->written, writes) || std::ranges::any_of(places->added, adds);
  return isAllowed ? std::optional(found) : std::nullopt;
}

std::string FileLimit::PathToRead(const std::string& path) { return Checked(path, Use::Read); }
std::string FileLimit::PathToWrite(const std::string& path) { return Checked(path, Use::Write); }
std::string FileLimit::PathToReplace(const std::string& path) { return Checked(path, Use::Replace); }
std::string FileLimit::PathToMakeFolder(const std::string& path) { return Checked(path, Use::MakeFolder); }

bool FileLimit::FolderContains(const std::string& folder, const std::string& path) {
  const auto outer = Resolved(fs::path(folder)), inner = Resolved(fs::path(path));
  return outer && inner && IsIn(outer->string(), inner->string());
}
