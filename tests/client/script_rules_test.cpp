// Tests what scripts may rely on in every class of the client.
#include "client/config/data_manager.hpp"
#include "client/core/local_texture_cache.hpp"
#include "client/core/lua_behaviour.hpp"
#include "client/core/prefab_manager.hpp"
#include "client/model/media/media_upload.hpp"
#include "client/model/player/role_data.hpp"
#include "client/net/ears.hpp"
#include "client/pieces/item_cell.hpp"
#include "client/pieces/player_row.hpp"
#include "client/pieces/prices.hpp"
#include "client/ui/boxes/popups.hpp"
#include "client/ui/widgets/my_ui_label.hpp"
#include "tests/client/ui/stage.hpp"

using reflect::ClassInfo;
using reflect::Kind;

namespace {

// Restores static values that the tests change, so that later tests find them unchanged.
struct StaticValuesKeeper {
  // Keeps the shared fields that are neither constant nor of a kind beyond Text. The comparison
  // relies on the order of Kind, where the simple kinds stand between None and Text.
  StaticValuesKeeper() {
    for (auto* info : ClassInfo::All())
      for (auto* field : info->fields)
        if (const Kind kind = field->type->kind;
            field->shared && !field->constant && kind > Kind::None && kind <= Kind::Text)
          kept.emplace_back(field, field->type->load(field->shared));
  }
  ~StaticValuesKeeper() {
    for (auto& [field, value] : kept) field->type->assign(field->shared, value);
  }
  std::vector<std::pair<const reflect::Field*, Value>> kept;
};

// Runs tests on a stage without a signed-in player. As a member, `shared` is built after Stage and
// destroyed before it, so the values are put back while the stage still exists.
struct ScriptRules : Stage {
  static void RunScript(const std::string& source) { Script::Run(source, "test"); }
  StaticValuesKeeper shared;
};

// Returns an object of the class to call methods on, if possible.
Value ObjectToTry(const ClassInfo& info) {
  // A class with a single instance is tried on that instance. Otherwise a new object is made, and
  // the result is none for records and for classes that cannot be created.
  if (Object* one = info.instance ? info.instance() : nullptr) return one;
  Value made = info.create && info.isObject ? info.create() : Value();
  // A component needs a node to work on. The name "tried" tells DestroyTried later that this node
  // was made here and may go.
  if (made.Is<Component*>()) Node::MakePrototype("tried")->Attach(made.To<Component*>());
  return made;
}

// Removes what ObjectToTry made: a component together with its node, other objects alone. Single
// instances stay, since the game goes on using them, and nodes are left out as well.
void DestroyTried(const ClassInfo& info, const Value& object) {
  if (object.Is<Component*>() && object.To<Component*>()->node->name == "tried")
    DestroyNow(object.To<Component*>()->node);
  else if (!info.instance && object.Is<Object*>() && !object.Is<Node*>())
    DestroyNow(object.To<Object*>());
}

// Returns nil for each object or record argument; with `onlyWhereAllowed`, a node where the method needs one.
std::vector<Value> NilArguments(const reflect::Method& method, bool onlyWhereAllowed) {
  std::vector<Value> arguments(method.count);
  for (std::size_t i = 0; i < method.count; ++i) {
    // The first entry of `types` is the result, so argument i has its type at i + 1.
    const reflect::Type& type = *method.types[i + 1];
    // Numbers cannot be nil, so they get 0 and the call tests only the objects and records.
    if (type.kind == Kind::Int || type.kind == Kind::Float) arguments[i] = 0;
    if (onlyWhereAllowed && method.IsRequired(i) && type.target && *type.target == typeid(Node))
      arguments[i] = new Node;
  }
  return arguments;
}

// Returns an empty record, as a script creates it, or a list with one such record.
Value EmptyRecord(const reflect::Type& type) {
  // For a list, the type of its items decides whether a record can be made.
  const reflect::Type& each = type.list && type.list->item ? *type.list->item : type;
  auto* info = each.target && each.kind == Kind::Record ? ClassInfo::Find(*each.target) : nullptr;
  if (!info || !info->create) return {};
  // The record is built by Lua code, for example `return { Qm.PacketRecord() }` for a list of
  // them, so it takes the same way as in a real script.
  return Script::Run("return " + (type.list ? "{ " + info->name + "() }" : info->name + "()"), "test");
}

// Fills the window's fields with empty records.
void FillWithEmptyRecords(UIWindow* window) {
  // The caller must first define the Lua function `put`. It catches errors, so a field that
  // refuses the record keeps its value and the next one is tried.
  auto put = Script::Global("put").To<std::shared_ptr<ScriptFunction>>();
  ClassInfo::Of(window).EachField([&](const reflect::Field& field) {
    if (const Value record = EmptyRecord(*field.type); !record.IsNone())
      (*put)(window, std::string(field.name), record);
  });
}

// Unlike NilArguments, this gives records and lists real but empty values. What fits no case stays
// nil, such as objects other than nodes.
std::vector<Value> EmptyArguments(const reflect::Method& method) {
  std::vector<Value> arguments(method.count);
  for (std::size_t i = 0; i < method.count; ++i) {
    const reflect::Type& type = *method.types[i + 1];
    auto* info = type.target ? ClassInfo::Find(*type.target) : nullptr;
    arguments[i] = EmptyRecord(type);
    if (type.kind == Kind::Int || type.kind == Kind::Float) arguments[i] = 0;
    if (type.kind == Kind::Bytes) arguments[i] = Bytes();
    // Types are compared by address, as there is one description for Args. Three zeros stand for
    // whatever the receiver expects.
    if (&type == &reflect::TypeOf<Args>::type) arguments[i] = Args{0, 0, 0};
    if (info && type.kind == Kind::Object && *type.target == typeid(Node)) arguments[i] = new Node;
  }
  return arguments;
}

}  // namespace

