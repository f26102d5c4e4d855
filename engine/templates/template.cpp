/*
 * Turns the XML of a template into a tree of prototype nodes with their components. Builder walks
 * the elements: Fill sets up a node from one, and Place decides whether a child becomes a node, a
 * component of the present node, a repeated group or the content of a slot. Each piece placed has
 * a Scope with its own parameters, from which Text fills attribute values before they are read.
 * References to objects wait until the whole tree stands. An error while filling gets its position
 * in the files, and Build destroys the unfinished tree.
 */
#include "engine/templates/template.hpp"

#include <pugixml.hpp>

#include "engine/templates/expression.hpp"

namespace {

const bool isReader = Assets::AddReader<Template>([](const std::string& path, std::string bytes) {
  auto asset = std::make_shared<Template>(ReadTemplate(path, bytes));
  asset->root->templateOf = asset;
  return asset;
});

// A parsed file. Pieces are placed many times and parsed once.
struct Source : Asset {
  // Parses the member, since the parameter of the same name has been moved from. load_buffer works
  // on a copy, so `text` keeps its line breaks and offsets for At.
  Source(std::string text) : text(std::move(text)) {
    auto result = xml.load_buffer(this->text.data(), this->text.size(),
                                  pugi::parse_default | pugi::parse_ws_pcdata_single);
    if (!result) throw std::runtime_error(At(result.offset) + result.description());
  }
  std::string At(std::ptrdiff_t offset) const {
    auto end = text.begin() + std::clamp<std::ptrdiff_t>(offset, 0, static_cast<std::ptrdiff_t>(text.size()));
    return Format("line {0}: ", 1 + std::count(text.begin(), end, '\n'));
  }
  std::string text;
  pugi::xml_document xml;
};
const bool isSourceReader = Assets::AddReader<Source>(
    [](const std::string&, std::string bytes) { return std::make_shared<Source>(std::move(bytes)); });

using Parameters = std::map<std::string, std::string, std::less<>>;

// The context of a template or piece: its file, its parameters, the content for its `slot`.
struct Scope {
  explicit Scope(const Source* source) : source(source) {}
  const Source* source;
  Parameters parameters;
  Node* root = nullptr;
  const Scope* user = nullptr;  // scope of the `use` element that places this piece
  pugi::xml_node content;       // the `use` element
  // Set once a `slot` is met; otherwise Use adds the content to the end of the piece's object.
  bool hasSlot = false;
};

constexpr std::string_view kObjectAttributes[] = {"name", "at", "angles", "scale", "active", "layer", "tag"};
bool IsObjectAttribute(std::string_view name) {
  return std::find(std::begin(kObjectAttributes), std::end(kObjectAttributes), name) !=
         std::end(kObjectAttributes);
}

// A static inside a function exists from its first use, so other files can register classes while
// globals are still being initialized.
std::map<std::string, std::string, std::less<>>& ReplacementClasses() {
  static std::map<std::string, std::string, std::less<>> kinds;
  return kinds;
}

std::string (*textOf)(std::string name) = nullptr;

// Looks up a list of texts if it begins with @. With `yes` known as `Ja`, `@yes, no` becomes
// `Ja,no`; a name whose text is empty stays, with its @.
std::string ResolveTexts(std::string value) {
  if (!textOf || !value.starts_with('@')) return value;
  std::string all;
  for (auto name : Split(value, ',')) {
    name = Trim(name);
    std::string text = name.starts_with('@') ? textOf(std::string(name.substr(1))) : "";
    all += (all.empty() ? "" : ",") + (text.empty() ? std::string(name) : text);
  }
  return all;
}

class Builder {
 public:
  Node* Build(const Source& source, std::string_view path) {
    auto name = path.substr(path.find_last_of('/') + 1);
    top = Node::MakePrototype(std::string(name.substr(0, name.find('.'))));
    try {
      Scope& scope = scopes.emplace_back(&source);
      pugi::xml_node element = source.xml.document_element();
      if (element.name() == std::string_view("piece")) element = OpenPiece(element, scope, {});
      scope.root = top;
      RunWithPosition(scope, element, [&] { Fill(element, scope, top); });
      for (auto& reference : references) reference();
    } catch (...) {
      DestroyNow(top);
      throw;
    }
    return top;
  }

