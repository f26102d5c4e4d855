// Tests that inhabitants answer fittingly wherever players talk to them.
#include <gtest/gtest.h>

#include "client/protocol/messages/chat.hpp"
#include "client/protocol/messages/couple_house.hpp"
#include "client/protocol/messages/guilds.hpp"
#include "client/protocol/messages/lobby.hpp"
#include "server/chat/talk.hpp"
#include "server/couples/couples.hpp"
#include "server/guilds/guilds.hpp"
#include "server/karaoke/karaoke.hpp"
#include "server/town/inhabitants.hpp"
#include "tests/server/rooms/hall.hpp"

namespace {

using namespace Qm;
using namespace Server;

// Ben and Cleo leave first, because inhabitants answer a player in company only when they are
// named. That leaves Ada alone with them, so her lines need no name to get an answer.
struct SmallTalk : Hall {
  SmallTalk() {
    server.Do([&] {
      for (Guest* one : {&ben, &cleo}) server.Leave(*server.FindPlayer(one->usersn));
      husband = Inhabitants::Named(server, "Felko").usersn;
    });
    // Greetings have to be over before a test starts, or SayAndHearAnswers() would count them as
    // answers.
    ada.Ask<CS_PacketUserlistRes, CS_PacketUserlistReq>();
    Seconds(30);  // until the inhabitants have greeted Ada
  }
  // The catalogue keeps the sentences of a topic in one text, separated by "|". They are filled in
  // with the name "Ada" and compared whole, so this recognises only what is said to her.
  bool IsLineOf(const std::string& topic, const std::string& line) {
    bool found = false;
    server.Do([&] {
      const std::string all = server.catalogue.Text(topic, "Ada");
      found = std::ranges::count(Split(all, '|'), line);
    });
    return found;
  }
  // Says `text`, and returns what others answer within five seconds.
  template <class Request, class Line>
  std::vector<std::string> SayAndHearAnswers(Guest& who, const std::string& text, int to = 0) {
    // Heard() hands over what has arrived and empties the inbox. Calling it here drops older
    // lines, so that only those of the next five seconds count.
    who.Heard<Line>();
    SendRequest<Request>(who, [&](auto& request) {
      request.content = text;
      if constexpr (requires { request.targetsn; }) request.targetsn = to;
    });
    Seconds(5);
    std::vector<std::string> answers;
    // Lines with sender 0 and the speaker's own line, which comes back to her, are no answers.
    for (auto& line : who.Heard<Line>())
      if (line->sourcesn && line->sourcesn != who.usersn) answers.push_back(line->content);
    return answers;
  }
  auto Whisper(const std::string& text) {
    return SayAndHearAnswers<CS_PacketChatPrivateReq, CS_PacketChatPrivateRes>(ada, text, husband);
  }
  auto SayOnSquare(Guest& who, const std::string& text) {
    return SayAndHearAnswers<CS_PacketChatLobbyReq, CS_PacketChatLobbyRes>(who, text);
  }
  int husband = 0;
};

}  // namespace

// The order of the rows matters, because the inhabitant remembers having greeted Ada. "Hiii" gets
// the "hello" of the day, so the later "Hello?" and "HEY" get "again". A greeting gives way to
// what follows it: "Hi! Where is the shop?" is a question, and "Hi, my dog died" is not answered
// as a greeting. "Chi-chi" contains "hi" only inside a word, so it does not count.
TEST_F(SmallTalk, AnswersFitTheMessageAndGreetOnceADay) {
  const std::pair<const char*, const char*> talk[] = {
      {"bye!!", "bye"},
      {"my dog died", "any"},
      {"Hiii [:(1)]", "hello"},
      {"Hello?", "again"},
      {"hi, how are you?", "how"},
      {"Thanks a lot!", "thanks"},
      {"lol", "any"},
      {"Hi! Where is the shop?", "question"},
      {"What a night!", "any"},
      {"good night", "bye"},
      {"HEY", "again"},
      {"It's Chi-chi", "any"},
      {"Why?", "question"},
      {"Hi, my dog died", "any"},
      {"Nice to see you!", "again"},
      {"What\xe2\x80\x99s up", "how"},
      {"can you help me", "question"},
      {"\xe4\xbd\xa0\xe5\xa5\xbd", "any"},
  };
  for (auto [said, topic] : talk) {
    const auto answers = Whisper(said);
    ASSERT_EQ(answers.size(), 1u) << said;
    EXPECT_TRUE(IsLineOf(Format("server_talk_{0}", topic), answers[0])) << said << ": " << answers[0];
  }
  // 25 hours are 90,000 seconds, more than the 86,400 of a day, so the next greeting is the first
  // of a day again.
  Time::Turn(25 * 3600);
  EXPECT_TRUE(IsLineOf("server_talk_hello", Whisper("hello").at(0)));
}

// Fourteen equal whispers must bring fourteen different sentences, so the topic needs at least
// that many. The fifteenth may start a new round, but not with the sentence heard just before.
TEST_F(SmallTalk, ASentenceRepeatsOnlyAfterAllOthersWereUsed) {
  std::vector<std::string> heard;
  for (int i = 0; i < 14; ++i) heard.push_back(Whisper("hm").at(0));
  EXPECT_EQ(std::set(heard.begin(), heard.end()).size(), heard.size());
  EXPECT_NE(Whisper("hm").at(0), heard.back());
}

