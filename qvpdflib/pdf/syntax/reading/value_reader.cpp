/*
 * Builds one value out of a lexer's tokens, without recursion. Values lie in one flat list, and a
 * second list notes for each open bracket where its items begin. A closing bracket folds what lies
 * behind that place into one array or dictionary, which is then a single item of the bracket
 * around it. Damage is mended where it can be and noted in a flag. That flag, both lists and the
 * memory count start afresh with each Read.
 */
#include "pdf/syntax/reading/value_reader.h"

#include <limits>
#include <unordered_map>

namespace {

constexpr std::uint32_t highest_object_number = 8'388'607;

// What ends an object, whatever is still open in it.
bool EndsObject(std::string_view word) {
  return word == "endobj" || word == "stream" || word == "endstream" || word == "obj" ||
         word == "xref" || word == "trailer" || word == "startxref";
}

// "number generation R"; an impossible number leads to no object.
qvVariant MakeReference(const qvVariant& number, const qvVariant& generation) {
  const std::int64_t n = number.ToInteger64();
  const std::int64_t g = generation.ToInteger64();
  if (n <= 0 || n > highest_object_number) return qvVariant::ImpossibleReference();
  // A generation outside 0 to 65535 becomes 0, and the reference still stands.
  return qvVariant::Reference(static_cast<std::uint32_t>(n),
                              static_cast<std::uint16_t>(g >= 0 && g < 65536 ? g : 0));
}

bool NamesFile(const qvVariant& key) {
  return key.IsName("F") || key.IsName("UF");
}

// The lexer's last string, which is the path of a file. Some programs write its backslashes as they
// are: one that begins no escape stays.
std::string ReadPath(qvPDFLexer& lexer) {
  const std::string path(lexer.GetText());
  const std::int64_t start = lexer.GetTokenPos();
  const std::int64_t end = lexer.GetPos();
  const auto length = static_cast<std::size_t>(end - start);
  constexpr std::size_t brackets = 2;
  constexpr std::size_t longest = 2048;
  // If the text is just the two brackets shorter than what is written, no backslash was lost.
  // "(C:\docs)" has 9 bytes but decodes to the 6 of "C:docs", so it goes on.
  if (length <= path.size() + brackets || length > longest || !lexer.SetPos(start)) return path;
  const std::string written(lexer.Peek(length));
  lexer.SetPos(end);
  // A string in hex digits has no escapes to mend.
  if (!written.starts_with('(')) return path;
  std::string escaped;
  for (std::size_t i = 0; i < written.size(); ++i) {
    escaped += written[i];
    // The character behind a backslash is taken along with it, so the second of two backslashes
    // begins no escape of its own. "\d" becomes "\\d", but "\t" stays and is still read as a tab.
    if (written[i] != '\\' || ++i == written.size()) continue;
    constexpr std::string_view escapes = "()\\bfnrt01234567\r\n";
    if (escapes.find(written[i]) == escapes.npos) escaped += '\\';
    escaped += written[i];
  }
  qvPDFLexer again(escaped);
  again.NextToken();
  return std::string(again.GetText());
}

}  // namespace

// Begins with the token the lexer already holds, not the next one. On false, the caller's value is
// left untouched.
bool qvPDFValueReader::Read(qvPDFLexer& lexer, qvVariant& value) {
  using Tag = qvVariant::Tag;
  constexpr std::size_t most_room_kept = 1 << 16;
  // Clearing keeps the capacity, so after a huge object the list itself is replaced.
  if (items_.capacity() > most_room_kept) items_ = {};
  items_.clear();
  open_.clear();
  had_problems_ = false;
  memory_ = 0;
  for (PDFToken token = lexer.GetToken();; token = lexer.NextToken()) {
    // The list of items grows to twice its size.
    if (!limits_->Allows(memory_ + 2 * items_.size() * sizeof(qvVariant))) return false;
    switch (token) {
      case PDFToken::Name:
        items_.push_back(qvVariant::Name(lexer.GetText()));
        break;
      case PDFToken::String:
        items_.push_back(qvVariant::ByteString(!items_.empty() && NamesFile(items_.back())
                                                   ? std::string_view(ReadPath(lexer))
                                                   : lexer.GetText()));
        break;
      case PDFToken::Integer:
      case PDFToken::Real:
        items_.push_back(lexer.GetNumber());
        break;
      case PDFToken::DictionaryStart:
      case PDFToken::ArrayStart:
        if (open_.size() >= static_cast<std::size_t>(limits_->Get().nesting)) return false;
        open_.push_back({items_.size(), token == PDFToken::DictionaryStart});
        continue;
      case PDFToken::DictionaryEnd:
      case PDFToken::ArrayEnd:
        if (open_.empty()) return false;
        if (!Close(token == PDFToken::DictionaryEnd)) had_problems_ = true;
        break;
      case PDFToken::End:
        if (open_.empty()) return false;
        had_problems_ = true;
        while (!open_.empty())
          CloseInnermost();
        break;
      default:
        if (open_.empty() || !EndsObject(lexer.GetText())) {
          TakeKeyword(lexer.GetText());
          // The word made no value, as "endobj" right behind "obj"; qvPDFSource::ReadBehind takes
          // that case for null.
          if (open_.empty() && items_.empty()) return false;
          break;
        }
        // Goes back before the word, as the caller needs it: TakeStream looks for "stream" behind
        // a dictionary, even one that was never closed.
        lexer.SetPos(lexer.GetTokenPos());
        had_problems_ = true;
        while (!open_.empty())
          CloseInnermost();
    }
    if (open_.empty()) break;
  }
  // With no bracket open the loop ends at the first integer, so "12 0 R" has to be completed here.
  if (items_[0].GetTag() == Tag::Integer) ReadTopReference(lexer);
  value = std::move(items_[0]);
  return true;
}

