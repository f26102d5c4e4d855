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
// scale, active, layer and tag; `as` names a derived class of its component, and all others are its fields.
// References go by path, from the component's object: ".." goes up, "/" starts at the file's own object, "//"
// at the whole template's.
//
// `use` places a shared piece, "UI/Shared/button.tmpl" here, or any path that holds a "/". Elements inside
// `use` are added to the piece's object, or at its <slot/>. A piece names its parameters with their defaults;
// other attributes of `use` are fields of its object (left="24", color="#ff0000"):
//
//   <piece text="" width="160">
//     <Sprite name="Button" width="{width}" height="60">
//       <Label name="Label" text="{text}" width="{width - 16}"/>
//     </Sprite>
//   </piece>
//
// Texts for the player are given by name: text="@412", or items="@124,@125" for several.
//
// <repeat count="6"> repeats its content with {i} from 0, or from `from`.
#include <memory>
#include <string>
#include <string_view>

#include "engine/assets/assets.hpp"
#include "engine/objects/node.hpp"

class Template : public Asset {
 public:
  explicit Template(Node* root) : root(root) {}
  ~Template() override;

  // Creates a live copy, with parent and name as in Node::Copy. It keeps the template loaded.
  Node* Instantiate(Node* parent = nullptr) const { return root->Copy(parent); }

  // Makes all templates that name `component` use the game's own class `ownKind` instead.
  static bool ReplaceComponent(std::string component, std::string ownKind);

  // Sets the lookup of "@" texts. If it returns "", the name stays.
  static bool SetTextLookup(std::string (*lookUp)(std::string name));

  Node* const root;  // a prototype: it lives in no scene
};

// Reads a template or scene as a prototype that the caller owns. Errors in the file throw, with the line.
Node* ReadTemplate(std::string_view path, std::string_view xml);
