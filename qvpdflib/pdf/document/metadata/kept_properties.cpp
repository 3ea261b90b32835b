/*
 * Carries XMP properties of a former metadata packet over into a new one. Both are read into
 * trees, and the properties are gathered from their descriptions. Those that the new packet has
 * itself, that the caller calls gone or that claim PDF/A are dropped, and for an archive also
 * those that it doesn't allow. The rest are mended, grouped by namespace and written as further
 * descriptions before the end of the new packet's RDF; its own text stays as it was.
 */
#include "pdf/document/metadata/kept_properties.h"

#include <algorithm>
#include <map>
#include <set>
#include <span>
#include <utility>
#include <vector>

#include "core/packages/metro_string.h"
#include "platform/formats/xml.h"

namespace {

// Names in this namespace and the next are syntax, not properties: they are never collected as
// such, and always allowed inside one.
constexpr std::string_view rdf = "http://www.w3.org/1999/02/22-rdf-syntax-ns#";
constexpr std::string_view xml = "http://www.w3.org/XML/1998/namespace";
// A former claim to be PDF/A says nothing about the new file, so it isn't carried over.
constexpr std::string_view archive_claim = "http://www.aiim.org/pdfa/ns/id/";

// ---- A packet as a tree ------------------------------------------------------------------

struct XmpName {
  std::string space;
  std::string prefix;
  std::string name;
  // Prefixes don't count, as packets may choose others for the same namespace. They only matter
  // for writing.
  bool Is(std::string_view other_space, std::string_view other_name) const {
    return space == other_space && name == other_name;
  }
};

// An element, or an attribute that stands for one.
struct XmpPart {
  XmpName name;
  std::string text;
  // Attributes are parts too, because RDF lets a simple property stand as an attribute. Searching
  // and filtering can then treat both alike.
  std::vector<XmpPart> attributes = {};
  std::vector<XmpPart> parts = {};

