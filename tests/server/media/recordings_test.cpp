/*
 * Checks how shared recordings and photos are accepted, listed, found, commented on and deleted.
 * Most tests put uploads straight into the game server through `Share`, without a file transfer,
 * and then read them back as a player's client would, with protocol messages. The outcome depends
 * on what the server already holds: its inhabitants have recordings from the start, which count in
 * the lists. Limits apply per player, per address and per recording, so the tests choose names,
 * addresses and scores with care.
 */
#include "client/protocol/messages/friends.hpp"
#include "client/protocol/messages/media.hpp"
#include "engine/base/log_watch.hpp"
#include "engine/data/checksum.hpp"
#include "engine/http/http.hpp"
#include "server/core/results.hpp"
#include "server/http/http_server.hpp"
#include "server/http/media_service.hpp"
#include "server/media/opinions.hpp"
#include "server/player/relations.hpp"
#include "tests/server/guest.hpp"
#include "tests/server/uploading.hpp"

using namespace Qm;
using enum MEDIA_TYPE;
using enum MEDIA_INFO_MODE;

namespace {

struct SharedRecordings : testing::Test {
  SharedRecordings() { server.notes.Of<Server::UploadSettings>().folder = testing::TempDir(); }

  // The server is declared before the guests because they are built on it; members are destroyed
  // in reverse order, so it also outlives them.
  GameServer server;
  Guest ada{server, "Ada"}, ben{server, "Ben"};

  // Shares a recording; returns its id or the refusal.
  std::pair<int, std::string> Share(Guest& owner, MEDIA_TYPE type, const std::string& song, int goals) {
    // The song's name serves as the file's content too. Its length is therefore the upload's size,
    // and its checksum makes a second upload of the same name a duplicate.
    std::pair<int, std::string> result;
    server.Do([&] {
      Kept::Upload upload;
      upload.type = static_cast<int>(type);
      upload.name = song;
      upload.goals = goals;
      upload.md5 = Md5(song);
      try {
        result.first = AddUpload(*server.FindPlayer(owner.usersn), upload, song);
      } catch (const Server::Uploads::Refused& why) {
        // A refusal is caught inside `Do` and handed back as text, so a test can compare the
        // reason. The id then stays 0.
        result.second = why.what();
      }
    });
    return result;
  }
  std::vector<std::shared_ptr<MEDIA_INFO>> List(Guest& reader, MEDIA_TYPE type, MEDIA_INFO_MODE mode,
                                                int page = 1) {
    return reader
        .Ask<CS_PacketGetMediaInfoRes, CS_PacketGetMediaInfoReq>([&](auto& request) {
          request.usersn = reader.usersn;
          request.type = type;
          request.mode = mode;
          request.pageNo = page;
        })
        ->info;
  }
  // Ada asks here, and unless a test says otherwise she searches among dances.
  std::shared_ptr<CS_PacketSearchMediaRes> Search(const std::string& words, MEDIA_TYPE type = MEDIA_DANCE) {
    return ada.Ask<CS_PacketSearchMediaRes, CS_PacketSearchMediaReq>([&](auto& request) {
      request.content = words;
      request.type = type;
      request.mode = MEDIA_ALL;
    });
  }
  // A value-initialized `ret_error_code` means that the deletion succeeded.
  ret_error_code DeleteShared(Guest& who, int id) {
    return who
        .Ask<CS_PacketMediaTakeOutRes, CS_PacketMediaTakeOutReq>([&](auto& request) { request.mediaid = id; })
        ->res;
  }
};

TEST_F(SharedRecordings, UploadsAreLimitedPerAddressAndByFreeSpace) {
  auto& place = server.notes.Of<Server::UploadSettings>();
  // Ada and Ben share an address that may hold 10 bytes. Her 8 fit, but his 4 would make 12.
  place = {.folder = testing::TempDir(), .ofAnAddress = 10};
  EXPECT_EQ(Share(ada, MEDIA_DANCE, "12345678", 1).second, "");
  EXPECT_EQ(Share(ben, MEDIA_DANCE, "1234", 1).second, "server_media_crowded");
  // No disk has this much space free, so uploads are refused whatever their size. Assigning a new
  // object also sets the address limit back to its default.
  place = {.folder = testing::TempDir(), .leftFree = INT64_MAX};
  int warnings = 0;
  WatchLog([&](LogLevel, std::string_view line) { warnings += line.starts_with("No uploads are taken"); });
  for (int i = 0; i < 3; ++i) EXPECT_EQ(Share(ben, MEDIA_DANCE, "1234", 1).second, "server_media_crowded");
  // The watcher refers to the local `warnings`, so it must be removed before the test returns.
  WatchLog(nullptr);
  // Three uploads were refused, but the log says so once.
  EXPECT_EQ(warnings, 1) << "or nobody would know why";
}

}  // namespace