// Tries methods with at least one object or record parameter in two ways. Those that do not accept
// nil must throw, and the others may do anything except crash.
TEST_F(ScriptRules, TheGameSurvivesNilForEveryObjectAndRecord) {
  // Expected errors for empty template and picture names, item 0, and an invalid reply.
  ExpectErrors("there is no", "has no picture", "The item : 0 is null", "pares json fail");
  int refused = 0, taken = 0;
  for (auto* info : ClassInfo::All())
    for (auto& [name, overloads] : info->methods)
      for (auto* method : overloads) {
        auto objects = std::span(method->types + 1, method->count);
        // Parameters that the method only fills do not count, because nil is no input there.
        if (std::ranges::none_of(objects, [](auto* type) { return type->target && !type->out; })) continue;
        SCOPED_TRACE(info->name + "." + std::string(name));
        if (!method->mayBeNone) {
          // No object is passed either, so the call has to be refused before it reaches the
          // method's body.
          EXPECT_ANY_THROW(method->Call(nullptr, NilArguments(*method, false).data(), method->count));
          ++refused;
          continue;
        }
        Value self = method->isStatic            ? Value()
                     : *info->id == typeid(Node) ? Value(new Node)
                                                 : ObjectToTry(*info);
        if (!method->isStatic && self.IsNone()) continue;
        try {
          method->Call(reflect::ToObject(self), NilArguments(*method, true).data(), method->count);
          // Reached only if the call returned normally, so `taken` leaves out the methods that
          // threw.
          ++taken;
        } catch (const std::exception&) {  // exceptions are allowed, crashes are not
        }
        DestroyTried(*info, self);
      }
  // The lower limits make sure that the loops really found methods of both sorts.
  EXPECT_GT(refused, 100);
  EXPECT_GT(taken, 10);
}

TEST_F(ScriptRules, TheGameSurvivesNilAndADeadObjectInEachField) {
  // `gone` remains in Lua as a reference to a destroyed node. `empty` reports only whether nil was
  // refused; the write of the dead object may succeed or fail.
  RunScript(R"(local gone = PrefabManager.CreateEmptyObject('gone', Vector3(0, 0, 0))
        destroy(gone)
        function empty(object, field)
          local isRefused = not pcall(function() object[field] = nil end)
          pcall(function() object[field] = gone end)
          return isRefused
        end)");
  auto empty = Script::Global("empty").To<std::shared_ptr<ScriptFunction>>();
  int refused = 0, emptied = 0;
  for (auto* info : ClassInfo::All()) {
    SCOPED_TRACE(info->name);
    Value object = ObjectToTry(*info);
    // ObjectToTry makes no records, but their fields are to be tested too.
    if (object.IsNone() && info->create) object = info->create();
    if (object.IsNone()) continue;
    info->EachField([&](const reflect::Field& field) {
      if (field.type->IsReference())
        ++((*empty)(object, std::string(field.name)).To<bool>() ? refused : emptied);
    });
    // One frame lets a component run with its emptied fields before it is destroyed.
    Frames(1);
    DestroyTried(*info, object);
  }
  EXPECT_GT(refused, 100);
  EXPECT_GT(emptied, 100) << "those that held nothing, and those that may";
}

