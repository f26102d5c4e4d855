// Tests the chat's manager, lists and boards in the whole client.
#include <regex>

#include "client/chat/boards/small_chat_board_room.hpp"
#include "client/chat/boards/waiting_room_chat_bubble.hpp"
#include "client/chat/voice/chat_record.hpp"
#include "client/chat/window/chat_window.hpp"
#include "client/model/chat/chat_manager.hpp"
#include "client/model/chat/chat_text.hpp"
#include "client/model/friends/social_system_mgr.hpp"
#include "client/model/items/bag_data_manager.hpp"
#include "client/protocol/messages/chat.hpp"
#include "client/protocol/messages/chat_skins.hpp"
#include "client/protocol/messages/friends.hpp"
#include "client/protocol/messages/lobby.hpp"
#include "client/protocol/messages/shop.hpp"
#include "client/ui/widgets/my_ui_label.hpp"
#include "client/world/avatar/role.hpp"
#include "client/world/avatar/user_name_board.hpp"
#include "client/world/scene/camera_control.hpp"
#include "client/world/scene/scene_input_receiver.hpp"
#include "engine/device/files.hpp"
#include "engine/graphics/screen.hpp"
#include "engine/sound/microphone.hpp"
#include "engine/widgets/input_field.hpp"
#include "engine/widgets/text_layout.hpp"
#include "tests/client/rooms/in_room.hpp"

using namespace Qm;

namespace {

// Ends with a slash, as kRoom does, so that tests can append the rest of a widget's path directly,
// as in kSquare + "Enlarge".
const std::string kSquare = "SmallChatBoard/small_chat_window/BottomLeft/";
const std::string kRoom = "SmallChatBoardRoom/small_chat_window/BottomLeft/";
// A sender with no Guest behind the number. Tests add small offsets to get more senders, up to
// kStranger + 59. The script that calls PersonTap.Offer repeats 77001 as a literal, so the two
// must change together.
constexpr int kStranger = 77001;

// Two ways of speaking are mixed here. ReceiveChatLine pushes a line straight into the client, so
// its sender need not exist on the server, while a Guest sends a request that takes the way
// through the server. Use a Guest where the server's part matters, as with horns, renaming or
// whispers to a player who is away.
struct ChatBoards : InRoom {
  // The message type Line picks the channel, the square's by default. The sender is told by usersn
  // and not by nick: calls that leave usersn out all come from kStranger, so a new nick in such a
  // call renames that sender's older lines.
  template <class Line = CS_PacketChatLobbyRes>
  static void ReceiveChatLine(const std::string& nick, const std::string& text, int type = 0,
                              int usersn = kStranger, int skin = 20001) {
    ReceivePush<Line>([&](Line& line) {
      line.res = ret_error_code::ERROR_CHAT_NOTICE;
      line.sourcesn = usersn;
      line.sourcenick = nick;
      line.content = text;
      line.type = type;
      line.bgcode = skin;
    });
  }
  static ChatManager& Chat() { return ChatManager::Instance(); }
  // The number matters for whispers, where it names the other player of the conversation. The
  // other channels leave it at 0.
  static ChatMessages Lines(ChatChannel channel, int sn = 0) {
    return Chat().GetChatMessageList(channel, 0, sn);
  }
  // Looks the window up anew on each call and dereferences it unchecked, so the square's board
  // must be open. Inside a room, use the list of SmallChatBoardRoom instead.
  static ChatInfo::ChatListUI& List() {
    return *static_cast<ChatBoard*>(UIManager::GetWindow("SmallChatBoard").get())->chatListUI;
  }
  // Matches a part of the text, so "Juno" is also found in "Juno I". An entry may have no widgets,
  // which is why root is checked before its label is looked up.
  static bool IsNameShown(const auto& lines, const std::string& name) {  // true if a line shows `name`
    return std::ranges::any_of(lines, [&](auto& line) {
      return line->root &&
             line->root->Find("LabelName")->template Get<Label>()->Text().find(name) != name.npos;
    });
  }
  // Opens the menu by a tap on the sender's name in the newest line of the square's board, then
  // taps the entry. The pause comes first because the label's width and place are read right after
  // it.
  void ChooseFromMenuOfNewest(const std::string& entry) {
    Seconds(1);
    Label* name = List().chatItemList.back()->root->Find("LabelName")->Get<Label>();
    // As a child of the label, the finger can be placed in the label's own units and PointOf turns
    // that into a place to tap. It lies 20 before the end of the printed text: for a text 120
    // wide, at x = 100.
    Node* finger = new Node("Finger", name->node);
    finger->SetLocalPosition({name->PrintedSize().x - 20, -9, 0});
    Tap(PointOf(finger));
    ChooseFromMenu(entry);
  }
  void ChooseFromMenu(const std::string& entry) {
    Node* menu = WaitFor("PopupMenuWindow");
    Seconds(0.5);
    Shot("name_menu");
    const auto entries = menu->AllInChildren<Label>();
    // Compares whole texts, so an entry must be named exactly as the menu shows it.
    const auto found = std::ranges::find(entries, entry, &Label::Text);
    // A failed ASSERT leaves just this helper. The calling test goes on and fails again at its
    // next step.
    ASSERT_NE(found, entries.end());
    Tap(PointOf((*found)->node));
  }
  // Counts the entries that own widgets at the moment. The map also holds entries without any, so
  // its size says nothing about the cost of drawing.
  static auto CountWidgets() {
    return std::ranges::count_if(List().chatItemManager->chatItemList,
                                 [](auto& each) { return each.second->RootNotNull(); });
  }
};

}  // namespace

// Each speaker is turned to a set angle first, since the place of a bubble depends on how its
// speaker stands.
TEST_F(ChatBoards, SpeechBubblesStayOnScreenWhenAllPlayersSpeakAtOnce) {
  Create({.password = "1234"});
  Guest ada(server, "Ada"), ben(server, "Ben"), cleo(server, "Cleo");
  for (auto* guest : {&ada, &ben, &cleo}) Join(*guest, "1234");
  // The last speaker faces her neighbour, so her bubble has little room, and must still stay on screen.
  const std::pair<int, float> speakers[] = {
      {cleo.usersn, 167}, {usersn, 196}, {ben.usersn, 209}, {ada.usersn, 189}};
  // The role turns before its line arrives, so the bubble meets the final pose. Skins count up
  // with the speakers, from 20004 for Cleo to 20007 for Ada, which gives four differently drawn
  // bubbles.
  for (int skin = 20004; auto& [speaker, angle] : speakers) {
    room().GetRole(speaker)->node->SetAngles({0, angle, 0});
    ReceiveChatLine<CS_PacketChatRoomRes>("Ada", "Once more, Ben!", 0, speaker, skin++);
  }
  Frames(3);
  Shot("all_at_once");
  const auto window = UIManager::GetWindow<WaitingRoomChatBubble>();
  const Rect screen = InterfaceRoot::FullRect();
  for (auto& [speaker, bubble] : window->_ChatBubbleList) {
    const Rect place = bubble->_root->Need("Cover")->Need<Widget>()->BoundsIn(window->Root.get());
    // The rectangle around both equals the screen just when the bubble lies within it. A bubble
    // that sticks out on one side would make it larger.
    EXPECT_EQ(FreePlaces::BoundingRect(place, screen), screen) << speaker;
  }
}

