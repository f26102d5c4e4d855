#pragma once
#include "client/core/lua_behaviour.hpp"
#include "engine/widgets/image.hpp"

// Downloads players' head icon photos, one at a time, the newest request first. Destroyed with its scene.
class DownHeadIconHelper : public LuaBehaviour {
 public:
  using IconCallback = Callback<void(bool ok, std::shared_ptr<Texture> picture)>;
  struct UrlStruct {
    std::string _url, _md5, _filename, _fullpath;
  };
  struct TexStruct {  // a waiting widget
    Ref<Image> _obj;
    std::string _md5;
    IconCallback _callback;
  };
  enum Work { kUnstarted, kIdle, kFetching };

  static inline Ref<DownHeadIconHelper> Ins;
  static DownHeadIconHelper* getInstance();

  // Calls back only on success, if the widget still exists and has requested no other picture.
  void DownFile(std::string url, std::string md5, Image* texobj, IconCallback callback);
  void RemoveOldTex(Image* tex);
  void onNewTask();
  void BeginDown();
  Routine downline(std::shared_ptr<UrlStruct> url);
  void DownFinish(bool ok, std::shared_ptr<UrlStruct> url, std::shared_ptr<Texture> tex, std::string tip);
  void Start() override;

  int _worktag = kUnstarted;
  std::vector<std::shared_ptr<UrlStruct>> _urls;  // the newest last

 private:
  std::vector<TexStruct> _texs;
};
