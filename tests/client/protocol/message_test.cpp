/*
 * Compares the client's own message classes with the Protocol Buffers library, which reads the
 * same .proto files at run time. The library fills and encodes a message of each type; the class
 * of that name decodes the bytes and must encode them again without a difference. Damaged copies
 * of such bytes test the decoder's refusals. Fixed examples pin down bytes, printed text and
 * defaults, and a script builds a message to show that its side writes the same format.
 */
#include "client/protocol/message.hpp"

#include <google/protobuf/compiler/importer.h>
#include <google/protobuf/dynamic_message.h>
#include <gtest/gtest.h>

#include <random>

#include "client/protocol/messages/chat.hpp"
#include "client/protocol/messages/login.hpp"
#include "client/protocol/messages/rooms.hpp"
#include "engine/script/script.hpp"

using namespace Qm;
namespace pb = google::protobuf;

namespace {

// Takes bytes as hexadecimal words between spaces: "08 06" gives the two bytes 8 and 6. A word
// that is no number has no value to dereference, so the input must be well-formed.
std::string FromHex(std::string_view hex) {
  std::string bytes;
  for (auto word : Words(hex)) bytes += static_cast<char>(*ToNumber<unsigned>(word, 16));
  return bytes;
}

// The fixed seed repeats the same sequence in each run. The tests share it, so one run alone sees
// other values than in the full run.
std::mt19937_64 chance(234);
// Returns 0 to limit - 1; the limit must be above 0, as it is the divisor.
int RandomBelow(int limit) { return static_cast<int>(chance() % static_cast<unsigned>(limit)); }

// Fills a message with random contents through the Protocol Buffers library. Leaves out optional members at
// their default, as the client's encoder does.
void FillRandomly(pb::Message& message, int depth) {
  auto* reflection = message.GetReflection();
  auto* type = message.GetDescriptor();
  for (int i = 0; i < type->field_count(); ++i) {
    auto* field = type->field(i);
    // Lists get 0 to 3 elements, required members exactly one, optional ones none or one.
    int count = field->is_repeated() ? RandomBelow(4) : field->is_required() ? 1 : RandomBelow(2);
    // Ends the recursion for types that contain themselves. Required messages are still filled, as
    // the library would not accept a message without them.
    if (field->message_type() && depth > 3 && !field->is_required()) count = 0;
    // List elements are added even when they equal the default, since each has its place in the
    // list. An optional member with its default value stays unset, or the library would write
    // bytes that the client's encoder leaves out.
    auto put = [&](auto set, auto add, auto value, auto standard) {
      if (field->is_repeated())
        (reflection->*add)(&message, field, value);
      else if (field->is_required() || value != standard)
        (reflection->*set)(&message, field, value);
    };
    using R = pb::Reflection;
    while (count--) {
      bool plain = RandomBelow(4) == 0;  // often uses 0 and empty strings, which are error-prone
      // Shifting by 0 to 63 bits gives small and large numbers alike, so that varints of many
      // lengths occur.
      auto bits = plain ? 0 : chance() >> RandomBelow(64);
      switch (field->cpp_type()) {
        case pb::FieldDescriptor::CPPTYPE_INT32:
          put(&R::SetInt32, &R::AddInt32, static_cast<std::int32_t>(bits), field->default_value_int32());
          break;
        case pb::FieldDescriptor::CPPTYPE_UINT32:
          put(&R::SetUInt32, &R::AddUInt32, static_cast<std::uint32_t>(bits), field->default_value_uint32());
          break;
        case pb::FieldDescriptor::CPPTYPE_INT64:
          put(&R::SetInt64, &R::AddInt64, static_cast<std::int64_t>(bits), field->default_value_int64());
          break;
        case pb::FieldDescriptor::CPPTYPE_UINT64:
          put(&R::SetUInt64, &R::AddUInt64, bits, field->default_value_uint64());
          break;
        case pb::FieldDescriptor::CPPTYPE_BOOL:
          put(&R::SetBool, &R::AddBool, !plain, field->default_value_bool());
          break;
        case pb::FieldDescriptor::CPPTYPE_FLOAT:
          // Eighths below 12500 are exact in a float, so no rounding enters the comparison.
          put(&R::SetFloat, &R::AddFloat, static_cast<float>(RandomBelow(100000)) / 8,
              field->default_value_float());
          break;
        case pb::FieldDescriptor::CPPTYPE_ENUM: {
          auto* values = field->enum_type();
          put(&R::SetEnum, &R::AddEnum, values->value(RandomBelow(values->value_count())),
              field->default_value_enum());
          break;
        }
        case pb::FieldDescriptor::CPPTYPE_STRING: {
          // The text has up to 201 bytes, and above 127 its length takes two bytes. The last
          // letter is two bytes in UTF-8, which tells bytes from characters.
          std::string text = plain ? "" : std::string(static_cast<std::size_t>(RandomBelow(200)), 'a') + "é";
          if (field->type() == pb::FieldDescriptor::TYPE_BYTES) {  // bytes are encoded even if empty
            // The added byte 0xFF is never valid UTF-8, so a decoder that treats bytes as text
            // would be noticed.
            if (field->is_repeated())
              reflection->AddString(&message, field, text + '\xff');
            else
              reflection->SetString(&message, field, text);
          } else {
            put(&R::SetString, &R::AddString, text, field->default_value_string());
          }
          break;
        }
        case pb::FieldDescriptor::CPPTYPE_MESSAGE:
          FillRandomly(field->is_repeated() ? *reflection->AddMessage(&message, field)
                                            : *reflection->MutableMessage(&message, field),
                       depth + 1);
          break;
        default:
          // Reached for kinds without a case above, such as double; a .proto file that uses one
          // needs a case here first.
          FAIL() << field->full_name();
      }
    }
  }
}

// Loads the .proto files under "client" for each test, so the tests have to run in the folder that
// contains it. The descriptors in `files` belong to the importer and are valid as long as it
// exists.
class MessageTest : public testing::Test {
 protected:
  MessageTest() : importer(Sources(), nullptr) {
    for (auto& file : std::filesystem::recursive_directory_iterator("client"))
      if (file.path().extension() == ".proto") files.push_back(importer.Import(file.path().generic_string()));
  }
  pb::compiler::SourceTree* Sources() {
    // The first mapping finds the client's files by their path from the working folder, the second
    // the library's own files that they import.
    sources.MapPath("", ".");
    sources.MapPath("", "/usr/include");
    return &sources;
  }
  template <class F>
  void EachClass(F check) {
    // Visits top-level messages only; nested types are tested just as parts of these.
    for (auto* file : files)
      for (int i = 0; i < file->message_type_count(); ++i) check(*file->message_type(i));
  }

