#include "engine/device/memory.hpp"

#include <malloc.h>
#include <sys/mman.h>
#include <unistd.h>

#include <cstdint>
#include <cstdlib>

#include "engine/base/background.hpp"

void PreferLargePages() {
  constexpr int kRoom = 256 << 20;        // reserves addresses; memory is used only when written
  constexpr int kLargestBlock = 8 << 20;  // larger blocks, such as songs, go back to the system
  constexpr std::uintptr_t kPage = 2 << 20;
  constexpr std::uintptr_t kStart = 96 << 20;  // bytes that the first window needs at least
  mallopt(M_MMAP_THRESHOLD, kLargestBlock);
  mallopt(M_TRIM_THRESHOLD, kRoom);
  mallopt(M_TOP_PAD, kRoom);
  mallopt(M_ARENA_MAX, 1);  // one heap for all threads, as songs are decoded on another thread
  const auto from = (reinterpret_cast<std::uintptr_t>(sbrk(0)) + kPage - 1) & ~(kPage - 1);
  void* volatile block = std::malloc(kPage);  // makes the heap grow now
  std::free(block);
  const auto to = reinterpret_cast<std::uintptr_t>(sbrk(0));
  if (to < from + kStart || madvise(reinterpret_cast<void*>(from), to - from, MADV_HUGEPAGE) != 0) return;
  RunInBackground([from] {  // page by page, as loading a library has to wait during each call
    for (auto page = from; page < from + kStart; page += kPage)
      madvise(reinterpret_cast<void*>(page), kPage, MADV_POPULATE_WRITE);
  });
}
