/*
 * Reads, edits and builds the XMP packet as one string of XML, in which properties are found by
 * plain search, not by a parser. A save comes in through qvPrepareMetadata, which goes one of
 * three ways: it patches the kept packet with texts that the host has changed, it leaves the
 * metadata out, or it builds a packet from the information dictionary and carries over properties
 * of the former one. One table ties title, author, subject and keywords to their properties.
 * Results of a save go into the alternates of the save settings, while former texts are read from
 * the document's own metadata.
 */
#include "pdf/document/metadata/metadata.h"

#include "core/packages/metro_string.h"
#include "core/text/dates.h"
#include "pdf/document/catalog.h"
#include "pdf/document/document.h"
#include "pdf/document/metadata/kept_properties.h"
#include "pdf/document/metadata/saved_info.h"
#include "platform/format.h"
#include "platform/system/clock.h"
#include "platform/text.h"

std::span<const DictionaryEntries> qvPDFMetadata::GetKeyTable() const {
  using enum KeyType;
  // Static, as the span that is returned points at this array after the method has ended.
  static constexpr DictionaryEntries keys[] = {
      ObjectIdKey(),
      Key<Name, &qvPDFMetadata::Type>(1, "Type",
                                      {.standard = "Metadata", .since = 14, .help = u"Type"}),
      Key<Name, &qvPDFMetadata::Subtype>(2, "Subtype",
                                         {.standard = "XML", .since = 14, .help = u"Format"}),
  };
  return keys;
}
// ---- Reading ---------------------------------------------------------------------------

std::string qvPDFMetadata::GetPacket() const {
  // A missing body and data that can't be had both end as an empty text. UTF-16 is told by its
  // first two bytes, which are cut off before the rest is converted; anything else is returned
  // byte for byte.
  const qvPDFStreamBody* const body = FindBody();
  const Bytes bytes = body ? body->GetData().value_or(Bytes()) : Bytes();
  const std::string_view text(reinterpret_cast<const char*>(bytes.data()), bytes.size());
  if (text.starts_with("\xFE\xFF"))
    return WideToUTF8(DecodeText(text.substr(2), TextEncoding::UTF16BigEndian));
  if (text.starts_with("\xFF\xFE"))
    return WideToUTF8(DecodeText(text.substr(2), TextEncoding::UTF16LittleEndian));
  return std::string(text);
}

// What the packet says of the property: name="1" or <name>1<. Its prefix is the same everywhere.
static std::string_view FindProperty(std::string_view packet, std::string_view name) {
  // The first place with the name counts. Behind the name in pdfaid:part="2" the equals sign and
  // the quote are skipped, and the value ends at the next quote, so 2 remains. An element without
  // text stops at its end tag and gives an empty value.
  const std::size_t place = packet.find(name);
  if (place == packet.npos) return {};
  packet.remove_prefix(place + name.size());
  // When nothing but these characters is left, the search gives npos; the size in its stead keeps
  // remove_prefix within the view.
  packet.remove_prefix(std::min(packet.find_first_not_of(" \t\r\n=\"'>"), packet.size()));
  return packet.substr(0, packet.find_first_of(" \t\r\n\"'<"));
}

qvPDFClaim qvPDFMetadata::ReadClaim() const {
  // Kept in a variable, as FindProperty returns views into it.
  const std::string packet = GetPacket();
  return {.part = ReadInteger(FindProperty(packet, "pdfaid:part")),
          .level = std::string(FindProperty(packet, "pdfaid:conformance")),
          .is_accessible = !FindProperty(packet, "pdfuaid:part").empty()};
}

// ---- Writing ---------------------------------------------------------------------------

void qvPDFMetadata::SetPacket(std::string_view packet) {
  // Programs that know nothing of PDF look for it in the file.
  GetBody().SetData({packet.begin(), packet.end()}, false);
}

