#pragma once
#include <array>

#include "client/net/ears.hpp"
#include "client/protocol/enums.hpp"

// Whether something new waits behind a button. The server tells it, and is asked when the player enters the
// lobby, each kind at most every 30 seconds, and on each new line. Windows clear the dot when the player has
// seen it. The next player who signs in begins without any.
class RedDotManager : public Singleton<RedDotManager>, public Ears {
 public:
  RedDotManager();
  void GetAllRedPoint();
  void RedDotReq(Qm::REDPOINT type, bool force = false);
  bool IsRedDot(Qm::REDPOINT type);
  bool HasTaskReward();  // in any list of tasks
  void HideRedDot(Qm::REDPOINT type);
  // With the answer that is being read. One without a number may only be near in time.
  bool HasJustCome(Qm::REDPOINT type) const;

 private:
  static constexpr std::size_t kKinds = static_cast<std::size_t>(Qm::REDPOINT::REDPOINT_CNT);
  void OnRedDotRes(const Bytes& stream);
  std::array<std::uint32_t, kKinds> getRedPointTime{};  // of the latest request
  std::array<bool, kKinds> isAsked{};  // what comes next is the answer, and may be about old news
  std::array<bool, kKinds> redpointState{};
  struct Coming {
    double at = 0;            // Time::Game()
    std::int64_t number = 0;  // see Numbered
  };
  std::array<Coming, kKinds> latest{};
};
