/*
 * Brings stored tables up to date with the server's versions. Check queues each outdated table in
 * wanted and asks for it; Take verifies, unpacks and stores an answer, and Finish removes it from
 * the queue. Failed or unanswered requests are repeated through OnTimer. When the queue of a
 * running check is empty, finished is called.
 */
#include "client/model/session/server_tables.hpp"

#include "client/core/lua_manager.hpp"
#include "client/core/timer_manager.hpp"
#include "client/protocol/enums.hpp"
#include "engine/data/checksum.hpp"
#include "engine/data/lzma.hpp"
#include "engine/device/device.hpp"
#include "engine/device/files.hpp"

namespace {

// A stored table begins with its version: four bytes, little-endian.
std::string Stamp(int version) {
  // Version 0x01020304 becomes the bytes 04 03 02 01.
  std::string bytes;
  for (int shift = 0; shift < 32; shift += 8)
    bytes += static_cast<char>(static_cast<std::uint32_t>(version) >> shift);
  return bytes;
}

std::string PathOf(const std::string& name) { return Device::persistentPath + "/serverfiles/" + Lower(name); }

}  // namespace

// The script's name goes first; the enum's own name serves while the script function is not set or
// returns an empty text.
std::string ServerTables::Name(int number) {
  std::string name = HostCallLuaFunctions::GetGameEnumName
                         ? HostCallLuaFunctions::GetGameEnumName("UPDATE_CONFIG", number)
                         : std::string();
  return name.empty() ? NameOf(static_cast<Qm::UPDATE_CONFIG>(number)) : name;
}

void ServerTables::Check(const Qm::CS_PacketBinFileVerRes& versions) {
  Stop();
  std::size_t count = versions.configtype.size();
  if (versions.crc32.size() != count || versions.fn.size() != count)
    throw std::runtime_error("the lists of tables, versions and names differ in length");
  checking = true;
  for (std::size_t i = 0; i < count; ++i) {
    int number = versions.configtype[i];
    const std::string& name = versions.fn[i];
    if (!Files::IsBareName(name)) {
      LogError("The server names a table \"" + name + "\", which is no file name.");
      // A table with such a name is not queued, even if the callback chooses to go on.
      if (!failed(number)) return Stop();
      continue;
    }
    // Cuts at the first dot: "a.b.c" becomes "a"; a name without a dot stays whole.
    names[number] = name.substr(0, name.find('.'));
    if (Files::Read(PathOf(name), 0, 4) != Stamp(versions.crc32[i])) wanted[number];
  }
  // Walks through a copy, as the callback in Ask may change wanted.
  for (auto& [number, entry] : std::map(wanted)) Ask(number);
  // With nothing outdated, no answer will arrive to end the check, so it ends here. The test of
  // checking prevents a second call of finished.
  if (checking && wanted.empty()) Finish(0);
}

void ServerTables::Stop() {
  checking = false;
  wanted.clear();
  TimerManager::Instance().DelTimer({this, &ServerTables::OnTimer});
}

void ServerTables::Ask(int number) {
  auto& entry = wanted[number];
  ++entry.tries;
  entry.due = Time::Real() + kPatience;
  TimerManager::Instance().AddTimer(kPatience, {this, &ServerTables::OnTimer});
  // Comes last, when tries and due are already set, as the callback may lead to changes in wanted.
  ask(number);
}

void ServerTables::Take(const Qm::CS_PacketBinFileRes& table) {
  if (!wanted.contains(table.configtype)) return;  // outdated, or a duplicate
  std::string name = Name(table.configtype);
  // The checksum covers the packed bytes. Absent content passes here and is rejected below.
  if (table.buf && static_cast<int>(Crc32(*table.buf)) != table.crc32) {
    LogError("The server config : " + name + " crc32 don't match!");
    return Missed(table.configtype);
  }
  std::string rows;
  try {
    // The claimed length is limited to 64 MiB before anything is unpacked.
    if (table.orglen < 0 || table.orglen > kMostBytes)
      throw std::runtime_error(Format("a length of {0}", table.orglen));
    if (!table.buf) throw std::runtime_error("no content");
    if (!table.prop || table.prop->size() != 5) throw std::runtime_error("no properties");
    if (!Files::IsBareName(table.fn)) throw std::runtime_error("no file name: " + table.fn);
    rows = Lzma::UnpackRaw(*table.prop, *table.buf, static_cast<std::uint64_t>(table.orglen));
  } catch (const std::exception& error) {
    LogError("Decode server config : " + name + " fail! " + error.what());
    return Missed(table.configtype);
  }
  try {
    // The stamp is the checksum of the packed table, which the next Check compares with the
    // server's version.
    Files::Write(PathOf(table.fn), Stamp(table.crc32) + rows);
  } catch (const std::exception& error) {
    LogError(std::string(error.what()) + "\nSave file : " + PathOf(table.fn) + " fail!");
    return Missed(table.configtype);
  }
  Finish(table.configtype);
}

// The first and second failures lead to a pause of 2 seconds. The third consults the callback; if
// that agrees, counting starts anew after 15 seconds.
void ServerTables::Missed(int number) {
  auto& entry = wanted[number];
  const bool restsLonger = entry.tries >= kTries;
  if (restsLonger) {
    if (!failed(number)) return Stop();
    entry.tries = 0;  // the other tables wait for it, as all must match
  }
  const float pause = restsLonger ? kPatience : kPause;
  entry.due = Time::Real() + pause;
  TimerManager::Instance().AddTimer(pause, {this, &ServerTables::OnTimer});
}

void ServerTables::Finish(int number) {
  wanted.erase(number);
  if (!checking || !wanted.empty()) return;
  // Resets the state before the callback, so that finished may start another check.
  Stop();
  finished();
}

void ServerTables::OnTimer(Args) {
  for (auto& [number, entry] : std::map(wanted)) {
    // The timer doesn't tell which table is due, so all are examined. An earlier round of this
    // loop may have emptied wanted through Stop, hence the look-up; the millisecond tolerates a
    // timer that fires slightly early.
    if (!wanted.contains(number) || entry.due > Time::Real() + 0.001) continue;
    if (entry.tries < kTries)
      Ask(number);
    else
      Missed(number);
  }
}
