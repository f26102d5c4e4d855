/*
 * Plays guests against a running game server and checks what becomes of couples: love letters,
 * proposals, separations, blessings, rewards and inhabitants as partners. A typical test sends
 * requests through the Lovers helpers, compares the result codes, then reads the messages that
 * reached the other guests. Heard hands over what has arrived since the last call for that type,
 * so a call whose result is dropped clears old news. State that no reply shows is read or changed
 * inside server.Do. Game time is moved by the tests, and a limit takes effect once the server has
 * run again after the move. Two tests at the end restart the server on a database file.
 */
#include "server/couples/couples.hpp"

#include "client/protocol/messages/blessings.hpp"
#include "client/protocol/messages/chat.hpp"
#include "client/protocol/messages/chat_skins.hpp"
#include "client/protocol/messages/couples.hpp"
#include "client/protocol/messages/friends.hpp"
#include "client/protocol/messages/mail.hpp"
#include "client/protocol/messages/shop.hpp"
#include "engine/device/device.hpp"
#include "server/core/days.hpp"
#include "server/core/results.hpp"
#include "server/town/inhabitants.hpp"
#include "server/town/square.hpp"
#include "tests/server/rooms/hall.hpp"

namespace {

using namespace Qm;
using namespace Server;
using enum ret_error_code;

// Item codes shared by the tests. The ring code goes into requests and also straight into a
// couple's rings, so both places must use the same value.
constexpr int kRing = 28001, kCard = 100007;
// The zero value of the result enum, which a reply holds when the request has been accepted.
constexpr auto kYes = ret_error_code{};

// Wraps the couple requests so that a test reads as a list of actions and expected codes. Each
// request helper returns the code from the sender's own reply; what the other guest receives has
// to be read with Heard.
struct Lovers : Hall {
  ret_error_code SendLoveLetter(Guest& from, Guest& to, int type = 0, const char* words = "Dance with me?") {
    return from
        .Ask<CS_PacketCoupleConfessionRes, CS_PacketCoupleConfessionReq>([&](auto& request) {
          request.targetsn = to.usersn;
          request.content = words;
          request.type = type;
        })
        ->res;
  }
  // The reader names the writer whose letter is meant, since several letters can wait at once.
  // With accept = false the letter is refused.
  ret_error_code AnswerLoveLetter(Guest& reader, Guest& writer, bool accept = true) {
    return reader
        .Ask<CS_PacketCoupleReplynRes, CS_PacketCoupleReplyReq>([&](auto& request) {
          request.sourcesn = writer.usersn;
          request.accept = accept;
        })
        ->res;
  }
  // The request does not name the partner; the server takes the one from the sender's couple. Type
  // 1 is charged 20 from the second purse and is shown to the town, as the proposal test below
  // checks.
  ret_error_code Propose(Guest& from, int type = 0) {
    return from
        .Ask<CS_PacketCoupleMarriageRes, CS_PacketCoupleMarriageReq>([&](auto& request) {
          request.itemcode = kRing;
          request.type = type;
        })
        ->res;
  }
  ret_error_code AnswerProposal(Guest& from, bool accept) {
    auto fill = [&](auto& request) { request.accept = accept; };
    return from.Ask<CS_PacketCoupleMarriageReplyRes, CS_PacketCoupleMarriageReplyReq>(fill)->res;
  }
  ret_error_code AskToSeparate(Guest& from) {
    return from.Ask<CS_PacketCoupleSeprateRes, CS_PacketCoupleSeprateReq>()->res;
  }
  // Sends a yes in each case. The code tells why it had no effect: FAILED if no separation request
  // is waiting, SINGLE if the sender has no partner any more.
  ret_error_code AgreeToSeparate(Guest& from) {
    auto fill = [](auto& request) { request.accept = true; };
    return from.Ask<CS_PacketCoupleSeprateReplyRes, CS_PacketCoupleSeprateReplyReq>(fill)->res;
  }
  // Returns 0 for a single guest. The result is written through a reference, which works because
  // the lambda has run by the time Do returns.
  int PartnerOf(Guest& guest) {
    int partner = 0;
    server.Do([&] { partner = Couples::PartnerOf(server, guest.usersn); });
    return partner;
  }
  // The pair holds gcash first and mcash second. Letters and blessings are paid from the first,
  // proposals from the second.
  std::pair<int, int> Money(Guest& guest) {
    std::pair<int, int> money;
    server.Do([&] {
      auto& base = Players::Base(server, guest.usersn);
      money = {base.gcash, base.mcash};
    });
    return money;
  }
  // Leads Ada and Ben to the point where Propose(ada) succeeds: a couple, enough closeness and a
  // ring. Closeness and ring are set directly, so nothing is bought; the letter, however, is a
  // real one and costs Ada its usual price.
  void MakeCloseCouple() {
    SendLoveLetter(ada, ben);
    AnswerLoveLetter(ben, ada);
    server.Do([&] {
      const int couple = Couples::Of(server, ada.usersn);
      Couples::Grow(server, couple, 1000);
      Couples::Get(server, couple).rings = {kRing};
    });
  }
};

TEST_F(Lovers, CrossingLoveLettersLeadToOnePartnerEach) {
  EXPECT_EQ(SendLoveLetter(ada, ben, 0, "  "), ERROR_COUPLE_CONFESSION_INTRO);
  EXPECT_EQ(SendLoveLetter(ada, ben), kYes);
  EXPECT_EQ(SendLoveLetter(ada, ben), ERROR_SOCIAL_OPERATE_REPEAT);
  EXPECT_EQ(SendLoveLetter(ada, cleo), kYes);
  EXPECT_EQ(SendLoveLetter(ben, ada), kYes);
  EXPECT_EQ(SendLoveLetter(cleo, ben), kYes);
  // Four letters were tried, but the blank one and the repeated one were refused free of charge.
  // Those to Ben and Cleo are left: 2000 - 2 * 100 = 1800.
  EXPECT_EQ(Money(ada).first, 2000 - 2 * 100);

  EXPECT_EQ(AnswerLoveLetter(ben, ada), kYes);
  // Ada hears of Ben's yes in the same message type that answers a reader, so the NOTICE code is
  // what sets the news apart from a reply to her own request.
  EXPECT_EQ(ada.Heard<CS_PacketCoupleReplynRes>().at(0)->res, ERROR_COUPLE_CONFESSION_REPLY_NOTICE);
  EXPECT_EQ(AnswerLoveLetter(ada, ben), kYes) << "she has said so to his letter, too";
  // The code says who is taken: U_COUPLED when it is the other guest, I_COUPLED when it is the
  // sender. Cleo's yes fails because Ada has Ben, and Ben's yes to Cleo fails because of himself.
  EXPECT_EQ(AnswerLoveLetter(cleo, ada), ERROR_COUPLE_CONFESSION_REPLY_U_COUPLED);
  EXPECT_EQ(AnswerLoveLetter(ben, cleo), ERROR_COUPLE_CONFESSION_REPLY_I_COUPLED);
  EXPECT_EQ(SendLoveLetter(cleo, ada), ERROR_COUPLE_CONFESSION_REPLY_U_COUPLED);
  EXPECT_EQ(SendLoveLetter(ada, cleo), ERROR_COUPLE_CONFESSION_I_COUPLED);
  EXPECT_EQ(PartnerOf(ada), ben.usersn);
  EXPECT_EQ(PartnerOf(ben), ada.usersn);
  EXPECT_EQ(PartnerOf(cleo), 0);
  EXPECT_EQ(AnswerLoveLetter(ben, cleo, false), kYes);  // Ben can still refuse Cleo's letter
}

// Walks through the conditions in the order in which the server reports them: no couple, too
// little closeness, no ring. Each step removes one obstacle, so the next code shows that the check
// before it has passed.
TEST_F(Lovers, AProposalNeedsClosenessAndARingAndIsPaidOnce) {
  EXPECT_EQ(Propose(ada), ERROR_COUPLE_MARRIAGE_NOSTATUS);
  SendLoveLetter(ada, ben);
  AnswerLoveLetter(ben, ada);
  EXPECT_EQ(Propose(ada), ERROR_COUPLE_MARRIAGE_NO_LEV);
  server.Do([&] { Couples::Grow(server, Couples::Of(server, ada.usersn), 1000); });
  EXPECT_EQ(Propose(ada), ERROR_COUPLE_MARRIAGE_NO_RING);
  auto ring = [](auto& request) { request.itemcode = kRing; };
  EXPECT_EQ((ada.Ask<CS_PacketCoupleBuyRingRes, CS_PacketCoupleBuyRingReq>(ring)->res), kYes);
  // The ring belongs to the couple and not to its buyer, which is why Ben cannot buy the same one
  // after Ada.
  EXPECT_EQ((ben.Ask<CS_PacketCoupleBuyRingRes, CS_PacketCoupleBuyRingReq>(ring)->res),
            ERROR_COUPLE_BUYRING_ALREADY);

  server.Do([&] {
    EXPECT_EQ(Couples::Get(server, Couples::Of(server, ada.usersn)).blessed, 5) << "they come with the ring";
  });

  // Three proposals in a row count as one. The repeats succeed without a new charge, 100 - 20 = 80
  // being left, and Ben and the town are each told once, even though the last call has another
  // type.
  EXPECT_EQ(Propose(ada, 1), kYes);
  EXPECT_EQ(Propose(ada, 1), kYes);
  EXPECT_EQ(Propose(ada), kYes);
  EXPECT_EQ(Money(ada).second, 100 - 20);
  EXPECT_EQ(ben.Heard<CS_PacketCoupleMarriageRes>().size(), 1u);
  const auto banners = cleo.Heard<CS_PacketChatHengfuRes>();
  ASSERT_EQ(banners.size(), 1u) << "the town sees what has been paid";
  EXPECT_EQ(banners[0]->content, "Ada has proposed to Ben!");
  EXPECT_EQ(Propose(ben), ERROR_COUPLE_MARRIAGE_COUPLE_NOTSTATUS);
  // The proposer cannot accept for the partner. Once Ben has said yes, a second yes is harmless,
  // but a no can no longer take it back.
  EXPECT_EQ(AnswerProposal(ada, true), ERROR_COUPLE_MARRIAGEREPLY_FAILED);
  EXPECT_EQ(AnswerProposal(ben, true), kYes);
  EXPECT_EQ(AnswerProposal(ben, true), kYes) << "a doubled tap";
  EXPECT_EQ(AnswerProposal(ben, false), ERROR_COUPLE_MARRIAGEREPLY_FAILED);
  EXPECT_TRUE(ada.Heard<CS_PacketCoupleMarriageReplyRes>().at(0)->accept);
}

// The 40 proposals are half a second apart and so cover 20 seconds. Neither changing the ring each
// time nor Ben's refusal halfway through may earn him a second message within the minute.
TEST_F(Lovers, RepeatedProposalsAreSentAtMostOnceAMinute) {
  constexpr int kOtherRing = 28002, kTimes = 40;
  MakeCloseCouple();
  server.Do([&] { Couples::Get(server, Couples::Of(server, ada.usersn)).rings = {kRing, kOtherRing}; });
  for (int i = 0; i < kTimes; ++i, Time::Turn(0.5)) {
    ada.Ask<CS_PacketCoupleMarriageRes, CS_PacketCoupleMarriageReq>(
        [&](auto& request) { request.itemcode = i % 2 ? kOtherRing : kRing; });
    if (i == kTimes / 2) AnswerProposal(ben, false);
  }
  EXPECT_EQ(ben.Heard<CS_PacketCoupleMarriageRes>().size(), 1u);
  EXPECT_EQ(Propose(ada), kTooFast) << "after a no, too";
  // Measured from the refused attempt, a full minute goes by, so the next proposal is free to
  // reach Ben again.
  Time::Turn(60);
  EXPECT_EQ(Propose(ada), kYes);
}

TEST_F(Lovers, BothPartnersGetTheWeeklyCoupleRankingReward) {
  MakeCloseCouple();
  Time::Turn(7 * kDay);
  // Turning the clock does not deliver the mail by itself; the server needs this second to notice
  // that the week is over.
  Seconds(1);
  for (auto* guest : {&ada, &ben, &cleo}) {
    const auto letters = guest->Ask<CS_PacketNoteListRes, CS_PacketNoteListReq>()->notelist;
    // The bool on the right is compared with a count, so it stands for 1 or 0: Ada and Ben must
    // each have exactly one such letter, and Cleo none. A reward sent twice would fail as well.
    EXPECT_EQ(std::ranges::count(letters, "Couple ranking", &PacketNoteInfoLite::titile), guest != &cleo);
  }
}

TEST_F(Lovers, ASeparationCancelsAPendingProposal) {
  MakeCloseCouple();
  EXPECT_EQ(Propose(ada), kYes);
  // The waiting proposal does not count as a separation request, so there is nothing yet for Ben
  // to agree to.
  EXPECT_EQ(AgreeToSeparate(ben), ERROR_COUPLE_SEPRATE_REPLY_FAILED);
  EXPECT_EQ(AskToSeparate(ada), kYes);
  // Both partners may ask. Ben's own request does not use up Ada's, and his yes right after it
  // ends the couple.
  EXPECT_EQ(AskToSeparate(ben), kYes);
  EXPECT_EQ(AgreeToSeparate(ben), kYes);
  EXPECT_EQ(AgreeToSeparate(ada), ERROR_COUPLE_SEPRATE_REPLY_SINGLE);
  // The proposal was part of the couple and went with it. Were it kept, Ben's yes could marry him
  // to somebody he has left.
  EXPECT_EQ(AnswerProposal(ben, true), ERROR_COUPLE_MARRIAGEREPLY_FAILED);
  EXPECT_EQ(SendLoveLetter(cleo, ben), kYes);
  EXPECT_EQ(AnswerLoveLetter(ben, cleo), kYes);
  EXPECT_EQ(PartnerOf(ada), 0);
}

TEST_F(Lovers, AnUnansweredSeparationRequestExpiresAfterAnHour) {
  SendLoveLetter(ada, ben);
  AnswerLoveLetter(ben, ada);
  // Moves the clock, lets the server run once so that it sees the new time, and returns the
  // answers that have reached Ada since the last call.
  auto wait = [&](int minutes) {
    Time::Turn(minutes * 60);
    server.Do([] {});
    return ada.Heard<CS_PacketCoupleSeprateReplyRes>();
  };
  EXPECT_EQ(AskToSeparate(ada), kYes);
  EXPECT_TRUE(wait(40).empty());
  // Asking again starts the hour anew. The second request is made at minute 40, so minute 80 is
  // still silent although the first would have ended at 60; at minute 101 the limit of 100 has
  // passed.
  EXPECT_EQ(AskToSeparate(ada), kYes);
  EXPECT_TRUE(wait(40).empty());
  const auto heard = wait(21);
  ASSERT_EQ(heard.size(), 1u);
  // An expired request reaches Ada as a refusal, and the couple stays together.
  EXPECT_FALSE(heard[0]->accept);
  EXPECT_EQ(AgreeToSeparate(ben), ERROR_COUPLE_SEPRATE_REPLY_FAILED);
  EXPECT_EQ(PartnerOf(ada), ben.usersn);
}

TEST_F(Lovers, FriendsBlessingsStayAndBlockedPlayersCannotBless) {
  MakeCloseCouple();
  int couple = 0;
  server.Do([&] { couple = Couples::Of(server, ada.usersn); });
  auto bless = [&](Guest& guest, const std::string& words) {
    return guest
        .Ask<CS_PacketBlessRes, CS_PacketBlessReq>([&](auto& request) {
          request.coupleid = couple;
          request.content = words;
        })
        ->res;
  };
  // Ben alone befriends Cleo. That is enough for her blessing to be kept, even when Ada is the one
  // who asks for the list.
  ben.Send<CS_PacketFriendAddReq>([&](auto& request) { request.usersn = cleo.usersn; });
  ASSERT_EQ(bless(cleo, "Be happy"), kYes);
  Guest stranger(server, "Stranger");
  // Each blessing costs money, and the stranger is to give 110 of them.
  server.Do([&] { Wallet::Give(server, stranger.usersn, MONEYTYPE::GCASH, 10'000); });
  // The texts differ because the same words within a minute would be refused. With Cleo's there
  // are 111 blessings for 100 places, so 11 have to go. Hers is the oldest and would be the first
  // to drop out if friends were not preferred.
  for (int i = 0; i < 110; ++i) ASSERT_EQ(bless(stranger, std::to_string(i)), kYes);
  auto kept = ada.Ask<CS_PacketBlessInfoRes, CS_PacketBlessInfoReq>()->blessinfo;
  EXPECT_EQ(kept.size(), 100u);
  EXPECT_EQ(kept.back()->usersn, cleo.usersn);
  // One partner's blacklist is enough to keep the stranger from blessing the couple.
  ada.Send<CS_PacketBlackListAddReq>([&](auto& request) { request.usersn = stranger.usersn; });
  EXPECT_EQ(bless(stranger, "Once more"), ERROR_SOCIAL_BLACKLIST_EXIST);
}

TEST_F(Lovers, ACoupleFoundedUnderAFastClockIsInItsFirstDay) {
  // Milliseconds, whereas kDay counts seconds. Forty days come to 3,456,000,000, more than a
  // 32-bit int can hold, hence the LL on the first factor.
  constexpr std::int64_t kAhead = 40LL * kDay * 1000;
  auto bless = [&] {
    return cleo
        .Ask<CS_PacketBlessRes, CS_PacketBlessReq>([&](auto& request) {
          request.coupleid = Couples::Of(server, ada.usersn);
          request.content = "Be happy";
        })
        ->res;
  };
  Time::SetUtc(Time::Utc() + kAhead);
  MakeCloseCouple();
  EXPECT_EQ(bless(), kYes);
  Time::SetUtc(Time::Utc() - kAhead);
  // With the clock set back, the couple was founded 40 days in the future. Its age must be shown
  // as 0, not as a negative number.
  server.Do([&] { EXPECT_EQ(Couples::Info(server, Couples::Of(server, ada.usersn))->couplesec, 0); });
  // The same words as before within a minute would be a repeat, but the first blessing was given
  // 40 days ahead of the present clock and must not block this one.
  EXPECT_EQ(bless(), kYes);
}

// Sixty letters fill Ada's mailbox, so Ben's is the sixty-first. Both purses are compared, which
// shows that the room is checked before money is taken, or that the price is given back.
TEST_F(Lovers, ALoveLetterToAFullMailboxCostsNothing) {
  for (int i = 0; i < 60; ++i) {
    Guest fan(server, Format("Fan{0}", i));
    ada.Send<CS_PacketFriendAddReq>([&](auto& request) { request.usersn = fan.usersn; });
    ASSERT_EQ(SendLoveLetter(fan, ada), kYes);
  }
  const auto before = Money(ben);
  EXPECT_EQ(SendLoveLetter(ben, ada), kNoRoomThere);
  EXPECT_EQ(Money(ben), before);
}

TEST_F(Lovers, TheSameBlessingWithinAMinuteIsPaidOnce) {
  SendLoveLetter(ada, ben);
  AnswerLoveLetter(ben, ada);
  auto bless = [&](const std::string& words) {
    return cleo
        .Ask<CS_PacketBlessRes, CS_PacketBlessReq>([&](auto& request) {
          request.coupleid = Couples::Of(server, ada.usersn);
          request.content = words;
        })
        ->res;
  };
  const int gold = Money(cleo).first;
  EXPECT_EQ(bless("Dance!"), kYes);
  // The price is taken from the first payment, so the test holds whatever a blessing costs. The
  // check below that it is above zero keeps the later comparisons from passing with nothing paid.
  const int price = gold - Money(cleo).first;
  EXPECT_GT(price, 0);
  EXPECT_EQ(bless("Dance!"), ERROR_SOCIAL_OPERATE_REPEAT);
  EXPECT_EQ(Money(cleo).first, gold - price);
  EXPECT_EQ(bless("And sing!"), kYes);
  Time::Turn(60);
  EXPECT_EQ(bless("Dance!"), kYes);
  // Three of the four blessings were paid: the first, the one with other words, and the first text
  // again once the minute was over.
  EXPECT_EQ(Money(cleo).first, gold - 3 * price);
}

TEST_F(Lovers, AnImmediateSeparationNeedsACardOrMoneyAndIsMailed) {
  MakeCloseCouple();
  // Leaves Ada too little to pay for leaving at once. The same 19 must still be there at the end,
  // since the second attempt is paid with the card.
  server.Do([&] { Players::Base(server, ada.usersn).mcash = 19; });
  auto leave = [&] { return ada.Ask<CS_PacketCoupleBreakRes, CS_PacketCoupleBreakReq>()->res; };
  EXPECT_EQ(leave(), ERROR_COUPLE_BREAK_NO_MONEY);
  EXPECT_EQ(PartnerOf(ada), ben.usersn);
  server.Do([&] {
    Bag::Give(server, ada.usersn, kCard, 1);
    // Ben is signed out before Ada leaves him, so he can learn of it through his mailbox alone.
    server.Leave(*server.FindPlayer(ben.usersn));
  });
  EXPECT_EQ(leave(), kYes);
  EXPECT_EQ(leave(), ERROR_COUPLE_BREAK_SINGLE);
  EXPECT_EQ(Money(ada).second, 19);
  EXPECT_EQ(PartnerOf(ben), 0);
  server.Do([&] { EXPECT_FALSE(server.store.Get<Kept::Mailbox>(ben.usersn).letters.empty()); });
}

TEST_F(Lovers, APartnerIsToldOfSignInsButNotOfReconnects) {
  MakeCloseCouple();
  // Signs Ben out and in again after the given time and counts what Ada was told. Ten minutes away
  // make a new sign-in; five seconds pass for a lost connection. The second count starts from
  // nothing because Heard has emptied the first.
  auto comeAfter = [&](double seconds) {
    server.Do([&] { server.Leave(*server.FindPlayer(ben.usersn)); });
    Time::Turn(seconds);
    server.Do([&] { Square::Arrive(server.Admit(ben.usersn)); });
    return ada.Heard<CS_PacketCoupleOnlineReq>().size();
  };
  EXPECT_EQ(comeAfter(600), 1u);
  EXPECT_EQ(comeAfter(5), 0u);
}

TEST_F(Lovers, ALoveLetterWaitsForAnOfflinePlayer) {
  Session* away = nullptr;
  // The session is looked up before it leaves, and the same object enters again below, so the
  // pointer has to stay valid while Ben is away.
  server.Do([&] { server.Leave(*(away = server.FindPlayer(ben.usersn))); });
  EXPECT_EQ(SendLoveLetter(ada, ben), kYes);
  server.Do([&] { server.Enter(*away, 1), away->channel = 1; });
  auto letters = ben.Ask<CS_PacketCoupleConfessListRes, CS_PacketCoupleConfessListReq>()->confessinfo;
  ASSERT_EQ(letters.size(), 1u);
  EXPECT_EQ(letters[0]->usersn, ada.usersn);
  EXPECT_EQ(AnswerLoveLetter(ben, ada), kYes);
  EXPECT_EQ(PartnerOf(ada), ben.usersn);
}

TEST_F(Lovers, ABlockedPlayerCannotAnswerAnEarlierLoveLetter) {
  // The empty request passed in serves merely to choose the type, so one lambda can both add Ben
  // to the blacklist and take him off it.
  auto block = [&]<class Request>(Request) {
    ada.Send<Request>([&](auto& request) { request.usersn = ben.usersn; });
  };
  auto letters = [&] {
    return ben.Ask<CS_PacketCoupleConfessListRes, CS_PacketCoupleConfessListReq>()->confessinfo.size();
  };
  SendLoveLetter(ada, ben);
  block(CS_PacketBlackListAddReq());
  // Blocking hides the letter and does not delete it: Ben can neither see nor answer it for now,
  // and once he is unblocked the same letter can still make them a couple.
  EXPECT_EQ(letters(), 0u);
  for (bool accept : {false, true})
    EXPECT_EQ(AnswerLoveLetter(ben, ada, accept), ERROR_COUPLE_CONFESSION_REPLY_FAILED) << accept;
  // Ben's refused attempts, the no included, must not reach Ada as mail either.
  EXPECT_TRUE((ada.Ask<CS_PacketNoteListRes, CS_PacketNoteListReq>()->notelist.empty()));
  block(CS_PacketBlackListDelReq());
  EXPECT_EQ(letters(), 1u);
  EXPECT_EQ(AnswerLoveLetter(ben, ada), kYes);
}

TEST_F(Lovers, SendersAreToldOfUnansweredLettersAndProposals) {
  for (bool isProposal : {false, true}) {
    SCOPED_TRACE(isProposal);
    // The first round ends with a new letter to Ben still waiting. MakeCloseCouple may therefore
    // have its own letter refused as a repeat, but it ignores that code, and Ben's yes finds a
    // letter in both cases.
    if (isProposal) MakeCloseCouple();
    const auto ask = [&] { return isProposal ? Propose(ada) : SendLoveLetter(ada, ben, 1); };
    const std::string news =
        isProposal ? "Ben has not answered your proposal" : "Ben has not answered your love";
    auto hasHeard = [&] {
      bool has = false;
      server.Do([&] {
        // Compares the beginning alone, so the rest of the letter may change without breaking the
        // test.
        has = std::ranges::any_of(server.store.Get<Kept::Mailbox>(ada.usersn).letters,
                                  [&](auto& letter) { return letter->text.starts_with(news); });
      });
      return has;
    };
    EXPECT_EQ(ask(), kYes);
    // The limit lies between the two looks: no news after 29 days, but news after 31. The second
    // after each jump lets the server act on the new date.
    Time::Turn(29 * Server::kDay);
    Seconds(1);
    EXPECT_FALSE(hasHeard());
    Time::Turn(2 * Server::kDay);
    Seconds(1);
    EXPECT_TRUE(hasHeard());
    if (isProposal) EXPECT_EQ(AnswerProposal(ben, true), ERROR_COUPLE_MARRIAGEREPLY_FAILED) << "it is over";
    EXPECT_EQ(ask(), kYes) << "she may ask again";
  }
}

TEST_F(Lovers, ACoupleGrowsCloserByDancingAndPresents) {
  SendLoveLetter(ada, ben);
  AnswerLoveLetter(ben, ada);
  auto closeness = [&] {
    int points = 0;
    server.Do([&] { points = Couples::Get(server, Couples::Of(server, ada.usersn)).closeness; });
    return points;
  };
  Create(ada);
  for (auto* guest : {&ben, &cleo}) Enter(*guest);
  for (bool dances : {false, true}) {
    // Checked at the start of both rounds, so the second pass shows that the first dance, which
    // Ben ended without a single step, brought no closeness although he reported a score.
    EXPECT_EQ(closeness(), 0);
    for (auto* guest : {&ben, &cleo}) GetReady(*guest);
    Start(ada);
    for (auto* guest : {&ada, &ben, &cleo}) SendRequest<CS_PacketGameSyncReq>(*guest);
    for (auto* guest : {&ada, &ben, &cleo}) {
      // Leaves out Ben's steps in the first round. Ada and Cleo dance both times, so the
      // difference lies in whether both partners took part.
      if (dances || guest != &ben)
        SendRequest<CS_PacketGameInGameReq>(*guest, [](auto& request) {
          request.echo = std::make_shared<PacketInGameEcho>();
          request.echo->panding = {PANJUNG::PERFECT};
        });
      SendRequest<CS_PacketGameEndReq>(*guest, [](auto& request) { request.score = 100; });
    }
  }
  const int danced = closeness();
  EXPECT_GT(danced, 0);
  const auto results = ben.Heard<CS_PacketGameEndRes>().back();
  for (auto& record : results->record)
    EXPECT_EQ(record->closeexp, record->usersn == cleo.usersn ? 0 : danced);
  auto give = [&](Guest& target) {
    constexpr int kRose = 25001;
    ada.Send<CS_PacketItemSendPresentReq>(
        [&](auto& r) { r.itemcode = kRose, r.itemcnt = 1, r.targetsn = target.usersn; });
  };
  // A present to somebody else must not bring the couple closer; the same rose to Ben does.
  give(cleo);
  EXPECT_EQ(closeness(), danced);
  give(ben);
  EXPECT_GT(closeness(), danced);
}

TEST_F(Lovers, AnInhabitantAcceptsALoveLetter) {
  server.Do([&] {
    // Puts the request straight into Ada's session, because the inhabitant has to be looked up
    // within the server's own turn. The seconds after it give him time to answer.
    server.FindPlayer(ada.usersn)->Ask<CS_PacketCoupleConfessionReq>(0, [&](auto& request) {
      request.targetsn = Players::Find(server, "Theolo");
      request.content = "Dance with me?";
    });
  });
  Seconds(8);
  EXPECT_NE(PartnerOf(ada), 0);
}

TEST_F(Lovers, AnInhabitantLeavesAPartnerAbsentForAMonth) {
  std::vector<int> singles;
  server.Do([&] {
    for (Session* one : Inhabitants::All(server))
      if (!Couples::Of(server, one->usersn)) singles.push_back(one->usersn);
  });
  // Takes a plain number as the target, unlike SendLoveLetter, because inhabitants have no Guest.
  auto writeTo = [&](Guest& from, int target) {
    return from
        .Ask<CS_PacketCoupleConfessionRes, CS_PacketCoupleConfessionReq>([&](auto& request) {
          request.targetsn = target;
          request.content = "Dance with me?";
        })
        ->res;
  };
  std::vector<Guest> visitors;
  for (int one : singles) EXPECT_EQ(writeTo(visitors.emplace_back(server, Format("V{0}", one)), one), kYes);
  Seconds(8);
  // The first visitor goes 15 days before the others. When the clock has turned twice, that one
  // has been away for 30 days and the rest for 15, so one look tells both sides of the limit
  // apart. The check for a session further down skips whoever has already left.
  server.Do([&] { server.Leave(*server.FindPlayer(visitors.front().usersn)); });
  Time::Turn(15 * kDay);
  server.Do([&] {
    for (auto& visitor : visitors)
      if (Session* player = server.FindPlayer(visitor.usersn)) server.Leave(*player);
  });
  // Halfway through, the first inhabitant still keeps the absent partner. This refused letter does
  // not stand in the way of Ada's later one.
  EXPECT_EQ(writeTo(ada, singles.front()), ERROR_COUPLE_CONFESSION_REPLY_U_COUPLED);

  Time::Turn(15 * kDay);
  Seconds(1);
  EXPECT_EQ(PartnerOf(visitors.front()), 0);
  EXPECT_EQ(PartnerOf(visitors.back()), singles.back()) << "fifteen days are no absence";
  EXPECT_EQ(writeTo(ada, singles.front()), kYes);
  Seconds(8);
  EXPECT_EQ(PartnerOf(ada), singles.front());
  server.Do([&] {
    auto& letters = server.store.Get<Kept::Mailbox>(visitors.front().usersn).letters;
    // The inhabitant does not part in silence: the last letter in the visitor's mailbox comes from
    // the former partner.
    EXPECT_TRUE(!letters.empty() && letters.back()->head->sendersn == singles.front());
  });
}

TEST_F(Lovers, ACrowdAtOneAddressLeavesSingleInhabitantsForOthers) {
  std::map<GENDER, std::vector<int>> singles;
  auto look = [&] {
    singles.clear();
    server.Do([&] {
      for (Session* one : Inhabitants::All(server))
        if (!Couples::Of(server, one->usersn))
          singles[Players::Base(server, one->usersn).gender].push_back(one->usersn);
    });
  };
  look();
  std::vector<std::pair<Guest, int>> crowd;
  // Makes one guest for each single inhabitant, all at the same address, so without a limit the
  // crowd could take the whole town.
  for (auto& [gender, all] : singles)
    for (int one : all) crowd.emplace_back(Guest(server, Format("G{0}", one), "10.0.0.1"), one);
  server.Do([&] {  // all guests send their letters at the same moment
    for (auto& [guest, target] : crowd)
      server.FindPlayer(guest.usersn)->Ask<CS_PacketCoupleConfessionReq>(0, [&](auto& request) {
        request.targetsn = target;
        request.content = "Dance with me?";
      });
  });
  Seconds(10);
  EXPECT_GT(crowd.size(), 30u);
  look();
  for (auto& [gender, left] : singles) EXPECT_EQ(left.size(), 4u) << "more than others may need, or fewer";
  // The map has no entry for a gender with nobody left, and the loop above would pass over it
  // unnoticed. This count makes sure that both were checked.
  EXPECT_EQ(singles.size(), 2u);
}

TEST(SeparationRequests, ExpireAcrossServerRestarts) {
  Time::Turn(0);
  const std::string file = Device::persistentPath + "/partings.db";
  int couple = 0;
  // Each round starts a server on the same file and moves the clock by 25 minutes. The request is
  // 25, 50 and then 75 minutes old, so it is gone in the third round. The hour must run on from
  // the first server instead of beginning again with each start.
  for (const std::size_t waiting : {1, 1, 0}) {
    GameServer server({.database = file});
    // The couple is founded in the first round alone; later rounds must find it in the file under
    // the number kept outside the loop.
    if (!couple) {
      Guest ada(server, "Ada"), ben(server, "Ben");
      server.Do([&] { couple = Couples::Join(server, ada.usersn, ben.usersn, "Ours"); });
      ada.Send<CS_PacketCoupleSeprateReq>();
    }
    Time::Turn(25 * 60);
    server.Do([] {});
    server.Do([&] { EXPECT_EQ(Couples::Get(server, couple).partings.size(), waiting); });
  }
}

TEST(InhabitantsInLove, AnswerAfterAServerRestart) {
  Time::Turn(0);
  const std::string file = Device::persistentPath + "/sweethearts.db";
  int ada = 0, ben = 0;
  {
    GameServer server({.database = file});
    Guest one(server, "Ada"), other(server, "Ben");
    ada = one.usersn, ben = other.usersn;
    server.Do([&] {
      auto& couple =
          Couples::Get(server, Couples::Join(server, ada, Players::Find(server, "Theolo"), "Ours"));
      // Sets up a waiting proposal by hand, with Ada as the proposer. The first server ends at the
      // close of this block, before any time is turned for an answer, so the replies have to come
      // from the second.
      couple.ring = kRing;
      couple.proposer = ada;
    });
    other.Send<CS_PacketCoupleConfessionReq>([&](auto& request) {
      request.targetsn = Players::Find(server, "Linlu");
      request.content = "Dance with me?";
    });
  }
  GameServer server({.database = file});
  // The server runs once before the jump and once after it, so the inhabitants can take up what is
  // waiting and then find the time for an answer gone by.
  server.Do([] {});
  Time::Turn(10);
  server.Do([] {});
  server.Do([&] {
    EXPECT_EQ(Couples::Get(server, Couples::Of(server, ada)).status, COUPLE_STATUS::COUPLE_STATUS_WEDDING);
    EXPECT_NE(Couples::Of(server, ben), 0);
  });
}

TEST_F(Lovers, AnInhabitantJoinsAPartnersOpenRoomsUntilKicked) {
  int theo = 0;
  server.Do([&] {
    theo = Inhabitants::Named(server, "Theolo").usersn;
    Couples::Join(server, ada.usersn, theo, "Ours");
  });
  // Looks up Theolo's slot afresh on each call and returns -1 if he is not in the room. Empty
  // slots have no baseinfo, so that is tested before the number is compared.
  const auto slotOfHim = [&] {
    const auto slots = Slots(ada);
    const auto his = std::ranges::find_if(
        slots, [&](auto& slot) { return slot->baseinfo && slot->baseinfo->usersn == theo; });
    return his == slots.end() ? -1 : static_cast<int>(his - slots.begin());
  };
  Create(ada, "");
  Seconds(8);
  ASSERT_GE(slotOfHim(), 0);
  Leave(ada);
  Create(ada, "");  // Ada opens a second room; Theolo still waits in the first
  Seconds(30);
  ASSERT_GE(slotOfHim(), 0);
  // The slot is found while the capture is made, before the request is sent, since finding it
  // needs a request of its own.
  SendRequest<CS_PacketOperateSlotReq>(ada, [slot = slotOfHim()](auto& request) {
    request.slot = slot;
    request.operate = static_cast<int>(OPERATION::OPERATION_KICK_USER);
  });
  Seconds(15);
  EXPECT_LT(slotOfHim(), 0);
  Leave(ada);
  Create(ada, "");
  Seconds(15);
  EXPECT_LT(slotOfHim(), 0) << "nor does he come into her next room";
  Leave(ada);
  Create(ada);
  // Throws away earlier private messages, so that the check below sees just what follows the
  // invitation.
  ada.Heard<CS_PacketChatPrivateRes>();
  SendRequest<CS_PacketInviteReq>(ada, [&](auto& request) { request.targetsn = {theo}; });
  Seconds(8);
  EXPECT_GE(slotOfHim(), 0) << "but when she invites him";
  EXPECT_TRUE(ada.Heard<CS_PacketChatPrivateRes>().empty()) << "without an excuse";
  Leave(ada);
  Seconds(20);
  Create(ada);
  Seconds(15);
  EXPECT_LT(slotOfHim(), 0) << "whoever locks her room is alone";
  Leave(ada);
  // The invitation has also made up for the kick: he comes to an open room unasked again, as he
  // did in the beginning.
  Create(ada, "");
  Seconds(15);
  EXPECT_GE(slotOfHim(), 0);
}

TEST_F(Lovers, AnInhabitantLeavesAnOwnRoomToJoinAPartner) {
  // Gives the inhabitants time to open rooms of their own, one of which is picked below.
  Seconds(6);
  int host = 0;
  server.Do([&] {
    auto rooms = Rooms::All(server);
    auto& room = **std::ranges::find_if(rooms, [](Server::Room* room) { return room->IsWaiting(); });
    host = room.info.mastersn;
    // The hall's helpers act on the room in number. Creating Ada's room changes it, so the host's
    // is saved and put back before Info is asked about it.
    number = room.Number();
    Couples::Join(server, ada.usersn, host, "Ours");
  });
  // Ben stays behind as a guest when the host goes to Ada. The room must then pass to another
  // inhabitant and not to him.
  EXPECT_EQ(Enter(ben, ""), kYes);
  const int his = number;
  Create(ada, "");
  Seconds(8);
  EXPECT_TRUE(std::ranges::any_of(
      Slots(ada), [&](auto& slot) { return slot->baseinfo && slot->baseinfo->usersn == host; }));
  number = his;
  EXPECT_NE(Info().mastersn, ben.usersn) << "somebody else of the town hosts it now";
}

TEST_F(Lovers, AnInhabitantJoinsAPartnersRoomAfterTheCurrentDance) {
  int theo = 0;
  server.Do([&] {
    theo = Inhabitants::Named(server, "Theolo").usersn;
    Couples::Join(server, ada.usersn, theo, "Ours");
  });
  auto invite = [&](Guest& host) {
    SendRequest<CS_PacketInviteReq>(host, [&](auto& request) { request.targetsn = {theo}; });
    Seconds(8);
  };
  for (const bool isLocked : {false, true}) {
    Create(ben);
    invite(ben);
    // Theolo is now bound by Ben's dance. He gives Ada no excuse for a room she merely opened and
    // exactly one once she invites him, and he comes after Ben's room is over, even if hers is
    // locked.
    ASSERT_EQ(Start(ben), kYes);
    ada.Heard<CS_PacketChatPrivateRes>();
    Create(ada, isLocked ? kPassword : "");
    Seconds(8);
    EXPECT_TRUE(ada.Heard<CS_PacketChatPrivateRes>().empty()) << "no excuse to whoever has not asked";
    invite(ada);
    EXPECT_EQ(ada.Heard<CS_PacketChatPrivateRes>().size(), 1u);
    Leave(ben);
    Seconds(20);
    EXPECT_TRUE(std::ranges::any_of(
        Slots(ada), [&](auto& slot) { return slot->baseinfo && slot->baseinfo->usersn == theo; }));
    Leave(ada);
    // Gives Theolo time to get away from Ada's closed room before the next round starts from Ben's
    // again.
    Seconds(60);
  }
}

TEST_F(Lovers, AnInhabitantStopsWaitingForAPartnersFullRoom) {
  int theo = 0;
  // Starts as true so that the test can pass only if the server's own list says otherwise.
  bool isAwaited = true;
  server.Do([&] {
    theo = Inhabitants::Named(server, "Theolo").usersn;
    Couples::Join(server, ada.usersn, theo, "Ours");
  });
  Create(ada, "");
  const auto slots = static_cast<int>(Slots(ada).size());
  // Slot 0 is left out because Ada sits there. With the others closed there is no place for
  // Theolo, and the room must drop him from its invited players instead of holding him for good.
  for (int slot = 1; slot < slots; ++slot)
    SendRequest<CS_PacketOperateSlotReq>(ada, [&](auto& request) {
      request.slot = slot;
      request.operate = static_cast<int>(OPERATION::OPERATION_CLOSE);
    });
  Seconds(15);
  server.Do([&] { isAwaited = Rooms::Of(*server.FindPlayer(ada.usersn))->invited.contains(theo); });
  EXPECT_FALSE(isAwaited);
}

}  // namespace
