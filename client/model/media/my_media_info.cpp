#include "client/model/media/my_media_info.hpp"

using namespace Qm;

RECORD(LocalRecord);
FIELDS(LocalRecord, filepath, filename, md5, type, upname, date, goals, comments, gamemode, isWatched);
RECORD(MyMedia_Info);
FIELDS(MyMedia_Info, media_info, localRecord, dellocal, mp3url, mp3mediaurl);
MAY_BE_NONE(MyMedia_Info, media_info);
MAY_BE_NONE(MyMedia_Info, localRecord);

std::string MyMedia_Info::md5() {
  SCRIPTED(MyMedia_Info, md5);
  return media_info ? media_info->md5 : localRecord ? localRecord->md5 : "";
}

std::string MyMedia_Info::upname() {
  SCRIPTED(MyMedia_Info, upname);
  return media_info ? media_info->name : localRecord ? localRecord->upname : "";
}

std::string MyMedia_Info::date() {
  SCRIPTED(MyMedia_Info, date);
  return media_info ? media_info->date : localRecord ? localRecord->date : "0";
}

MEDIA_TYPE MyMedia_Info::type() {
  SCRIPTED(MyMedia_Info, type);
  return media_info ? media_info->type : localRecord ? localRecord->type : MEDIA_TYPE::MEDIA_KTV;
}

int MyMedia_Info::comments() {
  SCRIPTED(MyMedia_Info, comments);
  return media_info ? media_info->comments : localRecord ? localRecord->comments : 0;
}

int MyMedia_Info::goals() {
  SCRIPTED(MyMedia_Info, goals);
  return media_info ? media_info->goals : localRecord ? localRecord->goals : 0;
}

GAMEMODE MyMedia_Info::gamemode() {
  SCRIPTED(MyMedia_Info, gamemode);
  return media_info ? media_info->gamemode : localRecord ? localRecord->gamemode : GAMEMODE{};
}
