#pragma once
#include <array>

#include "client/net/ears.hpp"
#include "client/protocol/enums.hpp"

// Red dots on buttons for what is new. The server sends them, also on request: when the player enters the
// lobby, at most every 30 seconds per kind (for the sign-in once a day), and after each reconnect. Windows
// clear a dot once the player has seen the news. A reset clears all.
class RedDotManager : public Singleton<RedDotManager>, public Ears {
 public:
  RedDotManager();
  void GetAllRedPoint();
  void RedDotReq(Qm::REDPOINT type, bool force = false);
  bool IsRedDot(Qm::REDPOINT type);
  bool HasTaskReward();  // true for rewards of daily, online or growth tasks
  void HideRedDot(Qm::REDPOINT type);
  // True if the dot came with the current answer; without request numbers, within the last second.
  bool IsFromLatestAnswer(Qm::REDPOINT type) const;

 private:
  static constexpr std::size_t kKinds = static_cast<std::size_t>(Qm::REDPOINT::REDPOINT_CNT);
  void OnRedDotRes(const Bytes& stream);
  std::array<std::uint32_t, kKinds> getRedPointTime{};  // times of the latest requests
  std::array<bool, kKinds> isAsked{};  // the next message is the answer, perhaps about old news
  std::array<bool, kKinds> redpointState{};
  struct Coming {
    double at = 0;            // Time::Game()
    std::int64_t number = 0;  // see RequestNumber
  };
  std::array<Coming, kKinds> latest{};
};
