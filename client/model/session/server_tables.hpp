#pragma once
#include <functional>
#include <map>
#include <string>

#include "client/core/callbacks.hpp"
#include "client/protocol/messages/login.hpp"

// Keeps the downloaded configuration tables current: compares the server's versions with the stored files,
// asks for what is outdated, checks and stores what comes. A table that fails is asked for again after a
// pause, and after three times the owner says whether to go on.
class ServerTables : public Object {
 public:
  std::function<void(int number)> ask;
  std::function<void()> finished;  // once for each check: everything is there
  // A table could not be had. True: it is asked for again after a longer pause.
  std::function<bool(int number)> failed;

  void Check(const Qm::CS_PacketBinFileVerRes& versions);
  void Take(const Qm::CS_PacketBinFileRes& table);
  void Stop();

  std::map<int, std::string> names;     // of the files, without their endings
  static std::string Name(int number);  // for logs

  static constexpr int kTries = 3;
  static constexpr float kPause = 2, kPatience = 15;  // seconds
  static constexpr std::int64_t kMostBytes = 64 << 20;

 private:
  struct Wanted {
    int tries = 0;
    double due = 0;  // when it is asked for again
  };
  void Ask(int number);
  void Missed(int number);
  void Finish(int number);
  void OnTime(Args);
  std::map<int, Wanted> wanted;
  bool checking = false;
};
