/*
 * Has qpdf print each file as JSON, parses that into trees of Value, and walks both trees in step
 * from the pages, the catalog and the information dictionary. Document resolves references and
 * flattens the page tree; Comparison keeps a stack of pairs still to be compared, each with the
 * way that led there. Object numbers are used to find things and to recognize pairs already met,
 * but are not compared themselves. The pairs point into the documents and page lists, which must
 * therefore stay unchanged during a run.
 */
#include "tests/support/compare_pdf.h"

#include <charconv>
#include <map>
#include <set>

#include "tests/support/files.h"

namespace {

// ---- JSON ------------------------------------------------------------------------------

struct Value {
  // The order counts: Compare takes kinds from Array on as containers, and Report uses the kind as
  // an index.
  enum Kind { Null, Word, Text, Array, Object } kind = Null;
  std::string text;  // of a word (a number, true) or a text, escapes left in it
  std::vector<Value> items;
  std::map<std::string, Value, std::less<>> members;

  // A missing name, or a value that is no object, gives a shared null value. Lookups can thus be
  // chained without checks, and the reference stays valid.
  const Value& operator[](std::string_view name) const {
    static const Value none;
    const auto found = members.find(name);
    return found != members.end() ? found->second : none;
  }
};

class Parser {
 public:
  explicit Parser(std::string_view text) : text_(text) {}

  // Reads one value and, by recursion, all within it, leaving at_ just behind it. Empty text gives
  // an empty Word, in which lookups find nothing.
  Value Next() {
    Value value;
    switch (Peek()) {
      case '{':
        value.kind = Value::Object;
        for (++at_; Peek() != '}'; Skip(',')) {
          std::string name = Quoted();
          Skip(':');
          value.members.emplace(std::move(name), Next());
        }
        ++at_;
        return value;
      case '[':
        value.kind = Value::Array;
        for (++at_; Peek() != ']'; Skip(','))
          value.items.push_back(Next());
        ++at_;
        return value;
      case '"':
        value.kind = Value::Text;
        value.text = Quoted();
        return value;
      default: {
        const std::size_t end = std::min(text_.find_first_of(",]} \n", at_), text_.size());
        value.text = text_.substr(at_, end - at_);
        value.kind = value.text == "null" ? Value::Null : Value::Word;
        at_ = end;
        return value;
      }
    }
  }

 private:
  // Moves past blanks before it looks, which the other methods rely on. At the end of the text it
  // gives a closing brace, which ends the loop over an object.
  char Peek() {
    at_ = std::min(text_.find_first_not_of(" \n", at_), text_.size());
    return at_ < text_.size() ? text_[at_] : '}';
  }
  void Skip(char c) {
    if (Peek() == c) ++at_;
  }
  std::string Quoted() {
    Peek();
    // A backslash takes the next character with it, so an escaped quote doesn't end the text:
    // "a\"b" gives a\"b. Escapes can stay, as both files are printed by the same program.
    const std::size_t begin = ++at_;
    while (at_ < text_.size() && text_[at_] != '"')
      at_ += text_[at_] == '\\' ? 2 : 1;
    return std::string(text_.substr(begin, at_++ - begin));
  }

  std::string_view text_;
  std::size_t at_ = 0;
};

// ---- Files -----------------------------------------------------------------------------

class Document {
 public:
  explicit Document(const PDFFile& file) {
    // Streams are printed inline and still encoded, so their bytes are compared as stored.
    // Messages are thrown away because RunCommand would mix standard error into the JSON.
    const std::string output =
        RunCommand("qpdf --json=2 --json-key=qpdf --json-stream-data=inline --decode-level=none " +
                   ("--password=" + ShellQuote(file.password)) + " " + ShellQuote(file.path) +
                   " 2>/dev/null")
            .output;
    const Value json = Parser(output).Next();
    // In this format "qpdf" is a pair of a header and the objects. When qpdf prints nothing,
    // objects_ stays null and the document has no pages, which Run reports.
    if (json["qpdf"].items.size() == 2) objects_ = json["qpdf"].items[1];
  }

  const Value& Trailer() const { return objects_["trailer"]["value"]; }

