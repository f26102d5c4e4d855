#pragma once
#include "client/model/records/recordings.hpp"
#include "engine/base/stream.hpp"

// Thrown for a recording that cannot be read or played. Its text is one line that says why.
struct DamagedRecording : std::runtime_error {
  using runtime_error::runtime_error;
};

// One finished match as a file. This is the part that all kinds share:
//
//   format version | version text | room | chart | lyrics | a block for each derived recorder, parent first
//
// All but the first stand behind their length of four bytes. Chart and lyrics are enciphered with the version
// text; files before version 2 have neither.
class GameRecorder : public Object {
 public:
  static constexpr int kVersion = 3, kFirstWithTexts = 2;

  // Into the museum, under the date and the player's number, unless a path is given. A file that is there
  // stays until the new one is whole.
  bool Save(std::string targetpath = {});
  void Load(Bytes file);  // throws DamagedRecording
  std::string StandardName() const;
  static std::string DateText(int date);  // a recording's, by the local clock, for lists

  virtual void setHotGoals(int goals);
  virtual int getHotGoals();
  virtual void OnSave(ByteWriter& stream);  // an override calls its parent's first
  virtual void OnLoad(ByteReader& stream);

  void SetRecordNotesText(std::string text);
  std::string GetRecordNotesText();
  void SetRecordLrcText(std::string text);
  std::string GetRecordLrcText();
  void AddMediaComment(std::shared_ptr<Qm::MediaComment> mc);
  std::vector<std::shared_ptr<Qm::MediaComment>> GetMediaComment();

  std::shared_ptr<Qm::RoomInfoRecord> roomInfo = std::make_shared<Qm::RoomInfoRecord>();
  std::string gameVer;
  int recordVer = 0;
  std::string recordNotesText, recordLrcText;

  static void WriteBlock(ByteWriter& stream, const Message& record) { stream.AddText(record.Encode()); }
  template <class Record>
  static std::shared_ptr<Record> ReadBlock(ByteReader& stream) {
    return Message::Read<Record>(stream.GetText());
  }
};
