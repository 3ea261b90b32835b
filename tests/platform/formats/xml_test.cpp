#include "platform/formats/xml.h"

#include <gtest/gtest.h>

#include <chrono>

#include "tests/support/bytes.h"

namespace {

// The nodes in one line: "<a x=1>text</a>", "END" or "ERROR" at the end.
std::string Read(std::string_view document, std::string* error = nullptr) {
  qvXmlReader reader(View(document));
  std::string nodes;
  while (true) {
    switch (reader.Next()) {
      case qvXmlReader::Node::Element:
        nodes.append("<").append(reader.Name());
        for (const auto& attribute : reader.Attributes()) {
          nodes.append(" ").append(attribute.name).append("=").append(attribute.value);
        }
        nodes += ">";
        break;
      case qvXmlReader::Node::EndElement:
        nodes.append("</").append(reader.Name()).append(">");
        break;
      case qvXmlReader::Node::Text:
        nodes.append("[").append(reader.Text()).append("]");
        break;
      case qvXmlReader::Node::End:
        return nodes + "END";
      case qvXmlReader::Node::Error:
        if (error) *error = reader.ErrorText();
        return nodes + "ERROR";
    }
  }
}

}  // namespace

TEST(Xml, Nodes) {
  EXPECT_EQ(Read("\xEF\xBB\xBF<?xml version='1.0'?><p:a xmlns:p='u' p:x='1' y='&lt;&#38;&#xE9;\"'>"
                 "\n <b/> one <!-- no -->two&amp;<![CDATA[<3>]]> </p:a>\n"),
            "<a x=1 y=<&\xC3\xA9\"><b></b>[ one two&<3> ]</a>END");

  using namespace std::string_view_literals;
  EXPECT_EQ(Read("\xFF\xFE<\0\xE9\0/\0>\0"sv), "<\xC3\xA9></\xC3\xA9>END");
  EXPECT_EQ(Read("\xFE\xFF\0<\0\xE9\0/\0>"sv), "<\xC3\xA9></\xC3\xA9>END");
}

TEST(Xml, PiecesOfALongDocumentFitTogether) {
  const std::string value(100'000, 'v');
  std::string document = "<a>";
  std::string expected = document;
  for (int i = 0; i < 20; ++i) {
    document += "<b x='" + value + "'>" + value + "</b>";
    expected += "<b x=" + value + ">[" + value + "]</b>";
  }
  EXPECT_TRUE(Read(document + "</a>") == expected + "</a>END");
}

TEST(Xml, RefusesWhatIsBrokenOrHostile) {
  std::string deep;
  for (int i = 0; i < 10'000; ++i)
    deep += "<a>";
  std::string wide = "<a";
  for (int i = 0; i < 1'000'000; ++i)
    wide += " a" + std::to_string(i) + "=''";
  const struct {
    std::string document;
    std::string_view error;
  } cases[] = {
      {"", "empty"},
      {"<a><b></a>", "mismatch"},
      {"<a>&unknown;</a>", "unknown"},
      {"<p:a/>", "prefix"},
      {"<a>\xE9</a>", "UTF-8"},
      {"<!DOCTYPE a [<!ENTITY e SYSTEM 'file:///etc/passwd'>]><a>&e;</a>", "document type"},
      {"<!DOCTYPE a [<!ENTITY e 'eeeeeeee'>]><a x='&e;'/>", "document type"},
      {deep, "nested"},
      {wide + "/>", "attributes"},
  };
  for (const auto& [document, expected] : cases) {
    const auto start = std::chrono::steady_clock::now();
    std::string error;
    const std::string nodes = Read(document, &error);
    EXPECT_TRUE(nodes.ends_with("ERROR")) << document.substr(0, 80);
    EXPECT_EQ(nodes.find("root:"), nodes.npos);
    EXPECT_NE(error.find(expected), error.npos) << error;
    EXPECT_LT(std::chrono::steady_clock::now() - start, std::chrono::seconds(2));
  }
}