TEST_F(SharedRecordings, OfInhabitantsExistOnTheFirstDay) {
  const std::string uploads = testing::TempDir() + "no_uploads";
  HttpServer web;
  // The recordings' addresses must lead to a running web server, as each file is downloaded below.
  ServeMedia(web, server, uploads);
  std::set<GAMEMODE> modes;
  int eggs = 0;
  for (auto type : {MEDIA_KTV, MEDIA_DANCE}) {
    const auto all = List(ada, type, MEDIA_ALL);
    EXPECT_GE(all.size(), 2u);
    EXPECT_TRUE(std::ranges::is_sorted(all, std::greater(), [](auto& each) { return each->goals; }));
    for (auto& each : all) {
      modes.insert(each->gamemode);
      EXPECT_GT(each->comments, 2) << each->name;
      EXPECT_GE(each->flowers, 2) << each->name;
      // A recording may have no eggs, so they are added up and checked for all together.
      eggs += each->eggs;
      // Downloads the file and compares its checksum with the listed one, so a recording that is
      // listed can also be played.
      EXPECT_EQ(Md5(HttpStream(HttpRequest::Get(each->url)).ReadAll()), each->md5);
    }
  }
  EXPECT_GT(eggs, 0);
  EXPECT_EQ(modes.size(), 5u) << "four ways to dance, and songs";
  EXPECT_TRUE(List(ada, MEDIA_KTV, MEDIA_ALL, 2).empty());
  EXPECT_EQ(Search("kofi")->info.size(), 1u);
  EXPECT_TRUE(Search("kofi", MEDIA_KTV)->info.empty());
}

TEST_F(SharedRecordings, AreListedFoundAndDeletedOnlyByTheirOwner) {
  const int best = Share(ada, MEDIA_DANCE, "Quiet Stairs", 900000).first;
  const int song = Share(ada, MEDIA_KTV, "Quiet Lamp", 5).first;
  // Another score doesn't make it another recording: the content is the same and is refused.
  EXPECT_EQ(Share(ada, MEDIA_DANCE, "Quiet Stairs", 1).second, "server_media_again");
  EXPECT_EQ(List(ben, MEDIA_DANCE, MEDIA_ALL).at(0)->mediaid, static_cast<std::uint64_t>(best));
  EXPECT_EQ(List(ben, MEDIA_KTV, MEDIA_LASTEST).at(0)->mediaid, static_cast<std::uint64_t>(song));
  // Asked for videos, the server returns dances and songs together.
  EXPECT_EQ(List(ada, MEDIA_VIDEO, MEDIA_ME).size(), 2u);
  // Letter case doesn't matter. The song "Quiet Lamp" also fits, but the search covers dances.
  EXPECT_EQ(Search("QUIET")->info.size(), 1u);

  EXPECT_TRUE(List(ben, MEDIA_VIDEO, MEDIA_LASTFRIEND).empty());
  // From here on Ben sees Ada's uploads among those of his friends; before, the same list was
  // empty.
  server.Do([&] { Server::Relations::AddFollower(server, ben.usersn, ada.usersn); });
  EXPECT_EQ(List(ben, MEDIA_VIDEO, MEDIA_LASTFRIEND).size(), 2u);
  EXPECT_EQ(List(ben, MEDIA_DANCE, MEDIA_FRIEND).size(), 1u);

  EXPECT_NE(DeleteShared(ben, best), ret_error_code{});
  EXPECT_EQ(DeleteShared(ada, best), ret_error_code{});
  // The second deletion finds nothing left to delete and must say so.
  EXPECT_NE(DeleteShared(ada, best), ret_error_code{});
  const auto left = ben.Ask<CS_PacketMediaListRes, CS_PacketMediaListReq>(
      [&](auto& request) { request.usersn = ada.usersn; });
  ASSERT_EQ(left->info.size(), 1u);
  EXPECT_EQ(left->info[0]->name, "Quiet Lamp");

  // Nineteen more songs and "Quiet Lamp" fill Ada's shelf of 20. The clock is moved on before each
  // of them.
  for (int i = 1; i < 20; ++i) {
    Time::Turn(60);
    ASSERT_GT(Share(ada, MEDIA_KTV, Format("Song {0}", i), 0).first, 0);
  }
  EXPECT_EQ(Share(ada, MEDIA_KTV, "One too many", 0).second, "server_media_shelf");
  // Dances are counted apart from songs, so a full shelf of songs doesn't stop this one.
  EXPECT_GT(Share(ada, MEDIA_DANCE, "A dance", 0).first, 0);
  EXPECT_EQ(List(ben, MEDIA_KTV, MEDIA_LASTEST).size(), 20u);
  // A page holds 20. Ada's 20 songs and two by inhabitants make 22, so two are left for the second
  // page.
  EXPECT_EQ(List(ben, MEDIA_KTV, MEDIA_LASTEST, 2).size(), 2u);
}

