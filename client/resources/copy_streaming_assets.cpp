#include "client/resources/copy_streaming_assets.hpp"

#include <fstream>
#include <thread>

#include "client/resources/packaged_files.hpp"
#include "client/resources/resource_manager.hpp"
#include "client/resources/seven_zip_helper.hpp"
#include "engine/data/file_limit.hpp"
#include "engine/device/device.hpp"
#include "engine/device/files.hpp"

RECORD(CopyStreamingAssetFile);
CONSTRUCTOR(CopyStreamingAssetFile, std::string, int, std::string, bool, std::string);
FIELDS(CopyStreamingAssetFile, name, size, savePath, uncompress, saveName);
CLASS(CopyStreamingAssetsThread, Object);
FIELDS(CopyStreamingAssetsThread, mCopyFiles, mTotalSize, threadid, mCurSize, mFinishi);
CLASS(CopyStreamingAssets, Object);
FIELDS(CopyStreamingAssets, mCopyingThreads, mMaxCopyThread);

CopyStreamingAssetFile::CopyStreamingAssetFile(std::string name, int size, std::string folder,
                                               bool uncompress, std::string saveName)
    : name(std::move(name)), size(size), uncompress(uncompress) {
  this->saveName = saveName.empty() ? this->name : std::move(saveName);
  savePath = folder + this->saveName;
  if (!Files::MakeFolder(folder)) throw std::runtime_error("cannot make the folder " + folder);
}

void CopyStreamingAssetsThread::Copy(const CopyStreamingAssetFile& file) {
  std::string self = "thread: " + std::to_string(threadid);
  std::optional<Bytes> bytes;
  try {
    auto stream = StreamingAssetLoad::Archive()->FindFileStream(
        "assets/" + Common::ResourceManager::StreamingPath + file.name);
    if (!stream) throw std::runtime_error("the package has no such file");
    bytes = stream->ReadAll();
  } catch (const std::exception& error) {
    LogError(self + "Decompress StreamingAssets file : " + file.name + " Exception : " + error.what());
    LogError(self + "Copy StreamingAssets file : " + file.name + " fail 2 !");
    return;
  }
  std::ofstream output(FileLimit::PathToWrite(file.savePath), std::ios::binary);
  if (file.uncompress) {
    if (!SevenZipHelper::DecompressFile(*bytes, output))
      LogError(self + "Decompress StreamingAssets file : " + file.name + " fail!");
    return;
  }
  output.write(bytes->data(), static_cast<std::streamsize>(bytes->size()));
  output.close();
  if (!output) LogError(self + "Copy StreamingAssets file : " + file.name + " fail!");
}

void CopyStreamingAssetsThread::Run() {
  for (auto& file : mCopyFiles) {
    RunGuarded("copy of " + file->name, [&] { Copy(*file); });
    mCurSize += file->size;
  }
  mFinishi = true;
}

void CopyStreamingAssets::CopyStreamingAssetsFiles(Files files, Common::ParamCallBack onFinish,
                                                   Common::ParamCallBack onProgress, Args tempParams) {
  SCRIPTED_STATIC(CopyStreamingAssets, CopyStreamingAssetsFiles, files, onFinish, onProgress, tempParams);
  if (files.empty()) return onFinish(tempParams);
  if (!mMaxCopyThread) mMaxCopyThread = std::max(4, Device::Processors() - 1);
  mCopyingThreads.clear();
  for (int i = 0; i < std::min(static_cast<int>(files.size()), mMaxCopyThread); ++i) {
    mCopyingThreads.push_back(std::make_shared<CopyStreamingAssetsThread>());
    mCopyingThreads.back()->threadid = i;
  }
  for (auto& file : files) {  // gives each to the worker with the least to do
    auto& worker = **std::min_element(mCopyingThreads.begin(), mCopyingThreads.end(),
                                      [](auto& a, auto& b) { return a->mTotalSize < b->mTotalSize; });
    worker.mCopyFiles.push_back(file);
    worker.mTotalSize += file->size;
  }
  auto workers = mCopyingThreads;
  for (auto& worker : workers) std::thread([worker] { worker->Run(); }).detach();
  std::thread([=] {
    for (bool all = false; !all;) {
      all = true;
      int done = 0, total = 0;
      for (auto& worker : workers) {
        all = worker->mFinishi && all;
        done += worker->mCurSize;
        total += worker->mTotalSize;
      }
      float share = total > 0 ? static_cast<float>(done) / static_cast<float>(total) : all ? 1.f : 0.f;
      if (onProgress) RunGuarded("copy progress", [&] { onProgress(Args{share, total, tempParams}); });
      std::this_thread::sleep_for(std::chrono::milliseconds(100));
    }
    RunGuarded("copy finish", [&] { onFinish(tempParams); });
  }).detach();
}
