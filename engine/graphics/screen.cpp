#include "engine/graphics/screen.hpp"

#include <SDL2/SDL.h>
#include <dlfcn.h>

#include <chrono>
#include <cstring>

#include "engine/data/file_limit.hpp"
#include "engine/device/phone.hpp"
#include "engine/device/settings.hpp"
#include "engine/graphics/cover.hpp"
#include "engine/graphics/gl.hpp"
#include "engine/objects/world.hpp"

namespace {

constexpr int kDepthBits = 24, kLeastDepthBits = 16;  // some devices offer only 16
constexpr const char* kFullScreen = "FullScreen";     // a setting: 1 if the last window filled the screen

struct State {
  Screen::Kind kind = Screen::Kind::None;
  int width = 960, height = 640;
  SDL_Window* window = nullptr;
  SDL_GLContext context = nullptr;
  unsigned generation = 1, bufferGeneration = 0;
  // The frame is drawn into frames[0], and resolved into frames[1] if multisampled. If `drawsIntoWindow`, it
  // is drawn into the window, which may discard it after showing it.
  int samples = 4, bufferWidth = 0, bufferHeight = 0;
  GLuint frames[2] = {0, 0}, surfaces[3] = {0, 0, 0}, canvas = 0;
  std::vector<SDL_Event> events;  // for the next frame
  Uint32 fetchedAt = 0;
  std::optional<double> asleep;  // seconds by which Time::Real() is ahead of the steady clock
  int drawCalls = 0, lastDrawCalls = 0;
  bool drawsIntoWindow = false, wantsToQuit = false, drawn = false, painted = false, kept = false,
       isBegun = false;
  std::optional<std::size_t> stamp;  // hash of the picture that the window shows
};
State state;

std::vector<std::function<void(const SDL_Event&)>>& Handlers() {
  static std::vector<std::function<void(const SDL_Event&)>> handlers;
  return handlers;
}

void MakeBuffers() {
  if (state.bufferGeneration == state.generation && state.bufferWidth == state.width &&
      state.bufferHeight == state.height)
    return;
  if (state.bufferGeneration == state.generation) {
    glDeleteFramebuffers(2, state.frames);
    glDeleteRenderbuffers(3, state.surfaces);
  }
  state.bufferGeneration = state.generation;
  state.bufferWidth = state.width;
  state.bufferHeight = state.height;
  glGenFramebuffers(2, state.frames);
  glGenRenderbuffers(3, state.surfaces);
  auto surface = [](int index, GLenum format, GLenum attachment, int samples) {
    glBindRenderbuffer(GL_RENDERBUFFER, state.surfaces[index]);
    glRenderbufferStorageMultisample(GL_RENDERBUFFER, samples, format, state.width, state.height);
    glFramebufferRenderbuffer(GL_FRAMEBUFFER, attachment, GL_RENDERBUFFER, state.surfaces[index]);
  };
  glBindFramebuffer(GL_FRAMEBUFFER, state.frames[0]);
  surface(0, GL_RGBA8, GL_COLOR_ATTACHMENT0, state.samples);
  surface(1, GL_DEPTH_COMPONENT24, GL_DEPTH_ATTACHMENT, state.samples);
  glBindFramebuffer(GL_FRAMEBUFFER, state.frames[1]);
  surface(2, GL_RGBA8, GL_COLOR_ATTACHMENT0, 0);
}

// SDL stamps events when they are fetched, but they came at some time since the previous fetch, which may be
// long ago after a slow frame. So they get the middle of that time, but at most `kBeginning` after its start:
// in a stalled frame the player may not have seen the picture yet.
void FetchEvents() {
  constexpr Uint32 kBeginning = 100;  // ms
  const Uint32 now = SDL_GetTicks(), before = std::exchange(state.fetchedAt, now), passed = now - before;
  for (SDL_Event event; SDL_PollEvent(&event);) {
    if (before != 0) event.common.timestamp -= passed - std::min(passed / 2, kBeginning);
    state.events.push_back(event);
  }
}

void SetFullScreen(bool isFull) {
  if (SDL_SetWindowFullscreen(state.window, isFull ? SDL_WINDOW_FULLSCREEN_DESKTOP : 0) == 0)
    Settings::SetInt(kFullScreen, isFull);
  else
    LogInfo(std::string("The window does not fill the screen: ") + SDL_GetError());
}

// Toggles full screen by F11 or Alt+Return. The game does not get that Return.
bool HandleFullScreenKey(const SDL_Event& event) {
  if (event.type != SDL_KEYDOWN || event.key.repeat) return false;
  const SDL_Keysym& key = event.key.keysym;
  if (key.sym != SDLK_F11 && !(key.sym == SDLK_RETURN && key.mod & KMOD_ALT)) return false;
  SetFullScreen(!(SDL_GetWindowFlags(state.window) & SDL_WINDOW_FULLSCREEN_DESKTOP));
  return true;
}

// True once after the computer has slept: Time::Real() went on, the steady clock did not.
bool HasWoken() {
  constexpr double kShortest = 1;
  const std::chrono::duration<double> awake = std::chrono::steady_clock::now().time_since_epoch();
  const double asleep = Time::Real() - awake.count();
  return asleep - std::exchange(state.asleep, asleep).value_or(asleep) > kShortest;
}

void HandleEvents() {
  if (!state.window) return;
  if (HasWoken()) Screen::LoseContext();  // some drivers lose the GPU's memory
  FetchEvents();
  for (const SDL_Event& event : std::exchange(state.events, {})) {
    if (HandleFullScreenKey(event)) continue;
    switch (event.type) {
      case SDL_QUIT:
        state.wantsToQuit = true;
        break;
      case SDL_DROPFILE:  // a dropped file is the desktop's next gallery picture
        FileLimit::AllowReading(event.drop.file);
        if (auto* desktop = dynamic_cast<DesktopPhone*>(&Phone::Instance()))
          desktop->samplePicture = event.drop.file;
        SDL_free(event.drop.file);
        break;
      case SDL_APP_WILLENTERBACKGROUND:
        World::Pause(true);
        break;
      case SDL_APP_DIDENTERFOREGROUND:
        state.stamp.reset();
        World::Pause(false);
        break;
      case SDL_WINDOWEVENT:
        state.stamp.reset();  // the window may have been covered, or have lost its picture
        if (event.window.event == SDL_WINDOWEVENT_FOCUS_GAINED) World::Focus(true);
        if (event.window.event == SDL_WINDOWEVENT_FOCUS_LOST) World::Focus(false);
        if (event.window.event == SDL_WINDOWEVENT_SIZE_CHANGED)
          SDL_GL_GetDrawableSize(state.window, &state.width, &state.height);
        break;
      case SDL_RENDER_DEVICE_RESET:
        Screen::LoseContext();
        break;
      default:
        break;
    }
    for (auto& handler : Handlers()) RunGuarded("an event of the window", [&] { handler(event); });
  }
}

// Draws all cameras but hidden ones, or only marks what they see.
void DrawScenes(bool paints) {
  for (Camera* camera : Camera::Active())
    if (!Cover::Hides(*camera)) RunGuarded("drawing", [&] { ScenePainter::Draw(*camera, paints); });
}

// A hash of the picture; none while something in it moves by itself.
std::optional<std::size_t> HashOfPicture() {
  std::size_t stamp = HashWith(1, state.generation, state.width, state.height, TextureChanges());
  for (Camera* camera : Camera::Active()) {
    if (Cover::Hides(*camera)) continue;
    const auto own = ScenePainter::HashOf(*camera);
    if (!own) return {};
    stamp = HashWith(stamp, *own);
  }
  return stamp;
}

// True if the frame is multisampled in a buffer of its own.
bool IsMultisampled() { return state.canvas && state.samples; }
GLuint FinishedBuffer() { return IsMultisampled() ? state.frames[1] : state.canvas; }

// Discards buffers that are not read again, which saves tile-based phone GPUs from storing them.
void DiscardBuffers(GLenum target, std::initializer_list<GLenum> surfaces) {
  glInvalidateFramebuffer(target, static_cast<GLsizei>(surfaces.size()), surfaces.begin());
}

// Resolves multisampling, before the frame is shown or read.
void Resolve() {
  if (!IsMultisampled()) return;
  glBindFramebuffer(GL_READ_FRAMEBUFFER, state.frames[0]);
  glBindFramebuffer(GL_DRAW_FRAMEBUFFER, state.frames[1]);
  glBlitFramebuffer(0, 0, state.width, state.height, 0, 0, state.width, state.height, GL_COLOR_BUFFER_BIT,
                    GL_NEAREST);
  DiscardBuffers(GL_READ_FRAMEBUFFER, {GL_COLOR_ATTACHMENT0, GL_DEPTH_ATTACHMENT});
}

// Returns a part of the finished frame. OpenGL's first row is the lowest.
Picture Read(int left, int bottom, int width, int height) {
  Picture picture(width, height);
  std::vector<std::uint8_t> rows(picture.pixels.size());
  glBindFramebuffer(GL_READ_FRAMEBUFFER, FinishedBuffer());
  glPixelStorei(GL_PACK_ALIGNMENT, 1);
  glReadPixels(left, bottom, width, height, GL_RGBA, GL_UNSIGNED_BYTE, rows.data());
  const std::size_t row = static_cast<std::size_t>(width) * 4;
  for (int y = 0; y < height; ++y)
    std::memcpy(picture.At(0, y), &rows[static_cast<std::size_t>(height - 1 - y) * row], row);
  return picture;
}

void Paint() {
  MakeBuffers();
  state.canvas = state.drawsIntoWindow ? 0 : state.frames[0];
  state.drawCalls = 0;
  state.isBegun = false;
  DrawScenes(true);
  BindFrame();  // clears the frame even if nothing was drawn
  state.lastDrawCalls = state.drawCalls;
  glDisable(GL_SCISSOR_TEST);
  state.painted = true;
  Resolve();
}

bool IsWindowVisible() {
  return state.kind == Screen::Kind::Window && !(SDL_GetWindowFlags(state.window) & SDL_WINDOW_MINIMIZED);
}

// Without a visible window, frames are drawn only on request: a test runs thousands and reads a few.
void Draw() {
  const bool now = IsWindowVisible();
  const auto stamp = now ? HashOfPicture() : std::nullopt;
  const auto shown = std::exchange(state.stamp, stamp);
  state.kept = stamp && stamp == shown;
  if (now && !state.kept)
    Paint();
  else
    DrawScenes(false);
  state.painted = now && !(state.kept && state.drawsIntoWindow);
  state.drawn = true;
  ScenePainter::EndFrame();
}
void DrawIfNeeded() {
  if (Screen::Draws() && state.drawn && !state.painted) Paint();
}

void Present() {
  if (!IsWindowVisible() || state.kept) return;
  if (state.drawsIntoWindow) {
    state.painted = false;
  } else {
    glBindFramebuffer(GL_READ_FRAMEBUFFER, FinishedBuffer());
    glBindFramebuffer(GL_DRAW_FRAMEBUFFER, 0);
    glBlitFramebuffer(0, 0, state.width, state.height, 0, 0, state.width, state.height, GL_COLOR_BUFFER_BIT,
                      GL_NEAREST);
  }
  SDL_GL_SwapWindow(state.window);
}

const bool joined = [] {
  World::On(World::Phase::Input, "the window", HandleEvents);
  World::On(World::Phase::Draw, "drawing", Draw);
  World::On(World::Phase::After, "showing the frame", Present);
  return true;
}();

// Shrinks a window to fit the desktop, keeping its aspect ratio.
void FitToDesktop(int& width, int& height) {
  SDL_Rect desk;
  if (SDL_GetDisplayUsableBounds(0, &desk) != 0) return;
  const double scale = std::min(static_cast<double>(desk.w) / width, static_cast<double>(desk.h) / height);
  if (scale >= 1) return;
  width = static_cast<int>(width * scale);
  height = static_cast<int>(height * scale);
}

// Creates the window's GL context. Colours are already sRGB: an sRGB framebuffer, which some drivers choose
// unasked, would encode them again.
SDL_GLContext MakeContext() {
  const SDL_GLContext made = SDL_GL_CreateContext(state.window);
  if (made && epoxy_has_gl_extension("GL_EXT_sRGB_write_control")) glDisable(GL_FRAMEBUFFER_SRGB_EXT);
  return made;
}

bool MakeWindow(int width, int height, const std::string& title, int depthBits) {
  SDL_GL_SetAttribute(SDL_GL_DEPTH_SIZE, depthBits);
  state.window =
      SDL_CreateWindow(title.c_str(), SDL_WINDOWPOS_CENTERED, SDL_WINDOWPOS_CENTERED, width, height,
                       SDL_WINDOW_OPENGL | SDL_WINDOW_RESIZABLE | SDL_WINDOW_ALLOW_HIGHDPI);
  if (!state.window) return false;
  state.context = MakeContext();
  if (!state.context) SDL_DestroyWindow(std::exchange(state.window, nullptr));
  return state.context;
}

// Chooses the multisampling. A multisampled window cannot be blitted to, so it is drawn into directly.
void ChooseSamples() {
  // In software rendering each sample costs as much as a pixel, so a window then uses none.
  const std::string_view card = reinterpret_cast<const char*>(glGetString(GL_RENDERER));
  const bool isWindow = state.kind == Screen::Kind::Window;
  int most = 0, ofWindow = 0, depth = 0;
  glGetIntegerv(GL_MAX_SAMPLES, &most);
  glGetIntegerv(GL_SAMPLES, &ofWindow);
  SDL_GL_GetAttribute(SDL_GL_DEPTH_SIZE, &depth);
  state.samples = isWindow && card.find("llvmpipe") != card.npos ? 0 : std::min(most, 4);
  state.drawsIntoWindow = isWindow && (ofWindow > 0 || (!state.samples && depth >= kDepthBits));
}

}  // namespace

