#pragma once
#include <optional>
#include <string>
#include <string_view>

// The game's interface to the voice codec: one per process, which InitAAC replaces. Thread-safe.

bool InitAAC(int rate, int channels);
// Encodes all of the 16-bit little-endian samples, or returns an empty string.
std::string EncodeAAC(std::string_view samples);
// Decodes consecutive blocks, skipping zeros and damage between them. Returns interleaved stereo, or none on
// failure.
std::optional<std::string> DecodeAAC(std::string_view blocks);
