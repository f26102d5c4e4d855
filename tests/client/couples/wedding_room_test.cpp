/*
 * Plays weddings from the engagement to the house, with the garden's guests, helpers and red
 * packets. The fixture writes an engaged couple into the server's records, opens a garden through
 * the client and lets Guests send their own requests, so that one client can be watched while
 * several players act. Most tests follow that order, because a garden needs an engaged couple with
 * money, and entering needs the number of the garden in which the client already stands. Several
 * tests drop or delay server messages, or cut the connection, and then check that client and
 * server agree again. Room::CurrentRoom() is the client's view of the garden; server.Do reads the
 * server's.
 */
#include "client/chat/boards/waiting_room_chat_bubble.hpp"
#include "client/couples/wedding/wedding_waiting_window.hpp"
#include "client/model/couples/hong_bao_mgr.hpp"
#include "client/model/couples/lovers_tree_mgr.hpp"
#include "client/model/friends/social_system_mgr.hpp"
#include "client/model/rooms/room.hpp"
#include "client/net/client.hpp"
#include "client/protocol/messages/blessings.hpp"
#include "client/protocol/messages/chat.hpp"
#include "client/protocol/messages/couples.hpp"
#include "client/protocol/messages/rooms.hpp"
#include "client/protocol/messages/social_rooms.hpp"
#include "client/world/avatar/role.hpp"
#include "client/world/scene/scene_controller.hpp"
#include "client/world/scene/scene_manager.hpp"
#include "engine/widgets/bars.hpp"
#include "server/couples/couples.hpp"
#include "server/couples/red_packets_kept.hpp"
#include "server/rooms/rooms.hpp"
#include "server/town/inhabitants.hpp"
#include "tests/client/held_server_messages.hpp"
#include "tests/client/rooms/in_room.hpp"