  // Must be declared before `importer`: members are constructed in this order, and Sources() uses
  // it to construct the importer.
  pb::compiler::DiskSourceTree sources;
  pb::compiler::Importer importer;
  pb::DynamicMessageFactory factory;
  std::vector<const pb::FileDescriptor*> files;
};

}  // namespace

// Each message class encodes to the same bytes as with the library.
TEST_F(MessageTest, EncodingMatchesTheProtocolBuffersLibrary) {
  int messages = 0;
  EachClass([&](const pb::Descriptor& type) {
    for (int round = 0; round < 5; ++round) {
      std::unique_ptr<pb::Message> theirs(factory.GetPrototype(&type)->New());
      FillRandomly(*theirs, 0);
      std::string bytes = theirs->SerializeAsString();
      auto ours = ::Message::Create(type.full_name());
      // A failed ASSERT leaves only this lambda, so the remaining types are still checked.
      ASSERT_TRUE(ours) << type.full_name();
      ours->Decode(bytes);
      ASSERT_EQ(ours->Encode(), bytes) << theirs->DebugString() << ours->Text();
      ASSERT_TRUE(ours->unknownMembers.empty()) << type.full_name();
    }
    if (type.full_name().starts_with("Qm.CS_")) ++messages;
  });
  // Notices .proto files that were not found or read. A new message named CS_ needs a higher
  // number here.
  EXPECT_EQ(messages, 622);
}