  // Strings start with "u:" or "b:" in this JSON and names with a slash, so a string that reads "1
  // 0 R" isn't mistaken for a reference.
  static bool IsReference(const Value& value) {
    return value.kind == Value::Text && value.text.ends_with(" R") &&
           value.text.find_first_not_of("0123456789 R") == std::string::npos;
  }

  // What the value leads to; of a stream, an object with its "dict" and "data".
  const Value& Follow(const Value& value) const {
    static const Value null;
    const Value* next = &value;
    // After 32 hops a chain counts as null, so references that lead in a circle come to an end.
    for (int hop = 0; IsReference(*next); ++hop) {
      const Value& object = objects_["obj:" + next->text];
      if (hop == 32 || object.kind == Value::Null) return null;
      next = object["stream"].kind != Value::Null ? &object["stream"] : &object["value"];
    }
    return *next;
  }

  struct Page {
    std::string reference;
    Value keys;  // with the inherited ones
  };
  std::vector<Page> Pages() const {
    std::vector<Page> pages;
    std::set<std::string> seen;
    AddPages(Follow(Trailer()["/Root"])["/Pages"], {}, seen, pages);
    return pages;
  }

 private:
  // Goes down the page tree in reading order. The inherited keys are passed by value, so what one
  // branch sets doesn't reach its siblings.
  void AddPages(const Value& node, Value inherited, std::set<std::string>& seen,
                std::vector<Page>& pages) const {
    const Value& keys = Follow(node);
    const bool is_node = keys["/Kids"].kind != Value::Null;
    // A node that was met before is passed over; otherwise a tree that contains itself would never
    // end.
    if (is_node && !seen.insert(node.text).second) return;
    for (const char* name : {"/MediaBox", "/CropBox", "/Rotate", "/Resources"}) {
      if (keys[name].kind != Value::Null) inherited.members[name] = keys[name];
    }
    if (is_node) {
      for (const Value& kid : Follow(keys["/Kids"]).items)
        AddPages(kid, inherited, seen, pages);
      return;
    }
    Value all = keys;
    all.kind = Value::Object;
    // merge adds just the names that the page lacks, so its own entries win. Parent goes because
    // the shape of the tree may differ between files.
    all.members.merge(inherited.members);
    for (const char* name : {"/Parent", "/Type"})
      all.members.erase(name);
    pages.push_back({node.text, std::move(all)});
  }

  Value objects_;
};

// Compares by value, so 1 and 1.0 are the same. Words such as true don't parse and give false.
bool IsSameNumber(const std::string& a, const std::string& b) {
  double numbers[2] = {};
  for (int i = 0; i < 2; ++i) {
    const std::string& text = i ? b : a;
    if (std::from_chars(text.data(), text.data() + text.size(), numbers[i]).ec != std::errc())
      return false;
  }
  return numbers[0] == numbers[1];
}

// Goes through both files side by side.
class Comparison {
 public:
  Comparison(const Document& a, const Document& b) : a_(a), b_(b) {}

  std::vector<std::string> Run(std::size_t most) {
    // These stand as long as open_ points into them.
    const auto pages_a = a_.Pages();
    const auto pages_b = b_.Pages();
    if (pages_a.size() != pages_b.size() || pages_a.empty()) {
      return {std::to_string(pages_a.size()) + " pages, " + std::to_string(pages_b.size()) +
              " pages"};
    }
    // The page pairs are all known before the first comparison, so that a link to a later page is
    // recognized as well.
    for (std::size_t i = 0; i < pages_a.size(); ++i) {
      pages_.emplace(pages_a[i].reference, pages_b[i].reference);
      Add(pages_a[i].keys, pages_b[i].keys, "page " + std::to_string(i + 1));
    }
    for (const char* name : {"/Root", "/Info"})
      CompareMembers(a_.Follow(a_.Trailer()[name]), b_.Follow(b_.Trailer()[name]), name);
    while (!open_.empty() && differences_.size() < most) {
      // Taken off the stack first, since Compare pushes new pairs and may move the elements. The
      // last pair added is compared first, so catalog and information dictionary come before the
      // pages.
      const Pair pair = std::move(open_.back());
      open_.pop_back();
      Compare(pair);
    }
    return std::move(differences_);
  }

