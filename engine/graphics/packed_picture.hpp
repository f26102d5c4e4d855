#pragma once
#include <functional>
#include <utility>

#include "engine/graphics/picture.hpp"

// How the content builder keeps the game's own pictures: their pixels, packed with zstd, come ten times as
// fast as out of a PNG. The files keep the names by which the game asks for them, "UI/match.png". What
// players and other servers send is PNG or JPEG.
//
// Format, little-endian: "TPX1", width and height (4 bytes each), one zstd frame with its size and a
// checksum.
namespace PackedPicture {

std::string Pack(const Picture& picture);
bool Is(std::string_view bytes);
std::pair<int, int> SizeOf(std::string_view bytes);  // throws for one that no picture has

// The same for a PNG or JPEG picture, too; anything else throws, perhaps after some rows. They come from the
// top, as many at a time as stay in the processor's cache, and `take` may change them.
using TakeRows = std::function<void(int first, int rows, std::uint8_t* pixels)>;
void Unpack(std::string_view bytes, const TakeRows& take);
Picture Read(std::string_view bytes);

}  // namespace PackedPicture