// Reads each field and property twice, and writes the value back. Fields also get a new object.
TEST_F(ScriptRules, FieldsReadEqualValuesTwiceAndAcceptThemBack) {
  ExpectErrors("");  // allows any error: setters may lack their template
  // An empty text means no complaint. Unreadable values, nil, functions and callbacks are passed
  // over, and so is NaN, which does not equal itself. When writing, only the error 'wrong type'
  // counts, since a setter may fail for other reasons on a bare object.
  RunScript(R"(function complaint(object, name, class)
          local known, value = pcall(function() return object[name] end)
          if not known or value == nil or value ~= value or type(value) == 'function' or tostring(value):find 'Callback' then return '' end
          if object[name] ~= value then return 'does not equal itself' end
          local passed, why = pcall(function() object[name] = value end)
          if not passed and why:find 'wrong type' and not why:find 'Callback' then return why end
          passed, why = pcall(function() if class then object[name] = class() end end)
          return not passed and why:find 'wrong type' and why or ''
        end)");
  auto complaint = Script::Global("complaint").To<std::shared_ptr<ScriptFunction>>();
  int tried = 0;
  for (auto* info : ClassInfo::All()) {
    Value object = ObjectToTry(*info);
    if (object.IsNone() && info->create) object = info->create();
    if (object.IsNone()) continue;
    auto check = [&](const std::string& name, const ClassInfo* made) {
      ++tried;
      // Passes the Lua class of the field's type, so that `complaint` can create a second object
      // and assign it.
      const Value class_ = made && made->create ? Script::Run("return " + made->name, "test") : Value();
      EXPECT_EQ((*complaint)(object, name, class_).To<std::string>(), "") << info->name << "." << name;
    };
    info->EachField([&](const reflect::Field& field) {
      if (!field.constant)
        check(field.name, field.type->target ? ClassInfo::Find(*field.type->target) : nullptr);
    });
    // A setter with one parameter appears to scripts as a property: SetText is checked as `text`,
    // made from the lowered fourth letter and the rest.
    for (auto& [name, forms] : info->methods)
      if (name.starts_with("Set") && name.size() > 3 && forms.front()->count == 1)
        check(std::string(1, static_cast<char>(std::tolower(name[3]))) + std::string(name.substr(4)),
              nullptr);
    Frames(1);
    DestroyTried(*info, object);
  }
  EXPECT_GT(tried, 5000);
}

// Calls the methods without a player, with empty arguments, and with missing and empty records.
TEST_F(ScriptRules, TheGameSurvivesEachMethodOfEachWindow) {
  ExpectErrors("");  // allows any error: most windows log missing parts
  std::vector<std::string> names;
  for (auto [key, row] : DataManager::Instance()._windowConfigDatas->GetUnits())
    names.push_back(row->winName);
  // Scene changes do nothing here, so that no tried method leaves the scene in the middle of the
  // loop. FillWithEmptyRecords needs `put`.
  RunScript(R"(function SceneManager:ChangeScene() end
        function Qm.UIManager.ReturnOpenWindow() end  -- those that fail to open stay, and are tried as well
        function put(object, field, value) pcall(function() object[field] = value end) end)");
  int calls = 0;
  for (auto& name : names) {
    RunGuarded(name, [&] { Qm::UIManager::OpenWindow(name); });
    // The Ref becomes empty when the window is destroyed. A tried method may close its own window,
    // so this is checked again before each call.
    const Ref<UIWindow> window = Qm::UIManager::GetWindow(name);
    if (!window) continue;
    // Follows the bases upwards from the actual class, so that inherited methods are called on
    // this window too.
    for (auto* info = &ClassInfo::Of(window.get()); info; info = info->base)
      for (auto& [method, overloads] : info->methods) {
        SCOPED_TRACE(name + ": " + std::string(method));
        for (auto* each : overloads)
          for (const bool isFilled : {false, true})
            if (window && method != "Destroy")
              RunGuarded(name, [&] {
                ++calls;
                // The second call of a form comes after the fields are filled, so code behind a
                // check for nil is reached as well.
                if (isFilled) FillWithEmptyRecords(window.get());
                each->Call(window.get(), EmptyArguments(*each).data(), each->count);
              });
      }
    Frames(1);
    RunGuarded(name, [&] { Qm::UIManager::CloseWindow(name, true); });
  }
  EXPECT_GT(calls, 1000);
}

