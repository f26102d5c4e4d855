#pragma once
#include <memory>
#include <unordered_map>

#include "client/core/singleton.hpp"
#include "engine/base/held.hpp"
#include "engine/graphics/texture.hpp"

// Cache of head icons and other small images from files, by MD5.
class LocalTextureCache : public Singleton<LocalTextureCache> {
 public:
  Held<Texture> LoadLocalImage(std::string filepath, std::string md5);
  Held<Texture> LoadDefaultHeadIcon(int iconid);
  std::shared_ptr<Texture> GetTextureByMd5(std::string md5);
  // Caches nothing: only frees unused assets, on every 31st call.
  void CacheTexture(std::string md5, std::shared_ptr<Texture> texture);
  void CleanAllImage();

 private:
  std::unordered_map<std::string, std::shared_ptr<Texture>> textures;
  int counted = 0;
};
