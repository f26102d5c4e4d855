#pragma once

namespace Dimming {
bool IsShadeShown();  // true if a dialog has a shade
bool CoversNews();    // true if a dialog hides news panels
}  // namespace Dimming