// Scripts may keep a widget, or its handlers, for longer than its window.
TEST_F(ScriptRules, TheGameSurvivesTapsOnWidgetsOfClosedWindows) {
  ExpectErrors("");  // allows any error: most windows log missing parts
  RunScript("function SceneManager:ChangeScene() end function Qm.UIManager.ReturnOpenWindow() end");
  std::size_t kept = 0;
  for (auto [key, row] : DataManager::Instance()._windowConfigDatas->GetUnits()) {
    SCOPED_TRACE(row->winName);
    RunGuarded(row->winName, [&] { Qm::UIManager::OpenWindow(row->winName); });
    const Ref<UIWindow> window = Qm::UIManager::GetWindow(row->winName);
    Frames(1);
    if (!window || !window->Root) continue;
    std::vector<std::function<void()>> taps;
    auto keep = [&](auto handlers, auto... arguments) {
      // The lambda copies the handlers and arguments, so they outlive the widget. Widgets without
      // handlers are left out and do not raise the count.
      if (handlers.size()) taps.push_back([=] { handlers.Run("a late tap", arguments...); });
    };
    window->Root->Visit([&](const Node& node) {
      if (auto button = node.Get<Button>()) keep(button->onClick);
      if (auto toggle = node.Get<Toggle>()) keep(toggle->onChange);
      if (auto field = node.Get<InputField>()) keep(field->onChange), keep(field->onSubmit);
      if (auto bar = node.Get<ProgressBar>()) keep(bar->onChange);
      if (auto listener = node.Get<Listener>()) keep(listener->onClick, nullptr);
    });
    RunGuarded(row->winName, [&] { Qm::UIManager::CloseWindow(row->winName, true); });
    // The window gets a frame to disappear. If it still exists afterwards, its taps would prove
    // nothing and are skipped.
    Frames(1);
    if (window) continue;
    kept += taps.size();
    // The taps run only now, when the handlers' window is gone.
    for (auto& tap : taps) tap();
  }
  EXPECT_GT(kept, 300u);
}

// Creates objects as scripts do: components without their template, empty records, windows that never open.
TEST_F(ScriptRules, TheGameSurvivesEachMethodOfObjectsMadeByScripts) {
  ExpectErrors("");  // allows any error: most objects log missing parts
  RunScript("function SceneManager:ChangeScene() end");
  int calls = 0;
  for (auto* info : ClassInfo::All()) {
    if (!info->isObject) continue;
    for (auto& [name, overloads] : info->methods)
      for (auto* method : overloads) {
        if (method->isStatic) continue;
        SCOPED_TRACE(info->name + "." + std::string(name));
        // Each call gets a fresh object unless the class has a single instance, so that one method
        // does not spoil the state for the next.
        const Value object = ObjectToTry(*info);
        // If no object can be made, the other forms of this method cannot be tried either.
        if (object.IsNone()) break;
        RunGuarded(name, [&] {
          ++calls;
          method->Call(reflect::ToObject(object), EmptyArguments(*method).data(), method->count);
        });
        DestroyTried(*info, object);
      }
    Frames(1);
  }
  EXPECT_GT(calls, 3000);
}

TEST_F(ScriptRules, ScriptObjectsReceiveLifecycleCallsOfTheirComponent) {
  RunScript(R"(Lantern, told = class(), ''
        for _, step in ipairs { 'Wake', 'OnEnable', 'Start', 'Update', 'OnDisable', 'OnDestroy', 'Flicker' } do
          Lantern[step] = function() told = told .. step .. ' ' end
        end)");
  auto* lantern = new LuaBehaviour;
  // The class is named before the component is attached, so that its first calls already reach the
  // script object.
  lantern->luaClass = "Lantern";
  (new Node)->Attach(lantern);
  Frames(2);
  lantern->SetEnabled(false);
  // The component is disabled at this point. Flicker must still run, while Update must not.
  lantern->CallLater("Flicker", 0);
  Frames(2);
  lantern->SetEnabled(true);
  DestroyNow(lantern);
  // The first two frames give Start once and Update twice. Disabling adds OnDisable, and the next
  // two frames add only Flicker. Enabling again gives OnEnable without a second Start, and
  // destroying follows without a frame in between, so no further Update comes before OnDisable and
  // OnDestroy.
  EXPECT_EQ(Script::Global("told").To<std::string>(),
            "Wake OnEnable Start Update Update OnDisable Flicker OnEnable OnDisable OnDestroy ");
}

