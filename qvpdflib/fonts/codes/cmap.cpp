/*
 * Reads CMaps, which lead from the codes in a text to CIDs or to Unicode, answers lookups in them
 * and writes ToUnicode maps. A reader fills the range lists of a map from its tokens; Finish then
 * sorts them and prepares the code lengths, so lookups have to wait for it. A lookup asks the
 * map's own ranges first and then its base, which may have a base too. Maps known by name come
 * from folders or from a set address and stay in a cache that threads share.
 */
#include "fonts/codes/cmap.h"
#include "fonts/codes/map_files.h"

#include <algorithm>
#include <map>
#include <mutex>
#include <utility>

#include "fonts/codes/to_unicode.h"
#include "pdf/syntax/reading/lexer.h"
#include "platform/system/files.h"
#include "platform/system/http.h"
#include "platform/system/settings.h"
#include "platform/text.h"

namespace {

// A range's value is a character or CID, unless this bit marks it as a place in the long texts.
// Then bits 24 to 30 hold the length and the lower 24 the place.
constexpr std::uint32_t is_long_text = 0x80000000;
constexpr std::uint32_t last_character = 0x10FFFF;
constexpr int text_length_shift = 24;  // below: the place in the long texts
// The most that the seven bits between the mark and the place can hold.
constexpr std::size_t max_text_length = 127;
// Maps that are made on other maps, on others ...
constexpr int max_nesting = 8;

// Beyond all that real fonts say. A few packed bytes can say it any number of times, and each font
// of a page has a map of its own.
constexpr std::size_t longest_text = std::size_t{32} << 20;
constexpr std::size_t most_ranges = 1 << 18;
// Must stay below 1 << 24, or places would run into the bits of the length.
constexpr std::size_t most_long_text = 1 << 21;
constexpr std::size_t most_code_spaces = 100;  // each is asked for each code

// The first byte is the highest: the bytes 12 34 give 0x1234. Bytes after the fourth are ignored,
// and an empty string gives 0.
std::uint32_t CodeOf(std::string_view bytes) {
  std::uint32_t code = 0;
  for (const char byte : bytes.substr(0, 4))
    code = code << 8 | static_cast<std::uint8_t>(byte);
  return code;
}

}  // namespace

// ---- Reading the text of a map -------------------------------------------------

class CMapReader {
 public:
  CMapReader(std::string_view text, qvCMap& map, int nesting)
      : lexer_(text.substr(0, longest_text)), map_(map), nesting_(nesting) {}
  void Read();

  // The entries that lead to texts, or those that lead to CIDs.
  using Entries = qvCMap::Ranges qvCMap::*;
  static constexpr Entries texts = &qvCMap::texts_;
  static constexpr Entries cids = &qvCMap::cids_;
  static bool Has(Entries entries, const qvCMap& map) {
    return !(map.*entries).empty() || (map.base_ && Has(entries, *map.base_));
  }
  // Copies the map with the other kind of entries in place of the asked one, and does the same
  // with its bases. The map itself stays as it is, because the cache and other fonts may share it.
  static qvCMap::Ref WithOthersAs(Entries entries, const qvCMap::Ref& map) {
    if (!map) return nullptr;
    const auto copy = std::make_shared<qvCMap>(*map);
    copy.get()->*entries = (*map).*(entries == texts ? cids : texts);
    // Long texts carry the high bit and so drop out here: they are neither one character nor a
    // CID.
    std::erase_if(copy.get()->*entries,
                  [](const auto& range) { return range.value > last_character; });
    copy->base_ = WithOthersAs(entries, map->base_);
    return copy;
  }

 private:
  // The next token of a section: false at its end, which a keyword makes.
  bool NextEntry() {
    const PDFToken token = lexer_.NextToken();
    return token != PDFToken::Keyword && token != PDFToken::End && !IsFull();
  }
  bool IsFull() const { return map_.cids_.size() + map_.texts_.size() >= most_ranges; }
  bool NextCode(std::uint32_t& code) {
    if (!NextEntry()) return false;
    // A token of another type counts as code 0 instead of ending the section, so the entries
    // behind it keep their places.
    code = lexer_.GetToken() == PDFToken::String ? CodeOf(lexer_.GetText()) : 0;
    return true;
  }