void Screen::Open(Kind kind, int width, int height, const std::string& title) {
  Close();
  state.width = width;
  state.height = height;
  // SIGINT and SIGTERM close the window, as a click does. Without a window they end the program.
  SDL_SetHint(SDL_HINT_NO_SIGNAL_HANDLERS, kind == Kind::Window ? "0" : "1");
  if (kind == Kind::None) return;
  SDL_SetHint(SDL_HINT_TOUCH_MOUSE_EVENTS, "0");  // the game itself unifies touches and mouse
  SDL_SetHint(SDL_HINT_MOUSE_TOUCH_EVENTS, "0");
  SDL_SetHint(SDL_HINT_IME_SUPPORT_EXTENDED_TEXT, "1");  // else a long composition is cut
  if (!title.empty()) SDL_SetHint(SDL_HINT_APP_NAME, title.c_str());
  if (kind == Kind::Offscreen) SDL_SetHint(SDL_HINT_VIDEODRIVER, "offscreen");
  auto require = [](bool done, const char* refusal) {
    if (done) return;
    const std::string reason = SDL_GetError();
    Close();
    throw std::runtime_error(Format(refusal, reason));
  };
  require(SDL_InitSubSystem(SDL_INIT_VIDEO) == 0, "the screen cannot be opened: {0}");
  // Without a display, SDL falls back to its offscreen driver.
  const bool isSeen = kind != Kind::Window || SDL_GetHint(SDL_HINT_VIDEODRIVER) ||
                      std::string_view(SDL_GetCurrentVideoDriver()) != "offscreen";
  if (!isSeen) {
    SDL_QuitSubSystem(SDL_INIT_VIDEO);
    throw std::runtime_error(
        "The screen cannot be opened: no display answers at DISPLAY or WAYLAND_DISPLAY.");
  }
  SDL_GL_SetAttribute(SDL_GL_CONTEXT_PROFILE_MASK, SDL_GL_CONTEXT_PROFILE_ES);
  SDL_GL_SetAttribute(SDL_GL_CONTEXT_MAJOR_VERSION, 3);
  SDL_GL_SetAttribute(SDL_GL_CONTEXT_MINOR_VERSION, 0);
  if (kind == Kind::Window) FitToDesktop(width, height);
  require(MakeWindow(width, height, title, kDepthBits) || MakeWindow(width, height, title, kLeastDepthBits),
          "The graphics card or its driver has no OpenGL ES 3.0, which the game needs ({0}).\n"
          "The processor can draw in its place: LIBGL_ALWAYS_SOFTWARE=1 ./play");
  SDL_StopTextInput();  // SDL starts it by itself, and an input method would take the game's keys
  // The first call of each GL function opens this library; unless it is held, it is loaded 190 times.
  static void* const held = dlopen("libGL.so.1", RTLD_LAZY | RTLD_LOCAL);
  static_cast<void>(held);
  state.kind = kind;
  ++state.generation;
  if (kind == Kind::Window) {
    SDL_GL_SetSwapInterval(1);
    if (Settings::GetInt(kFullScreen)) SetFullScreen(true);
    SDL_GL_GetDrawableSize(state.window, &state.width, &state.height);
  }
  ChooseSamples();
}

