// The attributes of a page: its format, how it is printed, and what lies on it.
#include "platform/units.h"
#include "report/document/report_doc.h"
#include "report/model/object_rows.h"
#include "report/pages/report_page.h"

namespace {

qvPageFormat FormatOf(const qvReportPage& page) {
  return page.Pdf() ? page.Pdf()->GetPageFormat() : qvPageFormat();
}

HRESULT SetFormat(qvReportPage& page, const qvPageFormat& format) {
  if (!page.GetDocument()) return E_FAIL;
  return page.GetDocument()->SetPageFormat(static_cast<std::size_t>(page.GetPage()), format);
}

// What is hidden stays hidden: of the part that is shown, those edges move that lay on the paper's.
void FitCropBox(qvPageFormat& format, const qvPageFormat& before) {
  if (!before.CropBox) return;
  using Box = qvPageFormat::Box;
  const auto paper = [](const qvPageFormat& of) {
    return Box{of.Origin.x, of.Origin.y, of.Origin.x + of.Width, of.Origin.y + of.Length};
  };
  const Box old = paper(before), now = paper(format);
  Box shown = *before.CropBox;
  shown.left = shown.left <= old.left ? now.left : std::max(shown.left, now.left);
  shown.bottom = shown.bottom <= old.bottom ? now.bottom : std::max(shown.bottom, now.bottom);
  shown.right = shown.right >= old.right ? now.right : std::min(shown.right, now.right);
  shown.top = shown.top >= old.top ? now.top : std::min(shown.top, now.top);
  if (shown.left < shown.right && shown.bottom < shown.top) format.CropBox = shown;
}

// The paper of a page that has anything on it grows and shrinks at the bottom.
qvPageFormat Resized(const qvReportPage& page, std::int32_t width, std::int32_t length) {
  qvPageFormat format = FormatOf(page);
  const bool is_empty = page.PeekObjects().empty() && page.Pdf() && !page.Pdf()->GetSource() &&
                        page.Pdf()->Get("Contents").IsEmpty() && !page.WaitsForConversion();
  const double left = is_empty ? 0 : format.Origin.x;
  const double top = is_empty ? length : format.Origin.y + format.Length;
  format.CropBox.reset();
  format.PaperSize = 0;
  format.SetMediaBox(qvTwipsToPoints(left), qvTwipsToPoints(top - length),
                     qvTwipsToPoints(left + width), qvTwipsToPoints(top));
  FitCropBox(format, FormatOf(page));
  return format;
}

// Width and length change places, those of the part that is shown too.
qvPageFormat Turned(const qvReportPage& page) {
  const qvPageFormat before = FormatOf(page);
  qvPageFormat format = Resized(page, before.Length, before.Width);
  if (!before.CropBox) return format;
  const qvPageFormat::Box& shown = *before.CropBox;
  const std::int32_t left = format.Origin.x + shown.left - before.Origin.x;
  const std::int32_t top =
      format.Origin.y + format.Length + shown.top - before.Origin.y - before.Length;
  const std::int32_t right = left + shown.top - shown.bottom;
  const std::int32_t bottom = top - shown.right + shown.left;
  // The paper has to reach as far.
  const std::int32_t farthest = std::max(format.Origin.x + format.Width, right);
  const std::int32_t lowest = std::min(format.Origin.y, bottom);
  format.SetMediaBox(format.Origin.x / qvTwipsPerPoint, lowest / qvTwipsPerPoint,
                     farthest / qvTwipsPerPoint,
                     (format.Origin.y + format.Length) / qvTwipsPerPoint);
  format.CropBox = {left, bottom, right, top};
  return format;
}

template <auto Member>
constexpr AttributeAccess InFormat(auto set) {
  return qvAccess<qvReportPage>(
      [](const qvReportPage& page) { return std::int32_t{FormatOf(page).*Member}; }, set);
}

// -1 = as the document says.
template <const std::string_view& Key>
constexpr AttributeAccess Printing() {
  return qvAccess<qvReportPage>(
      [](const qvReportPage& page) { return page.Pdf() ? page.Pdf()->GetInteger(Key) : -1; },
      [](qvReportPage& page, AttributeValue&& value) {
        if (!page.Pdf()) return;
        page.Pdf()->Remove(Key);
        if (value.ToInteger() >= 0) page.Pdf()->Set(Key, qvVariant::Integer(value.ToInteger()));
      });
}
constexpr std::string_view copies = "Copies";
constexpr std::string_view duplex = "Duplex";

constexpr AttributeAccess name = qvAccess<qvReportPage>([](const qvReportPage& page) {
  return qvString::FromBytes("Pages[" + std::to_string(page.GetPage() + 1) + "]");
});
constexpr AttributeAccess number =
    qvAccess<qvReportPage>([](const qvReportPage& page) { return page.GetPage() + 1; });
constexpr AttributeAccess width =
    InFormat<&qvPageFormat::Width>([](qvReportPage& page, AttributeValue&& value) {
      page.SetSize(value.ToInteger(), FormatOf(page).Length);
    });
constexpr AttributeAccess length =
    InFormat<&qvPageFormat::Length>([](qvReportPage& page, AttributeValue&& value) {
      page.SetSize(FormatOf(page).Width, value.ToInteger());
    });
constexpr AttributeAccess rotation = InFormat<&qvPageFormat::Rotation>([](qvReportPage& page,
                                                                          AttributeValue&& value) {
  if (!page.GetDocument()) return;
  page.GetDocument()->SetPageRotation(static_cast<std::size_t>(page.GetPage()), value.ToInteger());
});
constexpr AttributeAccess paper_size =
    InFormat<&qvPageFormat::PaperSize>([](qvReportPage&, AttributeValue&&) {});
constexpr AttributeAccess paper_bin =
    InFormat<&qvPageFormat::PaperBin>([](qvReportPage& page, AttributeValue&& value) {
      if (page.Pdf()) page.Pdf()->GetPageFormat().PaperBin = std::int16_t(value.ToInteger());
    });
constexpr AttributeAccess media_type = qvAccess<qvReportPage>(
    [](const qvReportPage& page) { return qvString::FromUTF8(FormatOf(page).MediaType); },
    [](qvReportPage& page, AttributeValue&& value) {
      if (page.Pdf()) page.Pdf()->GetPageFormat().MediaType = value.ToString().ToUTF8();
    });
// As the page is shown.
constexpr AttributeAccess landscape =
    qvAccess<qvReportPage>([](const qvReportPage& page) { return FormatOf(page).IsShownWide(); },
                           [](qvReportPage& page, AttributeValue&& value) {
                             if (FormatOf(page).IsShownWide() != (value.ToInteger() != 0))
                               SetFormat(page, Turned(page));
                           });
// Only records bring a list: its objects join those that are there.
constexpr AttributeAccess objects = qvAccess<qvReportPage>(
    [](const qvReportPage& page) {
      const qvReportPage::Objects& all = const_cast<qvReportPage&>(page).GetObjects();
      return AttributeValue::Objects(all.begin(), all.end());
    },
    [](qvReportPage& page, AttributeValue&& value) {
      for (const qvRef<qvObject>& loaded : value.Take<AttributeValue::Objects>()) {
        const qvRef<qvPDFObject> object(dynamic_cast<qvPDFObject*>(loaded.get()));
        if (!object || !page.GetDocument()) continue;
        object->MakeIndependent();
        page.GetDocument()->AddObject(object, static_cast<std::size_t>(page.GetPage()));
      }
    });

template <qvPageEvent event>
constexpr AttributeAccess action = qvAccessReference<qvReportPage>([](qvReportPage& page, bool) {
  return &page.GetPageAction(event);
});

HRESULT IsSize(qvObject&, AttributeValue& value) {
  return qvReportPage::IsPossibleSize(value.ToInteger(), 1) ? S_OK : E_INVALIDARG;
}
HRESULT IsQuarterTurn(qvObject&, AttributeValue& value) {
  return value.ToInteger() % 90 == 0 ? S_OK : E_INVALIDARG;
}

constexpr std::uint32_t kept = AttributeHasNoDefault;
constexpr std::uint32_t derived = AttributeHasNoDefault | AttributeIsNotSaved;
constexpr std::uint32_t read_only = AttributeIsReadOnly;

// clang-format off
constexpr Attribute rows[] = {
    qvRowMakers::WithAccess(qvRowMakers::WithOptions(qvObjectRows::Name, derived | read_only), name),
    qvObjectRows::ObjectType,
    {.Id = 1, .Category = '*', .Name = u"Width", .Type = AttributeType::Int32, .Options = kept, .HelpString = u"Page width in twips", .Access = width, .Check = IsSize},
    {.Id = 2, .Category = '*', .Name = u"Length", .Type = AttributeType::Int32, .Options = kept, .HelpString = u"Page length in twips", .Access = length, .Check = IsSize},
    {.Id = 3, .Category = '*', .Name = u"Landscape", .Type = AttributeType::Boolean, .Options = derived, .HelpString = u"The page is wider than long", .Access = landscape},
    {.Id = 4, .Category = '*', .Name = u"Rotate", .Type = AttributeType::Enum, .Default = -1, .Options = kept, .HelpString = u"Clockwise rotation", .Values = u"/0None/90Right/180Upside down/270Left", .Access = rotation, .Check = IsQuarterTurn},
    {.Id = 5, .Category = '*', .Name = u"PaperSize", .Type = AttributeType::Int32, .Options = derived | read_only, .HelpString = u"Paper size as printers count", .Access = paper_size},
    {.Id = 6, .Category = '*', .Name = u"PaperBin", .Type = AttributeType::Int16, .Options = kept, .HelpString = u"Paper tray", .Access = paper_bin},
    {.Id = 7, .Category = 'A', .Name = u"MediaType", .Type = AttributeType::String, .Options = kept, .HelpString = u"Name of the paper", .Access = media_type},
    {.Id = 8, .Category = 'A', .Name = u"Copies", .Type = AttributeType::Int32, .Default = -1, .Options = kept, .HelpString = u"Copies of this page", .Access = Printing<copies>()},
    {.Id = 9, .Category = 'A', .Name = u"Duplex", .Type = AttributeType::Int32, .Default = -1, .Options = kept, .HelpString = u"Duplex printing of this page", .Access = Printing<duplex>()},
    {.Id = 10, .Name = u"PageNumber", .Type = AttributeType::Int32, .Options = derived | read_only, .HelpString = u"Page number", .Access = number},
    {.Id = 11, .Name = u"Objects", .Type = AttributeType::ObjArray, .Options = kept | read_only | AttributeIsHidden, .HelpString = u"Objects on the page", .Access = objects},
    {.Id = 12, .Category = 'N', .Name = u"PageOpenAction", .Type = AttributeType::Object, .Options = derived | AttributeIsSharedByName, .HelpString = u"An action to be performed when the page becomes the current page", .Access = action<qvPageEvent::Open>},
    {.Id = 13, .Category = 'N', .Name = u"PageCloseAction", .Type = AttributeType::Object, .Options = derived | AttributeIsSharedByName, .HelpString = u"An action to be performed when the page is no longer the current page", .Access = action<qvPageEvent::Close>},
};
// clang-format on

}  // namespace

const AttributeTable& qvReportPage::GetAttributeTable() const {
  static const AttributeTable table(rows);
  return table;
}

bool qvReportPage::IsPossibleSize(std::int32_t width, std::int32_t length) {
  constexpr std::int32_t most = 1 << 27;  // as far as formats count
  return width > 0 && length > 0 && width <= most && length <= most;
}

HRESULT qvReportPage::SetSize(std::int32_t width, std::int32_t length) {
  if (!IsPossibleSize(width, length)) return E_INVALIDARG;
  const qvPageFormat format = FormatOf(*this);
  if (format.Width == width && format.Length == length) return S_OK;
  return SetFormat(*this, Resized(*this, width, length));
}

HRESULT qvReportPage::OnBeforeSetAttribute(const Attribute& attribute, AttributeValue&) {
  return attribute.IsDynamic() || (pdf_ && GetPage() != no_page) ? S_OK : E_FAIL;
}
