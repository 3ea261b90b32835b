// The styles of an export. Runs that look alike share one generated style, which they name by its
// id; the rules that say what looks alike stand here, too. Styles of paragraphs are found the same
// way. Those of tables and lists have no format of their own, so there is one of each.
#pragma once

#include <array>
#include <cstdint>
#include <deque>
#include <map>
#include <set>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

class zwDocxWriter;

enum class DocxStyleKind : std::uint8_t { Paragraph, Character, Table, Numbering };

// Colours are COLORREFs.
struct DocxCharacterFormat {
  std::string face_name;
  float size = 8;  // points
  std::uint32_t color = 0;
  bool italic = false;
  bool bold = false;
  bool strike = false;
  int underline = 0;  // its thickness in twips
  std::uint32_t underline_color = 0;
  bool highlighted = false;
  std::uint32_t highlight_color = 0;

  friend auto operator<=>(const DocxCharacterFormat&, const DocxCharacterFormat&) = default;
};

// What a run says for itself, beside its style.
struct DocxRunExtras {
  int spacing = 0;   // twips after each character
  int script = 0;    // above 0 raised, below 0 lowered
  int position = 0;  // twips above the baseline
  bool outline = false;
  int scale = 100;  // percent of the characters' widths
  bool highlighted = false;
  std::uint32_t highlight_color = 0;
  bool from_right = false;  // it is typed from the right

  friend bool operator==(const DocxRunExtras&, const DocxRunExtras&) = default;
};

bool zwDocxIsNearColor(std::uint32_t a, std::uint32_t b);
// Empty for a colour that can't highlight.
std::string_view zwDocxHighlightName(std::uint32_t color);

// One style; it lives as long as the export.
class zwDocxStylesWriter {
 public:
  zwDocxStylesWriter(DocxCharacterFormat format, std::string id, bool has_decimal_sizes)
      : format_(std::move(format)), id_(std::move(id)), has_decimal_sizes_(has_decimal_sizes) {}

  const DocxCharacterFormat& Format() const { return format_; }
  const std::string& Id() const { return id_; }

  static bool IsSameRunFormat(const DocxCharacterFormat& a, const DocxCharacterFormat& b);
  // 0 to 100: by how many percent the smaller size falls short of the larger one.
  static int FormatSizeDifference(const DocxCharacterFormat& a, const DocxCharacterFormat& b);

  // The w:rPr of a run in this style.
  void WriteRunStyleReference(zwDocxWriter& out, const DocxRunExtras& extras) const;
  // A w:rPr that says it all: of the style itself, and of the label of a list.
  void WriteRunProperties(zwDocxWriter& out, const DocxRunExtras& extras = {}) const;

 private:
  DocxCharacterFormat format_;
  std::string id_;
  bool has_decimal_sizes_;
};

class zwDocxStylesDataBase {
 public:
  explicit zwDocxStylesDataBase(bool has_decimal_sizes) : has_decimal_sizes_(has_decimal_sizes) {}

  std::set<std::string> GetFaceNames() const;
  const zwDocxStylesWriter* FindOrAdd(const DocxCharacterFormat& format,
                                      DocxStyleKind kind = DocxStyleKind::Character);
  // The whole styles part.
  void Write(zwDocxWriter& out) const;

 private:
  struct StylesOfKind {
    std::deque<zwDocxStylesWriter> styles = {};
    std::map<DocxCharacterFormat, const zwDocxStylesWriter*> by_format = {};
    std::unordered_map<std::string, std::multimap<float, std::size_t>> by_face_and_size = {};
  };

  bool has_decimal_sizes_;
  std::array<StylesOfKind, 4> kinds_;
};

// Finds the style that covers most characters; no style counts as one, too.
class zwDocxStyleVote {
 public:
  void Add(const zwDocxStylesWriter* style, std::int64_t characters);
  // The first one of equals; null without any characters.
  const zwDocxStylesWriter* Winner() const;

 private:
  std::vector<std::pair<const zwDocxStylesWriter*, std::int64_t>> votes_;
  std::unordered_map<const zwDocxStylesWriter*, std::size_t> places_;
};
