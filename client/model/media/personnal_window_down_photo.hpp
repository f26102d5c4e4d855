#pragma once
#include "client/core/callbacks.hpp"
#include "client/core/lua_behaviour.hpp"
#include "client/protocol/records/media.hpp"
#include "engine/graphics/texture.hpp"

// Downloads missing photos of players' albums into the photo folder. Part of the personal page.
class PersonnalWindowDownPhoto : public LuaBehaviour {
 public:
  using Record = std::shared_ptr<Qm::MEDIA_INFO>;
  using PhotoCallback = Callback<void(std::shared_ptr<Texture>)>;  // none if there is no usable picture

  static inline Ref<PersonnalWindowDownPhoto> Ins;
  void Wake() override;
  void OnDestroy() override;

  std::string GetCacheAbsFileName(Record info);
  std::string GetCacheName(Record info);  // empty for an invalid `md5`
  bool CheckUrlIsCache(Record info);
  void DownUrl(Record info, PhotoCallback callback);
  Routine LoadTexture(Record info, PhotoCallback callback);
  Routine DownWWWWFile(Record info, PhotoCallback callback);  // for scripts: downloads even if cached

  std::string folder;
};
