#pragma once
// Many records show who somebody is, each with some of these members, and the picture under a name of its
// own.
#include "client/protocol/records/players.hpp"

namespace Server {

template <class Record>
void Portray(Record& record, const Qm::PacketBaseInfo& base) {
  if constexpr (requires { record.usersn; }) record.usersn = base.usersn;
  if constexpr (requires { record.nick; }) record.nick = base.nick;
  if constexpr (requires { record.gender; }) record.gender = base.gender;
  if constexpr (requires { record.level; }) record.level = base.level;
  if constexpr (requires { record.viplevel; }) record.viplevel = base.vip;
  if constexpr (requires { record.icon; }) record.icon = base.icon;
  if constexpr (requires { record.head_url; })
    record.head_url = base.headurl, record.head_md5 = base.headmd5;
  else if constexpr (requires { record.headurl; })
    record.headurl = base.headurl, record.headmd5 = base.headmd5;
  else if constexpr (requires { record.urlmd5; })
    record.url = base.headurl, record.urlmd5 = base.headmd5;
  else if constexpr (requires { record.url; })
    record.url = base.headurl, record.md5 = base.headmd5;
}

}  // namespace Server
