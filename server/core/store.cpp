/*
 * Stores typed records as rows of an SQLite database and holds in memory those that the current
 * job has opened. Jobs change the open records directly and report nothing: WriteChanged finds
 * changes by encoding each one and comparing it with the bytes last read or written. The first
 * write begins a transaction, which Commit or RollBack ends, and both forget the open records. SQL
 * runs through RunSql, whose exceptions tell a damaged file from other failures; the constructor
 * depends on that when it makes a copy at the start.
 */
#include "server/core/store.hpp"

#include <sqlite3.h>

#include <fstream>

#include "client/protocol/strangers.hpp"
#include "server/core/damaged_record.hpp"
#include "server/core/database_copies.hpp"

namespace Server {

namespace {

struct DamagedDatabase : std::runtime_error {
  using runtime_error::runtime_error;
};

// Creates an empty file that only its owner can read: databases hold password digests.
void CreatePrivateFile(const std::string& path) {
  namespace fs = std::filesystem;
  // A bare file name has an empty parent path, so the path is made absolute first.
  fs::create_directories(fs::absolute(path).parent_path());
  std::ofstream(path).close();
  fs::permissions(path, fs::perms::owner_read | fs::perms::owner_write);
}

}  // namespace

Store::Store(const std::string& path) : path(path) {
  // Only for a missing file, since CreatePrivateFile truncates. SQLite takes an empty file for a
  // new database.
  if (!path.empty() && !std::filesystem::exists(path)) CreatePrivateFile(path);
  sqlite3* fresh = nullptr;
  sqlite3_open(path.empty() ? ":memory:" : path.c_str(), &fresh);
  // sqlite3_close refuses while statements exist. `file` must stay declared before `statements`,
  // so that they are finalized first.
  file.reset(fresh, sqlite3_close);
  try {
    RunSql("PRAGMA locking_mode = EXCLUSIVE");  // a second server on the same file does not start
    // Committed data survives a crash of the process; only a checkpoint waits for the disk.
    RunSql("PRAGMA journal_mode = WAL");
    RunSql("PRAGMA synchronous = NORMAL");
    RunSql("CREATE TABLE IF NOT EXISTS records (kind, number, bytes, PRIMARY KEY (kind, number))");
    // The key lets a number have several names, but a name only one number per kind.
    RunSql("CREATE TABLE IF NOT EXISTS names (kind, number, name, PRIMARY KEY (kind, name))");
    CopyAtStart();
  } catch (const DamagedDatabase& error) {
    throw std::runtime_error(path + ": " + error.what() + DatabaseCopies::HowToRestore(path));
  } catch (const std::exception& error) {
    throw std::runtime_error(path + ": " + error.what());
  }
}

// Copying reads the whole database. An unreadable database is served only if there is no copy. An empty
// database that has copies has lost its records: serving it would soon replace the copies, too.
void Store::CopyAtStart() {
  try {
    Copy();
  } catch (const DamagedDatabase& error) {
    // Rethrown to the constructor, so the server does not start.
    if (!DatabaseCopies::NewestCopy(path).empty()) throw;
    LogError(path + ": " + error.what());
  } catch (const std::exception& error) {
    LogWarning(path + " was not copied: " + error.what());
  }
}

void Store::Copy() {
  if (path.empty()) return;
  if (RunSql("SELECT kind FROM records LIMIT 1").empty()) {
    // Empty and never copied: a new database, which is no error.
    if (DatabaseCopies::NewestCopy(path).empty()) return;
    throw DamagedDatabase("the store: it is empty");
  }
  const std::string damage = FindDamage();
  DatabaseCopies::ReplaceCopy(path, damage.empty(), [this](const std::string& copy) {
    CreatePrivateFile(copy);
    // The path travels as `kind`, which is ?1. SQLite refuses VACUUM inside a transaction, so no
    // change may be pending.
    RunSql("VACUUM INTO ?1", copy.c_str());
  });
  if (!damage.empty())
    LogError(Format("{0} is damaged: {1}{2}", path, damage, DatabaseCopies::HowToRestore(path)));
}

// Returns "" for a sound database. Copying alone finds little, since damaged pages are copied, too.
std::string Store::FindDamage() {
  if (auto found = RunSql("PRAGMA integrity_check(1)"); found.at(0) != "ok") return found[0];
  try {
    for (auto& kind : RunSql("SELECT DISTINCT kind FROM records"))
      if (auto record = Message::Create(kind))  // null for types that only newer servers know
        for (int number : Numbers(record->Members(), kAllNumbers)) Read(record->Members(), number);
  } catch (const DamagedRecord& error) {
    return error.what();
  }
  return "";
}

std::vector<std::string> Store::RunSql(const char* sql, const char* kind, int number,
                                       const std::string& bytes) {
  auto fail = [&] {
    const std::string what = std::string("the store: ") + sqlite3_errmsg(file.get());
    const int code = sqlite3_errcode(file.get());
    if (code == SQLITE_CORRUPT || code == SQLITE_NOTADB) throw DamagedDatabase(what);
    throw std::runtime_error(what);
  };
  // The key is the address of `sql`, not its text. Pass only string literals: a reused buffer
  // would run the statement cached for its earlier text.
  auto& known = statements[sql];
  if (!known) {
    sqlite3_stmt* fresh = nullptr;
    if (sqlite3_prepare_v2(file.get(), sql, -1, &fresh, nullptr) != SQLITE_OK) fail();
    known.reset(fresh, sqlite3_finalize);
  }
  sqlite3_stmt* statement = known.get();
  // Resets the statement on return and on throw, since it must be reset before its next binding.
  std::unique_ptr<sqlite3_stmt, int (*)(sqlite3_stmt*)> end(statement, sqlite3_reset);
  // This is the highest parameter index, not how many are used: a statement with only ?1 and ?3
  // gives 3, and ?2 is bound without effect.
  const int places = sqlite3_bind_parameter_count(statement);
  if (places >= 1) sqlite3_bind_text(statement, 1, kind, -1, SQLITE_STATIC);
  if (places >= 2) sqlite3_bind_int(statement, 2, number);
  if (places >= 3) sqlite3_bind_blob64(statement, 3, bytes.data(), bytes.size(), SQLITE_STATIC);
  std::vector<std::string> rows;
  int state;
  while ((state = sqlite3_step(statement)) == SQLITE_ROW) {
    // SQLite converts numbers to text here, so 42 arrives as "42" and callers parse it.
    auto* first = static_cast<const char*>(sqlite3_column_blob(statement, 0));
    rows.emplace_back(first, first + sqlite3_column_bytes(statement, 0));
  }
  if (state != SQLITE_DONE) fail();
  return rows;
}

Message& Store::Open(const MemberTable& kind, int number) {
  if (auto found = opened.find({&kind, number}); found != opened.end()) return *found->second.record;
  // The right side runs first, so a Read that throws leaves no entry without a record for
  // WriteChanged to trip over.
  return *(opened[{&kind, number}] = Read(kind, number)).record;
}

Store::OpenRecord Store::Read(const MemberTable& kind, int number) {
  try {
    auto rows = RunSql("SELECT bytes FROM records WHERE kind = ?1 AND number = ?2", kind.name, number);
    if (!rows.empty() && rows[0].empty()) throw std::runtime_error("it is empty");  // records never are
    // A missing row gives a new record with empty `kept`. If the job leaves it unchanged, it
    // encodes to nothing again and no row is written.
    OpenRecord one{kind.Make(), rows.empty() ? "" : rows[0]};
    const StrictReading all({});  // keeps fields that newer servers stored
    one.record->Decode(one.kept);
    return one;
  } catch (const std::exception& error) {
    throw DamagedRecord(Format("the record {0} {1} cannot be read: {2}", kind.name, number, error.what()));
  }
}

std::vector<int> Store::Numbers(const MemberTable& kind, const char* sql) {
  // Lets the query see records that this job has created or deleted.
  WriteChanged();
  std::vector<int> numbers;
  for (auto& row : RunSql(sql, kind.name)) numbers.push_back(std::stoi(row));
  return numbers;
}

void Store::SetName(const MemberTable& kind, const std::string& name, int number) {
  // Names are written at once, so the transaction must be open for RollBack to undo them.
  if (!IsInTransaction()) RunSql("BEGIN");
  RunSql(
      number ? "REPLACE INTO names VALUES (?1, ?2, ?3)" : "DELETE FROM names WHERE kind = ?1 AND name = ?3",
      kind.name, number, name);
}

int Store::FindByName(const MemberTable& kind, const std::string& name) {
  auto rows = RunSql("SELECT number FROM names WHERE kind = ?1 AND name = ?3", kind.name, 0, name);
  return rows.empty() ? 0 : std::stoi(rows[0]);
}

bool Store::IsInTransaction() const { return !sqlite3_get_autocommit(file.get()); }

void Store::WriteChanged() {
  for (auto& [key, one] : opened) {
    std::string bytes = one.record->Encode();
    if (bytes == one.kept) continue;
    if (!IsInTransaction()) RunSql("BEGIN");
    RunSql(bytes.empty() ? "DELETE FROM records WHERE kind = ?1 AND number = ?2"
                         : "REPLACE INTO records VALUES (?1, ?2, ?3)",
           key.first->name, key.second, bytes);
    // Keeps a later call in the same job from writing the record again.
    one.kept = std::move(bytes);
  }
}

void Store::Commit() {
  WriteChanged();
  if (IsInTransaction()) RunSql("COMMIT");
  opened.clear();
}

void Store::RollBack() {
  // Changes not yet written exist only here, so this drops them even without a transaction.
  opened.clear();
  if (IsInTransaction()) RunSql("ROLLBACK");
}

}  // namespace Server
