#pragma once
// Windows, cells, effects and scenes are written as XML: an element for an object, its components and
// children inside it, fields as attributes.
//
//   <object name="LobbyWindow">
//     <LobbyWindow start="Start" rooms="List/Rooms"/>
//     <Sprite name="Back" at="0 200" width="400" sprite="row"/>
//     <use piece="button" name="Start" at="0 -200" text="@412"/>
//   </object>
//
// A component with a name is a child object that carries it. Attributes of an object are name, at, angles,
// scale, active, layer and tag; all others are fields of its component. References go by path, from the
// object that holds them: ".." goes up, "/" starts at the file's own object, "//" at the whole template's.
//
// `use` places a shared piece, "UI/Shared/button.tmpl" here, or any path that holds a "/". What stands inside
// `use` is added to the piece's object, or where the piece says <slot/>. A piece names its parameters with
// their defaults; other attributes of `use` are fields of its object (left="24", color="#ff0000"):
//
//   <piece text="" width="160">
//     <Sprite name="Button" width="{width}" height="60">
//       <Label name="Label" text="{text}" width="{width - 16}"/>
//     </Sprite>
//   </piece>
//
// Words for the player are named, not written: text="@412", or items="@124,@125" for several.
//
// <repeat count="6"> writes its content again with {i} from 0, or from `from`.
#include <memory>
#include <string>
#include <string_view>

#include "engine/assets/assets.hpp"
#include "engine/objects/node.hpp"

class Template : public Asset {
 public:
  explicit Template(Node* root) : root(root) {}
  ~Template() override;

  // A living copy, placed and named as Node::Copy says. It keeps the template for as long as it lives.
  Node* Instantiate(Node* parent = nullptr) const { return root->Copy(parent); }

  // What stands above the engine may give its own kind of a component to all templates that name the engine's
  // one.
  static bool StandsFor(std::string component, std::string ownKind);

  // Who knows the texts behind "@". Without an answer, the name stays.
  static bool TakesTextsFrom(std::string (*lookUp)(std::string name));

  Node* const root;  // a prototype: it lives in no scene
};

// The tree of a template or scene, as a prototype that the caller owns. Whatever is wrong with the file is an
// error that names the place.
Node* ReadTemplate(std::string_view path, std::string_view xml);
