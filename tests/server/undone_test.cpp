// Tests that undone actions leave no trace: both players see the same lists as before.
#include "client/protocol/messages/account.hpp"
#include "client/protocol/messages/blessings.hpp"
#include "client/protocol/messages/couples.hpp"
#include "client/protocol/messages/friends.hpp"
#include "client/protocol/messages/guilds.hpp"
#include "client/protocol/messages/mail.hpp"
#include "client/protocol/messages/media.hpp"
#include "client/protocol/messages/shop.hpp"
#include "server/couples/couples.hpp"
#include "server/guilds/guilds.hpp"
#include "server/player/relations.hpp"
#include "tests/server/rooms/hall.hpp"
#include "tests/server/uploading.hpp"

namespace {

using namespace Qm;
using namespace Server;

// The deeds and undos in kCases are plain functions without captures, so whatever one half must
// tell the other passes through this fixture's members. Uploads go to the test's temporary folder.
struct Undone : Hall {
  Undone() { server.notes.Of<UploadSettings>().folder = testing::TempDir(); }

  template <class Request>
  static void SendAboutPlayer(Guest& who, int usersn) {
    who.Send<Request>([&](auto& request) { request.usersn = usersn; });
  }
  // The name also serves as the file's md5 and its contents, so uploads that must count as
  // different files need different names. AddUpload has to run within a server job, hence the Do
  // around it.
  int Share(Guest& owner, const char* name, MEDIA_TYPE type = MEDIA_TYPE::MEDIA_PHOTO) {
    int id = 0;
    server.Do([&] {
      Kept::Upload upload;
      upload.type = static_cast<int>(type);
      upload.name = upload.md5 = name;
      id = AddUpload(*server.FindPlayer(owner.usersn), upload, name);
    });
    return id;
  }
  void Delete(Guest& owner, int upload) {
    server.Do([&] { Uploads::Delete(*server.FindPlayer(owner.usersn), upload); });
  }
  void Comment(Guest& who, int upload, const char* words) {
    who.Send<CS_PacketEvaluateMediaReq>([&](auto& request) {
      request.type = EVALUATE_TYPE::EVALUATE_COMMENT;
      request.mediaid = static_cast<std::uint64_t>(upload);
      request.content = words;
    });
  }
  void DropComment(Guest& who, int upload) {  // deletes the upload's latest comment
    // The client names a comment by its id, which only the record list tells, so the list is
    // fetched first and its first entry taken as the latest. Who deletes may be the comment's
    // author or the owner of the upload.
    const auto all = who.Ask<CS_PacketMediaRecordRes, CS_PacketMediaRecordReq>([&](auto& request) {
      request.type = MEDIA_RECORD_TYPE::MEDIA_RECORD_COMMENT;
      request.media_id = static_cast<std::uint64_t>(upload);
    });
    who.Send<CS_PacketMediaRecordDelReq>([&](auto& request) { request.id = all->info.at(0)->id; });
  }

  using Lists = std::map<std::string, std::string>;
  // Keeps the whole encoded reply under the name of its message, so a change in any encoded field
  // makes two snapshots differ, not just a longer or shorter list.
  template <class Reply, class Request>
  static void Read(Lists& lists, Guest& who) {
    lists[Reply::Table().name] = who.Ask<Reply, Request>()->Encode();
  }
  static Lists Read(Guest& who) {
    Lists lists;
    Read<CS_PacketFriendListRes, CS_PacketFriendListReq>(lists, who);
    Read<CS_PacketFanInfoRes, CS_PacketFanInfoReq>(lists, who);
    Read<CS_PacketBlackListRes, CS_PacketBlackListReq>(lists, who);
    Read<CS_PacketMessageBoxRes, CS_PacketMessageBoxReq>(lists, who);
    Read<CS_PacketNoteListRes, CS_PacketNoteListReq>(lists, who);
    Read<CS_PacketGuildMyInfoRes, CS_PacketGuildMyInfoReq>(lists, who);
    Read<CS_PacketGuildMyAppListRes, CS_PacketGuildMyAppListReq>(lists, who);
    Read<CS_PacketBlessInfoRes, CS_PacketBlessInfoReq>(lists, who);
    Read<CS_PacketItemWishInfoRes, CS_PacketItemWishInfoReq>(lists, who);
    // The three red points share one reply type. They are stored under the name of the point,
    // since under the name of the message each would overwrite the one before.
    for (auto dot : {REDPOINT::REDPOINT_NOTE, REDPOINT::REDPOINT_GUILD, REDPOINT::REDPOINT_INVITE})
      lists[NameOf(dot)] =
          who.Ask<CS_PacketRedPointRes, CS_PacketRedPointReq>([&](auto& request) { request.point = dot; })
              ->Encode();
    return lists;
  }

