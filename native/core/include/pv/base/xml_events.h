#pragma once
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace pv {

using XmlAttributes = std::vector<std::pair<std::string_view, std::string>>;  // names, and decoded values

class XmlHandler {
 public:
  virtual ~XmlHandler() = default;
  virtual void startElement(std::string_view name, const XmlAttributes& attributes) = 0;
  virtual void characters(std::string_view text) = 0;  // decoded
  virtual void endElement(std::string_view name) = 0;
};

// A forgiving reader for files that others wrote: end tags are counted, not compared, and a "&" that begins no
// reference is a "&". True when the document was whole.
[[nodiscard]] bool readXml(std::string_view text, XmlHandler& handler);

}  // namespace pv
