/*
 * Reads the list of top-up adverts and tells for each one where its picture comes from, where it
 * is stored and whether the stored one is current. The download, and saving the date under Version
 * afterwards, are up to the caller.
 */
#include "client/model/pay/advert.hpp"

#include "client/config/client_configs.hpp"
#include "client/core/dir_container.hpp"
#include "engine/data/json.hpp"
#include "engine/device/files.hpp"
#include "engine/device/settings.hpp"

RECORD(Advert);
FIELDS(Advert, index, date, image);
METHODS(Advert, Read, Address, IsKept);

std::string Advert::Clean(std::string list) {
  // The cast matters: `isspace` is undefined for negative values, which bytes of UTF-8 text can
  // have.
  std::erase_if(list, [](char c) { return std::isspace(static_cast<unsigned char>(c)); });
  return list;
}

std::vector<std::shared_ptr<Advert>> Advert::Read(std::string list) {
  std::vector<std::shared_ptr<Advert>> adverts;
  try {
    for (const Json& entry : Json::Parse(list).Items()) {
      auto& advert = *adverts.emplace_back(std::make_shared<Advert>());
      advert.index = entry["index"].Int();
      advert.date = entry["date"].Text();
      advert.image = entry["image"].Text();
    }
  } catch (const std::exception& fault) {
    LogError(Format("GetChargeIcon fail! no list: {0}", fault.what()));
  }
  return adverts;
}

std::string Advert::Address() const {
  const std::string& list = ClientConfigs::Instance().chargeAdUrl;
  return list.substr(0, list.rfind('/') + 1) + image;
}
std::string Advert::File() const { return DirContainer::Instance().photo() + "/" + image; }
std::string Advert::Version() const { return "CHARGE_AD_VERSION" + std::to_string(index); }
bool Advert::IsKept() const {
  return !date.empty() && Settings::GetText(Version()) == date && Files::Exists(File());
}