TEST_F(MessageTest, MessagesHaveTheExpectedBytesAndText) {
  struct Case {
    const char *type, *bytes, *text;
  };
  // In the first case, 08 is the tag of member 1 as a varint. The bytes 82 05 make 2 + 5 * 128 =
  // 642 for id2, and each element of questid has its own tag 28.
  for (auto& [type, hex, text] : std::initializer_list<Case>{
           // Required members are sent even if 0, lists unpacked
           {"CS_PacketFriendQuestInfoRes", "08 06 10 82 05 18 78 20 00 28 01 28 02 30 03 30 00",
            "id1: SOCIAL_PROTOCOL, id2: SOCIAL_FRIEND_QUEST_INFO, mypoint: 120, questid: [1, 2], process: "
            "[3, 0]"},
           // A negative number takes ten bytes
           {"CS_PacketInviteMaskTaskGetReq", "08 06 10 a2 05 18 fd ff ff ff ff ff ff ff ff 01",
            "id1: SOCIAL_PROTOCOL, id2: SOCIAL_INVITE_TASK_GET, taskid: -3"},
           // Unknown results and members are kept
           {"CS_PacketEnterGameRes", "08 00 10 06 18 8f 4e 20 02 f2 07 02 68 69",
            "id2: LOGIN_ENTER_GAME, res: 9999, gsid: 2"},
           {"CS_PacketLoginLoginReq", "08 00 10 03 1a 03 6d 69 61 22 04 64 72 75 6d 2a 00",
            "id2: LOGIN_LOGIN, username: \"mia\", passwd: ***"},
           // Empty `bytes` are sent, unlike missing ones
           {"CS_PacketBinFileRes", "08 01 10 72 18 05 3a 00",
            "id1: GAME_PROTOCOL, id2: GAME_BINFILE_GET, configtype: 5, buf: 0 bytes"},
       }) {
    auto message = ::Message::Create(type);
    message->Decode(FromHex(hex));
    EXPECT_EQ(message->Text(), Format("Qm.{0} {{1}}", type, text));
    // The unknown member at the end of CS_PacketEnterGameRes, f2 07 02 68 69, does not appear in
    // the text but has to come back in the bytes.
    EXPECT_EQ(message->Encode(), FromHex(hex)) << type;
  }

  CS_PacketChatRoomRes line;  // decoding nothing keeps the defaults
  line.Decode("");
  EXPECT_EQ(line.gender, GENDER::GENDER_MALE);
  EXPECT_EQ(line.pencode, 10001);
  // Only the three required members are written; gender and pencode have their defaults and are
  // left out.
  EXPECT_EQ(line.Encode(), FromHex("08 00 10 00 18 00"));
  // Tag 22 announces member 4 with a length and two bytes, where a plain number belongs. It must
  // be passed over without changing sourcesn.
  line.Decode(FromHex("22 02 05 07"));  // a field of the wrong type
  EXPECT_EQ(line.sourcesn, 0);
}

// Damaged bytes are either read or refused, and never crash.
TEST_F(MessageTest, DamagedBytesAreRefused) {
  int refused = 0, read = 0;
  EachClass([&](const pb::Descriptor& type) {
    std::unique_ptr<pb::Message> theirs(factory.GetPrototype(&type)->New());
    FillRandomly(*theirs, 0);
    const std::string bytes = theirs->SerializeAsString();
    // Types that happen to encode to nothing are skipped, since the size is used as a divisor
    // below.
    for (int round = 0; round < 30 && !bytes.empty(); ++round) {
      std::string damaged = bytes;
      // Counts down to 0 inclusive, so one to four bytes are overwritten.
      for (int i = RandomBelow(4); i >= 0; --i)
        damaged[chance() % damaged.size()] = static_cast<char>(chance());
      if (RandomBelow(3) == 0) damaged.resize(chance() % damaged.size());
      auto message = ::Message::Create(type.full_name());
      // What could be read is also encoded and decoded again. Refusal at either step is counted;
      // an exception of another type fails the test.
      try {
        message->Decode(damaged);
        ::Message::Create(type.full_name())->Decode(message->Encode());
        ++read;
      } catch (const DamagedMessage&) {
        ++refused;
      }
    }
  });
  // Both numbers must be high, or the damage would exercise just one of the two outcomes.
  EXPECT_GT(refused, 3000);
  EXPECT_GT(read, 3000);
}

TEST_F(MessageTest, ScriptsCanFillAndReadMessages) {
  // The loader finds no file, so the script has only what the client itself provides.
  Script::Start([](std::string_view) { return std::nullopt; });
  auto sent = Script::Run(R"(
    local room = Messages.New 'CS_PacketRoomSlotlistRes'
    local slot = Qm.PacketSlotUserInfo{ ready = true, action = 3 }
    slot.baseinfo = Qm.PacketBaseInfo{ nick = 'Mia', gender = Qm.GENDER.GENDER_FEMALE }
    slot.passengersn:Add(7)
    slot.passengersn:Add(8)
    room.userinfo:Add(slot)
    assert(room.userinfo[1].baseinfo.nick == 'Mia')
    assert(room.userinfo[1].passengersn[2] == 8 and #room.userinfo == 1)
    slot = Qm.PacketSlotUserInfo()
    slot.baseinfo = Qm.PacketBaseInfo()
    slot.baseinfo = nil  -- a record may be absent again
    return Messages.Write(room)
  )",
                          "test")
                  .To<Bytes>();
  auto room = ::Message::Read<CS_PacketRoomSlotlistRes>(sent);
  EXPECT_EQ(room->id2, PacketID2::ROOM_SLOT_LIST);
  EXPECT_EQ(room->userinfo.at(0)->Text(),
            "Qm.PacketSlotUserInfo {baseinfo: Qm.PacketBaseInfo {gender: GENDER_FEMALE, nick: \"Mia\"}, "
            "ready: true, "
            "action: 3, passengersn: [7, 8]}");
  Script::Stop();
}