// Runs through both kinds of room, and in each lets neighbours speak one shortly after the other.
TEST_F(ChatBoards, LongSpeechBubblesOfNeighboursDoNotOverlap) {
  constexpr int kPlain = 20001, kWithLeaves = 20002;
  const char* line = "I have never danced so well in my life, thank you all dear!";
  Guest ada(server, "Ada"), ben(server, "Ben"), cleo(server, "Cleo");
  // The pairs close a ring, so each of the four players is once the earlier and once the later
  // speaker.
  const std::pair<int, int> neighbours[] = {
      {usersn, ada.usersn}, {ada.usersn, ben.usersn}, {ben.usersn, cleo.usersn}, {cleo.usersn, usersn}};
  for (auto kind : {ROOMKIND::ROOMKIND_NORMAL, ROOMKIND::ROOMKIND_SNS}) {
    Create({.kind = kind, .password = "1234"});
    for (auto* guest : {&ada, &ben, &cleo}) Join(*guest, "1234");
    Seconds(1);
    const auto window = UIManager::GetWindow<WaitingRoomChatBubble>();
    // All bounds are taken relative to the bubble window's root. Rectangles measured in different
    // frames could not be compared.
    const auto boundsOf = [&](Node* node) { return node->Need<Widget>()->BoundsIn(window->Root.get()); };
    const Rect screen = InterfaceRoot::FullRect(), hearts = boundsOf(WaitFor("/TopUI/Riches/Riches/Heart"));
    for (auto& [first, second] : neighbours) {
      // The first bubble already stands when the second one has to find its place half a second
      // later. The two skins differ, so that bubbles of different shape meet.
      ReceiveChatLine<CS_PacketChatRoomRes>("", line, 0, first, kPlain);
      Seconds(0.5);
      ReceiveChatLine<CS_PacketChatRoomRes>("", line, 0, second, kWithLeaves);
      Seconds(0.5);
      Shot("neighbours");
      const Rect older = boundsOf(window->_ChatBubbleList.at(first)->_root->Need("Cover")),
                 newer = boundsOf(window->_ChatBubbleList.at(second)->_root->Need("Cover"));
      EXPECT_FALSE(FreePlaces::DoOverlap(older, newer)) << first << " " << second;
      for (auto& place : {older, newer}) {
        EXPECT_EQ(FreePlaces::BoundingRect(place, screen), screen) << first << " " << second;
        EXPECT_FALSE(FreePlaces::DoOverlap(place, hearts)) << first << " " << second;
      }
      // Gives both bubbles time to go. The next pair shares a speaker with this one, and a bubble
      // left over would take up room.
      Seconds(4);
    }
    // The guests outlive the loop and join the next room anew, so this room must be left
    // completely before Create is called again.
    Room::LeaveRoomReq();
    Until("the square", [] { return !Room::CurrentRoom(); });
    Seconds(1);
  }
}

// Each of the four players says a short, a middling and a long line, since the size of the bubble
// decides which names it comes close to.
TEST_F(ChatBoards, OnlyTheSpeakersNameIsShownNextToASpeechBubble) {
  const char* const lines[] = {"Yes!", "Once more, Ben!",
                               "I have never danced so well in my life, thank you all dear!"};
  constexpr float kNear = 10;
  Create({.password = "1234"});
  Guest ada(server, "Ada"), ben(server, "Ben"), cleo(server, "Cleo");
  for (auto* guest : {&ada, &ben, &cleo}) Join(*guest, "1234");
  Seconds(1);
  const int people[] = {usersn, ada.usersn, ben.usersn, cleo.usersn};
  const auto window = UIManager::GetWindow<WaitingRoomChatBubble>();
  const auto boundsOf = [&](const Widget& widget) { return widget.BoundsIn(window->Root.get()); };
  for (const char* line : lines)
    for (int speaker : people) {
      SCOPED_TRACE(Format("{0}: {1}", speaker, line));
      ReceiveChatLine<CS_PacketChatRoomRes>("", line, 0, speaker);
      Seconds(0.5);
      Shot("named");
      const Rect said = boundsOf(*window->_ChatBubbleList.at(speaker)->_root->Need("Cover")->Need<Widget>());
      // The bubble's bounds grown by kNear on each side: x 300 and width 200 become x 290 and
      // width 220. A name that almost touches the bubble thus counts as next to it.
      const Rect near{said.x - kNear, said.y - kNear, said.width + 2 * kNear, said.height + 2 * kNear};
      for (int player : people) {
        const auto board = room().GetRole(player)->NameBoard();
        // A hidden board keeps its label and bounds, so the panel's alpha decides whether the name
        // can be seen.
        const bool isShown = board->panel->GetAlpha() > 0;
        // The speaker's own name must show. Another player's name may show as well, as long as it
        // keeps clear of the grown bounds.
        if (player == speaker)
          EXPECT_TRUE(isShown);
        else
          EXPECT_FALSE(isShown && FreePlaces::DoOverlap(boundsOf(*board->nameLabel), near)) << player;
      }
      Seconds(4);
    }

  room().GetRole(ada.usersn)->SetPosition({40, 0, 0});  // moves Ada out of view
  ReceiveChatLine<CS_PacketChatRoomRes>("", lines[1], 0, ada.usersn);
  Seconds(0.5);
  // The entry is still in the list, or at() would throw. Its root is merely inactive while the
  // speaker is out of view.
  EXPECT_FALSE(window->_ChatBubbleList.at(ada.usersn)->_root->IsActive()) << "the chat has it";
}

TEST_F(ChatBoards, SpeechBubblesStayByTheirSpeakerFromAnyAngle) {
  // The widest gap allowed, sideways, between the middle of the face and the nearer edge of the
  // bubble.
  constexpr float kBesideHead = 150;
  Create({.kind = ROOMKIND::ROOMKIND_SNS, .password = "1234"});
  Guest ada(server, "Ada"), ben(server, "Ben"), cleo(server, "Cleo");
  for (auto* guest : {&ada, &ben, &cleo}) Join(*guest, "1234");
  const auto window = UIManager::GetWindow<WaitingRoomChatBubble>();
  const Rect screen = InterfaceRoot::FullRect();
  // Twelve views, from 0 to 330 degrees. In each of them all four players speak anew.
  for (float angle = 0; angle < 360; angle += 30) {
    CameraControl::Instance->ViewFrom({8, angle, 0}, 5);
    for (int speaker : {usersn, ada.usersn, ben.usersn, cleo.usersn})
      ReceiveChatLine<CS_PacketChatRoomRes>("", "I have never danced so well in my life, thank you all dear!",
                                            0, speaker);
    Seconds(0.5);
    Shot("by_its_speaker");
    for (auto& [speaker, bubble] : window->_ChatBubbleList) {
      const auto face = bubble->Face();
      // A speaker without a face to measure, or whose face has its middle off the screen, gives
      // the bubble nothing to stand beside, so this view says nothing about her.
      if (!face || !screen.Contains(face->Center())) continue;
      const Rect place = bubble->_root->Need("Cover")->Need<Widget>()->BoundsIn(window->Root.get());
      // With the face at x = 400, a bubble that begins at 560 is 160 away and fails. The next
      // check does the same for a bubble on the other side. If the bubble spans the face, both
      // differences are negative and both checks hold.
      EXPECT_LT(place.x - face->Center().x, kBesideHead) << speaker << " from " << angle;
      EXPECT_LT(face->Center().x - place.x - place.width, kBesideHead) << speaker << " from " << angle;
      EXPECT_GE(place.y, face->y) << speaker << " from " << angle;
    }
  }
}

