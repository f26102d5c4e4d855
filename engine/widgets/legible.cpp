/*
 * Blends a mark-up colour toward black or white in sixteenths, and takes the first blend with
 * enough contrast to the background that the label's luminance suggests.
 */
#include "engine/widgets/legible.hpp"

namespace {

constexpr float kEnough = 4.5f, kDark = 0.18f;  // contrast ratio, luminance
// The darkest light page, and the lightest dark plate, which is translucent over a page.
constexpr Color kPage{0.97f, 0.89f, 0.77f}, kPlate{0.29f, 0.19f, 0.24f};

float Luminance(const Color& color) {  // 0 to 1
  auto linear = [](float share) {
    return share <= 0.04f ? share / 12.92f : std::pow((share + 0.055f) / 1.055f, 2.4f);
  };
  return 0.2126f * linear(color.r) + 0.7152f * linear(color.g) + 0.0722f * linear(color.b);
}

bool HasContrast(const Color& color, const Color& ground) {
  const float one = Luminance(color) + 0.05f, other = Luminance(ground) + 0.05f;
  // Multiplies rather than divides: luminances of 0.4 and 0.05 become 0.45 and 0.1, and 0.45 is
  // exactly 4.5 times 0.1.
  return std::max(one, other) >= kEnough * std::min(one, other);
}

}  // namespace

Color MakeLegible(const Color& marked, const Color& label) {
  const bool isDark = Luminance(label) < kDark;
  const Color &ground = isDark ? kPage : kPlate, end = isDark ? Color{0, 0, 0} : Color{1, 1, 1};
  constexpr int kSteps = 16;
  for (int step = 0; step < kSteps; ++step) {
    // Step 0 is the marked colour itself, so a legible one returns unchanged.
    const Color shown = Lerp(marked, end, static_cast<float>(step) / kSteps);
    if (HasContrast(shown, ground)) return {shown.r, shown.g, shown.b, marked.a};
  }
  return label;
}
