/*
 * Turns the markup of one page or one shared dictionary into a tree of elements, with a single
 * cursor over the text. An element is filled first from its attributes and then from its children,
 * and properties of either form end in the same overloads of Set. Open dictionaries lie on a stack
 * that references search from the innermost outwards. Depth and weight are counted while reading
 * and again at each reference, so a short text can't unfold into endless work. A bad value throws,
 * and the nearest Forgiving decides how much is lost with it.
 */
#include "xps/markup/page_reader.h"

#include <algorithm>
#include <ranges>

namespace xps {
namespace {

// References let a few bytes stand for any depth and any amount of work.
constexpr int kDeepestPage = 256;
// With kWeightPerByte this limits what references may add up to: a markup of 1,000 bytes may reach
// 67,108,864 + 64,000 = 67,172,864.
constexpr std::uint64_t kWeightOfAnyPage = 64 << 20;
constexpr std::uint64_t kWeightPerByte = 64;
// Charged besides the bytes of the attribute values, so that many empty elements still count.
constexpr std::uint64_t kWeightOfElement = 64;
constexpr std::uint64_t kWeightOfCell = 1024;

}  // namespace

PageMarkupReader::PageMarkupReader(const MarkupSource& source, const ReadingRules& rules,
                                   Dictionaries dictionaries)
    : source_(source),
      rules_(rules),
      dictionaries_(std::move(dictionaries)),
      cursor_(source.bytes) {}

// ---- Elements ----

void PageMarkupReader::Forgiving(const auto& read) {
  // An exception skips the resize at the end of Fill, so dictionaries opened by the failed reading
  // would otherwise stay visible to later elements.
  const std::size_t scopes = scopes_.size();
  try {
    read();
  } catch (const MetroException& problem) {
    // Outer calls of Forgiving rethrow as well, so without forgiveness the first bad value ends
    // the whole reading.
    if (!rules_.forgives) throw;
    scopes_.resize(scopes);
    source_.complain(problem.what());
  }
}

void PageMarkupReader::Weigh() {
  deepest_ = std::max(deepest_, cursor_.Depth());
  std::uint64_t own = cursor_.Name() == "VisualBrush" ? kWeightOfCell : kWeightOfElement;
  for (const auto& attribute : cursor_.Attributes())
    own += attribute.value.size();
  weight_ += own;
  // The allowance lives outside the reader and isn't given back, unlike weight_, which
  // ReadDictionary resets. With 100 left, an element of 120 takes it to -20 and the cursor gives
  // up.
  const bool is_too_much =
      source_.allowance && (*source_.allowance -= static_cast<std::int64_t>(own)) < 0;
  if (is_too_much || weight_ > source_.most_weight) cursor_.GiveUp();
}

// Element is the exact class, so the overload of Set for the most derived class is chosen, and
// that one hands the property on to its bases. The cursor must stand at the element when this is
// called.
template <class Element>
void PageMarkupReader::Fill(Element& element) {
  Weigh();
  if (cursor_.IsBroken()) return;
  // Attributes come before children, so a reference in them sees the dictionaries of outer
  // elements but not those in the canvas's own Resources. Setting an attribute doesn't move the
  // cursor, which this loop relies on.
  for (const auto& [name, text, space] : cursor_.Attributes())
    Set(element, {name, text});
  const MetroString own(cursor_.Name());
  const std::size_t scopes = scopes_.size();
  cursor_.ForEachChild([&](std::string_view name) {
    // The dot must follow the whole name: below a Path, "Path.Data" gives the property Data, while
    // "PathGeometry" goes on with a G and is no property.
    if (name.starts_with(own) && name.substr(own.size()).starts_with('.')) {
      // A copy, since Set goes on comparing this name after it has moved the cursor.
      const MetroString property(name.substr(own.size() + 1));
      Set(element, {.name = property, .text = {}, .is_element = true});
    } else if constexpr (std::is_same_v<Element, Canvas>) {
      AddVisual(element.Children);
    } else if constexpr (std::is_same_v<Element, PathGeometry>) {
      // Appended behind the figures that a Figures attribute may have given before.
      if (name == "PathFigure") Fill(element.Figures.emplace_back());
    } else if constexpr (std::is_same_v<Element, PathFigure>) {
      ReadSegment(element);
    }
  });
  scopes_.resize(scopes);
}

// The key is taken before Fill moves the cursor on to the children. Callers must expect null for
// an element whose markup broke off.
template <class Element>
std::shared_ptr<Element> PageMarkupReader::Read() {
  auto element = std::make_shared<Element>();
  element->Key = opc::Trim(cursor_.Get("Key"));
  Fill(*element);
  // Of what the markup didn't finish, only a canvas is worth something.
  return !cursor_.IsBroken() || std::is_same_v<Element, Canvas> ? element : nullptr;
}

std::shared_ptr<PageElement> PageMarkupReader::ReadElement() {
  const std::string_view name = cursor_.Name();
  if (name == "Path") return Read<Path>();
  if (name == "Glyphs") return Read<Glyphs>();
  if (name == "Canvas") return Read<Canvas>();
  if (name == "PathGeometry") return Read<PathGeometry>();
  if (name == "SolidColorBrush") return Read<SolidColorBrush>();
  if (name == "ImageBrush") return Read<ImageBrush>();
  if (name == "VisualBrush") return Read<VisualBrush>();
  if (name == "LinearGradientBrush") return Read<LinearGradientBrush>();
  if (name == "RadialGradientBrush") return Read<RadialGradientBrush>();
  return nullptr;
}

void PageMarkupReader::AddVisual(std::vector<ElementRef>& visuals) {
  // A bad value deep inside a Path, even in its brush, costs that Path but neither its siblings
  // nor the canvas around it.
  Forgiving([&] {
    ElementRef element = ReadElement();
    // Whatever is no Visual has been read and weighed but is dropped here, and so is null.
    if (dynamic_cast<const Visual*>(element.get())) visuals.push_back(std::move(element));
  });
}

void PageMarkupReader::ReadSegment(PathFigure& figure) {
  Weigh();
  const std::string_view name = cursor_.Name();
  const bool is_stroked = ParseBool(cursor_.Find("IsStroked").value_or("true"));
  // Parsed on call, so Points is read only for the three kinds of segment that use it.
  const auto points = [&] { return PolySegment{ParsePoints(cursor_.Get("Points")), is_stroked}; };
  if (name == "PolyLineSegment") {
    figure.Segments.emplace_back(PolyLineSegment{points()});
  } else if (name == "PolyBezierSegment") {
    figure.Segments.emplace_back(PolyBezierSegment{points()});
  } else if (name == "PolyQuadraticBezierSegment") {
    figure.Segments.emplace_back(PolyQuadraticBezierSegment{points()});
  } else if (name == "ArcSegment") {
    const std::string_view angle = opc::Trim(cursor_.Get("RotationAngle"));
    // A missing Point or Size counts as 0,0, but one that is there without being two numbers
    // throws. The blank angle is tested because ParseFloat refuses it.
    ArcSegment arc{.Point = ParsePointStrict(cursor_.Find("Point").value_or("0,0")),
                   .Size = ParsePointStrict(cursor_.Find("Size").value_or("0,0")),
                   .RotationAngle = angle.empty() ? 0 : ParseFloat(angle),
                   .IsLargeArc = ParseBool(cursor_.Get("IsLargeArc")),
                   .IsStroked = is_stroked};
    ParseWord(cursor_.Get("SweepDirection"), arc.SweepDirection);
    figure.Segments.emplace_back(arc);
  }
}

void PageMarkupReader::ReadStops(GradientBrush& brush) {
  // Puts a fixed complaint in place of the parser's own. The exception still travels to the
  // nearest Forgiving, so one bad stop can cost the whole Path that is filled with the gradient.
  const auto called = [](const char* complaint, const auto& parse) {
    try {
      return parse();
    } catch (const MetroException&) {
      throw MetroException(complaint, ErrorType::ParserError);
    }
  };
  cursor_.ForEachChild([&](std::string_view name) {
    if (name != "GradientStop") return;
    Weigh();
    // Braces fix the order of evaluation, so a stop with both values wrong complains about its
    // colour.
    brush.GradientStops.push_back(
        {called("Parse Color",
                [&] { return ParseColor(cursor_.Get("Color"), rules_.context_colors); }),
         called("Parse Float", [&] { return ParseFloat(cursor_.Get("Offset")); })});
  });
}

// ---- Parts ----

bool PageMarkupReader::ReadPageAttributes(FixedPage& page) {
  if (!cursor_.NextChild(0) || cursor_.Name() != "FixedPage") return false;
  // Each attribute is forgiven by itself: a bad BleedBox is lost alone, and Width and Height still
  // count.
  for (const qvXmlReader::Attribute& attribute : cursor_.Attributes())
    Forgiving([&] { Set(page, {attribute.name, attribute.value}); });
  return true;
}

bool PageMarkupReader::ReadPage(FixedPage& page) {
  const bool is_page = ReadPageAttributes(page);
  if (is_page) {
    // The page's dictionaries are open only to visuals that follow them, and they stay open until
    // the reader is done.
    cursor_.ForEachChild([&](std::string_view name) {
      name == "FixedPage.Resources" ? ReadResources() : AddVisual(page.Elements);
    });
  }
  cursor_.ReportBreak(source_.name, source_.complain);
  return is_page;
}

ResourceDictionary PageMarkupReader::ReadDictionaryPart() {
  const auto dictionary = std::make_shared<ResourceDictionary>();
  // Open before it is filled, so that a resource can refer to earlier ones in the same dictionary.
  scopes_.push_back(dictionary);
  if (cursor_.NextChild(0) && cursor_.Name() == "ResourceDictionary") {
    if (cursor_.Find("Source"))
      source_.complain(source_.name.GetValue() + ": a shared dictionary can't name another");
    ReadDictionary(*dictionary);
  }
  cursor_.ReportBreak(source_.name, source_.complain);
  // This empties the dictionary that scopes_ still holds, so the reader is of no further use. The
  // result has no resources if the root was something else.
  return std::move(*dictionary);
}

// ---- Resources ----

// They hold until the element that has them ends.
void PageMarkupReader::ReadResources() {
  cursor_.ForEachChild([&](std::string_view name) {
    if (name != "ResourceDictionary" || scopes_.size() > kDeepestPage) return;
    if (const std::string_view source = opc::Trim(cursor_.Get("Source")); !source.empty()) {
      // A shared dictionary that can't be had costs only itself, as the entries written here are
      // read in either case.
      Forgiving([&] {
        const PartName part = ResolvePartName(source_.name, source);
        auto shared = dictionaries_ ? dictionaries_(part) : nullptr;
        if (!shared) return source_.complain("No such dictionary: " + part.GetValue());
        scopes_.push_back(std::move(shared));
      });
    }
    // Pushed after the shared dictionary, so its keys win over equal ones there, and before it is
    // filled, so that its entries can refer to earlier ones.
    const auto own = std::make_shared<ResourceDictionary>();
    scopes_.push_back(own);
    ReadDictionary(*own);
  });
}

// A resource is known only once it is complete, so none can name itself.
void PageMarkupReader::ReadDictionary(ResourceDictionary& dictionary) {
  // Each resource is measured from the same start, and the counts of the page are put back at the
  // end, so a resource costs the page nothing until something refers to it. With the dictionary at
  // depth 3 and a weight of 1,000, a resource that reaches depth 7 and weight 1,300 is stored with
  // 4 and 300.
  const int depth = cursor_.Depth();
  const int deepest_before = deepest_;
  const std::uint64_t weight_before = weight_;
  cursor_.ForEachChild([&](std::string_view name) {
    deepest_ = depth;
    weight_ = weight_before;
    Forgiving([&] {
      MetroString key(opc::Trim(cursor_.Get("Key")));
      Resource resource;
      if (name == "MatrixTransform") {
        resource.matrix = ParseMatrix(cursor_.Get("Matrix"));
      } else {
        // An unknown element leaves null under its key, and FindResource then stops there instead
        // of searching further out.
        resource.element = ReadElement();
      }
      resource.depth = deepest_ - depth;
      resource.weight = weight_ - weight_before;
      // Stored last, so a failed resource leaves no entry. Of two equal keys the later one
      // replaces the earlier.
      dictionary.resources[std::move(key)] = std::move(resource);
    });
  });
  deepest_ = deepest_before;
  weight_ = weight_before;
}

std::optional<PageMarkupReader::Resource> PageMarkupReader::FindResource(std::string_view text) {
  constexpr std::string_view prefix = "{StaticResource ";
  text = opc::Trim(text);
  if (!text.starts_with(prefix) || !text.ends_with('}')) return std::nullopt;
  // The prefix has 16 characters, so "{StaticResource blue}" with its 21 leaves 21 - 16 - 1 = 4
  // for the key. The prefix ends in a blank and the text in a brace, so the length can't fall
  // below 0.
  const MetroString key(opc::Trim(text.substr(prefix.size(), text.size() - prefix.size() - 1)));
  for (const auto& scope : scopes_ | std::views::reverse) {
    const auto found = scope->resources.find(key);
    if (found == scope->resources.end()) continue;
    const Resource& resource = found->second;
    // A resource of depth 4 used at depth 10 counts as 14. The test comes before the counts
    // change, so a refused reference adds nothing to them.
    const int depth = cursor_.Depth() + resource.depth;
    if (depth > kDeepestPage ||
        weight_ + resource.weight > kWeightOfAnyPage + kWeightPerByte * source_.bytes.size()) {
      throw MetroException("Too much for one page: " + key, ErrorType::ParserError);
    }
    deepest_ = std::max(deepest_, depth);
    // Charged at each use: ten references to a weight of 300 add 3,000. Within a dictionary the
    // sum goes into the resource being read, so chains of references carry their full weight.
    weight_ += resource.weight;
    return resource;
  }
  source_.complain("No such resource: " + key);
  return Resource();
}

// ---- Values ----

template <class Element>
std::shared_ptr<const Element> PageMarkupReader::TakeElement(const Property& property) {
  if (!property.is_element) {
    const std::optional<Resource> resource = FindResource(property.text);
    // The element is shared with the dictionary and not copied, hence const. One of another class
    // becomes null.
    return resource ? std::dynamic_pointer_cast<const Element>(resource->element) : nullptr;
  }
  std::shared_ptr<const Element> element;
  cursor_.ForEachChild([&](std::string_view) {
    // The first child of the right class wins, and those after it aren't read.
    if (!element) element = std::dynamic_pointer_cast<const Element>(ReadElement());
  });
  return element;
}

// Looks only at the start, so the unfinished "{StaticResource blue" is no literal. TakeBrush gives
// null for it, where ParseColor would have made it black.
static bool IsLiteral(std::string_view text) {
  return !opc::Trim(text).starts_with("{StaticResource ");
}

BrushRef PageMarkupReader::TakeBrush(const Property& property) {
  if (property.is_element || !IsLiteral(property.text)) return TakeElement<Brush>(property);
  return SolidColorBrush::Create(ParseColor(property.text, rules_.context_colors));
}

GeometryRef PageMarkupReader::TakeGeometry(const Property& property) {
  if (property.is_element || !IsLiteral(property.text)) return TakeElement<PathGeometry>(property);
  return std::make_shared<const PathGeometry>(ParseAbbreviatedGeometry(property.text));
}

XpsMatrix PageMarkupReader::TakeMatrix(const Property& property) {
  if (!property.is_element) {
    const std::optional<Resource> resource = FindResource(property.text);
    return resource ? resource->matrix.value_or(XpsMatrix()) : ParseMatrix(property.text);
  }
  XpsMatrix matrix;
  cursor_.ForEachChild([&](std::string_view name) {
    if (name == "MatrixTransform") matrix = ParseMatrix(cursor_.Get("Matrix"));
  });
  return matrix;
}

// A picture may come with a profile: "{ColorConvertedBitmap picture profile}".
MetroString PageMarkupReader::TakeImageSource(std::string_view text) const {
  constexpr std::string_view with_profile = "{ColorConvertedBitmap ";
  text = opc::Trim(text);
  if (text.starts_with(with_profile)) {
    text = opc::Trim(text.substr(with_profile.size()));
    // The profile is dropped: "a.png b.icc}" becomes "a.png". The brace ends a name that has no
    // profile after it.
    text = text.substr(0, text.find_first_of(" }"));
  }
  return ResolvePartName(source_.name, text).GetValue();
}

// ---- Properties of what is seen ----

void PageMarkupReader::Set(FixedPage& page, const Property& property) {
  const auto& [name, text, is_element] = property;
  const auto length = [&] {
    return rules_.whole_page_sizes ? ParseInt(property.text) : ParseDouble(property.text);
  };
  if (name == "Width") page.Width = length();
  if (name == "Height") page.Height = length();
  if (name == "lang") page.Lang = opc::Trim(text);
  if (name == "BleedBox") page.BleedBox = ParseRectangle(text);
  if (name == "ContentBox") page.ContentBox = ParseRectangle(text);
  if (name == "RenderTransform") page.RenderTransform = ParseMatrix(text);
  if (name == "Name") page.Name = opc::Trim(text);
}

void PageMarkupReader::Set(Visual& visual, const Property& property) {
  const auto& [name, text, is_element] = property;
  if (name == "RenderTransform") visual.RenderTransform = TakeMatrix(property);
  if (name == "Clip") visual.Clip = TakeGeometry(property);
  if (name == "Opacity") visual.Opacity = ParseFloat(text);
  // A mask takes no literal colour: plain text gives null here, while Fill and Stroke would parse
  // it.
  if (name == "OpacityMask") visual.OpacityMask = TakeElement<Brush>(property);
  if (name == "Name") visual.Name = opc::Trim(text);
  if (name == "FixedPage.NavigateUri") visual.NavigateUri = opc::Trim(text);
  if (name == "lang") visual.Lang = opc::Trim(text);
}

void PageMarkupReader::Set(Canvas& canvas, const Property& property) {
  if (property.name == "Resources" && property.is_element) return ReadResources();
  // The cast picks the overload for Visual; without it this method would call itself without end.
  Set(static_cast<Visual&>(canvas), property);
}

// No name is taken both here and for Visual, so a property element is read from the cursor only
// once. A new property must keep to that.
void PageMarkupReader::Set(Path& path, const Property& property) {
  const auto& [name, text, is_element] = property;
  if (name == "Data") path.Data = TakeGeometry(property);
  if (name == "Fill") path.Fill = TakeBrush(property);
  if (name == "Stroke") path.Stroke = TakeBrush(property);
  if (name == "StrokeThickness") path.StrokeThickness = ST_GEZero(ParseFloat(text));
  if (name == "StrokeMiterLimit") path.StrokeMiterLimit = ParseFloat(text);
  if (name == "StrokeDashArray") path.StrokeDashArray = ParseDashArray(text);
  if (name == "StrokeDashOffset") path.StrokeDashOffset = ParseFloat(text);
  if (name == "StrokeDashCap") ParseWord(text, path.StrokeDashCap);
  if (name == "StrokeStartLineCap") ParseWord(text, path.StrokeStartLineCap);
  if (name == "StrokeEndLineCap") ParseWord(text, path.StrokeEndLineCap);
  if (name == "StrokeLineJoin") ParseWord(text, path.StrokeLineJoin);
  Set(static_cast<Visual&>(path), property);
}

void PageMarkupReader::Set(Glyphs& glyphs, const Property& property) {
  const auto& [name, text, is_element] = property;
  if (name == "OriginX") glyphs.OriginX = ParseFloat(text);
  if (name == "OriginY") glyphs.OriginY = ParseFloat(text);
  if (name == "FontUri") glyphs.FontUri = ResolvePartName(source_.name, text).GetValue();
  if (name == "FontRenderingEmSize") glyphs.FontRenderingEmSize = ST_GEZero(ParseFloat(text));
  if (name == "BidiLevel") glyphs.BidiLevel = ParseInt(text);
  if (name == "CaretStops") glyphs.CaretStops = ParseCaretStops(text);
  if (name == "DeviceFontID") glyphs.DeviceFontID = opc::Trim(text);
  if (name == "IsSideways") glyphs.IsSideways = ParseBool(text);
  if (name == "Indices") glyphs.Indices = opc::Trim(text);
  // A leading "{}" is an escape, so "{}{a}" becomes "{a}". Blanks are kept, since they belong to
  // the text.
  if (name == "UnicodeString") glyphs.UnicodeString = text.substr(text.starts_with("{}") ? 2 : 0);
  if (name == "StyleSimulations") ParseWord(text, glyphs.StyleSimulations);
  if (name == "Fill") glyphs.Fill = TakeBrush(property);
  Set(static_cast<Visual&>(glyphs), property);
}

// ---- Properties of geometry ----

void PageMarkupReader::Set(PathGeometry& geometry, const Property& property) {
  const auto& [name, text, is_element] = property;
  if (name == "Transform") geometry.Transform = TakeMatrix(property);
  if (name == "FillRule") ParseWord(text, geometry.FillRule);
  if (name == "Figures") geometry.Figures = ParseAbbreviatedGeometry(text).Figures;
}

void PageMarkupReader::Set(PathFigure& figure, const Property& property) {
  const auto& [name, text, is_element] = property;
  if (name == "StartPoint") figure.StartPoint = ParsePointStrict(text);
  if (name == "IsClosed") figure.IsClosed = ParseBool(text);
  if (name == "IsFilled") figure.IsFilled = ParseBool(text);
}

// ---- Properties of brushes ----

void PageMarkupReader::Set(Brush& brush, const Property& property) {
  if (property.name == "Opacity") brush.Opacity = ParseFloat(property.text);
}

void PageMarkupReader::Set(SolidColorBrush& brush, const Property& property) {
  if (property.name == "Color") brush.Color = ParseColor(property.text, rules_.context_colors);
  Set(static_cast<Brush&>(brush), property);
}

void PageMarkupReader::Set(GradientBrush& brush, const Property& property) {
  const auto& [name, text, is_element] = property;
  // Stops are taken only from an element; an attribute of this name is passed over.
  if (name == "GradientStops" && is_element) ReadStops(brush);
  if (name == "ColorInterpolationMode") ParseWord(text, brush.ColorInterpolationMode);
  if (name == "SpreadMethod") ParseWord(text, brush.SpreadMethod);
  if (name == "Transform") brush.Transform = TakeMatrix(property);
  Set(static_cast<Brush&>(brush), property);
}

void PageMarkupReader::Set(LinearGradientBrush& brush, const Property& property) {
  const auto& [name, text, is_element] = property;
  if (name == "StartPoint") brush.StartPoint = ParsePoint(text);
  if (name == "EndPoint") brush.EndPoint = ParsePoint(text);
  Set(static_cast<GradientBrush&>(brush), property);
}

void PageMarkupReader::Set(RadialGradientBrush& brush, const Property& property) {
  const auto& [name, text, is_element] = property;
  if (name == "Center") brush.Center = ParsePoint(text);
  if (name == "GradientOrigin") brush.GradientOrigin = ParsePoint(text);
  if (name == "RadiusX") brush.RadiusX = ST_GEZero(ParseFloat(text));
  if (name == "RadiusY") brush.RadiusY = ST_GEZero(ParseFloat(text));
  Set(static_cast<GradientBrush&>(brush), property);
}

void PageMarkupReader::Set(FlatBrush& brush, const Property& property) {
  const auto& [name, text, is_element] = property;
  if (name == "Viewbox") brush.Viewbox = ParseRectangle(text);
  if (name == "Viewport") brush.Viewport = ParseRectangle(text);
  if (name == "Transform") brush.Transform = TakeMatrix(property);
  if (name == "TileMode") ParseWord(text, brush.TileMode);
  Set(static_cast<Brush&>(brush), property);
}

void PageMarkupReader::Set(ImageBrush& brush, const Property& property) {
  if (property.name == "ImageSource") brush.ImageSource = TakeImageSource(property.text);
  Set(static_cast<FlatBrush&>(brush), property);
}

void PageMarkupReader::Set(VisualBrush& brush, const Property& property) {
  // The visual is weighed like others, on top of the higher charge for the brush itself.
  if (property.name == "Visual") brush.Visual = TakeElement<Visual>(property);
  Set(static_cast<FlatBrush&>(brush), property);
}

}  // namespace xps
