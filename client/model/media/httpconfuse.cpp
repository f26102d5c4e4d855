#include "client/model/media/httpconfuse.hpp"

#include "client/protocol/media_form.hpp"
#include "engine/device/settings.hpp"

CLASS(httpconfuse, Object);
FIELDS(httpconfuse, key);

std::string httpconfuse::converToRc4(std::string _src) {
  SCRIPTED_STATIC(httpconfuse, converToRc4, _src);
  if (key.empty()) key = Settings::GetText("MediaKey", std::string(MediaForm::kUsualKey));
  return RepairUtf8(MediaForm::Scrambled(std::move(_src), key));
}

std::string httpconfuse::rc4converBack(std::string _src) {
  SCRIPTED_STATIC(httpconfuse, rc4converBack, _src);
  return converToRc4(std::move(_src));
}

std::string httpconfuse::rc4converBack(Bytes _src) {
  SCRIPTED_STATIC(httpconfuse, rc4converBack, _src);
  return converToRc4(std::move(_src));
}
