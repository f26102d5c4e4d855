/*
 * Keeps what players think of shared uploads: praise, flowers, eggs, comments and plays. Evaluate
 * checks a request, adds a record to the upload's Opinions, renews the sums and tells the owner;
 * DeleteComment and CloseComments change the same Opinions. The sums live apart in Reception, so
 * that Entry can describe an upload without going through its records. A change of Opinions must
 * therefore be followed by UpdateSums, or the lists show old numbers.
 */
#include "server/media/opinions.hpp"

#include <ranges>

#include "server/chat/talk.hpp"
#include "server/core/checks.hpp"
#include "server/core/results.hpp"
#include "server/karaoke/karaoke.hpp"
#include "server/player/news.hpp"
#include "server/player/players.hpp"
#include "server/player/portrait.hpp"
#include "server/player/relations.hpp"
#include "server/player/relations_kept.hpp"

namespace Server {

using namespace Qm;
using enum ret_error_code;

namespace {

// Page 0 returns up to kWithoutPages records, a numbered page up to kOnAPage.
constexpr std::size_t kOnAPage = 20, kWithoutPages = 50, kLongestComment = 200;
constexpr int kMostComments = 2000;
constexpr int kCommentsAMinute = 20;
constexpr float kLongestSong = 3600;  // seconds
// The upload's id sits in the upper half. Record 3 of upload 7 gets (7 << 32) | 3 = 30064771075,
// and shifting right by 32 gives 7 again.
constexpr int kNumberBits = 32;       // a record's id: its upload's id, then its own number

// The cast would cut a large id down to another upload's number, so ids from clients must pass
// RequireShared first.
Kept::Opinions& OpinionsOf(GameServer& server, std::uint64_t id) {
  return server.store.Get<Kept::Opinions>(static_cast<int>(id));
}

// Updates the sums in an upload's Reception. Call after each change of its opinions.
void UpdateSums(GameServer& server, std::uint64_t id) {
  using enum MEDIA_RECORD_TYPE;
  const auto& opinions = OpinionsOf(server, id);
  // Starts from nothing and goes through the records again, so the sums can't drift from them. The
  // admirers are kept by number, since Entry must tell whether the reader is among them.
  Kept::Reception sum;
  for (auto& record : opinions.records) {
    if (record->type == MEDIA_RECORD_PRAISE) sum.admirers.push_back(record->usersn);
    if (record->type == MEDIA_RECORD_COMMENT) ++sum.comments;
    if (record->type == MEDIA_RECORD_FLOWER) ++sum.flowers;
    if (record->type == MEDIA_RECORD_EGG) ++sum.eggs;
  }
  sum.plays = opinions.plays;
  sum.closed = opinions.closed;
  server.store.Get<Kept::Reception>(static_cast<int>(id)) = sum;
}

// Sums up records of earlier versions.
void SumOldRecords(GameServer& server) {
  // The binary search below needs these numbers in ascending order.
  const auto summed = server.store.Numbers<Kept::Reception>();
  for (int id : server.store.Numbers<Kept::Opinions>())
    if (!std::ranges::binary_search(summed, id))  // a job for each: a damaged record stops no others
      server.After(0, [&server, id] { UpdateSums(server, static_cast<std::uint64_t>(id)); });
}

bool IsComment(const std::shared_ptr<MediaComment>& one) {
  return one->type == MEDIA_RECORD_TYPE::MEDIA_RECORD_COMMENT;
}

// When there are too many comments, drops the oldest by the player who wrote most: nobody crowds out others.
void DropExcessComment(Kept::Opinions& opinions) {
  // Praise, flowers and eggs don't count towards the limit.
  if (std::ranges::count_if(opinions.records, IsComment) <= kMostComments) return;
  std::map<int, int> said;
  for (auto& one : opinions.records | std::views::filter(IsComment)) ++said[one->usersn];
  // Over the limit there is at least one comment, so the map isn't empty. On a tie the lowest
  // player number is taken, as the map is sorted by it.
  const int loudest = std::ranges::max_element(said, {}, [](auto& each) { return each.second; })->first;
  // Records are appended, so the first match is the player's oldest comment. One is enough,
  // because this runs after each addition: at 2001 comments it brings the number back to 2000.
  opinions.records.erase(std::ranges::find_if(
      opinions.records, [&](auto& one) { return IsComment(one) && one->usersn == loudest; }));
}

// Appends a record with the time and content from the answer, not the request, because Evaluate
// has already limited the one and may have rewritten the other.
void AddRecord(Session& author, int id, MEDIA_RECORD_TYPE type, const CS_PacketEvaluateMediaRes& said) {
  auto& opinions = OpinionsOf(author.server, id);
  auto& record = *opinions.records.emplace_back(std::make_shared<MediaComment>());
  record.type = type;
  record.usersn = author.usersn;
  record.name = Players::Base(author.server, author.usersn).nick;
  record.date = Now();
  record.content = said.content;
  // Taken from a counter and not from the list's size, so deleting a comment doesn't free its
  // number for the next one.
  record.id = std::int64_t{id} << kNumberBits | ++opinions.last;
  record.time = said.time;
  // Must stay last: the comment dropped may be the new one, and record would then refer to
  // nothing.
  DropExcessComment(opinions);
}

// Refuses uploads that were deleted meanwhile.
void RequireShared(GameServer& server, std::uint64_t id) {
  if (Opinions::IsShared(server, id)) return;
  // An id too large for an int can't be looked up, so it counts as type 0 and gets the text for
  // recordings.
  const int type = id <= INT32_MAX ? server.store.Get<Kept::Upload>(static_cast<int>(id)).type : 0;
  throw Refusal(type == static_cast<int>(MEDIA_TYPE::MEDIA_PHOTO) ? kPhotoGone : kRecordingGone);
}

// Allows one record of this type for each player and upload; a flower and an egg from the same
// player can stand side by side. A repeat is refused with the given code.
void AddRecordOnce(Session& author, int id, MEDIA_RECORD_TYPE type, const CS_PacketEvaluateMediaRes& said,
                   ret_error_code again) {
  Require(std::ranges::none_of(OpinionsOf(author.server, id).records,
                               [&](auto& one) { return one->type == type && one->usersn == author.usersn; }),
          again);
  AddRecord(author, id, type, said);
}

// The news an owner can get about an upload; DeleteOpinions withdraws these kinds together.
constexpr std::array kNewsOfUploads{MessageType::MessageType_Zan, MessageType::MessageType_Flower,
                                    MessageType::MessageType_Egg, MessageType::MessageType_Photo,
                                    MessageType::MessageType_Video};

// Returns the kind of news for the owner; none for a play.
std::optional<MessageType> NewsTypeOf(EVALUATE_TYPE type, const Kept::Upload& upload) {
  using enum MessageType;
  if (type == EVALUATE_TYPE::EVALUATE_PRAISE) return MessageType_Zan;
  if (type == EVALUATE_TYPE::EVALUATE_FLOWER) return MessageType_Flower;
  if (type == EVALUATE_TYPE::EVALUATE_EGG) return MessageType_Egg;
  if (type != EVALUATE_TYPE::EVALUATE_COMMENT) return std::nullopt;
  return Uploads::IsRecording(upload) ? MessageType_Video : MessageType_Photo;
}

// Fills the answer, checks, records, sums up, then spreads the news. Refusals are thrown before
// anything is recorded, so a refused request leaves the opinions as they were.
void Evaluate(Session& player, const CS_PacketEvaluateMediaReq& request, CS_PacketEvaluateMediaRes& answer) {
  answer.type = request.type;
  answer.media_type = request.media_type;
  answer.mediaid = request.mediaid;
  // std::clamp would let a NaN through, so that becomes 0 first. Otherwise -2 becomes 0 and 5000
  // becomes 3600.
  answer.time = std::isfinite(request.time) ? std::clamp(request.time, 0.0f, kLongestSong) : 0;
  answer.content = request.content;
  // Comments without an upload belong to karaoke. Other requests with id 0 go on and fail in
  // RequireShared.
  if (request.mediaid == 0 && request.type == EVALUATE_TYPE::EVALUATE_COMMENT)
    return Karaoke::Comment(player, request, answer);
  RequireShared(player.server, request.mediaid);
  const int id = static_cast<int>(request.mediaid);
  const int owner = player.server.store.Get<Kept::Upload>(id).owner;
  const bool isOwn = owner == player.usersn;
  Require(!Relations::HasBlocked(player.server, owner, player.usersn), ERROR_MEDIA_COMMENTLIMIT_INBLACKLIST);
  switch (request.type) {
    case EVALUATE_TYPE::EVALUATE_PRAISE:
      Require(!isOwn, ERROR_MEDIA_PRAISELIMIT);
      AddRecordOnce(player, id, MEDIA_RECORD_TYPE::MEDIA_RECORD_PRAISE, answer, ERROR_MEDIA_PRAISEAGAIN);
      break;
    case EVALUATE_TYPE::EVALUATE_FLOWER:
      AddRecordOnce(player, id, MEDIA_RECORD_TYPE::MEDIA_RECORD_FLOWER, answer, ERROR_MEDIA_FLOWERAGAIN);
      break;
    case EVALUATE_TYPE::EVALUATE_EGG:
      AddRecordOnce(player, id, MEDIA_RECORD_TYPE::MEDIA_RECORD_EGG, answer, ERROR_MEDIA_EGGAGAIN);
      break;
    case EVALUATE_TYPE::EVALUATE_PLAY:
      // Plays are a mere counter without a record, and owners don't raise their own.
      if (!isOwn) ++OpinionsOf(player.server, id).plays;
      break;
    case EVALUATE_TYPE::EVALUATE_COMMENT:
      Require(!Trim(request.content).empty(), kTextNotAllowed);
      RequireReadable(request.content, kLongestComment);
      // Owners may still comment on an upload they have closed to others.
      Require(isOwn || !OpinionsOf(player.server, id).closed, ERROR_MEDIA_COMMENTLIMIT_INBLACKLIST);
      Require(player.IsWithinRateLimit("media comment", kCommentsAMinute, 60), kTooFast);
      // Comments on recordings can carry a pen besides the words. The words are tested again by
      // themselves, since a comment with nothing but a pen passes the first test. The joined text
      // goes into the answer, from which AddRecord takes it.
      if (Uploads::IsRecording(player.server.store.Get<Kept::Upload>(id))) {
        const auto [pen, words] = Pens::SplitComment(player, request.content);
        Require(!Trim(words).empty(), kTextNotAllowed);
        answer.content = Pens::JoinComment(pen, words);
      }
      AddRecord(player, id, MEDIA_RECORD_TYPE::MEDIA_RECORD_COMMENT, answer);
      break;
    default:
      // Throws, so an unknown type reaches neither the sums nor the news.
      Require(false, ERROR_OPERATE_FAILED);
  }
  UpdateSums(player.server, request.mediaid);
  const auto news = NewsTypeOf(request.type, player.server.store.Get<Kept::Upload>(id));
  // Owners get no news of what they do themselves.
  if (news && !isOwn) News::WriteAbout(player.server, owner, *news, player.usersn, id);
  Raise(player, UploadEvaluated{id, request.type});
}

// True if the record belongs to that list. The list of gifts holds flowers and eggs.
bool IsInList(const MediaComment& record, MEDIA_RECORD_TYPE list) {
  using enum MEDIA_RECORD_TYPE;
  return record.type == list || (list == MEDIA_RECORD_GIFT &&
                                 (record.type == MEDIA_RECORD_FLOWER || record.type == MEDIA_RECORD_EGG));
}

// False for comments by players whom the reader has blocked, except on the reader's own uploads.
bool IsVisibleTo(Session& reader, const MediaComment& record, std::uint64_t upload) {
  // The cheap test on the type comes first, so the blocked list matters for comments alone.
  return record.type != MEDIA_RECORD_TYPE::MEDIA_RECORD_COMMENT || Talk::CanReach(record.usersn, reader) ||
         reader.server.store.Get<Kept::Upload>(static_cast<int>(upload)).owner == reader.usersn;
}

// Returns the number of comments that the reader sees; counts them only if the reader has blocked players.
int CountVisibleComments(Session& reader, int id) {
  // Starts from the stored sum, which also stands if the reader's list or the records turn out to
  // be damaged. The return inside the guard leaves only the lambda.
  int count = reader.server.store.Get<Kept::Reception>(id).comments;
  SkipIfDamaged(reader.server, [&] {
    if (count == 0 || reader.My<Kept::Friends>().blocked.empty()) return;
    const auto upload = static_cast<std::uint64_t>(id);
    count = static_cast<int>(std::ranges::count_if(OpinionsOf(reader.server, upload).records, [&](auto& one) {
      return IsComment(one) && IsVisibleTo(reader, *one, upload);
    }));
  });
  return count;
}

// Lists records, the newest first. A page past the end is empty; page 0 holds the latest records.
void List(Session& player, const CS_PacketMediaRecordReq& request, CS_PacketMediaRecordRes& answer) {
  answer.type = request.type;
  answer.media_id = request.media_id;
  answer.pageno = request.pageno;
  RequireShared(player.server, request.media_id);
  const std::size_t most = request.pageno ? kOnAPage : kWithoutPages;
  // The number of records to pass over: page 3 skips (3 - 1) * 20 = 40. Pages 0 and below skip
  // none.
  std::size_t before = static_cast<std::size_t>(std::max(request.pageno, 1) - 1) * kOnAPage;
  for (auto& record : std::views::reverse(OpinionsOf(player.server, request.media_id).records)) {
    // The order matters: before goes down only for records that are in the list and visible to
    // this reader. Counted otherwise, hidden ones would leave gaps in the pages.
    if (!IsInList(*record, request.type) || !IsVisibleTo(player, *record, request.media_id) ||
        (before && before--))
      continue;
    answer.info.push_back(Renewed(player.server, record->usersn, *record));
    if (answer.info.size() == most) return;
  }
}

// Players may delete their own comments, and owners of uploads all comments on them.
void DeleteComment(Session& player, const CS_PacketMediaRecordDelReq& request,
                   CS_PacketMediaRecordDelRes& answer) {
  answer.id = request.id;
  // A negative id turns into a huge number here and is refused by RequireShared.
  const auto upload = static_cast<std::uint64_t>(request.id >> kNumberBits);
  RequireShared(player.server, upload);
  const auto& kept = player.server.store.Get<Kept::Upload>(static_cast<int>(upload));
  const int owner = kept.owner;
  auto& records = OpinionsOf(player.server, upload).records;
  const auto found = std::ranges::find(records, request.id, &MediaComment::id);
  // The end of the list is tested before found is used. A missing record, one that isn't a comment
  // and one that the player may not delete get the same refusal.
  Require(found != records.end() && IsComment(*found) &&
              (owner == player.usersn || (*found)->usersn == player.usersn),
          kCommentGone);
  // Copied before the erase, after which found is no longer valid.
  const int author = (*found)->usersn;
  records.erase(found);
  UpdateSums(player.server, upload);
  // The owner's news says that this author has commented, so it stays as long as another comment
  // by the same author does.
  const bool hasSaidMore =
      std::ranges::any_of(records, [&](auto& one) { return IsComment(one) && one->usersn == author; });
  if (hasSaidMore) return;
  News::Withdraw(player.server, owner, [&](auto& news) {
    return news.type == NewsTypeOf(EVALUATE_TYPE::EVALUATE_COMMENT, kept) && news.from == author &&
           std::cmp_equal(news.about, upload);
  });
}

void CloseComments(Session& player, const CS_PacketMediaCommentCloseReq& request,
                   CS_PacketMediaCommentCloseRes& answer) {
  answer.id = request.id;
  RequireShared(player.server, request.id);
  // Only the owner may open or close the comments.
  Require(player.server.store.Get<Kept::Upload>(static_cast<int>(request.id)).owner == player.usersn,
          ERROR_OPERATE_FAILED);
  OpinionsOf(player.server, request.id).closed = request.closed;
  // Carries closed over to Reception, where Entry reads it.
  UpdateSums(player.server, request.id);
}

void DeleteOpinions(Session& player, const UploadDeleted& news) {
  // Empties the opinions first; UpdateSums then finds nothing and sets the sums to zero as well.
  OpinionsOf(player.server, news.id) = {};
  UpdateSums(player.server, news.id);
  News::Withdraw(player.server, player.usersn, [&](auto& line) {
    return line.about == news.id && std::ranges::count(kNewsOfUploads, line.type);
  });
}

const Handlers kOpinions{Answer(Evaluate),      Answer(List),         Answer(DeleteComment),
                         Answer(CloseComments), When(DeleteOpinions), OnServerStart(SumOldRecords)};

}  // namespace

bool Opinions::IsShared(GameServer& server, std::uint64_t id) {
  // Tested before the cast and the lookup below, so numbers that were not given out yet don't
  // reach the store.
  if (id == 0 || id > static_cast<std::uint64_t>(server.store.Get<Kept::UploadCount>().last)) return false;
  const auto& upload = server.store.Get<Kept::Upload>(static_cast<int>(id));
  // An upload counts as shared if it has an owner and is not an external share, a voice or a head
  // icon.
  return upload.owner != 0 && !Uploads::IsExternalShare(upload) && !Uploads::IsVoice(upload) &&
         upload.type != static_cast<int>(MEDIA_TYPE::MEDIA_HEADICON);
}

// Describes an upload as this reader sees it: the link, the number of comments and ispraise depend
// on who asks.
std::shared_ptr<MEDIA_INFO> Opinions::Entry(Session& reader, int id) {
  const auto& upload = reader.server.store.Get<Kept::Upload>(id);
  const auto& base = Players::Base(reader.server, upload.owner);
  const auto& reception = reader.server.store.Get<Kept::Reception>(id);
  auto info = std::make_shared<MEDIA_INFO>();
  FillPlayerFields(*info, base);
  info->headicon = base.icon;
  info->type = static_cast<MEDIA_TYPE>(upload.type);
  info->mediaid = id;
  info->md5 = upload.md5;
  info->url = Uploads::UrlFor(reader, id);
  info->name = upload.name;
  info->date = std::to_string(upload.date);
  info->praise = static_cast<int>(reception.admirers.size());
  // Can be lower than the stored sum: of 10 comments, 2 by a blocked player, the reader is shown
  // 8, unless the upload is the reader's own.
  info->comments = CountVisibleComments(reader, id);
  info->flowers = reception.flowers;
  info->eggs = reception.eggs;
  info->plays = reception.plays;
  info->goals = upload.goals;
  info->ispraise = std::ranges::count(reception.admirers, reader.usersn) > 0;
  info->commentlimit = reception.closed;
  info->gamemode = static_cast<GAMEMODE>(upload.gamemode);
  return info;
}

}  // namespace Server
