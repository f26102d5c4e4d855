/*
 * Keeps two kinds of state for scripts: a table of recordings by id, and the progress of a
 * transfer that comes in parts. A transfer begins with StartReadyReceiveData, which sets its
 * sizes, checksum and callback, and then calls the virtual OnReadyReceiveBegin. The received count
 * then tells which part comes next.
 */
#include "client/media/library/museum_manager.hpp"

#include "engine/base/time.hpp"

RECORD(MuseumItemData);
CONSTRUCTOR(MuseumItemData, int, std::string, int, int, int);
FIELDS(MuseumItemData, ID, Name, Actor, Praise, Abominate);
CLASS(MuseumManager, Object);
FIELDS(MuseumManager, mMuseumList);
METHODS(MuseumManager, MyVideosCount);
RECORD(MuseumDataReceiveControl);
CONSTRUCTOR(MuseumDataReceiveControl, std::uint64_t);
FIELDS(MuseumDataReceiveControl, mID, mKey, mDataSize, mAllPartCount, mCallback, mAlreadyReceivePartCount,
       mCheckMD5, mResourcesName, mStartTime);

MuseumManager& MuseumManager::Instance() {
  static MuseumManager one;
  return one;
}

void MuseumManager::UpdateData(bool add, int id, MuseumItemData data) {
  SCRIPTED(MuseumManager, UpdateData, add, id, data);
  // Adding an id that exists replaces its entry, and removing an unknown id does nothing. The key
  // is the id argument; data.ID is not compared with it.
  if (add)
    mMuseumList[id] = data;
  else
    mMuseumList.erase(id);
}

MuseumItemData MuseumManager::GetData(std::string filename) {
  SCRIPTED(MuseumManager, GetData, filename);
  // Walks the table in ascending id order, so of two entries with the same name the one with the
  // lower id is returned, as a copy.
  for (auto& [id, item] : mMuseumList)
    if (item.Name == filename) return item;
  return {};
}

void MuseumManager::CheckUploadedFiles(std::vector<int> ids) {
  SCRIPTED(MuseumManager, CheckUploadedFiles, ids);
}

void MuseumDataReceiveControl::StartReadyReceiveData(int allPartCount, int scrDataSize, std::string md5,
                                                     OnByteArrayChange callback) {
  SCRIPTED(MuseumDataReceiveControl, StartReadyReceiveData, allPartCount, scrDataSize, md5, callback);
  mDataSize = scrDataSize;
  mAllPartCount = allPartCount;
  mStartTime = static_cast<float>(Time::Game());
  mCallback = callback;
  mCheckMD5 = md5;
  mAlreadyReceivePartCount = 0;
  // Called last, so that an override finds the fields of the new transfer already set.
  OnReadyReceiveBegin();
}

void MuseumDataReceiveControl::StartRequestData(int id) {
  SCRIPTED(MuseumDataReceiveControl, StartRequestData, id);
  mID = id;
}

int MuseumDataReceiveControl::GetNextResquestPartIndex() {
  SCRIPTED(MuseumDataReceiveControl, GetNextResquestPartIndex);
  // Parts are numbered from 0 and taken in order, so the count is also the next index: after parts
  // 0, 1 and 2 it is 3.
  return mAlreadyReceivePartCount;
}

void MuseumDataReceiveControl::OnReadyReceiveBegin() {
  SCRIPTED(MuseumDataReceiveControl, OnReadyReceiveBegin);
}
void MuseumDataReceiveControl::OnReceiveFail() { SCRIPTED(MuseumDataReceiveControl, OnReceiveFail); }
void MuseumDataReceiveControl::OnReceiveDataCheckFail() {
  SCRIPTED(MuseumDataReceiveControl, OnReceiveDataCheckFail);
}
