#include "server/core/store.hpp"

#include <sqlite3.h>

#include <fstream>

namespace Server {

namespace {

// One statement: ?1 is the kind, ?2 the number, ?3 the bytes. Gives the first column of each row.
std::vector<std::string> Run(sqlite3* file, const char* sql, const char* kind = "", int number = 0,
                             const std::string& bytes = {}) {
  sqlite3_stmt* statement = nullptr;
  sqlite3_prepare_v2(file, sql, -1, &statement, nullptr);
  std::unique_ptr<sqlite3_stmt, int (*)(sqlite3_stmt*)> end(statement, sqlite3_finalize);
  if (!statement) throw std::runtime_error(std::string("the store: ") + sqlite3_errmsg(file));
  const int places = sqlite3_bind_parameter_count(statement);
  if (places >= 1) sqlite3_bind_text(statement, 1, kind, -1, SQLITE_STATIC);
  if (places >= 2) sqlite3_bind_int(statement, 2, number);
  if (places >= 3) sqlite3_bind_blob64(statement, 3, bytes.data(), bytes.size(), SQLITE_STATIC);
  std::vector<std::string> rows;
  int state;
  while ((state = sqlite3_step(statement)) == SQLITE_ROW) {
    auto* first = static_cast<const char*>(sqlite3_column_blob(statement, 0));
    rows.emplace_back(first, first + sqlite3_column_bytes(statement, 0));
  }
  if (state != SQLITE_DONE) throw std::runtime_error(std::string("the store: ") + sqlite3_errmsg(file));
  return rows;
}

}  // namespace

Store::Store(const std::string& path) {
  namespace fs = std::filesystem;
  if (!path.empty()) {  // it holds the digests of passwords
    fs::create_directories(fs::absolute(path).parent_path());
    std::ofstream(path, std::ios::app).close();
    fs::permissions(path, fs::perms::owner_read | fs::perms::owner_write);
  }
  sqlite3_open(path.empty() ? ":memory:" : path.c_str(), &file);
  Run(file, "PRAGMA journal_mode = WAL");
  Run(file, "PRAGMA synchronous = NORMAL");
  Run(file, "CREATE TABLE IF NOT EXISTS records (kind, number, bytes, PRIMARY KEY (kind, number))");
}

Store::~Store() { sqlite3_close(file); }

Message& Store::Open(const MemberTable& kind, int number) {
  if (auto found = opened.find({&kind, number}); found != opened.end()) return *found->second.record;
  auto rows = Run(file, "SELECT bytes FROM records WHERE kind = ?1 AND number = ?2", kind.name, number);
  Opened one{kind.Make(), rows.empty() ? "" : rows[0]};
  one.record->Decode(one.kept);
  return *(opened[{&kind, number}] = std::move(one)).record;
}

std::vector<int> Store::Numbers(const MemberTable& kind) {
  WriteChanged();
  std::vector<int> numbers;
  for (auto& row : Run(file, "SELECT number FROM records WHERE kind = ?1 ORDER BY number", kind.name))
    numbers.push_back(std::stoi(row));
  return numbers;
}

void Store::WriteChanged() {
  for (auto& [key, one] : opened) {
    std::string bytes = one.record->Encode();
    if (bytes == one.kept) continue;
    if (sqlite3_get_autocommit(file)) Run(file, "BEGIN");
    Run(file,
        bytes.empty() ? "DELETE FROM records WHERE kind = ?1 AND number = ?2"
                      : "REPLACE INTO records VALUES (?1, ?2, ?3)",
        key.first->name, key.second, bytes);
    one.kept = std::move(bytes);
  }
}

void Store::Commit() {
  WriteChanged();
  if (!sqlite3_get_autocommit(file)) Run(file, "COMMIT");
  opened.clear();
}

void Store::Forget() {
  opened.clear();
  if (!sqlite3_get_autocommit(file)) Run(file, "ROLLBACK");
}

}  // namespace Server
