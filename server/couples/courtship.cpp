// Love letters, proposals and partings. Each is stored with its couple or its reader until it is answered or
// too old; a second answer changes nothing.
#include <ranges>

#include "client/protocol/messages/couples.hpp"
#include "server/chat/crier.hpp"
#include "server/core/checks.hpp"
#include "server/core/days.hpp"
#include "server/core/every.hpp"
#include "server/core/results.hpp"
#include "server/couples/couples.hpp"
#include "server/player/channels.hpp"
#include "server/player/mail.hpp"
#include "server/player/news.hpp"
#include "server/player/portrait.hpp"
#include "server/player/relations.hpp"
#include "server/shop/till.hpp"

namespace Server {

using namespace Qm;
using enum ret_error_code;
using enum COUPLE_STATUS;
using Couples::kLongestLetter;

namespace {

// kLetterStays serves proposals too: ExpireOldProposal ends one after the same 30 days.
constexpr int kSeparationCard = 100007, kLetterStays = 30 * kDay;
constexpr std::size_t kMostLetters = 60;  // all fit into one message
// A player may ask three times a minute. A wish to part that is an hour old counts as refused, see
// ExpirePartingWishes.
constexpr int kAsksToPart = 3, kPartingStays = kHour;

// Tells the writer that a letter stays unanswered, unless the writer has found a partner.
void ReportNoAnswer(GameServer& server, int writer, int reader) {
  if (!Players::Exists(server, writer) || !Players::Exists(server, reader) || Couples::Of(server, writer))
    return;
  Mail::Send(server, writer, {},
             server.catalogue.Text("server_couple_silent", Players::Base(server, reader).nick));
}

// Returns the stored list itself, so that changes by the callers reach the record, and first
// removes letters older than 30 days. The functions here reach letters only through it, and so
// neither list nor answer an expired one. A letter exactly 30 days old still stays. Its writer is
// told once, because the letter goes in the same pass.
auto& LettersTo(GameServer& server, int usersn) {
  auto& letters = server.store.Get<Kept::Love>(usersn).letters;
  std::erase_if(letters, [&](auto& letter) {
    const bool isOld = Now() - letter->date > kLetterStays;
    if (isOld) ReportNoAnswer(server, letter->from, usersn);
    return isOld;
  });
  return letters;
}

// Expires the letters of players who never open the list.
void ExpireOldLetters(GameServer& server) {
  ForEachRecord<Kept::Love>(server, [](GameServer& server, int usersn) { LettersTo(server, usersn); });
}

// False if one has blocked the other; letters then wait unread.
bool HaveNotBlocked(GameServer& server, int reader, int writer) {
  return !Relations::HasBlocked(server, reader, writer) && !Relations::HasBlocked(server, writer, reader);
}

// Returns whether there was a letter to remove. If one of the two has blocked the other, the
// letter stays in place and the result is false, so AnswerLetter treats it like a missing one.
bool RemoveLetter(GameServer& server, int reader, int from) {
  return HaveNotBlocked(server, reader, from) &&
         std::erase_if(LettersTo(server, reader), [&](auto& letter) { return letter->from == from; });
}

void ListLetters(Session& player, const CS_PacketCoupleConfessListReq&,
                 CS_PacketCoupleConfessListRes& answer) {
  auto& letters = LettersTo(player.server, player.usersn);  // older records may exceed the limit
  // New letters are appended, so this takes the newest 60: of 75 letters it drops the first 15, of
  // 40 none. The inner min keeps the unsigned subtraction from wrapping around on short lists.
  // Letters hidden by a block still count towards the 60.
  for (auto& letter : letters | std::views::drop(letters.size() - std::min(letters.size(), kMostLetters)))
    SkipIfDamaged(player.server, [&] {
      if (!HaveNotBlocked(player.server, player.usersn, letter->from)) return;
      auto info = std::make_shared<ConfessInfo>();
      FillPlayerFields(*info, Players::Base(player.server, letter->from));
      info->content = letter->text;
      info->type = letter->type;
      info->sec = Now() - letter->date;
      answer.confessinfo.push_back(info);
    });
}

// Stores the letter with the reader first and notifies afterwards, so that it can be read later
// even if no push goes out. A writer can have one waiting letter per reader; the next is possible
// once the first is answered, dropped or expired.
void SendLoveLetter(Session& player, const CS_PacketCoupleConfessionReq& request,
                    CS_PacketCoupleConfessionRes& answer) {
  const int type = answer.type = request.type ? 1 : 0, target = request.targetsn;
  auto& server = player.server;
  Require(target != player.usersn && Players::Exists(server, target), ERROR_SOCIAL_USER_NOEXIST);
  Require(!Couples::Of(server, player.usersn), ERROR_COUPLE_CONFESSION_I_COUPLED);
  Require(!Couples::Of(server, target), ERROR_COUPLE_CONFESSION_REPLY_U_COUPLED);
  Require(!server.store.Get<Kept::Character>(target).refusesLoveLetters &&
              !Relations::HasBlocked(server, target, player.usersn),
          ERROR_COUPLE_CONFESSION_U_REFUSE);
  Require(!Trim(request.content).empty(), ERROR_COUPLE_CONFESSION_INTRO);
  RequireReadable(request.content, kLongestLetter);
  auto& letters = LettersTo(server, target);
  Require(!std::ranges::count(letters, player.usersn, [](auto& letter) { return letter->from; }),
          ERROR_SOCIAL_OPERATE_REPEAT);
  // Comes after the checks above, so that a letter they refuse costs nothing.
  Wallet::Pay(player, type ? MONEYTYPE::MCASH : MONEYTYPE::GCASH,
              server.catalogue.Value(type ? "SENIOR_EXPRESSING_COST" : "EXPRESSING_COST"),
              ERROR_COUPLE_CONFESSION_NOMONEY);

  auto& letter = *letters.emplace_back(std::make_shared<Kept::LoveLetter>());
  letter.from = player.usersn;
  letter.text = request.content;
  letter.type = type;
  letter.date = Now();
  // Adds first and trims afterwards, so the new letter competes with the old ones. With 60 letters
  // waiting, the 61st makes PickToDrop choose one; if it chooses the new one, which is last, the
  // request is refused. The loop runs more than once for an older record that was already above
  // the limit.
  while (letters.size() > kMostLetters) {
    const auto first = Relations::PickToDrop(server, target, letters, &Kept::LoveLetter::from);
    Require(first != letters.end() - 1, kNoRoomThere);
    ReportNoAnswer(server, (*first)->from, target);
    letters.erase(first);
  }
  News::Write(server, target, MessageType::MessageType_CoupleApp, player.usersn);
  if (!Relations::MayInterrupt(server, target, player.usersn, "love letters")) return;  // waits in the list
  Tell<CS_PacketCoupleConfessionRes>(server, target, [&](auto& push) {
    push.res = ERROR_COUPLE_CONFESSION_NOTICE;
    push.sourcesn = player.usersn;
    push.sourcenick = Players::Base(server, player.usersn).nick;
    push.content = request.content;
    push.type = type;
  });
}

// For words that may be left out: unsuitable text is dropped and the action goes on, while
// SendLoveLetter refuses it.
std::string PlainOrEmpty(const std::string& text) { return IsPlainText(text, kLongestLetter) ? text : ""; }

// Settles one letter. A refusal goes back as a mail and a push; an acceptance joins the two. The
// refusal returns before the checks for existing couples, so a reader who has found a partner can
// still turn down old letters.
void AnswerLetter(Session& player, const CS_PacketCoupleReplyReq& request, CS_PacketCoupleReplynRes& answer) {
  auto& server = player.server;
  const int sender = answer.targetsn = request.sourcesn;
  const bool accept = answer.accept = request.accept;
  // Without the test of `sender`, a single player who sends 0 would count as the partner of 0,
  // because PartnerOf returns 0 for none.
  const bool isPartner = sender && Couples::PartnerOf(server, player.usersn) == sender;
  // RemoveLetter must stand first: it takes the letter away even when the sender is already the
  // partner. The second part lets an acceptance succeed after the partner's own acceptance has
  // removed this letter.
  Require(RemoveLetter(server, player.usersn, sender) || (accept && isPartner),
          ERROR_COUPLE_CONFESSION_REPLY_FAILED);
  answer.targetnick = Players::Base(server, sender).nick;
  if (isPartner) return;  // both had written, and the partner accepted first
  auto tell = [&](auto& push) {
    push.res = ERROR_COUPLE_CONFESSION_REPLY_NOTICE;
    push.targetsn = player.usersn;
    push.targetnick = Players::Base(server, player.usersn).nick;
    push.accept = accept;
  };
  if (!accept) {
    Mail::Send(server, sender,
               Mail::MakeLetterHead(server, player.usersn, NOTE_TYPE::NOTE_TYPE_COUPLE_REFUSE),
               PlainOrEmpty(request.content));
    return Tell<CS_PacketCoupleReplynRes>(server, sender, tell);
  }
  Require(!Couples::Of(server, player.usersn), ERROR_COUPLE_CONFESSION_REPLY_I_COUPLED);
  Require(!Couples::Of(server, sender), ERROR_COUPLE_CONFESSION_REPLY_U_COUPLED);
  RemoveLetter(server, sender, player.usersn);  // a letter in the other direction is settled too
  Couples::Join(server, sender, player.usersn, request.couplename);
  Couples::SendOrMail<CS_PacketCoupleReplynRes>(server, sender, player.usersn, "server_couple_yes", tell);
}

// A repeated tap, or a plain proposal after a deluxe one, costs nothing. Unanswered or refused proposals may
// be repeated, but only once a minute: the question interrupts the partner.
void Propose(Session& player, const CS_PacketCoupleMarriageReq& request, CS_PacketCoupleMarriageRes& answer) {
  auto& server = player.server;
  answer.itemcode = request.itemcode;
  const int type = answer.type = request.type ? 1 : 0;
  auto& couple = Couples::RequireCouple(player, ERROR_COUPLE_MARRIAGE_NOSTATUS);
  Require(couple.status == COUPLE_STATUS_LOVER, ERROR_COUPLE_MARRIAGE_NOSTATUS);
  Require(!couple.proposer || couple.proposer == player.usersn, ERROR_COUPLE_MARRIAGE_COUPLE_NOTSTATUS);
  Require(couple.level >= server.catalogue.Value("MARRIAGE_LVL"), ERROR_COUPLE_MARRIAGE_NO_LEV);
  Require(std::ranges::count(couple.rings, request.itemcode), ERROR_COUPLE_MARRIAGE_NO_RING);
  // True only for the step from plain to deluxe. Once isSenior is set, another deluxe request
  // counts as a repetition and is not charged.
  const bool isFine = type && !couple.isSenior;
  const bool isAsked = couple.proposer && couple.ring == request.itemcode && !isFine;
  const int partner = Couples::PartnerOf(server, player.usersn);
  Require(server.FindPlayer(partner), ERROR_COUPLE_MARRIAGE_COUPLE_OFFLINE);
  if (isFine)
    Wallet::Pay(player, MONEYTYPE::MCASH, server.catalogue.Value("SENIOR_MARRIAGE_COST"),
                ERROR_COUPLE_MARRIAGE_APPNOMONEY);
  // Within the minute, a repeated tap gets a normal answer without asking the partner again, while
  // another ring is refused as too fast. After the minute, even the same question goes out again.
  if (!player.IsWithinRateLimit("proposal", 1, kMinute)) return Require(isAsked, kTooFast);
  if (isFine) {
    couple.isSenior = true;
    Crier::AnnounceWithBanner(server, HENGFU_TYPE::HENGFU_SYSTEM_MARRIAGE,
                              Players::Base(server, player.usersn).nick, Players::Base(server, partner).nick);
  }
  couple.proposer = player.usersn;
  // A repeated proposal restarts the 30 days in ExpireOldProposal.
  couple.proposed = Now();
  couple.ring = request.itemcode;
  Couples::Publish(server, Couples::Of(server, player.usersn));
  Tell<CS_PacketCoupleMarriageRes>(server, partner, [&](auto& push) {
    push.res = ERROR_COUPLE_MARRIAGE_NOTICE;
    push.itemcode = request.itemcode;
    // Taken from the couple, not from the request: a plain repetition of a deluxe proposal still
    // appears as deluxe.
    push.type = couple.isSenior;
    push.content = PlainOrEmpty(request.content);
  });
}

// Clears isSenior in both cases, so that a later deluxe proposal is charged and announced anew.
// The ring stays after an acceptance only; a refusal leaves the status as it was.
void EndProposal(Kept::Couple& couple, bool accept) {
  couple.proposer = 0;
  couple.isSenior = false;
  if (accept)
    couple.status = COUPLE_STATUS_WEDDING;
  else
    couple.ring = 0;
}

void AnswerProposal(Session& player, const CS_PacketCoupleMarriageReplyReq& request,
                    CS_PacketCoupleMarriageReplyRes& answer) {
  auto& server = player.server;
  const bool accept = answer.accept = request.accept;
  auto& couple = Couples::RequireCouple(player, ERROR_COUPLE_MARRIAGEREPLY_FAILED);
  // With no open proposal, accepting an already accepted one, or refusing while still lovers,
  // succeeds without effect. An acceptance while still lovers falls through and fails at the
  // proposer check below.
  const bool isDoubledTap =
      !couple.proposer && couple.status == (accept ? COUPLE_STATUS_WEDDING : COUPLE_STATUS_LOVER);
  if (isDoubledTap) return;
  const int partner = Couples::PartnerOf(server, player.usersn);
  Require(couple.proposer == partner, ERROR_COUPLE_MARRIAGEREPLY_FAILED);
  EndProposal(couple, accept);
  Couples::Publish(server, Couples::Of(server, player.usersn));
  Couples::SendOrMail<CS_PacketCoupleMarriageReplyRes>(
      server, partner, player.usersn, accept ? "server_couple_engaged" : "server_couple_not_yet",
      [&](auto& push) {
        push.res = ERROR_COUPLE_MARRIAGEREPLY_ACCEPT;
        push.accept = accept;
      });
}

void ReportPartingAnswer(GameServer& server, int asker, int partner, bool accept) {
  Couples::SendOrMail<CS_PacketCoupleSeprateReplyRes>(
      server, asker, partner, accept ? "server_couple_parted" : "server_couple_stays", [&](auto& push) {
        push.res = ERROR_COUPLE_SEPRATE_REPLY_NOTICE;
        push.accept = accept;
      });
}

// Refuses wishes to part that were not answered in time.
void ExpirePartingWishes(GameServer& server, int couple) {
  auto& wishes = Couples::Get(server, couple).partings;
  // Loops over a copy, because the erase below would invalidate the iterators of the original. The
  // copy shares its wishes with the stored list, so erase finds the same pointer.
  for (auto& wish : std::vector(wishes)) {
    LimitDeadline(wish->date, 0);
    if (Now() < wish->date + kPartingStays) continue;
    std::erase(wishes, wish);
    ReportPartingAnswer(server, wish->usersn, Couples::PartnerOf(server, wish->usersn), false);
  }
}

void ExpireOldProposal(GameServer& server, int number) {
  auto& couple = Couples::Get(server, number);
  if (!couple.proposer) return;
  // A record without a date starts its 30 days now; otherwise 0 would look long overdue and end
  // the proposal at once.
  if (!couple.proposed) couple.proposed = Now();
  LimitDeadline(couple.proposed, 0);
  if (Now() < couple.proposed + kLetterStays) return;
  // Kept aside because EndProposal resets it and the letter below needs it.
  const int proposer = couple.proposer;
  EndProposal(couple, false);
  Couples::Publish(server, number);
  Couples::SendInfo(server, number);
  Couples::SendLetter(server, proposer, Couples::PartnerOf(server, proposer), "server_couple_no_word");
}

// Expires old questions from a minute after the start: partners who return by then may answer first.
void ExpireOldQuestions(GameServer& server) {
  server.After(kMinute, [&server] {
    Every(server, kMinute, [](GameServer& server) {
      ForEachRecord<Kept::Couple>(server, ExpirePartingWishes);
      ForEachRecord<Kept::Couple>(server, ExpireOldProposal);
    });
  });
}

// Returns whether there was one. AskToPart uses it to replace a wish, AnswerParting to make sure
// that there is something to answer.
bool RemovePartingWish(Kept::Couple& couple, int usersn) {
  return std::erase_if(couple.partings, [&](auto& wish) { return wish->usersn == usersn; });
}

void SendPartingWish(GameServer& server, int usersn) {
  Tell<CS_PacketCoupleSeprateRes>(server, usersn, [](auto& push) { push.res = ERROR_COUPLE_SEPRATE_NOTICE; });
}

// Asks again after a reconnect: the first message may have been lost with the connection.
void ResendPartingWish(Session& player, const MissedMessagesRequested&) {
  const int partner = Couples::PartnerOf(player.server, player.usersn);
  if (!partner) return;
  auto& wishes = Couples::Get(player.server, Couples::Of(player.server, player.usersn)).partings;
  // Looks for the partner's wish only; the player's own, which may be in the same list, is a
  // question to the other side.
  if (std::ranges::count(wishes, partner, [](auto& wish) { return wish->usersn; }))
    SendPartingWish(player.server, player.usersn);
}

void AskToPart(Session& player, const CS_PacketCoupleSeprateReq&, CS_PacketCoupleSeprateRes&) {
  auto& couple = Couples::RequireCouple(player, ERROR_COUPLE_SEPRATE_SINGLE);
  const int partner = Couples::PartnerOf(player.server, player.usersn);
  Require(player.server.FindPlayer(partner), ERROR_COUPLE_SEPRATE_OFFLINE);
  Require(player.IsWithinRateLimit("parting", kAsksToPart, kMinute), ERROR_SOCIAL_OPERATE_REPEAT);
  // Keeps one wish per player, and the hour starts again with the new one.
  RemovePartingWish(couple, player.usersn);
  auto& wish = *couple.partings.emplace_back(std::make_shared<Kept::PartingWish>());
  wish.usersn = player.usersn;
  wish.date = Now();
  SendPartingWish(player.server, partner);
}

void AnswerParting(Session& player, const CS_PacketCoupleSeprateReplyReq& request,
                   CS_PacketCoupleSeprateReplyRes& answer) {
  auto& server = player.server;
  const bool accept = answer.accept = request.accept;
  auto& couple = Couples::RequireCouple(player, ERROR_COUPLE_SEPRATE_REPLY_SINGLE);
  // Must be read before Separate: afterwards the player has no partner to look up.
  const int partner = Couples::PartnerOf(server, player.usersn);
  Require(RemovePartingWish(couple, partner), ERROR_COUPLE_SEPRATE_REPLY_FAILED);
  if (accept) Couples::Separate(server, Couples::Of(server, player.usersn));
  ReportPartingAnswer(server, partner, player.usersn, accept);
}

// Parts the couple without the partner's consent, at the price of one separation card. The partner
// is sent both a letter and a push.
void BreakUp(Session& player, const CS_PacketCoupleBreakReq& request, CS_PacketCoupleBreakRes&) {
  auto& server = player.server;
  Couples::RequireCouple(player, ERROR_COUPLE_BREAK_SINGLE);
  const int partner = Couples::PartnerOf(server, player.usersn);
  Till::UseOrBuy(player, kSeparationCard, 1, ERROR_COUPLE_BREAK_NO_MONEY);
  Couples::Separate(server, Couples::Of(server, player.usersn));
  const auto head = Mail::MakeLetterHead(server, player.usersn, NOTE_TYPE::NOTE_TYPE_COUPLE_BREAK);
  const std::string words = PlainOrEmpty(request.content);
  Mail::Send(server, partner, head,
             words.empty() ? server.catalogue.Text("server_couple_parted", head.sendernick) : words);
  Tell<CS_PacketCoupleBreakRes>(server, partner, [](auto& push) { push.res = ERROR_COUPLE_BREAK_NOTICE; });
}

const Handlers kCourtship{Answer(ListLetters),
                          Answer(SendLoveLetter),
                          Answer(AnswerLetter),
                          Answer(Propose),
                          Answer(AnswerProposal),
                          Answer(AskToPart),
                          Answer(AnswerParting),
                          Answer(BreakUp),
                          When(ResendPartingWish),
                          OnServerStart(ExpireOldQuestions),
                          OnServerStart([](GameServer& server) { Every(server, kHour, ExpireOldLetters); })};

}  // namespace

}  // namespace Server
