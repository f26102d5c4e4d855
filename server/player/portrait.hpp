/*
 * Finds out at compile time which members a record type has and fills only those, so one function
 * serves packets with differing names. Renewed applies it to copies: stored records keep the name
 * and picture they were written with, while the client gets the present ones. If the player is
 * gone or the player's record is damaged, the copy stays as it was kept.
 */
#pragma once
// Copies a player's name, picture and so on into any record, whatever it calls these members.
#include "server/core/damaged_record.hpp"
#include "server/player/players.hpp"

namespace Server {

template <class Record>
void FillPlayerFields(Record& record, const Qm::PacketBaseInfo& base) {
  if constexpr (requires { record.usersn; }) record.usersn = base.usersn;
  // Takes the first match only. A bare `name` counts as the player's only beside `usersn`, as it
  // may name something else.
  if constexpr (requires { record.nick; })
    record.nick = base.nick;
  else if constexpr (requires { record.usersn, record.name; })
    record.name = base.nick;
  else if constexpr (requires { record.sourcenick; })
    record.sourcenick = base.nick;
  if constexpr (requires { record.gender; }) record.gender = base.gender;
  if constexpr (requires { record.level; }) record.level = base.level;
  if constexpr (requires { record.viplevel; }) record.viplevel = base.vip;
  if constexpr (requires { record.icon; }) record.icon = base.icon;
  // `urlmd5` is tested before `url`, or a record with both would go to the last branch, which
  // needs `md5`.
  if constexpr (requires { record.head_url; })
    record.head_url = base.headurl, record.head_md5 = base.headmd5;
  else if constexpr (requires { record.headurl; })
    record.headurl = base.headurl, record.headmd5 = base.headmd5;
  else if constexpr (requires { record.urlmd5; })
    record.url = base.headurl, record.urlmd5 = base.headmd5;
  else if constexpr (requires { record.url; })
    record.url = base.headurl, record.md5 = base.headmd5;
  // Not an alternative to the above: a record with both sets of members gets both.
  if constexpr (requires { record.sendersn; }) {
    record.sendersn = base.usersn;
    record.sendernick = base.nick;
    record.senderlevel = base.level;
    record.sendericon = base.icon;
    record.senderurl = base.headurl;
    record.senderurlmd5 = base.headmd5;
  }
}

// A copy of a stored record, with the player's current name and picture.
template <class Record>
std::shared_ptr<Record> Renewed(GameServer& server, int usersn, const Record& kept) {
  auto shown = std::make_shared<Record>(kept);
  SkipIfDamaged(server, [&] {
    if (Players::Exists(server, usersn)) FillPlayerFields(*shown, Players::Base(server, usersn));
  });
  return shown;
}
template <class Record>
std::vector<std::shared_ptr<Record>> Renewed(GameServer& server,
                                             const std::vector<std::shared_ptr<Record>>& kept) {
  std::vector<std::shared_ptr<Record>> shown;
  for (auto& one : kept) shown.push_back(Renewed(server, one->usersn, *one));
  return shown;
}

}  // namespace Server
