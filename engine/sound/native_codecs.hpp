#pragma once
#include <optional>
#include <string>
#include <string_view>

// The voice codec as the game calls it: one for the whole process, set up anew at will, callable from any
// thread.

bool InitAAC(int rate, int channels);
// 16-bit samples in, little-endian. All are used and the result has at least one byte, or it is empty and
// none is.
std::string EncodeAAC(std::string_view samples);
// Encoded blocks of one stream, in order, with zeros where some were lost. Gives two interleaved channels;
// nothing when it failed.
std::optional<std::string> DecodeAAC(std::string_view blocks);
