#pragma once
// Persistent data, except uploaded files: records of the .proto files below server/, by type and number.
//
//   auto& box = store.Get<Kept::Mailbox>(usersn);  // a new one if there is none
//   box.letters.push_back(letter);                 // saved if the job succeeds, dropped if it throws
//   box = {};                                      // deletes the record
//
// A reference is valid until the end of the job. Members are `optional` or `repeated`, and tags are never
// reused.
#include "client/protocol/members.hpp"

struct sqlite3;
struct sqlite3_stmt;

namespace Server {

class Store {
 public:
  explicit Store(const std::string& file);  // "": in memory only

  template <class Record>
  Record& Get(int number = 0) {
    return static_cast<Record&>(Open(Record::Table(), number));
  }
  // All numbers in use, ascending. Slow for records that each player has.
  template <class Record>
  std::vector<int> Numbers() {
    return Numbers(Record::Table(), kAllNumbers);
  }
  template <class Record>
  int Highest() {  // 0 if there is none
    auto last =
        Numbers(Record::Table(), "SELECT number FROM records WHERE kind = ?1 ORDER BY number DESC LIMIT 1");
    return last.empty() ? 0 : last[0];
  }

  // Gives a record a name, by which FindByName finds its number. The number 0 frees the name.
  template <class Record>
  void SetName(const std::string& name, int number) {
    SetName(Record::Table(), name, number);
  }
  template <class Record>
  int FindByName(const std::string& name) {
    return FindByName(Record::Table(), name);
  }
  template <class Record>
  std::vector<std::string> Names() {
    return RunSql("SELECT name FROM names WHERE kind = ?1", Record::Table().name);
  }

  void Commit();
  void RollBack();
  void Copy();  // replaces the database's copy of this weekday; only in a job that has changed nothing

 private:
  struct OpenRecord {
    std::shared_ptr<Message> record;
    std::string kept;  // bytes in the file
  };
  static constexpr auto kAllNumbers = "SELECT number FROM records WHERE kind = ?1 ORDER BY number";
  Message& Open(const MemberTable& kind, int number);
  OpenRecord Read(const MemberTable& kind, int number);
  std::vector<int> Numbers(const MemberTable& kind, const char* sql);
  void SetName(const MemberTable& kind, const std::string& name, int number);
  int FindByName(const MemberTable& kind, const std::string& name);
  void CopyAtStart();
  std::string FindDamage();
  void WriteChanged();
  bool IsInTransaction() const;
  // Runs one statement: ?1 is `kind`, ?2 `number`, ?3 `bytes`. Returns the first column of each row.
  std::vector<std::string> RunSql(const char* sql, const char* kind = "", int number = 0,
                                  const std::string& bytes = {});

  std::string path;
  std::shared_ptr<sqlite3> file;
  std::map<const char*, std::shared_ptr<sqlite3_stmt>> statements;
  std::map<std::pair<const MemberTable*, int>, OpenRecord> opened;
};

}  // namespace Server
