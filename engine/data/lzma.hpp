#pragma once
#include <cstdint>
#include <functional>
#include <string>
#include <string_view>

// LZMA streams without an end mark. The game's own framing puts the length of the original (4 bytes,
// little-endian) and the 5 property bytes in front. Damaged, truncated or oversized data throws, and memory
// is never allocated by a claimed length alone.
namespace Lzma {

inline constexpr std::uint64_t kLimit = std::uint64_t{1} << 31;  // framed data is shorter than this

// Receives the output in pieces.
using Sink = std::function<void(std::string_view)>;
// Fills the buffer; returns the number of bytes, 0 at the end.
using Source = std::function<std::size_t(char* buffer, std::size_t size)>;

std::string Pack(std::string_view data);
void Pack(std::uint64_t length, const Source& data, const Sink& framed);
std::string Unpack(std::string_view framed, std::uint64_t limit = kLimit);
void Unpack(std::string_view framed, const Sink& data, std::uint64_t limit = kLimit);

// A stream without framing: the caller keeps the 5 property bytes and the length.
std::string PackRaw(std::string_view data, std::string& properties);
std::string UnpackRaw(std::string_view properties, std::string_view stream, std::uint64_t length);

}  // namespace Lzma
