// Functions that the sanitizer calls. Fresh pages cost a third of a test's time, so freed memory is reused
// after a short quarantine, and large blocks use huge pages. Allocation stacks keep only ten calls, which
// saves a twelfth; ASAN_OPTIONS=malloc_context_size=30 shows more.
#include <sys/mman.h>

#include <cstddef>
#include <cstdint>

extern "C" const char* __asan_default_options();
extern "C" const char* __asan_default_options() {
  return "quarantine_size_mb=32:allocator_release_to_os_interval_ms=-1:max_uar_stack_size_log=16:malloc_"
         "context_size=10";
}

extern "C" void __sanitizer_malloc_hook(const volatile void* memory, std::size_t size);
extern "C" void __sanitizer_malloc_hook(const volatile void* memory, std::size_t size) {
  constexpr std::size_t kPage = 4 << 10, kLargePage = 2 << 20;
  if (size < kLargePage) return;
  const auto begin = reinterpret_cast<std::uintptr_t>(memory);
  const auto aligned = (begin + kPage - 1) / kPage * kPage;
  madvise(reinterpret_cast<void*>(aligned), begin + size - aligned, MADV_HUGEPAGE);
}

// Leaks of the graphics driver do not count. Older drivers are unloaded before leaks are counted, so theirs
// lie in an "unknown module".
extern "C" const char* __lsan_default_suppressions();
extern "C" const char* __lsan_default_suppressions() { return "leak:<unknown module>\nleak:libgallium"; }