// Follows a whisper from its sign on the board to the menu behind the sender's name.
TEST_F(ChatBoards, TheSquareChatGreetsThePlayerAndNamesOpenAMenu) {
  Shot("square_empty");
  Until("a greeting", [] { return !Lines(ChatChannel::Channel).empty(); });
  // Juno is the player's own name, so the greeting is addressed to her.
  EXPECT_NE(Lines(ChatChannel::Channel)[0]->content.find("Juno"), std::string::npos);
  Guest ada(server, "Ada");
  ada.Send<CS_PacketChatPrivateReq>(
      [&](auto& request) { request.targetsn = usersn, request.content = "Psst"; });
  // The sign for whispers appears on the board once Ada's line has arrived. Ada's whisper is then
  // also the newest line of the list, which the menu steps below depend on.
  WaitFor(kSquare + "Chat_S/paopao/paopao");
  Seconds(1);
  Shot("square");

  ChooseFromMenuOfNewest("Follow");
  Until("a friend", [&] { return SocialSystemMgr::Ins().IsFriend(ada.usersn); });
  // The first choice closed the menu, so it is opened again. Profile must come last: it takes the
  // board away, and List() needs the board.
  ChooseFromMenuOfNewest("Profile");
  Until("the board to go", [] { return !UIManager::GetWindow("SmallChatBoard"); });
}

// The list moves between the start and the end of the touch. What counts is the name under the
// finger when the touch began.
TEST_F(ChatBoards, ATapOnAChatNameWorksThoughANewLineMovesTheList) {
  for (int i = 0; i < 4; ++i) ReceiveChatLine("Ann", "Hi");
  Seconds(1);
  Label* name = List().chatItemList.back()->root->Find("LabelName")->Get<Label>();
  Node* finger = new Node("Finger", name->node);
  finger->SetLocalPosition({name->PrintedSize().x - 20, -9, 0});
  // Worked out once, before the list moves, because a resting finger stays at its place on the
  // screen and does not follow the label.
  const Vector2 place = PointOf(finger);
  Touch(TouchPhase::Began, place);
  ReceiveChatLine("Ben", "Hi", 0, kStranger + 1);
  Seconds(0.2);
  Touch(TouchPhase::Ended, place);
  WaitFor("PopupMenuWindow");
  // The tap belongs to the name alone and must not open the large chat as well.
  EXPECT_FALSE(Sees("ChatWindow"));
}

TEST_F(ChatBoards, AScriptAddsAnEntryToTheMenusOfChatAndSquare) {
  // Replaces OnOpen by a function that adds an entry to the list in pars[2] and then calls the
  // former one through body. The entry must be inserted before that call, which builds the menu
  // from pars. As waves is a global, it lives on until the last script reads it.
  Lua(R"(waves = 0
    function PopupMenuWindow:OnOpen(pars)
      table.insert(pars[2], MenuButton('Wave', function() waves = waves + 1 end))
      body(PopupMenuWindow, 'OnOpen')(self, pars)
    end)");
  ReceiveChatLine("Ann", "Hi");
  ChooseFromMenuOfNewest("Wave");
  // Opens the menu for a person on the square, here with kStranger's number, without going through
  // a chat line.
  Lua("PersonTap.Offer(77001, Vector2(300, 300))");
  ChooseFromMenu("Wave");
  // One for each menu, so the same replaced OnOpen has served both.
  EXPECT_EQ(Lua("return waves").To<int>(), 2);
}

// The counterpart to the tap that still works after one new line: here so many lines arrive during
// the touch that the touched one leaves the view.
TEST_F(ChatBoards, ATapOnAChatLineThatScrolledAwayOpensNoMenu) {
  for (int i = 0; i < 8; ++i) ReceiveChatLine("Ann", "Hi");
  Open("ChatWindow", {ChatChannel::Channel});
  // The lines of earlier rounds stay in the list. The second round thus starts with 8 + 6 = 14
  // pushed lines and the third with 22, and the newest line is looked up again each time.
  for (int others : {6, 8, 10}) {
    Seconds(1);
    const auto& newest = *ChatWindow::instance->chatListUI->chatItemList.back();
    const Vector2 place = PointOf(newest.root->Need("WidgetPoint/Head"));
    Touch(TouchPhase::Began, place);
    for (int i = 0; i < others; ++i)
      ReceiveChatLine("Ben", "Hi", 0, kStranger + 1);  // all lines come at once
    Seconds(1);
    Touch(TouchPhase::Ended, place);
    Seconds(0.5);
    EXPECT_FALSE(Sees("PopupMenuWindow")) << others;
  }
}

TEST_F(ChatBoards, ASmallHornShowsOnTheSquareAndInRoomChats) {
  Guest ada(server, "Ada");
  // Two horns, one for each line that Ada blows below.
  server.Do([&] { Server::Bag::Give(server, ada.usersn, 100051, 2); });
  // Finds the board without waiting for it and answers false while it is missing, so Until can ask
  // again and again. Labels on inactive nodes are passed over, since their text cannot be seen.
  auto reads = [](const std::string& list, const char* line) {
    Node* board = World::Find(list);
    return board && std::ranges::any_of(board->AllInChildren<Label>(), [&](Label* label) {
             return label->node->IsActive() && label->Text().find(line) != std::string::npos;
           });
  };
  auto blow = [&](const char* line) {
    ada.Send<CS_PacketChatXiaolabaReq>([&](auto& request) { request.content = line; });
  };
  WaitFor(kSquare + "Chat_S/ChatBorad");
  blow("Who dances with me?");
  Until("her line", [&] { return reads(kSquare + "Chat_S/ChatBorad", "Who dances with me?"); });
  EXPECT_TRUE(reads(kSquare + "Chat_S/ChatBorad", "Small horn"));
  Shot("horn_on_the_square");
  Create({.password = "sesame"});
  blow("Two more places!");
  Until("her line", [&] { return reads(kRoom + "Chat_R/ChatBorad", "Two more places!"); });
  Shot("horn_in_a_room");
}