namespace {

// Leaves rdf:Description open, so that properties can be appended right behind it. Each prefix
// that MakePacket uses must be declared here.
constexpr std::string_view packet_start =
    "<?xpacket begin=\"\xEF\xBB\xBF\" id=\"W5M0MpCehiHzreSzNTczkc9d\"?>\n"
    "<x:xmpmeta xmlns:x=\"adobe:ns:meta/\">\n"
    "<rdf:RDF xmlns:rdf=\"http://www.w3.org/1999/02/22-rdf-syntax-ns#\">\n"
    "<rdf:Description rdf:about=\"\" xmlns:dc=\"http://purl.org/dc/elements/1.1/\""
    " xmlns:pdf=\"http://ns.adobe.com/pdf/1.3/\" xmlns:xmp=\"http://ns.adobe.com/xap/1.0/\""
    " xmlns:pdfaid=\"http://www.aiim.org/pdfa/ns/id/\""
    " xmlns:pdfuaid=\"http://www.aiim.org/pdfua/ns/id/\">\n";
// qvPrepareMetadata looks for the end tag of rdf:RDF in this to insert more before it.
constexpr std::string_view packet_end =
    "</rdf:Description>\n</rdf:RDF>\n</x:xmpmeta>\n<?xpacket end=\"w\"?>";

// Nothing for an empty text. `container` is what the property holds its text in: a list of
// authors, a choice of languages.
void AppendProperty(std::string& packet, std::string_view name, const qvString& text,
                    std::string_view container = {}) {
  // Callers rely on this to leave out what is missing: an empty author or level needs no test of
  // theirs.
  if (text.IsEmpty()) return;
  const auto tag = [&](std::string_view before, std::string_view word, std::string_view behind) {
    packet.append(before).append(word).append(behind);
  };
  tag("<", name, ">");
  if (!container.empty()) {
    tag("<", container, ">");
    // There is one item, whatever the text holds: the authors "A, B" stay together in a single
    // rdf:li.
    packet += container == "rdf:Alt" ? "<rdf:li xml:lang=\"x-default\">" : "<rdf:li>";
  }
  opc::MetroWriteEscaped(packet, text);
  if (!container.empty()) tag("</rdf:li></", container, ">");
  tag("</", name, ">\n");
}

// "D:201012": a year, with its month and day when these are known.
std::string MakePartOfISODate(std::string_view text) {
  if (!text.starts_with("D:")) return {};
  text.remove_prefix(2);
  // Behind the mark, 4, 6 or 8 digits pass: 201012 gives 2010 and then -12. Anything else, such as
  // a text with a time, gives an empty date and so no property.
  const bool is_part = text.size() >= 4 && text.size() <= 8 && text.size() % 2 == 0 &&
                       std::ranges::all_of(text, qvIsAsciiDigit);
  std::string date;
  for (std::size_t at = 0; is_part && at < text.size(); at += at == 0 ? 4 : 2)
    date.append(at == 0 ? "" : "-").append(text.substr(at, at == 0 ? 4 : 2));
  return date;
}

// Both places of a file say the same: what has no zone in the one has none in the other.
std::string MakeISODate(std::int64_t moment, std::string_view as_in_info) {
  if (moment == 0) return MakePartOfISODate(as_in_info);
  // The text in the dictionary decides. With an offset like +02'00', or without D: in front, the
  // general ISO form is used. With Z the fields are written out and Z put behind them; without a
  // zone they end at the seconds, as in 2024-01-31T12:00:00.
  const bool is_universal = as_in_info.find('Z') != as_in_info.npos;
  const bool has_zone = as_in_info.find_first_of("+-") != as_in_info.npos;
  if (!as_in_info.starts_with("D:") || (has_zone && !is_universal))
    return qvFormatPDFDate(moment, DateStyle::ISO);
  const qvDateTime date = qvDateFromSeconds(moment);
  return FormatText("%d-%02d-%02dT%02d:%02d:%02d%s", date.year, date.month, date.day, date.hour,
                    date.minute, date.second, is_universal ? "Z" : "");
}

}  // namespace

void qvPDFMetadata::MakePacket(qvPDFDocInfo& info, const qvPDFClaim& claim) {
  // Dates are needed both as moments and as the text in the dictionary, since a moment doesn't
  // tell whether a zone was written.
  const qvPDFContent written = info.CopyContent();
  const auto date = [&](std::string_view key, std::int64_t moment) {
    const std::string text = (*written.value.GetDictionary())[key].Text().ToUTF8();
    return qvString::FromBytes(MakeISODate(moment, text));
  };
  const auto number = [](int value) { return qvString::FromBytes(std::to_string(value)); };
  std::string packet(packet_start);
  AppendProperty(packet, "dc:title", info.Title, "rdf:Alt");
  AppendProperty(packet, "dc:creator", info.Author, "rdf:Seq");
  AppendProperty(packet, "dc:description", info.Subject, "rdf:Alt");
  AppendProperty(packet, "pdf:Keywords", info.Keywords);
  AppendProperty(packet, "pdf:Producer", info.Producer);
  AppendProperty(packet, "xmp:CreatorTool", info.Creator);
  AppendProperty(packet, "xmp:CreateDate", date("CreationDate", info.CreationDate));
  AppendProperty(packet, "xmp:ModifyDate", date("ModDate", info.ModDate));
  // The number 0 would become a text that isn't empty, so AppendProperty wouldn't leave it out by
  // itself, as it does with an empty level.
  if (claim.part) AppendProperty(packet, "pdfaid:part", number(claim.part));
  AppendProperty(packet, "pdfaid:conformance", qvString::FromBytes(claim.level));
  if (claim.is_accessible) AppendProperty(packet, "pdfuaid:part", number(1));
  packet += packet_end;
  SetPacket(packet);
}

