/*
 * Checks when banners and horns appear on the client, and when they wait, move or stay hidden.
 * Banners are sent through two forms or by a guest and run one at a time in the lamp; horns appear
 * as a line over windows or as a bubble on the square. Several tests lose or delay packets to see
 * what the forms do with a missing or late answer. Others open dialogs over the running text.
 */
#include "client/chat/horns/super_horn.hpp"
#include "client/chat/window/chat_window.hpp"
#include "client/model/items/bag_data_manager.hpp"
#include "client/protocol/messages/chat.hpp"
#include "client/protocol/messages/chat_skins.hpp"
#include "client/ui/overlay/trotting_horse_lamp.hpp"
#include "tests/client/dead_line.hpp"

using namespace Qm;

// The server must know how long each banner runs, even the widest allowed.
TEST_F(Playing, ABannerWaitsUntilEarlierBannersHaveRun) {
  constexpr int kRibbon = 100017, kLongest = 40;
  const std::string box = "MessageBoxWindow/Mask/Background/";
  std::string letters, faces;
  // The letters and the faces each fill one banner with 40 signs, though a face takes seven
  // characters to write.
  for (int i = 0; i < kLongest; ++i) letters += "鼓", faces += "[:(12)]";
  Guest ada(server, "Wwwwwwwwwwww");
  server.Do([&] {
    for (int each : {ada.usersn, usersn}) Server::Bag::Give(server, each, kRibbon, 2);
  });
  for (auto& words : {letters, faces})
    ada.Send<CS_PacketChatHengfuReq>(
        [&](auto& request) { request.itemcode = kRibbon, request.content = words; });
  Open("BannerWindow");
  Type("BannerWindow/Mask/Input", "Good night!");
  Tap("BannerWindow/Mask/Button/BtnSend");
  WaitFor(box + "OKOne");
  Seconds(0.7);
  Shot("in_line");
  // The banner that is already running counts too, so both of Ada's are ahead.
  EXPECT_EQ(Text(box + "Board/Label"), "Your banner is in line. Ahead of it: 2.");
  Tap(box + "OKOne");

  auto& lamp = *TrottingHorseLamp::Ins();
  for (auto* words : {"鼓", "[:(12)]", "Good night!"}) {
    Until(words, [&] { return lamp.Visible(); });
    // A copy, because the lamp's text changes when the next banner begins.
    const std::string shown = lamp.mCurrentContent;
    EXPECT_NE(shown.find(words), shown.npos);
    // The wait ends when the lamp goes dark or its text changes. Only the first is right: a new
    // text in a lamp still lit means that the server let the next banner start too soon.
    Until("its end", [&] { return !lamp.Visible() || lamp.mCurrentContent != shown; }, 75);
    EXPECT_FALSE(lamp.Visible()) << "the next one has come too early";
  }
}

static constexpr int kRibbon = 100017, kBigHorn = 100004;

TEST_F(Playing, ABannerRemovedFromTheShopIsNotOfferedForFree) {
  // The bag holds no ribbon here, so sending would need the shop, which no longer sells it.
  Lua(Format("ShopDataManager.Instance:GetItemByItemId({0}).Sale = false", kRibbon));
  Open("BannerWindow");
  Type("BannerWindow/Mask/Input", "Good night!");
  Tap("BannerWindow/Mask/Button/BtnSend");
  Seconds(1);
  EXPECT_FALSE(Sees("MessageBoxWindow"));
}
// The input and the send button of each form. The part before the first slash is also the name of
// its window.
static const std::pair<std::string, std::string> kForms[] = {
    {"BannerWindow/Mask/Input", "BannerWindow/Mask/Button/BtnSend"},
    {"BrocastBannerWindow/Mask/Sprite/Message/Content/Input", "BrocastBannerWindow/Mask/Sprite/btnEnsure"}};

