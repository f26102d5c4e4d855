#include "client/protocol/message.hpp"

#include <cstring>
#include <protozero/pbf_reader.hpp>
#include <protozero/pbf_writer.hpp>

#include "client/protocol/members.hpp"
#include "client/protocol/strangers.hpp"

CLASS(Message, void);

namespace {

constexpr int kDeepest = 64;  // most levels of nested records

template <class T>
T Number(const void* place) {  // also for enumerations
  T number;
  std::memcpy(&number, place, sizeof number);
  return number;
}

void Write(const Message& message, protozero::pbf_writer& out, std::string& bytes);

void WriteItem(const MessageMember& member, const void* place, protozero::pbf_writer& out,
               std::string& bytes) {
  switch (member.wire) {
    case Wire::Int32:
      return out.add_int32(member.tag, Number<std::int32_t>(place));
    case Wire::UInt32:
      return out.add_uint32(member.tag, Number<std::uint32_t>(place));
    case Wire::Int64:
      return out.add_int64(member.tag, Number<std::int64_t>(place));
    case Wire::UInt64:
      return out.add_uint64(member.tag, Number<std::uint64_t>(place));
    case Wire::Bool:
      return out.add_bool(member.tag, Number<bool>(place));
    case Wire::Float:
      return out.add_float(member.tag, Number<float>(place));
    case Wire::Double:
      return out.add_double(member.tag, Number<double>(place));
    case Wire::Text:
      return out.add_string(member.tag, *static_cast<const std::string*>(place));
    case Wire::Bytes:
      return out.add_bytes(member.tag, *static_cast<const Bytes*>(place));
    case Wire::Record: {
      const Message* record = member.record->get(place);
      std::size_t before = bytes.size();
      {
        protozero::pbf_writer inner(out, member.tag);
        Write(record ? *record : member.record->table().Fresh(), inner, bytes);
      }
      if (bytes.size() == before) out.add_string(member.tag, "");  // the writer leaves out an empty record
      return;
    }
  }
}

std::size_t SizeOf(Wire wire) {
  switch (wire) {
    case Wire::Bool:
      return sizeof(bool);
    case Wire::Int64:
    case Wire::UInt64:
    case Wire::Double:
      return 8;
    default:
      return 4;
  }
}

// True if a single member differs from its default.
bool IsSet(const MessageMember& member, const void* place, const Message& standard) {
  const void* usual = member.In(const_cast<Message*>(&standard));
  switch (member.wire) {
    case Wire::Text:
      return *static_cast<const std::string*>(place) != *static_cast<const std::string*>(usual);
    case Wire::Bytes:
      return static_cast<const std::optional<Bytes>*>(place)->has_value();
    case Wire::Record:
      return member.record->get(place) != nullptr;
    default:
      return std::memcmp(place, usual, SizeOf(member.wire)) != 0;
  }
}

void Write(const Message& message, protozero::pbf_writer& out, std::string& bytes) {
  static const Bytes kNoBytes;
  const MemberTable& type = message.Members();
  const Message& standard = type.Fresh();
  for (const MessageMember& member : type.members) {
    const void* place = member.In(const_cast<Message*>(&message));
    if (member.rule == Rule::Repeated) {
      for (std::size_t i = 0, size = member.list->size(place); i < size; ++i)
        WriteItem(member, member.list->at(place, i), out, bytes);
    } else if (member.rule == Rule::Required || IsSet(member, place, standard)) {
      if (member.wire == Wire::Bytes) {
        auto& data = *static_cast<const std::optional<Bytes>*>(place);
        place = data ? &*data : &kNoBytes;
      }
      WriteItem(member, place, out, bytes);
    }
  }
  bytes += message.unknownMembers;
}

protozero::pbf_wire_type WireTypeOf(Wire wire) {
  switch (wire) {
    case Wire::Float:
      return protozero::pbf_wire_type::fixed32;
    case Wire::Double:
      return protozero::pbf_wire_type::fixed64;
    case Wire::Text:
    case Wire::Bytes:
    case Wire::Record:
      return protozero::pbf_wire_type::length_delimited;
    default:
      return protozero::pbf_wire_type::varint;
  }
}

constinit thread_local Strictness current;

struct Reading {
  const Strictness strictness = current;
  std::size_t entries = 0;
  int depth = 0;

