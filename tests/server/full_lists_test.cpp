// Tests that every full list fits a message, even with texts of maximum length.
#include <gtest/gtest.h>

#include "client/protocol/messages/account.hpp"
#include "client/protocol/messages/couples.hpp"
#include "client/protocol/messages/friends.hpp"
#include "client/protocol/messages/invitations.hpp"
#include "client/protocol/messages/lobby.hpp"
#include "client/protocol/messages/mail.hpp"
#include "client/protocol/messages/media.hpp"
#include "server/couples/couples_kept.hpp"
#include "server/media/uploads.hpp"
#include "server/player/mail.hpp"
#include "server/player/news.hpp"
#include "tests/server/guest.hpp"
#include "tests/server/handler_replacement.hpp"

namespace {

using namespace Qm;
using enum ret_error_code;

// The character takes three bytes in UTF-8, so WideText(200) has 600 bytes. A message is measured
// in bytes, which makes such texts much longer than Latin ones with the same number of characters.
std::string WideText(int count) {
  std::string text;
  for (int i = 0; i < count; ++i) text += "鼓";
  return text;
}

// A town of 200 people with long names, places and picture addresses, and Ada, who asks for the
// lists.
struct FullLists : testing::Test {
  static constexpr int kPeople = 200, kRose = 25001;
  static inline const std::string kDigest = std::string(32, 'f');

  FullLists() {
    // Counting from 100 to 299 keeps the numbers at three digits, so each name is unique and has 9
    // + 3 = 12 characters.
    for (int i = 0; i < kPeople; ++i) people.emplace_back(server, WideText(9) + std::to_string(100 + i));
    server.Do([&] {
      for (auto& one : people) {
        auto& base = Server::Players::Base(server, one.usersn);
        base.location = WideText(40);
        base.headurl = "http://255.255.255.255:65535/media/files/100000-" + kDigest;
        base.headmd5 = kDigest;
      }
    });
  }
  // Asks for a list. An answer that is too long logs an error, which fails the test.
  template <class Reply, class Request>
  std::shared_ptr<Reply> Ask(std::function<void(Request&)> fill = nullptr) {
    return ada.Ask<Reply, Request>(fill);
  }

  // Declared before the guests, so that it is destroyed after them.
  GameServer server;
  Guest ada{server, "Ada"};
  // A deque does not move its elements when it grows at the end, so each guest stays where it was
  // created.
  std::deque<Guest> people;
};

}  // namespace

TEST_F(FullLists, OfFriendsLettersWishesAndPhotosFitIntoAMessage) {
  auto rose = std::make_shared<ShopBatch>();
  // The shop's id for one rose is made from the item's code: 25001 * 10 + 1 = 250011.
  rose->shopid = {kRose * 10 + 1};
  rose->buycnt = {1};
  for (auto& one : people) {
    ada.Send<CS_PacketFriendAddReq>([&](auto& request) { request.usersn = one.usersn; });
    one.Send<CS_PacketCoupleConfessionReq>(
        [&](auto& request) { request.targetsn = ada.usersn, request.content = WideText(200); });
    one.Send<CS_PacketItemWishReq>([&](auto& request) {
      request.shopbatch = rose;
      // The JSON around the address has 29 characters before it and 2 after it, so the title has
      // 29 + 470 + 2 = 501.
      request.title = R"({"md5":"1","time":"3","url":")" + std::string(470, 'u') + "\"}";
    });
  }
  server.Do([&] {
    Kept::Upload photo;
    photo.type = static_cast<int>(MEDIA_TYPE::MEDIA_PHOTO);
    photo.name = WideText(64);
    photo.md5 = kDigest;
    // The album below must answer with 100 of these 490 photos, so the rest has to be left out
    // without an error.
    for (int i = 0; i < 490; ++i) Server::Uploads::AddBundled(*server.FindPlayer(people[0].usersn), photo);
    auto head = Server::Mail::MakeLetterHead(server, people[0].usersn, NOTE_TYPE::NOTE_TYPE_COUPLE_REFUSE);
    head.titile = WideText(200);
    for (int i = 0; i < 100; ++i) Server::Mail::Send(server, ada.usersn, head, "");
  });
  EXPECT_EQ((Ask<CS_PacketFriendListRes, CS_PacketFriendListReq>()->info.size()), 200u);
  EXPECT_EQ((Ask<CS_PacketFriendQuestInfoRes, CS_PacketFriendQuestInfoReq>()->friendinfo.size()), 201u);
  EXPECT_GE((Ask<CS_PacketUserlistRes, CS_PacketUserlistReq>()->userinfo.size()), 200u);
  // Two hundred people confessed and wished, but these entries carry the longest texts. The lists
  // may therefore be shortened, and only a minimum is required.
  EXPECT_GE((Ask<CS_PacketCoupleConfessListRes, CS_PacketCoupleConfessListReq>()->confessinfo.size()), 50u);
  EXPECT_GE((Ask<CS_PacketItemWishInfoRes, CS_PacketItemWishInfoReq>()->wishfriendinfo.size()), 30u);
  EXPECT_EQ((Ask<CS_PacketNoteListRes, CS_PacketNoteListReq>()->notelist.size()), 100u);
  const auto news = Ask<CS_PacketMessageBoxRes, CS_PacketMessageBoxReq>()->messagebox;
  EXPECT_EQ(news.size(), 50u);
  EXPECT_EQ(news.front()->usersn, people.back().usersn) << "the newest";
  // The news is dated 86,400 seconds back, one day, so it comes last in a list that begins with
  // the newest. It must still be among the 50 shown, although the others have later dates: what is
  // kept depends on when news arrives, and the order on its date.
  server.Do([&] { Server::News::Tell(server, ada.usersn, 23001, 0, "Run out", Server::Now() - 86400); });
  EXPECT_EQ((Ask<CS_PacketMessageBoxRes, CS_PacketMessageBoxReq>()->messagebox.back()->content), "Run out")
      << "it has just come to light";
  auto album = Ask<CS_PacketGetMediaInfoRes, CS_PacketGetMediaInfoReq>([&](auto& request) {
    request.usersn = people[0].usersn;
    request.type = MEDIA_TYPE::MEDIA_PHOTO;
  });
  EXPECT_EQ(album->info.size(), 100u);
}

