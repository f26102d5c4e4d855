// Measures the chat window, open over the square with 500 messages.
#include "benchmarks/bench.hpp"
#include "benchmarks/client/measured_game.hpp"
#include "benchmarks/drawing.hpp"
#include "client/chat/list/chat_list_ui.hpp"
#include "client/chat/window/chat_window.hpp"
#include "client/model/chat/chat_manager.hpp"
#include "client/model/player/role_manager.hpp"
#include "client/net/client.hpp"
#include "client/protocol/messages/chat.hpp"
#include "engine/graphics/screen.hpp"
#include "engine/objects/world.hpp"
#include "engine/widgets/interface.hpp"

namespace {

constexpr double kFrame = 1.0 / 30;
constexpr int kLines = 500;

struct Chat : MeasuredGame {
  Chat() : MeasuredGame(true) {
    Seconds(5);
    Open("ChatWindow", {ChatChannel::Channel});
    Screen::Shot();  // compiles the shaders
  }

  // Returns a new chat message with a unique text. Every ninth is the player's own; bubble skins vary.
  Bytes NextLine() {
    const char* texts[] = {"Who has the beat today? {0}",
                           "Room {0} needs one more, falling notes, hard! [:(3)]", "{0}!",
                           "Any tips for the slides in Glass Harbour? I missed {0} [:(6)]"};
    auto line = Message::New<Qm::CS_PacketChatLobbyRes>();
    line->res = Qm::ret_error_code::ERROR_CHAT_NOTICE;
    line->sourcesn = ++said % 9 ? 50000 + said % 200 : usersn;
    line->sourcenick = line->sourcesn == usersn ? RoleManager::Instance().SelfData()->Name
                                                : Format("Dancer {0}", line->sourcesn);
    line->icon = 1 + said % 4;
    line->bgcode = said % 3 ? 20001 : 20002 + said % 8;
    line->content = Format(texts[said % 4], said);
    return Bytes(line->Encode());
  }
  static void Hear(const Bytes& line) {
    Client::Dispatcher().Dispatch(Qm::CS_PacketChatLobbyRes::kFamily, Qm::CS_PacketChatLobbyRes::kMessage,
                                  line);
  }
  static void Choose(ChatWindow::Tab tab) {
    InterfaceCamera::Click(ChatWindow::instance->channelButton.at(tab).get());
    World::Frame(kFrame);
    Screen::DrawCalls();  // draws the frame
  }
  static void CheckFull() {
    const auto& items = ChatWindow::instance->chatListUI->chatItemList;
    if (items.size() < kLines || !items.back()->IsVisible())
      throw std::runtime_error("the newest of 500 lines is not shown");
  }

  int said = 0;
};

}  // namespace

// Measures the processor time from the tap on a tab with 500 new messages until the end
// of the frame that shows the messages. Does not count rendering. Returns the median.
BENCH(chat_switch, "ms") {
  Chat chat;
  const IdleCard card;
  std::vector<double> times;
  for (int round = 0; round < 9; ++round) {
    chat.Choose(ChatWindow::kRoom);
    for (int i = 0; i < kLines; ++i) chat.Hear(chat.NextLine());
    chat.Seconds(1);
    times.push_back(ThreadMilliseconds([&] { chat.Choose(ChatWindow::kLobby); }));
    chat.CheckFull();
  }
  std::ranges::sort(times);
  return times[times.size() / 2];
}

// Measures the mean processor time per frame in a minute with 100 chat messages
// per second, after a first minute that fills all lists. Does not count rendering.
BENCH(chat_flood, "ms") {
  constexpr int kFrames = 1800, kLinesInSecond = 100;
  constexpr std::size_t kSpareWidgets = 50;
  Chat chat;
  const IdleCard card;
  auto minute = [&] {
    double milliseconds = 0;
    for (int frame = 1, heard = 0; frame <= kFrames; ++frame) {
      std::vector<Bytes> lines;
      for (; heard < frame * kFrame * kLinesInSecond; ++heard) lines.push_back(chat.NextLine());
      chat.eachFrame(kFrame);
      milliseconds += ThreadMilliseconds([&] {
        for (auto& line : lines) chat.Hear(line);
        World::Frame(kFrame);
        Screen::DrawCalls();
      });
    }
    return milliseconds / kFrames;
  };
  minute();
  // Checks messages and widgets, not the heap: background music changes its size by megabytes.
  const std::weak_ptr early = ChatManager::Instance().GetChatMessageList(ChatChannel::Channel, 0, 0).back();
  const std::size_t widgets = ChatWindow::instance->Root->AllInChildren<Widget>().size();
  const double milliseconds = minute();
  if (!early.expired() ||
      ChatWindow::instance->Root->AllInChildren<Widget>().size() > widgets + kSpareWidgets)
    throw std::runtime_error("old lines or their widgets stay");
  chat.Seconds(1);
  chat.CheckFull();
  return milliseconds;
}
