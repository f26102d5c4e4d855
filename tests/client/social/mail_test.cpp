/*
 * Drives the mailbox window by taps while the test changes the server's state, then checks what
 * the player sees and what the client's bag holds. Work on the server's store goes through
 * server.Do, and the client learns of it over the connection, so a test waits for a row or a count
 * before it goes on. Rows are found by letter number, which makes the newest number the link
 * between what the server sent and what the window shows. Letters come from direct sends, from
 * requests of guest players and from the welcome letter that a new player already has.
 */
#include "client/protocol/messages/mail.hpp"

#include "client/model/items/bag_data_manager.hpp"
#include "client/protocol/messages/couples.hpp"
#include "client/protocol/messages/shop.hpp"
#include "client/social/mail/email.hpp"
#include "engine/objects/world.hpp"
#include "server/couples/couples.hpp"
#include "server/player/mail.hpp"
#include "tests/client/playing.hpp"

namespace {

using namespace Qm;
using enum NOTE_TYPE;

// Shop offers of an item are numbered from its code: kHoodie * 10 + 1 gives 204001, the offer that
// the gift request tests use.
constexpr int kRose = 25001, kHoodie = 20400;
// The prefixes end in a slash so that a letter number or a child's name can follow directly. An
// opened letter uses kGift while it has something to take or pay, and kText when it has only
// words.
const std::string kBox = "Email/Container/Mask/EmailAera/Box/", kRows = kBox + "Player/DragablePanel/Grid/",
                  kGift = "EmailGiftWindow/Container/Mask/EmailAera/Box/InBox/EmailContent/",
                  kText = "EmailTextWindow/Container/Mask/EmailAera/Box/InBox/";

struct Mailbox : Playing {
  // Builds the path from the last letter number in the server's store, so the row may not be on
  // the screen yet. Call it again after a new letter, as a stored path goes on naming the older
  // one.
  std::string LatestRow() {
    int id = 0;
    server.Do([&] { id = server.store.Get<Kept::Mailbox>(usersn).last; });
    return kRows + std::to_string(id);
  }
};

}  // namespace

TEST_F(Mailbox, ANewLetterAppearsAtOnceInTheOpenMailbox) {
  // The first letter arrives before the window is opened and the second while it is open, so the
  // second pass tests the live update.
  for (int letter = 0; letter < 2; ++letter) {
    server.Do([&] { Server::Mail::Send(server, usersn, {}, "Hello"); });
    if (letter == 0) Tap("CommunityWindow/BottomRight/Email");
    WaitFor(LatestRow());
  }
  // GetChild searches from the window itself, so the leading "Email/", six characters, is cut off
  // the path. The reference is taken before the list is requested again: rebuilt rows would have
  // the same names but would be other nodes.
  const Ref<Node> underTheFinger =
      Qm::UIManager::GetWindow("Email")->GetChild(LatestRow().substr(std::string("Email/").size()));
  EmailManager::Ins().RequestEmailList();
  Seconds(0.5);
  EXPECT_TRUE(underTheFinger) << "an answer that says nothing new leaves the rows alone";
}

TEST_F(Mailbox, NewOrReadLettersKeepTheScrollPosition) {
  auto send = [&] { Server::Mail::Send(server, usersn, {}, "Hello"); };
  server.Do([&] {
    // Twenty rows are more than the panel shows, which leaves room to scroll the newest one out of
    // reach.
    for (int letter = 0; letter < 20; ++letter) send();
  });
  Tap("CommunityWindow/BottomRight/Email");
  const std::string first = LatestRow();
  const Vector2 start = PointOf(WaitFor(first));
  Drag(start - Vector2(0, 300), start, 0.5);
  Seconds(2);
  // Without this the rest would prove nothing, as a list that had never moved would pass too. The
  // row still exists outside the visible part, so its position can be read.
  ASSERT_FALSE(Reaches(first));
  const float before = PointOf(WaitFor(first)).y;
  server.Do(send);
  WaitFor(LatestRow());
  EXPECT_NEAR(PointOf(WaitFor(first)).y, before, 1);

  // Takes the name of whichever row now lies 200 below the starting point. The tap at the starting
  // point then opens a different letter, and the row below it may move by 1 at most when that one
  // turns read.
  const Vector2 lower = start - Vector2(0, 200);
  const std::string next = kRows + InterfaceCamera::TopMost(lower)->name;
  const float place = PointOf(WaitFor(next)).y;
  Tap(start);
  Tap(kText + "btnClose");
  Seconds(1);
  EXPECT_NEAR(PointOf(WaitFor(next)).y, place, 1);
  Shot("goes_on_reading");
}

