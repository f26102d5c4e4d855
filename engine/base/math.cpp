/*
 * Evaluates curves, converts between Euler angles and quaternions, and parses template text into
 * math types. The vector and Rect overloads of ReadText share ReadNumbers, which fills consecutive
 * floats; the Quaternion one reads three degrees and hands them to FromEuler. ToEuler relies on
 * FromEuler's order of rotation, so the two must change together.
 */
#include "engine/base/math.hpp"

#include <cmath>

#include "engine/base/text.hpp"

float Curve::At(float time) const {
  if (points.empty()) return 0;
  // Finds the first point later than `time`, so points must be sorted by time. The divisor below
  // is then above zero, even if two points share a time.
  auto next = std::find_if(points.begin(), points.end(), [&](const Point& p) { return p.time > time; });
  if (next == points.begin()) return next->value;
  if (next == points.end()) return points.back().value;
  const Point& last = next[-1];
  float t = (time - last.time) / (next->time - last.time);
  // Eases in and out. Between the points (0, 1) and (2, 5), time 0.5 gives t = 0.25, eased to
  // 0.15625, and so the value 1.625.
  if (smooth) t = t * t * (3 - 2 * t);
  return last.value + (next->value - last.value) * t;
}

Color Lerp(const Color& from, const Color& to, float t) {
  return {Lerp(from.r, to.r, t), Lerp(from.g, to.g, t), Lerp(from.b, to.b, t), Lerp(from.a, to.a, t)};
}

// Compares the squared distance, so the limit is a distance of 0.00001.
bool AreNearlyEqual(const Vector3& a, const Vector3& b) { return glm::dot(a - b, a - b) < 1e-10f; }

float Angle(const Vector2& a, const Vector2& b) {
  float lengths = std::sqrt(glm::dot(a, a) * glm::dot(b, b));
  // Rounding can push the cosine just past 1, where acos would return NaN.
  return lengths < 1e-15f ? 0 : glm::degrees(std::acos(std::clamp(glm::dot(a, b) / lengths, -1.0f, 1.0f)));
}

Vector3 Normalized(const Vector3& v) {
  float length = std::sqrt(glm::dot(v, v));
  return length < 1e-15f ? v : v / length;
}

Quaternion FromEuler(const Vector3& degrees) {
  Vector3 r = glm::radians(degrees);
  return glm::angleAxis(r.y, Vector3(0, 1, 0)) * glm::angleAxis(r.x, Vector3(1, 0, 0)) *
         glm::angleAxis(r.z, Vector3(0, 0, 1));
}

Vector3 ToEuler(const Quaternion& q) {
  Matrix m = glm::mat4_cast(q);
  // glm indexes by column, so m[2] is the rotated z axis: (sin y cos x, -sin x, cos y cos x).
  float sinX = std::clamp(-m[2][1], -1.0f, 1.0f);
  Vector3 r;
  r.x = std::asin(sinX);
  if (std::abs(sinX) < 0.99999f) {
    r.y = std::atan2(m[2][0], m[2][2]);
    r.z = std::atan2(m[0][1], m[1][1]);
  } else {  // gimbal lock: yaw and roll are the same
    r.y = std::atan2(-m[0][2], m[0][0]);
    r.z = 0;
  }
  Vector3 degrees = glm::degrees(r);
  // Moves -90 to 270, but a tiny negative left by rounding becomes 0 instead of almost 360.
  for (int i = 0; i < 3; ++i)
    if (degrees[i] < 0) degrees[i] = degrees[i] > -1e-4f ? 0 : degrees[i] + 360;
  return degrees;
}

Quaternion LookRotation(const Vector3& forward, const Vector3& up) {
  Vector3 z = Normalized(forward);
  if (z == Vector3(0)) return Quaternion(1, 0, 0, 0);
  Vector3 x = glm::cross(up, z);
  // With `up` parallel to `forward` the cross product vanishes, so another axis stands in. For a
  // view straight up or down it makes x (1, 0, 0).
  if (glm::dot(x, x) < 1e-10f)
    x = glm::cross(std::abs(z.y) > 0.9f ? Vector3(0, 0, -z.y) : Vector3(0, 1, 0), z);
  x = Normalized(x);
  return glm::quat_cast(glm::mat3(x, glm::cross(z, x), z));
}

namespace {

template <class T>
bool ReadNumbers(std::string_view text, T* values, std::size_t count) {
  auto parts = Words(text);
  if (parts.size() != count) return false;
  for (std::size_t i = 0; i < count; ++i) {
    auto number = ToNumber<T>(parts[i]);
    if (!number) return false;
    values[i] = *number;
  }
  return true;
}

}  // namespace

bool ReadText(std::string_view text, Vector2& value) { return ReadNumbers(text, &value.x, 2); }
bool ReadText(std::string_view text, Vector3& value) { return ReadNumbers(text, &value.x, 3); }
bool ReadText(std::string_view text, Vector4& value) { return ReadNumbers(text, &value.x, 4); }
bool ReadText(std::string_view text, Rect& value) { return ReadNumbers(text, &value.x, 4); }

bool ReadText(std::string_view text, Quaternion& value) {
  Vector3 degrees;
  if (!ReadText(text, degrees)) return false;
  value = FromEuler(degrees);
  return true;
}

bool ReadText(std::string_view text, Color& value) {
  if (!text.starts_with('#') || (text.size() != 7 && text.size() != 9)) return false;
  float parts[4] = {0, 0, 0, 1};
  // Runs three times for 7 characters and four times for 9; without a fourth pair alpha stays 1.
  // "#ffbf2f" gives 255, 191 and 47, each divided by 255.
  for (std::size_t i = 0; i + 1 < text.size() / 2 + 1; ++i) {
    auto byte = ToNumber<int>(text.substr(1 + i * 2, 2), 16);
    if (!byte) return false;
    parts[i] = static_cast<float>(*byte) / 255;
  }
  value = {parts[0], parts[1], parts[2], parts[3]};
  return true;
}

bool ReadText(std::string_view text, Curve& value) {
  auto parts = Words(text);
  // Words come in pairs of time and value, so an odd count is refused before the old points are
  // cleared.
  if (parts.empty() || parts.size() % 2) return false;
  value.points.clear();
  for (std::size_t i = 0; i < parts.size(); i += 2) {
    auto time = ToNumber<float>(parts[i]), height = ToNumber<float>(parts[i + 1]);
    if (!time || !height) return false;
    value.points.push_back({*time, *height});
  }
  return true;
}
