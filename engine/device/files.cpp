/*
 * Asks FileLimit for the real place of a path, then works there with POSIX calls and the standard
 * library. Write and Copy share ReplaceFile, which fills a neighbour ending in ".new", syncs it
 * and renames it over the target. Append adds to the file in place. Exists, Length and LastUse
 * give false or 0 if FileLimit::Find yields no place, while Write, Append, Copy and Rename throw.
 */
#include "engine/device/files.hpp"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <functional>
#include <limits>
#include <stdexcept>

#include "engine/base/text.hpp"
#include "engine/data/file_limit.hpp"

namespace fs = std::filesystem;

namespace {

// The message ends with the text of errno, so call this right after the failed call, or restore
// errno first as Flush does.
[[noreturn]] void Fail(const std::string& what, const std::string& path) {
  throw std::runtime_error(what + " " + path + ": " + std::strerror(errno));
}

void WriteAll(const std::string& place, std::string_view bytes, const char* mode) {
  // Cleared so that a nonzero value after the write belongs to this file.
  errno = 0;
  std::FILE* file = std::fopen(place.c_str(), mode);
  if (!file) Fail("cannot write", place);
  bool written = std::fwrite(bytes.data(), 1, bytes.size(), file) == bytes.size() && std::fflush(file) == 0;
  int error = errno;
  // fclose stands first so that the file is closed after a failed write, too. It may change errno,
  // hence the copy above.
  if (std::fclose(file) == 0 && written) return;
  errno = error ? error : errno;
  Fail("cannot write", place);
}

// Syncs to disk, or a power loss may leave the new file empty.
void Flush(const std::string& path) {
  int file = ::open(FileLimit::PathToRead(path).c_str(), O_RDONLY | O_CLOEXEC);
  // Left to the next step: in Rename, a missing file then makes the rename itself fail.
  if (file < 0) return;
  int error = ::fdatasync(file) == 0 ? 0 : errno;
  ::close(file);
  if (!error || error == EINVAL) return;  // some file systems cannot sync
  errno = error;
  Fail("cannot write", path);
}

// Creates "a.jpg.new" for "a.jpg". Overwrites one that a crash has left, but none of the player's own
// pictures.
std::string MakeFileBeside(const std::string& place) {
  const std::string beside = place + ".new";
  // O_EXCL makes check and creation one step. If the name is taken, FileLimit::PathToWrite is
  // asked for the place instead.
  const int file = ::open(beside.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0666);
  if (file < 0 && errno == EEXIST) return FileLimit::PathToWrite(beside);
  if (file < 0) Fail("cannot write", place);
  ::close(file);
  return beside;
}

// Replaces `path` by a new file that `write` fills.
void ReplaceFile(const std::string& path, const std::function<void(const std::string& beside)>& write) {
  const auto folder = fs::path(path).parent_path();
  if (!folder.empty()) Files::MakeFolder(folder.string());
  const std::string beside = MakeFileBeside(FileLimit::PathToReplace(path));
  try {
    write(beside);
    Flush(beside);
    const std::string place = FileLimit::PathToReplace(path);  // the player may have saved a picture there
    if (std::rename(beside.c_str(), place.c_str()) != 0) Fail("cannot replace", path);
  } catch (...) {
    ::unlink(beside.c_str());
    // The caller gets the first error. If it came before the rename, the old file is untouched.
    throw;
  }
}

}  // namespace

bool Files::Exists(const std::string& path) {
  std::error_code error;
  const auto place = FileLimit::Find(path, FileLimit::Use::Read);
  return place && fs::is_regular_file(*place, error);
}

std::int64_t Files::Length(const std::string& path) {
  std::error_code error;
  const auto place = FileLimit::Find(path, FileLimit::Use::Read);
  auto size = place ? fs::file_size(*place, error) : 0;
  // A failed file_size returns a huge number, so `error` decides. A path without a place leaves
  // `error` clear and gives 0.
  return error ? 0 : static_cast<std::int64_t>(size);
}

std::int64_t Files::LastUse(const std::string& path) {
  struct stat about;
  const auto place = FileLimit::Find(path, FileLimit::Use::Read);
  // Takes the later time, as many systems do not update the access time at each read.
  return place && stat(place->c_str(), &about) == 0 ? std::max(about.st_atime, about.st_mtime) : 0;
}

