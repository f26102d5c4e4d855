/*
 * Checks the list of news, its dot, its unread counts and where a tap on an entry leads. Tests on
 * the Stage dispatch encoded messages to the client themselves, while those on Playing change the
 * data of a running server and wait for the client to show it. In both, entries pass through
 * DynamicActivityMgr, which the tests ask for unread counts, and then appear as rows in
 * DynamicActivityWindow. Showing them there makes them count as read, so counts must be checked
 * before the window opens.
 */
#include "server/player/news.hpp"
#include "client/net/client.hpp"
#include "client/protocol/messages/couples.hpp"
#include "client/protocol/messages/media.hpp"
#include "client/protocol/messages/shop.hpp"
#include "client/ui/overlay/dynamic_activity_mgr.hpp"
#include "client/ui/overlay/red_dot_manager.hpp"
#include "tests/client/playing.hpp"
#include "tests/client/ui/stage.hpp"
#include "tests/server/uploading.hpp"

using namespace Qm;

using Qm::UIManager;

namespace {

// Encodes the message and dispatches its bytes under its two ids, so the client decodes it as if
// it had come over the network.
template <class T>
void ReceiveMessage(const std::shared_ptr<T>& message) {
  Client::Dispatcher().Dispatch(message->id1, message->id2, Bytes(message->Encode()));
}

struct News : Stage {
  static void ReceiveNews() {
    // Fetched before the message is dispatched, so that the manager is there to receive it.
    DynamicActivityMgr::Instance();
    auto answer = Message::New<CS_PacketMessageBoxRes>();
    int id = 0;
    for (auto [type, nick] : {std::pair(MessageType::MessageType_System, ""),
                              {MessageType::MessageType_Zan, "Kofi"},
                              {MessageType::MessageType_Flower, "100% Noor"},
                              {MessageType::MessageType_Zan, "Mika"},
                              {MessageType::MessageType_Video, "Mikalangelos"}}) {
      auto& entry = answer->messagebox.emplace_back(std::make_shared<MessageBoxInfo>());
      entry->id = ++id;
      entry->type = type;
      entry->nick = nick;
      // The entry without a name carries its own text. The others leave theirs empty, so their
      // rows must be built from the type and the name. The percent sign in one name has to come
      // through that unchanged.
      entry->content = *nick ? "" : "Welcome to the festival!";
      // The ages grow with the square of the id: 20, 80, 180, 320 and 500 minutes. Rounded down,
      // the rows show 20 min, 1 h, 3 h, 5 h and 8 h.
      entry->sec = static_cast<int>(Client::Instance().ServerTime()) - id * id * 1200;
      // The first entry alone arrives as read, so its row is the one without "new".
      entry->readflag = id == 1;
    }
    ReceiveMessage(answer);
  }
};

TEST_F(News, AreListedAndCountAsReadOnceShown) {
  const std::string button = "CommunityWindow/TopLeft/News";
  UIManager::OpenWindow("CommunityWindow");
  Seconds(0.2);
  EXPECT_FALSE(Sees(button + "/Dot"));
  ReceiveNews();
  EXPECT_TRUE(Sees(button + "/Dot"));
  // Kofi's and Mika's entries are the two of this type.
  EXPECT_EQ(DynamicActivityMgr::Instance().GetUnRedMsgNum(MessageType::MessageType_Zan), 2);
  Tap(button);
  Seconds(0.5);
  Shot("news");
  std::string rows;
  for (Node* row : Find("DynamicActivityWindow/Board/News/View/board")->Children()) {
    // Rows that are not active are not shown, so they must not count as news.
    if (!row->Active()) continue;
    for (auto* part : {"Row/Text", "Row/Since"})
      rows += row->Find(part)->Get<Label>()->ProcessedText() + ", ";
    rows += row->Find("Row/New")->Active() ? "new\n" : "\n";
  }
  EXPECT_EQ(rows,
            "Welcome to the festival!, 20 min ago, \nKofi likes your photo, 1 h ago, new\n"
            "100% Noor gave your recording a flower, 3 h ago, new\nMika likes your photo, 5 h ago, new\n"
            "Mikalangelos wrote about your recording, 8 h ago, new\n");
  // Nothing was tapped in the list: being shown is enough to put out the dot.
  EXPECT_FALSE(Sees(button + "/Dot"));

  auto later = Message::New<CS_PacketMessageBoxRes>();
  auto& entry = later->messagebox.emplace_back(std::make_shared<MessageBoxInfo>());
  entry->id = 9, entry->type = MessageType::MessageType_Zan, entry->nick = "Lea";
  ReceiveMessage(later);
  Until("what is new since", [&] {
    return Text("DynamicActivityWindow/Board/News/View/board/element(Clone)/Row/Text").starts_with("Lea");
  });
  auto& older = later->messagebox.emplace_back(std::make_shared<MessageBoxInfo>());
  older->id = 10, older->type = MessageType::MessageType_Zan, older->nick = "Ben";
  // The message now holds entry 9 again together with entry 10. With the window open both count as
  // read, although 10 arrived after 9 was shown.
  ReceiveMessage(later);
  EXPECT_EQ(DynamicActivityMgr::Instance().GetUnRedMsgNum(), 0)
      << "an older one that came later is shown, too";
  Tap("DynamicActivityWindow/Board/Close");
  Seconds(0.4);
  // The window is gone altogether, not just closed, so there is no object left to ask.
  EXPECT_FALSE(UIManager::GetWindow("DynamicActivityWindow"));
}

TEST_F(Playing, ExpiredItemsAreNamedAndLeadToTheShop) {
  server.Do([&] {
    constexpr int kScooter = 23001;
    // The scooter runs out two seconds from now, while the client is running.
    Server::Bag::Find(server, usersn, kScooter)->expireddate = static_cast<std::uint32_t>(Server::Now() + 2);
  });
  // The date was changed on the server alone, so the client has to ask for its data again to learn
  // of it.
  GameNetHandler::Instance().GetSelfUserInfoReq();
  auto& news = DynamicActivityMgr::Instance();
  Until("the news", [&] { return news.GetUnRedMsgNum(MessageType::MessageType_System) > 0; });
  Until("the line that passes by", [&] { return Sees("/TopUI/Tips/Tip(Clone)"); });
  EXPECT_EQ(Text("/TopUI/Tips/Tip(Clone)"), "Run out: Kettle Scooter. Off to the shop?");
  Seconds(0.5);
  Shot("run_out");
  Tap("CommunityWindow/TopLeft/News");
  // The path finds the first row, which is the latest entry.
  Tap("DynamicActivityWindow/Board/News/View/board/element(Clone)/Row/Back");
  WaitFor("ShopWindow");
  Seconds(1);
  Shot("shop");
}

TEST_F(Playing, ItemsThatExpiredWhileOfflineAreReportedWithTheirTime) {
  constexpr int kScooter = 23001, kDay = 86400;
  server.Do([&] {
    Server::Bag::Find(server, usersn, kScooter)->expireddate =
        static_cast<std::uint32_t>(Server::Now() - 21 * kDay);
  });
  // The date lies in the past before the client starts again, so the client meets an item that is
  // already out of date.
  Restart();
  Until("the line that passes by", [&] { return Sees("/TopUI/Tips/Tip(Clone)"); });
  EXPECT_EQ(Text("/TopUI/Tips/Tip(Clone)"), "Run out: Kettle Scooter. Off to the shop?");
  Tap("CommunityWindow/TopLeft/News");
  WaitFor("DynamicActivityWindow/Board/News/View/board/element(Clone)/Row/Since");
  std::string times;
  for (Node* row : WaitFor("DynamicActivityWindow/Board/News/View/board")->Children())
    if (row->Active()) times += row->Need("Row/Since")->Get<Label>()->Text() + ", ";
  // The welcome is dated now, and the scooter's entry bears the time it ran out rather than the
  // time it was noticed.
  EXPECT_EQ(times, "Just now, 21 days ago, ") << "the welcome comes first";
  // The second start finds the same outdated item, but it was already reported and must not be
  // announced again.
  Restart();
  Seconds(4);
  EXPECT_FALSE(Sees("/TopUI/Tips/Tip(Clone)")) << "once";
}

TEST_F(Playing, TheShopOpensAtEachKindOfTimedItem) {
  // A later item of the same kind replaces the earlier one, so one item for each kind is left to
  // try.
  std::map<int, int> things;  // kind -> item code
  for (auto type : {BIGTYPE::BIGTYPE_AVATAR, BIGTYPE::BIGTYPE_QICHONG})
    for (auto* thing : server.catalogue.Items(static_cast<int>(type)))
      if (thing->isTimed && server.catalogue.OfferOf(thing->id)) things[thing->subType] = thing->id;
  for (auto [kind, code] : things) {
    SCOPED_TRACE(Format("{0} of kind {1}", server.catalogue.Item(code)->name, kind));
    // Calls the shop's Lua entry point directly, so no item has to run out for this test.
    Lua(Format("ShopDoor.OpenAt({0})", code));
    WaitFor("ShopWindow");
    Seconds(0.3);
    // Lua tables start at 1, so this is the first item in the shop's list. Opening the shop at an
    // item must put that item first.
    EXPECT_EQ(Lua("return Qm.UIManager.GetWindow('ShopWindow').shopNormal._SearchList[1].ID").To<int>(),
              code);
    Tap("ShopWindow/TopLeft/Back");
  }
}

TEST_F(Playing, NewsOfAPresentLeadToTheGiftPageOrMail) {
  Guest ada{server, "Ada"};
  constexpr int kRose = 25001, kRibbon = 100017;
  // Writes the news on the server, asks for the list, then opens it and taps the first row.
  // Waiting for exactly one unread entry also works on the second call, because opening the window
  // marked the first as read.
  auto read = [&](int present) {
    server.Do(
        [&] { Server::News::Write(server, usersn, MessageType::MessageType_Present, ada.usersn, present); });
    auto& news = DynamicActivityMgr::Instance();
    news.SendDynamicListReq();
    Until("the news", [&] { return news.GetUnRedMsgNum(MessageType::MessageType_Present) == 1; });
    Tap("CommunityWindow/TopLeft/News");
    Tap("DynamicActivityWindow/Board/News/View/board/element(Clone)/Row/Back");
  };
  read(kRose);
  EXPECT_EQ(Text("PersonalWindow/Mask/TopLeft/Title"), "My profile");
  // The present leads to the profile with this tab already chosen, as the test does not tap it.
  EXPECT_TRUE(WaitFor("PersonalWindow/Mask/Tabs/Tab6")->Get<Toggle>()->Value());
  // Leaves the profile, since the next call starts from the button in CommunityWindow.
  Tap("PersonalWindow/Mask/TopLeft/Return");
  read(kRibbon);
  WaitFor("Email");
}

TEST_F(Playing, OthersActionsAppearInTheNewsOnce) {
  using enum EVALUATE_TYPE;
  Guest ada{server, "Ada"};
  const int self = static_cast<int>(RoleManager::Instance().UID());
  // Puts an upload for the player straight into the server's data and returns its id. The file's
  // name and checksum are just the name of its type, as its content plays no part here.
  auto share = [&](MEDIA_TYPE type) {
    int id = 0;
    server.Do([&] {
      Kept::Upload upload;
      upload.type = static_cast<int>(type);
      upload.name = upload.md5 = NameOf(type);
      id = AddUpload(*server.FindPlayer(self), upload, upload.name);
    });
    return id;
  };
  const int photo = share(MEDIA_TYPE::MEDIA_PHOTO), dance = share(MEDIA_TYPE::MEDIA_DANCE);
  // Each action is sent twice, but may make news once. The counts of 1 for the two kinds of
  // comment and the rows below, none of which is repeated, depend on that.
  for (auto [id, type] : {std::pair(photo, EVALUATE_COMMENT),
                          {dance, EVALUATE_COMMENT},
                          {dance, EVALUATE_PLAY},
                          {dance, EVALUATE_PRAISE},
                          {dance, EVALUATE_FLOWER},
                          {dance, EVALUATE_EGG}})
    for (int time = 0; time < 2; ++time)
      ada.Send<CS_PacketEvaluateMediaReq>([&](auto& request) {
        // The pairs above supply the kind and the target. The comment's text is sent with every
        // kind.
        request.type = type;
        request.mediaid = static_cast<std::uint64_t>(id);
        request.content = "Lovely!";
      });
  ada.Send<CS_PacketItemSendPresentReq>([&](auto& request) {
    request.targetsn = self;
    request.itemcode = 25001;
    request.itemcnt = 1;
  });
  ada.Send<CS_PacketCoupleConfessionReq>([&](auto& request) {
    request.targetsn = self;
    request.content = "Dance with me?";
  });
  // Asks for the list now rather than waiting for the client to do so on its own.
  DynamicActivityMgr::Instance().SendDynamicListReq();
  WaitFor("CommunityWindow/TopLeft/News/Dot");
  Seconds(1);
  for (auto comment : {MessageType::MessageType_Photo, MessageType::MessageType_Video})
    EXPECT_EQ(DynamicActivityMgr::Instance().GetUnRedMsgNum(comment), 1);
  Tap("CommunityWindow/TopLeft/News");
  Seconds(0.5);
  Shot("news_of_others");
  std::string rows;
  for (Node* row : WaitFor("DynamicActivityWindow/Board/News/View/board")->Children())
    if (row->Active()) rows += row->Find("Row/Text")->Get<Label>()->Text() + "\n";
  // The latest comes first: the proposal was sent last and stands on top, followed by the present.
  EXPECT_EQ(
      rows,
      "Ada asks to be your partner\nAda has a present for you: Rose\nAda threw an egg at your recording\n"
      "Ada gave your recording a flower\nAda likes your photo\n");
}

TEST_F(Playing, NewsOfADeletedPhotoVanishFromTheOpenWindow) {
  Guest ada{server, "Ada"};
  int id = 0;
  server.Do([&] {
    Kept::Upload photo;
    photo.type = static_cast<int>(MEDIA_TYPE::MEDIA_PHOTO);
    photo.name = photo.md5 = "photo";
    // The id is passed out of the server task, because both the guest's request and the later
    // deletion need it.
    id = AddUpload(*server.FindPlayer(usersn), photo, "photo");
  });
  ada.Send<CS_PacketEvaluateMediaReq>([&](auto& request) {
    request.type = EVALUATE_TYPE::EVALUATE_PRAISE;
    request.mediaid = static_cast<std::uint64_t>(id);
  });
  Tap("CommunityWindow/TopLeft/News");
  // Reads the first row anew on each call, so that it can be polled while the window stays open.
  const auto latest = [&] {
    return Text("DynamicActivityWindow/Board/News/View/board/element(Clone)/Row/Text");
  };
  Until("the news", [&] { return latest() == "Ada likes your photo"; });
  // The photo is deleted on the server with the news still on screen. No tap follows, so the entry
  // must disappear by itself and leave the welcome on top.
  server.Do([&] { Server::Uploads::Delete(*server.FindPlayer(usersn), id); });
  Until("their end", [&] { return latest().starts_with("Welcome"); });
  Shot("news_left");
}

TEST_F(Playing, ReadNewsDoNotShowTheDotAgain) {
  WaitFor("CommunityWindow/TopLeft/News/Dot");
  Tap("CommunityWindow/TopLeft/News");
  Tap("DynamicActivityWindow/Board/Close");
  // The server sends the list once more. If it had not been told that the entries were read, they
  // would come back as unread and light the dot.
  DynamicActivityMgr::Instance().SendDynamicListReq();
  Seconds(1);
  EXPECT_FALSE(Sees("CommunityWindow/TopLeft/News/Dot"));
}

}  // namespace
