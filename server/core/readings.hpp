#pragma once
#include <algorithm>
#include <string>
#include <unordered_map>

namespace Server {

// Detects whether a release has changed what a request depends on. Each value, offer or table that the
// request reads is noted by name or shop id, whether before or after the payment.
class Readings {
 public:
  void NoteChange(const std::string& key, int release) { changed[key] = release; }
  void NoteRead(const std::string& key) {
    if (auto found = changed.find(key); found != changed.end()) latest = std::max(latest, found->second);
  }

  // Ignores reads that only follow from a purchase, such as counting it for a task, or accompany it, such as
  // other offers of a sale.
  class Pause {
   public:
    explicit Pause(Readings& readings) : readings(readings), before(readings.latest) {}
    ~Pause() { readings.latest = before; }
    Pause(const Pause&) = delete;

   private:
    Readings& readings;
    int before;
  };

  int latest = 0;       // the latest release that changed anything the running job has read
  bool isPaid = false;  // the running job takes money or items

 private:
  std::unordered_map<std::string, int> changed;
};

}  // namespace Server
