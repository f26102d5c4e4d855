#pragma once
#include <functional>

#include "engine/graphics/texture.hpp"

union SDL_Event;
class Camera;

// The window, or a picture without a display, or nothing at all: the same game runs with each. Before Open
// there is a screen of 960 x 640 that draws nothing.
class Screen {
 public:
  enum class Kind { None, Offscreen, Window };
  static void Open(Kind kind, int width = 960, int height = 640, const std::string& title = {});
  static void Close();
  static void SetIcon(Picture picture);  // of the window, for its title bar and the dock
  static Kind GetKind();
  static bool Draws() { return GetKind() != Kind::None; }
  static int Width();  // pixels
  static int Height();
  static void SetSize(int width, int height);
  static bool WantsToQuit();  // the player has closed the window

  // Sleeps between two frames, until that Time::Real(). Keys and touches get the time at which they come.
  static void RestUntil(double time);

  // Each event of the window system, in order, at the start of a frame.
  static void OnEvent(std::function<void(const SDL_Event&)> handler);

  // What the last frame drew. Black without graphics. Offscreen it is painted only now.
  static Picture Shot();
  static std::shared_ptr<Texture> Copy();  // the same as a texture; call it at the end of a frame

  // What one camera sees just now, in its rectangle and on nothing.
  static Picture Portrait(const Camera& camera);

  // A window whose picture would be the same keeps it: nothing is painted.
  static bool KeptPicture();  // in the last frame
  static void Repaint();      // all the same

  static int DrawCalls();  // of the last frame, or of the picture that was kept
  // The graphics card has forgotten everything; it is sent again as it is drawn. Phones do this after a
  // pause.
  static void LoseContext();
  static unsigned Generation();  // grows with each loss; what is on the card notes it
};
