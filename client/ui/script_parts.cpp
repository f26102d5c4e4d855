// self:Part('Label', 'Page/Title') in scripts: finds a component in a window, cell or node. Logs an error if
// missing.
#include "client/ui/child_window.hpp"
#include "client/ui/ui_window.hpp"

namespace {

// Parts::Find treats its owners alike through the overloads of NameOf and ChildOf. A new kind of
// owner needs both, and a pointer at the end like the others.
std::string NameOf(const UIWindow& window) { return window.Name(); }
std::string NameOf(const ChildWindow& cell) { return cell.m_Root->name; }
std::string NameOf(const Node& node) { return node.Path(); }

Node* ChildOf(UIWindow& window, const std::string& path) { return window.FindChild(path); }
Node* ChildOf(ChildWindow& cell, const std::string& path) { return cell.FindChild(path); }
Node* ChildOf(const Node& node, const std::string& path) { return node.Find(path); }

template <class Owner>
struct Parts {
  static Component* Find(Owner& owner, const std::string& kind, const std::string& path) {
    Node* child = ChildOf(owner, path);
    Component* part = child ? child->GetComponent(kind) : nullptr;
    // Tells the two failures apart: the log names the component kind if the child exists, else
    // "child".
    if (!part) Miss(child ? kind : "child", path, NameOf(owner));
    return part;
  }
  using Types = reflect::BoundCall<Component*, Owner, std::string, std::string>;
  static void Call(Object* owner, void** arguments, void* result) {
    // The cast relies on `method` being registered under the typeid of this same Owner.
    auto find = [owner](auto&& kind, auto&& path) { return Find(*static_cast<Owner*>(owner), kind, path); };
    Types::Run(find, arguments, result);
  }
  static constinit inline reflect::Method method{&typeid(Owner), "Part", Types::types, &Call, 2,
                                                 false,          false,  true};
};

// Naming `method` here is what instantiates Parts for an owner type; a type without such a line
// gets no Part.
REFLECT_KEEP("scripted_methods") reflect::Method* const ofWindows = &Parts<UIWindow>::method;
REFLECT_KEEP("scripted_methods") reflect::Method* const ofCells = &Parts<ChildWindow>::method;
REFLECT_KEEP("scripted_methods") reflect::Method* const ofNodes = &Parts<Node>::method;

}  // namespace
