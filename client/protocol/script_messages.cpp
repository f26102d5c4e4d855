#include "client/protocol/script_messages.hpp"

#include "client/protocol/members.hpp"

RECORD(Messages);
METHODS(Messages, New, Read, Write);

namespace {

std::shared_ptr<Message> Make(const std::string& name) {
  if (auto message = Message::Create(name)) return message;
  throw std::runtime_error("there is no message " + name);
}

}  // namespace

std::shared_ptr<Message> Messages::New(std::string name) {
  auto message = Make(name);
  const MemberTable& table = message->Members();
  for (auto [member, value] : {std::pair("id1", table.family), std::pair("id2", table.message)})
    if (auto* id = table.Find(member); id && value >= 0) id->type->assign(id->In(message.get()), value);
  return message;
}

std::shared_ptr<Message> Messages::Read(std::string name, Bytes stream) {
  auto message = Make(name);
  message->Decode(stream);
  return message;
}

Bytes Messages::Write(std::shared_ptr<Message> message) { return Bytes(message->Encode()); }
