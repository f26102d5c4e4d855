#pragma once
#include <atomic>
#include <memory>
#include <string>
#include <vector>

#include "client/resources/download_file.hpp"

// A file to copy out of the package.
class CopyStreamingAssetFile : public Object {
 public:
  CopyStreamingAssetFile() = default;
  // `folder` ends in a slash, and is created if missing. An empty `saveName` keeps the name.
  CopyStreamingAssetFile(std::string name, int size, std::string folder, bool uncompress,
                         std::string saveName);
  std::string name;  // below "GameResources/" in the package
  int size = 0;      // in any unit, the same for all files of a copy
  std::string savePath;
  bool uncompress = false;  // the file is LZMA-compressed
  std::string saveName;
};

// A worker's files. Its progress can be read from any thread.
class CopyStreamingAssetsThread : public Object {
 public:
  std::vector<std::shared_ptr<CopyStreamingAssetFile>> mCopyFiles;
  int mTotalSize = 0, threadid = 0;
  std::atomic<int> mCurSize = 0;
  std::atomic<bool> mFinishi = false;
  void Run();

 private:
  void Copy(const CopyStreamingAssetFile& file);
};

// Copies files out of the package, several at a time. A failed file is logged and counts as done.
class CopyStreamingAssets : public Object {
 public:
  using Files = std::vector<std::shared_ptr<CopyStreamingAssetFile>>;
  // `onProgress` gets [0 to 1, total size, the caller's arguments] ten times a second, `onFinish` the
  // arguments; both on a background thread, unless `files` is empty. One copy at a time.
  static void CopyStreamingAssetsFiles(Files files, Common::ParamCallBack onFinish,
                                       Common::ParamCallBack onProgress, Args tempParams);
  static inline std::vector<std::shared_ptr<CopyStreamingAssetsThread>> mCopyingThreads;
  static inline int mMaxCopyThread = 0;  // 0: by number of processors
};