  // Elements come before attributes, and only direct ones are looked at. The pointer leads into
  // this part's lists and holds until they change.
  const XmpPart* Find(std::string_view space, std::string_view wanted) const {
    for (const auto* const list : {&parts, &attributes}) {
      const auto found = std::ranges::find_if(
          *list, [&](const XmpPart& part) { return part.name.Is(space, wanted); });
      if (found != list->end()) return &*found;
    }
    return nullptr;
  }
};

XmpName MakeName(std::string_view name, qvXmlReader::Space space) {
  // Copied into strings, as the tree outlives the reader and the packet's buffer may change.
  return {std::string(space.address), std::string(space.prefix), std::string(name)};
}

// All or, when it is no XML, nothing.
XmpPart ReadTree(std::string_view packet) {
  using enum qvXmlReader::Node;
  // Bounds the nesting, and with it the depth of the functions below that call themselves for each
  // level.
  constexpr int deepest = 64;
  qvXmlReader reader({reinterpret_cast<const std::uint8_t*>(packet.data()), packet.size()},
                     deepest);
  // A stack of the elements still open, on top of a nameless root. For an element a with b inside
  // it grows from 1 to 3 and shrinks back to 1; End then returns the root with a in it.
  std::vector<XmpPart> open(1);
  while (true) {
    switch (reader.Next()) {
      case Element: {
        XmpPart part{MakeName(reader.Name(), reader.NameSpace()), {}};
        for (const qvXmlReader::Attribute& each : reader.Attributes())
          part.attributes.push_back({MakeName(each.name, each.space), std::string(each.value)});
        open.push_back(std::move(part));
        break;
      }
      case EndElement: {
        // The element must leave the stack before it is added, so that back() is its parent. The
        // reader has to report an end only for an element that was opened.
        XmpPart done = std::move(open.back());
        open.pop_back();
        open.back().parts.push_back(std::move(done));
        break;
      }
      case Text:
        // Text may come in pieces, so it is appended. Blanks between inner elements are gathered
        // too, but WriteXmp leaves them out.
        open.back().text += reader.Text();
        break;
      case End:
        return std::move(open.front());
      default:
        // What was read so far is dropped, so a broken packet yields no properties at all.
        return {};
    }
  }
}

void CollectProperties(const XmpPart& part, std::vector<XmpPart>& properties) {
  // Goes down until it meets a description and not into it, so a description within a value
  // remains part of that property.
  if (!part.name.Is(rdf, "Description")) {
    for (const XmpPart& inner : part.parts)
      CollectProperties(inner, properties);
    return;
  }
  for (const auto* const list : {&part.attributes, &part.parts}) {
    std::ranges::copy_if(*list, std::back_inserter(properties), [](const XmpPart& property) {
      // Leaves out what belongs to the description itself, such as rdf:about or xml:lang, and
      // names without a namespace.
      return property.name.space != rdf && property.name.space != xml &&
             !property.name.space.empty();
    });
  }
}

// ---- What may stand in an archive --------------------------------------------------------

struct XmpSchema {
  std::string_view prefix;
  std::string_view space;
  // Names have a blank on both sides, the first and last too, so that a search with blanks finds
  // whole words only.
  std::string_view names;  // between blanks; empty = all
  int first_part = 1;      // of PDF/A that knows them
};
// Several rows may share a namespace, and their names add up. Label and Rating stand in a row from
// part 2 on, so part 1 refuses them while it still takes CreateDate.
constexpr XmpSchema schemas[] = {
    {"dc", "http://purl.org/dc/elements/1.1/",
     " contributor coverage creator date description format identifier language publisher relation "
     "rights source subject title type "},
    {"xmp", "http://ns.adobe.com/xap/1.0/",
     " Advisory BaseURL CreateDate CreatorTool Identifier ModifyDate Nickname Thumbnails "},
    {"xmp", "http://ns.adobe.com/xap/1.0/", " Label Rating ", 2},
    {"xmpGImg", "http://ns.adobe.com/xap/1.0/g/img/", " format height width image "},
    {"xmpRights", "http://ns.adobe.com/xap/1.0/rights/",
     " Certificate Marked Owner UsageTerms WebStatement "},
    {"xmpMM", "http://ns.adobe.com/xap/1.0/mm/",
     " DerivedFrom DocumentID History ManagedFrom Manager ManageTo ManageUI ManagerVariant "
     "RenditionClass RenditionParams VersionID Versions LastURL RenditionOf SaveID "},
    {"xmpMM", "http://ns.adobe.com/xap/1.0/mm/", " InstanceID ", 2},
    {"stEvt", "http://ns.adobe.com/xap/1.0/sType/ResourceEvent#",
     " action instanceID parameters softwareAgent when "},
    {"stRef", "http://ns.adobe.com/xap/1.0/sType/ResourceRef#",
     " instanceID documentID versionID renditionClass renditionParams manager managerVariant "
     "manageTo manageUI "},
    {"stVer", "http://ns.adobe.com/xap/1.0/sType/Version#",
     " comments event modifyDate modifier version "},
    {"xmpBJ", "http://ns.adobe.com/xap/1.0/bj/", " JobRef "},
    {"stJob", "http://ns.adobe.com/xap/1.0/sType/Job#", " name id url "},
    {"xmpTPg", "http://ns.adobe.com/xap/1.0/t/pg/", " MaxPageSize NPages "},
    {"stDim", "http://ns.adobe.com/xap/1.0/sType/Dimensions#", " w h unit "},
    {"pdf", "http://ns.adobe.com/pdf/1.3/", " Keywords Producer "},
    {"photoshop", "http://ns.adobe.com/photoshop/1.0/",
     " AuthorsPosition CaptionWriter Category City Country Credit DateCreated Headline "
     "Instructions Source State SupplementalCategories TransmissionReference Urgency "},
    {"pdfaExtension", "http://www.aiim.org/pdfa/ns/extension/", ""},
    {"pdfaSchema", "http://www.aiim.org/pdfa/ns/schema#", ""},
    {"pdfaProperty", "http://www.aiim.org/pdfa/ns/property#", ""},
    {"pdfaType", "http://www.aiim.org/pdfa/ns/type#", ""},
    {"pdfaField", "http://www.aiim.org/pdfa/ns/field#", ""},
};
constexpr std::string_view extensions = "http://www.aiim.org/pdfa/ns/extension/";

// Decides which names a part of PDF/A accepts: those of the table above, and those that a packet
// declares in its extension schemas.
class AllowedProperties {
 public:
  AllowedProperties(const XmpPart& declaring, int part) : part_(part) { Declare(declaring); }

  void RemoveOthers(std::vector<XmpPart>& list) const {
    // Each level is checked on its own: an unknown field disappears from a structure while the
    // property around it stays.
    std::erase_if(list, [&](const XmpPart& part) { return !Allows(part.name); });
    for (XmpPart& part : list) {
      RemoveOthers(part.attributes);
      RemoveOthers(part.parts);
    }
  }