  void ReadCodeSpaces();
  void ReadCIDs(bool ranges);
  void ReadTexts(bool ranges);
  void AddText(std::uint32_t low, std::uint32_t high, std::string_view utf16);

  qvPDFLexer lexer_;
  qvCMap& map_;
  int nesting_;
  // A map gets one search for a base, even if usecmap stands in it many times and nothing is
  // found.
  bool has_looked_for_base_ = false;
};

void CMapReader::Read() {
  std::string name;
  std::string key;
  bool is_value = false;  // the last token may belong to the key
  for (;;) {
    const PDFToken token = lexer_.NextToken();
    const std::string_view text = lexer_.GetText();
    if (token == PDFToken::End || IsFull()) return;
    if (token == PDFToken::Name) {
      // A name may be a key, as in "/WMode 1 def", or the operand of a later usecmap, so it is
      // kept as both.
      key = name = text;
      is_value = true;
      continue;
    }
    if (token == PDFToken::Keyword) {
      if (text == "begincodespacerange") {
        ReadCodeSpaces();
      } else if (text == "begincidrange" || text == "begincidchar") {
        ReadCIDs(text == "begincidrange");
      } else if (text == "beginbfrange" || text == "beginbfchar") {
        ReadTexts(text == "beginbfrange");
      } else if (text == "usecmap" && !map_.base_ && !std::exchange(has_looked_for_base_, true)) {
        // The depth grows with each base. Without that, a map that names itself would be read
        // again and again without end.
        map_.base_ = qvCMap::Find(name, nesting_ + 1);
        // The base's direction holds until a WMode behind this place sets another.
        if (map_.base_) map_.vertical_ = map_.base_->IsVertical();
        map_.lacks_base_ = !map_.base_;
      } else if (text == "endcmap") {
        return;
      }
    } else if (is_value && key == "WMode" && token == PDFToken::Integer) {
      map_.vertical_ = lexer_.GetInteger() == 1;
    } else if (is_value && key == "Ordering" && token == PDFToken::String) {
      map_.ordering_ = text;
    }
    // Only the token right behind a name can be its value.
    is_value = false;
  }
}

void CMapReader::ReadCodeSpaces() {
  while (NextEntry()) {
    // The length is the number of bytes written: <00> is a space of one byte, <0000> one of two,
    // though both have the value 0.
    const int length = static_cast<int>(std::clamp<std::size_t>(lexer_.GetText().size(), 1, 4));
    const std::uint32_t low = CodeOf(lexer_.GetText());
    std::uint32_t high = 0;
    if (!NextCode(high)) return;
    // Spaces over the limit are still read, so that the section is followed to its end.
    if (map_.code_spaces_.size() < most_code_spaces)
      map_.code_spaces_.push_back({length, low, high});
  }
}

void CMapReader::ReadCIDs(bool ranges) {
  std::uint32_t low = 0;
  while (NextCode(low)) {
    std::uint32_t high = low;
    if (ranges && !NextCode(high)) return;
    if (!NextEntry()) return;
    // The CID may be written as a string too: <0010> means 16.
    const bool is_written_as_code = lexer_.GetToken() == PDFToken::String;
    // A range that runs backwards or has no usable CID is left out, and reading goes on with the
    // next entry.
    if (high < low || !(is_written_as_code || lexer_.GetToken() == PDFToken::Integer)) continue;
    map_.cids_.push_back({low, high,
                          is_written_as_code ? CodeOf(lexer_.GetText())
                                             : static_cast<std::uint32_t>(lexer_.GetInteger())});
  }
}

