// The attributes of a page: its format, how it is printed, and what lies on it.
#include "platform/units.h"
#include "report/document/report_doc.h"
#include "report/model/object_rows.h"
#include "report/pages/report_page.h"

namespace {

qvPageFormat FormatOf(const qvReportPage& page) {
  return page.Pdf() ? page.Pdf()->GetPageFormat() : qvPageFormat();
}

// The document sets the format by page index, so a page outside a document fails here.
HRESULT SetFormat(qvReportPage& page, const qvPageFormat& format) {
  if (!page.GetDocument()) return E_FAIL;
  return page.GetDocument()->SetPageFormat(static_cast<std::size_t>(page.GetPage()), format);
}

// A page without anything on it begins at the origin, as new ones do.
void MoveEmptyPaper(const qvReportPage& page, qvPageFormat& format) {
  // Asks for the objects without having the page read for it. A page that came from a file, has
  // contents or still waits for conversion counts as filled, even when its list of objects is
  // empty.
  const bool is_empty = page.PeekObjects().empty() && page.Pdf() && !page.Pdf()->GetSource() &&
                        page.Pdf()->Get("Contents").IsEmpty() && !page.WaitsForConversion();
  // With a crop box the origin stays, even on an empty page.
  if (is_empty && !format.CropBox) format.Origin = {};
}

// That is what records hold.
void SetPaper(qvReportPage& page, std::int32_t width, std::int32_t length) {
  qvPageFormat format = FormatOf(page);
  // Setting the size that is there already must not touch the page, or its origin could move with
  // nothing else changed.
  if (format.Width == width && format.Length == length) return;
  format.SetMediaSize(width, length);
  MoveEmptyPaper(page, format);
  SetFormat(page, format);
}

template <auto Member>
constexpr AttributeAccess InFormat(auto set) {
  // Reads one member of the format, widened to 32 bits whatever its own type; a page without its
  // PDF part answers with the defaults of a new format. How to write it is left to each attribute,
  // since some have to go through the document.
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
        // The old entry goes first, so a negative value leaves none behind: 3 replaces what was
        // there, -1 only removes it.
        page.Pdf()->Remove(Key);
        if (value.ToInteger() >= 0) page.Pdf()->Set(Key, qvVariant::Integer(value.ToInteger()));
      });
}
// The template takes these by reference, so they need to be named constants; a literal can't stand
// in their place. They are the keys in the page's dictionary as well.
constexpr std::string_view copies = "Copies";
constexpr std::string_view duplex = "Duplex";

constexpr AttributeAccess name = qvAccess<qvReportPage>([](const qvReportPage& page) {
  // Pages count from 0 inside and from 1 in names: the page with index 4 is called Pages[5].
  return qvString::FromBytes("Pages[" + std::to_string(page.GetPage() + 1) + "]");
});
constexpr AttributeAccess number =
    qvAccess<qvReportPage>([](const qvReportPage& page) { return page.GetPage() + 1; });
constexpr AttributeAccess width =
    InFormat<&qvPageFormat::Width>([](qvReportPage& page, AttributeValue&& value) {
      // The other side is taken from the format as it is now, so two calls in a row add up: from
      // 12240 by 15840, a width of 15840 gives a square, and a length of 12240 then completes the
      // turn.
      SetPaper(page, value.ToInteger(), FormatOf(page).Length);
    });
constexpr AttributeAccess length =
    InFormat<&qvPageFormat::Length>([](qvReportPage& page, AttributeValue&& value) {
      SetPaper(page, FormatOf(page).Width, value.ToInteger());
    });
constexpr AttributeAccess rotation = InFormat<&qvPageFormat::Rotation>([](qvReportPage& page,
                                                                          AttributeValue&& value) {
  if (!page.GetDocument()) return;
  // Rotation goes through the document rather than through SetFormat. The check of the row has
  // already refused what isn't a multiple of 90.
  page.GetDocument()->SetPageRotation(static_cast<std::size_t>(page.GetPage()), value.ToInteger());
});
// The setter is empty because the row is read-only.
constexpr AttributeAccess paper_size =
    InFormat<&qvPageFormat::PaperSize>([](qvReportPage&, AttributeValue&&) {});
constexpr AttributeAccess paper_bin =
    InFormat<&qvPageFormat::PaperBin>([](qvReportPage& page, AttributeValue&& value) {
      // Written straight into the page's own format, not through the document as sizes are. The
      // row is of type Int16, to which the value is narrowed here.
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
                             const qvPoint size = page.GetDisplayedSize();
                             // Swaps the sides only when the answer would change, so setting the
                             // same value twice doesn't turn the page back.
                             if (FormatOf(page).IsShownWide() != (value.ToInteger() != 0))
                               page.SetDisplayedSize({size.y, size.x});
                           });
