// Lists. A label ("1.", "(a)", a bullet, a small picture) is first a marker on its run, then on its
// paragraph, and at last an item of a list, which may go on over many pages.
#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <tuple>
#include <vector>

#include "export/docx/package/styles.h"
#include "platform/geometry.h"

class DocxPackage;
class zwDocxElementWriter;
class zwDocxPageLayout;
class zwDocxParagraph;
class zwDocxShapesGroupWriter;
class zwDocxTextWriter;
class zwDocxWriter;
struct DocxShapeLook;
struct zwDocxOptions;

enum class DocxListKind : std::uint8_t {
  None,
  Decimal,
  UpperLetter,
  LowerLetter,
  UpperRoman,
  LowerRoman,
  Bullet,
  Picture,
};

int zwDocxRomanValue(std::u16string_view text);
int zwDocxListLabelValue(DocxListKind kind, std::u16string_view label);

// The marker of one item. Its run or paragraph owns it.
class zwDocxBulletWriter {
 public:
  DocxListKind kind = DocxListKind::None;
  std::u16string prefix, label, suffix;
  int value = 1;
  qvRect box;                       // of the label on the page
  int indent = 0;                   // from the label's left edge to that of the item's text
  zwDocxTextWriter* run = nullptr;  // the label as text, which the page owns; null for a picture
  std::shared_ptr<const DocxShapeLook> picture;
  zwDocxShapesGroupWriter* shapes = nullptr;  // that the picture stands for
  int list_id = 0;                            // once it is an item of a list

  // What all labels of a list share.
  using Form = std::tuple<DocxListKind, std::u16string, std::u16string>;
  Form GetForm() const { return {kind, prefix, suffix}; }
  // The next number of the same form.
  bool Follows(const zwDocxBulletWriter& other) const;
  bool IsEnabled(const zwDocxOptions& options) const;
  void WriteNumPr(zwDocxWriter& out) const;
};

class zwDocxLists {
 public:
  explicit zwDocxLists(DocxPackage& package) : package_(package) {}

  // When the run begins with a label: cuts that off as a run of its own, which carries the marker
  // and is answered. A run that is nothing but a label gets the marker itself.
  std::unique_ptr<zwDocxTextWriter> DetectListLabel(zwDocxTextWriter& run,
                                                    const zwDocxTextWriter* previous);
  // Whether it goes on with the item before it, or the next label below goes on with it.
  bool IsInSequence(const zwDocxTextWriter& label) const;
  // When the paragraph has got its second run: the marker of the first moves to the paragraph.
  void ConfirmParagraphLabel(zwDocxParagraph& paragraph);
  // Each item begins a paragraph, also where its bullet is drawn.
  static void MarkItemsWithPictures(zwDocxPageLayout& page);
  // Labels at the right of lines that are read from there. They are taken off their runs, which
  // would join the text before them, and given to the paragraphs once these are built.
  using Labels = std::vector<std::shared_ptr<zwDocxBulletWriter>>;
  static Labels TakeLabelsAtTheRight(zwDocxPageLayout& page);
  void GiveToParagraphs(const Labels& labels) const;
  // True when the group has become the marker of a paragraph, and is to leave the page.
  bool DetectPictureBullet(zwDocxShapesGroupWriter& group);
  // The label is the paragraph's first run again.
  void DissolveParagraphLabel(zwDocxParagraph& paragraph);
  // When the places are settled: markers in the flow join lists, the others are dissolved.
  void RegisterLists(zwDocxPageLayout& page);

  bool IsEmpty() const { return lists_.empty(); }
  bool HasPictures() const {
    return std::ranges::any_of(lists_, [](const List& list) { return !!list.first.picture; });
  }
  void WriteNumberingPart(zwDocxWriter& out) const;

 private:
  struct List {
    zwDocxBulletWriter first;  // without what points into its page
    int last_value = 0;
    const zwDocxStylesWriter* style = nullptr;
    DocxRunExtras extras;
  };
  bool FollowsItem(const zwDocxBulletWriter& marker) const;
  void Register(zwDocxBulletWriter& marker);
  List* FindMatchingList(const zwDocxBulletWriter& marker);

  DocxPackage& package_;
  std::vector<List> lists_;
  std::map<zwDocxBulletWriter::Form, std::vector<int>> next_values_;
  DocxListKind last_kind_ = DocxListKind::None;
  int last_value_ = 0;
  std::map<zwDocxBulletWriter::Form, int> last_items_;  // the values of those that are items
};