// Sends each text both as the sender's name and as the content, since either could be mistaken for
// markup when the line is laid out.
TEST_F(ChatBoards, ChatTextsAndNamesAreNotParsedAsMarkup) {
  // Complete tags, tags that are cut off, format placeholders, bytes that are not valid UTF-8, and
  // a text far longer than a chat line.
  const std::string texts[] = {"[ff0000]red[-]", "[url=5]me[/url]",
                               "[00]gone",       "[-][-]",
                               "{0}{1} %s",      "ends in [",
                               "[[a]",           "[:(104)] official",
                               "\xff\xfe\n\r",   std::string(60000, '['),
                               "../../x",        "[abcd",
                               "[abcdef",        "[:(3)",
                               "[url=5",         "[b"};
  // The greeting must be in before the first measurement. Arriving later, it could become the
  // newest line, which is the one laidOut reads.
  Until("the greeting", [] { return !Lines(ChatChannel::Channel).empty(); });
  ReceiveChatLine("Ann", "plain");
  // Lays out the newest line by itself and returns how many styles, links and symbols came out.
  // The label's text is brought up to date first, or an older state could be measured.
  auto laidOut = [] {
    Label* label = List().chatItemList.back()->root->Find("LabelContent")->Get<Label>();
    label->UpdateWidgetText();
    TextLayout layout;
    layout.Lay(label->Text());
    return std::tuple(layout.styles.size(), layout.links, layout.symbols.size());
  };
  Seconds(0.5);
  // A harmless word is the yardstick instead of zero, so that tags the client itself puts around a
  // line do not count. If "[url=5]me[/url]" were parsed, for example, the links would differ from
  // this.
  const auto plain = laidOut();
  for (auto& text : texts) {
    ReceiveChatLine(text, text);
    Seconds(0.5);
    EXPECT_EQ(laidOut(), plain) << text.substr(0, 30);
    // Holds for the text of 60000 brackets too, so long content is cut before it is stored.
    EXPECT_LT(Lines(ChatChannel::Channel).back()->content.size(), 3000u);
    // Voice lines carry JSON, which none of these texts is. Nothing is compared here: the client
    // just has to get through them.
    ReceiveChatLine(text, text, ChatMessage::kVoice);
    Seconds(0.5);
  }
  // Emoticon codes such as 3 and 12 pass through unchanged, whereas the code 104 above must not
  // turn into a symbol.
  EXPECT_EQ(ChatText::Line("Hi [:(3)] [:(12)]"), "Hi [:(3)] [:(12)]");
  // The word is found in capitals too and gets a star for each of its five letters. The line break
  // is dropped.
  EXPECT_EQ(Chat().ValidateText("You IDIOT\n!"), "You *****!");
}

// First checks the limits after a flood of lines, then whether the list follows new lines, and
// last that a reader's place survives a change of heights above it.
TEST_F(ChatBoards, AChatFloodNeedsFewWidgetsAndKeepsTheScrollPosition) {
  for (int i = 0; i < 2500; ++i) {
    ReceiveChatLine("Ann", Format("Line {0}", i));
    // Up to 25 lines arrive between two frames, so the list has to take in many at once.
    if (i % 25 == 0) Frames(1);
  }
  Seconds(1);
  // Equality and not just a bound: the flood is larger than the limit, so the store must be
  // exactly full.
  EXPECT_EQ(std::ssize(Lines(ChatChannel::Channel)), ChatManager::kKeptLines);
  EXPECT_LT(List().chatItemList.size(), 600u);
  EXPECT_LT(List().chatItemManager->chatItemList.size(), 2200u);
  // Far fewer than the lines in the list, so widgets exist for little more than the lines in view.
  EXPECT_LT(CountWidgets(), 20);
  EXPECT_TRUE(List().chatItemList.back()->IsVisible());

  // How far the list is dragged back, and whether it should then follow new lines. After 150 it
  // still counts as being at the end, after 260 it does not, and 9000 runs into the limit for
  // scrolling back.
  for (auto [back, follows] : {std::pair(150.0f, true), {260.0f, false}, {9000.0f, false}}) {
    List().ScrollViewgoBottom();
    List().OnDragStarted();
    List().chatScrollView->MoveBy({0, -back});
    Frames(2);
    EXPECT_FALSE(List().chatItemList.end()[-55]->IsVisible());  // the list scrolls 50 lines back at most
    List().OnDragFinished();
    for (int i = 0; i < 8; ++i) ReceiveChatLine("Ann", "More");
    Seconds(1);
    EXPECT_EQ(List().chatItemList.back()->IsVisible(), follows) << back;
  }
  // Where a line stands in the view: its offset in the list less how far the list has moved. A
  // line at 3000 in a list moved by 2900 stands at 100.
  auto place = [](auto& line) { return static_cast<float>(line->h) - List().root->LocalPosition().y; };
  // The topmost line that has not scrolled out of view, taken while the list is still scrolled
  // back from the last round. The entry is copied out of the list, so it stays the same line when
  // more arrive.
  const auto read = *std::ranges::find_if(List().chatItemList, [&](auto& line) { return place(line) >= 0; });
  const float before = place(read);
  const int height = List().totalheight;
  // Comes from kStranger like Ann's lines, so it counts as a new name for their sender and changes
  // the lines above the reader's place too.
  ReceiveChatLine("Marlowina the First of Paper Boats", "More");
  Seconds(1);
  EXPECT_GT(List().totalheight, height * 3 / 2);  // the sender's new name is longer, so her lines wrap
  EXPECT_EQ(place(read), before);
}

// Puts a conversation through the log and checks that a whisper delivered again is recognised,
// that the unread mark and the name survive, and that a damaged log leaves no conversations.
TEST_F(ChatBoards, WhispersSurviveARestartWithoutDuplicates) {
  Guest ada(server, "Ada");
  // Ada leaves the server while her Guest object lives on, so her number can still be written to.
  server.Do([&] { server.Leave(*server.FindPlayer(ada.usersn)); });
  // Nobody has this number. The attempt must be answered as well, or selfPrivateMessage would not
  // become empty, and it must not leave a conversation behind.
  Chat().SendChatPrivateReq(999999, "Lost", ChatMessage::kText);
  Chat().SendChatPrivateReq(ada.usersn, "Are you there?", ChatMessage::kText);
  Until("the answers", [] { return Chat().selfPrivateMessage.empty(); });
  EXPECT_EQ(Chat().GetPrivateUserList(), std::vector{ada.usersn});
  // Pushes a whisper kept for an absent player. Its number is 7 on each call, so calls differ just
  // in their words. The brackets in the default text show whether saving and loading changes what
  // was stored.
  auto left = [&](const char* words = "Back at [08]") {
    ReceivePush<CS_PacketLeaveWordRes>([&](auto& answer) {
      auto& line = *answer.leaveword.emplace_back(Message::New<CS_PacketChatPrivateRes>());
      line.res = ret_error_code::ERROR_CHAT_NOTICE;
      line.sourcesn = ada.usersn, line.sourcenick = "Ada", line.content = words;
      line.number = 7;
    });
  };
  left();
  // Taken from the store and not written out here, because the stored form of the brackets may
  // differ from what was sent.
  const std::string said = Lines(ChatChannel::Private, ada.usersn).back()->content;

  Chat().Reset();
  // Read after the reset and before the load, so that the indices given to loaded lines can be
  // told from earlier ones.
  const int newest = ChatMessage::g_idx;
  Chat().LoadLog();
  // The same number with the same words as before the restart, so it must not add a third line.
  left();
  const auto lines = Lines(ChatChannel::Private, ada.usersn);
  ASSERT_EQ(lines.size(), 2u);
  EXPECT_EQ(lines[0]->content, "Are you there?");
  EXPECT_EQ(lines[1]->content, said);
  EXPECT_GE(lines[0]->idx, newest);
  EXPECT_TRUE(Chat().IsChatUnRead(ChatChannel::Private, ada.usersn));
  EXPECT_EQ(Chat().SummaryOf(ada.usersn)->name, "Ada");
  // The number 7 again, but with new words, so this is a new line. The number alone does not
  // identify a whisper.
  left("Good night");  // after a restore, the server reuses line numbers
  EXPECT_EQ(Lines(ChatChannel::Private, ada.usersn).size(), 3u);

  Chat().Reset();
  // Written after the reset and right before the load, so the load meets exactly these bytes.
  Files::Write(Chat().GetLogFilePath(), "\x0a\xff\xff damaged");
  Chat().LoadLog();
  EXPECT_TRUE(Chat().GetPrivateUserList().empty());
}

