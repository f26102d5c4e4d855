/*
 * Damages stored records and checks that a server started on them keeps the bytes, logs the error
 * and goes on for everybody else. A test first lets one server write the records and ends its
 * scope to stop it, then changes the database file through SQLite and starts another server on the
 * same file. Errors are announced with ExpectErrors before the damaged record is read. Where a
 * test goes through several records, it repairs one before damaging the next, so a failure belongs
 * to a single record.
 */
#include "server/core/damaged_record.hpp"

#include <gtest/gtest.h>
#include <sqlite3.h>

#include "client/protocol/messages/account.hpp"
#include "client/protocol/messages/blessings.hpp"
#include "client/protocol/messages/couples.hpp"
#include "client/protocol/messages/friends.hpp"
#include "client/protocol/messages/guild_battles.hpp"
#include "client/protocol/messages/guilds.hpp"
#include "client/protocol/messages/invitations.hpp"
#include "client/protocol/messages/lobby.hpp"
#include "client/protocol/messages/login.hpp"
#include "client/protocol/messages/mail.hpp"
#include "client/protocol/messages/media.hpp"
#include "client/protocol/messages/offers.hpp"
#include "client/protocol/messages/quests.hpp"
#include "client/protocol/messages/shop.hpp"
#include "engine/device/device.hpp"
#include "server/core/days.hpp"
#include "server/couples/couples.hpp"
#include "server/couples/couples_kept.hpp"
#include "server/guilds/battle/battles.hpp"
#include "server/guilds/guilds.hpp"
#include "server/media/opinions_kept.hpp"
#include "server/player/bag_kept.hpp"
#include "server/player/mail.hpp"
#include "server/player/news_kept.hpp"
#include "server/player/players.hpp"
#include "server/player/relations_kept.hpp"
#include "server/shop/till.hpp"
#include "server/social/social_kept.hpp"
#include "server/tasks/deeds.hpp"
#include "server/tasks/deeds_kept.hpp"
#include "server/town/inhabitants.hpp"
#include "tests/errors.hpp"
#include "tests/server/guest.hpp"
#include "tests/server/raw_connection.hpp"
#include "tests/server/uploading.hpp"

namespace {

using namespace Qm;
using namespace Server;
using enum ret_error_code;

struct DamagedRecords : testing::Test {
  // Creates the character over a plain connection, where the first entry finds none yet. Later
  // servers on the same file let EnterAsGuest in as this character, and usersn names her records
  // for Damage.
  void MakeJuno(GameServer& server) {
    RawConnection line(server.Port());
    EXPECT_EQ(line.EnterAsGuest(), ERROR_ENTERGAME_NO_CHAR);
    line.Ask<CS_PacketCreateCharRes, CS_PacketCreateCharReq>([](auto& request) {
      request.nick = "Juno";
      request.gender = GENDER::GENDER_FEMALE;
      request.defaultavatar = {20403, 20762};
    });
    server.Do([&] { usersn = Players::Find(server, "Juno"); });
  }
  // Appends a byte that makes the record unreadable, or removes that byte. Only while no server runs.
  void Damage(const char* kind, bool isDamaged = true) { Damage(kind, usersn, isDamaged); }
  void Damage(const char* kind, int number, bool isDamaged) {
    // Damage and repair are exact opposites: 12 bytes become 13 and then the same 12 again. This
    // lets a test tell whether a server has overwritten the record in between.
    Write(kind, number, isDamaged ? "bytes || x'ff'" : "substr(bytes, 1, length(bytes) - 1)");
  }
  // Takes an SQL expression for bytes, not a value, so it can refer to the column's present
  // content. The cast is needed because joining with || gives text in SQLite.
  void Write(const char* kind, int number, const char* bytes) {
    sqlite3* store = nullptr;
    sqlite3_open(file.c_str(), &store);
    const std::string sql =
        Format("UPDATE records SET bytes = CAST({0} AS BLOB) WHERE kind = '{1}' AND number = {2}", bytes,
               kind, number);
    EXPECT_EQ(sqlite3_exec(store, sql.c_str(), nullptr, nullptr, nullptr), SQLITE_OK);
    // A kind or number without a record would update nothing, and the test would then pass on
    // undamaged data.
    EXPECT_EQ(sqlite3_total_changes(store), 1);
    sqlite3_close(store);
  }
  const std::string file = Device::persistentPath + "/damaged.db";
  const char *mailbox = Kept::Mailbox::Table().name, *character = Kept::Character::Table().name;
  int usersn = 0;
};

}  // namespace