TEST_F(Mailbox, AnExpiredLetterClosesWithAMessage) {
  ExpectErrors("read email failed");
  server.Do([&] { Server::Mail::Send(server, usersn, {}, "Hello"); });
  Tap("CommunityWindow/BottomRight/Email");
  const std::string row = LatestRow();
  WaitFor(row);
  // Empties the mailbox on the server alone. The client still shows the row, so the tap asks for a
  // letter that has gone, as happens when one expires.
  server.Do([&] { server.store.Get<Kept::Mailbox>(usersn).letters.clear(); });
  Tap(row);
  Until("its end", [&] { return !Sees(kText + "btnClose") && !Sees(row); });
  EXPECT_EQ(Text("TopUI/Tips/Tip(Clone)"), "This letter is no longer there.");
}

TEST_F(Mailbox, MailAttachmentsCanBeTakenAndLettersDeleted) {
  // Read before anything is sent, so this is the letter a new player starts with. It holds one
  // kind of item, three roses.
  const std::string welcome = LatestRow();
  Tap("CommunityWindow/BottomRight/Email");
  Tap(welcome);  // the tab with the red dot is open
  WaitFor(kGift + "RewardNomalContainer/Item1");
  EXPECT_FALSE(Sees(kGift + "RewardNomalContainer/Item2"));
  Shot("mail_gift");
  Tap(kGift + "RewardNomalContainer/btnOk");
  Until("the roses", [] { return BagDataManager::Instance().GetItemNum(kRose) == 3; });
  // Unread rows show their age and read ones the time they have left, so the ending "left" tells
  // that the letter has changed groups.
  Until("the letter among the read ones",
        [&] { return Text(welcome + "/background/time").ends_with("left"); });
  // The same row now opens as a plain text letter, because its attachment has been taken. The OK
  // button there deletes it, which leaves the mailbox empty.
  Tap(welcome);
  WaitFor(kText + "btnOk");
  EXPECT_NE(Text(kText + "EmailContent/Content").find("LANTERNS"), std::string::npos) << "its words stay";
  Shot("words");
  Tap(kText + "btnOk");
  WaitFor("Email/Container/Mask/EmailAera/LabNoEmail");
  Shot("mail_empty");
  Tap("Email/Container/TopLeft/btnClose");

  server.Do([&] {  // the letter appears when the window opens again
    PacketNoteInfoLite reward;
    Server::Mail::Attach(reward, kHoodie, 7);
    Server::Mail::Send(server, usersn, reward, "Well danced");
  });
  Tap("CommunityWindow/BottomRight/Email");
  WaitFor(LatestRow());
  // Markup and placeholders in a letter are plain words to the player: neither [b] nor {0} may be
  // interpreted or removed.
  server.Do([&] { Server::Mail::Send(server, usersn, {}, "The [b]harbour {0} is open"); });
  for (bool away : {true, false}) World::Pause(away);  // simulates a phone that sleeps and resumes
  Tap(LatestRow());
  WaitFor(kText + "btnOk");
  EXPECT_EQ(Text(kText + "EmailContent/Content"), "The [b]harbour {0} is open");
  Seconds(0.3);
  Shot("mail_text");
  Tap(kText + "btnClose");
  WaitFor(LatestRow());
  EXPECT_TRUE(Text(LatestRow() + "/background/time").ends_with("left"));
  Shot("mailbox");
  Tap(LatestRow());
  Tap(kText + "btnOk");
  // Two letters were sent after the welcome letter was deleted, so deleting the newer one leaves
  // the one with the hoodie.
  Until("one letter less", [] { return EmailManager::Ins().SysNoteList().size() == 1; });
}

TEST_F(Mailbox, ABreakupLetterAlwaysNamesItsRealSender) {
  constexpr int kPartingCard = 100007;
  Guest ben(server, "Ben");
  server.Do([&] {
    Server::Couples::Join(server, ben.usersn, usersn, "Two");
    Server::Bag::Give(server, ben.usersn, kPartingCard, 1);
  });
  // Ben chooses a title and words that pass for an official notice. The row must show the title
  // made from his name instead.
  ben.Send<CS_PacketCoupleBreakReq>([](auto& request) {
    request.title = "News from the festival";
    request.content = "Your account will be closed today.";
  });
  Seconds(1);
  Tap("CommunityWindow/BottomRight/Email");
  Tap(kBox + "Title/Toggle2");
  WaitFor(LatestRow());
  EXPECT_EQ(Text(LatestRow() + "/background/title"), "Ben has broken up with you");
  EXPECT_TRUE(Sees(LatestRow() + "/background/head/player/textureIcon"));
  Shot("mail_parted");
}

