#pragma once
#include <string>
#include <string_view>

// A flying comment on a song, as sent and stored: the pen's number, "#" and the text.
namespace PenText {

struct Written {
  int pen = 0;        // a row of the chat table; the default pen if unknown
  std::string words;  // safe for labels
};
Written Read(std::string_view content);
std::string Write(int pen, const std::string& words);

}  // namespace PenText
