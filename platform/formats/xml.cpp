#include "platform/formats/xml.h"

#include <libxml/HTMLparser.h>
#include <libxml/parser.h>
#include <libxml/parserInternals.h>

#include <algorithm>
#include <new>

#include "platform/system/shared_library.h"
#include "platform/text.h"

namespace {

// What is called of libxml2, which is opened on first use: it brings tables of all languages.
class XmlLibrary {
 public:
  // Null when it isn't installed.
  static const XmlLibrary* Find() { return qvOpenOnce<XmlLibrary>(); }

  XmlLibrary() {
    if (library_.IsComplete()) xmlInitParser();
  }
  bool IsComplete() const { return library_.IsComplete(); }

 private:
  qvSharedLibrary library_{FOLVANE_LIB_XML2};

 public:
  FOLVANE_FUNCTION(xmlInitParser);
  FOLVANE_FUNCTION(xmlCreatePushParserCtxt);
  FOLVANE_FUNCTION(xmlFreeParserCtxt);
  FOLVANE_FUNCTION(xmlSwitchEncoding);
  FOLVANE_FUNCTION(xmlCtxtUseOptions);
  FOLVANE_FUNCTION(xmlCtxtGetLastError);
  FOLVANE_FUNCTION(xmlParseChunk);
  FOLVANE_FUNCTION(xmlStopParser);
  FOLVANE_FUNCTION(htmlEntityLookup);
};

// So much of the document goes to the parser at a time.
constexpr std::size_t kPiece = 32 * 1024;

// The parser compares each attribute of an element with all others: a million of them would
// keep it busy for minutes.
constexpr std::size_t kMostAttributes = 4096;

bool HasTooManyAttributes(std::string_view tag) {
  if (tag.size() < kMostAttributes * std::string_view(" a=''").size()) return false;
  std::size_t attributes = 0;
  std::size_t position = 0;
  while ((position = tag.find_first_of("\"'>", position)) != tag.npos && tag[position] != '>') {
    position = tag.find(tag[position], position + 1);
    if (position == tag.npos) break;
    ++position;
    ++attributes;
  }
  return attributes > kMostAttributes;
}

// The document as UTF-8, in the buffer when it had to be converted.
std::string_view ToUTF8(std::span<const std::uint8_t> bytes, std::string& buffer) {
  std::string_view text(reinterpret_cast<const char*>(bytes.data()), bytes.size());
  const bool big_endian = text.starts_with("\xFE\xFF");
  if (!big_endian && !text.starts_with("\xFF\xFE")) {
    if (text.starts_with("\xEF\xBB\xBF")) text.remove_prefix(3);
    return text;
  }
  std::u16string wide;
  wide.reserve(bytes.size() / 2);
  for (std::size_t i = 2; i + 1 < bytes.size(); i += 2) {
    wide += static_cast<char16_t>(big_endian ? bytes[i] << 8 | bytes[i + 1]
                                             : bytes[i + 1] << 8 | bytes[i]);
  }
  return buffer = WideToUTF8(wide);
}

bool IsWhiteSpace(std::string_view text) {
  return text.find_first_not_of(" \t\r\n") == text.npos;
}

}  // namespace

// The parser calls back for each thing that it meets in a piece of the document; what it says
// is kept until the reader's user has asked for it.
struct qvXmlReader::State {
  struct Range {
    std::size_t begin;
    std::size_t end;
  };
  struct Event {
    Node node;
    std::string_view name;  // lives as long as the parser
    Range range;            // of an element, in attributes; of a text, in characters
    Space space = {};
  };
  struct RawAttribute {
    std::string_view name;
    Range value;  // in characters
    Space space;
  };

  std::string converted;  // a document that was not UTF-8
  std::string_view document;
  std::size_t fed = 0;      // the parser has seen so much
  std::size_t checked = 0;  // the tag that begins here is the next to be checked
  int nesting = 0;
  int depth = 0;
  bool finished = false;
  std::string error;
  const XmlLibrary* library = XmlLibrary::Find();
  xmlParserCtxtPtr parser = nullptr;

  std::vector<Event> events;
  std::size_t next = 0;
  std::vector<RawAttribute> attributes;
  std::string characters;

  ~State() {
    if (parser) library->xmlFreeParserCtxt(parser);
  }

  void Start() {
    if (!library) return Fail("libxml2 is not installed");
    xmlSAXHandler handler = {};
    handler.initialized = XML_SAX2_MAGIC;
    handler.startElementNs = OnStartElement;
    handler.endElementNs = OnEndElement;
    handler.characters = handler.ignorableWhitespace = handler.cdataBlock = OnCharacters;
    handler.internalSubset = OnDocumentType;
    handler.serror = [](void*, auto*) {};  // else the library prints it
    parser = library->xmlCreatePushParserCtxt(&handler, this, nullptr, 0, nullptr);
    if (!parser) throw std::bad_alloc();
    library->xmlSwitchEncoding(parser, XML_CHAR_ENCODING_UTF8);  // it would guess others
    // NOENT lets the parser resolve references in attributes; there are none but XML's own.
    library->xmlCtxtUseOptions(parser, XML_PARSE_NOENT | XML_PARSE_NONET | XML_PARSE_IGNORE_ENC);
  }