// ---- A packet that stays ---------------------------------------------------------------

namespace {

// A range of the packet that doesn't include its end; npos as the end means that nothing was
// found.
struct Place {
  std::size_t start = std::string::npos;
  std::size_t end = std::string::npos;
};

// The whole element or attribute that holds the property.
Place FindWhole(std::string_view packet, std::string_view name) {
  constexpr std::string_view white = " \t\r\n";
  // Goes on from one occurrence to the next, as the name may also stand in an end tag, in some
  // text or at the start of a longer name.
  for (std::size_t at = packet.find(name); at != packet.npos; at = packet.find(name, at + 1)) {
    const std::size_t behind = at + name.size();
    const std::size_t next = packet.find_first_not_of(white, behind);
    if (at == 0 || next == packet.npos) continue;
    // A start tag. What follows the name is checked so that dc:title isn't found in dc:titles.
    if (packet[at - 1] == '<' && (next > behind || packet[next] == '>' || packet[next] == '/')) {
      const std::size_t close = packet.find('>', next);
      if (close == packet.npos) return {};
      // An element that closes itself has no end tag; searching for one could run on into a later
      // element of the same name.
      if (packet[close - 1] == '/') return {at - 1, close + 1};
      const std::size_t end = packet.find("</" + std::string(name), close);
      const std::size_t last = end == packet.npos ? end : packet.find('>', end);
      return last == packet.npos ? Place() : Place{at - 1, last + 1};
    }
    if (packet[next] != '=' || white.find(packet[at - 1]) == white.npos) continue;
    // An attribute, up to the same kind of quote that opens its value. With pdfaid:part="1" at 10,
    // the equals sign is at 21 and the quotes at 22 and 24, so the range is 10 to 25.
    const std::size_t quote = packet.find_first_not_of(white, next + 1);
    const std::size_t end = quote == packet.npos ? quote : packet.find(packet[quote], quote + 1);
    return end == packet.npos ? Place() : Place{at, end + 1};
  }
  return {};
}

// Removes the first such place, if there is one. Offsets into the packet from before the call no
// longer hold.
void TakeOut(std::string& packet, std::string_view name) {
  const Place place = FindWhole(packet, name);
  if (place.end != packet.npos) packet.erase(place.start, place.end - place.start);
}

struct Described {
  // Also what qvGetInfoText and qvSetInfoText find the entry by.
  qvString qvPDFDocInfo::*text;
  std::string_view key;
  std::string_view name;
  std::string_view container = {};
  std::string_view other_name = {};  // says the same in another way
};
// MakePacket names its properties itself and must agree with this table in name and container.
// Follow declares just the prefixes dc and pdf, so an entry with another one needs a declaration
// there.
constexpr Described described[] = {
    {&qvPDFDocInfo::Title, "Title", "dc:title", "rdf:Alt"},
    {&qvPDFDocInfo::Author, "Author", "dc:creator", "rdf:Seq"},
    {&qvPDFDocInfo::Subject, "Subject", "dc:description", "rdf:Alt"},
    {&qvPDFDocInfo::Keywords, "Keywords", "pdf:Keywords", {}, "dc:subject"}};

// Has the host said something else? Who takes a text out that only the packet has leaves nothing
// but the mark at its key.
bool IsNew(const Described& one, const qvPDFDocInfo& info, const qvPDFDocInfo& former) {
  // Say the title stands in the packet alone and the host sets an empty one: both titles are empty
  // and equal, so the key decides, marked in info but not in former.
  return info.*one.text != former.*one.text ||
         (info.GetKeyState(one.key) && !former.GetKeyState(one.key));
}

// The words of a piece of XML: of several texts each one, with a comma between them.
std::string ReadWords(std::string_view xml) {
  constexpr std::pair<std::string_view, char> entities[] = {
      {"&lt;", '<'}, {"&gt;", '>'}, {"&quot;", '"'}, {"&apos;", '\''}, {"&amp;", '&'}};
  std::string words;
  const std::size_t length = xml.size();
  const std::size_t last_item = xml.rfind("<rdf:li");
  while (!xml.empty()) {
    if (xml.starts_with('<')) {
      const bool ends_item = xml.starts_with("</rdf:li");
      // Without a closing bracket all the rest is dropped, so broken XML ends the loop too.
      xml.remove_prefix(std::min(xml.find('>'), xml.size() - 1) + 1);
      // With the items A and B, the second starts at 18. Behind the first end tag 18 characters
      // are used up, which isn't more than 18, so a comma follows; behind the second it is 36, and
      // none does.
      const bool is_last = last_item == xml.npos || length - xml.size() > last_item;
      if (ends_item && !is_last) words += ", ";
      continue;
    }
    const auto entity = std::ranges::find_if(
        entities, [&](const auto& known) { return xml.starts_with(known.first); });
    const bool is_entity = entity != std::end(entities);
    if (is_entity || !words.empty() || xml.front() > ' ')
      words += is_entity ? entity->second : xml.front();
    // Steps over the whole entity, so that &amp;lt; becomes &lt; and isn't decoded a second time.
    xml.remove_prefix(is_entity ? entity->first.size() : 1);
  }
  words.erase(words.find_last_not_of(" \t\r\n") + 1);
  return words;
}

}  // namespace