TEST_F(FullLists, OfLettersFromBeforeTheLimitShowTheLatest) {
  server.Do([&] {
    // Writes the letters straight into the store, past the handler for confessions, so that the
    // list can be longer than that handler would let it become.
    for (int i = 0; i < 100; ++i) {
      // emplace_back returns the new pointer in the list, so `letter` is the kept object itself
      // and the assignments below change the store.
      auto& letter = *server.store.Get<Kept::Love>(ada.usersn)
                          .letters.emplace_back(std::make_shared<Kept::LoveLetter>());
      letter.from = people[static_cast<std::size_t>(i)].usersn;
      letter.date = Server::Now();
    }
  });
  auto latest = [&] {
    return Ask<CS_PacketCoupleConfessListRes, CS_PacketCoupleConfessListReq>()->confessinfo.back()->usersn;
  };
  // The loop ends with i = 99, so that person's letter is the latest until person 150 writes
  // through the normal request.
  EXPECT_EQ(latest(), people[99].usersn);
  people[150].Send<CS_PacketCoupleConfessionReq>(
      [&](auto& request) { request.targetsn = ada.usersn, request.content = "Hello"; });
  EXPECT_EQ(latest(), people[150].usersn);
}

TEST_F(FullLists, ATooLongAnswerIsReplacedByAnErrorCode) {
  // Captured by reference, so that raising it changes the next answer. The names alone take 2000 *
  // 12 * 3 = 72,000 bytes.
  int friends = 2000;
  const HandlerReplacement<CS_PacketFriendListReq> tooLong(server, [&](Session& player, const auto&) {
    player.Send<CS_PacketFriendListRes>([&](auto& answer) {
      answer.myfan_cnt = 7;
      for (int i = 0; i < friends; ++i)
        answer.info.emplace_back(std::make_shared<FriendInfo>())->name = WideText(12);
    });
  });
  auto answer = Ask<CS_PacketFriendListRes, CS_PacketFriendListReq>();
  // The replacement keeps the type of the answer and plain fields such as myfan_cnt, but its list
  // is empty and its result tells of the failure.
  EXPECT_EQ(answer->res, ERROR_OPERATE_FAILED);
  EXPECT_TRUE(answer->info.empty());
  EXPECT_EQ(answer->myfan_cnt, 7);
  // With 2001 friends the answer has another length than before, and still no second error may be
  // logged.
  ++friends;
  Ask<CS_PacketFriendListRes, CS_PacketFriendListReq>();
  EXPECT_EQ(UnexpectedErrors().size(), 1u) << "who can cause it can do so without end";
  // Stands after the count, which looks at the errors that are not yet expected.
  ExpectErrors("CS_PacketFriendListRes is too long");
}
