#pragma once
#include "engine/common.hpp"

struct Ray {
  Vector3 origin{0}, direction{0, 0, 1};
  Vector3 At(float distance) const { return origin + direction * distance; }
};

// Cleared by a camera before it draws. Black clears only colours: the depth of earlier cameras stays.
ENUM(CameraClear, Sky, Color, Depth, Nothing, Black);

// Draws the active renderers and batches whose node's layer is in its mask. Screen points are pixels from the
// lower left, as touches are; z is the distance along the view.
class Camera : public Component {
 public:
  float fieldOfView = 45;  // vertical, in degrees
  bool orthographic = false;
  float size = 1;  // half the height of an orthographic view, in world units
  float nearClip = 0.1f, farClip = 200;
  int order = 0;  // lower numbers draw first
  CameraClear clear = CameraClear::Sky;
  Color background{0, 0, 0, 1};
  Rect viewport{0, 0, 1, 1};  // share of the screen
  int mask = 0x7fffffff;      // bit n for layer n; layer 31 is hidden
  bool layered = false;       // an interface camera: draws meshes and particles between widgets

  Matrix View() const;
  Matrix Projection() const;
  Rect PixelRect() const;
  Vector3 WorldToScreen(const Vector3& point) const;
  Vector3 WorldToViewport(const Vector3& point) const;  // 0 to 1 within `viewport`
  Vector3 ScreenToWorld(const Vector3& point) const;
  Vector3 ViewportToWorld(const Vector3& point) const;
  Ray ScreenRay(const Vector2& point) const;
  bool Sees(int layer) const { return mask >> (layer & 31) & 1; }
  bool Sees(const Vector3& center, float radius) const;  // true if any part of the sphere is visible

  static Maybe<Camera> Main();                  // the camera tagged "MainCamera", even if disabled
  static const std::vector<Camera*>& Active();  // in drawing order

  void Wake() override;
  void OnEnable() override;
  void OnDisable() override;

 private:
  Vector2 HalfView() const;
};
