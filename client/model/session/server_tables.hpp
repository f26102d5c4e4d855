#pragma once
#include <functional>
#include <map>
#include <string>

#include "client/core/callbacks.hpp"
#include "client/protocol/messages/login.hpp"

// Keeps the downloaded configuration tables current: compares the server's versions with the stored files,
// requests outdated tables, verifies and stores them. A failed table is requested again after a pause; after
// three failures, `failed` decides whether to go on.
class ServerTables : public Object {
 public:
  std::function<void(int number)> ask;
  std::function<void()> finished;  // called once per check, when all tables are current
  // Called for a table that failed. True: retry after a longer pause.
  std::function<bool(int number)> failed;

  void Check(const Qm::CS_PacketBinFileVerRes& versions);
  void Take(const Qm::CS_PacketBinFileRes& table);
  void Stop();

  std::map<int, std::string> names;     // file names without extension
  static std::string Name(int number);  // for logs

  static constexpr int kTries = 3;
  static constexpr float kPause = 2, kPatience = 15;  // seconds
  static constexpr std::int64_t kMostBytes = 64 << 20;

 private:
  struct Wanted {
    int tries = 0;
    double due = 0;  // time of the next request
  };
  void Ask(int number);
  void Missed(int number);
  void Finish(int number);
  void OnTimer(Args);
  std::map<int, Wanted> wanted;
  bool checking = false;
};
