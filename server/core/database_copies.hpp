#pragma once
// Copies of the server's database, one for each weekday: "server.db.monday" lies beside "server.db".
#include <functional>
#include <string>

namespace Server::DatabaseCopies {

// `write` fills a new file, which then replaces today's copy. If it throws, the old copy stays.
void ReplaceTodaysCopy(const std::string& database,
                       const std::function<void(const std::string& file)>& write);

std::string NewestCopy(const std::string& database);    // path, or "" if there is none
std::string HowToRestore(const std::string& database);  // an instruction for the operator, or ""

}  // namespace Server::DatabaseCopies
