#pragma once
#include <string>
#include <string_view>

namespace pv {

// What a text file of others says, in UTF-8 and without its byte-order mark: by that mark, else as it is when
// it is UTF-8, else by the encoding that an XML file declares, else by mendUtf8. Readers begin with it. A
// text that comes here twice stays the same.
std::string textOfFile(std::string_view bytes);

}  // namespace pv
