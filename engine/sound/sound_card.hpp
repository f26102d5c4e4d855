#pragma once

bool HasSoundCard();      // a real one, or one that stands in
double SoundCardWait();   // seconds until what begins to play now moves on, by its own position
int SoundCardsLost();     // times that all devices were closed at once, microphones too: others get their
                          // numbers
double SoundCardDelay();  // seconds from its asking for sound until that is heard, as it tells itself
