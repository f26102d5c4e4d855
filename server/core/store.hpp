#pragma once
// All that outlasts the server: records of the .proto files below server/, each under its kind and a number.
//
//   auto& box = store.Get<Kept::Mailbox>(usersn);  // a fresh one when there is none
//   box.letters.push_back(letter);                 // kept when the job ends well, forgotten when it throws
//   box = {};                                      // a record with nothing in it is gone
//
// A reference holds until the end of the job. Members are `optional` or `repeated`, and tags are never used
// again.
#include "client/protocol/members.hpp"

struct sqlite3;

namespace Server {

class Store {
 public:
  explicit Store(const std::string& file);  // none: all is forgotten in the end
  ~Store();
  Store(const Store&) = delete;

  template <class Record>
  Record& Get(int number = 0) {
    return static_cast<Record&>(Open(Record::Table(), number));
  }
  template <class Record>
  std::vector<int> Numbers() {  // under which there is one, rising
    return Numbers(Record::Table());
  }

  void Commit();
  void Forget();

 private:
  struct Opened {
    std::shared_ptr<Message> record;
    std::string kept;  // its bytes in the file
  };
  Message& Open(const MemberTable& kind, int number);
  std::vector<int> Numbers(const MemberTable& kind);
  void WriteChanged();

  sqlite3* file = nullptr;
  std::map<std::pair<const MemberTable*, int>, Opened> opened;
};

}  // namespace Server