  void Count() {
    if (++entries > strictness.mostEntries) throw DamagedMessage("its lists are too long");
  }
};

void Fill(Message& message, protozero::pbf_reader in, Reading& reading);

template <class T>
void Put(void* place, T number) {
  std::memcpy(place, &number, sizeof number);
}

void ReadItem(const MessageMember& member, void* place, protozero::pbf_reader& in, Reading& reading) {
  switch (member.wire) {
    case Wire::Int32:
      return Put(place, in.get_int32());
    case Wire::UInt32:
      return Put(place, in.get_uint32());
    case Wire::Int64:
      return Put(place, in.get_int64());
    case Wire::UInt64:
      return Put(place, in.get_uint64());
    case Wire::Bool:
      return Put(place, in.get_uint64() != 0);
    case Wire::Float:
      return Put(place, in.get_float());
    case Wire::Double:
      return Put(place, in.get_double());
    case Wire::Text: {
      auto view = in.get_view();
      *static_cast<std::string*>(place) = RepairUtf8({view.data(), view.size()});
      return;
    }
    case Wire::Bytes: {
      auto view = in.get_view();
      Bytes data(std::string(view.data(), view.size()));
      if (member.rule == Rule::Repeated)
        *static_cast<Bytes*>(place) = std::move(data);
      else
        *static_cast<std::optional<Bytes>*>(place) = std::move(data);
      return;
    }
    case Wire::Record: {
      auto record = member.record->table().Make();
      Fill(*record, in.get_message(), reading);
      return member.record->set(place, std::move(record));
    }
  }
}

// Reads a packed list of numbers.
void ReadPacked(const MessageMember& member, void* list, protozero::data_view view, Reading& reading) {
  const char *at = view.data(), *end = at + view.size();
  while (at != end) {
    reading.Count();
    if (member.wire == Wire::Bool) {
      static_cast<std::vector<bool>*>(list)->push_back(protozero::decode_varint(&at, end) != 0);
      continue;
    }
    void* place = member.list->add(list);
    if (member.wire == Wire::Float || member.wire == Wire::Double) {
      std::size_t size = SizeOf(member.wire);
      if (static_cast<std::size_t>(end - at) < size) throw DamagedMessage("a list ends within a number");
      std::memcpy(place, at, size);
      at += size;
    } else {
      const std::uint64_t number = protozero::decode_varint(&at, end);
      std::memcpy(place, &number, SizeOf(member.wire));
    }
  }
}

void Fill(Message& message, protozero::pbf_reader in, Reading& reading) {
  if (++reading.depth > kDeepest) throw DamagedMessage("records lie too deep in one another");
  const auto members = message.Members().members;
  std::size_t next = 0;  // members usually come in order
  while (true) {
    const char* start = in.data().data();
    if (!in.next()) break;
    const MessageMember* member = nullptr;
    for (std::size_t i = 0; i < members.size() && !member; ++i) {
      std::size_t place = (next + i) % members.size();
      if (members[place].tag == in.tag()) member = &members[next = place];
    }
    if (member && in.wire_type() == WireTypeOf(member->wire)) {
      void* place = member->In(&message);
      if (member->list) reading.Count();
      if (!member->list)
        ReadItem(*member, place, in, reading);
      else if (member->wire == Wire::Bool)
        static_cast<std::vector<bool>*>(place)->push_back(in.get_uint64() != 0);
      else
        ReadItem(*member, member->list->add(place), in, reading);
    } else if (member && member->list && in.wire_type() == protozero::pbf_wire_type::length_delimited) {
      ReadPacked(*member, member->In(&message), in.get_view(), reading);
    } else {
      in.skip();
      if (reading.strictness.keepsUnknown) message.unknownMembers.append(start, in.data().data());
    }
  }
  --reading.depth;
}

// Turns decoding errors into DamagedMessage.
template <class F>
auto Checked(const char* name, F read) {
  try {
    return read();
  } catch (const protozero::exception& error) {
    throw DamagedMessage(Format("damaged {0}: {1}", name, error.what()));
  }
}

template <class F>
void EachRow(const char* name, std::string_view bytes, F read) {
  Checked(name, [&] {
    protozero::pbf_reader in(bytes.data(), bytes.size());
    while (in.next())
      if (in.tag() == 1)
        read(in);
      else
        in.skip();
  });
}

}  // namespace

const MessageMember* MemberTable::Find(std::string_view member) const {
  for (const MessageMember& each : members)
    if (each.name == member) return &each;
  return nullptr;
}

const Message& MemberTable::Fresh() const {
  if (auto* known = fresh.load(std::memory_order_acquire)) return *known;
  const Message *mine = create(), *other = nullptr;  // never destroyed
  if (fresh.compare_exchange_strong(other, mine)) return *mine;
  delete mine;
  return *other;
}

