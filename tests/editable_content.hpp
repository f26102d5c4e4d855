#pragma once
#include "engine/device/device.hpp"
#include "engine/device/files.hpp"
#include "server/core/game_server.hpp"
#include "tools/tables/table_text.hpp"

// Returns a folder with the game's content; its tables and catalogue are copies, to be edited.
inline std::string CopyContentForEdits() {
  const std::string own = Device::persistentPath + "/content";
  std::filesystem::create_directories(own);
  for (auto& part : std::filesystem::directory_iterator(Server::ServerOptions().content)) {
    const auto place = own / part.path().filename();
    if (part.is_directory() && part.path().filename() != "tables")
      std::filesystem::create_directory_symlink(std::filesystem::absolute(part.path()), place);
    else
      std::filesystem::copy(part.path(), place);
  }
  return own;
}

using TableRows = std::vector<std::shared_ptr<Message>>;
// Changes a table's original rows; earlier edits of the table are lost.
inline void EditTable(const std::string& content, const std::string& name,
                      const std::function<void(TableRows&)>& change) {
  auto text = Files::Read("content/tables/server/" + name + ".table");
  if (!text) text = Files::Read("content/tables/client/" + name + ".table");
  auto table = TableText::Read(*text, name);
  change(table.rows);
  Files::Write(content + "/tables/" + name + ".bytes", table.Encode());
}
