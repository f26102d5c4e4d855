#pragma once

namespace Dimming {
bool ShadeIsShown();  // behind some dialog
bool CoversNews();    // a dialog hides news panels
}  // namespace Dimming
