#pragma once
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace pv {

// Gets the tags and texts of an XML file in their order. Names keep their letter case.
class XmlSink {
 public:
  using Attributes = std::vector<std::pair<std::string, std::string>>;
  virtual void startElement(const std::string& name, const Attributes& attributes) = 0;
  virtual void text(std::string_view characters) = 0;  // often a piece of an element's text
  virtual void endElement(const std::string& name) = 0;

 protected:
  ~XmlSink() = default;
};

// Stops without a word at the first thing it can't read: a cut or careless file gives what stands before it.
void parseXml(std::string_view text, XmlSink& sink);

}  // namespace pv