// Several inhabitants may hear the same line, yet exactly one is to answer, wherever it is said.
TEST_F(SmallTalk, InhabitantsAnswerOnTheSquareInGuildsRoomsAndAtHome) {
  EXPECT_EQ(SayOnSquare(ada, "Hello!").size(), 1u);
  EXPECT_EQ(SayOnSquare(ada, "Nice evening").size(), 1u);
  // Sets up the guild and the marriage directly, without the requests a player would send. Ada
  // joins the guild of one inhabitant and marries the one she whispers to in the other tests.
  server.Do([&] {
    Guilds::AddMember(server, Guilds::Of(server, Inhabitants::Named(server, "Ravolo").usersn), ada.usersn);
    const int couple = Couples::Join(server, ada.usersn, husband, "Ours");
    Couples::Get(server, couple).status = COUPLE_STATUS::COUPLE_STATUS_MARRIAGE;
  });
  EXPECT_EQ((SayAndHearAnswers<CS_PacketChatGuildReq, CS_PacketChatGuildRes>(ada, "Hello!").size()), 1u);
  ada.Ask<CS_PacketBabyInRoomRes, CS_PacketBabyInRoomReq>([](auto& request) { request.inRoom = true; });
  // Gives the husband time to come home, as there is nobody else there to answer.
  Seconds(20);
  for (auto* line : {"Home at last", "Tired?", "I love you"})
    EXPECT_EQ((SayAndHearAnswers<CS_PacketBabyRoomTalkReq, CS_PacketBabyRoomTalkRes>(ada, line).size()), 1u)
        << line;
  ada.Ask<CS_PacketBabyInRoomRes, CS_PacketBabyInRoomReq>();
  // With Ben and Cleo gone, the answer in the new room can only come from an inhabitant, who needs
  // time to come in first.
  Create(ada, "");
  Seconds(30);
  EXPECT_EQ((SayAndHearAnswers<CS_PacketChatRoomReq, CS_PacketChatRoomRes>(ada, "Ready?").size()), 1u);
}

// Dora keeps Ada company, while Emil is alone in channel 7. So Ada must name an inhabitant to be
// answered, and Emil need not.
TEST_F(SmallTalk, InhabitantsAnswerPlayersInCompanyOnlyWhenNamed) {
  Guest dora(server, "Dora"), emil(server, "Emil");
  dora.Ask<CS_PacketUserlistRes, CS_PacketUserlistReq>();
  server.Do([&] { server.FindPlayer(emil.usersn)->channel = 7; });
  Seconds(30);
  emil.Heard<CS_PacketChatLobbyRes>();
  EXPECT_TRUE(SayOnSquare(ada, "Shall we dance, Dora?").empty());
  // The name has to stand as a word of its own; capitals do not matter, as the next line shows.
  EXPECT_TRUE(SayOnSquare(ada, "Amikuli is a nice name").empty()) << "Mikuli is not meant";
  EXPECT_EQ(SayOnSquare(ada, "Evening, mikuli").size(), 1u);
  // SayOnSquare() empties only the speaker's inbox, so Emil's would still hold a line from all
  // three of Ada's attempts or from the answer.
  EXPECT_TRUE(emil.Heard<CS_PacketChatLobbyRes>().empty()) << "in another channel";
  EXPECT_EQ(SayOnSquare(emil, "Is nobody here?").size(), 1u);
}

TEST_F(SmallTalk, InhabitantsDoNotPraiseTheirOwnSong) {
  ada.Send<CS_PacketRoomCreateReq>([](auto& request) {
    request.roomname = "Ours";
    request.roomkind = ROOMKIND::ROOMKIND_KTV;
  });
  int praised = 0;
  // Singers change from song to song, so several rounds are needed to hear praise from different
  // inhabitants. The inner loop waits up to 60 seconds until Singer() returns something other than
  // 0.
  for (int song = 0; song < 8; ++song) {
    int singer = 0;
    for (int second = 0; second < 60 && !singer; ++second) {
      Seconds(1);
      server.Do([&] { singer = Karaoke::Singer(*Rooms::Of(*server.FindPlayer(ada.usersn))); });
    }
    ASSERT_TRUE(singer);
    // Ends the song early, as if the singer had reported its end.
    server.Do([&] {
      server.FindPlayer(singer)->Ask<CS_PacketGameEndReq>(0, [](auto& request) { request.score = 100; });
    });
    // Drops what was said during the song; praise is expected in the 14 seconds after its end.
    ada.Heard<CS_PacketChatRoomRes>();
    Seconds(14);
    for (auto& line : ada.Heard<CS_PacketChatRoomRes>()) {
      if (!IsLineOf("server_talk_song", line->content)) continue;
      ++praised;
      EXPECT_NE(line->sourcesn, singer) << line->content;
    }
  }
  // Without this the test would also pass if nobody praised at all, since the check of the sender
  // would never run.
  EXPECT_GT(praised, 0);
}

// Fills the sentences with a name of twelve wide letters, so that one which is too long with such
// a name shows up here.
TEST_F(SmallTalk, EachSentenceOfInhabitantsPassesTheChatFilter) {
  const std::string longest(12, 'M');
  for (auto* topic : {"greeting", "remark", "hello", "again", "bye", "how", "thanks", "question", "any",
                      "voice", "busy", "welcome", "joins", "round", "song", "idler", "passed_over"}) {
    std::string all;
    server.Do([&] { all = server.catalogue.Text(Format("server_talk_{0}", topic), longest); });
    for (auto sentence : Split(all, '|')) {
      // The pause keeps a limit on the pace of talking from being mistaken for a refusal of the
      // text.
      Time::Turn(10);
      server.Do([&] {
        EXPECT_NO_THROW(Talk::Check(*server.FindPlayer(ada.usersn), std::string(sentence), 0)) << sentence;
      });
    }
  }
}
