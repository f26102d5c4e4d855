/*
 * Lets another program drive a player through standard input and output. FollowOrders answers an
 * order with one line whose first character tells its kind: '=' a result, '!' a failed order, '.'
 * a frame that waits for leave to run, 'E' a logged error, which may come between the others. The
 * very first '=' precedes any order and shows that the game is ready for one.
 */
#include "tools/journey/orders.hpp"

#include <cstdio>
#include <iostream>

#include "client/model/voice/audio_transcode_thread.hpp"
#include "engine/base/log_watch.hpp"
#include "engine/base/text.hpp"
#include "engine/base/time.hpp"
#include "engine/net/settle.hpp"
#include "engine/script/script.hpp"
#include "tools/journey/guest.hpp"
#include "tools/journey/perfect_player.hpp"

namespace {

// Not a std::exception, so an end of input in the middle of an order passes the handler for failed
// orders and ends the loop.
struct EndOfOrders {};

std::mutex mutex;  // any thread may log

// An answer must stay on one line, hence the spaces for line breaks; std::endl flushes, because
// the other program waits for it.
void WriteAnswer(char kind, std::string text) {
  std::ranges::replace(text, '\n', ' ');
  std::scoped_lock lock(mutex);
  std::cout << kind << text << std::endl;
}

// Reports a result, and waits for the next order or frame.
std::string AnswerAndWait(char kind, const std::string& text = {}) {
  SettleSockets();  // delivers what this frame sent before the other game continues
  WriteAnswer(kind, text);
  std::string line;
  if (!std::getline(std::cin, line)) throw EndOfOrders();
  return line;
}

std::string CarryOutOrder(Player& player, std::optional<PerfectPlayer>& hands, const std::string& order) {
  const auto words = Split(order, '\t');
  // Needs three fields even where an order uses only the first: with fewer, at() throws and the
  // answer is '!'.
  const std::string what(words.at(0)), path(words.at(1)), text(words.at(2));
  auto run = [&](const std::string& source) { return Script::Run(source, "an order").Text(); };
  if (what == "clock")
    Time::SetUtc(std::stoll(path));
  else if (what == "sign in")
    SignInAsGuest(player);
  else if (what == "tap")
    player.Tap(path);
  else if (what == "type")
    player.Type(path, text);
  else if (what == "wait")
    player.WaitFor(path);
  else if (what == "until")
    player.Until(path, [&] { return run("return " + text) == "true"; });
  else if (what == "shot")
    player.Shot(path);
  else if (what == "dance")
    hands.emplace();
  else if (what == "rest")
    hands.reset();
  else if (what == "lua")
    return run(path);
  else
    throw std::runtime_error("nobody knows how to " + what);
  return {};
}

}  // namespace

void FollowOrders(Player& player) {
  WatchLog([](LogLevel level, std::string_view line) {
    if (level >= LogLevel::Error) WriteAnswer('E', std::string(line));
  });
  bool mayGoOn = false;  // true if this frame may run
  player.eachFrame = [&](double seconds) {
    // The leave given by an empty line lasts for one frame. Frames that an order such as "tap"
    // runs find it false, so they send '.' and wait; the line read there only releases the frame,
    // and its words are dropped.
    if (!std::exchange(mayGoOn, false)) AnswerAndWait('.');
    Time::Turn(seconds);
    SettleSockets();
    AudioTranscodeThread::WaitForAll();
  };
  // Outlives the single order: "dance" fills it, and the touches go on through later orders until
  // "rest".
  std::optional<PerfectPlayer> hands;
  char kind = '=';
  std::string answer;
  try {
    for (;;) {
      const std::string order = AnswerAndWait(std::exchange(kind, '='), std::exchange(answer, {}));
      try {
        if (order.empty()) {
          mayGoOn = true;
          player.Frames(1);
        } else {
          answer = CarryOutOrder(player, hands, order);
        }
      } catch (const std::exception& error) {
        kind = '!', answer = error.what();
      }
    }
  } catch (const EndOfOrders&) {
  }
  WatchLog(nullptr);
  // The function refers to mayGoOn, a local, so it must not stay behind.
  player.eachFrame = nullptr;
}