 private:
  // Schemas and types say in the same way which names they have.
  void Declare(const XmpPart& part) {
    // A part with a namespaceURI says which namespace it describes; the names are then gathered
    // from everything below it. Properties and fields use different namespaces, so a type declared
    // inside a schema doesn't mix its fields with the schema's properties. Two declarations for
    // one namespace are merged.
    for (const auto& [of, with] : {std::pair("schema#", "property#"), {"type#", "field#"}}) {
      const std::string start = "http://www.aiim.org/pdfa/ns/";
      if (const XmpPart* const space = part.Find(start + of, "namespaceURI"))
        AddNames(part, start + with, declared_[space->text]);
    }
    for (const XmpPart& inner : part.parts)
      Declare(inner);
  }
  static void AddNames(const XmpPart& part, const std::string& space,
                       std::set<std::string>& names) {
    if (const XmpPart* const name = part.Find(space, "name")) names.insert(name->text);
    for (const XmpPart& inner : part.parts)
      AddNames(inner, space, names);
  }

  bool Allows(const XmpName& name) const {
    // RDF containers and xml:lang carry the structure of allowed values, so they must pass in any
    // part.
    if (name.space == rdf || name.space == xml) return true;
    const auto own = declared_.find(name.space);
    if (own != declared_.end() && own->second.contains(name.name)) return true;
    // A namespace alone isn't enough, unless its row has no names. The blanks keep "Manage" from
    // matching "ManageTo".
    return std::ranges::any_of(schemas, [&](const XmpSchema& schema) {
      return schema.space == name.space && schema.first_part <= part_ &&
             (schema.names.empty() ||
              schema.names.find(' ' + name.name + ' ') != std::string_view::npos);
    });
  }

  int part_;
  std::map<std::string, std::set<std::string>, std::less<>> declared_;
};

// ---- Writing -----------------------------------------------------------------------------

using Prefixes = std::map<std::string, std::string>;

// Adds a namespace declaration unless the prefix already stands for that namespace. It writes an
// attribute, so the text must end inside an open start tag. A prefix that stood for another
// namespace is declared anew.
void Declare(const XmpName& name, Prefixes& known, std::string& out) {
  const auto [place, is_new] = known.try_emplace(name.prefix);
  if (!is_new && place->second == name.space) return;
  place->second = name.space;
  out += name.prefix.empty() ? " xmlns=\"" : " xmlns:" + name.prefix + "=\"";
  opc::MetroWriteEscaped(out, name.space);
  out += '"';
}

// All that the properties use, but for prefixes that stand for several.
void DeclareAll(std::span<const XmpPart> parts, Prefixes& known, std::string& out) {
  for (const XmpPart& part : parts) {
    // The first namespace of a prefix wins here. Where the same prefix means another one, WriteXmp
    // declares it again on the element itself.
    if (!known.contains(part.name.prefix) && !part.name.space.empty())
      Declare(part.name, known, out);
    DeclareAll(part.attributes, known, out);
    DeclareAll(part.parts, known, out);
  }
}

// The prefixes are passed by value on purpose: a declaration holds for this element and what is
// inside it, and must not be taken for known by the elements after it.
void WriteXmp(const XmpPart& part, Prefixes known, std::string& out) {
  const auto full_name = [](const XmpName& name) {
    return name.prefix.empty() ? name.name : name.prefix + ':' + name.name;
  };
  out += '<' + full_name(part.name);
  const auto declare = [&](const XmpName& name) { Declare(name, known, out); };
  declare(part.name);
  for (const XmpPart& attribute : part.attributes) {
    // In XML an attribute without a prefix has no namespace, not even the default one, so there is
    // nothing to declare.
    if (!attribute.name.prefix.empty()) declare(attribute.name);
    out += ' ' + full_name(attribute.name) + "=\"";
    opc::MetroWriteEscaped(out, attribute.text);
    out += '"';
  }
  out += '>';
  // Text is written only for an element without others inside; otherwise it is taken for the
  // blanks between them.
  if (part.parts.empty()) opc::MetroWriteEscaped(out, part.text);
  for (const XmpPart& inner : part.parts)
    WriteXmp(inner, known, out);
  out += "</" + full_name(part.name) + '>';
}

// Some programs write a mere text where a property is a list, or has a language.
void MendContainer(XmpPart& property) {
  // The kind of list that each Dublin Core property takes: Alt for texts by language, Seq where
  // order counts, Bag where it doesn't.
  constexpr std::pair<std::string_view, std::string_view> containers[] = {
      {"title", "Alt"},    {"description", "Alt"}, {"rights", "Alt"},   {"creator", "Seq"},
      {"date", "Seq"},     {"contributor", "Bag"}, {"language", "Bag"}, {"publisher", "Bag"},
      {"relation", "Bag"}, {"subject", "Bag"},     {"type", "Bag"}};
  const auto* const container =
      std::ranges::find(containers, std::string_view(property.name.name),
                        &std::pair<std::string_view, std::string_view>::first);
  if (property.name.space != "http://purl.org/dc/elements/1.1/" ||
      container == std::end(containers))
    return;
  const bool has_language = container->second == "Alt";
  const XmpPart language{{std::string(xml), "xml", "lang"}, "x-default"};
  if (!property.parts.empty()) {  // or they take another kind of list
    XmpPart& list = property.parts[0];
    // A value with some other structure is left as it is.
    if (!list.name.Is(rdf, "Seq") && !list.name.Is(rdf, "Bag") && !list.name.Is(rdf, "Alt")) return;
    // Only the kind changes and the items stay: a subject in a Seq becomes the same items in a
    // Bag.
    list.name.name = container->second;
    for (XmpPart& item : list.parts) {
      // An item that has attributes may name its language already, so it is left alone.
      if (has_language && item.attributes.empty()) item.attributes.push_back(language);
    }
    return;
  }
  const auto make = [](std::string_view name) {
    return XmpPart{{std::string(rdf), "rdf", std::string(name)}, {}};
  };
  XmpPart item = make("li"), list = make(container->second);
  // The text moves into the item, so that it isn't there twice. A title "Report" becomes an Alt
  // with one li, marked x-default, that holds "Report".
  item.text = std::exchange(property.text, {});
  if (has_language) item.attributes.push_back(language);
  list.parts.push_back(std::move(item));
  property.parts.push_back(std::move(list));
}

// Many readers look for namespaces only there, and for the declarations of other schemas in a
// description of their own.
void WriteDescription(std::span<const XmpPart> properties, std::string& out) {
  // These count as declared. For rdf that relies on the RDF element around the place where the
  // text is inserted.
  Prefixes known{{"", ""}, {"rdf", std::string(rdf)}, {"xml", std::string(xml)}};
  out += "<rdf:Description rdf:about=\"\"";
  // Must happen before the next line closes the start tag.
  DeclareAll(properties, known, out);
  out += ">\n";
  for (const XmpPart& property : properties) {
    WriteXmp(property, known, out);
    out += '\n';
  }
  out += "</rdf:Description>\n";
}

}  // namespace