// Both sides of telling whispers apart: one that is delivered again must not show twice, and a new
// one with the same words must not be taken for it.
TEST_F(ChatBoards, AWhisperArrivesOnceDespiteADisconnect) {
  Guest ada(server, "Ada");
  auto whisper = [&](const char* words) {
    ada.Send<CS_PacketChatPrivateReq>(
        [&](auto& request) { request.targetsn = usersn, request.content = words; });
  };
  auto heard = [&] {
    std::vector<std::string> words;
    for (auto& line : Lines(ChatChannel::Private, ada.usersn)) words.push_back(line->content);
    return words;
  };
  whisper("Hello");
  Until("the first", [&] { return heard().size() == 1; });
  // The server goes on treating the first whisper as unread, so it may deliver it again after the
  // disconnect.
  server.Replace<CS_PacketLeaveWordDelReq>([](Session&, auto&) {});  // the server ignores the read mark
  Chat().SetChatRead(ChatChannel::Private, ada.usersn);
  // The empty hook is meant to keep the second whisper from reaching the client. The wait below
  // makes sure that it is sent while the hook is set.
  server.Do([&] { server.between = [](auto&, auto&) {}; });
  whisper("Hello");
  Seconds(1);
  server.Do([&] { server.between = nullptr; });
  server.Restore<CS_PacketLeaveWordDelReq>();
  // The new connection has to bring the missed whisper. Waiting for exactly two lines fails if the
  // first one were added again or the second one taken for it.
  server.CutLines();
  Until("the second", [&] { return heard().size() == 2; });
  // The conversation was marked as read before, so being unread again shows that the second
  // whisper counted as new.
  EXPECT_TRUE(Chat().IsChatUnRead(ChatChannel::Private, ada.usersn));
  Chat().SetChatRead(ChatChannel::Private, ada.usersn);
  whisper("Goodbye");
  Until("the third", [&] { return heard().size() == 3; });
  server.CutLines();
  // The third whisper has not been marked as read, so it could come again. The long wait gives
  // such a repeat time to arrive before the lines are compared.
  Seconds(10);
  EXPECT_EQ(heard(), (std::vector<std::string>{"Hello", "Hello", "Goodbye"}));
}

TEST_F(ChatBoards, TheWhisperButtonOpensTheNewestConversation) {
  // The last to write has neither the highest nor the lowest number, so choosing by number instead
  // of by time would open the wrong conversation.
  for (int stranger : {kStranger, kStranger + 2, kStranger + 1})
    ReceiveChatLine<CS_PacketChatPrivateRes>("Ada", "Hello", 0, stranger);
  Tap(kSquare + "Chat_S/paopao/paopao");
  WaitFor("ChatWindow");
  EXPECT_EQ(ChatWindow::instance->privateChatSelectUserId, kStranger + 1);
}

TEST_F(ChatBoards, TheChatLogKeepsAllFriendsAndTheNewestStranger) {
  constexpr int kFriends = 50;
  std::vector<int> friends;
  for (int i = 0; i < kFriends; ++i) {
    // The Guest is gone at the end of this statement. Just the number is kept, which is enough to
    // befriend the player and to push lines in her name.
    friends.push_back(Guest(server, Format("Friend{0}", i)).usersn);
    SocialSystemMgr::Ins().SendAddFriendtReq(friends.back());
  }
  Until("friends", [&] { return SocialSystemMgr::Ins().FriendList().size() == kFriends; });
  // Friends write before all strangers, so a log that simply kept the newest conversations would
  // lose them first. The loop variable hides the player's own usersn.
  for (int usersn : friends) ReceiveChatLine<CS_PacketChatPrivateRes>("Friend", "Call me", 0, usersn);
  for (int i = 0; i < 60; ++i)
    ReceiveChatLine<CS_PacketChatPrivateRes>("Stranger", "Buy gold", 0, kStranger + i);
  // What Lines returns from here on was loaded from the log.
  Restart();
  auto isKept = [](int usersn) { return !Lines(ChatChannel::Private, usersn).empty(); };
  EXPECT_TRUE(std::ranges::all_of(friends, isKept));
  EXPECT_TRUE(isKept(kStranger + 59));
  // 50 friends and 60 strangers make 110 conversations, more than the log keeps, and the strangers
  // who wrote first are the ones to go.
  EXPECT_FALSE(isKept(kStranger));
}

TEST_F(ChatBoards, TheChatLogKeepsSentWhispersDespiteManyStrangers) {
  Guest ada(server, "Ada");
  // Ada is no friend here, so it is the player's own line that must keep the conversation in the
  // log.
  Chat().SendChatPrivateReq(ada.usersn, "Are you there?", ChatMessage::kText);
  Until("the answer", [] { return Chat().selfPrivateMessage.empty(); });
  for (int i = 0; i < 60; ++i)
    ReceiveChatLine<CS_PacketChatPrivateRes>("Stranger", "Buy gold", 0, kStranger + i);
  const std::string log = Chat().GetLogFilePath();
  ClientMsgDispatcher::Instance().Dispatch(MH_RESET, MA_RESET);
  // A missing file reads as empty text and fails the check. The words are searched as plain text,
  // so the log must store them readably.
  EXPECT_NE(Files::Read(log).value_or("").find("Are you there?"), std::string::npos);
}

TEST_F(ChatBoards, OnlyBigHornsOfABlockedPlayerAreShown) {
  Guest ada(server, "Ada");
  Client::Send<CS_PacketBlackListAddReq>([&](auto& request) { request.usersn = ada.usersn; });
  Until("the block", [&] { return SocialSystemMgr::Ins().IsBlack(ada.usersn); });
  // Marks the place in the running index, so that the greeting and other earlier lines are left
  // out of the count below.
  const int before = ChatMessage::g_idx - 1;
  // One line in each of four ways, with its own letter, so the content tells which of them got
  // through.
  ReceiveChatLine("Ada", "a", 0, ada.usersn);
  ReceiveChatLine<CS_PacketChatPrivateRes>("Ada", "b", 0, ada.usersn);
  ReceiveChatLine<CS_PacketChatXiaolabaRes>("Ada", "c", 0, ada.usersn);
  ReceiveChatLine<CS_PacketChatDalabaRes>("Ada", "d", 0, ada.usersn);
  const auto heard = Chat().GetAllChatMessageList(before);
  ASSERT_EQ(heard.size(), 1u);
  EXPECT_EQ(heard[0]->content, "d");
}