 private:
  struct PositionedError : std::runtime_error {
    using runtime_error::runtime_error;
  };
  // Errors collect their positions on the way: "line 12: UI/Shared/button.tmpl: line 3: there is no component
  // Lable".
  template <class F>
  static void RunWithPosition(const Scope& scope, pugi::xml_node element, F step) {
    try {
      step();
    } catch (const PositionedError&) {
      // Passed on unchanged, or each enclosing element would add its position too.
      throw;
    } catch (const std::exception& error) {
      throw PositionedError(PositionOf(scope, element) + error.what());
    }
  }
  // The outermost file comes first: the recursion goes up through the `use` elements, then each
  // level adds its piece's path and line.
  static std::string PositionOf(const Scope& scope, pugi::xml_node element) {
    std::string own = scope.source->At(element.offset_debug());
    return scope.user ? PositionOf(*scope.user, scope.content) + scope.source->path + ": " + own : own;
  }

  static std::string Text(const Scope& scope, std::string_view text) {
    if (text.find('{') == text.npos) return std::string(text);
    return FillPlaceholders(text, [&](std::string_view name) -> const std::string* {
      auto found = scope.parameters.find(name);
      return found == scope.parameters.end() ? nullptr : &found->second;
    });
  }

  // Adds the element's attributes, components and child objects.
  void Fill(pugi::xml_node element, Scope& scope, Node* node) {
    std::string_view tag = element.name();
    if (tag == "use") return Use(element, scope, node);
    SetObject(element, scope, node);
    if (tag != "object" && tag != "scene")
      AddComponent(element, scope, node, false);
    else
      for (auto attribute : element.attributes())
        if (!IsObjectAttribute(attribute.name()))
          throw std::runtime_error("an object has no " + std::string(attribute.name()));
    FillInside(element, scope, node);
  }

  void FillInside(pugi::xml_node element, Scope& scope, Node* node) {
    for (auto child : element.children()) {
      if (child.type() == pugi::node_pcdata && !Trim(child.value()).empty())
        RunWithPosition(scope, element, [&] {
          throw std::runtime_error("unexpected text " + std::string(Trim(child.value())));
        });
      if (child.type() != pugi::node_element) continue;
      RunWithPosition(scope, child, [&] { Place(child, scope, node); });
    }
  }

  void Place(pugi::xml_node child, Scope& scope, Node* node) {
    std::string_view tag = child.name();
    if (tag == "slot") {
      // The content is written in the user's file, so it is filled with the user's parameters, but
      // its nodes go below this one. In a file that no `use` places, the slot stays empty.
      scope.hasSlot = true;
      if (scope.user) FillInside(scope.content, const_cast<Scope&>(*scope.user), node);
    } else if (tag == "repeat") {
      int count = Number(child, scope, "count", 0), from = Number(child, scope, "from", 0);
      // A count of 3 from 2 gives `i` the values 2, 3 and 4. Restoring all parameters gives an
      // outer `repeat` its own `i` back.
      auto before = scope.parameters;
      for (int i = from; i < from + count; ++i) {
        scope.parameters["i"] = std::to_string(i);
        FillInside(child, scope, node);
      }
      scope.parameters = std::move(before);
    } else if (tag == "object" || tag == "use" || child.attribute("name")) {
      Fill(child, scope, new Node(tag == "object" ? "object" : std::string(tag), node));
    } else {
      // Without a name, the child adds to the present node, and its attributes are fields of the
      // component, even one called `scale` or `layer`.
      AddComponent(child, scope, node, true);
      if (child.first_child())
        throw std::runtime_error(std::string(tag) + " needs a name to hold other objects");
    }
  }

  static int Number(pugi::xml_node element, const Scope& scope, const char* attribute, int otherwise) {
    auto text = element.attribute(attribute);
    if (!text) return otherwise;
    auto number = ToNumber<int>(Text(scope, text.value()));
    if (!number || *number < 0 || *number > 10000)
      throw std::runtime_error(std::string(attribute) + " is no number");
    return *number;
  }

  void SetObject(pugi::xml_node element, const Scope& scope, Node* node) {
    for (auto attribute : element.attributes()) {
      std::string_view name = attribute.name();
      if (!IsObjectAttribute(name)) continue;
      std::string text = Text(scope, attribute.value());
      Vector3 vector{0};
      bool good = true;
      auto read = [&](auto& value) {
        good = reflect::ReadInto<std::remove_reference_t<decltype(value)>>(&value, text);
      };
      // For `active`, every text but `false` and the empty one turns the object on, even `0`.
      if (name == "name")
        node->name = text;
      else if (name == "tag")
        node->tag = text;
      else if (name == "layer")
        read(node->layer);
      else if (name == "active")
        node->SetActive(!text.empty() && text != "false");  // an empty parameter hides the object
      else if (name == "scale" && ToNumber<float>(text))
        node->SetLocalScale(Vector3(*ToNumber<float>(text)));
      else {
        if (name == "at" && Words(text).size() == 2) text += " 0";
        read(vector);
        if (name == "at")
          node->SetLocalPosition(vector);
        else if (name == "angles")
          node->SetLocalAngles(vector);
        else
          node->SetLocalScale(vector);
      }
      if (!good) throw std::runtime_error(Format("{0} cannot be \"{1}\"", name, text));
    }
  }

