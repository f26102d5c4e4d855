#pragma once
// Copies of the server's database, one for each weekday: "server.db.monday" lies beside "server.db". Copies
// of a damaged database replace only each other, as "server.db.damaged".
#include <functional>
#include <string>

namespace Server::DatabaseCopies {

// `write` fills a new file. This replaces today's copy or, unless `isSound`, the copy of the damaged
// database. If `write` throws, the old copy stays.
void ReplaceCopy(const std::string& database, bool isSound,
                 const std::function<void(const std::string& file)>& write);

std::string NewestCopy(const std::string& database);    // path of the newest sound copy, or ""
std::string HowToRestore(const std::string& database);  // an instruction for the operator, or ""

}  // namespace Server::DatabaseCopies
