// The chat log on the device: the newest lines of the conversations, the guild and the horns.
#include <set>

#include "client/core/dir_container.hpp"
#include "client/model/chat/chat_log.hpp"
#include "client/model/chat/chat_manager.hpp"
#include "client/model/friends/social_system_mgr.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/ui/drafts.hpp"
#include "engine/device/files.hpp"

namespace {

// Counted from the first unsaved change: changes at 0, 1 and 2 seconds share one write at about 3
// seconds.
constexpr float kSaveSeconds = 3;
constexpr std::size_t kMostPartners = 50, kNewFaces = 10;
// 8 MiB. A larger file is not read, and the next save replaces it.
constexpr std::int64_t kLargestFile = 8 << 20;

}  // namespace

std::string ChatManager::GetLogFilePath() {
  SCRIPTED(ChatManager, GetLogFilePath);
  auto self = RoleManager::Instance().SelfData();
  return RoleData::StandFilePath(
      Format("{0}/{1}_chatlog.bytes", DirContainer::Instance().chat(), self ? self->ID : 0));
}

void ChatManager::LoadLog() {
  SCRIPTED(ChatManager, LoadLog);
  // Stops a second call for the same player, which would load every line twice.
  if (!RoleManager::Instance().SelfData() || logPath == GetLogFilePath()) return;
  if (!logPath.empty()) Reset();  // drops the previous player's messages
  // Set after Reset, which saves to the old path and then clears it, and before the reading, so
  // that later saves have a path even if the file is damaged.
  logPath = GetLogFilePath();
  Drafts::Instance().SetOwner(RoleManager::Instance().SelfData()->ID);
  Qm::ClientChatLog log;
  try {
    if (Files::Length(logPath) <= kLargestFile) log.Decode(Files::Read(logPath).value_or(""));
  } catch (const DamagedMessage&) {
    return LogInfo("The chat log is damaged, and begins anew");
  }
  // try_emplace keeps a summary that arrived in this run, as the logged one may be older.
  for (auto& user : log.userInfoList)
    userSimpleInfo.try_emplace(user->usersn, UserSimpleInfo::CreateByMsg(user));
  // The file holds one list after another. The old numbers restore the order across the lists
  // before SetIdx replaces them.
  std::ranges::stable_sort(log.chatInfoList, {}, &Qm::ChatLogLine::idx);
  for (auto& record : log.chatInfoList) {
    auto line = ChatMessage::CreateByMsg(record);
    if (!line) continue;
    line->SetIdx();  // `idx` of an earlier run is invalid
    // FillData does not store whether a voice message was heard, so a read one counts as heard.
    line->voiceread = line->read;
    Keep(line);
  }
}

void ChatManager::SaveLog() {
  SCRIPTED(ChatManager, SaveLog);
  if (!saveIn) saveIn = kSaveSeconds;
}

void ChatManager::FlushLog() {
  // Clears the countdown before the write, so a failed write waits for the next SaveLog instead of
  // repeating on each Update. Without a path the pending save is dropped.
  if (!std::exchange(saveIn, std::nullopt) || logPath.empty()) return;
  Qm::ClientChatLog log;
  std::set<int> named;
  auto add = [&](const ChatMessages& lines) {
    // last() must not ask for more lines than there are: of 500 lines it takes the newest 50, of
    // 20 lines all 20.
    for (auto& line : std::span(lines).last(std::min<std::size_t>(lines.size(), MAX_RECORD_COUNT))) {
      log.chatInfoList.push_back(line->FillData());
      named.insert({line->sendusersn, line->recvusersn});
    }
  };
  for (ChatChannel channel : {ChatChannel::World, ChatChannel::Area, ChatChannel::Guild})
    add(normalChatMessageList[channel]);
  for (int partner : RecentPartners()) add(privateChatMessageList[partner]);
  for (int sn : named)
    if (userSimpleInfo.contains(sn)) log.userInfoList.push_back(userSimpleInfo[sn]->FillData());
  RunGuarded("ChatManager.SaveLog", [&] { Files::Write(logPath, log.Encode()); });
}

// Strangers never displace partners whom the player follows or has written to. The newest strangers are kept
// on top of the limit, so that they can be answered.
std::vector<int> ChatManager::RecentPartners() {
  // Sorted in descending order, this puts known partners before strangers, and in each group the
  // newest line first.
  std::vector<std::tuple<bool, int, int>> byWeight;
  for (auto& [partner, lines] : privateChatMessageList) {
    if (lines.empty()) continue;
    // A line that the partner did not send is the player's own.
    const bool hasOwnLines = std::ranges::count(lines, partner, &ChatMessage::sendusersn) < std::ssize(lines);
    byWeight.emplace_back(hasOwnLines || SocialSystemMgr::Ins().IsFriend(partner), lines.back()->idx,
                          partner);
  }
  std::ranges::sort(byWeight, std::greater());
  std::vector<int> partners;
  std::size_t strangers = 0;
  // 55 known partners and 20 strangers leave 50 and 10; 45 and 20 leave 45 and 10; 30 and 40 leave
  // 30 and 20.
  for (auto& [isKnown, newest, partner] : byWeight)
    if (partners.size() < kMostPartners || (!isKnown && strangers < kNewFaces)) {
      partners.push_back(partner);
      if (!isKnown) ++strangers;
    }
  return partners;
}

// Deletes conversations that the log cannot hold, except unread ones.
void ChatManager::CheckChatLogMaxSize() {
  SCRIPTED(ChatManager, CheckChatLogMaxSize);
  if (privateChatMessageList.size() <= kMostPartners) return;
  const auto recent = RecentPartners();
  // GetPrivateUserList returns a copy, so DelPrivateChatBySn can erase from the map during the
  // loop.
  for (int partner : GetPrivateUserList())
    if (!std::ranges::count(recent, partner) && !IsChatUnRead(ChatChannel::Private, partner))
      DelPrivateChatBySn(partner);
}
