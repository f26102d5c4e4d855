#pragma once
#include <algorithm>
#include <string>
#include <unordered_map>

namespace Server {

// Whether a release has changed what a request depends on. Whoever looks up a value, an offer or a table
// notes it here, by its name or shop id. What somebody pays by may be read before the payment or behind it:
// either way it counts.
class Readings {
 public:
  void Change(const std::string& key, int release) { changed[key] = release; }
  void Note(const std::string& key) {
    if (auto found = changed.find(key); found != changed.end()) latest = std::max(latest, found->second);
  }

  // What only follows from a purchase, as a deed that a task counts, or stands beside it, as the other offers
  // of a sale, is no reason to refuse it.
  class Aside {
   public:
    explicit Aside(Readings& readings) : readings(readings), before(readings.latest) {}
    ~Aside() { readings.latest = before; }
    Aside(const Aside&) = delete;

   private:
    Readings& readings;
    int before;
  };

  int latest = 0;       // the release that has last changed anything of what the running job has read
  bool isPaid = false;  // it has rested on prices

 private:
  std::unordered_map<std::string, int> changed;
};

}  // namespace Server