void qvPDFMetadata::DropArchiveClaim() {
  // A packet in UTF-16 comes back from this as UTF-8, as GetPacket converts it.
  std::string packet = GetPacket();
  for (const std::string_view name : {"pdfaid:part", "pdfaid:conformance", "pdfaid:amd"})
    TakeOut(packet, name);
  SetPacket(packet);
}

std::string qvPDFMetadata::GetText(std::string_view name) const {
  const std::string packet = GetPacket();
  const auto [start, end] = FindWhole(packet, name);
  if (end == packet.npos) return {};
  const std::string_view whole = std::string_view(packet).substr(start, end - start);
  if (whole.starts_with('<')) return ReadWords(whole);
  const std::size_t quote = whole.find_first_of("\"'");
  // For dc:title="Hi", 13 characters long, the quote is at 9, and 13 - 9 - 2 leaves the 2
  // characters between the quotes.
  return ReadWords(whole.substr(quote + 1, whole.size() - quote - 2));
}

qvString qvGetInfoText(qvPDFDocument& document, qvString qvPDFDocInfo::*text) {
  const auto* const info = dynamic_cast<const qvPDFDocInfo*>(&document.GetInfo());
  const auto one = std::ranges::find(described, text, &Described::text);
  const qvPDFMetadata* const metadata = document.GetCatalog().Metadata.Get();
  if (!info) return {};
  // The dictionary comes first. The packet is asked when the text is empty and its key unmarked,
  // so a title that the host has emptied doesn't come back. The test against the end must stand
  // before the use of one->key.
  const bool is_in_packet = (info->*text).IsEmpty() && one != std::end(described) && metadata &&
                            !info->GetKeyState(one->key);
  return is_in_packet ? qvString::FromUTF8(metadata->GetText(one->name)) : info->*text;
}

void qvSetInfoText(qvPDFDocument& document, qvString qvPDFDocInfo::*text, const qvString& value) {
  auto* const info = dynamic_cast<qvPDFDocInfo*>(&document.GetInfo());
  if (!info) return;
  info->*text = value;
  const auto one = std::ranges::find(described, text, &Described::text);
  // Without the mark, an emptied text would look like one that was missing all along, to IsNew as
  // well as to qvGetInfoText.
  if (one != std::end(described)) info->SetKeyModified(one->key);
}

void qvPDFMetadata::Follow(const qvPDFDocInfo& info, const qvPDFDocInfo& former) {
  std::string packet = GetPacket();
  std::string properties;
  for (const Described& one : described) {
    if (!IsNew(one, info, former)) continue;
    const auto& [text, key, name, container, other_name] = one;
    // The old property goes even when the new text is empty; AppendProperty then adds nothing, and
    // the property is gone.
    TakeOut(packet, name);
    if (!other_name.empty()) TakeOut(packet, other_name);
    AppendProperty(properties, name, info.*text, container);
  }
  // Searched for after the removals, which shift offsets. The new block declares its prefixes
  // itself, as the kept packet may not have them.
  const std::size_t end = packet.rfind("</rdf:RDF>");
  if (!properties.empty() && end != packet.npos) {
    packet.insert(end,
                  "<rdf:Description rdf:about=\"\" xmlns:dc=\"http://purl.org/dc/elements/1.1/\""
                  " xmlns:pdf=\"http://ns.adobe.com/pdf/1.3/\">\n" +
                      properties + "</rdf:Description>\n");
  }
  SetPacket(packet);
}