TEST_F(Playing, ALostBannerRequestAsksToRetryAndALostAnswerDoesNot) {
  server.Do([&] { Server::Bag::Give(server, usersn, kRibbon, 4); });
  for (auto& [input, send] : kForms) {
    const std::string form = input.substr(0, input.find('/'));
    Open(form);
    Type(input, "Good night!");
    auto sent = [&] { return server.Received<CS_PacketChatHengfuReq>().size(); };
    // After a lost request the form stays open with its draft, so the next tap can send the same
    // words.
    LoseRequest<CS_PacketChatHengfuReq>(*this, [&] { Tap(send); });
    WaitForTip(*this, "That did not work. Please try again.");
    const auto before = sent();
    // The server has acted, but its answer never arrives. The form must close after that one
    // request, as a second would spend another ribbon on the same banner.
    LoseAnswer<CS_PacketChatHengfuReq>(*this, [&] {
      Tap(send);
      server.Do([&] { Server::Bag::Give(server, usersn, kRibbon, 1); });  // replaces the used ribbon
    });
    Until("its end", [&] { return !Sees(form); });
    EXPECT_EQ(sent(), before + 1);
    if (Sees("MessageBoxWindow")) Tap("MessageBoxWindow/Mask/Background/OKOne");
    Seconds(20);  // until a banner ends: a player may queue only two
  }
}

TEST_F(Playing, ALateBannerAnswerKeepsTheNextDraft) {
  server.Do([&] { Server::Bag::Give(server, usersn, kRibbon, 2); });
  // The ribbons must have arrived before the delay is set, or their own message would be held back
  // too.
  Until("both", [] { return BagDataManager::Instance().GetItemNum(kRibbon) == 2; });
  server.Do([&] {
    // Holds each message back for 5 seconds and then sends a copy of it.
    server.between = [](auto& session, auto& body) {
      session.After(5, [body](auto& later) { later.SendBody(body); });
    };
  });
  for (auto& [input, send] : kForms) {
    const std::string form = input.substr(0, input.find('/'));
    Open(form);
    Type(input, "Good night!");
    Tap(send);
    UIManager::CloseWindow(form, true);
    Open(form);
    Type(input, "Good morning!");
    if (form == "BrocastBannerWindow") Tap(send);  // too early: only the tip "One moment" appears
    // Longer than the delay, so the answer to the first words arrives while the new draft is open.
    // It must not close the form.
    Seconds(8);
    EXPECT_TRUE(Sees(form)) << form;
    UIManager::CloseWindow(form, true);
  }
  // One request from each form: the early second tap sent nothing.
  EXPECT_EQ(server.Received<CS_PacketChatHengfuReq>().size(), 2);
}

TEST_F(Playing, ALateBannerShowsNoTipWhenItsFormIsClosed) {
  auto& [input, send] = kForms[1];
  server.Do([&] {
    Server::Bag::Give(server, usersn, kRibbon, 1);
    server.between = [](auto& session, auto& body) {
      session.After(3, [body](auto& later) { later.SendBody(body); });
    };
  });
  Open("BrocastBannerWindow");
  Type(input, "Good night!");
  Tap(send);
  UIManager::CloseWindow("BrocastBannerWindow", true);
  Until("the banner", [] { return TrottingHorseLamp::Ins()->Visible(); });
  Seconds(0.3);
  EXPECT_FALSE(Sees("TopUI/Tips/Tip(Clone)"));
}

