#pragma once
#include "client/core/callbacks.hpp"

// For scripts: a table of the player's recordings by id.
struct MuseumItemData {
  MuseumItemData() = default;
  MuseumItemData(int id, std::string name, int actor, int praise, int abominate)
      : ID(id), Name(std::move(name)), Actor(actor), Praise(praise), Abominate(abominate) {}

  int ID = 0;
  std::string Name;
  int Actor = 0, Praise = 0, Abominate = 0;
};

class MuseumManager : public Object {
 public:
  static MuseumManager& Instance();
  void UpdateData(bool add, int id, MuseumItemData data);
  MuseumItemData GetData(std::string filename);  // an empty one for an unknown name
  int MyVideosCount() const { return static_cast<int>(mMuseumList.size()); }
  void CheckUploadedFiles(std::vector<int> ids);

  std::map<int, MuseumItemData> mMuseumList;
};

// For scripts: counts the received parts of a partial transfer.
class MuseumDataReceiveControl : public Object {
 public:
  explicit MuseumDataReceiveControl(std::uint64_t key = 0) : mKey(key) {}
  virtual void OnReadyReceiveBegin();
  virtual int GetNextResquestPartIndex();
  virtual void OnReceiveFail();
  virtual void OnReceiveDataCheckFail();
  void StartReadyReceiveData(int allPartCount, int scrDataSize, std::string md5, OnByteArrayChange callback);
  void StartRequestData(int id);

  int mID = 0;
  std::uint64_t mKey;
  int mDataSize = 0, mAllPartCount = 0;
  OnByteArrayChange mCallback;
  int mAlreadyReceivePartCount = 0;
  std::string mCheckMD5, mResourcesName = "NONE";
  float mStartTime = 0;
};