TEST_F(SharedRecordings, AreSortedByScoreEvenWithManyOfOnePlayer) {
  Guest cleo(server, "Cleo", "10.0.0.1");
  for (int i = 0; i < 15; ++i) {
    Time::Turn(60);
    // Ada's scores, 2000 to 2014, all lie above Cleo's, 1000 to 1007. If a page held back some of
    // Ada's many entries for the next one, a higher score would follow a lower one.
    Share(ada, MEDIA_DANCE, Format("Stairs {0}", i), 2000 + i);
    if (i < 8) Share(cleo, MEDIA_DANCE, Format("Lamp {0}", i), 1000 + i);
  }
  auto all = List(ben, MEDIA_DANCE, MEDIA_ALL);
  // Joins both pages, so that the order is also checked where one ends and the next begins.
  for (auto& one : List(ben, MEDIA_DANCE, MEDIA_ALL, 2)) all.push_back(one);
  EXPECT_GT(all.size(), 20u);
  EXPECT_TRUE(std::ranges::is_sorted(all, std::greater(), [](auto& one) { return one->goals; }));
}

TEST_F(SharedRecordings, OfACrowdAtOneAddressDoNotHideOthers) {
  for (int i = 0; i < 30; ++i) {
    // Thirty players at thirty addresses, so a limit per address doesn't touch them. The guest
    // leaves at the end of the round, but the recording stays.
    Guest one(server, Format("Other{0}", i), Format("10.0.1.{0}", i));
    ASSERT_GT(Share(one, MEDIA_DANCE, "Hers", 100).first, 0);
  }
  Share(ben, MEDIA_DANCE, "Mine", 100000);
  // Sixty players at a single address, all with a higher score than Ben. Sorted by score alone
  // they would fill the first three pages of 20.
  for (int i = 0; i < 60; ++i) {
    Guest one(server, Format("Guest{0}", i), "10.0.0.1");
    ASSERT_GT(Share(one, MEDIA_DANCE, "Buy gold", 999999).first, 0);
  }
  for (auto mode : {MEDIA_ALL, MEDIA_LASTEST}) {
    EXPECT_EQ(std::ranges::count(List(ada, MEDIA_DANCE, mode), "Mine", [](auto& one) { return one->name; }),
              1);
    // The crowd isn't shut out: it still gets half of the second page.
    EXPECT_EQ(
        std::ranges::count(List(ada, MEDIA_DANCE, mode, 2), "Buy gold", [](auto& one) { return one->name; }),
        10)
        << "they may be friends behind one router";
  }
}