// Here the component exists before it has a class. The calls due must be made up for in the usual
// order, and one frame must yield each of them exactly once.
TEST_F(ScriptRules, AScriptClassMayBeNamedAfterAddingTheComponent) {
  RunScript(R"(Lantern, told = class(), ''
        for _, step in ipairs { 'Wake', 'OnEnable', 'Start', 'Update' } do
          Lantern[step] = function() told = told .. step .. ' ' end
        end
        PrefabManager.CreateEmptyObject('lantern', Vector3(0, 0, 0)):AddComponent 'LuaBehaviour'.luaClass = 'Lantern')");
  Frames(1);
  EXPECT_EQ(Script::Global("told").To<std::string>(), "Wake OnEnable Start Update ");
}

// The script object of the copy must point to the copied component. If both shared one object, the
// second name would not be "first(Clone)".
TEST_F(ScriptRules, ACopiedComponentGetsAScriptObjectOfItsOwn) {
  RunScript(R"(Lantern, woken = class(), ''
        function Lantern:Wake() woken = woken .. self.component.node.name .. ' ' end
        first = PrefabManager.CreateEmptyObject('first', Vector3(0, 0, 0))
        first:AddComponent 'LuaBehaviour'.luaClass = 'Lantern')");
  Frames(1);
  RunScript("first:Copy()");
  Frames(1);
  EXPECT_EQ(Script::Global("woken").To<std::string>(), "first first(Clone) ");
}

// Methods may wait when they are started as a routine by name, called later by name, or reached
// through `body`, which returns the function that the latest one replaced.
TEST_F(ScriptRules, WhateverIsStartedByNameMayWait) {
  RunScript(R"(Lantern, told = class(), ''
        function Lantern:Blink() wait(0.1) told = told .. 'blinks ' end
        function Lantern:Shine() body(Lantern, 'Blink')(self) told = told .. 'shines ' end
        function DanceResultWindow:animation() wait(0.1) told = told .. 'older ' end
        function DanceResultWindow:animation() wait(body(DanceResultWindow, 'animation')(self)) told = told .. 'newer ' end
        local lantern = PrefabManager.CreateEmptyObject('lantern', Vector3(0, 0, 0)):AddComponent 'LuaBehaviour'
        lantern.luaClass = 'Lantern'
        Game.Instance:StartRoutine(function()
          wait()
          lantern:StartRoutine 'Blink'
          wait(0.2)
          lantern:CallLater('Shine', 0, 0)
          wait(0.3)
          wait(DanceResultWindow():animation())
          told = told .. 'done'
        end))");
  // The frames must cover waits of at least 0.2, 0.3 and 0.1 seconds. Blink tells once as a
  // routine and once inside Shine, and the newer animation waits for the older one before it
  // tells.
  Frames(60);
  EXPECT_EQ(Script::Global("told").To<std::string>(), "blinks blinks shines older newer done");
}

TEST_F(ScriptRules, MisspeltEventsAndMessagesAreReportedAtTheirLine) {
  // Each pair holds a line with a misspelt or missing name and the expected message. For
  // AskServerOnce the request ends in Req, but the complaint concerns the reply, whose name ends
  // in Res.
  const std::pair<const char*, const char*> cases[] = {
      {"Raise(MsgHandle.MH_Chta, MsgAction.MA_Refresh)", "MsgHandle has no such name"},
      {"Ears():Listen(MsgHandle.MH_Chat, MsgAction.MA_Refrsh, print)", "MsgAction has no such name"},
      {"setmetatable({}, WindowScript):Listen('CS_PacketItmEquipRes', print)",
       "there is no message CS_PacketItmEquipRes"},
      {"setmetatable({}, WindowScript):Listen('CS_PacketItemEquipRes', WindowScript.OnAnswr)",
       "there is no function to call"},
      {"AskServerOnce('CS_PacketCDkeyExchangeReq', {}, print)",
       "there is no message CS_PacketCDkeyExchangeRes"},
      {"AskServer('CS_PacketItemEquipReq', { itmcode = 5 })",
       "Qm.CS_PacketItemEquipReq has no field itmcode"}};
  // The source stands on the second line of the chunk, so "test:2:" shows that the error points to
  // the script's own line rather than into a library function.
  for (auto [source, why] : cases)
    EXPECT_EQ(Script::Run(Format("return select(2, pcall(function()\n {0}\n end))", source), "test").Text(),
              std::string("test:2: ") + why);
}

