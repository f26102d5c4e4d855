/*
 * Registers enabled cameras, remembers a main one, and converts points between world, viewport and
 * screen. View() moves a point into camera space, where z grows forwards, and HalfView() gives the
 * extent that projection, conversions and culling share, so these agree. The screen functions only
 * rescale by PixelRect() and leave the rest to the viewport functions.
 */
#include "engine/graphics/camera.hpp"

#include "engine/graphics/screen.hpp"

CLASS(Camera, Component);
FIELDS(Camera, fieldOfView, orthographic, size, nearClip, farClip, order, clear, background, viewport, mask,
       layered);
METHODS(Camera, WorldToScreen, WorldToViewport, ScreenToWorld, ViewportToWorld);

namespace {

std::vector<Camera*> active;
Ref<Camera> mainCamera;

}  // namespace

void Camera::Wake() {
  // The first camera to wake with the tag is kept; a later one does not replace it.
  if (node->tag == "MainCamera" && !mainCamera) mainCamera = this;
}
void Camera::OnEnable() { active.push_back(this); }
void Camera::OnDisable() { std::erase(active, this); }

Maybe<Camera> Camera::Main() { return mainCamera.get(); }

const std::vector<Camera*>& Camera::Active() {
  // `order` is a public field that can change at any time, so sorting is checked here on each
  // call. The stable sort keeps cameras of equal order as they were.
  if (!std::ranges::is_sorted(active, {}, &Camera::order))
    std::ranges::stable_sort(active, {}, &Camera::order);
  return active;
}

Matrix Camera::View() const {
  // The conjugate of a unit quaternion is its inverse; the node's scale is left out.
  return glm::mat4_cast(glm::conjugate(node->Rotation())) * glm::translate(Matrix(1), -node->Position());
}

Rect Camera::PixelRect() const {
  auto width = static_cast<float>(Screen::Width()), height = static_cast<float>(Screen::Height());
  return {viewport.x * width, viewport.y * height, viewport.width * width, viewport.height * height};
}

Vector2 Camera::HalfView() const {  // half the view's width and height; in perspective, at distance 1
  Rect pixels = PixelRect();
  float half = orthographic ? size : std::tan(glm::radians(fieldOfView) / 2);
  // At 1920 x 1080 pixels and a half height of 1, the half width is 1.78. The maximum avoids
  // division by zero in a window without height.
  return {half * pixels.width / std::max(pixels.height, 1.0f), half};
}

Matrix Camera::Projection() const {
  Vector2 half = HalfView();
  if (orthographic) return glm::ortho(-half.x, half.x, -half.y, half.y, nearClip, farClip);
  return glm::perspective(glm::radians(fieldOfView), half.x / half.y, nearClip, farClip);
}

Vector3 Camera::WorldToViewport(const Vector3& point) const {
  Vector3 seen(View() * Vector4(point, 1));
  // The perspective extent grows with depth; the tiny minimum avoids dividing by zero in the
  // camera's own plane.
  Vector2 half = HalfView() * (orthographic ? 1 : std::abs(seen.z) < 1e-6f ? 1e-6f : seen.z);
  return {seen.x / half.x / 2 + 0.5f, seen.y / half.y / 2 + 0.5f, seen.z};
}

Vector3 Camera::ViewportToWorld(const Vector3& point) const {
  Vector2 half = HalfView() * (orthographic ? 1 : point.z);
  Vector3 seen((point.x * 2 - 1) * half.x, (point.y * 2 - 1) * half.y, point.z);
  return node->Position() + node->Rotation() * seen;
}

Vector3 Camera::WorldToScreen(const Vector3& point) const {
  Rect pixels = PixelRect();
  Vector3 p = WorldToViewport(point);
  return {pixels.x + p.x * pixels.width, pixels.y + p.y * pixels.height, p.z};
}

Vector3 Camera::ScreenToWorld(const Vector3& point) const {
  Rect pixels = PixelRect();
  return ViewportToWorld(
      {(point.x - pixels.x) / pixels.width, (point.y - pixels.y) / pixels.height, point.z});
}

Ray Camera::ScreenRay(const Vector2& point) const {
  // Two depths under one pixel give the direction in both projections: orthographic rays come out
  // parallel.
  Vector3 from = ScreenToWorld({point, nearClip});
  return {from, Normalized(ScreenToWorld({point, nearClip + 1}) - from)};
}

bool Camera::Sees(const Vector3& center, float radius) const {
  Vector3 p(View() * Vector4(center, 1));
  if (p.z + radius < nearClip || p.z - radius > farClip) return false;
  // Example for perspective: with half.x = 1, a centre at x = 5, z = 4 leaves 1 < radius * 1.41,
  // so radius 0.8 is seen and 0.7 is not.
  Vector2 half = HalfView();
  if (orthographic) return std::abs(p.x) - radius < half.x && std::abs(p.y) - radius < half.y;
  // Distance to a side plane, whose normal is (1, -half), normalised.
  return std::abs(p.x) - half.x * p.z < radius * std::sqrt(1 + half.x * half.x) &&
         std::abs(p.y) - half.y * p.z < radius * std::sqrt(1 + half.y * half.y);
}