void Screen::Close() {
  if (state.context) SDL_GL_DeleteContext(state.context);
  if (state.window) {
    SDL_DestroyWindow(state.window);
    SDL_QuitSubSystem(SDL_INIT_VIDEO);
  }
  unsigned generation = state.generation + 1;
  state = State();
  state.generation = generation;
}

void Screen::SetIcon(Picture picture) {
  if (state.kind != Kind::Window) return;
  constexpr int kBits = 32, kBytes = 4;
  SDL_Surface* icon =
      SDL_CreateRGBSurfaceWithFormatFrom(picture.pixels.data(), picture.width, picture.height, kBits,
                                         kBytes * picture.width, SDL_PIXELFORMAT_RGBA32);
  if (!icon) return LogInfo(std::string("The window has no icon: ") + SDL_GetError());
  SDL_SetWindowIcon(state.window, icon);
  SDL_FreeSurface(icon);
}

Screen::Kind Screen::GetKind() { return state.kind; }
int Screen::Width() { return state.width; }
int Screen::Height() { return state.height; }
bool Screen::WantsToQuit() { return state.wantsToQuit; }
void Screen::SetSize(int width, int height) {
  if (state.kind == Kind::Window) SDL_SetWindowSize(state.window, width, height);
  state.width = width;
  state.height = height;
}

