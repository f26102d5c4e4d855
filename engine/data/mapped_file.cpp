#include "engine/data/mapped_file.hpp"

#include <fcntl.h>
#include <sys/mman.h>
#include <sys/stat.h>
#include <unistd.h>

std::shared_ptr<MappedFile> MappedFile::Open(const std::string& path, std::uint64_t from,
                                             std::uint64_t size) {
  int file = ::open(path.c_str(), O_RDONLY | O_CLOEXEC);
  if (file < 0) return nullptr;
  std::shared_ptr<MappedFile> mapped;
  struct stat info{};
  if (::fstat(file, &info) == 0 && S_ISREG(info.st_mode)) {
    auto whole = static_cast<std::uint64_t>(info.st_size);
    if (size == kRest && from <= whole) size = whole - from;
    if (from <= whole && size <= whole - from) {
      mapped.reset(new MappedFile);
      constexpr std::uint64_t kSmall = 1 << 16;  // reading is cheaper than mapping
      if (size && size <= kSmall) {
        mapped->copy.resize(size);
        auto read = ::pread(file, mapped->copy.data(), size, static_cast<off_t>(from));
        if (read == static_cast<ssize_t>(size))
          mapped->bytes = mapped->copy;
        else
          mapped.reset();
      } else if (size) {
        std::uint64_t page = static_cast<std::uint64_t>(::sysconf(_SC_PAGESIZE)), skipped = from % page;
        mapped->length = size + skipped;
        void* start =
            ::mmap(nullptr, mapped->length, PROT_READ, MAP_PRIVATE, file, static_cast<off_t>(from - skipped));
        if (start == MAP_FAILED) {
          mapped.reset();
        } else {
          mapped->start = start;
          mapped->bytes = {static_cast<const char*>(start) + skipped, size};
        }
      }
    }
  }
  ::close(file);
  return mapped;
}

MappedFile::~MappedFile() {
  if (start) ::munmap(start, length);
}
