// Generates plain structs from the .proto files, as a plugin of protoc.
#include <google/protobuf/compiler/code_generator.h>
#include <google/protobuf/compiler/plugin.h>
#include <google/protobuf/descriptor.h>
#include <google/protobuf/descriptor.pb.h>
#include <google/protobuf/io/printer.h>
#include <google/protobuf/io/zero_copy_stream.h>
#include <google/protobuf/unknown_field_set.h>

#include <optional>
#include <set>

using namespace google::protobuf;

namespace {

// Our own options, numbered as in ids.proto.
constexpr int kSentAs = 50000, kSecret = 50001;
// Compared with the import's full path in Generate, which then leaves out the include.
constexpr const char* kForBuilder = "client/config/columns.proto";  // only the content builder uses it

// The custom options are not compiled into this plugin, so the protobuf library keeps them as
// unknown fields of the options message, and they are looked up there by number. The first match
// wins. It must be stored as a varint, as integers, bools and enums are. An absent option gives
// nullopt, which differs from an option set to 0.
std::optional<int> OptionOf(const Message& options, int number) {
  auto& unknown = options.GetReflection()->GetUnknownFields(options);
  for (int i = 0; i < unknown.field_count(); ++i)
    if (unknown.field(i).number() == number) return static_cast<int>(unknown.field(i).varint());
  return std::nullopt;
}

// The search goes on behind the inserted text, so `to` may contain `from`: CommentAbove adds
// slashes after each line break, and searching the inserted text again would never end. `from`
// must not be empty.
std::string Replaced(std::string text, std::string_view from, std::string_view to) {
  for (std::size_t at = 0; (at = text.find(from, at)) != std::string::npos; at += to.size())
    text.replace(at, from.size(), to);
  return text;
}

std::string ToCppName(const std::string& name) { return Replaced(name, ".", "::"); }

// Names that C++ reserves get an underscore: `class` becomes `class_`. TableOf also writes the
// unchanged name, so declaration and table must both call this method for the member itself.
std::string MemberName(const FieldDescriptor& field) {  // in C++
  static const std::set<std::string> taken{"new",    "delete", "class",   "default", "operator",
                                           "switch", "case",   "private", "public",  "this",
                                           "short",  "long",   "double",  "float",   "export"};
  return taken.contains(field.name()) ? field.name() + "_" : field.name();
}

// Gives the type of one element, or of the whole member if the field is not repeated. A single
// bytes field is optional, so that absent and empty differ. Types without a case, such as sint32
// or fixed64, give an empty string, which Generate turns into an error.
std::string ItemType(const FieldDescriptor& field) {
  switch (field.type()) {
    case FieldDescriptor::TYPE_INT32:
      return "std::int32_t";
    case FieldDescriptor::TYPE_UINT32:
      return "std::uint32_t";
    case FieldDescriptor::TYPE_INT64:
      return "std::int64_t";
    case FieldDescriptor::TYPE_UINT64:
      return "std::uint64_t";
    case FieldDescriptor::TYPE_BOOL:
      return "bool";
    case FieldDescriptor::TYPE_FLOAT:
      return "float";
    case FieldDescriptor::TYPE_DOUBLE:
      return "double";
    case FieldDescriptor::TYPE_STRING:
      return "std::string";
    case FieldDescriptor::TYPE_BYTES:
      return field.is_repeated() ? "Bytes" : "std::optional<Bytes>";
    case FieldDescriptor::TYPE_ENUM:
      return ToCppName(field.enum_type()->full_name());
    case FieldDescriptor::TYPE_MESSAGE:
      return (field.is_repeated() ? "std::shared_ptr<" : "Held<") +
             ToCppName(field.message_type()->full_name()) + ">";
    default:
      return "";
  }
}

// For an unsupported type, a repeated field gives `std::vector<>` and not an empty string, so
// Generate tests ItemType instead.
std::string TypeOf(const FieldDescriptor& field) {
  return field.is_repeated() ? "std::vector<" + ItemType(field) + ">" : ItemType(field);
}

// Returns a member's initial value. Required members ignore the .proto file's default.
std::string InitialValueOf(const FieldDescriptor& field) {
  if (field.is_repeated() || field.type() == FieldDescriptor::TYPE_MESSAGE ||
      field.type() == FieldDescriptor::TYPE_BYTES)
    return "";
  // An optional field needs no default in the .proto file: the descriptor then reports zero,
  // false, an empty string or the enum's first value.
  bool isSet = field.is_optional();
  switch (field.cpp_type()) {
    case FieldDescriptor::CPPTYPE_STRING:
      return isSet && !field.default_value_string().empty() ? " = \"" + field.default_value_string() + "\""
                                                            : "";
    case FieldDescriptor::CPPTYPE_ENUM:
      // A required enum starts at zero, even if no enumerator has that number.
      if (!isSet) return "{}";
      return " = " + ToCppName(field.enum_type()->full_name()) + "::" + field.default_value_enum()->name();
    case FieldDescriptor::CPPTYPE_BOOL:
      return isSet && field.default_value_bool() ? " = true" : " = false";
    // Both branches have type float, so even zero is printed with a decimal point, as `0.000000`.
    // Without the point, the suffix would make the invalid literal `0f`.
    case FieldDescriptor::CPPTYPE_FLOAT:
      return " = " + std::to_string(isSet ? field.default_value_float() : 0) + "f";
    case FieldDescriptor::CPPTYPE_DOUBLE:
      return " = " + std::to_string(isSet ? field.default_value_double() : 0);
    case FieldDescriptor::CPPTYPE_INT32:
      return " = " + std::to_string(isSet ? field.default_value_int32() : 0);
    case FieldDescriptor::CPPTYPE_UINT32:
      return " = " + std::to_string(isSet ? field.default_value_uint32() : 0);
    case FieldDescriptor::CPPTYPE_INT64:
      return " = " + std::to_string(isSet ? field.default_value_int64() : 0);
    case FieldDescriptor::CPPTYPE_UINT64:
      return " = " + std::to_string(isSet ? field.default_value_uint64() : 0);
    default:
      return "";
  }
}

template <class D>
SourceLocation CommentsOf(const D& thing) {
  // The result of GetSourceLocation is ignored: without source information the comment strings
  // stay empty and the callers write nothing.
  SourceLocation location;
  thing.GetSourceLocation(&location);
  return location;
}
template <class D>
std::string CommentAbove(const D& thing, const std::string& indent) {
  std::string text = CommentsOf(thing).leading_comments;
  if (text.empty()) return "";
  // protoc delivers the text behind the slashes, with a line break at the end. Dropping that break
  // first avoids an empty comment line after the last one.
  text.pop_back();
  return indent + "//" + Replaced(text, "\n", "\n" + indent + "//") + "\n";
}
template <class D>
std::string CommentBehind(const D& thing) {
  // Joins the lines into one, since this comment stands behind a member and a second line would be
  // read as code.
  std::string text = CommentsOf(thing).trailing_comments;
  if (text.empty()) return "";
  text.pop_back();
  return "  //" + Replaced(text, "\n", " ");
}

// Writes a header and a .cpp for each .proto file that protoc asks for. Generate gathers both
// texts in memory: DeclareEnum and DeclareStruct give the header's parts, NamesOf and TableOf the
// matching parts of the source. The class has no state, so one object can serve several files in
// turn.
class Generator : public compiler::CodeGenerator {
 public:
  bool Generate(const FileDescriptor* file, const std::string&, compiler::GeneratorContext* out,
                std::string* error) const override {
    std::string base = file->name().substr(0, file->name().rfind('.'));
    std::string space = ToCppName(file->package());
    std::string header =
        "#pragma once\n// Generated from " + file->name() + ".\n#include \"client/protocol/message.hpp\"\n";
    std::string source = "// Generated from " + file->name() + ".\n#include \"" + base +
                         ".hpp\"\n\n#include \"client/protocol/members.hpp\"\n\n";
    // Each import becomes an include of its generated header, except google's own files and
    // kForBuilder. A new import therefore has to be generated as well.
    for (int i = 0; i < file->dependency_count(); ++i) {
      const std::string& name = file->dependency(i)->name();
      if (!name.starts_with("google/") && name != kForBuilder)
        header += "#include \"" + name.substr(0, name.rfind('.')) + ".hpp\"\n";
    }
    header += "\nnamespace " + space + " {\n";
    // Forward declarations let a struct refer to one that comes later in the file. The enums
    // follow in full before the structs, because initial values name their enumerators.
    for (int i = 0; i < file->message_type_count(); ++i)
      header += "struct " + file->message_type(i)->name() + ";\n";
    for (int i = 0; i < file->enum_type_count(); ++i) {
      header += DeclareEnum(*file->enum_type(i));
      source += NamesOf(*file->enum_type(i));
    }
    for (int i = 0; i < file->message_type_count(); ++i) {
      header += DeclareStruct(*file->message_type(i));
      source += TableOf(*file->message_type(i));
    }
    header += "\n}  // namespace " + space + "\n";
    // Runs before Print, so a refused file leaves no output. The comma expression stores the
    // message for protoc and then returns false.
    for (int i = 0; i < file->message_type_count(); ++i)
      for (int j = 0; j < file->message_type(i)->field_count(); ++j)
        if (ItemType(*file->message_type(i)->field(j)).empty())
          return *error = "no structure can have " + file->message_type(i)->field(j)->full_name(), false;
    // `a/b.proto` gives `a/b.hpp` and `a/b.cpp`, the same path that the includes above use.
    Print(out, base + ".hpp", header);
    Print(out, base + ".cpp", source);
    return true;
  }
  // Claims no optional features, so protoc refuses files with proto3 `optional` fields.
  std::uint64_t GetSupportedFeatures() const override { return 0; }

