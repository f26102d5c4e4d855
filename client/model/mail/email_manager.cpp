/*
 * Keeps the letters of the latest list in one full list and in two partial ones, for players and
 * for the system, which share the same note objects. ParsePacketNoteList refills them, and the
 * lookups, read flags and red dots work on them. The request methods only send messages and leave
 * the lists alone, so after an answer SetReadFlagById or RemovePacketNoteByIdandType must bring
 * them up to date. The texts of letters are built from templates that GetContentByType supplies
 * for each type.
 */
#include "client/model/mail/email_manager.hpp"

#include "client/model/platform/ali_collection.hpp"
#include "client/protocol/messages/shop.hpp"

using namespace Qm;
using enum NOTE_TYPE;

CLASS(EmailManager, LuaObjectBase);
FIELDS(EmailManager, OnShowRedDot);
METHODS(EmailManager, PacketNoteList, SysNoteList, PlayerNoteList);
MAY_BE_NONE(EmailManager, GetPacketNoteById, 0);

namespace {

constexpr int kPleaseBuyThese = 2081, kPaidForFriend = 9048;

EmailManager::Note First(const EmailManager::Notes& notes, int id) {
  auto found = std::ranges::find(notes, id, &PacketNoteInfoLite::id);
  return found == notes.end() ? nullptr : *found;
}

// Removes at most one entry, searching from the back. The base of a reverse iterator lies one past
// its element, so it is advanced once first to make erase hit the found note itself.
void RemoveLastWithId(EmailManager::Notes& notes, int id) {
  auto found = std::ranges::find(notes.rbegin(), notes.rend(), id, &PacketNoteInfoLite::id);
  if (found != notes.rend()) notes.erase(std::next(found).base());
}

// An empty list has nothing unread, as all_of is true for it.
bool AnyUnread(const EmailManager::Notes& notes) {
  return !std::ranges::all_of(notes, &PacketNoteInfoLite::readflag);
}

}  // namespace

// Either reset event empties the lists.
EmailManager::EmailManager() { Listen(MH_RESET, MA_RESET, {this, &EmailManager::OnClearData}); }

// Lists of letters

void EmailManager::ParsePacketNoteList(Notes packetInfoList) {
  SCRIPTED(EmailManager, ParsePacketNoteList, packetInfoList);
  // The partial lists are filled by appending, so without clearing them first the old letters
  // would stay beside the new ones.
  OnClearData({});
  // Taken when the list is parsed, because the age of each letter counts back from this moment.
  listedAt = Client::Instance().ServerTime();
  packetNotelList = packetInfoList;
  for (auto& note : packetInfoList) (IsFromPlayer(note->type) ? playerNoteList : sysNoteList).push_back(note);
}

// `sec` is the letter's age when the list came: with listedAt 10000 and sec 600, it was sent at
// 9400.
std::int64_t EmailManager::SentAt(const PacketNoteInfoLite& note) const { return listedAt - note.sec; }

EmailManager::Note EmailManager::GetPacketNoteById(int id) {
  SCRIPTED(EmailManager, GetPacketNoteById, id);
  return First(packetNotelList, id);
}

void EmailManager::SetReadFlagById(int id) {
  SCRIPTED(EmailManager, SetReadFlagById, id);
  // A list without the id is skipped. The full and the partial list normally share the note, so
  // the second write changes nothing.
  for (auto* notes : {&packetNotelList, &playerNoteList, &sysNoteList})
    if (auto note = First(*notes, id)) note->readflag = true;
}

void EmailManager::RemovePacketNoteByIdandType(int emailId, NOTE_TYPE type) {
  SCRIPTED(EmailManager, RemovePacketNoteByIdandType, emailId, type);
  // The type must be the letter's own, since it picks the partial list just as ParsePacketNoteList
  // did. With a type of the other kind the letter would stay in its partial list and still count
  // for that red dot.
  RemoveLastWithId(IsFromPlayer(type) ? playerNoteList : sysNoteList, emailId);
  RemoveLastWithId(packetNotelList, emailId);
}

bool EmailManager::ChekcShowPlayerEmailRedDot() {
  SCRIPTED(EmailManager, ChekcShowPlayerEmailRedDot);
  return AnyUnread(playerNoteList);
}

bool EmailManager::ChekcShowSysEmailRedDot() {
  SCRIPTED(EmailManager, ChekcShowSysEmailRedDot);
  return AnyUnread(sysNoteList);
}

bool EmailManager::CheckShowRedDot() {
  SCRIPTED(EmailManager, CheckShowRedDot);
  return AnyUnread(packetNotelList);
}

void EmailManager::OnClearData(Args pars) {
  SCRIPTED(EmailManager, OnClearData, pars);
  packetNotelList = sysNoteList = playerNoteList = {};
}

// Requests

void EmailManager::RequestEmailList() {
  SCRIPTED(EmailManager, RequestEmailList);
  Client::Send<CS_PacketNoteListReq>();
}

void EmailManager::RequestReadEmail(int emailId) {
  SCRIPTED(EmailManager, RequestReadEmail, emailId);
  Client::Send<CS_PacketNoteReadReq>([&](auto& request) { request.noteid = emailId; });
}

