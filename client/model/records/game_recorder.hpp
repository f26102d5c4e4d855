#pragma once
#include "client/model/records/recordings.hpp"
#include "engine/base/stream.hpp"

// Thrown for a recording that cannot be read or played. what() is one line with the reason.
struct DamagedRecording : std::runtime_error {
  using runtime_error::runtime_error;
};

// A finished match as a file. The part common to all modes:
//
//   format version | version text | room | chart | lyrics | a block for each derived recorder, parent first
//
// Each but the first is preceded by its four-byte length. Chart and lyrics are encrypted with the version
// text; files before version 2 have neither.
class GameRecorder : public Object {
 public:
  static constexpr int kVersion = 3, kFirstWithTexts = 2;

  // Saves to the museum, named by date and player, unless a path is given. An existing file is replaced only
  // by a complete one.
  bool Save(std::string targetpath = {});
  void Load(Bytes file);  // throws DamagedRecording
  std::string StandardFileName() const;
  static std::string DateText(int date);  // local time of a recording, for lists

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