 private:
  // Open hands over the stream, which must outlive the printer: the temporary printer returns its
  // unused buffer first, then the stream closes. PrintRaw copies the text as it is, so a `$` in a
  // comment does not start a variable.
  static void Print(compiler::GeneratorContext* out, const std::string& name, const std::string& text) {
    std::unique_ptr<io::ZeroCopyOutputStream> stream(out->Open(name));
    io::Printer(stream.get(), '$').PrintRaw(text);
  }

  // Like the macro ENUM, but with the names in the .cpp: half the client includes these headers.
  static std::string DeclareEnum(const EnumDescriptor& type) {
    // The fixed underlying type has the 32-bit range of .proto enums, so numbers without an
    // enumerator can be held too.
    std::string text = "\n" + CommentAbove(type, "") + "enum class " + type.name() + " : std::int32_t {";
    for (int i = 0; i < type.value_count(); ++i)
      text += "\n  " + type.value(i)->name() + " = " + std::to_string(type.value(i)->number()) + ",";
    return text + "\n};\nconst reflect::EnumNames& EnumNamesOf(" + type.name() + ");\n";
  }
  // Packs the enumerators into one string, as `A=0,B=1`.
  static std::string NamesOf(const EnumDescriptor& type) {
    std::string names;
    for (int i = 0; i < type.value_count(); ++i)
      names += (i ? "," : "") + type.value(i)->name() + "=" + std::to_string(type.value(i)->number());
    return "ENUM_NAMES(" + ToCppName(type.file()->package()) + ", " + type.name() + ", \"" + names + "\")\n";
  }