std::string Message::Encode() const {
  std::string bytes;
  Encode(bytes);
  return bytes;
}

void Message::Encode(std::string& out) const {
  protozero::pbf_writer writer(out);
  Write(*this, writer, out);
}

void Message::Decode(std::string_view bytes) {
  Reading reading;
  Checked(Members().name, [&] { Fill(*this, protozero::pbf_reader(bytes.data(), bytes.size()), reading); });
}

StrictReading::StrictReading(Strictness strictness) : before(std::exchange(current, strictness)) {}
StrictReading::~StrictReading() { current = before; }

std::shared_ptr<Message> Message::Create(std::string_view name) {
  Value value = reflect::Create(name);
  return value.IsNone() || value.type->kind != reflect::Kind::Record ? nullptr
                                                                     : value.To<std::shared_ptr<Message>>();
}

std::vector<std::shared_ptr<Message>> ReadRows(const MemberTable& type, std::string_view bytes) {
  std::vector<std::shared_ptr<Message>> rows;
  EachRow(type.name, bytes, [&](protozero::pbf_reader& in) {
    if (in.wire_type() != protozero::pbf_wire_type::length_delimited)
      throw DamagedMessage("a number in place of a row");
    rows.push_back(type.Make());
    Reading reading;
    Fill(*rows.back(), in.get_message(), reading);
  });
  return rows;
}

std::vector<int> ReadNumbers(std::string_view bytes) {
  std::vector<int> numbers;
  EachRow("list of numbers", bytes, [&](protozero::pbf_reader& in) {
    if (in.wire_type() != protozero::pbf_wire_type::varint)
      throw DamagedMessage("a row in place of a number");
    numbers.push_back(in.get_int32());
  });
  return numbers;
}

namespace {

// Formats a list entry or a member that is set.
std::string TextOf(const MessageMember& member, const void* place) {
  switch (member.wire) {
    case Wire::Int32: {
      int number = Number<std::int32_t>(place);
      auto* named = member.names ? member.names().Find(number) : nullptr;
      return named ? named->name : std::to_string(number);
    }
    case Wire::UInt32:
      return std::to_string(Number<std::uint32_t>(place));
    case Wire::Int64:
      return std::to_string(Number<std::int64_t>(place));
    case Wire::UInt64:
      return std::to_string(Number<std::uint64_t>(place));
    case Wire::Bool:
      return Number<bool>(place) ? "true" : "false";
    case Wire::Float:
      return Argument::ToText(Number<float>(place), 7);
    case Wire::Double:
      return Argument::ToText(Number<double>(place), 15);
    case Wire::Text:
      return '"' + *static_cast<const std::string*>(place) + '"';
    case Wire::Bytes:
      return Format("{0} bytes", static_cast<const Bytes*>(place)->size());
    case Wire::Record: {
      const Message* record = member.record->get(place);
      return record ? record->Text() : "none";
    }
  }
  return {};
}

std::string TextOf(const MessageMember& member, const Message& message) {
  const void* place = member.In(const_cast<Message*>(&message));
  if (member.rule != Rule::Repeated)
    return TextOf(member,
                  member.wire == Wire::Bytes ? &**static_cast<const std::optional<Bytes>*>(place) : place);
  std::string text;
  for (std::size_t i = 0, size = member.list->size(place); i < size; ++i)
    text += (i ? ", " : "") + TextOf(member, member.list->at(place, i));
  return '[' + text + ']';
}

}  // namespace

std::string Message::Text() const {
  const MemberTable& type = Members();
  std::string text;
  for (const MessageMember& member : type.members) {
    const void* place = member.In(const_cast<Message*>(this));
    bool isSet = member.list ? member.list->size(place) > 0 : IsSet(member, place, type.Fresh());
    if (isSet)
      text += Format("{0}{1}: {2}", text.empty() ? "" : ", ", member.name,
                     member.secret ? "***" : TextOf(member, *this));
  }
  return Format("{0} {{1}}", type.name, text);
}

Value ToValue(std::shared_ptr<Message> message) {
  if (!message) return {};
  auto* type = message->Members().type;
  return reflect::FromBox(type, std::move(message));
}

std::shared_ptr<Message> ToMessage(const Value& value, const std::type_info& wanted) {
  if (value.IsNone()) return nullptr;
  if (value.type->kind != reflect::Kind::Record) reflect::ThrowWrongType(value, wanted);
  return std::static_pointer_cast<Message>(reflect::UpcastRecord(value, wanted));
}
