#pragma once
#include <functional>

#include "engine/graphics/texture.hpp"

union SDL_Event;
class Camera;

// Output of the game: a window, an offscreen image, or nothing. Before Open it is a 960 x 640 screen that
// draws nothing.
class Screen {
 public:
  enum class Kind { None, Offscreen, Window };
  static void Open(Kind kind, int width = 960, int height = 640, const std::string& title = {});
  static void Close();
  static void SetIcon(Picture picture);  // the window's icon in title bar and dock
  static Kind GetKind();
  static bool Draws() { return GetKind() != Kind::None; }
  static int Width();  // pixels
  static int Height();
  static void SetSize(int width, int height);
  static bool WantsToQuit();  // true once the player has closed the window

  // Sleeps until Time::Real() is `time`. Polls events meanwhile, so keys and touches have exact times.
  static void RestUntil(double time);

  // Handles window events, in order, at the start of each frame.
  static void AddEventHandler(std::function<void(const SDL_Event&)> handler);

  // Screenshot of the last frame, black without graphics. Offscreen, it is drawn now.
  static Picture Shot();
  static std::shared_ptr<Texture> Copy();  // a screenshot as a texture; call it at the end of a frame

  // Renders one camera now, with a transparent background.
  static Picture Portrait(const Camera& camera);

  // True if the last frame was not redrawn, because the window's picture would not have changed.
  static bool WasFrameKept();
  static void Repaint();  // redraws even an unchanged picture

  static int DrawCalls();  // in the last frame that was drawn
  // Replaces a lost GL context, as on phones after a pause. Resources are uploaded again when drawn.
  static void LoseContext();
  static unsigned ContextGeneration();  // changes with the GL context; GPU resources store it
};
