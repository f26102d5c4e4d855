#pragma once
// The base of all messages, shared records and table rows: plain members, and a table of these members for
// the codec, scripts, table keys and logs. The structures are generated from .proto files:
// `client/protocol/messages/login.proto` becomes "client/protocol/messages/login.hpp".
//
//   auto request = Message::New<Qm::CS_PacketEnterGameReq>();  // with its two ids set
//   request->gsid = 3;
//   channel.Send(*request);
//
//   auto reply = Message::Read<Qm::CS_PacketEnterGameRes>(bytes);
//   if (reply->res == Qm::ret_error_code::ERROR_NONE) ...
#include <cstdint>
#include <memory>
#include <optional>
#include <stdexcept>
#include <string>
#include <string_view>
#include <vector>

#include "engine/base/held.hpp"
#include "engine/base/names.hpp"
#include "engine/base/value.hpp"

struct MemberTable;

// Thrown for bytes that are no message of the expected type.
struct DamagedMessage : std::runtime_error {
  using runtime_error::runtime_error;
};

struct Message {
  virtual ~Message() = default;
  virtual const MemberTable& Members() const = 0;

  // Writes members by tag: required ones always, optional ones if they differ from the default.
  std::string Encode() const;
  void Encode(std::string& out) const;
  // Call on a new message. Missing members keep their defaults, unknown ones are kept unless
  // StrictReading drops them, damaged bytes throw.
  void Decode(std::string_view bytes);
  std::string Text() const;  // for logs: the set members, with secrets masked

  std::string unknownMembers;  // raw bytes, which Encode appends

  template <class T>
  static std::shared_ptr<T> New() {
    auto message = std::make_shared<T>();
    message->id1 = T::kFamily;
    message->id2 = T::kMessage;
    return message;
  }
  template <class T>
  static std::shared_ptr<T> Read(std::string_view bytes) {
    auto message = std::make_shared<T>();
    message->Decode(bytes);
    return message;
  }
  template <class T>
  static std::shared_ptr<T> Copy(const T& message) {  // deep copy
    return Read<T>(message.Encode());
  }
  static std::shared_ptr<Message> Create(std::string_view name);  // "Qm.SceneInfo"; none for an unknown name

 protected:
  Message() = default;
  Message(const Message&) = default;
  Message(Message&&) = default;
  Message& operator=(const Message&) = default;
  Message& operator=(Message&&) = default;
};

// Read the rows of a table, which are records or plain numbers.
std::vector<std::shared_ptr<Message>> ReadRows(const MemberTable& type, std::string_view bytes);
std::vector<int> ReadNumbers(std::string_view bytes);

// Converts messages to values and back. Not templates, as there are several hundred classes.
Value ToValue(std::shared_ptr<Message> message);  // keeps the message's own class
std::shared_ptr<Message> ToMessage(const Value& value, const std::type_info& wanted);

template <class T>
  requires std::is_base_of_v<Message, T>
struct reflect::TypeOf<std::shared_ptr<T>> {
  using P = std::shared_ptr<T>;
  static Value Load(const void* p) { return ToValue(*static_cast<const P*>(p)); }
  static P Get(const Value& v) { return std::static_pointer_cast<T>(ToMessage(v, typeid(T))); }
  static void Make(void* p, const Value& v) { new (p) P(Get(v)); }
  static void Destroy(void* p) { static_cast<P*>(p)->~P(); }
  static void Assign(void* p, const Value& v) { *static_cast<P*>(p) = Get(v); }
  static constexpr reflect::Type type{Kind::Record, false,    sizeof(P), &typeid(P), &Load,
                                      &Make,        &Destroy, &Assign,   nullptr,    &typeid(T)};
};