std::optional<std::string> Files::Read(const std::string& path) {
  return Read(path, 0, std::numeric_limits<std::int64_t>::max());
}

std::optional<std::string> Files::Read(const std::string& path, std::int64_t from, std::int64_t count) {
  const std::string place = FileLimit::PathToRead(path);
  std::error_code error;
  const auto length = static_cast<std::int64_t>(fs::file_size(place, error));  // an error for a folder
  std::ifstream file(place, std::ios::binary);
  if (error || !file || from < 0 || count < 0) return std::nullopt;
  // Bounds the allocation by the file: of 10 bytes, a read from 8 for 5 gives 2. A read from 12
  // gives an empty string, not nullopt.
  count = std::min(count, std::max<std::int64_t>(0, length - from));
  std::string bytes(static_cast<std::size_t>(count), '\0');
  file.seekg(from);
  file.read(bytes.data(), count);
  // The file may have shrunk since it was measured; keeps only the bytes that arrived.
  bytes.resize(static_cast<std::size_t>(std::max<std::int64_t>(0, file.gcount())));
  return bytes;
}

void Files::Write(const std::string& path, std::string_view bytes) {
  ReplaceFile(path, [&](auto& beside) { WriteAll(beside, bytes, "wb"); });
}

void Files::Append(const std::string& path, std::string_view bytes) {
  WriteAll(FileLimit::PathToWrite(path), bytes, "ab");
}

bool Files::Delete(const std::string& path) {
  std::error_code error;
  const auto place = FileLimit::Find(path, FileLimit::Use::Replace);
  // fs::remove would also take an empty folder, so folders are refused first. A missing file sets
  // no error in remove and counts as deleted.
  if (!place || fs::is_directory(*place, error)) return false;
  fs::remove(*place, error);
  return !error;
}

void Files::Copy(const std::string& from, const std::string& to) {
  const std::string source = FileLimit::PathToRead(from);
  ReplaceFile(to, [&](auto& beside) {
    std::error_code error;
    fs::copy_file(source, beside, fs::copy_options::overwrite_existing, error);
    if (error) throw std::runtime_error("cannot copy " + from + " to " + to + ": " + error.message());
  });
}

void Files::Rename(const std::string& from, const std::string& to) {
  // Syncs the content before the new name can replace the old file.
  Flush(from);
  if (std::rename(FileLimit::PathToReplace(from).c_str(), FileLimit::PathToReplace(to).c_str()) != 0)
    Fail("cannot rename " + from + " to", to);
}

bool Files::MakeFolder(const std::string& path) {
  const std::string place = FileLimit::PathToMakeFolder(path);
  std::error_code error;
  fs::create_directories(place, error);
  // create_directories returns false for a folder that already exists, so this looks at the result
  // instead.
  return fs::is_directory(place, error);
}

std::vector<std::string> Files::List(const std::string& folder, std::string_view ending) {
  std::vector<std::string> names;
  std::error_code error;
  // A folder that fails to open gives an end iterator, and so an empty list.
  for (auto& entry : fs::directory_iterator(FileLimit::PathToRead(folder), error))
    if (entry.is_regular_file(error) && entry.path().filename().string().ends_with(ending))
      names.push_back(entry.path().filename().string());
  // Directories are read in no fixed order.
  std::sort(names.begin(), names.end());
  return names;
}

std::string Files::Join(std::string_view folder, std::string_view name) {
  // The added slash merges with its neighbours: "a/" and "/b" give "a/b". An empty folder gives
  // "/b", which is absolute.
  return NormalizePath(std::string(folder) + "/" + std::string(name));
}

std::string Files::NormalizePath(std::string_view path) {
  std::string normal;
  for (char c : path) {
    if (c == '\\') c = '/';
    if (c != '/' || !normal.ends_with('/')) normal += c;
  }
  return normal;
}

bool Files::IsBareName(std::string_view name) {
  // The explicit length 4 includes the null character, which would otherwise end the list and go
  // unnoticed in a name.
  return !name.empty() && name != "." && name != ".." &&
         name.find_first_of(std::string_view("/\\:\0", 4)) == std::string_view::npos;
}

bool Files::IsMd5(std::string_view name) {
  return name.size() == 32 && name.find_first_not_of("0123456789abcdefABCDEF") == std::string_view::npos;
}