void CMapReader::ReadTexts(bool ranges) {
  std::uint32_t low = 0;
  while (NextCode(low)) {
    std::uint32_t high = low;
    if (ranges && !NextCode(high)) return;
    if (!NextEntry()) return;
    if (lexer_.GetToken() != PDFToken::ArrayStart) {
      if (high >= low && lexer_.GetToken() == PDFToken::String) {
        AddText(low, high, lexer_.GetText());
      }
      continue;
    }
    // An array has a text for each code from low on. Texts beyond the range are read but dropped,
    // since the loop has to reach the end of the array: for <05> <07> with four texts the last one
    // goes unused.
    for (std::uint32_t code = low; NextEntry() && lexer_.GetToken() != PDFToken::ArrayEnd; ++code) {
      if (code <= high) AddText(code, code, lexer_.GetText());
    }
  }
}

void CMapReader::AddText(std::uint32_t low, std::uint32_t high, std::string_view utf16) {
  std::u16string text;
  if (utf16.size() == 1) {
    text = static_cast<char16_t>(static_cast<std::uint8_t>(utf16[0]));  // some write one byte
  } else {
    text = DecodeText(utf16, TextEncoding::UTF16BigEndian);
  }
  // It stands for nothing: another glyph of its word says it all.
  if (text.empty()) return map_.texts_.push_back({low, high, is_long_text});
  std::size_t used = 0;
  // If one character, surrogate pair included, uses up the text, the whole range needs one entry
  // and counts on from it: <41> <43> <0061> makes 0x42 a "b".
  const char32_t first = NextCharacter(text, used);
  if (used == text.size()) {
    map_.texts_.push_back({low, high, first});
    return;
  }
  // Several characters: each code of the range has an entry of its own.
  text.resize(std::min(text.size(), max_text_length));
  // A range from 0x01F0 to 0x0210 therefore ends at 0x01FF.
  const std::uint32_t last = std::min(high, low | 0xFF);  // only the last byte may count up
  // The last unit counts up with the code: 0x10 to 0x12 with "fa" give "fa", "fb", "fc".
  for (std::uint32_t code = low;; ++code, ++text.back()) {
    const std::size_t place = map_.long_texts_.size();
    if (place + text.size() > most_long_text || IsFull()) return;
    map_.long_texts_ += text;
    map_.texts_.push_back(
        {code, code,
         is_long_text | static_cast<std::uint32_t>(text.size() << text_length_shift | place)});
    if (code == last) return;
  }
}

// ---- Maps ----------------------------------------------------------------------

bool qvCMap::CodeSpace::Contains(std::uint32_t code) const {
  // Each byte has to lie within its own limits; comparing whole numbers would let too much in. In
  // <8140> to <9FFC>, 0x8220 lies between the two as a number, but its second byte is below 0x40.
  for (int shift = 0; shift < length * 8; shift += 8) {
    const std::uint32_t byte = code >> shift & 255;
    if (byte < (low >> shift & 255) || byte > (high >> shift & 255)) return false;
  }
  return true;
}

// By code. Where ranges overlap, the one that begins last holds; of two that begin together, the
// later one of the text.
void qvCMap::Sort(Ranges& ranges) {
  const auto by_low = [](const Range& a, const Range& b) { return a.low < b.low; };
  // The sort must be stable: the order of the text decides between ranges that begin together.
  if (!std::ranges::is_sorted(ranges, by_low)) std::ranges::stable_sort(ranges, by_low);
  const auto overlap = [](const Range& a, const Range& b) { return b.low <= a.high; };
  // In a sorted list, ranges that overlap at all include two neighbours that do, so this check is
  // enough. Most of the work below is then saved.
  if (std::ranges::adjacent_find(ranges, overlap) == ranges.end()) return;

  Ranges apart;
  Ranges open;  // those that reach beyond the place, the one that holds there last
  // Writes out what holds before the given place. With 0 to 9 at 100 and 3 to 5 at 200, the start
  // of the second range closes 0 to 2 at 100. The end then gives 3 to 5 at 200 and 6 to 9 at 106.
  const auto close = [&](std::uint64_t before) {
    while (!open.empty() && open.back().low < before) {
      const Range top = open.back();
      const auto last = static_cast<std::uint32_t>(std::min<std::uint64_t>(top.high, before - 1));
      apart.push_back({top.low, last, top.value});
      // Ranges that end under the piece just written have nothing left to show.
      while (!open.empty() && open.back().high <= last)
        open.pop_back();
      if (!open.empty() && open.back().low <= last) {
        Range& next = open.back();
        // The value moves on with the start, so that the codes left over lead where they did
        // before.
        next.value += last + 1 - next.low;
        next.low = last + 1;
      }
    }
  };
  for (const Range& range : ranges) {
    close(range.low);
    open.push_back(range);
  }
  // One beyond the highest code, which is why the place has 64 bits.
  close(std::uint64_t{1} << 32);
  ranges = std::move(apart);
}