void Screen::AddEventHandler(std::function<void(const SDL_Event&)> handler) {
  Handlers().push_back(std::move(handler));
}

Picture Screen::Shot() {
  DrawIfNeeded();
  const bool isThere = state.painted && state.bufferGeneration == state.generation &&
                       state.bufferWidth == state.width && state.bufferHeight == state.height;
  Picture picture = isThere ? Read(0, 0, state.width, state.height) : Picture(state.width, state.height);
  for (std::size_t i = 3; i < picture.pixels.size(); i += 4) picture.pixels[i] = 255;
  return picture;
}

Picture Screen::Portrait(const Camera& camera) {
  const Rect area = camera.PixelRect();
  const int left = std::max(static_cast<int>(area.x), 0), bottom = std::max(static_cast<int>(area.y), 0);
  const int width = std::min(static_cast<int>(area.x + area.width), state.width) - left;
  const int height = std::min(static_cast<int>(area.y + area.height), state.height) - bottom;
  if (!Draws() || width <= 0 || height <= 0) return {};
  MakeBuffers();
  state.canvas = state.frames[0];  // not the window, which has no alpha
  state.isBegun = false;
  BindFrame();
  glClearColor(0, 0, 0, 0);
  glClear(GL_COLOR_BUFFER_BIT);
  ScenePainter::Draw(camera, true);
  BindFrame();
  glDisable(GL_SCISSOR_TEST);
  Resolve();
  state.painted = false;  // the last frame is overwritten
  state.stamp.reset();
  Picture picture = Read(left, bottom, width, height);
  for (std::size_t i = 0; i < picture.pixels.size(); i += 4) {  // undo premultiplied alpha
    const int alpha = picture.pixels[i + 3];
    for (std::size_t part = i; alpha && part < i + 3; ++part)
      picture.pixels[part] = static_cast<std::uint8_t>(std::min(picture.pixels[part] * 255 / alpha, 255));
  }
  return picture;
}