TEST_F(DamagedRecords, AreKeptReportedToTheirOwnerAndLogged) {
  {
    GameServer server({.database = file});
    MakeJuno(server);
    // Gives the mailbox a value that can be recognised after the repair, at the end of the test.
    server.Do([&] { server.store.Get<Kept::Mailbox>(usersn).last = 7; });
  }
  ExpectErrors(Format("{0} {1}", mailbox, usersn), Format("{0} {1}", character, usersn));
  Damage(mailbox);
  {
    GameServer server({.database = file});
    RawConnection line(server.Port());
    EXPECT_EQ(line.EnterAsGuest(), ERROR_NONE);
    // An unreadable mailbox does not prevent the login. The request that needs it brings the owner
    // a notice, and the connection still answers the ping after that.
    line.SendRequest<CS_PacketNoteListReq>();
    const auto notice = line.Hear<CS_PacketSystemNoticeRes>();
    EXPECT_TRUE(notice && !notice->notice.empty());
    EXPECT_TRUE((line.Ask<CS_PacketLoginPingRes, CS_PacketLoginPingReq>())) << "all else goes on";
  }
  // The mailbox is still damaged, but now the character cannot be read either, and this refuses
  // the login itself.
  Damage(character);
  {
    GameServer server({.database = file});
    RawConnection line(server.Port());
    EXPECT_EQ(line.EnterAsGuest(), kCannotBeRead);
    Guest ada(server, "Ada"), ben(server, "Ben");
    // Ada follows Juno and Ben. Her list leaves out the unreadable Juno and still shows Ben, hence
    // a size of 1.
    server.Do([&] { server.store.Get<Kept::Friends>(ada.usersn).follows = {usersn, ben.usersn}; });
    EXPECT_EQ((ada.Ask<CS_PacketFriendListRes, CS_PacketFriendListReq>()->info.size()), 1u);
  }
  for (auto* kind : {mailbox, character}) Damage(kind, false);
  GameServer server({.database = file});
  RawConnection line(server.Port());
  EXPECT_EQ(line.EnterAsGuest(), ERROR_NONE);
  server.Do([&] {
    // With the extra bytes removed, the old values are back, so neither server replaced the
    // records with new ones.
    EXPECT_EQ(server.store.Get<Kept::Mailbox>(usersn).last, 7);
    EXPECT_EQ(Players::Base(server, usersn).nick, "Juno");
  });
}

TEST_F(DamagedRecords, AreNotReplacedWhenEmpty) {
  {
    GameServer server({.database = file});
    MakeJuno(server);
  }
  // A record without bytes has to count as unreadable too. If it passed for a missing character,
  // the login would answer as it does to a new guest, and a new character could take its place.
  Write(character, usersn, "''");
  ExpectErrors(Format("{0} {1}", character, usersn));
  GameServer server({.database = file});
  EXPECT_EQ(RawConnection(server.Port()).EnterAsGuest(), kCannotBeRead);
}

TEST_F(DamagedRecords, DoNotAffectOtherPlayers) {
  ExpectErrors("cannot be read");
  constexpr int kCap = 20880;
  int ben = 0, guild = 0, couple = 0, neighbour = 0;
  {
    GameServer server({.database = file});
    MakeJuno(server);
    Guest friendOfHers(server, "Ben");
    ben = friendOfHers.usersn;
    // Ties Juno to Ben by guild, couple and friendship, so that her requests can come across his
    // records as well as her own.
    server.Do([&] {
      neighbour = Inhabitants::All(server)[3]->usersn;
      guild = Guilds::Found(server, ben, "Mice", "");
      Guilds::AddMember(server, guild, usersn);
      couple = Couples::Join(server, usersn, ben, "Us");
      server.store.Get<Kept::Friends>(ben).follows = {usersn};
    });
    friendOfHers.Send<CS_PacketUserlistReq>();  // requesting the player list enters the square
  }
  const std::pair<const char*, int> cases[] = {
      {character, ben},
      {character, neighbour},
      {Kept::Bag::Table().name, ben},
      {Kept::Friends::Table().name, ben},
      {Kept::Membership::Table().name, ben},
      {Kept::Guild::Table().name, guild},
      {Kept::Couple::Table().name, couple},
      {Kept::Love::Table().name, usersn},
      {mailbox, usersn},
      {Kept::RankingWeek::Table().name, 0},
  };
  // One record is unreadable in each pass. Juno has to get in, see the player list, change her
  // clothes and share a dance, whichever record it is.
  for (auto& [kind, number] : cases) {
    Damage(kind, number, true);
    {
      GameServer server({.database = file});
      // Ben is let in first, so that his damaged record is already in use when Juno arrives.
      server.Do([&] { server.Admit(ben); });
      RawConnection line(server.Port());
      EXPECT_EQ(line.EnterAsGuest(), ERROR_NONE) << kind;
      EXPECT_FALSE((line.Ask<CS_PacketUserlistRes, CS_PacketUserlistReq>()->userinfo.empty())) << kind;
      auto takeOff = [](auto& request) { request.itemcode = kCap; };
      EXPECT_EQ((line.Ask<CS_PacketItemEquipRes, CS_PacketItemEquipReq>(takeOff)->res), ERROR_NONE) << kind;
      const auto share = [&] {
        server.notes.Of<UploadSettings>().folder = Device::persistentPath;
        Kept::Upload dance;
        dance.type = static_cast<int>(MEDIA_TYPE::MEDIA_DANCE);
        // All passes use the same database, so kind and number make the checksum different each
        // time; otherwise a later upload would equal an earlier one.
        dance.name = "Song", dance.md5 = Format("{0} {1}", kind, number);
        AddUpload(*server.FindPlayer(usersn), dance, kind);
      };
      EXPECT_TRUE(server.Do(share)) << kind;
    }
    Damage(kind, number, false);
  }
}