void qvPDFValueReader::TakeKeyword(std::string_view word) {
  if (word == "R") {
    const std::size_t first = open_.empty() ? 0 : open_.back().first;
    const std::size_t count = items_.size();
    // Both numbers must belong to the innermost bracket: in "[5 << 0 R >>" the 5 lies outside. "[1
    // 2 0 R]" becomes 1 and a reference to 2.
    if (count >= first + 2 && items_[count - 1].GetTag() == qvVariant::Tag::Integer &&
        items_[count - 2].GetTag() == qvVariant::Tag::Integer) {
      qvVariant reference = MakeReference(items_[count - 2], items_[count - 1]);
      items_.pop_back();
      items_.back() = std::move(reference);
      return;
    }
  } else if (word == "true" || word == "false") {
    items_.push_back(qvVariant::Boolean(word == "true"));
    return;
  } else if (word == "null") {
    items_.emplace_back();
    return;
  }
  had_problems_ = true;
}

// A value that stands alone may be the number of a reference.
void qvPDFValueReader::ReadTopReference(qvPDFLexer& lexer) {
  const std::int64_t behind = lexer.GetPos();
  if (lexer.NextToken() == PDFToken::Integer) {
    qvVariant generation = lexer.GetNumber();
    if (lexer.NextToken() == PDFToken::Keyword && lexer.GetText() == "R") {
      items_[0] = MakeReference(items_[0], generation);
      return;
    }
  }
  // It was a plain number, and what follows it is left for the caller.
  lexer.SetPos(behind);
}

// ">>" also closes the arrays that were left open in the dictionary; a "]" without an array is
// passed over. False in both cases.
bool qvPDFValueReader::Close(bool is_dictionary) {
  if (open_.back().is_dictionary == is_dictionary) {
    CloseInnermost();
    return true;
  }
  // This holds even if an array is open further out, since the dictionary inside it isn't
  // finished.
  if (!is_dictionary) return false;
  // In "<< /A [1 2 >>" level ends at 1, so the array is closed first and then the dictionary. With
  // no dictionary open it ends at 0, and nothing is closed.
  std::size_t level = open_.size();
  while (level > 0 && !open_[level - 1].is_dictionary)
    --level;
  while (level > 0 && open_.size() >= level)
    CloseInnermost();
  return false;
}

void qvPDFValueReader::CloseInnermost() {
  constexpr std::uint64_t memory_of_a_bracket = 96;  // which can be two bytes of text
  const auto [first, is_dictionary] = open_.back();
  open_.pop_back();
  memory_ += memory_of_a_bracket + (items_.size() - first) * sizeof(qvVariant);
  qvVariant value;
  if (is_dictionary) {
    value = MakeDictionary(first);
  } else {
    CVariantArray array;
    array.SetCount(items_.size() - first);
    std::move(items_.begin() + static_cast<std::ptrdiff_t>(first), items_.end(), array.begin());
    value = qvVariant::Array(std::move(array));
  }
  // For the inner bracket of "[1 [2 3]]" first is 1: 2 and 3 go, and their array takes their place
  // behind the 1.
  items_.resize(first);
  items_.push_back(std::move(value));
}

// Programs that change a key sometimes write it once more behind the others.
qvVariant qvPDFValueReader::MakeDictionary(std::size_t first) {
  constexpr std::size_t few = 32;  // up to here, looking at all names is quicker than a map
  const std::size_t count = (items_.size() - first) / 2;
  std::unordered_map<std::string_view, qvVariant*> known;
  qvDictionary dictionary;
  dictionary.Reserve(count);
  const auto find = [&](const qvName& name) -> qvVariant* {
    if (count <= few) return dictionary.Find(name);
    const auto found = known.find(name.View());
    return found == known.end() ? nullptr : found->second;
  };
  for (std::size_t i = first; i < items_.size(); ++i) {
    // Only one item is passed over, so the pairs fall into step again: "/A 1 2 /B 3" loses just
    // the 2.
    if (!items_[i].IsName()) {
      had_problems_ = true;
      continue;
    }
    // The entries keep their place: room was made for all.
    qvName name(std::move(items_[i]));
    const bool has_value = ++i < items_.size();
    qvVariant value = has_value ? std::move(items_[i]) : qvVariant();
    if (qvVariant* const before = find(name)) {
      had_problems_ = true;
      // The later value wins but keeps the earlier place. A repeated key at the very end, without
      // a value, changes nothing.
      if (has_value) *before = std::move(value);
      continue;
    }
    dictionary.Append(std::move(name), std::move(value));
    auto& entry = *std::prev(dictionary.end());
    // The view is taken from the entry's own name, as the local one has been moved from.
    if (count > few) known.emplace(entry.name.View(), &entry.value);
  }
  return qvVariant::Dictionary(std::move(dictionary));
}