 private:
  struct Pair {
    const Value* a;
    const Value* b;
    std::string way;
  };

  void Add(const Value& a, const Value& b, std::string way) {
    open_.push_back({&a, &b, std::move(way)});
  }

  void Compare(const Pair& pair) {
    if (Document::IsReference(*pair.a)) {
      // A reference to a page is right when the other file refers to the matching page. It isn't
      // followed, as the pages are compared on their own.
      const auto page = pages_.find(pair.a->text);
      if (page != pages_.end()) {
        if (page->second != pair.b->text) Report(pair);
        return;
      }
      // Objects refer back to each other, so each pair of references is followed once. The pair is
      // kept rather than one number, because an object may face different partners.
      if (!seen_.emplace(pair.a->text, pair.b->text).second) return;
    }
    const Value& a = a_.Follow(*pair.a);
    const Value& b = b_.Follow(*pair.b);
    // An empty list may be written where there was none.
    if (a.kind == Value::Null && b.kind >= Value::Array && b.items.empty() && b.members.empty())
      return;
    if (a.kind != b.kind || a.items.size() != b.items.size()) return Report(pair);
    if (a.kind == Value::Object) return CompareMembers(a, b, pair.way);
    // Numbers may be written differently; names, strings and stream data must match exactly.
    if (a.text != b.text && !(a.kind == Value::Word && IsSameNumber(a.text, b.text)))
      return Report(pair);
    for (std::size_t i = 0; i < a.items.size(); ++i)
      Add(a.items[i], b.items[i], pair.way + '[' + std::to_string(i) + ']');
  }

  void CompareMembers(const Value& a, const Value& b, const std::string& way) {
    // The page tree may be built differently; its pages were already collected with their
    // inherited keys.
    if (a["/Type"].text == "/Pages" && b["/Type"].text == "/Pages") return;
    using Names = std::set<std::string, std::less<>>;
    static const Names everywhere = {"/Length", "/ProcSet", "/Perms"};
    static const Names of_info = {"/CreationDate", "/ModDate", "/Producer"};
    // The dates and Producer are passed over in the information dictionary alone. A CreationDate
    // elsewhere, say in an annotation, still counts.
    const auto is_written_anew = [&](const std::string& name) {
      return everywhere.contains(name) || (way == "/Info" && of_info.contains(name));
    };
    // The names of both sides are joined, so a key that one file lacks is compared with null.
    std::set<std::string> names;
    for (const Value* side : {&a, &b}) {
      for (const auto& [name, value] : side->members)
        names.insert(name);
    }
    for (const std::string& name : names) {
      if (!is_written_anew(name)) Add(a[name], b[name], way + name);
    }
  }

  // Gives lines such as "page 1/MediaBox: array of 4 | array of 6". Texts are cut to 80 bytes, so
  // two long ones can look alike here and still differ.
  void Report(const Pair& pair) {
    const auto show = [](const Document& document, const Value& value) {
      const Value& found = document.Follow(value);
      constexpr const char* kinds[] = {"null", "", "", "array of ", "dictionary of "};
      if (found.kind == Value::Word || found.kind == Value::Text) return found.text.substr(0, 80);
      return kinds[found.kind] + std::to_string(found.items.size() + found.members.size());
    };
    differences_.push_back(pair.way + ": " + show(a_, *pair.a) + " | " + show(b_, *pair.b));
  }

  const Document& a_;
  const Document& b_;
  std::map<std::string, std::string> pages_;  // from the one file to the other
  std::set<std::pair<std::string, std::string>> seen_;
  std::vector<Pair> open_;
  std::vector<std::string> differences_;
};

}  // namespace

// The order of the files matters: an empty list is accepted in b where a has nothing, but not the
// other way round.
std::vector<std::string> ComparePDF(const PDFFile& a, const PDFFile& b, std::size_t most) {
  const Document first(a);
  const Document second(b);
  return Comparison(first, second).Run(most);
}