// CountDown sits on a node with a LuaBehaviour, and PopupMenuWindow derives from UIWindow. If a
// replacement leaked to a neighbour or to the base, its word would appear too often.
TEST_F(ScriptRules, ReplacedLifecycleMethodsAffectOnlyTheirClass) {
  RunScript(R"(told = ''
        function CountDown:Wake() told = told .. 'woken ' body(CountDown, 'Wake')(self) end
        function CountDown:Update() told = told .. 'updated ' end
        local node = PrefabManager.CreateEmptyObject('a', Vector3(0, 0, 0))
        node:AddComponent 'CountDown' node:AddComponent 'LuaBehaviour'
        function PopupMenuWindow:OnDestroy() told = told .. 'gone' end)");
  // Two frames give one "woken", told before the client's own Wake, and two "updated".
  Frames(2);
  UIWindow().OnDestroy();
  PopupMenuWindow().OnDestroy();
  EXPECT_EQ(Script::Global("told").To<std::string>(), "woken updated updated gone");
}

// A script may leave out the client's own OnDisable, or destroy the node once more while it is
// being destroyed. In both cases the panel must drop the label, or it would keep drawing something
// that is gone.
TEST_F(ScriptRules, DestroyedLabelsAreNotDrawnWhateverAScriptDoes) {
  ExpectErrors("is gone");
  auto* panel = (new Node("panel", World::Find("NormalUI/Camera")))->Add<Panel>();
  for (const char* body : {"", "destroy(self.node) body(Label, 'OnDisable')(self)"}) {
    RunScript(Format("function Label:OnDisable() {0} end", body));
    Node* label = new Node("label", panel->node);
    label->Add<Label>()->SetText("here");
    Frames(1);
    // Shows that the label was registered, without which the check for an empty list would mean
    // nothing.
    EXPECT_EQ(panel->Widgets().size(), 1u);
    DestroyNow(label);
    EXPECT_TRUE(panel->Widgets().empty()) << body;
    Frames(1);
  }
}

TEST_F(ScriptRules, AWindowDestroysItsNodesEvenIfAScriptReplacedItsRoot) {
  ExpectErrors("ChooseServerWindow");
  Qm::UIManager::OpenWindow("ChooseServerWindow");
  // Takes hold of the original root before the script puts another node in its place and destroys
  // that one.
  const Ref<Node> root = Qm::UIManager::GetWindow("ChooseServerWindow")->Root;
  // Without a root at the start, the last check would pass for the wrong reason.
  ASSERT_TRUE(root);
  RunScript(R"(local other = PrefabManager.CreateEmptyObject('other', Vector3(0, 0, 0))
        Qm.UIManager.GetWindow('ChooseServerWindow').Root = other
        destroy(other))");
  Frames(1);
  Qm::UIManager::CloseWindow("ChooseServerWindow", true);
  Frames(1);
  EXPECT_FALSE(root) << "a tap there would reach the window that is gone";
}

// The replaced Wake destroys the camera while it is still being added. Registering it afterwards
// would leave a dead entry in the list of active cameras.
TEST_F(ScriptRules, AComponentDestroyedInWakeIsNotRegistered) {
  RunScript("function Camera:Wake() destroy(self) end");
  const std::size_t before = Camera::Active().size();
  (new Node)->Add<Camera>();
  EXPECT_EQ(Camera::Active().size(), before);
}

// Simulates a script that has removed the piece's node.
TEST_F(ScriptRules, APieceWithoutItsNodeThrowsInsteadOfCrashing) {
  EXPECT_ANY_THROW(PriceTag::Show(nullptr, CostType::Gold, 3));
  EXPECT_ANY_THROW(CostDisplay::Show(nullptr, 3, 0));
  EXPECT_ANY_THROW(PlayerRow::Show(nullptr, 1, "Mia", 1, 1, "", ""));
  EXPECT_ANY_THROW(ItemCell::Show(nullptr, 25001, 1));
}