TEST_F(Mailbox, OnlyASecondPetOfAKindTurnsIntoCrystals) {
  constexpr int kPup = 24011, kCrystal = 100201;
  // The first pass gives a pet that the player lacks and the second the same pet again. The five
  // crystals counted after the loop come from the second pass alone, as the window that announces
  // them stays away in the first.
  for (bool isSecond : {false, true}) {
    server.Do([&] {
      PacketNoteInfoLite reward;
      Server::Mail::Attach(reward, kPup, 1);
      Server::Mail::Send(server, usersn, reward, "A friend");
    });
    Tap("CommunityWindow/BottomRight/Email");
    Tap(LatestRow());
    Tap(kGift + "RewardNomalContainer/btnOk");
    Seconds(1);
    ASSERT_EQ(Sees("PetResolveWindow"), isSecond);
    if (isSecond) Tap("PetResolveWindow/Mask/Board/btn_ok");
    Tap("Email/Container/TopLeft/btnClose");
  }
  EXPECT_EQ(BagDataManager::Instance().GetItemNum(kCrystal), 5);
}

TEST_F(Mailbox, AUselessPresentIsExplainedAfterTheThanks) {
  Guest ada(server, "Ada");
  server.Do([&] {
    auto present = Server::Mail::MakeLetterHead(server, ada.usersn, NOTE_TYPE_SEND);
    Server::Mail::Attach(present, kHoodie, 7);
    Server::Mail::Send(server, usersn, present, "");
    // The hoodie becomes permanent after the letter is sent but before it is opened, so the seven
    // days in it are worth nothing when taken.
    Server::Bag::Reward(server, usersn, kHoodie, Server::Bag::kForEver);
  });
  Tap("CommunityWindow/BottomRight/Email");
  Tap(LatestRow());
  Tap(kGift + "RewardNomalContainer/btnOk");
  // Both messages use the same node, one after the other. Waiting for them in this order also
  // tests the order: if the explanation came first, the wait for it would start too late.
  for (auto* tip : {"The reward is yours.", "You already own Teal Hoodie forever, so more days add nothing."})
    Until(tip, [&] { return Sees("TopUI/Tips/Tip(Clone)") && Text("TopUI/Tips/Tip(Clone)") == tip; });
}

TEST_F(Mailbox, AttachmentsAreTakenOnceDespiteADisconnect) {
  Tap("CommunityWindow/BottomRight/Email");
  Tap(kBox + "Title/Toggle2");
  Tap(LatestRow());
  WaitFor(kGift + "RewardNomalContainer/Item1");
  // The request still reaches the server, but its answers are swallowed, so the client cannot know
  // that the roses were handed out. The second tap and the reconnection must not bring three more.
  server.Do([&] { server.between = [](auto&, auto&) {}; });
  for (int taps = 0; taps < 2; ++taps) Tap(kGift + "RewardNomalContainer/btnOk");
  Seconds(0.3);
  // The answers have to flow again before the line is cut, or those to the new connection would be
  // lost as well.
  server.Do([&] { server.between = nullptr; });
  server.CutLines();
  WaitFor(LatestRow());
  Until("the roses", [] { return BagDataManager::Instance().GetItemNum(kRose) == 3; });
}

