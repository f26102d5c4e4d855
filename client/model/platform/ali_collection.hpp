#pragma once
#include <map>

#include "client/core/callbacks.hpp"
#include "client/core/singleton.hpp"
#include "client/protocol/enums.hpp"

namespace Qm {
struct ShopBatch;
}

// Reports to the platform's analytics. They never block or throw.
class AliCollection : public Singleton<AliCollection> {
 public:
  using Members = std::map<std::string, std::string>;

  // A purchase's report is pushed before the request, and popped when the server accepts. Only the newest per
  // tag runs.
  void Push(std::string tag, VoidCallBack fun);
  void Pop(std::string tag);

  static Members addBaseInfo(Members cmd);           // adds server, player and guild
  static std::string moneytype(Qm::MONEYTYPE type);  // the currency's name

  // The app, the account and the character
  static void appActivation();   // once per installation
  static void firstOpenLogin();  // once per installation
  static void appStartup();
  static void appCrash(std::string crashMessage);
  static void appGeneral(std::string eventId, std::vector<std::string> keyandvalue);
  static void createUser(std::string username);
  static void onlineUser(std::string username);
  static void offlineUser();
  static void createRole();  // reports a newly created character, and that it is online
  static void onlineRole();
  static void offlineRole();
  static void deleteRole();
  static void levelUpTo();
  static void startActivity(std::string mission);
  static void finishActivity(std::string mission, bool passed, int duration);
  static void CompleteGuides();

  // Money. Omits the store's reply, which contains the receipt.
  static void chargeOk(int mcash, std::string payway);
  static void chargeFailed(int mcash, std::string reason, std::string payway);
  static void payForCoins(int amount, std::string coinType, int number);
  static void gainCoins(std::string source, std::string coinType, int number);
  static void consumeCoins(std::string destination, std::string coinType, int number);
  static void consumeCoins(std::string destination, int shopid, int number);
  static void consumeCoins(std::string destination, std::vector<int> shopid, std::vector<int> shopnum);
  static void consumeCoins(std::string destination, std::shared_ptr<Qm::ShopBatch> shoplist);

  // Items
  static void consumeForItems(std::string place, std::string coinType, int number, std::string item,
                              int amount);
  static void consumeForItems(std::string place, int shopid, int number);
  static void consumeForItems(std::string place, std::vector<int> shopid, std::vector<int> shopnum);
  static void consumeForItems(std::string place, std::shared_ptr<Qm::ShopBatch> shoplist);
  static void gainItems(std::string source, std::string item, int amount);
  static void gainItems(std::string source, int itemid, int itemcnt);
  static void gainItems(std::string source, std::vector<int> itemid, std::vector<int> itemcnt);
  static void useItems(std::string destination, std::string item, int number);
  static void useItems(std::string source, int itemid, int itemcnt);
  static void useItems(std::string source, std::vector<int> itemid, std::vector<int> itemcnt);

  static inline bool onlineusertag = false, onlinerole = false;  // reported online, and not offline since
  static inline bool createRoleTag = false;                      // a new character's report is due
  static inline int prelv = -1;                                  // level in the last report

 private:
  std::map<std::string, VoidCallBack> _stacks;
};