  // The test sets all three before the first case. Deeds that share an upload of their own replace
  // photo, and their undo relies on that new id. The guild and the couple stay the same
  // throughout.
  int photo = 0, guild = 0, couple = 0;
};

struct Case {
  const char* what;
  void (*deed)(Undone&);
  void (*undo)(Undone&);
};

// The cases run in this order on one server, so a trace left by one is part of the next one's
// starting point. The two cases that comment on the test's first photo must come before those that
// replace it.
const Case kCases[] = {
    {"following", [](Undone& t) { t.SendAboutPlayer<CS_PacketFriendAddReq>(t.ben, t.ada.usersn); },
     [](Undone& t) { t.SendAboutPlayer<CS_PacketFriendDelReq>(t.ben, t.ada.usersn); }},
    {"blocking", [](Undone& t) { t.SendAboutPlayer<CS_PacketBlackListAddReq>(t.ben, t.ada.usersn); },
     [](Undone& t) { t.SendAboutPlayer<CS_PacketBlackListDelReq>(t.ben, t.ada.usersn); }},
    {"a comment", [](Undone& t) { t.Comment(t.ben, t.photo, "Hello"); },
     [](Undone& t) { t.DropComment(t.ben, t.photo); }},
    {"a comment that its reader deletes", [](Undone& t) { t.Comment(t.ben, t.photo, "Boo"); },
     [](Undone& t) { t.DropComment(t.ada, t.photo); }},
    {"a comment on a dance, and the dance",
     [](Undone& t) {
       t.photo = t.Share(t.ada, "dance", MEDIA_TYPE::MEDIA_DANCE);
       // Two comments, so that one remains when the undo drops the other.
       for (int time = 0; time < 2; ++time) t.Comment(t.ben, t.photo, "Hello");
     },
     [](Undone& t) {
       // With one of two comments gone, Ada's news must still begin with a line about Ben. Only
       // then does deleting the dance take away the remaining comment and its news.
       t.DropComment(t.ben, t.photo);
       const auto news = t.ada.Ask<CS_PacketMessageBoxRes, CS_PacketMessageBoxReq>()->messagebox;
       EXPECT_EQ(news.at(0)->usersn, t.ben.usersn) << "he has said more";
       t.Delete(t.ada, t.photo);
     }},
    {"a photo among friends",
     [](Undone& t) {
       // Friendship here means following in both directions, so both links are made before the
       // photo is shared.
       t.server.Do([&] {
         Relations::AddFollower(t.server, t.ada.usersn, t.ben.usersn);
         Relations::AddFollower(t.server, t.ben.usersn, t.ada.usersn);
       });
       t.photo = t.Share(t.ada, "another");
       t.Comment(t.ben, t.photo, "Fine!");
     },
     [](Undone& t) {
       t.Delete(t.ada, t.photo);
       t.server.Do([&] { Relations::UnfollowBoth(t.server, t.ada.usersn, t.ben.usersn); });
     }},
    {"a photo of one who is a friend no longer",
     [](Undone& t) {
       // Ada follows Ben, then Ben follows Ada. The first pair is spelled out because the compiler
       // deduces the element type from it, which lets the second be plain braces.
       for (auto [fan, star] : {std::pair(&t.ada, &t.ben), {&t.ben, &t.ada}})
         t.SendAboutPlayer<CS_PacketFriendAddReq>(*fan, star->usersn);
       t.photo = t.Share(t.ada, "a third");
     },
     [](Undone& t) {
       // The photo is not deleted here. Blocking has to end the friendship and take the photo's
       // news with it, and lifting the block must bring neither back.
       t.SendAboutPlayer<CS_PacketBlackListAddReq>(t.ben, t.ada.usersn);
       t.SendAboutPlayer<CS_PacketBlackListDelReq>(t.ben, t.ada.usersn);
     }},
    {"an application to a guild",
     [](Undone& t) { t.ben.Send<CS_PacketGuildAppReq>([&](auto& request) { request.guildid = t.guild; }); },
     [](Undone& t) {
       t.ben.Send<CS_PacketGuildCancelMyAppListReq>([&](auto& request) { request.guildid = t.guild; });
     }},
    {"a blessing",
     [](Undone& t) {
       t.ben.Send<CS_PacketBlessReq>(
           [&](auto& request) { request.coupleid = t.couple, request.content = "Joy!"; });
     },
     [](Undone& t) {
       // Ben wrote the blessing, but Ada, as one of the couple, deletes it. She learns its id from
       // her own list. The request takes a list of ids, hence the braces.
       const auto all = t.ada.Ask<CS_PacketBlessInfoRes, CS_PacketBlessInfoReq>()->blessinfo;
       t.ada.Send<CS_PacketBlessDelReq>([&](auto& request) { request.id = {all.at(0)->id}; });
     }},
    {"a wish",
     [](Undone& t) {
       constexpr int kRoses = 250011;
       t.ada.Send<CS_PacketItemWishReq>([](auto& request) {
         request.shopbatch = std::make_shared<ShopBatch>();
         request.shopbatch->shopid = {kRoses};
         request.shopbatch->buycnt = {1};
       });
     },
     [](Undone& t) {
       // The reply carries two lists: wishmyinfo has the asker's own wishes, while wishinfo is the
       // common pool.
       const auto own = t.ada.Ask<CS_PacketItemWishInfoRes, CS_PacketItemWishInfoReq>()->wishmyinfo;
       t.ada.Send<CS_PacketItemWishDelReq>([&](auto& request) { request.id = own.at(0)->id; });
     }},
};

}  // namespace