// Walks through one long visit to a room, and later steps build on earlier ones: the lines said,
// the turned and moved roles and the state of the board carry over.
TEST_F(ChatBoards, RoomChatShowsOnTheBoardAndInSpeechBubbles) {
  Create({.password = "1234"});
  const auto board = UIManager::GetWindow<SmallChatBoardRoom>();
  EXPECT_EQ(board->_chatuitype, SmallChatBoardRoom::kMini);
  // The script replaces the board's handler and then raises the event itself. The values raised
  // arrive as a table, hence song[1].
  Lua("function SmallChatBoardRoom:onKSongStart(song) heard = song[1] end\n"
      "Raise(MsgHandle.MH_KSong, MsgAction.MA_Start, 'Tram')");
  EXPECT_EQ(Lua("return heard").To<std::string>(), "Tram") << "a script's song begins";
  Seconds(1);
  Shot("room_empty");
  Guest ada(server, "Ada");
  Join(ada, "1234");
  EXPECT_NE(Lines(ChatChannel::Room).back()->content.find("Ada"), std::string::npos);

  Type(kRoom + "Chat_Input/txt/InputChat", std::string(70, 'x'));
  // 70 characters are typed and 60 stay, the most the field takes.
  EXPECT_EQ(board->sendmultiInput->Value().size(), 60u);
  // Replaces the 60 characters. The space at the end separates the emoticon, which is inserted
  // after the text.
  board->sendmultiInput->SetValue("Ready when you are ");
  board->InsertExpression(std::string("[:(3)]"));
  Tap(kRoom + "Chat_Input/txt/ButtonSend");
  auto& bubbles = UIManager::GetWindow<WaitingRoomChatBubble>()->_ChatBubbleList;
  Until("her bubble", [&] { return bubbles.at(usersn)->_isShow; });
  EXPECT_TRUE(
      SceneInputReceiver::ReachesScene(PointOf(bubbles.at(usersn)->_root->Need("labelcc/LabelContent"))))
      << "a tap there means whom it covers";
  // Ada receives the emoticon as its code. Turning it into a picture is left to the client that
  // shows the line.
  EXPECT_EQ(ada.Heard<CS_PacketChatRoomRes>().back()->content, "Ready when you are [:(3)]");
  Tap(kRoom + "Chat_Input/txt/InputChat");
  // The field is tapped once for both lines, so it must keep the focus after Return or the second
  // one would go nowhere.
  for (const char* words : {"One", "after the other"}) {
    Input::Post({.kind = InputEvent::Kind::Text, .text = words});
    Input::PostKey(Key::Return);
    Until("her next words", [&] { return Lines(ChatChannel::Room).back()->content == words; });
  }
  ReceiveChatLine<CS_PacketChatRoomRes>(
      "Ada", "Hard, please! And the same song once more, if nobody minds it.", 0, ada.usersn, 20005);
  Seconds(1);
  Shot("room");
  std::vector<Rect> words;  // bounds of speech and names, which may not overlap
  for (int speaker : {usersn, ada.usersn}) {
    // Bounds in a null frame are comparable across windows, which is needed because speech and
    // names belong to different ones.
    words.push_back(bubbles.at(speaker)->_root->Need("Cover")->Need<Widget>()->BoundsIn(nullptr));
    words.push_back(room().GetRole(speaker)->NameBoard()->nameLabel->BoundsIn(nullptr));
  }
  // Compares each rectangle with those after it: four rectangles make 3 + 2 + 1 = 6 pairs.
  for (auto one = words.begin(); one != words.end(); ++one)
    EXPECT_TRUE(
        std::none_of(one + 1, words.end(), [&](auto& other) { return FreePlaces::DoOverlap(*one, other); }));
  Seconds(4);
  EXPECT_FALSE(bubbles.at(usersn)->_isShow);

  room().GetRole(ada.usersn)->node->SetAngles({0, 170, 0});  // turns Ada towards her neighbour
  ReceiveChatLine<CS_PacketChatRoomRes>("Ada", "Room for one more?", 0, ada.usersn);
  EXPECT_TRUE(bubbles.at(ada.usersn)->_curtype) << "her words stand over the neighbour's head";

  Screen::SetSize(1280, 720);
  Node& stands = *room().GetRole(ada.usersn)->node;
  const Vector3 first = room().GetRole(usersn)->node->Position();
  // Triples Ada's distance from the player along the line between them, so 2 to the side becomes
  // 6.
  stands.SetPosition(first + (stands.Position() - first) * 3.0f);  // moves Ada beside the buttons
  stands.SetAngles({0, 190, 0});
  ReceiveChatLine<CS_PacketChatRoomRes>("Ada", "Just in time, you two.", 0, ada.usersn);
  Seconds(0.2);
  Shot("beside_buttons");
  EXPECT_FALSE(
      FreePlaces::DoOverlap(bubbles.at(ada.usersn)->_root->Need("Cover")->Need<Widget>()->BoundsIn(nullptr),
                            WaitFor("DanceWaitingWindow/Container/TopRight/ButtonMount/Label_zi")
                                ->Need<Widget>()
                                ->BoundsIn(nullptr)));
  // Back to the former size, as the heights and places below are checked on this screen.
  Screen::SetSize(960, 640);

  ReceiveChatLine<CS_PacketChatRoomRes>("Ada", R"({"url":"","md5":"","time":"4"})", ChatMessage::kVoice,
                                        ada.usersn, 20008);
  // The whisper brings up the sign whose place is compared with the music box further down.
  ReceiveChatLine<CS_PacketChatPrivateRes>("Ann", "Where are you?");
  Tap(kRoom + "Chat_S/ButtonUp/btn");
  Tap(kRoom + "Chat_Input/txt/ButtonSound");
  Seconds(1);
  EXPECT_TRUE(Sees(kRoom + "Chat_S/ChatBorad"));
  const auto boundsOf = [this](const std::string& path) {
    return WaitFor(path)->Need<Widget>()->BoundsIn(nullptr);
  };
  EXPECT_FALSE(
      FreePlaces::DoOverlap(boundsOf(kRoom + "Chat_S/paopao/paopao"), boundsOf("MusicBox/Board/Handle")));
  Shot("room_expanded");
  Tap(kRoom + "Chat_S/ButtonDown/btn");
  Seconds(1);
  EXPECT_FALSE(Sees(kRoom + "Chat_S/ChatBorad"));
  EXPECT_EQ(board->chatListUIRoom->parent->Height(), 52);
  // Folding the board must leave the list at its newest line and not at where the taller view
  // began.
  EXPECT_TRUE(board->chatListUIRoom->chatItemList.back()->IsVisible());
}

