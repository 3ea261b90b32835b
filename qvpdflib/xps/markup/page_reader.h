// Reads the markup of a page, or of a dictionary that pages share, into elements. Names of parts
// are resolved and references to resources followed on the way, so the elements need nothing of the
// place where they stood. Elements and attributes that it doesn't know are passed over.
//
// A property can be written as an attribute, as a reference or as an element of its own: each class
// of elements has one function that takes it in all three forms.
#pragma once

#include "xps/markup/document_readers.h"
#include "xps/markup/value_parsers.h"
#include "xps/model/visuals.h"

namespace xps {

struct ReadingRules {
  bool forgives = true;  // a bad value costs its element; else it throws MetroException
  bool whole_page_sizes = false;
  ContextColors context_colors = ContextColors::Read;
};

class PageMarkupReader {
 public:
  // Gives the dictionary in that part; null when there is none.
  using Dictionaries = std::function<std::shared_ptr<const ResourceDictionary>(const PartName&)>;

  // Without dictionaries the markup may name none.
  PageMarkupReader(const MarkupSource& source, const ReadingRules& rules,
                   Dictionaries dictionaries = nullptr);

  // One of these for each reader. The first two answer false when the markup is no page.
  bool ReadPageAttributes(FixedPage& page);
  bool ReadPage(FixedPage& page);
  ResourceDictionary ReadDictionaryPart();

 private:
  struct Property {
    std::string_view name;
    std::string_view text;    // of an attribute
    bool is_element = false;  // then the cursor stands at it
  };
  using Resource = ResourceDictionary::Resource;
  using Scopes = std::vector<std::shared_ptr<const ResourceDictionary>>;

  // ---- Elements (page_reader.cpp) ----
  // What the cursor stands at; null for other things.
  std::shared_ptr<PageElement> ReadElement();
  template <class Element>
  std::shared_ptr<Element> Read();
  template <class Element>
  void Fill(Element& element);
  void AddVisual(std::vector<ElementRef>& visuals);
  void ReadSegment(PathFigure& figure);
  void ReadStops(GradientBrush& brush);
  void Forgiving(const auto& read);
  void Weigh();

  // ---- Resources ----
  void ReadResources();
  void ReadDictionary(ResourceDictionary& dictionary);
  // Nothing when the text is no reference; an empty resource for a key that nobody has.
  std::optional<Resource> FindResource(std::string_view text);

  // ---- Values ----
  template <class Element>
  std::shared_ptr<const Element> TakeElement(const Property& property);
  BrushRef TakeBrush(const Property& property);
  GeometryRef TakeGeometry(const Property& property);
  XpsMatrix TakeMatrix(const Property& property);
  MetroString TakeImageSource(std::string_view text) const;

  // ---- Properties ----
  void Set(Visual& visual, const Property& property);
  void Set(Canvas& canvas, const Property& property);
  void Set(Path& path, const Property& property);
  void Set(Glyphs& glyphs, const Property& property);
  void Set(PathGeometry& geometry, const Property& property);
  void Set(PathFigure& figure, const Property& property);
  void Set(Brush& brush, const Property& property);
  void Set(SolidColorBrush& brush, const Property& property);
  void Set(GradientBrush& brush, const Property& property);
  void Set(LinearGradientBrush& brush, const Property& property);
  void Set(RadialGradientBrush& brush, const Property& property);
  void Set(FlatBrush& brush, const Property& property);
  void Set(ImageBrush& brush, const Property& property);
  void Set(VisualBrush& brush, const Property& property);
  void Set(FixedPage& page, const Property& property);

  MarkupSource source_;
  ReadingRules rules_;
  Dictionaries dictionaries_;
  MarkupCursor cursor_;
  Scopes scopes_;  // the innermost last

  // What has been read, with all that it refers to.
  int deepest_ = 0;
  std::uint64_t weight_ = 0;
};

}  // namespace xps