std::string qvKeepProperties(std::string packet, std::string_view former,
                             std::span<const std::string_view> gone, int part) {
  const XmpPart before = ReadTree(former);
  const XmpPart now = ReadTree(packet);
  // The new text goes before the last closing tag. A packet that lacks it under exactly this
  // prefix is returned unchanged.
  const std::size_t end = packet.rfind("</rdf:RDF>");
  if (end == packet.npos) return packet;
  std::vector<XmpPart> kept;
  std::vector<XmpPart> known;
  CollectProperties(before, kept);
  CollectProperties(now, known);
  std::erase_if(kept, [&](const XmpPart& property) {
    const XmpName& name = property.name;
    const bool is_gone = std::ranges::any_of(schemas, [&](const XmpSchema& schema) {
      // The list of gone names uses the prefixes of the table, so "xmp:CreateDate" also hits a
      // former packet that wrote another prefix. A property whose namespace isn't in the table
      // can't be called gone.
      const std::string full = std::string(schema.prefix) + ':' + name.name;
      return schema.space == name.space && std::ranges::find(gone, full) != gone.end();
    });
    return is_gone || name.space == archive_claim ||
           std::ranges::any_of(
               known, [&](const XmpPart& other) { return other.name.Is(name.space, name.name); });
  });
  // With 0 there is no archive to satisfy, and properties of any namespace stay.
  if (part != 0) {
    // There can be but one list of declarations.
    const bool declares = std::ranges::any_of(
        known, [](const XmpPart& property) { return property.name.space == extensions; });
    // If the new packet declares schemas, only its declarations count, as the former ones were
    // dropped above as a property it already has. Otherwise the former declarations decide, and
    // are kept along with the properties.
    AllowedProperties(declares ? now : before, part).RemoveOthers(kept);
  }
  std::ranges::for_each(kept, MendContainer);
  std::string text;
  for (auto first = kept.begin(); first != kept.end();) {
    // A copy, because the partition moves the properties about, and a reference to the first one's
    // namespace could change under it.
    const std::string space = first->name.space;
    // Brings all of one namespace to the front and keeps their order: dc, xmp, dc becomes dc, dc,
    // xmp, which gives two descriptions.
    const auto last = std::stable_partition(
        first, kept.end(), [&](const XmpPart& property) { return property.name.space == space; });
    WriteDescription({first, last}, text);
    first = last;
  }
  // The position found earlier is still right, as nothing has changed the packet since. Without
  // kept properties the text is empty.
  return packet.insert(end, text);
}
