#pragma once
#include <functional>
#include <utility>

#include "engine/graphics/picture.hpp"

// The content build's picture format: pixels compressed with zstd, which decode ten times faster than a PNG.
// The files keep their names, such as "UI/match.png". Pictures from players and other servers are PNG or
// JPEG.
//
// Format, little-endian: "TPX1", width and height (4 bytes each), one zstd frame with its size and a
// checksum.
namespace PackedPicture {

std::string Pack(const Picture& picture);
bool Is(std::string_view bytes);
std::pair<int, int> SizeOf(std::string_view bytes);  // throws for an invalid size

// Receives rows from the top, as many at a time as fit the processor's cache, and may change them. Unpack
// also takes PNG and JPEG, as one piece. Anything else throws, perhaps after some rows.
using RowReceiver = std::function<void(int first, int rows, std::uint8_t* pixels)>;
void Unpack(std::string_view bytes, const RowReceiver& take);
Picture Read(std::string_view bytes);

}  // namespace PackedPicture
