// Chat records for scripts. The client itself creates none.
#include "client/model/player/role_parts.hpp"

// Counting starts at 1, so Background is 2 and 0 is neither of them.
ENUM(ChatPropType, Foreground = 1, Background);

struct ChatPropData {
  unsigned ID = 0, Cost = 0;
  std::string Name, Icon, Value;
  unsigned LastTime = 0;
  int CostType = 0;
  ChatPropType Type = ChatPropType::Foreground;
};
RECORD(ChatPropData);
FIELDS(ChatPropData, ID, Cost, Name, Icon, Value, LastTime, CostType, Type);

// Keeps LastTime in 64 bits, while ChatPropData has it unsigned. UpdateTime overwrites without
// comparing, so an earlier time replaces a later one.
class ChatProp : public Object {
 public:
  ChatProp(unsigned id, std::int64_t lastTime) : ID(id), LastTime(lastTime) {}
  void UpdateTime(std::int64_t lastTime) { LastTime = lastTime; }

  unsigned ID;
  std::int64_t LastTime;
};
RECORD(ChatProp);
CONSTRUCTOR(ChatProp, unsigned, std::int64_t);
FIELDS(ChatProp, ID, LastTime);
METHODS(ChatProp, UpdateTime);

// A partner of a private conversation, and when its read state last changed.
class PrivateChatData : public Object {
 public:
  PrivateChatData(unsigned id, bool read, std::int64_t time, std::string name, int level, ::Gender gender)
      : ID(id), Read(read), Level(level), Time(time), Name(std::move(name)), Gender(gender) {}
  // Time moves only when the state flips. With Read false since 100, SetReadState(false, 200)
  // leaves 100, and SetReadState(true, 200) makes it 200.
  void SetReadState(bool read, std::int64_t time) {
    if (std::exchange(Read, read) != read) Time = time;
  }

  unsigned ID;
  bool Read;
  int Level;
  std::int64_t Time;
  std::string Name;
  ::Gender Gender;
  // The constructor does not take this one; it stays 0 until it is assigned.
  int slot = 0;
};
RECORD(PrivateChatData);
CONSTRUCTOR(PrivateChatData, unsigned, bool, std::int64_t, std::string, int, Gender);
FIELDS(PrivateChatData, ID, Read, Level, Time, Name, Gender, slot);
METHODS(PrivateChatData, SetReadState);