// Renames first a guest and then the player herself, and checks that lines already shown take the
// new names and make room for them.
TEST_F(ChatBoards, RenamingAPlayerUpdatesOldRoomChatLines) {
  constexpr int kNameCard = 100030;
  Create({.password = "1234"});
  Guest ada(server, "Ada");
  Join(ada, "1234");
  server.Do([&] {
    for (int player : {usersn, ada.usersn}) Server::Bag::Give(server, player, kNameCard, 1);
  });
  // A reference to the live list, so isNamed sees the entries as they are at each call.
  const auto& lines = UIManager::GetWindow<SmallChatBoardRoom>()->chatListUIRoom->chatItemList;
  auto isNamed = [&](const std::string& name) { return IsNameShown(lines, name); };
  ada.Send<CS_PacketChatRoomReq>(
      [](auto& request) { request.content = "Which song, and how fast shall it be?"; });
  Until("her line", [&] { return isNamed("Ada"); });
  Type(kRoom + "Chat_Input/txt/InputChat", "The fast one");
  Tap(kRoom + "Chat_Input/txt/ButtonSend");
  Until("the answer", [&] { return isNamed("Juno"); });
  ada.Send<CS_PacketChangeNickReq>([](auto& request) { request.newnick = "Marlowina"; });
  Until("her new name", [&] { return isNamed("Marlowina"); });
  Lua("NameCard.Use()");
  // Typed behind the name that is already in the field, so "Juno" becomes "Juno I".
  Type("ModifyNameWindow/Mask/Board/input_name", " I");
  Tap("ModifyNameWindow/Mask/Board/Buttons/OK");
  Until("the own", [&] { return isNamed("Juno I"); });
  // A single old line that still had the former name would be found here.
  EXPECT_FALSE(isNamed("Ada"));
  Seconds(1);
  Shot("new_names");
  // The second newest entry: Ada's question stands right above the player's answer.
  const auto& question = lines[lines.size() - 2];
  // The longer name can make the question wrap into more rows. The answer must then have moved
  // down by at least the height of the question's text.
  EXPECT_GE(lines.back()->h - question->h, question->root->Find("LabelContent")->Get<Label>()->Height());
}

TEST_F(ChatBoards, RenamingAPlayerUpdatesOldSquareChatLines) {
  constexpr int kNameCard = 100030;
  Guest ada(server, "Ada");
  server.Do([&] { Server::Bag::Give(server, ada.usersn, kNameCard, 1); });
  ada.Ask<CS_PacketUserlistRes, CS_PacketUserlistReq>();  // Ada enters the square
  ada.Send<CS_PacketChatLobbyReq>([](auto& request) { request.content = "Who dances with me?"; });
  auto isNamed = [](const std::string& name) { return IsNameShown(List().chatItemList, name); };
  Until("her line", [&] { return isNamed("Ada"); });
  ada.Send<CS_PacketChangeNickReq>([](auto& request) { request.newnick = "Marlowina"; });
  Until("her new name", [&] { return isNamed("Marlowina"); });
}

TEST_F(ChatBoards, RoomEventsAreAnnouncedInTheRoomChat) {
  Create({.password = "1234"});
  Guest ada(server, "Ada");
  Join(ada, "1234");
  const std::string ann = "Ann";
  // Strips markup such as colours, so that just the words are compared. The match is the shortest
  // possible; a greedy one would swallow the words between two tags.
  const std::regex tag(R"(\[.*?\])");
  // An event with its values and the line expected from it. Empty words mean that no line may
  // appear, as for a player whose number is unknown or an action that is not announced.
  const std::tuple<MsgAction, Args, std::string> cases[] = {
      {MA_DeleteSong, {ada.usersn}, "Juno has removed Ada's song from the queue."},
      {MA_KickOut, {true, ann}, "Ann was removed by System."},
      {MA_ChangeMaster, {ann}, "Ann is the host now."},
      {MA_ChangeMaster, {ann, std::string("Ben")}, "Ben is the host now, after Ann."},
      {MA_WaitRoomMasterStart10s, {10}, "All are ready. In 10 seconds the host is asked to start."},
      {MA_TeamNotOk, {}, "The teams are not even yet."},
      {MA_DeleteSong, {kStranger}, ""},
      {MA_LeaveRoom, {}, ""}};
  for (auto& [action, pars, words] : cases) {
    // Removes the lines of Ada's arrival and of the previous case, so lines[0] can come just from
    // this event.
    Chat().ClearChannel(ChatChannel::Room, 0);
    ClientMsgDispatcher::Instance().Dispatch(MH_Chat, action, pars);
    const auto lines = Lines(ChatChannel::Room);
    EXPECT_EQ(lines.empty() ? "" : std::regex_replace(lines[0]->content, tag, ""), words);
  }
}

TEST_F(ChatBoards, AGrandPresentIsAnnouncedToAllPlayers) {
  constexpr int kCrown = 25011;
  Create({.password = "1234"});
  Guest ada(server, "Ada"), ben(server, "Ben");
  Join(ada, "1234");
  server.Do([&] { Server::Bag::Give(server, ada.usersn, kCrown, 6); });
  // Two presents of 3, which the display has to add up to 6.
  for (int i = 0; i < 2; ++i)
    ada.Send<CS_PacketItemSendPresentReq>(
        [&](auto& request) { request.targetsn = usersn, request.itemcode = kCrown, request.itemcnt = 3; });
  // Asks whether the display exists before reading its text.
  Until("their count", [this] { return Sees("Shuabing") && Text("Shuabing/Sprite/Label") == "×6"; });
  Seconds(0.4);
  EXPECT_GT(WaitFor("Shuabing/Sprite")->Get<Widget>()->Alpha(), 0.7f) << "nobody could read it";
  Shot("counted_presents");
  Until("the news", [] { return !Lines(ChatChannel::Sys).empty(); });
  Seconds(1);
  // Two presents, yet one piece of news, and its words do not mention a number.
  ASSERT_EQ(Lines(ChatChannel::Sys).size(), 1u);
  EXPECT_EQ(Lines(ChatChannel::Sys)[0]->content, "Crown for Juno, from Ada!");
  // Ben never joined the room, so the news must also reach players outside it.
  EXPECT_EQ(ben.Heard<CS_PacketChatHengfuRes>().size(), 1u);
}

TEST_F(ChatBoards, InhabitantsChatInARoom) {
  // Without a password, unlike most rooms here, so that inhabitants can come in.
  Create({});
  Until(
      "a word",
      [] {
        // A sender's number above MAX tells a line that somebody said from the announcements in
        // the same channel.
        return std::ranges::any_of(Lines(ChatChannel::Room),
                                   [](auto& line) { return line->sendusersn > ChatMessage::MAX; });
      },
      40);
  Seconds(1);
  Shot("room_inhabitants");
}

TEST_F(ChatBoards, ClosingTheRoomChatStopsTheMicrophone) {
  // One second of sound: 44100 samples on one channel at 44100 per second. It takes the
  // microphone's place, so no device is needed.
  auto hum = AudioClip::Create("hum", 44100, 1, 44100);
  hum->Write(0, std::vector(44100, 0.1f));
  Microphone::StandIn(hum);
  Create({.password = "1234"});
  Tap(kRoom + "Chat_Input/txt/ButtonSound");
  Node* button = WaitFor(kRoom + "Chat_Input/sound/SpriteTalk");
  // Pressed and not released, so the recording is still running when the board closes.
  InterfaceCamera::Press(button, true);
  WaitFor("ChatRecordWindow");
  Seconds(1.5);
  EXPECT_TRUE(ChatRecord::Instance()._isrecording);
  Shot("room_recording");
  UIManager::CloseWindow("SmallChatBoardRoom");  // the round's start closes the board, too
  Frames(2);
  EXPECT_FALSE(Microphone::IsRecording());
  Microphone::StandIn(nullptr);
}