TEST_F(DamagedRecords, OfDeedsDoNotBlockAGroupPurchase) {
  {
    GameServer server({.database = file});
    MakeJuno(server);
    // Counting one dance creates the record, as Damage needs one that exists.
    server.Do([&] { Deeds::Count(server, usersn, Deed::Dance); });
  }
  const char* deeds = Kept::Deeds::Table().name;
  ExpectErrors(Format("{0} {1}", deeds, usersn));
  Damage(deeds);
  GameServer server({.database = file});
  Guest ada(server, "Ada");
  const auto group = ada.Ask<CS_PacketShopZhekouInfoRes, CS_PacketShopZhekouInfoReq>()->shopinfo.at(2);
  server.Do([&] {
    // Juno is given the price and buys through a session on the server, without a connection of
    // her own. Her unreadable deeds must not keep the purchase from being completed.
    Wallet::Give(server, usersn, group->moneytype, group->moneycost);
    server.Admit(usersn).Ask<CS_PacketShopZhekouBuyReq>(0, [&](auto& request) { request.id = group->id; });
  });
  for (int second = 0; second < 90; ++second) {  // until inhabitants have joined the purchase
    Time::Turn(1);
    server.Do([] {});
  }
  server.Do([&] { EXPECT_TRUE(Till::OwnsOrExpects(server, usersn, group->itemcode)); });
}

// Juno and Ada join the same group purchase, and the server is restarted before it is complete.
// Juno's letters cannot be read by then, and Ada must still get what she paid for.
TEST_F(DamagedRecords, OfLettersDoNotBlockOtherGroupBuyers) {
  int ada = 0, thing = 0;
  {
    GameServer server({.database = file});
    MakeJuno(server);
    Guest guest(server, "Ada");
    const auto group = guest.Ask<CS_PacketShopZhekouInfoRes, CS_PacketShopZhekouInfoReq>()->shopinfo.at(2);
    ada = guest.usersn, thing = group->itemcode;
    server.Do([&] {
      // Changing the mailbox makes sure that there is a record to damage later.
      server.store.Get<Kept::Mailbox>(usersn).last = 7;
      for (int buyer : {usersn, ada}) Wallet::Give(server, buyer, group->moneytype, group->moneycost);
      server.Admit(usersn).Ask<CS_PacketShopZhekouBuyReq>(0, [&](auto& request) { request.id = group->id; });
    });
    server.Do([] {});
    guest.Ask<CS_PacketShopZhekouBuyRes, CS_PacketShopZhekouBuyReq>(
        [&](auto& request) { request.id = group->id; });
  }
  ExpectErrors(Format("{0} {1}", mailbox, usersn));
  Damage(mailbox);
  GameServer server({.database = file});
  // The clock moves in single seconds with a turn for the server after each, so that inhabitants
  // can join and the purchase can be completed step by step.
  for (int second = 0; second < 90; ++second) {
    Time::Turn(1);
    server.Do([] {});
  }
  server.Do([&] { EXPECT_TRUE(Till::OwnsOrExpects(server, ada, thing)); });
}

TEST_F(DamagedRecords, OfNotificationDotsDoNotPreventLetters) {
  const char* news = Kept::News::Table().name;
  {
    GameServer server({.database = file});
    MakeJuno(server);
    // Lighting a dot creates the record that is damaged below.
    server.Do([&] { Dots::Light(server, usersn, REDPOINT::REDPOINT_SIGN); });
  }
  ExpectErrors(Format("{0} {1}", news, usersn));
  Damage(news);
  GameServer server({.database = file});
  server.Do([&] {
    // A letter may carry money, so an unreadable record of dots must neither stop it with an
    // exception nor keep it out of the mailbox.
    EXPECT_NO_THROW(Mail::Send(server, usersn, {}, "Your money"));
    EXPECT_EQ(server.store.Get<Kept::Mailbox>(usersn).letters.size(), 1u);
  });
}

