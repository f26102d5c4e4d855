#pragma once
#include "engine/base/object.hpp"

// Common part of dance and karaoke songs. Owned by the catalogue, MusicManager.
class SongData : public Object {
 public:
  std::uint32_t ID() const { return mID; }
  std::uint32_t BPM() const { return mBPM; }
  void SetBPM(std::uint32_t bpm) { mBPM = bpm; }
  std::uint32_t Time() const { return mTime; }  // whole seconds
  const std::string& Name() const { return mName; }
  const std::string& Artist() const { return mArtist; }
  int Type() const { return mType; }  // a dance song's tag in the list, a karaoke song's category
  int Sort() const { return mSort; }  // larger comes first
  bool IsOpen() const { return misopen; }
  int PreviewStart() const { return previewstart; }
  int PreviewEnd() const { return previewend; }

  std::uint32_t mID = 0, mBPM = 0, mTime = 0;
  std::string mName, mArtist;
  int mType = 0, mSort = 0;
  bool misopen = false;
  int previewstart = 0, previewend = 0;  // seconds

 protected:
  template <class Row>
  void ReadRow(const Row& row, int type) {
    mID = static_cast<std::uint32_t>(row.id);
    mBPM = static_cast<std::uint32_t>(row.bpm);
    mTime = static_cast<std::uint32_t>(row.duration);
    mName = row.name;
    mArtist = row.desc;
    mType = type;
    mSort = row.order;
    misopen = row.isopen;
    previewstart = row.start;
    previewend = row.end;
  }
};