// The information dictionary as the document's file has it.
static void ReadFormerInfo(qvPDFDocument& document, const qvPDFDocInfo& info,
                           qvPDFDocInfo& former) {
  if (info.GetSourceNumber()) former.Read(*info.GetSource(), info.GetSourceNumber());
  if (info.StandsInPlace()) qvReadSavedInfo(document, former);
}

// What the host has changed since the document was opened; all else in the packet stays.
static void FollowInfo(qvPDFDocument& document) {
  qvPDFMetadata* const own = document.GetCatalog().Metadata.Get();
  const auto* const info = dynamic_cast<const qvPDFDocInfo*>(&document.GetInfo());
  if (!own || own->GetSourceNumber() == 0 || !info) return;
  qvPDFDocInfo former;
  ReadFormerInfo(document, *info, former);
  // Without a change the packet isn't written anew.
  if (std::ranges::any_of(described, [&](const auto& one) { return IsNew(one, *info, former); }))
    document.GetSaveSettings().alternates.Of(*own).Follow(*info, former);
}

qvPDFClaim qvReadClaim(const qvPDFCatalog& catalog) {
  qvPDFMetadata* const own = catalog.Metadata.Get();
  // Asks the alternate, since that is where FollowInfo puts its changes. No metadata, or an
  // alternate of another type, gives an empty claim.
  const auto* const written = own ? dynamic_cast<const qvPDFMetadata*>(&own->GetAlternate()) : own;
  return written ? written->ReadClaim() : qvPDFClaim();
}

void qvPrepareMetadata(qvPDFDocument& document, PDFConformance mode, qvPDFClaim claim) {
  if (mode == PDFConformance::External) return FollowInfo(document);
  // Clears the alternate; the former packet is still read from the document's own catalog below,
  // for texts and for properties to keep.
  qvPDFCatalog& catalog = document.GetSaveSettings().alternates.Of(document.GetCatalog());
  catalog.Metadata.Clear();
  if (mode == PDFConformance::None) return;

  const std::string& version = document.GetSavedVersion();
  const bool is_archive = (mode == PDFConformance::PDFA || mode == PDFConformance::PDFA_7) &&
                          (version == "1.4" || version == "1.7");
  // PDFA with version 1.6 ends up here: part 0 and no level, so the packet claims no PDF/A.
  if (!is_archive) claim = {};
  if (is_archive && claim.part == 0) claim.part = version == "1.4" ? 1 : 2;
  // The first part has no level U.
  const bool has_level = !claim.level.empty() && !(claim.part == 1 && claim.level == "U");
  // Part 1 with U becomes B, as does a missing level; part 2 keeps its U.
  if (is_archive && !has_level) claim.level = std::string("B");
  // The mode alone decides; what the caller passed in this field doesn't count.
  claim.is_accessible = mode == PDFConformance::PDFUA;
  auto metadata = qvMakeRef<qvPDFMetadata>();
  std::vector<std::string_view> gone;
  if (auto* const info = dynamic_cast<qvPDFDocInfo*>(&document.GetInfo())) {
    // A copy, so that texts which stand in the former packet alone reach the new one without
    // changing the document's dictionary.
    qvPDFDocInfo all;
    all.CopyFrom(*info);
    qvPDFDocInfo former;
    ReadFormerInfo(document, *info, former);
    for (const Described& one : described) {
      all.*one.text = qvGetInfoText(document, one.text);
      // An emptied title is lacking in the new packet and would otherwise be brought back from the
      // former one. The other name, dc:subject, is given up when the keywords have changed.
      gone.push_back(one.name);
      if (IsNew(one, *info, former)) gone.push_back(one.other_name);
    }
    metadata->MakePacket(all, claim);
  }
  std::string packet = metadata->GetPacket();
  // Inserted before the former properties are merged, so that those it brings are already present.
  // It lands behind rdf:Description, not inside it.
  if (const std::size_t end = packet.rfind("</rdf:RDF>"); end != packet.npos)
    packet.insert(end, document.GetSaveSettings().extra_metadata);
  // Who converts a document wants it to remain what it is.
  const bool is_converted = mode != PDFConformance::XMP || document.GetSaveSettings().archive_part;
  // A plain new XMP packet without archive_part takes over nothing here.
  if (const qvPDFMetadata* const own = document.GetCatalog().Metadata.Get(); own && is_converted)
    packet = qvKeepProperties(std::move(packet), own->GetPacket(), gone, claim.part);
  metadata->SetPacket(packet);
  catalog.Metadata.Set(std::move(metadata));
}