// Scripts that refill a list use the client's row classes.
TEST_F(ScriptRules, ScriptsCanCreateListRowsOnTheirNodes) {
  ExpectErrors("");  // allows any error: the node lacks the rows' parts
  // The rows may fail on the bare node for many reasons. Only the text 'cannot be created' counts
  // as a failure, as it means that scripts have no way to construct the class.
  for (auto* row :
       {"DanceSongItem", "RoomInfoItem", "RoomPlayerItem", "SingSongItem", "CommentBoard.CommentCell",
        "PersonalGift.GiftItem", "RechargeWindowItemInfo", "UsePropInfo"})
    RunScript(Format(R"(local node = PrefabManager.CreateEmptyObject('row', Vector3(0, 0, 0))
                 local made, why = pcall({0}, node)
                 assert(made or not why:find 'cannot be created', why))",
                     row));
}

// In C++ an object and its first member can share one address. Comparing addresses alone would
// take the manager and its friend list for the same thing, so the type must count as well.
TEST_F(ScriptRules, AnObjectIsNotEqualToItsOwnFirstField) {
  RunScript(R"(local manager = SocialSystemMgr.Instance
        assert(manager ~= manager.friendList and manager.friendList ~= manager and manager == SocialSystemMgr.Instance)
        local role = PrefabManager.CreateEmptyObject('role', Vector3(0, 0, 0)):AddComponent 'Role'
        role.Mount, role.mMount = nil, nil)");
}

// An unknown key must log an error and give nil, while the rows of known keys must all exist. The
// script replaces GetUnits last, since the loop before still needs it.
TEST_F(ScriptRules, MissingTableRowsAreNilInScripts) {
  ExpectErrors("has no key : 999999");
  RunScript(R"(local tasks = DataManager.Instance._pinTuTaskInfo
        assert(tasks:GetDictionary(999999) == nil)
        for key in pairs(tasks:GetUnits()) do
          for id, row in pairs(tasks:GetDictionary(key)) do assert(row) end
        end
        function QmUtils.HashTable:GetUnits() end)");
  // The replacement returns nothing, and the client must throw instead of walking through a
  // missing table.
  EXPECT_ANY_THROW(DataManager::Instance()._windowConfigDatas->GetUnits());
}

// Text in place of a row must not reach the client as a row, neither as the result of a replaced
// method nor as an argument to the client's own OnGetUnit.
TEST_F(ScriptRules, AReplacedLookUpThatReturnsAnInvalidRowThrows) {
  RunScript("function QmUtils.HashTable:GetUnit() return 'no row' end");
  EXPECT_ANY_THROW(DataManager::Instance()._windowConfigDatas->GetUnit("BagWindow"));
  EXPECT_ANY_THROW(
      RunScript("body(QmUtils.HashTable, 'OnGetUnit')(DataManager.Instance._windowConfigDatas, 'no row')"));
}

TEST_F(ScriptRules, AReplacementThatReturnsNothingThrowsInTheClient) {
  // Both functions have to return an object, so the nil of the replacement must end in an
  // exception before the caller uses it.
  RunScript("function PrefabManager.CreateEmptyObject() end function RoleData.GetRoleData() end");
  EXPECT_ANY_THROW(PrefabManager::CreateEmptyObject("a", Vector3(0)));
  EXPECT_ANY_THROW(RoleData::GetRoleData(std::make_shared<Qm::PacketUserInfo>()));
  RunScript("function FontSymbols:GetSymbol() end");
  EXPECT_ANY_THROW(FontSymbols().AddSymbol("[:(1)]", "smile"));
  RunScript("function LocalTextureCache:GetTextureByMd5() end function UpImageFileInfo:form() end");
  // These two results may be missing, so here the nil arrives as an empty value without an
  // exception.
  EXPECT_FALSE(LocalTextureCache::Instance().GetTextureByMd5("a"));
  EXPECT_FALSE(UpImageFileInfo("gone.jpg").form()) << "its file may be gone";
}

