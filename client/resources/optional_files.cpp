/*
 * Checks whether the files of a path are here and downloads just the missing ones.
 */
#include "client/resources/optional_files.hpp"

#include "client/resources/downloader.hpp"
#include "client/resources/resource_manager.hpp"

CLASS(OptionalFiles, Object);

bool OptionalFiles::AreHere(std::string path) {
  SCRIPTED_STATIC(OptionalFiles, AreHere, path);
  return Common::ResourceManager::NeedDownloadFiles({path}).empty();
}

void OptionalFiles::Fetch(Node* owner, std::string path, Callback<void(bool)> done, OnFloatChange progress) {
  SCRIPTED_STATIC(OptionalFiles, Fetch, owner, path, done, progress);
  auto missing = Common::ResourceManager::NeedDownloadFiles({path});
  if (missing.empty()) return done(true);
  // Tested before each callback, so a null `owner` hears nothing after a download.
  const Ref<Node> waiting = owner;
  Qm::Downloader::DownloadFiles(
      missing,
      [=](Value) {
        // The download also finishes after failures, so the files are checked again.
        if (waiting) done(AreHere(path));
      },
      [=](Value news) {
        if (waiting && progress) progress(news.To<Args>().Get<float>(0));
      });
}
