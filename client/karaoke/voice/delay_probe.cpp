/*
 * Rates the connection from small probes and their echoes. Next stamps and counts a probe,
 * RecordEcho turns the returned stamp into a delay, and Level judges both; the lock lets them run
 * on different threads.
 */
#include "client/karaoke/voice/delay_probe.hpp"

#include <bit>
#include <cstring>
#include <numeric>

namespace {
constexpr int kFewestJudged = 6, kMostCounted = 10;
constexpr std::size_t kDelaysKept = 5;
constexpr float kLossy = 0.9f, kVeryLossy = 0.7f, kSlow = 0.1f, kVerySlow = 0.5f;
static_assert(std::endian::native == std::endian::little, "the numbers are sent as they lie in memory");
}  // namespace

Bytes DelayProbe::Next(int usersn, double now) {
  Bytes probe(kSize, '\0');
  std::memcpy(probe.data(), &usersn, sizeof usersn);
  std::memcpy(probe.data() + sizeof usersn, &now, sizeof now);
  std::scoped_lock lock(mutex);
  sender = usersn;
  ++sendTimes;
  return probe;
}

void DelayProbe::RecordEcho(const Bytes& bytes, double now) {
  if (bytes.size() < kSize) return;
  int usersn = 0;
  double stamp = 0;
  std::memcpy(&usersn, bytes.data(), sizeof usersn);
  std::memcpy(&stamp, bytes.data() + sizeof usersn, sizeof stamp);
  std::scoped_lock lock(mutex);
  // Another player's echo, or an unusable time, would distort the result.
  if (usersn != sender || !std::isfinite(stamp)) return;
  ++reciveTimes;
  delayTimes.push_back(now - stamp);
  if (delayTimes.size() > kDelaysKept) delayTimes.pop_front();
}

int DelayProbe::Level() {
  std::scoped_lock lock(mutex);
  // Fewer than six probes say nothing about loss, which then counts as none.
  const float back =
      sendTimes >= kFewestJudged ? static_cast<float>(reciveTimes) / static_cast<float>(sendTimes) : 1;
  const double delay = delayTimes.empty() ? 0
                                          : std::accumulate(delayTimes.begin(), delayTimes.end(), 0.0) /
                                                static_cast<double>(delayTimes.size());
  // Reset only after the ratio is taken.
  if (sendTimes >= kMostCounted) sendTimes = reciveTimes = 0;
  // With short delays, 8 of 10 back give 1 and 7 of 10 give 2; a mean delay over 0.5 gives 2 by
  // itself.
  return back <= kVeryLossy || delay > kVerySlow ? 2 : back <= kLossy || delay > kSlow ? 1 : 0;
}
