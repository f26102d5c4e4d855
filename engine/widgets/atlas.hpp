#pragma once
#include "engine/assets/assets.hpp"
#include "engine/common.hpp"
#include "engine/graphics/texture.hpp"

// Many sprites in one texture. The build makes `.atlas` files of folders of SVG files: content/art/shared
// becomes "UI/shared.atlas".
class Atlas : public Asset {
 public:
  struct Entry {
    std::string name;
    int width = 0, height = 0;                     // in layout units
    int left = 0, top = 0, right = 0, bottom = 0;  // 9-slice borders, which are not stretched
    Rect uv;                                       // 0 to 1, from the texture's upper left corner
  };
  std::shared_ptr<Texture> texture;
  const Entry* Find(std::string_view name) const;
  const std::vector<Entry>& Entries() const { return entries; }
  std::vector<std::string> Names() const;
  void Add(Entry entry);

  static std::shared_ptr<Atlas> Shared();  // the default atlas of sprites

 private:
  std::vector<Entry> entries;
  std::map<std::string, std::size_t, std::less<>> byName;
};