// Needs ranges that are sorted and apart, as Sort leaves them: then only the last one that begins
// at or before the code can hold it.
const qvCMap::Range* qvCMap::Look(const Ranges& ranges, std::uint32_t code) {
  auto behind = std::ranges::upper_bound(ranges, code, {}, &Range::low);
  if (behind == ranges.begin()) return nullptr;
  --behind;
  return code <= behind->high ? &*behind : nullptr;
}

void qvCMap::Finish() {
  Sort(cids_);
  Sort(texts_);
  if (base_) {
    // The base is finished already and has the spaces of its own bases, so one level is enough.
    code_spaces_.insert(code_spaces_.begin(), base_->code_spaces_.begin(),
                        base_->code_spaces_.end());
    if (ordering_.empty()) ordering_ = base_->ordering_;
  }
  int shortest = 4;
  for (const CodeSpace& space : code_spaces_)
    shortest = std::min(shortest, space.length);
  if (code_spaces_.empty()) shortest = 2;
  // Prepares the length of a code by its first byte, so that Next rarely has to search. 0 means
  // that spaces of different lengths share the byte; a byte in no space gets the shortest length.
  // With <00> to <80> and <8140> to <9FFC>, 0x41 gives 1, 0x90 gives 2 and 0xFF gives 1.
  for (std::uint32_t byte = 0; byte < 256; ++byte) {
    int length = -1;
    for (const CodeSpace& space : code_spaces_) {
      const int shift = (space.length - 1) * 8;
      if (byte < (space.low >> shift & 255) || byte > (space.high >> shift & 255)) continue;
      length = length < 0 || length == space.length ? space.length : 0;
    }
    lengths_[byte] = static_cast<std::uint8_t>(length < 0 ? shortest : length);
  }
}

// The bytes must not be empty. The length returned is at least 1, so a caller that steps by it
// moves on even over codes that no space has.
qvCMap::Code qvCMap::Next(std::string_view bytes) const {
  int length = lengths_[static_cast<std::uint8_t>(bytes[0])];
  if (length == 0) {
    length = 1;
    // The first byte leaves the length open, so the shortest code that lies in a space of its
    // length wins. If none does, one byte is taken.
    for (int longer = 1; longer <= 4 && static_cast<std::size_t>(longer) <= bytes.size();
         ++longer) {
      const std::uint32_t code = CodeOf(bytes.substr(0, static_cast<std::size_t>(longer)));
      const auto fits = [&](const CodeSpace& space) {
        return space.length == longer && space.Contains(code);
      };
      if (!std::ranges::any_of(code_spaces_, fits)) continue;
      length = longer;
      break;
    }
  }
  // A code cut off by the end of the text is made of the bytes that are left.
  length = static_cast<int>(std::min<std::size_t>(static_cast<std::size_t>(length), bytes.size()));
  return {CodeOf(bytes.substr(0, static_cast<std::size_t>(length))), length};
}

int qvCMap::GetLength(std::uint32_t code) const {
  int shortest = 4;
  for (const CodeSpace& space : code_spaces_) {
    // Four bytes are asked first because a shift by 32 bits isn't defined for this type.
    const bool fits = space.length == 4 || code >> (space.length * 8) == 0;
    if (fits && space.Contains(code)) shortest = std::min(shortest, space.length);
  }
  // With no space shorter than four bytes to hold it, a code above 0xFFFF counts as four bytes and
  // any other as two.
  return shortest < 4 || code > 0xFFFF ? shortest : 2;
}