namespace {

using namespace Qm;
using enum WEDDING_STAFF;

const std::string kRoom = "WeddingWaitingWindow/Container/";
constexpr double kCeremony = 120;            // seconds that a ceremony takes at most
constexpr const char* kPassword = "sesame";  // keeps out inhabitants, who would take red packets, too

struct WeddingRoom : Playing {
  // The partner is looked up by name, so a Guest with that name must have been created before this
  // call.
  void Engage(const char* partner = "Theolo") {
    server.Do([&] {
      const int other = Server::Players::Find(server, partner);
      auto& couple = Server::Couples::Get(server, Server::Couples::Join(server, usersn, other, "Next Dance"));
      // The chain of assignments sets both the current ring and the list of owned rings. The
      // couple is put directly into the engaged state, which skips the proposal.
      couple.rings = {couple.ring = 28001};
      couple.status = COUPLE_STATUS::COUPLE_STATUS_WEDDING;
      Server::Wallet::Give(server, usersn, MONEYTYPE::GCASH, 5000);
    });
    // The records were written behind the client's back, so it asks for its data again. Without
    // the wait, a test could use coupleInfo while it is still null.
    GameNetHandler::Instance().GetSelfUserInfoReq();
    Until("the couple", [] { return LoversTreeMgr::Ins().coupleInfo != nullptr; });
  }
  void OpenGarden(const std::string& password = "", ROOMKIND kind = ROOMKIND::ROOMKIND_WEDDING) {
    Client::Send<CS_PacketRoomCreateReq>([&](auto& request) {
      request.roomkind = kind;
      request.passwd = password;
    });
    // The window may be open before the player's own figure exists, and tests use that figure at
    // once, so both are awaited.
    Until("the garden", [this] { return Sees("WeddingWaitingWindow") && Room::CurrentRoom()->GetMyRole(); });
  }
  // Only sends the request and does not wait for the guest to arrive. The client has to be in the
  // garden already, since the number comes from its current room. The password is sent in any
  // case, even to a garden without one.
  static void LetGuestEnter(Guest& guest) {
    guest.Send<CS_PacketRoomEtnerReq>([](auto& request) {
      request.roomno = Room::CurrentRoom()->RoomInfo->roomno;
      request.passwd = kPassword;
    });
  }
  // The first two slots belong to the couple, and a slot without a player has the number 0.
  void AwaitPartner() {
    Until("the partner", [] { return Room::CurrentRoom()->SlotID(0) && Room::CurrentRoom()->SlotID(1); });
  }
  // The guest passed in has to be called Ada, because the engagement finds the partner by that
  // name.
  void MeetInTheGarden(Guest& ada, ROOMKIND kind = ROOMKIND::ROOMKIND_WEDDING) {
    Engage("Ada");
    OpenGarden(kPassword, kind);
    LetGuestEnter(ada);
    AwaitPartner();
  }
  bool IsPartTaken(WEDDING_STAFF staff) { return WeddingWaitingWindow::FindStaffMember(staff) != nullptr; }
  // The part may be vacant, in which case there is no holder to compare; so this can be polled
  // before anybody has taken it.
  bool HasPart(Guest& guest, WEDDING_STAFF staff) {
    auto holder = WeddingWaitingWindow::FindStaffMember(staff);
    return holder && holder->baseinfo->usersn == guest.usersn;
  }
  // Taps a player's row, and returns the entries of the menu that opens.
  std::vector<std::string> OpenMenuOf(const std::string& row) {
    Seconds(0.5);
    Tap(kRows + row);
    std::vector<std::string> entries;
    // The menu also contains entries that are switched off, and AllInChildren finds them, too.
    // Without this test they would turn up among the entries.
    for (auto* label : WaitFor("PopupMenuWindow")->AllInChildren<Label>())
      if (label->node->IsActive()) entries.push_back(label->Text());
    Seconds(0.5);
    return entries;
  }
  // Entries count from 0 and the button's number has two digits, so entry 1 is btn_01, the second
  // line of the menu.
  void ChooseMenuEntry(int entry) { Tap(Format("PopupMenuWindow/Container/BL/BG/Grid/btn_{0:00}", entry)); }
  // kRows is built from kList, so the two must stay in this order.
  const std::string kList = kRoom + "TopRight/PlayersContainer/", kRows = kList + "BG/Scroll View/Grid/";
};

TEST_F(WeddingRoom, LongSpeechBubblesDoNotOverlapTheControls) {
  Guest ada(server, "Ada");
  MeetInTheGarden(ada);
  // Hands a chat line to the client as if the server had sent it, which allows words for any
  // speaker without that player sending anything.
  const auto say = [&](int speaker) {
    InRoom::ReceivePush<CS_PacketChatRoomRes>([&](auto& line) {
      line.res = ret_error_code::ERROR_CHAT_NOTICE;
      line.sourcesn = speaker;
      line.content = "I have never danced so well in my life, thank you all dear!";
    });
    Seconds(0.5);
  };
  const auto window = UIManager::GetWindow<WaitingRoomChatBubble>();
  // Both sides are measured in the coordinates of the bubbles' window. The bubble and the controls
  // lie in different windows, so their own coordinates could not be compared.
  const auto boundsOf = [&](Node* node) { return node->Need<Widget>()->BoundsIn(window->Root.get()); };
  const auto liesBehind = [&](int speaker, const char* part) {
    return FreePlaces::DoOverlap(boundsOf(window->_ChatBubbleList.at(speaker)->_root->Need("Cover")),
                                 boundsOf(WaitFor(kRoom + part)));
  };
  // Both bubbles have to be open at once, since the checks below go through both speakers.
  for (int speaker : {usersn, ada.usersn}) say(speaker);
  Shot("long_lines");
  for (int speaker : {usersn, ada.usersn})
    for (const char* part : {"Top/Plate", "TopRight/PlayersContainer/ToggleWuChi", "TopRight/ButtonHongbao"})
      EXPECT_FALSE(liesBehind(speaker, part)) << speaker << " " << part;

  Room& room = *Room::CurrentRoom();
  // The new place is relative to the player's own figure. Ada's bubble moves with her, and so gets
  // near the controls on the lower right, which the first half did not test.
  const Vector3 besideTheChairs = room.GetMyRole()->node->Position() + Vector3(-0.4f, 0, 5.4f);
  room.GetRole(ada.usersn)->node->SetPosition(besideTheChairs);
  say(ada.usersn);
  Shot("from_the_chairs");
  for (const char* part : {"BottomRight/Begin", "BottomRight/Grid/Invite", "BottomRight/Grid/Gift",
                           "TopRight/PlayersContainer/BG"})
    EXPECT_FALSE(liesBehind(ada.usersn, part)) << part;
}

TEST_F(WeddingRoom, AWeddingMarriesTheCoupleAndGivesItAHouse) {
  Engage();
  // Without a password inhabitants can come in, and this test needs them: the best man and the
  // bridesmaid are not played by Guests.
  OpenGarden();
  Shot("garden");
  AwaitPartner();
  Until("a best man", [&] { return IsPartTaken(STAFF_BESTMAN) && IsPartTaken(STAFF_BRIDESMAID); });
  Seconds(2);
  Shot("party");
  Tap(kRoom + "TopRight/PlayersContainer/TogglePangGuan");
  Shot("guests");
  Tap(kRoom + "BottomRight/Begin");
  Tap("MessageBoxWindow/Mask/Background/OK");
  Until("the ceremony", [&] { return Sees("WeddingMarchWindow"); });
  Shot("ceremony");
  // A ceremony takes longer than the usual patience of Until, so the wait gets its own limit.
  Until("the end", [&] { return Sees("WeddingWaitingWindow"); }, kCeremony);
  Until("thanks", [&] { return Sees("CommonRewardWindow"); });
  const std::string tip = "TopUI/Tips/Tip(Clone)";
  Seconds(1);
  Shot("thanks");
  // The news about the house has to wait while the reward is on show, and appears after the tap on
  // Ok.
  EXPECT_FALSE(Sees(tip)) << "it lies over the title";
  Tap("CommonRewardWindow/Board/Ok");
  Until("their house", [&] { return Sees(tip) && Text(tip).find("My House") != std::string::npos; });
  Seconds(1);
  Shot("house");
  // The couple stays in the same room, but it now counts as a house and no longer as a wedding, so
  // the button that begins a ceremony is gone as well.
  EXPECT_FALSE(Room::CurrentRoom()->iswedding);
  Until("the married couple", [] {
    return LoversTreeMgr::Ins().coupleInfo->couplestatus == COUPLE_STATUS::COUPLE_STATUS_MARRIAGE;
  });
  EXPECT_FALSE(
      UIManager::GetWindow("WeddingWaitingWindow")->GetChild("Container/BottomRight/Begin")->IsActive());
}

TEST_F(WeddingRoom, ADoubleTapPaysForTheChosenGardenOnce) {
  Engage();
  UIManager::OpenWindow("CreateWeddinRoomWindow", {ROOMKIND::ROOMKIND_WEDDING});
  Seconds(1);
  Shot("choice");
  Tap("CreateWeddinRoomWindow/SceneVip");
  const int diamonds = RoleManager::Instance().SelfData()->Diamond;
  // Both clicks run within one script, with no frame in between, so the window cannot have closed
  // or received an answer when the second one comes.
  Lua(R"(local choice = Qm.UIManager.GetWindow 'CreateWeddinRoomWindow'
         for _ = 1, 2 do choice:OnClickOK(choice.Root) end)");  // a double tap on OK
  Until("the garden", [this] { return Sees("WeddingWaitingWindow") && Room::CurrentRoom()->GetMyRole(); });
  EXPECT_EQ(Room::CurrentRoom()->RoomInfo->roomkind, ROOMKIND::ROOMKIND_VIP_WEDDING);
  // The chosen garden costs 60 diamonds. A second payment would leave 120 less.
  EXPECT_EQ(RoleManager::Instance().SelfData()->Diamond, diamonds - 60);
}

TEST_F(WeddingRoom, ReenteringTheGardenFromTheTreeIsFree) {
  const std::string panel = "LoversTreeWindow/Container/BottomRight/Panel/love(Clone)/br/";
  Engage();
  LoversTreeMgr::Ins().FreeOpenLoversTree();
  Tap(panel + "create/ButtonCreate");
  Tap("CreateWeddinRoomWindow/Ensure");
  Until("the garden", [this] { return Sees("WeddingWaitingWindow") && Room::CurrentRoom()->GetMyRole(); });
  // The garden has to outlive the player's leaving, so the partner must be inside before Return is
  // tapped.
  AwaitPartner();
  Tap(kRoom + "TopLeft/Return");
  Until("the square", [this] { return Sees("CommunityWindow"); });
  // Read after the garden has been paid for, so the comparison at the end covers only the second
  // entry.
  const int gold = RoleManager::Instance().SelfData()->Gold;
  LoversTreeMgr::Ins().FreeOpenLoversTree();
  Tap(panel + "enter/ButtonEnter");
  Until("the garden again", [this] { return Sees("WeddingWaitingWindow"); });
  EXPECT_EQ(RoleManager::Instance().SelfData()->Gold, gold);
}

TEST_F(WeddingRoom, AFailedOrCancelledDownloadReturnsToTheSquare) {
  Guest ada(server, "Ada");
  Engage("Ada");
  server.Do([&] { Server::Wallet::Give(server, ada.usersn, MONEYTYPE::GCASH, 5000); });
  int number = 0;
  // Asks the server whether the player holds a slot in Ada's garden. On the way it stores the
  // garden's number in `number`, which the later EnterRoomReq calls rely on.
  auto isGuest = [&] {
    bool is = false;
    server.Do([&] {
      auto* room = Server::Rooms::FindByPlayer(server, ada.usersn);
      number = room->Number(), is = room->SlotOf(usersn) >= 0;
    });
    return is;
  };
  // The server is asked last, and only if the client already looks right. When Until succeeds,
  // isGuest has therefore run and `number` is set. A player who is back in the square must not
  // keep a slot in the garden.
  auto isBack = [&] {
    return Sees("CommunityWindow") && RoleManager::Instance().Self() && !Room::CurrentRoom() && !isGuest();
  };
  ada.Send<CS_PacketRoomCreateReq>([](auto& request) { request.roomkind = ROOMKIND::ROOMKIND_WEDDING; });
  ExpectErrors("503", "download file");
  // With 1, every download fails, so the garden's files cannot be loaded after the invitation is
  // accepted.
  updates.faults.failEvery = 1;
  Tap("MessageBoxWindow/Mask/Background/OK");
  Until("the square", isBack);

  // The garden loads so slowly that Juno turns back.
  updates.faults.failEvery = 0;
  updates.faults.bytesPerSecond = 100000;
  GameNetHandler::Instance().EnterRoomReq(number, "");
  const std::string kLoading = "/TopUI/Loading/";
  WaitFor(kLoading + "Back");
  // Some of the file has to arrive first, so that the tap on Back interrupts a download that is
  // under way.
  Until("some of it", [&] { return WaitFor(kLoading + "Bar")->Get<ProgressBar>()->Value() > 0.02f; });
  Shot("slow");
  Tap(kLoading + "Back");
  Until("the square", isBack);

  // A speed of 0 lifts the limit. The third attempt has to succeed, which shows that neither
  // failure has left anything behind that blocks the garden.
  updates.faults.bytesPerSecond = 0;
  GameNetHandler::Instance().EnterRoomReq(number, "");
  Until("the garden", [this] { return Sees("WeddingWaitingWindow") && Room::CurrentRoom()->GetMyRole(); });
}

// Ada has opened the garden in another channel.
TEST_F(WeddingRoom, ThePartnerMayRenameTheGardenAndRejoinsTheCeremony) {
  Guest ada(server, "Ada");
  Engage("Ada");
  server.Do([&] {
    // Both players are on the same game server but in neighbouring channels, so accepting the
    // invitation has to move the player to Ada's channel first.
    auto &guest = *server.FindPlayer(ada.usersn), &juno = *server.FindPlayer(usersn);
    guest.gameServer = juno.gameServer;
    guest.channel = juno.channel + 1;
    Server::Wallet::Give(server, ada.usersn, MONEYTYPE::GCASH, 5000);
  });
  ada.Send<CS_PacketRoomCreateReq>([](auto& request) { request.roomkind = ROOMKIND::ROOMKIND_WEDDING; });
  Tap("MessageBoxWindow/Mask/Background/OK");
  Until("the garden", [this] { return Sees("WeddingWaitingWindow") && Room::CurrentRoom()->GetMyRole(); });
  EXPECT_EQ(Room::CurrentRoom()->RoomInfo->mastersn, ada.usersn);
  Tap(kRoom + "TopLeft/BG");
  // The text is added to the present name, which is why the check below only looks at the end.
  Type("ModifyRoomName/Board/Name/Input", " 2");
  Tap("ModifyRoomName/Board/OK");
  Until("the new name", [this] { return Text(kRoom + "TopLeft/LabelRoomName").ends_with(" 2"); });

  // From here on the server's messages are swallowed. Ada's start still counts on the server, but
  // the client hears nothing of it before its line is cut, and has to learn of the ceremony when
  // it connects again. Messages pass again only after the cut.
  server.Do([&] { server.between = [](auto&, auto&) {}; });
  ada.Send<CS_PacketCoupleStartWeddingReq>();
  server.CutLines();
  server.Do([&] { server.between = nullptr; });
  Until("the married couple", [] {
    return LoversTreeMgr::Ins().coupleInfo->couplestatus == COUPLE_STATUS::COUPLE_STATUS_MARRIAGE;
  });
  Until("the ceremony", [this] { return Sees("WeddingMarchWindow"); });
  Until("the garden again", [this] { return Sees("WeddingWaitingWindow"); }, kCeremony);
  // The couple is already married, so there is no second ceremony to begin.
  EXPECT_FALSE(Sees(kRoom + "BottomRight/Begin"));
}

TEST_F(WeddingRoom, SimultaneousSettingsOfBothHostsAreKept) {
  const std::string form = "ModifyRoomName/Board/", name = form + "Name/Input",
                    lock = form + "Password/Input";
  Guest ada(server, "Ada");
  Engage("Ada");
  OpenGarden();
  LetGuestEnter(ada);
  // The form's result is read through this reference, so it shows each new name without asking for
  // the room again.
  auto& room = *Room::CurrentRoom()->RoomInfo;
  // The password is read from the server's room, as that is the one which decides who gets in.
  auto password = [&] {
    std::string kept;
    server.Do([&] { kept = Server::Rooms::Of(*server.FindPlayer(usersn))->password; });
    return kept;
  };
  auto adaSaves = [&](const std::string& name, const std::string& password) {
    ada.Send<CS_PacketRoomModifyReq>([&](auto& request) {
      request.name = name;
      request.passwd = password;
      // An empty name marks the name as unchanged, so Ada can send a password without touching the
      // name.
      request.samename = name.empty();
    });
  };
  struct Clash {
    const char *adasName, *adasPassword, *field, *typed, *keptName, *keptPassword;
  };
  adaSaves("Garden", "");
  // Each case lets Ada and the player save at the same time. In the first, Ada sets only the
  // password 7 while the player adds 1 to "Garden": the result is "Garden1" with 7. In the third,
  // Ada sends "Roses" with "*" while the player types the password 8: the result is "Roses" with
  // 8. Each case starts from what the one before has left.
  for (auto& clash : {Clash{"", "7", "Name", "1", "Garden1", "7"}, Clash{"", "", "Name", "2", "Garden12", ""},
                      Clash{"Roses", "*", "Password", "8", "Roses", "8"},
                      Clash{"Tulips", "*", "Password", "9", "Tulips", "9"}}) {
    SCOPED_TRACE(clash.keptName);
    Seconds(0.5);
    Tap(kRoom + "TopLeft/BG");
    Type(form + clash.field + "/Input", clash.typed);
    {
      // Ada's change is saved first, but its news is held back until the end of the block. The
      // player's OK is therefore based on the old settings.
      HeldServerMessages late(*this);
      adaSaves(clash.adasName, clash.adasPassword);
      Tap(form + "OK");
    }
    Until("the end of the form", [&] { return !Sees("ModifyRoomName"); });
    EXPECT_EQ(room.roomname, clash.keptName);
    EXPECT_EQ(password(), clash.keptPassword);
  }

  Tap(kRoom + "TopLeft/BG");
  // Here the form is still open when Ada's change arrives. The name that was edited keeps its
  // text, while the untouched password follows hers and becomes empty, so the OK below does not
  // bring back the old 9.
  Type(name, " & more");
  adaSaves("Lilies", "");
  Until("her name", [&] { return room.roomname == "Lilies"; });
  EXPECT_EQ(WaitFor(name)->Get<InputField>()->Value(), "Tulips & more");
  EXPECT_EQ(WaitFor(lock)->Get<InputField>()->Value(), "") << "what she leaves alone follows";
  Tap(form + "OK");
  Until("her own", [&] { return room.roomname == "Tulips & more"; });
  EXPECT_EQ(password(), "");
}

TEST_F(WeddingRoom, TheCeremonyStartsDespiteOpenWindowsAndADisconnect) {
  Guest ada(server, "Ada");
  MeetInTheGarden(ada);
  Tap(kRoom + "TopRight/ButtonHongbao");
  Tap("HongBaoListWindow/mask/ButtonOK");
  WaitFor("HongBaoSendWindow/mask/ButtonOK");
  // Ada starts the ceremony, so the player's client gets the countdown while its own red packet
  // windows are open.
  ada.Send<CS_PacketCoupleStartWeddingReq>();
  WaitFor("WeddingBeginAnim");
  Shot("count_over_packets");
  // The connection breaks during the countdown, so the ceremony has to begin from what the client
  // gets when it is back.
  server.CutLines();
  Until("the ceremony", [this] { return Sees("WeddingMarchWindow"); }, 20);
  Seconds(4);
  Shot("ceremony_after_packets");
  // Looks again after some seconds, because a late answer could have closed the ceremony or
  // brought a window back.
  EXPECT_TRUE(Sees("WeddingMarchWindow"));
  EXPECT_FALSE(Sees("HongBaoListWindow") || Sees("HongBaoSendWindow"));
}

TEST_F(WeddingRoom, RestartingDuringTheCeremonyOffersToReturn) {
  Guest ada(server, "Ada"), ben(server, "Ben");
  Engage("Ada");
  OpenGarden(kPassword);
  for (Guest* each : {&ada, &ben}) LetGuestEnter(*each);
  // The ceremony must not begin before Ben is in. He stays when the player restarts and Ada
  // leaves, so the garden still has somebody in it.
  Until("everybody", [&] { return Room::CurrentRoom()->IDSlot(ben.usersn) >= 0; });
  Tap(kRoom + "BottomRight/Begin");
  Tap("MessageBoxWindow/Mask/Background/OK");
  WaitFor("WeddingMarchWindow");
  // Ada is away when the player returns, and the client then shows the garden and not the
  // ceremony. Her return further down lets the ceremony go on.
  ada.Send<CS_PacketRoomLeaveReq>();
  Restart();
  WaitFor("MessageBoxWindow/Mask/Background/OK");
  Seconds(0.5);
  Shot("called_back");
  Tap("MessageBoxWindow/Mask/Background/OK");
  WaitFor("WeddingWaitingWindow");
  // Counts from the start that the server has recorded, so time spent on the restart is included.
  // Ada comes back only when the couple would already be walking.
  Until("the couple's way to the stage", [] {
    constexpr int kBegins = 12;  // seconds from the host's tap until the couple walks
    auto& weddings = LoversTreeMgr::Ins().weddingRoomInfoList;
    return !weddings.empty() && Client::Instance().ServerTime() - weddings[0]->startsec >= kBegins;
  });
  LetGuestEnter(ada);
  WaitFor("WeddingMarchWindow");
  EXPECT_FALSE(Sees("WeddingMarchWindow/Mask/Bottom/NPC")) << "nobody speaks";
  Seconds(2);
  Shot("rest_of_ceremony");
}

TEST_F(WeddingRoom, TheCeremonyStartsDespiteAnOpenLeaveQuestion) {
  Guest ada(server, "Ada");
  MeetInTheGarden(ada);
  ada.Send<CS_PacketCoupleStartWeddingReq>();
  WaitFor("WeddingBeginAnim");
  // The question whether to leave is opened during the countdown and left unanswered. The start of
  // the ceremony has to close it.
  Tap(kRoom + "TopLeft/Return");
  WaitFor("MessageBoxWindow");
  Shot("leave_in_count");
  Until("the ceremony", [this] { return Sees("WeddingMarchWindow"); });
  Seconds(1);
  Shot("after_count");
  EXPECT_FALSE(Sees("MessageBoxWindow"));
}

TEST_F(WeddingRoom, HelpersWalkToTheirPlacesBeforeTheCeremony) {
  constexpr std::size_t kSpeaker = 2, kBestMan = 3;
  // kLeap is the longest way that a figure may cover from one frame to the next, and kBody the
  // least distance between two figures.
  constexpr float kLeap = 0.25f, kBody = 0.3f;
  constexpr int kMoreGuests = 12;  // guests that enter between Cleo and Ben
  Guest ada(server, "Ada"), cleo(server, "Cleo"), ben(server, "Ben");
  // The large garden is paid for in diamonds, which the fixture's Engage does not provide.
  server.Do([&] { Server::Wallet::Give(server, usersn, MONEYTYPE::MCASH, 200); });
  MeetInTheGarden(ada, ROOMKIND::ROOMKIND_VIP_WEDDING);
  LetGuestEnter(cleo);
  std::vector<int> others{usersn, ada.usersn, cleo.usersn};
  // The Guest object ends with each pass, so only its number is kept. The wait below needs that
  // number to find the figure in the garden.
  for (int i = 0; i < kMoreGuests; ++i) {
    Guest guest(server, Format("Guest{0}", i));
    LetGuestEnter(guest);
    others.push_back(guest.usersn);
  }
  // Ben enters last, when all the others already have their places, so his way to the stage has to
  // lead around them.
  LetGuestEnter(ben);
  const auto figure = [](int player) { return Room::CurrentRoom()->GetRole(player); };
  Until("the guests", [&] {
    return figure(ben.usersn) && std::ranges::all_of(others, [&](int each) { return !!figure(each); });
  });
  const auto takePart = [](Guest& guest, WEDDING_STAFF staff) {
    guest.Send<CS_PacketRoomWeddingStaffReq>(
        [&](auto& request) { request.usersn = guest.usersn, request.staff = staff; });
  };
  // Measures how far a guest is from one of the scene's marked places; kSpeaker and kBestMan are
  // indexes into that list.
  const auto away = [&](Guest& guest, std::size_t place) {
    const Node* mark = SceneManager::Instance().CurrentController()->weddingPositions.at(place).get();
    return glm::distance(figure(guest.usersn)->GetPosition(), mark->Position());
  };

  float longest = 0, nearest = 1;
  const auto usual = eachFrame;
  // Wraps the function that runs in each frame. The usual one goes first, so the figure has
  // already moved when it is measured. std::exchange stores the new place and returns the last
  // one: from 0 to 0.1 counts as a step of 0.1. `last` belongs to the lambda and changes, hence
  // mutable. `nearest` starts at 1, as greater distances do not matter.
  eachFrame = [&, last = figure(ben.usersn)->node->Position()](double seconds) mutable {
    usual(seconds);
    const Vector3 place = figure(ben.usersn)->node->Position();
    longest = std::max(longest, glm::distance(std::exchange(last, place), place));
    for (int each : others) nearest = std::min(nearest, glm::distance(place, figure(each)->node->Position()));
  };
  takePart(ben, STAFF_MC);
  Until("the speaker", [&] { return away(ben, kSpeaker) < 0.01f; });
  Shot("speaker");
  // Ben gives the part up before Cleo asks for it, as only one guest can be the speaker.
  takePart(ben, STAFF_NONE);
  takePart(cleo, STAFF_MC);
  Until("the next speaker", [&] { return away(cleo, kSpeaker) < 0.01f; });
  Seconds(0.1);
  // The measuring has to end here: from now on Ben is put in his place without walking, and the
  // lambda refers to variables of this test.
  eachFrame = usual;
  EXPECT_LT(longest, kLeap);
  EXPECT_GT(nearest, kBody) << "he walks through somebody";

  ada.Send<CS_PacketCoupleStartWeddingReq>();
  WaitFor("WeddingBeginAnim");
  takePart(ben, STAFF_BESTMAN);
  Seconds(1);
  // One second is too short to walk there, so he is still on his way. When the ceremony begins he
  // has to stand at his mark all the same.
  EXPECT_GT(away(ben, kBestMan), 1);
  WaitFor("WeddingMarchWindow");
  EXPECT_LT(away(ben, kBestMan), 0.01f);
}

TEST_F(WeddingRoom, ABreakupClosesTheQuestionWhetherToMarry) {
  Guest ada(server, "Ada");
  MeetInTheGarden(ada);
  Tap(kRoom + "BottomRight/Begin");
  WaitFor("MessageBoxWindow/Mask/Background/OK");
  // A breakup without the partner's consent uses up a card, so Ada gets one just before she asks
  // for it.
  server.Do([&] { Server::Bag::Give(server, ada.usersn, static_cast<int>(ItemID::CoupleDivorceCard), 1); });
  ada.Send<CS_PacketCoupleBreakReq>();
  // The end of the couple also ends its garden, which takes the player to the square. The open
  // question must not stay there, since there is nobody left to marry.
  WaitFor("CommunityWindow");
  EXPECT_FALSE(Sees("MessageBoxWindow"));
}

TEST_F(WeddingRoom, TheHallListsMarriedCouplesAndOpenWeddings) {
  constexpr int kPageOfLovers = 10, kMostBlessed = 10'000;
  for (int i = 0; i < kPageOfLovers; ++i) {
    Guest he(server, Format("He{0}", i)), she(server, Format("She{0}", i));
    // The many blessings put these ten new couples at the top of the hall, so its first page is
    // known to be full.
    server.Do([&] {
      const int couple = Server::Couples::Join(server, he.usersn, she.usersn, "In love");
      Server::Couples::Get(server, couple).blessed = kMostBlessed;
    });
  }
  Lua(R"(for _, sign in ipairs(Signs.all) do
           if sign.mark.name == 'board_wedding_bell' then sign.node:Find 'Board':Tell('OnClick', {}) end
         end)");
  // Rows count from 0000, so this waits for the second couple. The test uses that row, as the
  // first one is already selected when the hall opens.
  Until("the hall", [this] { return Sees("WeddingHallWindow/Right/Scroll View/Grid/0001"); });
  Seconds(1);
  Shot("hall");
  // The name is read while the hall is on view, because it is needed later to find this man on the
  // server.
  const std::string row = "WeddingHallWindow/Right/Scroll View/Grid/0001/Background/LabelMaleName",
                    husband = Text(row);
  Tap("WeddingHallWindow/Right/Scroll View/Grid/0001/Background");
  Seconds(1);
  Shot("hall_second");
  Tap("WeddingHallWindow/Right/Scroll View/Grid/0001/Background/MaleIcon");
  Until("his page", [this] { return Sees("PersonalWindow"); });
  // The page must have been filled with the man's data: a level and a couple number above 0 show
  // that his record has arrived.
  EXPECT_TRUE(
      Lua("local he = Qm.UIManager.GetWindow 'PersonalWindow'.m_Data return he.Level > 0 and he.CoupleID > 0")
          .To<bool>());
  Tap("PersonalWindow/Mask/TopLeft/Return");
  Until("the hall again", [this] { return Sees("WeddingHallWindow/Right/Scroll View/Grid/0001"); });
  Tap("WeddingHallWindow/Right/ButtonWeddings");
  Seconds(1);
  Shot("no_weddings");
  Guest host(server, "Host"), bride(server, "Bride");
  server.Do([&] {
    auto& couple =
        Server::Couples::Get(server, Server::Couples::Join(server, host.usersn, bride.usersn, "Ours"));
    couple.status = COUPLE_STATUS::COUPLE_STATUS_WEDDING;
    Server::Wallet::Give(server, host.usersn, MONEYTYPE::GCASH, 5000);
  });
  // The password keeps inhabitants out, so the garden ends when the host, its only guest, leaves.
  // The tip for an empty list shows both changes.
  host.Send<CS_PacketRoomCreateReq>(
      [](auto& request) { request.roomkind = ROOMKIND::ROOMKIND_WEDDING, request.passwd = kPassword; });
  Until("their garden", [this] { return !Sees("WeddingRoomList/Mask/LabelTip"); });
  host.Send<CS_PacketRoomLeaveReq>();
  Until("its end", [this] { return Sees("WeddingRoomList/Mask/LabelTip"); });
  Tap("WeddingRoomList/Mask/ButtonClose");
  Tap("WeddingHallWindow/Right/ButtonClose");
  Until("the square", [this] { return Sees("CommunityWindow"); });

  // The hall has shown the old name before, so the new one can appear only if it asks the server
  // again when it opens.
  server.Do([&] { Server::Players::Base(server, Server::Players::Find(server, husband)).nick = "Newton"; });
  Open("WeddingHallWindow");
  Until("his new name", [&] { return Text(row) == "Newton"; });

  server.Do([&] {  // a damaged list, whose entry has another number than its couple
    server.FindPlayer(usersn)->Send<CS_PacketBlessListRes>([](auto& list) {
      // The inner assignment creates the couple and also stores it in the entry. The entry's own
      // number is left alone, so it differs from 98765.
      auto& couple = *(list.couplebless.emplace_back(std::make_shared<CoupleBlessInfo>())->couple =
                           std::make_shared<CoupleInfo>());
      couple.coupleid = 98765;
      couple.couplestatus = COUPLE_STATUS::COUPLE_STATUS_MARRIAGE;
      couple.malesn = 1234, couple.femalesn = 1235, couple.malenick = "Odd";
      list.page = 1;
    });
  });
  const std::string first = "WeddingHallWindow/Right/Scroll View/Grid/0000/Background/LabelMaleName";
  Until("the odd couple", [&] { return Text(first) == "Odd"; });
}

TEST_F(WeddingRoom, HostsAssignHelpersAndKickGuests) {
  using Entries = std::vector<std::string>;
  Guest ada(server, "Ada"), ben(server, "Ben"), cleo(server, "Cleo"), dana(server, "Dana");
  Engage("Ada");
  OpenGarden(kPassword);
  // The guests enter in this order, so Ben gets slot 4 and Cleo slot 5, which the row names below
  // depend on.
  for (Guest* each : {&ada, &ben, &cleo}) LetGuestEnter(*each);
  Until("everybody", [&] { return Room::CurrentRoom()->IDSlot(cleo.usersn) >= 0; });
  Tap(kList + "TogglePangGuan");
  EXPECT_EQ(OpenMenuOf("player_1_04"), (Entries{"Speaker", "Best man", "Bridesmaid", "Profile"}));
  Shot("menu");
  ChooseMenuEntry(1);
  Until("a best man", [&] { return HasPart(ben, STAFF_BESTMAN); });
  // The same entry is chosen for Cleo while Ben is best man, so she gets the second place of that
  // kind.
  OpenMenuOf("player_1_05");
  ChooseMenuEntry(1);
  Until("another", [&] { return HasPart(cleo, STAFF_BESTMAN2); });
  Shot("no_guests");
  Tap(kList + "ToggleWuChi");
  // The entry for the part that a helper already has turns into the way back to the guests. The
  // other parts stay on offer, so Cleo can change directly.
  EXPECT_EQ(OpenMenuOf("player_1_05"), (Entries{"Speaker", "Back to guests", "Bridesmaid", "Profile"}));
  Shot("menu_of_best_man");
  ChooseMenuEntry(2);
  Until("a bridesmaid", [&] { return HasPart(cleo, STAFF_BRIDESMAID); });
  OpenMenuOf("player_1_05");
  ChooseMenuEntry(0);
  Until("a host", [&] { return HasPart(cleo, STAFF_MC); });
  // Cleo is now the speaker and has moved up to row 04, which is why the first entry there takes
  // that part from her.
  EXPECT_EQ(OpenMenuOf("player_1_04"), (Entries{"Back to guests", "Best man", "Bridesmaid", "Profile"}));
  ChooseMenuEntry(0);
  Until("no host", [&] { return !IsPartTaken(STAFF_MC); });

  Tap(kList + "TogglePangGuan");
  Seconds(0.5);
  Shot("may_go");
  LetGuestEnter(dana);
  Until("Dana", [&] { return Room::CurrentRoom()->IDSlot(dana.usersn) >= 0; });
  // Each pass opens the question about Cleo and lets Dana's part change while it is open. After
  // Cancel she must still be in slot 5, which the next pass checks. After OK she must be the one
  // who goes, even though the slots have shifted since the question was asked.
  for (auto [answer, part] : {std::pair("Cancel", STAFF_NONE), {"OK", STAFF_MC}}) {
    EXPECT_EQ(Room::CurrentRoom()->SlotID(5), cleo.usersn);
    Tap(kRows + "player_1_05/ButtonKick");
    Seconds(0.5);
    Shot("send_out");
    ada.Send<CS_PacketRoomWeddingStaffReq>(  // moves Dana to another slot, as helpers come first
        [&, part](auto& request) { request.usersn = dana.usersn, request.staff = part; });
    Seconds(0.5);
    Tap(std::string("MessageBoxWindow/Mask/Background/") + answer);
    Seconds(1);
  }
  EXPECT_EQ(Room::CurrentRoom()->SlotID(5), 0);

  Tap(kList + "ToggleWuChi");
  // The partner's row is found by slot. A host can give neither a part nor a way out to the other
  // host, so the menu offers just the profile.
  const std::string partner = Format("player_1_{0:00}", Room::CurrentRoom()->IDSlot(ada.usersn));
  EXPECT_EQ(OpenMenuOf(partner), Entries{"Profile"});
  ChooseMenuEntry(0);
  WaitFor("PersonalWindow");
  Seconds(1);
  Shot("page");
  Tap("PersonalWindow/Mask/TopLeft/Return");
  Until("the garden", [this] { return Sees("WeddingWaitingWindow"); });
  // The menu stays open while its player leaves, and has to close by itself so that no entry can
  // be chosen for somebody who is gone.
  OpenMenuOf("player_1_04");
  dana.Send<CS_PacketRoomLeaveReq>();
  Until("no menu for who has left", [this] { return !Sees("PopupMenuWindow"); });
}

// Two women marry: Juno and Ada are both hosts.
TEST_F(WeddingRoom, TheChatNamesTheHostWhoActed) {
  Guest ada(server, "Ada"), ben(server, "Ben");
  server.Do([&] {
    // The gender has to change before the couple is formed, so that both hosts count as brides and
    // the chat cannot tell them apart by their roles alone.
    Server::Players::Base(server, ada.usersn).gender = GENDER::GENDER_FEMALE;
    Server::Wallet::Give(server, ada.usersn, MONEYTYPE::MCASH, 5);
  });
  MeetInTheGarden(ada);
  LetGuestEnter(ben);
  Until("a guest", [&] { return Room::CurrentRoom()->IDSlot(ben.usersn) >= 0; });
  // The two lists belong together by position: the first amount is for the first player. The 5
  // diamonds are all that Ada has.
  ada.Send<CS_PacketCoupleHongBaoReq>([&](auto& request) {
    request.usersn = {ben.usersn};
    request.mcash = {5};
  });
  Until("her present", [] { return InRoom::ChatShows("The bride gives Ben a red packet of 5 diamonds."); });
  // The slot is looked up just before sending, since a request to remove a guest names the slot
  // and not the player.
  ada.Send<CS_PacketOperateSlotReq>([&](auto& request) {
    request.slot = Room::CurrentRoom()->IDSlot(ben.usersn);
    request.operate = static_cast<int>(OPERATION::OPERATION_KICK_USER);
  });
  Until("who it was", [] { return InRoom::ChatShows("Ben was removed by Ada."); });
}

// Ada and Ben marry. Juno finds their wedding in the list, takes a helper's role by its ring of light, and
// gives it up. Then the lovers' tree leads her to a red packet.
TEST_F(WeddingRoom, GuestsCanFindWeddingsTakePartsAndCatchRedPackets) {
  Guest ada(server, "Ada"), ben(server, "Ben");
  server.Do([&] {
    auto& couple =
        Server::Couples::Get(server, Server::Couples::Join(server, ada.usersn, ben.usersn, "Ours"));
    couple.status = COUPLE_STATUS::COUPLE_STATUS_WEDDING;
    Server::Wallet::Give(server, ada.usersn, MONEYTYPE::MCASH, 200);
    // All three are put in one channel, so this test is not about changing channels.
    for (Guest* each : {&ada, &ben})
      server.FindPlayer(each->usersn)->channel = server.FindPlayer(usersn)->channel;
  });
  ada.Send<CS_PacketRoomCreateReq>([](auto& request) { request.roomkind = ROOMKIND::ROOMKIND_VIP_WEDDING; });
  LoversTreeMgr::Ins().SendWeddingRoomListReq();
  Until("the list", [] { return LoversTreeMgr::Ins().hasWeddingRoom(); });
  UIManager::OpenWindow("WeddingRoomList");
  Shot("list");
  Tap("WeddingRoomList/Mask/Scroll View/Container/Element(Clone)/ButtonEnter");
  Until("the garden", [this] { return Sees("WeddingWaitingWindow") && Room::CurrentRoom()->GetMyRole(); });
  using Entries = std::vector<std::string>;
  // A guest gets a different menu from the hosts: no parts to give, but following and whispering.
  EXPECT_EQ(OpenMenuOf("player_0_00"), (Entries{"Profile", "Follow", "Whisper"}));
  Shot("as_guest");
  ChooseMenuEntry(1);
  Until("a friend", [&] { return SocialSystemMgr::Ins().IsFriend(ada.usersn); });
  EXPECT_EQ(OpenMenuOf("player_0_00"), (Entries{"Profile", "Whisper"}));
  // After following Ada that entry is gone, so Whisper moves up from place 2 to 1.
  ChooseMenuEntry(1);
  WaitFor("ChatWindow");
  Seconds(1);
  Shot("whisper");
  UIManager::CloseWindow("ChatWindow");
  Tap(kList + "TogglePangGuan");
  Seconds(0.5);
  // The player's slot is not known here, so her row is found by her name. A tap on it must not
  // open a menu.
  for (auto* name : WaitFor(kList + "BG/Scroll View/Grid")->AllInChildren<Label>())
    if (name->Text() == "Juno") Tap(PointOf(name->node));
  Seconds(0.5);
  EXPECT_FALSE(Sees("PopupMenuWindow")) << "her own row";
  const auto window = UIManager::GetWindow<WeddingWaitingWindow>();
  // The same ring first takes the speaker's part and then gives it up again, as the second call
  // below shows.
  window->LightRingClick(window->_lightRing[0].get());
  Until("the part", [&] { return IsPartTaken(STAFF_MC); });
  Shot("as_host");
  window->LightRingClick(window->_lightRing[0].get());
  Until("no part", [&] { return !IsPartTaken(STAFF_MC); });
  Tap(kRoom + "TopLeft/Return");

  // The packet is sent after the player has left, so that she has to hear of it outside the
  // garden. It has 50 diamonds in 5 shares.
  ada.Send<CS_PacketHongbaoSendReq>([](auto& request) {
    request.mcash = 50;
    request.cnt = 5;
  });
  WaitFor("LoversTreeWindow");  // the lovers' tree opens after a garden visit
  Shot("tree");
  Tap("WeddingRoomListEnter/robRedPacket/BottomLeft/Button");
  Tap("LoversTreeWindow/Container/BottomRight/Panel/rank(Clone)/br/boardxingfu/Scroll View/Container/"
      "element(Clone)/ButtonEnter");
  Until("the garden", [this] { return Sees("WeddingWaitingWindow") && Room::CurrentRoom()->GetMyRole(); });
  Tap(kRoom + "TopRight/ButtonHongbao");
  Tap("HongBaoListWindow/mask/Board/Scroll View/Container/Element(Clone)/Row/ButtonGet");
  WaitFor("CommonRewardWindow");
}

// One packet is shared by the fastest players, others are given directly.
TEST_F(WeddingRoom, RedPacketsCanBeSharedCaughtAndGivenDirectly) {
  auto diamonds = [] { return RoleManager::Instance().SelfData()->Diamond; };
  auto packets = [] { return HongBaoMgr::Instance().getHongbaoSortInfo(); };
  const std::string list = "HongBaoListWindow/mask/", form = "HongBaoSendWindow/mask/";
  const std::string row = list + "Board/Scroll View/Container/Element(Clone)/Row/";
  Guest ada(server, "Ada"), ben(server, "Ben");
  Engage("Ada");
  server.Do([&] {
    for (int each : {usersn, ben.usersn}) Server::Wallet::Give(server, each, MONEYTYPE::MCASH, 500);
  });
  OpenGarden(kPassword);
  for (Guest* each : {&ada, &ben}) LetGuestEnter(*each);
  Until("a guest", [&] { return Room::CurrentRoom()->IDSlot(ben.usersn) >= 0; });
  const int before = diamonds();
  Tap(kRoom + "TopRight/ButtonHongbao");
  Shot("no_packets");
  Tap(list + "ButtonOK");
  // More taps than there can be shares to remove, so the result does not depend on the number the
  // form starts with.
  for (int i = 0; i < 5; ++i) Tap(form + "ButtonDel");  // the number of shares stops at one
  Shot("form");
  Tap(form + "ButtonOK");
  Until("the packet", [&] { return Sees("HongBaoListWindow") && packets().size() == 1; });
  EXPECT_EQ(packets()[0]->cnt, 1);
  // The packet costs the giver 50 diamonds. As it has a single share, catching it brings all 50
  // back, so the amount below equals `before` again.
  EXPECT_EQ(diamonds(), before - 50);
  Seconds(1);
  Shot("packet");
  // Opens the details before anybody has caught a share, which tests the empty list. The same
  // button is used again once there is something to show.
  Tap(row + "Back");
  WaitFor("HongBaoDetailWindow/mask/ButtonOK");
  Seconds(1);
  Shot("nobody");
  Tap("HongBaoDetailWindow/mask/ButtonOK");
  Tap(row + "ButtonGet");
  Until("the share", [&] { return Sees("CommonRewardWindow"); });
  Shot("share");
  Tap("CommonRewardWindow/Board/Ok");
  Until("the list", [&] { return HongBaoMgr::Instance().GetNewHongBaoNum() == 0; });
  EXPECT_EQ(diamonds(), before);
  Shot("caught");
  Tap(row + "Back");
  Until("the shares", [&] { return Sees("HongBaoDetailWindow") && !Sees("HongBaoListWindow"); });
  Seconds(1);
  Shot("shares");
  Tap("HongBaoDetailWindow/mask/ButtonOK");
  // The details of an unknown packet cannot be shown, so the window has to give way to the list
  // and not stay empty.
  UIManager::OpenWindow("HongBaoDetailWindow", {999});  // no packet has this id
  Until("the list again", [&] { return !Sees("HongBaoDetailWindow") && Sees("HongBaoListWindow"); });
  Tap(list + "ButtonClose");

  Seconds(1);
  Shot("guests");
  Tap(kList + "TogglePangGuan");
  Tap(kRows + "player_1_04/ButtonRedPackets");
  Seconds(1);
  Shot("for_one");
  Tap("SendRedPackets/Mask/ToggleAll");
  Tap("SendRedPackets/Mask/Toggle2");
  Shot("for_all");
  Tap("SendRedPackets/Mask/ButtonOK");
  // Ben gives his 5 diamonds directly, so they show up under Received and not in the list of
  // packets to catch.
  ben.Send<CS_PacketCoupleHongBaoReq>([&](auto& request) {
    request.usersn = {usersn};
    request.mcash = {5};
  });
  Tap(kRoom + "BottomRight/Grid/Received");
  Shot("received");
  Tap("RecvRedPacketsTip/mask/ButtonOK");
  Until("thanks", [&] { return !Sees("RecvRedPacketsTip"); });

  Tap(kRoom + "TopRight/ButtonHongbao");
  Tap(list + "ButtonOK");
  // Leaves while the form for a new packet is open. Both windows belong to the garden and must not
  // follow the player to the square.
  Room::LeaveRoomReq();
  Until("the square", [&] { return !Room::CurrentRoom() && Sees("CommunityWindow"); });
  EXPECT_FALSE(Sees("HongBaoListWindow") || Sees("HongBaoSendWindow"));
}

TEST_F(WeddingRoom, ATapDoesNotConfirmAPriceRaisedByANewGuest) {
  Guest ada(server, "Ada"), ben(server, "Ben"), cleo(server, "Cleo");
  Engage("Ada");
  OpenGarden(kPassword);
  for (Guest* each : {&ada, &ben}) LetGuestEnter(*each);
  Open("SendRedPackets", {ben.usersn});
  const std::string all = "SendRedPackets/Mask/ToggleAll";  // this toggle keeps the player's previous choice
  if (!WaitFor(all)->Need<Toggle>()->Value()) Tap(all);
  // Ends on the amount of 5 for each guest. The partner does not count: Ada and Ben are both
  // invited, but the total for Ben alone is 5, and Cleo makes it 10.
  for (auto* size : {"Toggle2", "Toggle1"}) Tap(std::string("SendRedPackets/Mask/") + size);
  Until("one guest", [&] { return Text("SendRedPackets/Mask/LabelTip") == "5 diamonds in all"; });
  const Vector2 ok = PointOf(WaitFor("SendRedPackets/Mask/ButtonOK"));
  // The finger goes down at a price of 5 and is lifted at 10. The price changes in between, so the
  // release must not count as a yes.
  Touch(TouchPhase::Began, ok);
  LetGuestEnter(cleo);
  Until("two guests", [&] { return Text("SendRedPackets/Mask/LabelTip") == "10 diamonds in all"; });
  Touch(TouchPhase::Ended, ok);
  Seconds(1);
  EXPECT_TRUE(Sees("SendRedPackets")) << "her finger said yes to 5";
}

TEST_F(WeddingRoom, OpenRedPacketsUpdateSharesAndKeepTheirScrollPosition) {
  const std::string row = "HongBaoListWindow/mask/Board/Scroll View/Container/Element(Clone)/Row/";
  Guest ada(server, "Ada"), ben(server, "Ben");
  Engage("Ada");
  server.Do([&] { Server::Wallet::Give(server, ada.usersn, MONEYTYPE::MCASH, 500); });
  OpenGarden(kPassword);
  for (Guest* each : {&ada, &ben}) LetGuestEnter(*each);
  // The answer carries the packet's number, which the guests need to catch a share. Ask waits for
  // it, so the packet exists from here on.
  const int packet = ada.Ask<CS_PacketHongbaoSendRes, CS_PacketHongbaoSendReq>(
                            [](auto& request) { request.mcash = 50, request.cnt = 3; })
                         ->hongbaoid;
  auto caughtBy = [&](Guest& guest) {
    guest.Send<CS_PacketHongbaoGetReq>([&](auto& request) { request.id = packet; });
  };
  Tap(kRoom + "TopRight/ButtonHongbao");
  Until("the packet", [&] { return Text(row + "LabelShares") == "0 of 3 caught"; });
  // Ben catches a share while the player just looks at the list, so the count has to change
  // without a tap.
  caughtBy(ben);
  Until("his share", [&] { return Text(row + "LabelShares") == "1 of 3 caught"; });
  Tap(row + "Back");
  WaitFor("HongBaoDetailWindow/mask/ButtonOK");
  // Counts only labels that are on show, as the window may also keep rows that are switched off.
  auto shares = [] {
    return std::ranges::count_if(
        UIManager::GetWindow("HongBaoDetailWindow")->Root->AllInChildren<Label>(), [](auto* label) {
          return label->node->IsActive() && label->Text().find("got a share") != std::string::npos;
        });
  };
  EXPECT_EQ(shares(), 1);
  caughtBy(ada);
  Until("her share", [&] { return shares() == 2; });

  // Adds shares directly to the server's record by copying the first one, so at least one must
  // have been caught before. The count is raised to 50 so that the packet still has shares left
  // and keeps being updated.
  auto othersCatch = [&](std::size_t more) {
    server.Do([&] {
      auto& shared = *server.store.Get<Kept::RedPackets>(Server::Couples::Of(server, usersn)).packets.front();
      shared.cnt = 50;
      shared.recv.insert(shared.recv.end(), more, shared.recv.front());
    });
  };
  const Node* list = UIManager::GetWindow("HongBaoDetailWindow")->GetChild("mask/Board/pinglun/pinglun");
  const float top = list->LocalPosition().y;
  othersCatch(12);
  // Two shares and twelve more make 14, so the list becomes longer than its window and can be
  // scrolled.
  Until("a long list", [&] { return shares() > 3; });
  Drag({480, 250}, {480, 400});
  Seconds(1);
  EXPECT_GT(list->LocalPosition().y, top + 50);
  // One more share makes the window fill its list again. The wait gives this news time to arrive,
  // and the list must not jump back to its top meanwhile.
  othersCatch(1);
  Seconds(6);
  EXPECT_GT(list->LocalPosition().y, top + 50) << "it is being read";
}

TEST_F(WeddingRoom, ARedPacketWhoseAnswerIsLostIsPaidOnceAndListed) {
  Engage();
  server.Do([&] { Server::Wallet::Give(server, usersn, MONEYTYPE::MCASH, 500); });
  OpenGarden();
  Until("the partner", [] { return Room::CurrentRoom()->SlotID(1) != 0; });  // partners keep the garden open
  const int before = RoleManager::Instance().SelfData()->Diamond;
  UIManager::OpenWindow("HongBaoSendWindow");
  WaitFor("HongBaoSendWindow/mask/ButtonOK");
  // The answer to the purchase is swallowed. The test waits until the server has the request
  // before it cuts the line, so the packet is paid for although the client does not know it.
  server.Do([&] { server.between = [](auto&, auto&) {}; });
  Tap("HongBaoSendWindow/mask/ButtonOK");
  Until("the request", [&] { return server.Received<CS_PacketHongbaoSendReq>().size() == 1; });
  server.CutLines();
  server.Do([&] { server.between = nullptr; });
  auto own = [this](auto& packet) { return packet->usersn == usersn; };
  // Exactly one packet of the player's own has to be listed. A form that sent the request again
  // after the reconnect would make it two, and cost 100 diamonds where the last check allows 50.
  Until("the list", [&] { return std::ranges::count_if(HongBaoMgr::Instance()._HongbaoInfo, own) == 1; }, 60);
  EXPECT_TRUE(Sees("WeddingWaitingWindow"));
  Until("the end of the form", [this] { return !Sees("HongBaoSendWindow"); });
  EXPECT_EQ(RoleManager::Instance().SelfData()->Diamond, before - 50);
}

}  // namespace

TEST_F(WeddingRoom, PlayersStandOnTheStageAfterWalkingOntoIt) {
  // The lawn lies 0.18 lower than the stage, whose floor is at height 0.
  constexpr float kLawn = -0.18f;
  Engage();
  OpenGarden(kPassword);
  Role& me = *Room::CurrentRoom()->GetMyRole();
  // Starts on the lawn just before the stage, so that a short walk is enough to reach it.
  me.SetPosition({0, kLawn, 2.4f});
  Seconds(0.5);
  const Vector2 stick = PointOf(WaitFor(kRoom + "Left/Controller"));
  // Holds the stick forward for a while. The height is compared only afterwards: the figure must
  // have been lifted from -0.18 to 0 by walking, since nothing else here moves it up.
  Drag(stick + Vector2(0, 10), stick + Vector2(0, 80), 2);
  Shot("on_the_stage");
  EXPECT_NEAR(me.GetPosition().y, 0, 0.01f);
}