// While horns are switched off, a new horn is dropped instead of waiting for the banner's end.
TEST_F(Playing, AHornThatArrivesWhileHornsAreOffIsNeverShown) {
  Open("ChatWindow");
  ChatWindow::instance->channelselidx = ChatWindow::kLobby;
  auto& lamp = *TrottingHorseLamp::Ins();
  auto& horn = *SuperHorn::ins;
  for (bool isOff : {false, true}) {
    // The lamp is lit by hand, so a horn that arrives now has to wait.
    lamp.SetVisible(true);
    horn.SetisHide(isOff);
    auto push = Message::New<CS_PacketChatDalabaRes>();
    push->sourcesn = usersn, push->content = "Come and dance!";
    // The message goes straight to the client's dispatcher, without the server.
    Client::Dispatcher().Dispatch(PacketID::CHAT_PROTOCOL, PacketID2::CHAT_DALABA_HENGFU,
                                  Bytes(push->Encode()));
    // Horns are switched on again before the check, so a horn that stays away was dropped and not
    // just hidden.
    horn.SetisHide(false);
    EXPECT_FALSE(horn._lamp->Active());
    lamp.SetVisible(false);
    // With horns on, the waiting horn shows once the lamp is dark; with horns off, nothing may
    // come.
    EXPECT_NE(horn._lamp->Active(), isOff);
    horn._lamp->SetActive(false);
  }
  UIManager::CloseWindow("ChatWindow", true);
}

TEST_F(Playing, AHornBehindADialogShowsOnceTheDialogCloses) {
  const auto isRead = [] { return SuperHorn2::ins->content->IsVisible(); };
  Guest ada(server, "Ada");
  server.Do([&] { Server::Bag::Give(server, ada.usersn, kBigHorn, 2); });
  // A horn covered for 15 seconds is still news when the dialog closes; after 70 seconds it is too
  // old to be shown.
  for (auto [covered, isNews] : {std::pair(15, true), {70, false}}) {
    Open("ListNaiveBoyWindow");
    const auto answer = ada.Ask<CS_PacketChatDalabaRes, CS_PacketChatDalabaReq>(
        [](auto& request) { request.content = "Come and dance!"; });
    // Makes sure that the horn was really sent, as otherwise its absence would prove nothing.
    ASSERT_EQ(answer->res, ret_error_code::ERROR_NONE);
    Seconds(covered);
    EXPECT_FALSE(isRead());
    UIManager::CloseWindow("ListNaiveBoyWindow", true);
    Seconds(1);
    Shot("horn_after_a_dialog");
    EXPECT_EQ(isRead(), isNews);
    EXPECT_FALSE(SuperHorn::ins->_lamp->Active()) << "it would lie over the buttons";
    Seconds(5);
    EXPECT_FALSE(isRead());
  }
}

TEST_F(Playing, AHornThatBeganInAWindowContinuesInABubbleOnTheSquare) {
  Open("ShopWindow");
  Guest ada(server, "Ada");
  server.Do([&] { Server::Bag::Give(server, ada.usersn, kBigHorn, 1); });
  ada.Send<CS_PacketChatDalabaReq>([](auto& request) { request.content = "Come and dance!"; });
  // In the shop the horn begins as a line. It must change its form on the way back instead of
  // ending or showing twice.
  Until("the line", [] { return SuperHorn::ins->_lamp->Active(); });
  Seconds(1);
  Tap("ShopWindow/TopLeft/Back");
  Until("the bubble", [] { return SuperHorn2::ins->content->IsVisible(); });
  Shot("horn_after_the_shop");
  EXPECT_FALSE(SuperHorn::ins->_lamp->Active()) << "it would lie over the buttons";
}

TEST_F(Playing, BannersAreHiddenWhileADialogIsOpen) {
  auto& lamp = *TrottingHorseLamp::Ins();
  // Being visible is not enough: the close button must also be within reach of a tap.
  auto isRead = [&] { return lamp.board->IsVisible() && Reaches("TopUI/TrottingHorseLamp/Board/Close"); };
  lamp.SetVisible(true);
  Open("ShopWindow");
  Seconds(0.5);
  EXPECT_TRUE(isRead());
  // The shop stays open beneath, so the banner must return when each dialog closes.
  for (std::string board : {"CartWindow", "ListNaiveBoyWindow"}) {
    Open(board);
    Seconds(0.5);
    Shot(board);
    EXPECT_FALSE(isRead()) << board;
    UIManager::CloseWindow(board, true);
    Seconds(0.5);
    EXPECT_TRUE(isRead()) << "after " << board;
  }
}