TEST_F(DamagedRecords, AreLeftOutOfLists) {
  ExpectErrors("cannot be read");
  int ben = 0, neighbour = 0, guild = 0, recording = 0;
  {
    GameServer server({.database = file});
    MakeJuno(server);
    ben = Guest(server, "Ben").usersn;
    // Makes Juno's lists point to all the records damaged below: a guild she has applied to, a
    // friend who follows her and belongs to her guild, a love letter from him, and the last
    // recording in the library.
    server.Do([&] {
      neighbour = Inhabitants::All(server)[0]->usersn;
      guild = Guilds::Of(server, neighbour);
      recording = static_cast<int>(server.store.Get<Kept::Library>().ids.back());
      Guilds::AddMember(server, Guilds::Found(server, usersn, "Mice", ""), ben);
      server.store.Get<Kept::Membership>(usersn).applied = {guild};
      server.store.Get<Kept::Friends>(usersn).follows = {ben};
      server.store.Get<Kept::Friends>(ben).follows = {usersn};
      server.store.Get<Kept::Friendship>(ben).points = 7;
      server.store.Get<Kept::Love>(ben).seen = Now();
      auto& letter =
          *server.store.Get<Kept::Love>(usersn).letters.emplace_back(std::make_shared<Kept::LoveLetter>());
      letter.from = ben, letter.date = Now();
    });
  }
  const std::pair<const char*, int> cases[] = {
      {character, neighbour},
      {character, ben},
      {Kept::Friends::Table().name, ben},
      {Kept::Friendship::Table().name, ben},
      {Kept::Membership::Table().name, ben},
      {Kept::Love::Table().name, ben},
      {Kept::Guild::Table().name, guild},
      {Kept::Reception::Table().name, recording},
  };
  for (auto& [kind, number] : cases) {
    Damage(kind, number, true);
    {
      GameServer server({.database = file});
      Guest juno(server, "Juno");
      // Requests the lists one after another without looking at their content. What counts is that
      // none of them fails on an entry that cannot be read.
      juno.Send<CS_PacketFriendQuestInfoReq>();
      juno.Send<CS_PacketNearbyListReq>();
      juno.Send<CS_PacketRankInfoReq>([](auto& request) { request.type = RANK_TYPE::RANK_TYPE_COUPLE; });
      for (int type : {0, 1}) juno.Send<CS_PacketBlessListReq>([&](auto& request) { request.type = type; });
      juno.Send<CS_PacketCoupleConfessListReq>();
      juno.Send<CS_PacketItemWishInfoReq>();
      for (auto type : {MEDIA_TYPE::MEDIA_KTV, MEDIA_TYPE::MEDIA_DANCE})
        juno.Send<CS_PacketSearchMediaReq>(
            [&](auto& request) { request.type = type, request.mode = MEDIA_INFO_MODE::MEDIA_ALL; });
      juno.Send<CS_PacketGuildMyAppListReq>();
      juno.Send<CS_PacketBattleSignInfoReq>();
      juno.Send<CS_PacketBattleRankInfoReq>();
      // The first test shows that a request which needs an unreadable record of its own brings
      // this notice. Here the damaged record is somebody else's, so a notice would mean that one
      // entry has spoiled a whole list.
      EXPECT_TRUE(juno.Heard<CS_PacketSystemNoticeRes>().empty())
          << "a list cannot be read with " << kind << " " << number;
    }
    Damage(kind, number, false);
  }
}

TEST_F(DamagedRecords, DoNotStopWeeklyEvents) {
  ExpectErrors("cannot be read");
  int neighbour = 0;
  {
    GameServer server({.database = file});
    server.Do([&] { neighbour = Inhabitants::All(server)[0]->usersn; });
  }
  // One inhabitant's character is enough, since the weekly events have to go on without this one.
  Damage(character, neighbour, true);
  GameServer server({.database = file});
  const auto weeks = [&] {
    std::pair<int, int> found;
    server.Do([&] {
      found = {server.store.Get<Kept::RankingWeek>().week, server.store.Get<Kept::GuildBattle>(1).signs};
    });
    return found;
  };
  const auto before = weeks();
  // Eight days are sure to cross the start of a new week, whatever day the test begins on. The
  // server gets a turn after each day instead of one leap over all of them.
  for (int day = 0; day < 8; ++day) Time::Turn(kDay), server.Do([] {});
  EXPECT_GT(weeks().first, before.first) << "the rankings";
  EXPECT_GT(weeks().second, before.second) << "the guild battle";
}