// Each case is read three times: before, after the deed and after the undo. The middle reading
// must differ from the first, or a deed that the server refused would pass as perfectly undone.
TEST_F(Undone, ActionsLeaveNoTraceInAnyList) {
  photo = Share(ada, "photo");
  server.Do([&] {
    for (Guest* each : {&ada, &ben}) {
      Players::Base(server, each->usersn).level = 20;
      Wallet::Give(server, each->usersn, MONEYTYPE::GCASH, 10'000);
    }
    // Ada is in the couple and owns the guild, while Ben belongs to neither. That lets him bless
    // the one and apply to the other.
    couple = Couples::Join(server, ada.usersn, cleo.usersn, "Ours");
    guild = Guilds::Found(server, ada.usersn, "Ours", "", 0);
  });
  for (Guest* each : {&ada, &ben}) Read(*each);  // the first request brings a welcome message
  for (auto& one : kCases) {
    const std::array before{Read(ada), Read(ben)};
    one.deed(*this);
    EXPECT_NE((std::array{Read(ada), Read(ben)}), before) << one.what << " shows";
    one.undo(*this);
    const std::array after{Read(ada), Read(ben)};
    // Comparing list by list lets a failure name the list and the player. EXPECT_TRUE with ==
    // keeps the encoded bytes out of the output.
    for (std::size_t i = 0; i < after.size(); ++i)
      for (auto& [list, text] : after[i])
        EXPECT_TRUE(text == before[i].at(list))
            << one.what << ", in " << list << " of " << (i ? "ben" : "ada");
  }
}

// Ben shares one photo and Cleo then 600, yet Ada's news must have one line for each friend, with
// the latest first. Deleting Ben's only photo removes his line. Deleting Cleo's last one leaves
// hers, since 599 others remain.
TEST_F(Undone, ADeletedPhotoDisappearsFromFriendsNews) {
  int last = 0;
  server.Do([&] {
    for (Guest* each : {&ben, &cleo}) {
      Relations::AddFollower(server, ada.usersn, each->usersn);
      Relations::AddFollower(server, each->usersn, ada.usersn);
    }
  });
  photo = Share(ben, "photo");
  server.Do([&] {
    Kept::Upload upload;
    upload.type = static_cast<int>(MEDIA_TYPE::MEDIA_PHOTO);
    for (int i = 0; i < 600; ++i) last = Uploads::AddBundled(*server.FindPlayer(cleo.usersn), upload);
  });
  auto friends = [&] {
    std::vector<int> named;
    const auto news = ada.Ask<CS_PacketMessageBoxRes, CS_PacketMessageBoxReq>();
    for (auto& line : news->messagebox)
      if (line->type == MessageType::MessageType_Friend_photo) named.push_back(line->usersn);
    return named;
  };
  EXPECT_EQ(friends(), (std::vector{cleo.usersn, ben.usersn}));
  Delete(ben, photo);
  Delete(cleo, last);
  EXPECT_EQ(friends(), std::vector{cleo.usersn});
}
