#pragma once
#include "client/core/callbacks.hpp"
#include "client/net/ears.hpp"
#include "client/protocol/messages/mail.hpp"

// The player's letters as last sent by the server, all requests about them, and their texts. The requesting
// windows handle the answers.
class EmailManager : public Singleton<EmailManager>, public Ears {
 public:
  using Note = std::shared_ptr<Qm::PacketNoteInfoLite>;
  using Notes = std::vector<Note>;

  EmailManager();
  static EmailManager& Ins() { return Instance(); }

  OnBoolChange OnShowRedDot;  // for scripts

  void ParsePacketNoteList(Notes packetInfoList);
  Notes PacketNoteList() const { return packetNotelList; }
  Notes SysNoteList() const { return sysNoteList; }
  Notes PlayerNoteList() const { return playerNoteList; }
  Note GetPacketNoteById(int id);
  std::int64_t SentAt(const Qm::PacketNoteInfoLite& note) const;  // server time
  void SetReadFlagById(int id);
  void RemovePacketNoteByIdandType(int emailId, Qm::NOTE_TYPE type);
  bool ChekcShowPlayerEmailRedDot();
  bool ChekcShowSysEmailRedDot();
  bool CheckShowRedDot();
  void OnClearData(Args pars);

  void RequestEmailList();
  void RequestReadEmail(int emailId);
  void RequestSaveEmailReward(int emailId);
  void RequestDelEmail(int emailId);
  void RequestRefusePayEmail(int emailId);
  void RequestAcceptPayEmail(Note noteInfo);

  std::string GetContentByNoteInfo(std::shared_ptr<Qm::CS_PacketNoteReadRes> answer);

  // Implemented in Lua
  bool IsFromPlayer(Qm::NOTE_TYPE emailType);
  std::string GetTileByNoteInfo(Note note);
  std::string GetTitleByTypeAndSenderNickName(Qm::NOTE_TYPE type, std::string nick);
  std::string GetContentByType(Qm::NOTE_TYPE type);

 private:
  Notes packetNotelList, sysNoteList, playerNoteList;  // a letter is in the first and in one of the others
  std::int64_t listedAt = 0;                           // server time when the list came
};

struct Attachment {
  int id;     // item code or shop id
  int count;  // -1: for ever
  bool isItem;
};
std::vector<Attachment> AttachmentsOf(const Qm::PacketNoteInfoLite& note);
