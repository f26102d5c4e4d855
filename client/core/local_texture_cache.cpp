/*
 * Keeps small textures in one map, shared by images from files and default head icons. Both
 * loaders ask GetTextureByMd5 first and fill the map only after a successful load, so a failure is
 * tried again on the next call.
 */
#include "client/core/local_texture_cache.hpp"

#include "client/core/path_manager.hpp"
#include "client/core/upstairs.hpp"
#include "engine/device/files.hpp"

CLASS(LocalTextureCache, LuaObjectBase);
MAY_BE_NONE(LocalTextureCache, GetTextureByMd5, 0);

Held<Texture> LocalTextureCache::LoadLocalImage(std::string filepath, std::string md5) {
  SCRIPTED(LocalTextureCache, LoadLocalImage, filepath, md5);
  if (auto known = GetTextureByMd5(md5)) return known;
  try {
    auto bytes = Files::Read(filepath);
    if (!bytes) throw std::runtime_error("no such file");
    // The right side is evaluated first, so data that cannot be decoded throws before an empty
    // entry for `md5` arises.
    return textures[md5] = Texture::FromBytes(std::move(*bytes));
  } catch (const std::exception&) {
    LogInfo(Format("Load Head Icon Fail:{0}", filepath));
    return nullptr;
  }
}

Held<Texture> LocalTextureCache::LoadDefaultHeadIcon(int iconid) {
  SCRIPTED(LocalTextureCache, LoadDefaultHeadIcon, iconid);
  // The prefix contains letters that are no hexadecimal digits, so an icon's key cannot collide
  // with an MD5 in the same map.
  std::string key = "headicon" + std::to_string(iconid);
  if (auto known = GetTextureByMd5(key)) return known;
  auto icon = Assets::Find<Texture>(
      PathManager::Instance().GetUIPrefabPath("HeadPreview/" + std::to_string(iconid) + ".png"));
  if (icon) textures[key] = icon;
  return icon;
}

std::shared_ptr<Texture> LocalTextureCache::GetTextureByMd5(std::string md5) {
  SCRIPTED(LocalTextureCache, GetTextureByMd5, md5);
  auto found = textures.find(md5);
  return found == textures.end() ? nullptr : found->second;
}

void LocalTextureCache::CacheTexture(std::string md5, std::shared_ptr<Texture> texture) {
  SCRIPTED(LocalTextureCache, CacheTexture, md5, texture);
  constexpr int kBetweenCleanings = 30;
  if (++counted <= kBetweenCleanings) return;
  counted = 0;
  Upstairs::UnloadUnusedAssets();
}

// Drops only the cache's own share: a texture still held elsewhere lives on, but the next request
// loads it anew.
void LocalTextureCache::CleanAllImage() {
  SCRIPTED(LocalTextureCache, CleanAllImage);
  textures.clear();
}