  void AddComponent(pugi::xml_node element, Scope& scope, Node* node, bool all) {
    // `as` wins over a registered replacement and is not itself replaced.
    auto ownKind = ReplacementClasses().find(element.name());
    std::string kind = ownKind == ReplacementClasses().end() ? element.name() : ownKind->second;
    if (auto derived = element.attribute("as")) kind = Text(scope, derived.value());
    Component* component = node->AddComponent(kind);
    auto& info = reflect::ClassInfo::Of(component);
    for (auto attribute : element.attributes()) {
      if (!all && IsObjectAttribute(attribute.name())) continue;
      if (attribute.name() == std::string_view("as")) continue;  // `as` names a derived class
      auto* field = info.FindField(attribute.name());
      if (!field) throw std::runtime_error(Format("{0} has no field {1}", element.name(), attribute.name()));
      SetField(*field, component, Text(scope, attribute.value()), scope, element);
    }
  }

  // Object fields are set only when Build runs the references. `text` is already filled in by
  // then, so a path written with `{i}` inside a `repeat` keeps its own number although the scope
  // has moved on. Assets and other values are set at once, and only the latter look up `@` texts.
  void SetField(const reflect::Field& field, Component* component, std::string text, Scope& scope,
                pugi::xml_node element) {
    const reflect::Type& type = *field.type;
    const reflect::Type* item = type.list ? type.list->item : nullptr;
    if (type.kind == reflect::Kind::Object || (item && item->kind == reflect::Kind::Object)) {
      // The referenced objects may come later in the file.
      references.push_back([=, this, &field, &scope] {
        RunWithPosition(scope, element, [&] {
          if (!item) return type.assign(field.In(component), Reference(type, component, text, scope));
          for (auto path : Split(text, ','))
            if (!Trim(path).empty())
              type.list->add(field.In(component), Reference(*item, component, Trim(path), scope));
        });
      });
    } else if (IsAsset(type)) {
      type.assign(field.In(component), LoadAsset(type, text));
    } else if (item && IsAsset(*item)) {
      for (auto path : Split(text, ','))
        if (!Trim(path).empty()) type.list->add(field.In(component), LoadAsset(*item, Trim(path)));
    } else if (!type.read || !type.read(field.In(component), ResolveTexts(text))) {
      throw std::runtime_error(Format("{0} cannot be \"{1}\"", field.name, text));
    }
  }

  static bool IsAsset(const reflect::Type& type) {
    return type.kind == reflect::Kind::Record && type.target && Assets::HasReader(*type.target);
  }
  static Value LoadAsset(const reflect::Type& type, std::string_view path) {
    // An empty path, such as one from an empty parameter, gives an empty value rather than an
    // error.
    if (path.empty()) return {};
    auto asset = Assets::Find(path, *type.target);
    if (!asset) throw std::runtime_error("there is no asset " + std::string(path));
    return reflect::FromBox(&type, asset);
  }

  // A path starts at the component's node, with `/` at the root object of the file it is written
  // in, and with `//` at the top of the whole template. For `../list/item`, the loop goes to the
  // parent and cuts three characters, then Find looks for `list/item` from there. A null node on
  // the way throws. The result is the node itself if the type fits, else its first component that
  // does.
  Value Reference(const reflect::Type& type, Component* component, std::string_view path,
                  const Scope& scope) {
    if (path.empty()) return {};
    const std::string whole(path);
    Node* node = component->node;
    if (path.starts_with("//"))
      node = top, path.remove_prefix(2);
    else if (path.starts_with('/'))
      node = scope.root, path.remove_prefix(1);
    while (node && path.starts_with(".."))
      node = node->Parent(), path.remove_prefix(path.starts_with("../") ? 3 : 2);
    if (node && !path.empty() && path != ".") node = node->Find(path);
    if (!node) throw std::runtime_error("there is no object " + whole);
    if (type.cast(node)) return reflect::FromObject(node);
    for (auto* candidate : node->Components())
      if (type.cast(candidate)) return reflect::FromObject(candidate);
    throw std::runtime_error(Format("{0} has no {1}", whole, reflect::ScriptName(*type.target)));
  }