  static std::string DeclareStruct(const Descriptor& type) {
    std::string text = "\n" + CommentAbove(type, "") + "struct " + type.name() + " final : Message {\n";
    // Messages with their own number get two constants. Their fields 1 and 2 must be enums, of the
    // family and of the message, since the types of these fields supply the names; both enums need
    // an entry for the number looked up.
    if (auto id = OptionOf(type.options(), kSentAs)) {
      auto* family = type.FindFieldByNumber(1)->enum_type();
      auto* message = type.FindFieldByNumber(2)->enum_type();
      // Integer division gives the family: 1203 belongs to 12. By that rule 900 would belong to 9,
      // hence the exception.
      int number = *id == 900 ? 1 : *id / 100;  // the balance check is in the game's family
      text += "  static constexpr auto kFamily = " + family->name() +
              "::" + family->FindValueByNumber(number)->name() + ";\n";
      text += "  static constexpr auto kMessage = " + message->name() +
              "::" + message->FindValueByNumber(*id)->name() + ";\n";
    }
    // Members keep the order of the .proto file, while TableOf sorts by number. The two may differ
    // because the table finds members by offset.
    for (int i = 0; i < type.field_count(); ++i) {
      auto& field = *type.field(i);
      text += CommentAbove(field, "  ") + "  " + TypeOf(field) + " " + MemberName(field) +
              InitialValueOf(field) + ";" + CommentBehind(field) + "\n";
    }
    return text +
           "  static const MemberTable& Table();\n  const MemberTable& Members() const override;\n};\n";
  }

  static std::string TableOf(const Descriptor& type) {
    std::vector<const FieldDescriptor*> fields;
    for (int i = 0; i < type.field_count(); ++i) fields.push_back(type.field(i));
    // Field numbers are unique in a message, so the order is the same each time although std::sort
    // is not stable.
    std::sort(fields.begin(), fields.end(), [](auto* a, auto* b) { return a->number() < b->number(); });
    // The full name as one identifier: `a.B` gives `a_B`. The generated text uses it as the type
    // in decltype and offsetof, so MESSAGE has to make it name the struct.
    std::string id = Replaced(type.full_name(), ".", "_");
    std::string text =
        "MESSAGE(" + ToCppName(type.full_name()) + ", " + id + ", \"" + type.full_name() + "\"";
    for (auto* field : fields) {
      std::string member = id + "::" + MemberName(*field);
      text += ",\n        members::Make<decltype(" + member + ")>(\"" + field->name() + "\", offsetof(" + id +
              ", " + MemberName(*field) + "), " + std::to_string(field->number()) + ", Rule::" +
              (field->is_repeated()   ? "Repeated"
               : field->is_required() ? "Required"
                                      : "Optional") +
              (OptionOf(field->options(), kSecret) ? ", true" : "") + ")";
    }
    return text + ")\n";
  }
};

}  // namespace

// PluginMain reads protoc's request from standard input and answers on standard output, so the
// generator must not print there.
int main(int count, char** arguments) { return compiler::PluginMain(count, arguments, new Generator); }
