// Tests love letters: sent from the square, and read under the lovers' tree.
#include "client/protocol/messages/couples.hpp"
#include "client/protocol/messages/shop.hpp"
#include "engine/widgets/input_field.hpp"
#include "tests/client/couples/in_love.hpp"
#include "tools/journey/double_tap.hpp"

namespace {

using namespace Qm;

const std::string kDialog = "ConfessReCheckWindow/Mask/Background/",
                  kConfess = "SocialSystemMenu/Actions/kissit", kList = "MyRecvLoveLetter/Mask/",
                  kLetter = "MyRecvLoveLetter/LoveLetterPreview/Mask/",
                  kRow = kList + "Scroll View/Container/Element(Clone)",
                  kLetters =
                      "LoversTreeWindow/Container/BottomRight/Panel/rank(Clone)/br/bottom/ButtonLoveLetter";

// Ada is created after the base class, whose server she needs. Unlike in a test about married
// life, the two begin without being a couple, so that a letter can still win her.
struct LettersJourney : InLove {
  Guest ada{server, "Ada"};
};

TEST_F(LettersJourney, ALetterIsWrittenAndSentOnce) {
  // Switches whether Ada accepts letters at all, so one test can cover both a refused letter and a
  // delivered one.
  auto takesLetters = [&](bool yes) {
    ada.Send<CS_PacketAcceptBillReq>([&](auto& request) { request.acceptconfess = yes; });
  };
  Tap("CommunityWindow/BottomRight/SocialSystemWindow");
  Type("SocialSystemWindow/Wanted", std::to_string(ada.usersn));
  Tap("SocialSystemWindow/Find");
  Tap("SocialSystemWindow/Page/List/View/board/element(Clone)/Row/Left");
  Tap(kConfess);
  Shot("write");
  Tap(kDialog + "ButtonClose");

  takesLetters(false);
  Tap(kConfess);
  // Empties the field first, so that only the typed text is in it. A row of 300 wide letters shows
  // how the dialog copes with a long line.
  WaitFor(kDialog + "Board/Input")->Get<InputField>()->SetValue("");
  Type(kDialog + "Board/Input", std::string(300, 'W'));
  Shot("write_long");
  Tap(kDialog + "OKTwo");
  Seconds(1);
  Shot("write_refused");
  EXPECT_TRUE(ada.Heard<CS_PacketCoupleConfessionRes>().empty());

  takesLetters(true);
  Tap(kConfess);
  Tap(kDialog + "OKOne");
  TapBlindly(*this, PointOf(WaitFor(kDialog + "OKOne")));  // a second tap while the dialog closes
  Seconds(1);
  Shot("write_sent");
  // The confirm button was hit twice, yet Ada may get only one letter.
  EXPECT_EQ(ada.Heard<CS_PacketCoupleConfessionRes>().size(), 1u);
  ada.Send<CS_PacketCoupleReplyReq>([&](auto& request) {
    request.sourcesn = usersn;
    request.accept = true;
  });
  Until("the news", [&] { return IsOpen("ConfessOKJumpWindow"); });
  Shot("write_yes");
  // Nothing is tapped here: the window has to close by itself within the limit of 4.
  Until("their end", [&] { return !IsOpen("ConfessOKJumpWindow"); }, 4);
}

TEST_F(LettersJourney, LettersAreReadAndAnsweredUnderTheTree) {
  Drag({200, 300}, {700, 300});
  Seconds(1);
  Tap("sign_lovers_tree/Board");
  Tap(kLetters);
  Seconds(1);
  Shot("letters_none");
  Tap(kList + "ButtonClose");

  std::vector<std::unique_ptr<Guest>> writers;
  // Writers 0, 3 and 6 send one long word without spaces, the others a short question, and the two
  // letter types alternate. The list thus has both kinds of length and type.
  for (int i = 0; i < 8; ++i) {
    writers.push_back(std::make_unique<Guest>(server, Format("Writer {0}", i)));
    writers.back()->Send<CS_PacketCoupleConfessionReq>([&](auto& request) {
      request.targetsn = usersn;
      request.content = i % 3 ? "Dance with me?" : std::string(200, 'W');
      request.type = i % 2;
    });
  }
  Tap("RecvConfessionWindow/Mask/ButtonClose");
  Tap(kLetters);
  Tap(kRow);
  Seconds(1);
  Shot("letters_long");
  Tap(kLetter + "ButtonClose");
  // Keeps the point on the screen, not the row. After the scrolling another letter lies there, and
  // the second tap must open that same letter again.
  const Vector2 row = PointOf(WaitFor(kRow));
  Drag(row - Vector2(0, 200), row + Vector2(0, 100), 1);  // scrolls to the end of the list
  Seconds(2);
  Shot("letters_last");
  Tap(row);
  const std::string writer = Text(kLetter + "LabelTitle");
  Tap(kLetter + "ButtonClose");
  Tap(row);
  EXPECT_EQ(Text(kLetter + "LabelTitle"), writer);  // the list has kept its scroll position
  Tap(kLetter + "ButtonInfo");
  Tap("PersonalWindow/Mask/TopLeft/Return");

  Tap(kLetters);
  // Answers the first letter in the list, which must be open and not empty. It takes the count
  // beforehand and waits until it drops, so the next call can't hit the letter just answered.
  auto answer = [&](const char* button) {
    const auto before = LoversTreeMgr::Ins().coufessInfo().size();
    Tap(kRow);
    Seconds(0.5);  // time to read the letter
    Tap(kLetter + button);
    Until("one less", [&] { return LoversTreeMgr::Ins().coufessInfo().size() < before; });
  };
  answer("ButtonRefuse");
  answer("ButtonDel");
  server.Do([&] {
    // The first two rows came from writers 0 and 1. One was refused and the other deleted, and
    // both writers must find a refusal as their newest mail.
    for (int i : {0, 1}) {
      auto& mail = server.store.Get<Kept::Mailbox>(writers[i]->usersn).letters;
      EXPECT_EQ(mail.back()->head->type, NOTE_TYPE::NOTE_TYPE_COUPLE_REFUSE);
    }
    Server::Couples::Join(server, writers[2]->usersn, ada.usersn, "Taken");
  });
  Tap(kRow);
  Seconds(0.5);
  // Tapped directly and not through answer, which would wait for a letter to go, while this one
  // stays until it is deleted below.
  Tap(kLetter + "ButtonAgree");  // the letter's writer has found another partner meanwhile
  Seconds(1);
  Shot("letters_taken");
  Tap(kLetter + "ButtonClose");
  answer("ButtonDel");
  answer("ButtonAgree");
  // Letters 0, 1 and 2 have been refused, deleted and deleted after the failed yes, so the first
  // one left is from Writer 3.
  Until("the couple", [] { return LoversTreeMgr::Ins().couplename() == "Writer 3"; });
  EXPECT_FALSE(IsOpen("MyRecvLoveLetter"));
}

}  // namespace
