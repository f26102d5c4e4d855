#pragma once

namespace Dimming {
bool ShadeIsShown();  // behind some dialog
}  // namespace Dimming
