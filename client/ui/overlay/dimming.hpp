#pragma once

namespace Dimming {
bool ShadeIsShown();   // behind some dialog
bool HidesPreviews();  // it would lie under their avatars
}  // namespace Dimming