TEST_F(SharedRecordings, AViewerOfADeletedRecordingReadsThatItIsGone) {
  auto like = [&](int id) {
    return ben
        .Ask<CS_PacketEvaluateMediaRes, CS_PacketEvaluateMediaReq>(
            [&](auto& request) { request.type = EVALUATE_TYPE::EVALUATE_PRAISE, request.mediaid = id; })
        ->res;
  };
  // A photo and a recording have different reasons, so the viewer reads the right words for
  // either.
  for (auto [type, gone] :
       {std::pair(MEDIA_PHOTO, Server::kPhotoGone), {MEDIA_DANCE, Server::kRecordingGone}}) {
    const int id = Share(ada, type, Format("Stairs {0}", static_cast<int>(type)), 1).first;
    EXPECT_EQ(like(id), ret_error_code{});
    // Deletes it behind Ben's back, as if he still had it open on his screen.
    server.Do([&] { Server::Uploads::Delete(*server.FindPlayer(ada.usersn), id); });
    EXPECT_EQ(like(id), gone);
  }
  const std::int64_t dance = Share(ada, MEDIA_DANCE, "Quiet Stairs", 1).first;
  // A comment's id has the recording's id in its upper 32 bits and the comment's number below. For
  // recording 7 and comment 1 that is 7 * 4294967296 + 1 = 30064771073. `dance` is 64 bits wide so
  // that the shift keeps all of it. Nobody has commented here, so comment 1 doesn't exist.
  const auto comment = ben.Ask<CS_PacketMediaRecordDelRes, CS_PacketMediaRecordDelReq>(
      [&](auto& request) { request.id = dance << 32 | 1; });
  EXPECT_EQ(comment->res, Server::kCommentGone);
}

TEST_F(SharedRecordings, NewCommentsReplaceThoseOfTheMostFrequentWriter) {
  constexpr int kLimit = 2000;
  const int dance = Share(ada, MEDIA_DANCE, "Quiet Stairs", 1).first;
  auto comment = [&](Guest& who) {
    who.Send<CS_PacketEvaluateMediaReq>([&](auto& request) {
      request.type = EVALUATE_TYPE::EVALUATE_COMMENT;
      request.mediaid = dance;
      request.content = "Lovely!";
    });
  };
  comment(ada);
  // Returns a reference, so that changes reach the store itself; it is therefore called inside
  // `Do`.
  auto records = [&]() -> auto& { return server.store.Get<Kept::Opinions>(dance).records; };
  server.Do([&] {
    for (int i = 0; i < kLimit - 1; ++i) {
      // Copies Ada's comment into an object of its own. Sharing the pointer would make the next
      // line change her comment as well.
      records().push_back(std::make_shared<MediaComment>(*records().front()));
      records().back()->usersn = ben.usersn;
    }
  });
  // Ada has one comment and Ben 1999, which is the limit. His next one pushes out one of his own,
  // and Ada's stays although it is the oldest.
  comment(ben);
  server.Do([&] { EXPECT_EQ(records().front()->usersn, ada.usersn); });
  // With a score of 1 the dance is last in the list.
  EXPECT_EQ(List(ben, MEDIA_DANCE, MEDIA_ALL).back()->comments, kLimit);
}

TEST_F(SharedRecordings, CommentsOfABlockedPlayerShowOnlyUnderOwnUploads) {
  Guest cleo(server, "Cleo");
  auto words = [&](int id) {
    const auto list = ada.Ask<CS_PacketMediaRecordRes, CS_PacketMediaRecordReq>([&](auto& request) {
      request.type = MEDIA_RECORD_TYPE::MEDIA_RECORD_COMMENT;
      request.media_id = id;
      request.pageno = 1;
    });
    const auto photo = ada.Ask<CS_PacketMediaGetByIDRes, CS_PacketMediaGetByIDReq>(
        [&](auto& request) { request.mediaid = id; });
    // The number shown with the upload must match the comments the reader can actually open, also
    // after some are hidden.
    EXPECT_EQ(photo->info->comments, std::ssize(list->info));
    return list->info.size();
  };
  const int hers = Share(ada, MEDIA_PHOTO, "Stairs", 1).first,
            others = Share(cleo, MEDIA_PHOTO, "Sea", 1).first;
  for (int id : {hers, others})
    for (Guest* who : {&ben, &cleo})
      who->Send<CS_PacketEvaluateMediaReq>([&](auto& request) {
        request.type = EVALUATE_TYPE::EVALUATE_COMMENT, request.mediaid = id, request.content = "Hm";
      });
  // Blocks Ben after he has written, so the comments are hidden when they are read and not when
  // they are sent.
  ada.Send<CS_PacketBlackListAddReq>([&](auto& request) { request.usersn = ben.usersn; });
  EXPECT_EQ(words(hers), 2u) << "she may delete them";
  EXPECT_EQ(words(others), 1u);
}
