#pragma once
#include "client/core/callbacks.hpp"
#include "engine/objects/node.hpp"

class Item;
class Sprite;

// Small helpers that the whole game uses. Texts, codes and configuration values come from the scripts.
class Helper : public Object {
 public:
  // Defined by scripts
  static std::string GetLanguage(int id);
  static std::string GetLanguage(std::string key);
  static bool CheckServerErrorCode(int code);  // shows the text of an error code; true for success
  template <class Code>
    requires std::is_enum_v<Code>
  static bool CheckServerErrorCode(Code code) {
    return CheckServerErrorCode(static_cast<int>(code));
  }
  static bool CheckServerErrorCode_Int(int code);
  static int GetGlobalConfig(std::string key);
  static std::string ValidateText(std::string text,
                                  bool canhuanhang);  // filters words; `canhuanhang` allows line breaks
  static Maybe<Node> LoadEffect(int id, Node* transform);
  static void GetVipWelfareReward(int vipLv, int& item, int& count);
  static void OpenTraceWindowById(int id, MethodCallback1 callback);

  // Nodes and components
  static Maybe<Node> GetGo(Node* object, std::string path);  // a child at exactly that path, or none
  template <class T>
  static Maybe<T> GetElement(Node* object, std::string path) {
    Node* child = GetGo(object, std::move(path));
    return child ? child->Get<T>() : nullptr;
  }
  static Maybe<Component> GetElement(Node* object, std::string path, std::string className);  // for scripts
  static void SetLayer(Node* object, int layer);
  static Vector2 GetClickPosition();  // position of the first touch, in pixels; throws without one
  // True if `object` itself is touched; `position` is in layout units.
  static bool TryGetClickButtonPosition(Node* object, Vector2& position);
  static Maybe<Component> CopyScript(Component* source, Node* target);

  // Texts and numbers
  static int GetEnumValue(std::string enumeration, std::string name);  // ignores case; a number is parsed
  static Vector2 ParseVector2(std::string str);                        // "(1.0, 2.0)"; anything else is zero
  static Vector3 ParseVector3(std::string str);
  static float Horizontal4Mobile(float delta);
  static std::string ConvertNumberToTime(int time, bool padLeft);
  static std::string CovertNumberToHHMMSS(float time, bool padLeft);
  static std::string TimeCountMMSS(int seconds);
  static std::string GetItemNumStr(std::shared_ptr<Item> item,
                                   int num);  // a count, or days for items that expire
  static std::string GetShopItemQualityColor(int quality);
  static void SetCommomItemQuality(Sprite* sprite, int quality);  // 1 to 4; any other hides `sprite`
  static void SetShopItemQuality(Sprite* sprite, int quality);

  static bool isMobilePlatform();
  static inline bool isTraceing = false;  // the player is being led somewhere: suppresses the novice guide

  // Functions that need managers; defined in client/model/helper.cpp
  static void OpenRoleDressing(std::shared_ptr<Item> item,
                               MethodCallback1 callback);  // previews clothes, pets, rides; else calls back
  static void CreateDanceRoomByType(int mode);
  static bool IsSdkForeignSdk();  // true for all editions but "cn"

  // Files; CheckLocalFileExists looks in the game's own folder
  static bool CheckLocalFileExists(std::string filename,
                                   bool bundle = false);  // `bundle`: checks the bundle that holds the file
  static bool CheckLocalFileExists(std::vector<std::string> files);
  static std::string GetFileMd5(std::string path);
  static bool AdjustImageMaxSize(int maxSize, std::string path);
};

struct Constants {
  static constexpr int Suffix_Length_Clone = Node::kCopySuffix.size();
};

namespace Common {
struct Base64Helper {
  static std::string EncodeBase64(Bytes bytes);
};
}  // namespace Common

class FileHelper : public Object {
 public:
  static std::uint32_t GetFileCrc(std::string path);  // 0 when it is missing or unreadable
  static std::string GetFileMd5(std::string path);    // empty when it is missing or unreadable
  static std::string GetStringMd5(std::string text);
  static void CopyFile(std::string source, std::string target);  // skips identical files; may throw
  static void DeleteFile(std::string path);
};
