/*
 * Answers requests to search, list, fetch and withdraw shared recordings, and keeps the library's
 * list of ids in step with uploads and deletions. Lists come from ListRecordings, which walks the
 * stored ids from the newest back, reads each recording through a cache in the server's notes,
 * then filters, sorts and spreads them. Callers turn the result into entries made for the reader.
 * Events run the other way: a new upload joins the library and raises its owner's count, a
 * deletion undoes both, and players who may have the library open are sent the changed entry.
 */
#include "server/media/recordings.hpp"

#include "server/core/checks.hpp"
#include "server/core/damaged_record.hpp"
#include "server/core/results.hpp"
#include "server/media/opinions.hpp"
#include "server/player/open_list.hpp"
#include "server/player/players.hpp"
#include "server/player/relations.hpp"

namespace Server {

using namespace Qm;
using enum ret_error_code;

namespace {

constexpr std::size_t kOnAPage = 20, kLongestSearch = 64;
constexpr std::size_t kOwnOnAPage = 60;  // more than a player may share
constexpr int kSearchesAMinute = 30;

// Search and FillPage fill this by position, so the order of the fields matters.
struct ListFilter {
  MEDIA_TYPE type = MEDIA_TYPE::MEDIA_VIDEO;  // MEDIA_VIDEO means all kinds
  MEDIA_INFO_MODE mode = MEDIA_INFO_MODE::MEDIA_ALL;
  int owner = 0;  // player whose recordings to list, if MEDIA_ME
};

struct Recording {
  int id = 0;
  Kept::Upload upload;
  std::size_t home = 0;  // index of the owner's address in `homes`
};

// A cache, since the store reads records again in each job, and there may be thousands. Uploads do not
// change; an owner's later address does not count.
struct Cache {
  // Lists hold pointers into this map. Adding to a std::map does not move its elements, so those
  // pointers last while FindRecording adds more; erasing an id ends only the pointers to that one.
  std::map<int, Recording> recordings;
  // Numbers the addresses in the order they are first seen. Nothing is removed, so each index
  // stays below size().
  std::map<std::string, std::size_t> homes;
};
const Recording& FindRecording(GameServer& server, int id) {
  auto& [recordings, homes] = server.notes.Of<Cache>();
  if (const auto found = recordings.find(id); found != recordings.end()) return found->second;
  const auto& upload = server.store.Get<Kept::Upload>(id);
  // The size is read before the insertion: the first address gets 0, the next new one 1. For a
  // known address emplace changes nothing and returns the entry with its old index.
  const auto home = homes.emplace(server.accounts.LastAddressOf(upload.owner), homes.size()).first->second;
  return recordings.emplace(id, Recording{id, upload, home}).first->second;
}

bool IsFriendsList(const ListFilter& shelf) {
  return shelf.mode == MEDIA_INFO_MODE::MEDIA_FRIEND || shelf.mode == MEDIA_INFO_MODE::MEDIA_LASTFRIEND;
}

// The friend modes ask whether the reader follows the owner, not the other way round.
bool MatchesFilter(const ListFilter& shelf, Session& reader, const Kept::Upload& upload) {
  return Uploads::IsRecording(upload) && !Uploads::IsExternalShare(upload) &&
         (shelf.type == MEDIA_TYPE::MEDIA_VIDEO || upload.type == static_cast<int>(shelf.type)) &&
         (!IsFriendsList(shelf) || Relations::Follows(reader.server, reader.usersn, upload.owner));
}

// Limits each address to half of each page while there are others. Does nothing for up to three pages.
std::vector<const Recording*> SpreadRecordingsByAddress(const std::vector<const Recording*>& all,
                                                        std::size_t homes) {
  constexpr std::size_t kFewPages = 3;
  if (all.size() <= kFewPages * kOnAPage) return all;
  // Counts the recordings placed so far for each address, so `homes` must exceed every index in
  // `all`.
  std::vector<std::size_t> seen(homes);
  std::vector<std::vector<const Recording*>> pages;
  std::size_t full = 0;  // number of full first pages
  for (const Recording* one : all) {
    // Each ten recordings of an address move its earliest page on by one: its 25th has 24 before
    // it, and 24 / 10 gives page 2, the third. Pages before `full` have no room, so the search
    // starts no earlier than that.
    std::size_t page = std::max(full, seen[one->home]++ / (kOnAPage / 2));
    while (page < pages.size() && pages[page].size() == kOnAPage) ++page;
    // The maximum keeps resize from cutting off later pages when this one goes on an early page.
    // Pages skipped over are created empty and may fill up later.
    pages.resize(std::max(pages.size(), page + 1));
    pages[page].push_back(one);
    while (full < pages.size() && pages[full].size() == kOnAPage) ++full;
  }
  // Joining the pages closes the gaps in those that stayed short, so nothing is lost. If all
  // recordings share one address, each page gets ten and the result has the order of `all`.
  std::vector<const Recording*> mixed;
  for (auto& page : pages) mixed.insert(mixed.end(), page.begin(), page.end());
  return mixed;
}

// Returns the recordings that match `shelf`, the newest or the best first.
std::vector<const Recording*> ListRecordings(Session& reader, const ListFilter& shelf) {
  auto& store = reader.server.store;
  const bool isOwn = shelf.mode == MEDIA_INFO_MODE::MEDIA_ME;
  // A player's own list also holds photos and voice messages, which MatchesFilter leaves out. New
  // ids are appended to both lists, so walking backwards gives the newest first.
  const auto& all = isOwn ? store.Get<Kept::Uploads>(shelf.owner).ids : store.Get<Kept::Library>().ids;
  std::vector<const Recording*> found;
  for (auto id = all.rbegin(); id != all.rend(); ++id)
    SkipIfDamaged(reader.server, [&] {
      if (auto& one = FindRecording(reader.server, *id); MatchesFilter(shelf, reader, one.upload))
        found.push_back(&one);
    });
  // The sort is stable, so equal goals stay newest first: 500, 900, 500 becomes 900, then the
  // newer 500, then the older. The two modes excluded here keep the order by age.
  if (shelf.mode != MEDIA_INFO_MODE::MEDIA_LASTEST && shelf.mode != MEDIA_INFO_MODE::MEDIA_LASTFRIEND)
    std::ranges::stable_sort(found, std::greater(), [](auto* one) { return one->upload.goals; });
  if (isOwn || IsFriendsList(shelf)) return found;
  // The number of homes is read only now, because the loop above may have added addresses through
  // FindRecording.
  return SpreadRecordingsByAddress(found, reader.server.notes.Of<Cache>().homes.size());
}

void Search(Session& player, const CS_PacketSearchMediaReq& request, CS_PacketSearchMediaRes& answer) {
  // Copied before the checks, so the answer already names its request when one of them fails.
  answer.content = request.content;
  answer.mode = request.mode;
  answer.type = request.type;
  Require(IsPlainText(Trim(request.content), kLongestSearch), kTextNotAllowed);
  // Follows the text check, so a text that is not allowed does not use up one of the thirty
  // searches a minute.
  Require(player.IsWithinRateLimit("media search", kSearchesAMinute, 60), kTooFast);
  const std::string words = SearchKey(Trim(request.content));
  for (auto* one : ListRecordings(player, {request.type, request.mode, player.usersn})) {
    SkipIfDamaged(player.server, [&] {
      const auto& upload = one->upload;
      // Both sides pass through SearchKey, so they are compared in the same form. A match in
      // either the recording's name or the owner's nick is enough.
      if (SearchKey(upload.name).find(words) != std::string::npos ||
          SearchKey(Players::Base(player.server, upload.owner).nick).find(words) != std::string::npos)
        answer.info.push_back(Opinions::Entry(player, one->id));
    });
    // Stands outside the lambda, where a return would end only that one step and not the search.
    if (answer.info.size() == kOnAPage) return;
  }
}

// Lists everything at once, without pages, and the best first, because the mode is not one of
// those sorted by age.
void ListPlayersRecordings(Session& player, const CS_PacketMediaListReq& request,
                           CS_PacketMediaListRes& answer) {
  answer.usersn = request.usersn;
  Require(Players::Exists(player.server, request.usersn), ERROR_OPERATE_FAILED);
  const ListFilter shelf{.mode = MEDIA_INFO_MODE::MEDIA_ME, .owner = request.usersn};
  for (auto* one : ListRecordings(player, shelf))
    SkipIfDamaged(player.server, [&] { answer.info.push_back(Opinions::Entry(player, one->id)); });
}

// Looks only through the player's own uploads, so another player's recording gets the same refusal
// as an unknown id, and so does a photo.
void WithdrawRecording(Session& player, const CS_PacketMediaTakeOutReq& request,
                       CS_PacketMediaTakeOutRes& answer) {
  answer.mediaid = request.mediaid;
  const auto& mine = player.My<Kept::Uploads>().ids;
  const auto found = std::ranges::find(mine, request.mediaid);
  Require(found != mine.end() && Uploads::IsRecording(player.server.store.Get<Kept::Upload>(*found)),
          kRecordingGone);
  // Delete takes the id by value and erases it from the list that `found` points into, so `found`
  // must not be used afterwards. Its event leads to RemoveFromLibrary.
  Uploads::Delete(player, *found);
}

void SendEntry(Session& player, const CS_PacketMediaGetByIDReq& request, CS_PacketMediaGetByIDRes& answer) {
  answer.mediaid = request.mediaid;
  // The sign is tested before the cast, which would turn -1 into a huge id. An unknown or hidden
  // upload leaves `info` unset and is not an error.
  if (request.mediaid > 0 && Opinions::IsShared(player.server, static_cast<std::uint64_t>(request.mediaid)))
    answer.info = Opinions::Entry(player, static_cast<int>(request.mediaid));
}

void ChangeRecordingCount(Session& owner, int change) {
  if (!Players::Exists(owner.server, owner.usersn)) return;
  auto& count = Players::Base(owner.server, owner.usersn).medias;
  // The count stops at zero: 0 with a change of -1 stays 0.
  count = std::max(count + change, 0);
}

void AddToLibrary(Session& owner, const Uploaded& news) {
  if (!Uploads::IsRecording(owner.server.store.Get<Kept::Upload>(news.id))) return;
  owner.server.store.Get<Kept::Library>().ids.push_back(news.id);
  ChangeRecordingCount(owner, 1);
}

void RemoveFromLibrary(Session& owner, const UploadDeleted& news) {
  owner.server.notes.Of<Cache>().recordings.erase(news.id);
  // std::erase returns how many ids it removed, so deleting a photo, which was never in the
  // library, leaves the count alone.
  if (std::erase(owner.server.store.Get<Kept::Library>().ids, news.id)) ChangeRecordingCount(owner, -1);
}

// Sends one recording to an open library, as page 0.
void SendToOpenLibrary(GameServer& server, int usersn, int id, MEDIA_INFO_MODE mode) {
  Session* reader = server.FindPlayer(usersn);
  // Players who are offline, or whose library is not open, get nothing; FillPage notes the
  // requests that this test relies on.
  if (!reader || !reader->notes.Of<OpenList<Kept::Library>>().MayBeOpen()) return;
  auto news = Message::New<CS_PacketGetMediaInfoRes>();
  news->info = {Opinions::Entry(*reader, id)};
  news->type = news->info[0]->type;
  news->mode = mode;
  reader->SendBatched(*news);
}

// Shows the owner new opinions.
void TellOwner(Session& player, const UploadEvaluated& news) {
  const auto& upload = player.server.store.Get<Kept::Upload>(news.id);
  if (Uploads::IsRecording(upload))
    SendToOpenLibrary(player.server, upload.owner, news.id, MEDIA_INFO_MODE::MEDIA_ME);
}

// Only players found in Players() are told, and a damaged record met for one of them does not keep
// the news from the rest.
void TellFriends(Session& owner, const Uploaded& news) {
  if (!Uploads::IsRecording(owner.server.store.Get<Kept::Upload>(news.id))) return;
  for (Session* player : owner.server.Players())
    SkipIfDamaged(owner.server, [&] {
      if (Relations::Follows(owner.server, player->usersn, owner.usersn))
        SendToOpenLibrary(owner.server, player->usersn, news.id, MEDIA_INFO_MODE::MEDIA_FRIEND);
    });
}

const Handlers kRecordings{
    Answer(Search),     Answer(ListPlayersRecordings), Answer(WithdrawRecording), Answer(SendEntry),
    When(AddToLibrary), When(RemoveFromLibrary),       When(TellOwner),           When(TellFriends)};

}  // namespace

void Recordings::FillPage(Session& reader, const CS_PacketGetMediaInfoReq& request,
                          CS_PacketGetMediaInfoRes& answer) {
  // Marks the library as possibly open, which lets SendToOpenLibrary send later news to this
  // reader.
  reader.notes.Of<OpenList<Kept::Library>>().NoteRequest();
  const auto found = ListRecordings(reader, {request.type, request.mode, request.usersn});
  const std::size_t size = request.mode == MEDIA_INFO_MODE::MEDIA_ME ? kOwnOnAPage : kOnAPage;
  // Pages count from 1, and lower numbers are taken as 1. Page 3 of the library starts at 40; with
  // 45 recordings found it holds 40 to 44, and page 4 stays empty. A damaged entry shortens its
  // page, as the next one does not move up.
  const std::size_t from = static_cast<std::size_t>(std::max(request.pageNo, 1) - 1) * size;
  for (std::size_t i = from; i < std::min(from + size, found.size()); ++i)
    SkipIfDamaged(reader.server, [&] { answer.info.push_back(Opinions::Entry(reader, found[i]->id)); });
}

}  // namespace Server
