#pragma once
#include <string>

// Sends the words that a couple shows of itself. False: they have to wait, as the line is gone or only coming
// back, when the server takes nothing yet.
bool SendOwnWords(const std::string& words);