std::shared_ptr<Texture> Screen::Copy() { return std::make_shared<Texture>(Shot()); }

bool Screen::WasFrameKept() { return state.kept; }
void Screen::Repaint() {
  if (Draws() && state.drawn) Paint();
}

int Screen::DrawCalls() {
  DrawIfNeeded();
  return state.lastDrawCalls;
}
void CountDrawCall() { ++state.drawCalls; }
bool HasGpu() { return state.samples != 0; }

// Clears the frame on its first use, which is after the shadow maps: switching framebuffers midway would make
// a phone's GPU store and reload the whole frame.
void BindFrame() {
  glBindFramebuffer(GL_FRAMEBUFFER, state.canvas);
  if (std::exchange(state.isBegun, true)) return;
  glDisable(GL_SCISSOR_TEST);
  glViewport(0, 0, state.width, state.height);
  glDepthMask(GL_TRUE);
  glClearColor(0, 0, 0, 1);
  glClear(GL_COLOR_BUFFER_BIT | GL_DEPTH_BUFFER_BIT);
}

void Screen::LoseContext() {
  if (!Draws()) return;
  const SDL_GLContext fresh = MakeContext();
  if (!fresh)
    throw std::runtime_error(std::string("the graphics card does not come back: ") + SDL_GetError());
  SDL_GL_DeleteContext(std::exchange(state.context, fresh));
  ++state.generation;
}
unsigned Screen::ContextGeneration() { return state.generation; }

void Screen::RestUntil(double time) {
  constexpr double kNap = 0.002;
  for (double rest; (rest = time - Time::Real()) > 0;) {
    std::this_thread::sleep_for(std::chrono::duration<double>(state.window ? std::min(rest, kNap) : rest));
    if (!state.window) return;
    FetchEvents();
  }
}
