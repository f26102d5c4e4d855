/*
 * Puts transparent pictures of the same size in place of larger PNG files under one folder.
 * PlaceholderFor tests the path and the weight first, then asks StaysInPackage, and reads the
 * picture's size only if it passes. One packed placeholder serves all pictures of a size, so
 * callers get a pointer into this object's map and must not use it after the object is gone.
 */
#include "tools/bundles/picture_placeholders.hpp"

#include "engine/base/text.hpp"
#include "engine/graphics/packed_picture.hpp"

namespace {

constexpr std::string_view kFolder = "UI/LD/";
constexpr std::size_t kWorthFetching = 4 << 10;  // bytes; smaller pictures stay in the package

std::pair<int, int> SizeOf(const std::string& bytes) {
  if (PackedPicture::Is(bytes)) return PackedPicture::SizeOf(bytes);
  const Picture photo = Picture::Decode(bytes);
  return {photo.width, photo.height};
}

}  // namespace

PicturePlaceholders::PicturePlaceholders(const std::string& installed, Build::Path assets)
    : assets(std::move(assets)) {
  for (auto line : Split(installed, '\n'))
    if (!Trim(line).empty() && !line.starts_with('#')) beginnings.emplace_back(Trim(line));
}

bool PicturePlaceholders::StaysInPackage(const std::string& name) const {
  if (std::ranges::any_of(beginnings, [&](auto& beginning) { return name.starts_with(beginning); }))
    return true;
  // The client dyes these pictures, and needs their pixels.
  return name.starts_with("ShopPreview") &&
         std::filesystem::exists(assets / kFolder / "ShopPreviewDyes" / Build::Path(name).filename());
}

const std::string* PicturePlaceholders::PlaceholderFor(const std::string& path, const std::string& bytes) {
  if (!path.starts_with(kFolder) || !path.ends_with(".png") || bytes.size() < kWorthFetching ||
      StaysInPackage(path.substr(kFolder.size())))
    return nullptr;
  const auto size = SizeOf(bytes);
  // A new size gets an empty string here, which means not packed yet. Adding further sizes to a
  // std::map leaves earlier pointers valid.
  std::string& clear = bySize[size];
  if (clear.empty()) clear = PackedPicture::Pack({size.first, size.second});
  return &clear;
}
