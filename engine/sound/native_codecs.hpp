#pragma once
#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

// The codecs as the game calls them: one of each for the whole process, set up anew at will, callable from
// any thread.

bool InitAAC(int rate, int channels);
// 16-bit samples in, little-endian. All are used and the result has at least one byte, or it is empty and
// none is.
std::string EncodeAAC(std::string_view samples);
// Encoded blocks of one stream, in order, with zeros where some were lost. Gives two interleaved channels;
// nothing when it failed.
std::optional<std::string> DecodeAAC(std::string_view blocks);

bool LameInit(int rateIn, int channels, int rateOut, int kilobits, int quality);
std::string LameEncoder(const std::int16_t* left, const std::int16_t* right, std::size_t count);
std::string LameFinish();  // what the encoder still holds: the end of the file
int ExportTest();          // 1 when songs can be exported