  // Gives the parser the next piece.
  void Feed() {
    if (document.empty()) return Fail("The document is empty");
    const std::size_t end = std::min(fed + kPiece, document.size());
    while (checked < end) {
      const std::size_t tag = std::min(document.find('<', checked + 1), document.size());
      if (HasTooManyAttributes(document.substr(checked, tag - checked))) {
        return Fail("An element has too many attributes");
      }
      checked = tag;
    }
    const bool last = end == document.size();
    library->xmlParseChunk(parser, document.data() + fed, static_cast<int>(end - fed), last);
    fed = end;
    if (!error.empty()) return Fail(error);
    if (!parser->wellFormed || !parser->nsWellFormed) return Fail(ParserMessage());
    if (last) Finish(Node::End);
  }

  std::string ParserMessage() const {
    const auto* problem = library->xmlCtxtGetLastError(parser);
    if (!problem || !problem->message) return "Not well-formed XML";
    std::string message = problem->message;
    message.erase(message.find_last_not_of(" \r\n") + 1);
    return message + " (line " + std::to_string(problem->line) + ")";
  }

  void Fail(std::string message) {
    error = std::move(message);
    Finish(Node::Error);
  }

  void Finish(Node node) {
    finished = true;
    events.push_back({node, {}, {}});
  }

  // ---- Called by the parser, which no exception may pass ----

  template <class Action>
  static void Guarded(void* user, Action action) {
    State& state = *static_cast<State*>(user);
    try {
      action(state);
    } catch (const std::bad_alloc&) {
      state.Stop("Out of memory");
    }
  }

  void Stop(const char* message) {
    error = message;
    library->xmlStopParser(parser);
  }

  static void OnDocumentType(void* user, const xmlChar*, const xmlChar*, const xmlChar*) {
    Guarded(user, [](State& state) { state.Stop("A document type is not allowed"); });
  }

  static std::string_view View(const xmlChar* text) {
    return text ? reinterpret_cast<const char*>(text) : std::string_view();
  }

  static void OnStartElement(void* user, const xmlChar* name, const xmlChar* prefix,
                             const xmlChar* address, int, const xmlChar**, int count, int,
                             const xmlChar** given) {
    Guarded(user, [&](State& state) {
      if (++state.depth > state.nesting) return state.Stop("Elements are nested too deeply");
      const std::size_t first = state.attributes.size();
      for (int i = 0; i < count; ++i, given += 5) {  // name, prefix, URI, begin, end
        const std::size_t begin = state.characters.size();
        state.characters.append(given[3], given[4]);
        state.attributes.push_back({View(given[0]),
                                    {begin, state.characters.size()},
                                    {.address = View(given[2]), .prefix = View(given[1])}});
      }
      state.events.push_back({Node::Element,
                              View(name),
                              {first, state.attributes.size()},
                              {.address = View(address), .prefix = View(prefix)}});
    });
  }

  static void OnEndElement(void* user, const xmlChar* name, const xmlChar*, const xmlChar*) {
    Guarded(user, [&](State& state) {
      --state.depth;
      state.events.push_back({Node::EndElement, View(name), {}});
    });
  }

  static void OnCharacters(void* user, const xmlChar* text, int length) {
    Guarded(user, [&](State& state) {
      const std::size_t begin = state.characters.size();
      state.characters.append(text, text + length);
      const std::size_t end = state.characters.size();
      if (state.TextIsOpen()) {
        state.events.back().range.end = end;
      } else {
        state.events.push_back({Node::Text, {}, {begin, end}});
      }
    });
  }

  // More may be added to the last text until the next tag.
  bool TextIsOpen() const { return next < events.size() && events.back().node == Node::Text; }

  // The next event that nothing can be added to.
  const Event& Take() {
    if (finished && next == events.size()) return events.back();
    while (next == events.size() || (TextIsOpen() && next + 1 == events.size())) {
      if (next == events.size()) {
        events.clear();
        attributes.clear();
        characters.clear();
        next = 0;
      }
      Feed();
    }
    return events[next++];
  }
};

qvXmlReader::qvXmlReader(std::span<const std::uint8_t> bytes, int nesting)
    : state_(std::make_unique<State>()) {
  state_->document = ToUTF8(bytes, state_->converted);
  state_->nesting = nesting;
  state_->Start();
}

qvXmlReader::~qvXmlReader() = default;

qvXmlReader::Node qvXmlReader::Next() {
  name_ = {};
  text_ = {};
  attributes_.clear();
  const auto characters = [this](State::Range range) {
    return std::string_view(state_->characters).substr(range.begin, range.end - range.begin);
  };
  while (true) {
    const State::Event& event = state_->Take();
    if (event.node == Node::Text) {
      text_ = characters(event.range);
      if (IsWhiteSpace(text_)) continue;
    }
    if (event.node == Node::Element) {
      for (std::size_t i = event.range.begin; i < event.range.end; ++i) {
        const State::RawAttribute& attribute = state_->attributes[i];
        attributes_.push_back({attribute.name, characters(attribute.value), attribute.space});
      }
    }
    name_ = event.name;
    space_ = event.space;
    return event.node;
  }
}

std::optional<std::string_view> qvXmlReader::GetAttribute(std::string_view name) const {
  for (const Attribute& attribute : attributes_) {
    if (attribute.name == name) return attribute.value;
  }
  return std::nullopt;
}

const std::string& qvXmlReader::ErrorText() const {
  return state_->error;
}

std::optional<std::uint32_t> qvFindHtmlSign(const std::string& name) {
  const XmlLibrary* const library = XmlLibrary::Find();
  if (!library) return std::nullopt;
  const htmlEntityDesc* const sign =
      library->htmlEntityLookup(reinterpret_cast<const xmlChar*>(name.c_str()));
  return sign ? std::optional<std::uint32_t>(sign->value) : std::nullopt;
}