// Only records bring a list: its objects join those that are there.
constexpr AttributeAccess objects = qvAccess<qvReportPage>(
    [](const qvReportPage& page) {
      // GetObjects isn't const, while getters get a const page; hence the cast.
      const qvReportPage::Objects& all = const_cast<qvReportPage&>(page).GetObjects();
      return AttributeValue::Objects(all.begin(), all.end());
    },
    [](qvReportPage& page, AttributeValue&& value) {
      for (const qvRef<qvObject>& loaded : value.Take<AttributeValue::Objects>()) {
        // A list may hold other kinds of objects, or null; the cast gives null for both and they
        // are skipped, while the rest still joins the page.
        const qvRef<qvPDFObject> object(dynamic_cast<qvPDFObject*>(loaded.get()));
        if (!object || !page.GetDocument()) continue;
        object->MakeIndependent();
        // Goes through the document instead of the page's own list, in the order of the records,
        // so what came first lies lowest.
        page.GetDocument()->AddObject(object, static_cast<std::size_t>(page.GetPage()));
      }
    });

constexpr AttributeAccess locked = qvAccess<qvReportPage>(
    [](const qvReportPage& page) { return page.Pdf() && page.Pdf()->IsLocked(); },
    [](qvReportPage& page, AttributeValue&& value) {
      if (page.Pdf()) page.Pdf()->SetLocked(value.ToInteger() != 0);
    });

// The event is a template argument because the accessor can't capture anything: each event gets a
// function of its own.
template <qvPageEvent event>
constexpr AttributeAccess action = qvAccessReference<qvReportPage>([](qvReportPage& page, bool) {
  return &page.GetPageAction(event);
});

HRESULT IsSize(qvObject&, AttributeValue& value) {
  // Width and Length arrive one at a time, so 1 stands in for the other side, which is within the
  // limits.
  return qvReportPage::IsPossibleSize(value.ToInteger(), 1) ? S_OK : E_INVALIDARG;
}
HRESULT IsQuarterTurn(qvObject&, AttributeValue& value) {
  // Zero, negative and more than full turns pass as well, such as -90 or 450; 45 is refused.
  return value.ToInteger() % 90 == 0 ? S_OK : E_INVALIDARG;
}

constexpr std::uint32_t kept = AttributeHasNoDefault;
// For what the page works out or keeps elsewhere, such as its number, which follows from its place
// in the document. Records don't carry these.
constexpr std::uint32_t derived = AttributeHasNoDefault | AttributeIsNotSaved;
constexpr std::uint32_t read_only = AttributeIsReadOnly;

// clang-format off
constexpr Attribute rows[] = {
    qvRowMakers::WithAccess(qvRowMakers::WithOptions(qvObjectRows::Name, derived | read_only), name),
    qvObjectRows::ObjectType,
    {.Id = 1, .Category = '*', .Name = u"Width", .Type = AttributeType::Int32, .Options = kept, .HelpString = u"Paper width in twips, before any rotation or cropping", .Access = width, .Check = IsSize},
    {.Id = 2, .Category = '*', .Name = u"Length", .Type = AttributeType::Int32, .Options = kept, .HelpString = u"Paper length in twips, before any rotation or cropping", .Access = length, .Check = IsSize},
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
    {.Id = 14, .Category = 'A', .Name = u"Locked", .Type = AttributeType::Boolean, .Options = kept, .HelpString = u"Nobody can change the page in a view", .Access = locked},
};
// clang-format on

}  // namespace

const AttributeTable& qvReportPage::GetAttributeTable() const {
  // Built at the first call and then shared by all pages, so rows can't hold anything that belongs
  // to one page.
  static const AttributeTable table(rows);
  return table;
}

bool qvReportPage::IsPossibleSize(std::int32_t width, std::int32_t length) {
  // That is 134217728 twips, or about 93206 inches. Two such sides still add up within 32 bits.
  constexpr std::int32_t most = 1 << 27;  // as far as formats count
  return width > 0 && length > 0 && width <= most && length <= most;
}

HRESULT qvReportPage::SetDisplayedSize(qvPoint size) {
  // Checked here too, because callers reach this without the check that the rows for Width and
  // Length have.
  if (!IsPossibleSize(size.x, size.y)) return E_INVALIDARG;
  qvPageFormat format = FormatOf(*this);
  // Nothing to do counts as success, and the origin of an empty page stays where it is.
  if (format.GetShownSize() == size) return S_OK;
  format.SetShownSize(size);
  // Has to follow the new size and come before the format is handed over, as it works on this
  // copy.
  MoveEmptyPaper(*this, format);
  return SetFormat(*this, format);
}

HRESULT qvReportPage::OnBeforeSetAttribute(const Attribute& attribute, AttributeValue&) {
  // Setters use the page number as an index into the document, so they must not run for a page
  // that has none. Dynamic attributes don't depend on the page and may be set at any time.
  return attribute.IsDynamic() || (pdf_ && GetPage() != no_page) ? S_OK : E_FAIL;
}
