// Whether a DOCX package is sound: well-formed, valid, and without references that lead nowhere.
#include <set>

#include "platform/formats/xml.h"
#include "tests/export/docx/docx_file.h"

namespace {

using Parts = std::map<std::string, std::string>;

// Gathers what the parts define and what they refer to, both as keys of a sort and a name, and
// compares the two at the end. An empty result means that no problem was found. An object is good
// for one run, and it only refers to the parts, so they must outlive it.
class PackageCheck {
 public:
  explicit PackageCheck(const Parts& parts) : parts_(parts) {}

  std::vector<std::string> Run() {
    for (const auto& [name, bytes] : parts_) {
      if (name.ends_with(".xml") || name.ends_with(".rels")) Read(name, bytes);
    }
    // Needed even if no relationship leads to it.
    Need("part", "word/document.xml", "the package");
    for (const auto& [name, bytes] : parts_) {
      defined_.insert("part " + name);
      const bool has_own_type = name.ends_with(".xml") && name != "[Content_Types].xml";
      // An XML part needs an entry under its full name, such as /word/document.xml. Other parts,
      // and the list of types itself, are looked up by extension: word/_rels/document.xml.rels
      // needs rels.
      Need("type", has_own_type ? "/" + name : name.substr(name.rfind('.') + 1), name);
    }
    // Compared only after all parts are read, because a reference may come before its definition
    // or stand in another part.
    for (const auto& [thing, user] : needed_) {
      if (!defined_.contains(thing)) problems_.push_back(user + " needs the " + thing);
    }
    Validate();
    return problems_;
  }

 private:
  void Define(const std::string& sort, const std::string& name) {
    if (!defined_.insert(sort + " " + name).second)
      problems_.push_back("twice: " + sort + " " + name);
  }
  void Need(const std::string& sort, const std::string& name, const std::string& user) {
    // The map keeps the first user of a thing, so something missing is reported once, however
    // often it is used.
    needed_.emplace(sort + " " + name, user);
  }

  void Read(const std::string& part, const std::string& bytes) {
    qvXmlReader reader({reinterpret_cast<const std::uint8_t*>(bytes.data()), bytes.size()});
    int open_fields = 0;
    for (auto node = reader.Next(); node != qvXmlReader::Node::End; node = reader.Next()) {
      // What follows an error can't be read, so the rest of the part is left out, and with it the
      // count of its fields.
      if (node == qvXmlReader::Node::Error)
        return problems_.push_back(part + ": " + reader.ErrorText());
      if (node == qvXmlReader::Node::Text && reader.Text().starts_with(" PAGEREF ")) {
        // The prefix has 9 characters. What follows up to the next space is the bookmark, or the
        // whole rest if there is no space.
        const std::string_view rest = reader.Text().substr(9);
        Need("bookmark", std::string(rest.substr(0, rest.find(' '))), part);
      }
      if (node != qvXmlReader::Node::Element) continue;
      const auto field = reader.GetAttribute("fldCharType");
      // Adds one for a beginning and takes one off for an end. Other values, or no such attribute,
      // change nothing.
      open_fields += (field == "begin") - (field == "end");
      part.ends_with(".rels") ? ReadRelationship(part, reader) : ReadElement(part, reader);
    }
    if (open_fields != 0) problems_.push_back(part + ": a field has no end, or no beginning");
  }

  void ReadRelationship(const std::string& part, const qvXmlReader& element) {
    if (element.Name() != "Relationship") return;
    const std::size_t at = part.find("_rels/");
    const std::string folder = part.substr(0, at);
    // From word/_rels/document.xml.rels this makes word/document.xml: 6 characters of _rels/ and 5
    // of .rels fall away, which are the 11. For _rels/.rels the owner is empty, which stands for
    // the package.
    const std::string owner = folder + part.substr(at + 6, part.size() - at - 11);
    Define("relationship", owner + " " + std::string(element.GetAttribute("Id").value_or("")));
    // A target with a mode is taken to lie outside the package. The others are relative to the
    // folder above _rels, so styles.xml becomes word/styles.xml.
    if (!element.GetAttribute("TargetMode"))
      Need("part", folder + std::string(element.GetAttribute("Target").value_or("")), part);
  }

  void ReadElement(const std::string& part, const qvXmlReader& element) {
    struct Rule {
      std::string_view element, attribute;
      const char* sort;
      bool defines = false;
    };
    // Elements and attributes go by their names without a prefix. One element may match several
    // rules: a bookmarkStart defines both its name and its id.
    static constexpr Rule rules[] = {
        {"Default", "Extension", "type", true},
        {"Override", "PartName", "type", true},
        {"bookmarkStart", "name", "bookmark", true},
        {"bookmarkStart", "id", "bookmark id", true},
        {"bookmarkEnd", "id", "bookmark id"},
        {"hyperlink", "anchor", "bookmark"},
        {"style", "styleId", "style", true},
        {"rStyle", "val", "style"},
        {"pStyle", "val", "style"},
        {"num", "numId", "list", true},
        {"numId", "val", "list"},
        {"abstractNum", "abstractNumId", "kind of list", true},
        {"abstractNumId", "val", "kind of list"},
        {"numPicBullet", "numPicBulletId", "bullet", true},
        {"lvlPicBulletId", "val", "bullet"},
        {"docPr", "id", "drawing", true},
    };
    for (const auto& [name, value, space] : element.Attributes()) {
      const std::string text(value);
      // The ids of relationships count only within their part, so the key carries the part's name,
      // just as ReadRelationship builds it from the owner. Other ids, such as the number of a
      // drawing, don't begin with an r.
      if ((name == "id" || name == "embed") && text.starts_with('r'))
        Need("relationship", part + " " + text, part);
      if (name == "href" && text.starts_with('#')) Need("bookmark", text.substr(1), part);
      for (const Rule& rule : rules) {
        if (rule.element == element.Name() && rule.attribute == name)
          rule.defines ? Define(rule.sort, text) : Need(rule.sort, text, part);
      }
    }
  }

  // The schemas come with the corpus.
  void Validate() {
    const std::filesystem::path schema = CorpusFile("docx/schemas/all.xsd");
    // Without the schemas this step is skipped, and the checks made before it still count.
    if (schema.empty()) return;
    const TemporaryFolder folder;
    for (const auto& [name, bytes] : parts_) {
      // The parts are written side by side without their folder, so that one pattern finds them
      // all.
      if (name.starts_with("word/") && name.ends_with(".xml"))
        WriteFileBytes(folder / name.substr(5), bytes);
    }
    // The pattern stays outside the quotes, or the shell wouldn't expand it.
    const CommandResult result = RunCommand("xmllint --noout --schema " + ShellQuote(schema) + " " +
                                            ShellQuote(folder.Path()) + "/*.xml");
    if (result.status != 0) problems_.push_back(result.output.substr(0, 2000));
  }

  const Parts& parts_;
  std::set<std::string> defined_;
  std::map<std::string, std::string> needed_;  // and by whom
  std::vector<std::string> problems_;
};

}  // namespace

std::vector<std::string> CheckDocxPackage(const Parts& parts) {
  return PackageCheck(parts).Run();
}
