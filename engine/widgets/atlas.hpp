#pragma once
#include "engine/assets/assets.hpp"
#include "engine/common.hpp"
#include "engine/graphics/texture.hpp"

// Many small pictures in one texture. The builder makes `.atlas` files of folders of SVG files:
// content/art/shared becomes "UI/shared.atlas".
class Atlas : public Asset {
 public:
  struct Entry {
    std::string name;
    int width = 0, height = 0;                     // in layout units
    int left = 0, top = 0, right = 0, bottom = 0;  // borders that keep their size when it is stretched
    Rect uv;                                       // shares of the texture, from its upper left corner
  };
  std::shared_ptr<Texture> texture;
  const Entry* Find(std::string_view name) const;
  const std::vector<Entry>& Entries() const { return entries; }
  std::vector<std::string> Names() const;
  void Add(Entry entry);

  static std::shared_ptr<Atlas> Shared();  // that of sprites without one of their own

 private:
  std::vector<Entry> entries;
  std::map<std::string, std::size_t, std::less<>> byName;
};