void EmailManager::RequestSaveEmailReward(int emailId) {
  SCRIPTED(EmailManager, RequestSaveEmailReward, emailId);
  Client::Send<CS_PacketNoteFetchReq>([&](auto& request) { request.noteid = emailId; });
}

void EmailManager::RequestDelEmail(int emailId) {
  SCRIPTED(EmailManager, RequestDelEmail, emailId);
  Client::Send<CS_PacketNoteDelReq>([&](auto& request) { request.noteid = emailId; });
}

void EmailManager::RequestRefusePayEmail(int emailId) {
  SCRIPTED(EmailManager, RequestRefusePayEmail, emailId);
  Client::Send<CS_PacketItemShopRefuseReq>([&](auto& request) { request.noteid = emailId; });
}

void EmailManager::RequestAcceptPayEmail(Note noteInfo) {
  SCRIPTED(EmailManager, RequestAcceptPayEmail, noteInfo);
  // The request and the callback below both use this batch; the callback holds its own shared
  // pointer, so the batch outlives this method if need be.
  auto batch = std::make_shared<ShopBatch>();
  for (auto [id, count, isItem] : AttachmentsOf(*noteInfo)) {
    // The batch takes shop ids only, so item codes are left out. Ids 5 and 9 with counts 2 and 3,
    // where only 5 is an item, give shopid {9} and buycnt {3}.
    if (isItem) continue;
    batch->shopid.push_back(id);
    batch->buycnt.push_back(count);
  }
  Client::Send<CS_PacketItemShopSendReq>([&](auto& request) {
    request.targetsn = noteInfo->sendersn;
    request.noteid = noteInfo->id;
    request.shopbatch = batch;
    // The asker now becomes the receiver, so title and content are those of a sent present, not of
    // the letter being answered.
    request.title = GetTitleByTypeAndSenderNickName(NOTE_TYPE_SEND, noteInfo->sendernick);
    request.content = GetContentByType(NOTE_TYPE_SEND);
  });
  AliCollection::Instance().Push(
      "emailtuhao", [batch] { AliCollection::consumeCoins(Helper::GetLanguage(kPaidForFriend), batch); });
}

// Texts of letters

std::string EmailManager::GetContentByNoteInfo(std::shared_ptr<CS_PacketNoteReadRes> answer) {
  SCRIPTED(EmailManager, GetContentByNoteInfo, answer);
  const std::string& content = answer->content;
  // Without note info there is neither a type to choose a template nor a sender to put into it.
  if (!answer->noteinfo) return content;
  const auto type = answer->noteinfo->type;
  const std::string nick = answer->noteinfo->sendernick,
                    level = Format("Lv.{0}", answer->noteinfo->senderlevel);
  switch (type) {
    case NOTE_TYPE_TAKE: {
      // The template writes a line break as a backslash and an n, and a gap as a bar. Both are
      // converted before the values go in, so the sender's own words are not altered.
      const std::string form = Replace(Replace(GetContentByType(type), "\\n", "\n"), "|", "   ");
      if (!content.empty()) return Format(form, nick, level, content);
      // The default request text has written line breaks too. They are replaced after formatting
      // and get an indent of five spaces; the template's own breaks are already real ones and stay
      // unindented.
      return Replace(Format(form, nick, level, Helper::GetLanguage(kPleaseBuyThese)), "\\n", "\n     ");
    }
    case NOTE_TYPE_SEND:
    case NOTE_TYPE_WISHSEND:
      return content.empty() ? GetContentByType(type) : content;
    case NOTE_TYPE_COUPLE_REFUSE:
    case NOTE_TYPE_TAKE_REFUSE:
      return Format(GetContentByType(type), nick);
    case NOTE_TYPE_TAKEBACK:
      return Format(GetContentByType(type), nick, level);
    case NOTE_TYPE_COUPLE_BREAK:
      // Here the letter's content is itself the template, unlike in the cases above.
      return Format(content, nick, level);
    default:
      return content;
  }
}

bool EmailManager::IsFromPlayer(NOTE_TYPE emailType) {
  SCRIPTED(EmailManager, IsFromPlayer, emailType);
  return false;
}

std::string EmailManager::GetTileByNoteInfo(Note note) {
  SCRIPTED(EmailManager, GetTileByNoteInfo, note);
  return {};
}

std::string EmailManager::GetTitleByTypeAndSenderNickName(NOTE_TYPE type, std::string nick) {
  SCRIPTED(EmailManager, GetTitleByTypeAndSenderNickName, type, nick);
  return {};
}

std::string EmailManager::GetContentByType(NOTE_TYPE type) {
  SCRIPTED(EmailManager, GetContentByType, type);
  return {};
}

std::vector<Attachment> AttachmentsOf(const PacketNoteInfoLite& note) {
  std::vector<Attachment> all;
  // The three arrays run in parallel and the shortest sets the end: lengths 3, 3 and 2 give two
  // attachments.
  for (std::size_t i = 0; i < std::min({note.pid.size(), note.pidcnt.size(), note.isitem.size()}); ++i)
    all.push_back({note.pid[i], note.pidcnt[i], static_cast<bool>(note.isitem[i])});
  return all;
}