std::uint32_t qvCMap::GetCID(std::uint32_t code) const {
  if (const Range* range = Look(cids_, code)) return range->value + (code - range->low);
  // CID 0, the missing glyph, stands for codes that no map of the chain knows.
  return base_ ? base_->GetCID(code) : 0;
}

void qvCMap::AppendRange(const Range& range, std::uint32_t code, std::u16string& text) const {
  if (!(range.value & is_long_text)) {
    // The limit on the distance keeps the sum from wrapping round; a sum beyond the last character
    // adds no text.
    const std::uint32_t character = range.value + std::min(code - range.low, 0xFFFFu);
    if (character <= last_character) AppendWide(text, character);
    return;
  }
  // 0x83000010 is a text of 3 units at place 16.
  const std::size_t length = range.value >> text_length_shift & max_text_length;
  const std::size_t place = range.value & ((1u << text_length_shift) - 1);
  text.append(long_texts_, place, length);
}

bool qvCMap::AppendText(std::uint32_t code, std::u16string& text) const {
  if (const Range* range = Look(texts_, code)) {
    AppendRange(*range, code, text);
    // True even if nothing was added: the map knows the code and says that it has no text, so the
    // base isn't asked.
    return true;
  }
  return base_ && base_->AppendText(code, text);
}

qvCMap::Ref qvCMap::Parse(std::string_view text, Ref base, int nesting) {
  const auto map = std::make_shared<qvCMap>();
  // The base is set before reading, so a usecmap in the text doesn't replace one that the caller
  // gave.
  map->base_ = std::move(base);
  if (map->base_) map->vertical_ = map->base_->IsVertical();
  CMapReader(text, *map, nesting).Read();
  map->Finish();
  return map;
}

qvCMap::Ref qvCMap::Parse(std::string_view text, Ref base) {
  return Parse(text, std::move(base), 0);
}

qvCMap::Ref qvCMap::Identity(bool vertical) {
  static const Ref maps[2] = {
      Parse("1 begincodespacerange <0000> <ffff> endcodespacerange "
            "1 begincidrange <0000> <ffff> 0 endcidrange"),
      Parse("/WMode 1 def 1 begincodespacerange <0000> <ffff> endcodespacerange "
            "1 begincidrange <0000> <ffff> 0 endcidrange"),
  };
  // False picks the first map, true the second. Both are made once, at the first call, and lead
  // each code to the CID of the same number.
  return maps[vertical];
}

qvCMap::Ref qvAsToUnicode(const qvCMap::Ref& map) {
  constexpr auto texts = CMapReader::texts;
  // Some maps give characters in CID sections: with <20> <7E> 32 alone, code 0x41 becomes the
  // character 65. Texts anywhere in the chain leave the map as it is.
  return !map || CMapReader::Has(texts, *map) ? map : CMapReader::WithOthersAs(texts, map);
}

qvCMap::Ref qvAsEncoding(const qvCMap::Ref& map) {
  constexpr auto cids = CMapReader::cids;
  // The other way round: single characters from text sections serve as CIDs if the chain has no
  // CIDs.
  return !map || CMapReader::Has(cids, *map) ? map : CMapReader::WithOthersAs(cids, map);
}

// ---- Writing -------------------------------------------------------------------

std::string qvWriteToUnicode(const std::map<std::uint32_t, std::u16string>& texts,
                             int code_length) {
  constexpr std::size_t section = 100;  // the format allows no more lines in one
  const int digits = code_length * 2;
  std::string text =
      "/CIDInit /ProcSet findresource begin\n12 dict begin\nbegincmap\n"
      "/CIDSystemInfo << /Registry (Adobe) /Ordering (UCS) /Supplement 0 >> def\n"
      "/CMapName /Adobe-Identity-UCS def\n/CMapType 2 def\n1 begincodespacerange\n<";
  text.append(static_cast<std::size_t>(digits), '0').append("> <");
  text.append(static_cast<std::size_t>(digits), 'F').append(">\nendcodespacerange\n");
  std::size_t left = texts.size();
  std::size_t lines = 0;
  for (const auto& [code, characters] : texts) {
    if (lines == 0) {
      // The number of lines stands before them, so it is taken from what is left: 250 texts make
      // sections of 100, 100 and 50.
      lines = std::min(left, section);
      text += std::to_string(lines) + " beginbfchar\n";
    }
    text += '<';
    AppendHex(text, code, digits);
    text += "> <";
    // A character outside the basic plane is two units and so eight digits.
    for (const char16_t unit : characters)
      AppendHex(text, unit, 4);
    text += ">\n";
    --left;
    if (--lines == 0) text += "endbfchar\n";
  }
  return text + "endcmap\nCMapName currentdict /CMap defineresource pop\nend\nend\n";
}

