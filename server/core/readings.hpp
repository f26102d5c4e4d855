#pragma once
#include <algorithm>
#include <string>
#include <unordered_map>

namespace Server {

// Whether a release has changed what a request depends on. Whoever looks up a value, an offer or a table
// notes it here, by its name or shop id.
class Readings {
 public:
  void Change(const std::string& key, int release) { changed[key] = release; }
  void Note(const std::string& key) {
    if (auto found = changed.find(key); found != changed.end()) latest = std::max(latest, found->second);
  }

  int latest = 0;  // the release that has last changed anything of what the running job has read

 private:
  std::unordered_map<std::string, int> changed;
};

}  // namespace Server
