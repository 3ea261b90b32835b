// What all things on an exported page have in common: a box, their place in the order of drawing,
// and whether they flow with the text or stay where they are. The page's layout owns them until it
// ends, so they point at each other freely; nothing that outlives the page may point at them.
#pragma once

#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "core/settings/docx_settings.h"
#include "export/docx/model/box.h"

class zwDocxBulletWriter;
class zwDocxFigure;
class zwDocxHyperlinkWriter;
class zwDocxPageLayout;
class zwDocxParagraph;
class zwDocxSectionColumn;
class zwDocxShapesGroupWriter;
class zwDocxTextWrapWriter;

enum class DocxElementWriterKind {
  Section,
  Paragraph,
  TextRun,
  Shape,
  ShapesGroup,
  Figure,
  TextLine,
  SectionColumn,
};

// Where an element is written.
enum class DocxGroupTag {
  Undecided,
  Flow,
  Absolute,
  Header,  // in a header part
  Footer,
  HeaderBand,  // above the text, but written with the body
  FooterBand,
};

// How text goes around a shape.
enum class DocxWrapType {
  None,
  Behind,
  UnderText,  // a run was found on it
  Inline,
  Square,
  TopAndBottom,
  // Marks that the paragraphs leave while they are built.
  SeparatingRule,
  BetweenRuns,
  BetweenLines,
  BetweenRunsAndLines,
};

class zwDocxElementWriter {
 public:
  explicit zwDocxElementWriter(DocxElementWriterKind kind, zwDocxPageLayout* layout = nullptr)
      : kind(kind), layout(layout) {}
  virtual ~zwDocxElementWriter() = default;

  DocxElementWriterKind kind;
  zwDocxPageLayout* layout;
  DocxBox bounds;
  // As it was drawn: a run's with the blanks at its ends. Afterwards it only grows.
  DocxBox firstBounds;
  int drawOrder = 0;
  int rotation = 0;  // degrees, counter-clockwise
  DocxGroupTag groupTag = DocxGroupTag::Undecided;
  const char* place_reason = "";  // why it stands there, for whoever asks (see README.md)
  bool detached = false;          // to be taken out of the array that it stands in
  zwDocxSectionColumn* parent = nullptr;
  const zwDocxFigure* figure = nullptr;  // that it is written with
  zwDocxTextWrapWriter* wrap = nullptr;
  std::shared_ptr<zwDocxBulletWriter> marker;
  const zwDocxHyperlinkWriter* hyperlink = nullptr;  // the package's
  std::vector<std::string> names;                    // of the bookmarks that stand here

  // Null for other kinds.
  zwDocxParagraph* AsParagraph();
  const zwDocxParagraph* AsParagraph() const;
  zwDocxShapesGroupWriter* AsGroup();
  const zwDocxShapesGroupWriter* AsGroup() const;
  const zwDocxFigure* AsFigure() const;
  const zwDocxOptions& GetSettings() const;

  // ---- The box ----
  void SetBounds(const DocxBox& box);
  void SetBoundsF(const qvRectF& rect) { SetBounds(DocxBox::Around(rect)); }
  void ResetBounds() { bounds = firstBounds = {}; }
  enum class Extend { Freely, WithinPage, Sideways };
  void ExtendBounds(const zwDocxElementWriter& other, Extend mode = Extend::Freely);
  void ClampToPage();
  int Width() const { return bounds.Width(); }
  int Height() const { return bounds.Height(); }

  bool IsFullWidth() const;
  bool IsFullHeight() const;
  bool IsFullPage() const { return IsFullWidth() && IsFullHeight(); }
  bool IsInTopMargin() const;
  bool IsInBottomMargin() const;
  bool IsInHeaderZone() const;
  bool IsInFooterZone() const;
  bool IsQuarterTurn() const { return rotation % 90 == 0 && rotation % 180 != 0; }
  // The text at its height stands in columns.
  bool IsInColumns() const;
  // On a page that has columns it belongs to none: it crosses a gutter, or none is at its height.
  bool SpansColumns() const;
  // Between which gutters it stands, from the left; -1 when it spans the columns.
  int GetLane() const;

  // ---- Among the others ----
  // Too far apart to belong together.
  bool IsSeparated(const zwDocxElementWriter& other) const;
  bool HasFreeSpaceAbove() const;
  // The smallest shape or group around it. A height limit of 0 is none.
  zwDocxElementWriter* FindEnclosingShape(int height_limit = 0) const;

  // ---- Placement, wrap and marker ----
  // The tag of a group is also that of its shapes, and the other way round.
  void SetGroupTag(DocxGroupTag tag, const char* reason);
  bool IsFlowTag() const { return groupTag == DocxGroupTag::Flow; }
  bool MayFlow() const { return groupTag <= DocxGroupTag::Flow; }
  bool IsMarginTag() const { return groupTag >= DocxGroupTag::Header; }
  // Once all is settled: it keeps its height on the page, and goes into no other part.
  bool IsPlaced() const {
    return !IsFlowTag() && !figure && groupTag != DocxGroupTag::Header &&
           groupTag != DocxGroupTag::Footer;
  }
  DocxWrapType GetWrapType() const;
  void SetWrapType(DocxWrapType type);
  // A paragraph's label counts also while it is still its first run.
  virtual zwDocxBulletWriter* GetMarker() const { return marker.get(); }
  bool HasMarker() const { return GetMarker() != nullptr; }
  // It has a marker of its own, of a kind that the settings turn into a list.
  bool IsMarkerEnabled() const;

 protected:
  zwDocxElementWriter(const zwDocxElementWriter&) = default;
  zwDocxElementWriter& operator=(const zwDocxElementWriter&) = default;
};

template <class Writer>
void zwDocxRemoveDetachedWriters(std::vector<Writer*>& writers) {
  std::erase_if(writers, [](Writer* writer) { return std::exchange(writer->detached, false); });
}
