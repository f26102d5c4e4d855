/*
 * Chooses which PNG files leave the package, and hands out a clear PNG of equal size for them. The
 * constructor reads the beginnings of names that stay; For checks against them through Stays, and
 * encodes one placeholder per size, kept in bySize for later pictures.
 */
#include "tools/bundles/stand_ins.hpp"

#include "engine/base/text.hpp"
#include "engine/graphics/picture.hpp"

namespace {

constexpr std::string_view kFolder = "UI/LD/";
constexpr std::size_t kWorthFetching = 4 << 10;  // bytes

// A PNG tells it in its first bytes; decoding them all would slow every build.
std::pair<int, int> SizeOf(const std::string& bytes) {
  constexpr std::size_t kWidthAt = 16, kHeightAt = 20;
  auto number = [&](std::size_t at) {
    int value = 0;
    // Puts the four bytes together with the highest first: 0, 0, 3, 192 gives 3 * 256 + 192 = 960.
    // The file must reach past these offsets, which For's weight limit ensures.
    for (unsigned char byte : bytes.substr(at, 4)) value = value << 8 | byte;
    return value;
  };
  if (bytes.starts_with("\x89PNG")) return {number(kWidthAt), number(kHeightAt)};
  const Picture picture = Picture::Decode(bytes);
  return {picture.width, picture.height};
}

}  // namespace

StandIns::StandIns(const std::string& installed, Build::Path assets) : assets(std::move(assets)) {
  // Blank lines must go: every name starts with an empty beginning, so one would make every
  // picture stay.
  for (auto line : Split(installed, '\n'))
    if (!Trim(line).empty() && !line.starts_with('#')) beginnings.emplace_back(Trim(line));
}

bool StandIns::Stays(const std::string& name) const {
  if (std::ranges::any_of(beginnings, [&](auto& beginning) { return name.starts_with(beginning); }))
    return true;
  // The client computes with the pixels of what it dyes.
  return name.starts_with("ShopPreview") &&
         std::filesystem::exists(assets / kFolder / "ShopPreviewDyes" / Build::Path(name).filename());
}

const std::string* StandIns::For(const std::string& path, const std::string& bytes) {
  if (!path.starts_with(kFolder) || !path.ends_with(".png") || bytes.size() < kWorthFetching ||
      Stays(path.substr(kFolder.size())))
    return nullptr;
  const auto size = SizeOf(bytes);
  std::string& clear = bySize[size];
  if (clear.empty()) clear = Picture(size.first, size.second).Png();
  return &clear;
}