// ---- Maps that stand on the machine --------------------------------------------

std::string qvReadMapFile(std::string_view name) {
  // The name comes from a document: it must not lead out of the folder.
  const auto is_plain = [](char c) { return qvIsAsciiDigit(c) || qvIsAsciiLetter(c) || c == '-'; };
  if (name.empty() || !std::ranges::all_of(name, is_plain)) return {};
  const std::filesystem::path folder =
      qvGetSetting("Fonts", "CMapFolder").value_or("/usr/share/poppler/cMap");
  // The maps of each collection stand in a folder of their own.
  std::error_code error;
  std::vector<std::filesystem::path> places{folder / name};
  // With an error code given, a missing folder has no entries instead of throwing.
  for (const auto& entry : std::filesystem::directory_iterator(folder, error)) {
    if (entry.is_directory(error)) places.push_back(entry.path() / name);
  }
  for (const auto& place : places) {
    qvFile file;
    if (!std::filesystem::is_regular_file(place, error) ||
        file.Open(place, qvFile::Mode::Read) != 0) {
      continue;
    }
    std::string text(static_cast<std::size_t>(std::max<std::int64_t>(file.Size(), 0)), '\0');
    // A file that can't be read in full is passed over for the next place.
    if (file.ReadAt(0, text.data(), text.size()) == static_cast<std::int64_t>(text.size())) {
      return text;
    }
  }
  // From the web only where the host said so.
  const std::string address = qvGetSetting("Fonts", "CMapAddress").value_or("");
  if (address.empty()) return {};
  qvHttpOptions options;
  options.connect_time = std::chrono::seconds(5);
  options.time = std::chrono::seconds(20);
  options.largest_answer = 16 << 20;
  // The check of the name above also means that it needs no escaping in an address.
  const qvHttpAnswer answer = qvHttpGet(address + "/" + std::string(name), options);
  return answer.IsSuccess() ? std::string(answer.body.begin(), answer.body.end()) : std::string();
}

qvCMap::Ref qvCMap::Find(std::string_view name, int nesting) {
  if (name == "Identity-H" || name == "Identity-V") return qvCMap::Identity(name.back() == 'V');
  if (nesting > max_nesting) return nullptr;
  static std::mutex mutex;
  // Never deleted, so that it can still be used while the program ends. The transparent comparison
  // finds a name without making a string of it.
  static auto& known = *new std::map<std::string, Ref, std::less<>>;
  {
    const std::lock_guard lock(mutex);
    if (const auto found = known.find(name); found != known.end()) return found->second;
  }
  // Read without the lock: two threads may do it at once, and one result stays.
  // What isn't there is remembered too.
  const std::string text = qvReadMapFile(name);
  // Parsing may come back to Find for a base. The mutex can't be locked twice by one thread, so it
  // has to be free here.
  const Ref map = text.empty() ? nullptr : Parse(text, nullptr, nesting);
  const std::lock_guard lock(mutex);
  constexpr std::size_t most_known = 1000;
  // The limit is for names that lead nowhere: documents can hold any number of them, and each
  // would stay for good.
  if (!map && known.size() >= most_known) return nullptr;
  // If another thread was faster, its map stays and is returned, so both get the same one.
  return known.emplace(name, map).first->second;
}

qvCMap::Ref qvCMap::Find(std::string_view name) {
  return Find(name, 0);
}
