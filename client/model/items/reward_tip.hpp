#pragma once

// Tells that a reward was received, or is in the mail because the bag was full.
void ShowRewardTip();
