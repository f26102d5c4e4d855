#pragma once

bool HasSoundCard();  // a real one, or one that stands in