  // Returns the piece's object. Sets its parameters to those `given`, else to their defaults.
  static pugi::xml_node OpenPiece(pugi::xml_node piece, Scope& scope, const Parameters& given) {
    // First all defaults are copied as written, then given values replace them, then the remaining
    // defaults are calculated in their order. With width 100 and half `{width / 2}`, a given width
    // of 60 makes half 30. A default must come after the calculated ones it uses, or it meets
    // their unfilled text.
    for (auto parameter : piece.attributes()) scope.parameters[parameter.name()] = parameter.value();
    for (auto& [name, value] : given)
      if (scope.parameters.count(name)) scope.parameters[name] = value;
    // Defaults may be calculated from the other parameters.
    for (auto parameter : piece.attributes())
      if (!given.count(parameter.name())) scope.parameters[parameter.name()] = Text(scope, parameter.value());
    pugi::xml_node object =
        piece.find_child([](pugi::xml_node child) { return child.type() == pugi::node_element; });
    if (!object) throw std::runtime_error("the piece is empty");
    return object;
  }

  // The first component with such a field gets the value. `scope` is the user's, so references
  // count from the file with the `use`.
  void SetAnyField(Node* node, const std::string& name, const std::string& value, Scope& scope,
                   pugi::xml_node element) {
    for (auto* component : node->Components())
      if (auto* field = reflect::ClassInfo::Of(component).FindField(name))
        return SetField(*field, component, value, scope, element);
    throw std::runtime_error("the piece has no parameter " + name);
  }

  void Use(pugi::xml_node element, Scope& scope, Node* node) {
    std::string name = Text(scope, element.attribute("piece").value());
    if (name.empty()) throw std::runtime_error("use needs a piece");
    std::string path = (name.find('/') == name.npos ? "UI/Shared/" + name : name) + ".tmpl";
    auto source = Assets::Find<Source>(path);
    if (!source) throw std::runtime_error("there is no piece " + name);
    // Stops a piece that contains itself, directly or through others, before the stack runs out.
    if (++depth > 20) throw std::runtime_error("pieces use each other without end");
    sources.push_back(source);

    Scope& inside = scopes.emplace_back(source.get());
    inside.user = &scope;
    inside.content = element;
    inside.root = node;
    Parameters given;
    for (auto attribute : element.attributes())
      if (attribute.name() != std::string_view("piece") && !IsObjectAttribute(attribute.name()))
        given[attribute.name()] = Text(scope, attribute.value());
    pugi::xml_node object = source->xml.document_element();
    if (object.name() == std::string_view("piece")) object = OpenPiece(object, inside, given);
    RunWithPosition(inside, object, [&] { Fill(object, inside, node); });
    // Comes after Fill, so that the name, position and the like given at the `use` win over the
    // piece's own.
    SetObject(element, scope, node);
    // Other attributes are fields of the piece's own object.
    for (auto& [name, value] : given)
      if (!inside.parameters.count(name)) SetAnyField(node, name, value, scope, element);
    // Known only after Fill, which runs into the slot if there is one.
    if (!inside.hasSlot) FillInside(element, scope, node);
    --depth;
  }

  Node* top = nullptr;
  int depth = 0;
  // A deque, since its elements stay in place when others are added, and scopes and references
  // point to them.
  std::deque<Scope> scopes;  // kept until references are resolved
  // Keeps the parsed files alive: scopes and their XML nodes only point into them.
  std::vector<std::shared_ptr<Source>> sources;
  std::vector<std::function<void()>> references;
};

}  // namespace

// Affects only templates read afterwards. Returns false if it replaced an earlier entry; the new
// one counts all the same.
bool Template::ReplaceComponent(std::string component, std::string ownKind) {
  return ReplacementClasses().insert_or_assign(std::move(component), std::move(ownKind)).second;
}

bool Template::SetTextLookup(std::string (*lookUp)(std::string name)) { return (textOf = lookUp); }

Template::~Template() { DestroyNow(root); }

// `source` outlives the Builder, whose scopes point to it. Errors give only the line in this file,
// since PositionOf adds a path just for pieces.
Node* ReadTemplate(std::string_view path, std::string_view xml) {
  Source source{std::string(xml)};
  return Builder().Build(source, path);
}
