#pragma once

namespace Dimming {
bool ShadeIsShown();  // behind some dialog
bool CoversNews();    // a dialog, before which none are shown
}  // namespace Dimming
