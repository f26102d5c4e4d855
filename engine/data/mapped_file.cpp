/*
 * Gives read access to the bytes of a regular file, by copying up to 64 KiB or mapping anything
 * larger. A path outside of the file limit throws, while a file that can't be opened, read or
 * mapped gives null. The bytes stay valid as long as the object lives.
 */
#include "engine/data/mapped_file.hpp"

#include <fcntl.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

#include "engine/data/file_limit.hpp"

std::shared_ptr<MappedFile> MappedFile::Open(const std::string& path) {
  int file = ::open(FileLimit::PathToRead(path).c_str(), O_RDONLY | O_CLOEXEC);
  if (file < 0) return nullptr;
  std::shared_ptr<MappedFile> mapped;
  struct stat info{};
  if (::fstat(file, &info) == 0 && S_ISREG(info.st_mode)) {
    const auto size = static_cast<std::size_t>(info.st_size);
    mapped.reset(new MappedFile);
    constexpr std::size_t kSmall = 1 << 16;  // smaller files are read, which is cheaper than mapping
    // An empty file takes neither branch, as mmap refuses a size of 0, and gives an object without
    // bytes rather than null.
    if (size && size <= kSmall) {
      mapped->copy.resize(size);
      if (::pread(file, mapped->copy.data(), size, 0) == static_cast<ssize_t>(size))
        mapped->bytes = mapped->copy;
      else
        mapped.reset();
    } else if (size) {
      void* start = ::mmap(nullptr, size, PROT_READ, MAP_PRIVATE, file, 0);
      if (start == MAP_FAILED) {
        mapped.reset();
      } else {
        mapped->start = start;
        mapped->bytes = {static_cast<const char*>(start), size};
      }
    }
  }
  ::close(file);
  return mapped;
}

MappedFile::~MappedFile() {
  if (start) ::munmap(start, bytes.size());
}
