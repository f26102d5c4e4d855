#pragma once
// Left-handed axes: x right, y up, z forward. Angles are in degrees.
#define GLM_FORCE_LEFT_HANDED
#define GLM_FORCE_DEPTH_ZERO_TO_ONE_OFF
#define GLM_ENABLE_EXPERIMENTAL
#include <algorithm>
#include <glm/gtc/matrix_transform.hpp>
#include <glm/gtc/quaternion.hpp>
#include <glm/mat4x4.hpp>
#include <glm/vec2.hpp>
#include <glm/vec3.hpp>
#include <glm/vec4.hpp>
#include <limits>
#include <string_view>
#include <vector>

using Vector2 = glm::vec2;
using Vector3 = glm::vec3;
using Vector4 = glm::vec4;
using Quaternion = glm::quat;
using Matrix = glm::mat4;

struct Color {
  float r = 1, g = 1, b = 1, a = 1;
  bool operator==(const Color&) const = default;
  Color operator*(const Color& o) const { return {r * o.r, g * o.g, b * o.b, a * o.a}; }
  Color Faded(float alpha) const { return {r, g, b, a * alpha}; }
};

struct Rect {  // x and y: the lower left corner
  float x = 0, y = 0, width = 0, height = 0;
  bool operator==(const Rect&) const = default;
  bool Contains(Vector2 p) const { return p.x >= x && p.y >= y && p.x < x + width && p.y < y + height; }
  Vector2 Center() const { return {x + width / 2, y + height / 2}; }
};

// A value over time, in seconds or as a share (0 to 1), interpolated linearly or smoothly between points.
struct Curve {
  struct Point {
    float time, value;
    bool operator==(const Point&) const = default;
  };
  std::vector<Point> points;
  bool smooth = true;
  float At(float time) const;
  float Length() const { return points.empty() ? 0 : points.back().time; }
  bool operator==(const Curve&) const = default;
};

// Clamps to int, for sums and products of received numbers, which may be huge: calculate them as std::int64_t
// or floating point.
template <class Number>
constexpr int ClampToInt(Number number) {
  if (number != number) return 0;
  constexpr auto kLeast = std::numeric_limits<int>::min(), kMost = std::numeric_limits<int>::max();
  return number <= static_cast<Number>(kLeast)  ? kLeast
         : number >= static_cast<Number>(kMost) ? kMost
                                                : static_cast<int>(number);
}
inline float Clamp01(float v) { return std::clamp(v, 0.0f, 1.0f); }
inline float Lerp(float from, float to, float t) { return from + (to - from) * Clamp01(t); }
inline float InverseLerp(float from, float to, float v) {
  return from == to ? 0 : Clamp01((v - from) / (to - from));
}
inline Vector3 Lerp(const Vector3& from, const Vector3& to, float t) {
  return from + (to - from) * Clamp01(t);
}
Color Lerp(const Color& from, const Color& to, float t);
bool AreNearlyEqual(const Vector3& a, const Vector3& b);  // equal but for rounding
float Angle(const Vector2& a, const Vector2& b);          // 0 to 180 degrees
Vector3 Normalized(const Vector3& v);                     // zero stays zero

// Rotates about z, then x, then y.
Quaternion FromEuler(const Vector3& degrees);
Vector3 ToEuler(const Quaternion& rotation);  // degrees, each 0 to 360
Quaternion LookRotation(const Vector3& forward, const Vector3& up = {0, 1, 0});

// Parses template text: "1 2 3", "#ffbf2f", "0 1 0.5 0.2" for curves. False for anything else.
bool ReadText(std::string_view text, Vector2& value);
bool ReadText(std::string_view text, Vector3& value);
bool ReadText(std::string_view text, Vector4& value);
bool ReadText(std::string_view text, Quaternion& value);  // Euler angles, in degrees
bool ReadText(std::string_view text, Color& value);
bool ReadText(std::string_view text, Rect& value);
bool ReadText(std::string_view text, Curve& value);
