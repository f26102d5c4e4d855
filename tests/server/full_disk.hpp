#pragma once
#include <fcntl.h>
#include <unistd.h>

#include <filesystem>

// Simulates a full disk: during its lifetime, this process can read the open `file`, but not write it.
class FullDisk {
 public:
  explicit FullDisk(const std::string& file) {
    for (auto& entry : std::filesystem::directory_iterator("/proc/self/fd")) {
      std::error_code gone;
      if (std::filesystem::read_symlink(entry.path(), gone) == file)
        handle = std::stoi(entry.path().filename());
    }
    if (handle < 0) throw std::runtime_error(file + " is not open");
    const int full = open(file.c_str(), O_RDONLY | O_CLOEXEC);
    kept = dup(handle);
    dup2(full, handle);
    close(full);
  }
  ~FullDisk() {
    dup2(kept, handle);
    close(kept);
  }
  FullDisk(const FullDisk&) = delete;

 private:
  int handle = -1, kept = -1;
};