// A Lua replacement may not return nil, so the client's own method must not, either.
TEST_F(ScriptRules, LookUpsThatMustReturnARecordNeverReturnNil) {
  ExpectErrors("");  // allows any error: most objects log missing parts
  // Argument i has its type at i + 1, so the result at 0 has the index -1, which wraps around in
  // an unsigned number.
  constexpr auto kResult = static_cast<std::size_t>(-1);
  for (auto* info : ClassInfo::All())
    for (auto& [name, overloads] : info->methods)
      for (auto* method : overloads) {
        if (method->fixed || method->types[0]->kind != Kind::Record || !method->IsRequired(kResult)) continue;
        const Value object = ObjectToTry(*info);
        // A static method needs no object and is tried even if none can be made.
        if (object.IsNone() && !method->isStatic) continue;
        RunGuarded(name, [&] {
          const Value found =
              method->Call(reflect::ToObject(object), EmptyArguments(*method).data(), method->count);
          EXPECT_FALSE(found.IsNone()) << info->name << "." << name;
        });
        DestroyTried(*info, object);
      }
}

TEST_F(ScriptRules, ADestructorEndsItsListenersWithoutScripts) {  // they could reach members that are gone
  struct Listener : Ears {
    using Ears::Listen;
  };
  RunScript("function Qm.MsgDispatcher:Unregister() ended = true end");
  // The temporary listener is destroyed at the end of this statement, so its destructor has run
  // before the check below.
  std::make_unique<Listener>()->Listen(Qm::PacketID{}, Qm::PacketID2{}, [](const Bytes&) {});
  EXPECT_TRUE(Script::Global("ended").IsNone());
}

// A subscription that ends by itself runs scripts, where an error would end the client.
TEST_F(ScriptRules, AListenerIsRemovedThoughAScriptFails) {
  ExpectErrors("late");
  RunScript("function Qm.MsgDispatcher:Unregister() error 'late' end");
  Qm::MsgDispatcher dispatcher;
  bool hears = false;
  auto listen = [&] {
    // The subscription is a temporary and ends at once, which calls the failing Unregister from
    // its destructor. An exception that left a destructor would terminate the program, so the
    // error must be caught and logged.
    Qm::MessageSubscription(dispatcher, Qm::PacketID{}, Qm::PacketID2{}, [&](const Bytes&) { hears = true; });
  };
  listen();
  // This version registers the listener first and fails afterwards. The constructor of the
  // subscription then throws, and C++ does not run the destructor of an object that was not
  // completed, so the constructor itself must undo the registration.
  RunScript(R"(local register = body(Qm.MsgDispatcher, 'Register')
        function Qm.MsgDispatcher:Register(...) register(self, ...) error 'late' end)");
  EXPECT_ANY_THROW(listen());
  // If the listener had remained, it would now write to `hears`.
  dispatcher.Dispatch(Qm::PacketID{}, Qm::PacketID2{}, {});
  EXPECT_FALSE(hears) << "it is gone";
}

// Checks the bookkeeping of Ears when a script calls StopListening again, first while a listener
// is being removed and then while one is being added.
TEST_F(ScriptRules, ListenersAreRemovedOnceWhateverAScriptDoes) {
  struct : Ears {
    using Ears::Listen, Ears::StopListening;
  } ears;
  int ended = 0;
  // Counts each removal and calls StopListening from within the one that is already running. A
  // second pass over the same list would count more than three.
  Script::SetGlobal("again", Callback<void()>([&] { ++ended, ears.StopListening(); }));
  RunScript("function Qm.MsgDispatcher:Unregister() again() end");
  for (int i = 0; i < 3; ++i) ears.Listen(Qm::PacketID{}, Qm::PacketID2{}, [](const Bytes&) {});
  ears.StopListening();
  EXPECT_EQ(ended, 3);
  RunScript("function Qm.MsgDispatcher:Register() stop() end");
  // Lua looks up the global `stop` when Register runs, so it may be set after the function that
  // uses it.
  Script::SetGlobal("stop", Callback<void()>([&] { ears.StopListening(); }));
  for (int i = 0; i < 5; ++i) ears.Listen(Qm::PacketID{}, Qm::PacketID2{}, [](const Bytes&) {});
  ears.StopListening();
  // Each of the five listeners is stopped in the middle of its own registration, and each must
  // still be ended exactly once, be it then or by the last StopListening.
  EXPECT_EQ(ended, 3 + 5);
}
