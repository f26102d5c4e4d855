#pragma once

namespace Dimming {
bool IsShadeShown();  // true if a dialog hides overlay panels
bool CoversNews();    // true if a dialog hides news panels
}  // namespace Dimming