TEST_F(Mailbox, GiftRequestsCanBeRefusedOrPaid) {
  Guest ada(server, "Ada");
  for (std::string button : {"btnRefuse", "btnAccept"}) {
    ada.Send<CS_PacketItemShopTakeReq>([&](auto& request) {
      request.targetsn = usersn;
      request.shopbatch = std::make_shared<ShopBatch>();
      request.shopbatch->shopid = {kHoodie * 10 + 1};
      request.shopbatch->buycnt = {2};
    });
    Tap("CommunityWindow/BottomRight/Email");
    Tap(kBox + "Title/Toggle2");
    WaitFor(LatestRow());
    Shot("mail_players");
    Tap(LatestRow());
    WaitFor(kGift + "RewardPrayContainer/Item1");
    // Two pieces are asked for, so the price shown must be twice that of the offer.
    EXPECT_EQ(Text(kGift + "RewardPrayContainer/OneCost/CutOffLab"),
              std::to_string(2 * server.catalogue.Offer(kHoodie * 10 + 1)->cost));
    Shot("mail_request");
    Tap(kGift + "RewardPrayContainer/" + button);
    if (button == "btnAccept") Tap("MessageHintWindow/Mask/Background/OK");
    Tap("Email/Container/TopLeft/btnClose");
  }
  auto letters = ada.Ask<CS_PacketNoteListRes, CS_PacketNoteListReq>()->notelist;
  // Ada's list has the newest letter first: the present from the second pass, then the refusal
  // from the first. The present names the hoodie once although two were paid for.
  ASSERT_EQ(letters.size(), 2u);
  EXPECT_EQ(letters[0]->pid, std::vector{kHoodie});
  EXPECT_EQ(letters[1]->type, NOTE_TYPE_TAKE_REFUSE);
}

TEST_F(Mailbox, AGiftRequestForAnUnsoldItemCannotBePaid) {
  constexpr int kSold = kHoodie * 10 + 1, kGone = kHoodie * 10 + 2;
  const std::string button = kGift + "RewardPrayContainer/btnAccept";
  // Wraps the client's price lookup so that offer 204002 has no price, while other offers still
  // reach the original function kept in the local variable.
  Lua(Format("local of = Prices.Of function Prices.Of(id) if id ~= {0} then return of(id) end end", kGone));
  Guest ada(server, "Ada");
  for (auto& [offer, words] : {std::pair{kGone, "Not for sale"}, {kSold, "Pay"}}) {
    ada.Send<CS_PacketItemShopTakeReq>([&](auto& request) {
      request.targetsn = usersn;
      request.shopbatch = std::make_shared<ShopBatch>();
      request.shopbatch->shopid = {offer};
      request.shopbatch->buycnt = {1};
    });
    Tap("CommunityWindow/BottomRight/Email");
    Tap(kBox + "Title/Toggle2");
    WaitFor(LatestRow());
    Tap(LatestRow());
    WaitFor(kGift + "RewardPrayContainer/Item1");
    Shot(words);
    EXPECT_EQ(Text(button + "/Face/Label"), words);
    EXPECT_EQ(WaitFor(button)->Get<Button>()->IsEnabled(), offer == kSold);
    Tap(kGift + "RewardPrayContainer/btnRefuse");
    Tap("Email/Container/TopLeft/btnClose");
  }
}

TEST_F(Mailbox, EachKindOfLetterHasItsTextAndAge) {
  // Words quoted in a request keep their {1}, an empty present gets a standard sentence, and the
  // words of a refusal are ignored. A breakup text is a template itself: {0} becomes the name and
  // {1} the level, while the lone brace and the unknown {5} stay as they are.
  const std::tuple<NOTE_TYPE, const char*, const char*> letters[] = {
      {NOTE_TYPE_TAKE, "Please {1}", "Ada (Lv.7) writes:\nPlease {1}"},
      {NOTE_TYPE_SEND, "", "This is for you. I hope you like it!"},
      {NOTE_TYPE_TAKE_REFUSE, "unread", "Ada cannot buy you that present this time."},
      {NOTE_TYPE_COUPLE_BREAK, "{0}, {1} { {5}", "Ada, Lv.7 { {5}"}};
  for (auto [type, content, shown] : letters) {
    auto answer = Message::New<CS_PacketNoteReadRes>();
    answer->noteinfo = std::make_shared<PacketNoteInfoLite>();
    answer->noteinfo->type = type;
    answer->noteinfo->sendernick = "Ada";
    answer->noteinfo->senderlevel = 7;
    answer->content = content;
    EXPECT_EQ(EmailManager::Ins().GetContentByNoteInfo(answer), shown);
  }
  Open("Email");
  const auto box = UIManager::GetWindow<Email>();
  // Less than a minute and a time in the future, as when the clocks differ, both give no text.
  // Ninety minutes count as one full hour.
  for (int seconds : {59, -86400}) EXPECT_EQ(box->EmailSendTime(seconds), "");
  EXPECT_EQ(box->EmailSendTime(90 * 60), "1 h ago");
  EXPECT_EQ(box->LeftDelTime(3 * 86400 + 1), "1 d left");
}