TEST_F(ChatBoards, TheHouseChatShowsItsLinesAndScriptsCanExpandIt) {
  Lua("TopUI.Instance:Show { TopName.ChatCoupleHouse }");
  ReceiveChatLine<CS_PacketBabyRoomTalkRes>("Ann", "Home at last");
  ReceivePush<CS_PacketSystemGonggaoRes>([](auto& push) { push.str = "The town closes at ten."; });
  Lua("Qm.UIManager.GetWindow('SmallChatBoardCoupleHouse'):ToMaxType(0)");
  Seconds(1);
  Shot("house_board");
  auto& list = *static_cast<ChatBoard*>(UIManager::GetWindow("SmallChatBoardCoupleHouse").get())->chatListUI;
  // A talk line and a system notice, so the house list takes in both kinds.
  EXPECT_EQ(list.chatItemList.size(), 2u);
  EXPECT_EQ(list.parent->Height(), 94 + 135);
}

TEST_F(ChatBoards, AnEmoticonCountsAsOneCharacterWhenTextIsCut) {
  Label* words = WaitFor(kSquare + "Chat_S")->GetInChildren<MyUILabel>();
  // The limit is 5. In the second text the code counts as one character after "abcd", so it stays
  // whole and "e" is cut. The emoji of the third text is dropped whole and not split into bytes,
  // and a line break is kept.
  const std::pair<std::string, std::string> cuts[] = {
      {"abcdefg", "abcde"}, {"abcd[:(12)]e", "abcd[:(12)]"}, {"abcd\U0001F600", "abcd"}, {"a\nb", "a\nb"}};
  for (auto& [text, cut] : cuts) EXPECT_EQ(ChatManager::Shortened(text, words, 5), cut);
  // The number shown is twice the real one for 49 and 50 players, one and a half times for 299,
  // rounded down from 448.5, and 1.2 times for 800 and 1500. The number nearby is a third of the
  // one shown in the first three cases and a sixth in the last two.
  for (auto [players, shown, near] :
       {std::tuple(49, 98, 32), {50, 100, 33}, {299, 448, 149}, {800, 960, 160}, {1500, 1800, 300}}) {
    GameNetHandler::Instance().totalchanneluser = players;
    EXPECT_EQ(Chat().getStrangeChannelUserNum(), shown);
    EXPECT_EQ(Chat().getStrangeNearUserNum(), near);
  }
  // Adds the results of three script calls into one number, so a change in one of them shows in
  // the sum.
  EXPECT_EQ(Lua("local data = PrivateChatData(7, false, 10, 'Ann', 3, Gender.Girl)\n"
                "data:SetReadState(false, 20) data:SetReadState(true, 30)\n"
                "local prop = ChatProp(1, 5) prop:UpdateTime(4)\n"
                "ChatManager.Instance:AddLobbyChat('[00]me')\n"
                "return data.Time + prop.LastTime + #ChatManager.Instance:GetAllChatMessageList(0)")
                .To<int>(),
            35);
}

// Lines come in both before the window opens and while it is open, since it has to fill itself
// from the store and then take in new ones.
TEST_F(ChatBoards, TheChatWindowShowsAllLineKindsAndPortraitsOpenAMenu) {
  Guest ada(server, "Ada");
  Until("the greeting", [] { return !Lines(ChatChannel::Channel).empty(); });
  ReceiveChatLine("Juno", "Coming! Save me the yellow place.", 0, usersn);
  ReceivePush<CS_PacketSystemGonggaoRes>([](auto& push) { push.str = "Dario has caught a golden bell."; });
  ReceiveChatLine("Lin", R"({"url":"","md5":"../x","time":"6"})", ChatMessage::kVoice);
  ReceiveChatLine("Ada", "Any tips for the slides in Glass Harbour? I always miss the last [:(6)]", 0,
                  ada.usersn, 20009);
  Tap(kSquare + "Enlarge");
  WaitFor("ChatWindow");
  Seconds(1);
  Shot("window");
  ReceiveChatLine("Juno", "!", 0, usersn, 20003);
  ReceiveChatLine("Juno", R"({"time":"2"})", ChatMessage::kVoice, usersn);
  // Sixty wide letters without a space force the line to break inside a word. As the newest line
  // is now Ada's, the portrait tapped below is hers.
  ReceiveChatLine("Ada", std::string(60, 'W'), 0, ada.usersn);
  Seconds(1);
  Tap(PointOf(ChatWindow::instance->chatListUI->chatItemList.back()->root->Find("WidgetPoint/Head")));
  Node* menu = WaitFor("PopupMenuWindow");
  Seconds(0.5);
  Shot("window_menu");
  const auto entries = menu->AllInChildren<Label>();
  const auto whisper = std::ranges::find(entries, "Whisper", &Label::Text);
  ASSERT_NE(whisper, entries.end());
  Tap(PointOf((*whisper)->node));
  EXPECT_EQ(ChatWindow::instance->privateChatSelectUserId, ada.usersn);
}

TEST_F(ChatBoards, TheAutomaticHornRepeatsUntilNoneIsLeft) {
  server.Do([&] { Server::Bag::Give(server, usersn, ChatManager::kBigHorn, 2); });
  int owned = 0;
  // Counted on the server after the gift, as the player may have owned some horns before.
  server.Do([&] { owned = Server::Bag::Find(server, usersn, ChatManager::kBigHorn)->itemcnt; });
  // Asks for five more repeats than there are horns, so the run must end for lack of horns and not
  // because it is done.
  Chat().StartAutoLaba("Party", owned + 5, true);
  Until("its end", [] { return !Chat().isAutoLaba; }, 60);
  const auto horns = Lines(ChatChannel::World);
  ASSERT_EQ(std::ssize(horns), owned);
  // Repeats carry their number from the second one on. The two horns given above guarantee that
  // this entry exists.
  EXPECT_EQ(horns[1]->content, "Party x2");
  EXPECT_EQ(BagDataManager::Instance().GetItemNum(ChatManager::kBigHorn), 0);
}

TEST_F(ChatBoards, ScriptsCanFillAnInviteEntryWithAPlayer) {
  // Builds the entry as a script would, from empty objects with one component each, and joins the
  // name shown with the number handed to onClick. As tapped starts at 0, a callback that never ran
  // would give "Juno0".
  EXPECT_EQ(
      Lua("local row = PrefabManager.CreateEmptyObject('Row', "
          "Qm.UIManager.GetWindow('SmallChatBoard').Root)\n"
          "local entry, tapped = row:AddComponent 'ChatInviteUserInfo', 0\n"
          "local function part(kind) return PrefabManager.CreateEmptyObject(kind, row):AddComponent(kind) "
          "end\n"
          "entry.nameLabel, entry.levelLabel, entry.headTexture = part 'Label', part 'Label', part 'Image'\n"
          "entry:SetData(RoleManager.Instance:SelfData())\n"
          "entry.onClick:Add(function(id) tapped = id end)\n"
          "entry:OnClick()\n"
          "return entry.nameLabel.text .. tapped")
          .To<std::string>(),
      Format("Juno{0}", usersn));
}
