#pragma once
#include <string>
#include <string_view>

// Inside there is only UTF-8. These make it of what comes from outside.
namespace pv {

bool isUtf8(std::string_view text);

// A whole text file: by its byte-order mark, else UTF-8 when it is that, else by the encoding that its XML
// declaration names, else mended. What is UTF-8 already stays as it is, so a text may come here twice.
std::string textOfFile(std::string_view bytes);

// A text of unknown encoding: windows-1252 when not one character beyond ASCII is UTF-8, else UTF-8 with
// U+FFFD for what is broken.
std::string mendUtf8(std::string_view text);

}  // namespace pv
