/*
 * Counts allocations and processor time per thread, and lets a benchmark skip GL drawing or render
 * it in software. Replacing the global operator new makes the count cover the whole program.
 * IdleCard swaps libepoxy's global function pointers and SoftwareWindow reopens the screen, so
 * each changes drawing everywhere until its destructor runs.
 */
#include "benchmarks/drawing.hpp"

#include <epoxy/gl.h>

#include <algorithm>
#include <array>
#include <cstdlib>
#include <ctime>
#include <new>
#include <utility>

#include "engine/graphics/screen.hpp"

namespace {

thread_local std::size_t allocations = 0;

// With LP_NUM_THREADS at 0, Mesa's llvmpipe rasterizes in the calling thread, so that the thread's
// clock includes the rendering.
constexpr std::pair<const char*, const char*> kSoftware[] = {
    {"SDL_VIDEODRIVER", "offscreen"}, {"LIBGL_ALWAYS_SOFTWARE", "1"}, {"LP_NUM_THREADS", "0"}};

}  // namespace

void* operator new(std::size_t size) {
  ++allocations;
  if (void* memory = std::malloc(size)) return memory;
  throw std::bad_alloc();
}
void operator delete(void* memory) noexcept { std::free(memory); }
void operator delete(void* memory, std::size_t) noexcept { std::free(memory); }

std::size_t Allocations() { return allocations; }

double ThreadMilliseconds() {
  timespec time;
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &time);
  return static_cast<double>(time.tv_sec) * 1e3 + static_cast<double>(time.tv_nsec) / 1e6;
}

double ThreadMilliseconds(const std::function<void()>& run) {
  const double start = ThreadMilliseconds();
  run();
  return ThreadMilliseconds() - start;
}

IdleCard::IdleCard() {
  // Copies the pointers before the lines below overwrite them; the destructor puts these copies
  // back.
  restore = [elements = glDrawElements, arrays = glDrawArrays, clear = glClear, blit = glBlitFramebuffer] {
    glDrawElements = elements, glDrawArrays = arrays, glClear = clear, glBlitFramebuffer = blit;
  };
  // Counts by the rule for triangle lists: 36 corners add 12.
  glDrawElements = [](GLenum, GLsizei corners, GLenum, const void*) { triangles += corners / 3; };
  glDrawArrays = [](GLenum, GLint, GLsizei corners) { triangles += corners / 3; };
  glClear = [](auto...) {};
  glBlitFramebuffer = [](auto...) {};
}
IdleCard::~IdleCard() { restore(); }

SoftwareWindow::SoftwareWindow() {
  for (auto [name, value] : kSoftware) setenv(name, value, true);
  Screen::Open(Screen::Kind::Window);
}

SoftwareWindow::~SoftwareWindow() {
  Screen::Open(Screen::Kind::None);
  for (auto [name, value] : kSoftware) unsetenv(name);
}

double SoftwareWindow::FrameMilliseconds(const std::function<void()>& frame) {
  std::array<double, 41> times;
  // glFinish waits for the rendering, so its cost falls within the measured call.
  for (double& time : times) time = ThreadMilliseconds([&] { frame(), glFinish(); });
  std::ranges::sort(times);
  // Of 41 sorted times, index 20 has 20 on either side.
  return times[times.size() / 2];
}
