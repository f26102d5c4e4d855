#pragma once

bool HasSoundCard();      // a real one, or one that stands in
double SoundCardDelay();  // seconds from its asking for sound until that is heard, as it tells itself
