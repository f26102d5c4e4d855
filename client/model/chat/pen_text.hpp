#pragma once
#include <string>
#include <string_view>

// A comment that flies over a song, as it travels and is kept: the number of its pen, "#" and the words.
namespace PenText {

struct Written {
  int pen = 0;        // a row of the chat's table; the default pen for what names none
  std::string words;  // fit for a label
};
Written Read(std::string_view content);
std::string Write(int pen, const std::string& words);

}  // namespace PenText
