#pragma once
#include <atomic>
#include <memory>
#include <string>
#include <vector>

#include "client/resources/download_file.hpp"

// A packaged file that is wanted as a plain one.
class CopyStreamingAssetFile : public Object {
 public:
  CopyStreamingAssetFile() = default;
  // The folder ends in a slash; it is made when it is missing. Without a name for the copy it keeps its own.
  CopyStreamingAssetFile(std::string name, int size, std::string folder, bool uncompress,
                         std::string saveName);
  std::string name;  // below "GameResources/" in the package
  int size = 0;      // in any unit, the same for all files of a copy
  std::string savePath;
  bool uncompress = false;  // it lies in the LZMA framing
  std::string saveName;
};

// The share of one worker. What it has done can be read from any thread.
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
  // `onProgress` gets [0 to 1, the whole size, the caller's arguments] ten times a second, `onFinish` the
  // arguments; both on a thread of the copy. One copy at a time.
  static void CopyStreamingAssetsFiles(Files files, Common::ParamCallBack onFinish,
                                       Common::ParamCallBack onProgress, Args tempParams);
  static inline std::vector<std::shared_ptr<CopyStreamingAssetsThread>> mCopyingThreads;
  static inline int mMaxCopyThread = 0;  // 0: as the processors allow
};
