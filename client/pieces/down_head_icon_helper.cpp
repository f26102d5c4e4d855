/*
 * Fetches photos one after another and hands each to the widgets that wait for it. DownFile queues
 * the address in _urls and the widget in _texs. BeginDown takes the newest address, downline tries
 * the caches before the network, and DownFinish serves the widgets by md5 and starts the next.
 * _worktag keeps this to one fetch at a time.
 */
#include "client/pieces/down_head_icon_helper.hpp"

#include "client/core/local_texture_cache.hpp"
#include "client/model/player/player_photos.hpp"

CLASS(DownHeadIconHelper, LuaBehaviour);
FIELDS(DownHeadIconHelper, Ins, _worktag, _urls);
FIELDS(DownHeadIconHelper::UrlStruct, _url, _md5, _filename, _fullpath);
MAY_BE_NONE(DownHeadIconHelper, DownFile, texobj);
MAY_BE_NONE(DownHeadIconHelper, DownFinish, tex);

DownHeadIconHelper* DownHeadIconHelper::getInstance() {
  SCRIPTED_STATIC(DownHeadIconHelper, getInstance);
  if (!Ins) Ins = (new Node("DownHeadIconHelper"))->Add<DownHeadIconHelper>();
  return Ins.get();
}

void DownHeadIconHelper::Start() {
  // Until now the tag was kUnstarted, so earlier requests were only queued. BeginDown picks them
  // up.
  _worktag = kIdle;
  BeginDown();
}

void DownHeadIconHelper::DownFile(std::string url, std::string md5, Image* texobj, IconCallback callback) {
  SCRIPTED(DownHeadIconHelper, DownFile, url, md5, texobj, callback);
  // A widget waits for one picture at most. Without this, a slower older photo could replace the
  // one asked for last.
  RemoveOldTex(texobj);
  const auto file = PlayerPhotos::HeadPicturePath(md5);
  if (file.empty()) return;
  // A repeated request isn't queued twice: it moves to the end, where BeginDown takes it next.
  std::erase_if(_urls, [&](auto& waiting) { return waiting->_md5 == md5 && waiting->_url == url; });
  _urls.push_back(std::make_shared<UrlStruct>(UrlStruct{url, md5, md5 + ".jpg", file}));
  _texs.push_back({texobj, md5, callback});
  onNewTask();
}

void DownHeadIconHelper::RemoveOldTex(Image* tex) {
  SCRIPTED(DownHeadIconHelper, RemoveOldTex, tex);
  std::erase_if(_texs, [&](auto& waiting) { return !waiting._obj || waiting._obj.get() == tex; });
}

void DownHeadIconHelper::onNewTask() {
  SCRIPTED(DownHeadIconHelper, onNewTask);
  // While a fetch is running nothing is started here, as DownFinish calls this again when it is
  // done.
  if (_worktag == kIdle) BeginDown();
}

void DownHeadIconHelper::BeginDown() {
  SCRIPTED(DownHeadIconHelper, BeginDown);
  if (_urls.empty()) return;
  _worktag = kFetching;
  auto newest = _urls.back();
  _urls.pop_back();
  Run(downline(newest));
}

Routine DownHeadIconHelper::downline(std::shared_ptr<UrlStruct> url) {
  SCRIPTED_ROUTINE(DownHeadIconHelper, downline, url);
  auto picture = LocalTextureCache::Instance().GetTextureByMd5(url->_md5);
  if (!picture) picture = PlayerPhotos::Head(url->_md5);
  if (!picture)
    co_await PlayerPhotos::FetchHeadPicture(url->_url, url->_md5, [&](auto fetched) { picture = fetched; });
  DownFinish(picture != nullptr, url, picture, picture ? "" : "no such picture");
}

void DownHeadIconHelper::DownFinish(bool ok, std::shared_ptr<UrlStruct> url, std::shared_ptr<Texture> tex,
                                    std::string tip) {
  SCRIPTED(DownHeadIconHelper, DownFinish, ok, url, tex, tip);
  _worktag = kIdle;
  if (ok) {
    // Moves the entries that wait for this md5 to the back and keeps the order of the others.
    // `first` is the range of those to serve.
    LocalTextureCache::Instance().CacheTexture(url->_md5, tex);
    // A callback may ask for another picture.
    const auto first = std::ranges::stable_partition(_texs, [&](auto& one) { return one._md5 != url->_md5; });
    // Copied and taken out of the list before the calls, so that a callback which changes _texs
    // can't upset the loop.
    const std::vector served(first.begin(), first.end());
    _texs.erase(first.begin(), first.end());
    for (auto& waiting : served)
      if (waiting._obj) RunGuarded("a head icon's arrival", [&] { waiting._callback(true, tex); });
  } else {
    // The widgets stay in _texs without being called. A later request that succeeds for the same
    // md5 serves them too.
    LogInfo(Format("{0}: {1}", url->_url, tip));
  }
  // Runs after failures as well, so that one bad address doesn't hold up the queue.
  onNewTask();
}
