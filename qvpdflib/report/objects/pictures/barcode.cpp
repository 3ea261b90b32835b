/*
 * Turns a text into a PDF417 symbol, held as the one-bit image of the picture it derives from. The
 * setters of type, text and options only clear a flag; the next drawing sees that, encodes the
 * text and sets the image. Then the rectangle is fitted to the symbol's proportions, and a change
 * there starts the drawing over before anything is painted. Scale and rotation leave the flag
 * alone, since they bear on size and direction but not on the symbol.
 */
#include "report/objects/pictures/barcode.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "imaging/barcode/pdf417.h"
#include "report/objects/pdf_object_rows.h"
#include "report/objects/pictures/picture_image.h"

namespace {

// The only option that means anything here: the others fix sizes that a barcode object never says.
constexpr std::int32_t dark_bars = 128;

// Readers take bytes for Latin-1, which has no euro sign, or for UTF-8 where they are that.
std::string BytesToEncode(const qvString& text) {
  const std::u16string wide = text.ToWide();
  // The control codes from 0x80 to 0x9F are left out, so a text with one goes out as UTF-8.
  const auto is_latin_1 = [](char16_t c) { return c < 0x80 || (c >= 0xA0 && c <= 0xFF); };
  // One character outside the range switches the whole text: "é" alone is the byte E9, but in "é€"
  // it becomes C3 A9. Copying wide characters into bytes loses nothing here, as none is above 0xFF
  // by then.
  return std::ranges::all_of(wide, is_latin_1) ? std::string(wide.begin(), wide.end())
                                               : text.ToUTF8();
}

// Nothing for a text that is too long.
std::optional<vgl_bitmap> EncodeSymbol(const qvString& text) {
  const std::string bytes = BytesToEncode(text);
  vgl_bitmap symbol;
  const auto result = qvBarcodePDF417().Encode(
      {reinterpret_cast<const std::uint8_t*>(bytes.data()), bytes.size()}, symbol);
  return result == qvBarcodePDF417::Result::Ok ? std::optional(std::move(symbol)) : std::nullopt;
}

// The Check of the Text row. It encodes the text in full and drops the symbol, so what passes here
// can be encoded again by MakeSymbol. An empty text passes, or a text could never be cleared.
HRESULT FitsSymbol(qvObject&, AttributeValue& text) {
  const qvString wanted = text.ToString();
  return wanted.IsEmpty() || EncodeSymbol(wanted) ? S_OK : E_INVALIDARG;
}

}  // namespace

// The options and the clipping start with the values that their rows below give as Default; the
// two have to agree.
qvBarcode::qvBarcode(qvReportDoc* document)
    : qvPicture(qvObjectTypeBarcode, document), options_(dark_bars) {
  SetClipsToBoundaries(true);
}

// The table is built at the first call and shared by all barcodes, which is why each accessor gets
// its barcode as an argument.
const AttributeTable& qvBarcode::GetAttributeTable() const {
  using Rows = qvPDFObjectRows;
  static constexpr Attribute own_rows[] = {
      Rows::Locked,
      Rows::ObjectTypeOf(qvObjectTypeBarcode),
      Rows::InCategory(Rows::BorderColor, '*'),
      Rows::InCategory(Rows::BorderWidth, '*'),
      {.Id = 3,
       .Category = '*',
       .Name = u"BarcodeType",
       .Type = AttributeType::Enum,
       .HelpString = u"Barcode type",
       .Values = u"/0Unknown/1PDF417",
       .Access = qvAccess<qvBarcode>([](const qvBarcode& barcode) { return barcode.type_; },
                                     [](qvBarcode& barcode, AttributeValue&& value) {
                                       // The cast checks nothing; the row's Check keeps the number
                                       // within 0 and 1.
                                       barcode.type_ = Type(value.ToInteger());
                                       barcode.symbol_is_current_ = false;
                                     }),
       .Check = qvIsWithin<0, 1>},
      {.Id = 4,
       .Category = '*',
       .Name = u"Text",
       .Type = AttributeType::QVString,
       .HelpString = u"Text to encode",
       .Access = qvAccess<qvBarcode>([](const qvBarcode& barcode) { return barcode.text_; },
                                     [](qvBarcode& barcode, AttributeValue&& value) {
                                       barcode.text_ = value.ToString();
                                       // Without this, DrawContent would go on showing the symbol
                                       // of the former text.
                                       barcode.symbol_is_current_ = false;
                                     }),
       .Check = FitsSymbol},
      {.Id = 5,
       .Category = '*',
       .Name = u"Options",
       .Type = AttributeType::Int16,
       .Default = dark_bars,
       .HelpString = u"Encoder options",
       .Access = qvAccess<qvBarcode>([](const qvBarcode& barcode) { return barcode.options_; },
                                     [](qvBarcode& barcode, AttributeValue&& value) {
                                       barcode.options_ = value.ToInteger();
                                       barcode.symbol_is_current_ = false;
                                     })},
      {.Id = 6,
       .Category = '*',
       .Name = u"VerticalScale",
       .Type = AttributeType::Single,
       .Default = 1,
       .HelpString = u"Height of a row in modules; scanners want 3",
       .Access =
           qvAccess<qvBarcode>([](const qvBarcode& barcode) { return barcode.vertical_scale_; },
                               [](qvBarcode& barcode, AttributeValue&& value) {
                                 // The symbol stays current: FitRect reads the scale anew at each
                                 // drawing.
                                 barcode.vertical_scale_ = value.ToFloat();
                               })},
      {.Id = 63,
       .Category = 'A',
       .Name = u"ClipToBoundaries",
       .Type = AttributeType::Boolean,
       .Default = 1,
       .HelpString = u"Clip to boundaries",
       .Access =
           qvAccess<qvBarcode>([](const qvBarcode& barcode) { return barcode.ClipsToBoundaries(); },
                               [](qvBarcode& barcode, AttributeValue&& value) {
                                 barcode.SetClipsToBoundaries(value.ToInteger() != 0);
                               })},
      {.Id = 119,
       .Category = 'A',
       .Name = u"Rotation",
       .Type = AttributeType::Single,
       .HelpString = u"Rotation in degrees",
       .Access = qvAccess<qvBarcode>([](const qvBarcode& barcode) { return barcode.rotation_; },
                                     [](qvBarcode& barcode, AttributeValue&& value) {
                                       // Kept as given, so 100 reads back as 100 though it is
                                       // drawn as 90.
                                       barcode.rotation_ = value.ToFloat();
                                     })}};
  static constexpr auto rows = qvJoinRows(Rows::NameAndPlace, own_rows);
  static const AttributeTable table(rows);
  return table;
}

// Goes straight to qvPDFObject, past the picture's own handling, for the same reason as
// OnBeforeSetAttribute. A new name alone doesn't mark the object as modified.
HRESULT qvBarcode::OnAttributeChanged(const Attribute& attribute) {
  if (attribute.Id != AttributeId::Name) SetModified(true);
  return qvPDFObject::OnAttributeChanged(attribute);
}

qvRef<qvPDFImage> qvBarcode::MakeSymbol() const {
  if (type_ != Type::PDF417 || text_.IsEmpty()) return nullptr;
  std::optional<vgl_bitmap> symbol = EncodeSymbol(text_);
  if (!symbol) return nullptr;
  auto image = qvMakeImage(symbol->width, symbol->height, 1, qvVariant::Name("DeviceGray"));
  // In DeviceGray a 1 is white. The reversed Decode makes set bits black without touching the
  // data; without the option they stay white.
  if ((options_ & dark_bars) != 0) image->Decode = {1, 0};
  image->GetBody().SetData(std::move(symbol->bits));
  return image;
}

int qvBarcode::GetQuarterTurns() const {
  // The remainder keeps its sign, hence the 4 added below: -90 gives -1 and so 3. 350 rounds to 4
  // and comes out as 0, and 450 gives 1. An infinite rotation has no remainder and counts as not
  // turned.
  const float turns = std::round(std::fmod(rotation_, 360.0f) / 90);
  return std::isfinite(turns) ? (static_cast<int>(turns) + 4) % 4 : 0;
}

// The edge at the symbol's top stays where it is. False when the rectangle fitted.
bool qvBarcode::FitRect(const qvPDFImage& symbol) {
  const int turns = GetQuarterTurns();
  const qvRectF& former = GetBoundRect();
  // The side that runs along the symbol's rows. It is never changed below, so a second call finds
  // the same length and settles.
  const float length = turns % 2 == 0 ? former.Width() : former.Height();
  // For a symbol of 120 by 30 pixels, a scale of 3 and a length of 2400, this is 2400 * 30 * 3 /
  // 120 = 1800.
  const float height = length * static_cast<float>(symbol.Height) * vertical_scale_ /
                       static_cast<float>(symbol.Width);
  qvRectF rect = former;
  switch (turns) {
    case 0:
      rect.bottom = rect.top + height;
      break;
    case 1:
      rect.left = rect.right - height;
      break;
    case 2:
      rect.top = rect.bottom - height;
      break;
    default:
      rect.right = rect.left + height;
  }
  // The tolerance absorbs float rounding. Without it DrawContent could start over again and again
  // for a rectangle that already fits.
  const float change =
      std::fabs(rect.Width() - former.Width()) + std::fabs(rect.Height() - former.Height());
  // Never more for edges that are no numbers.
  if (!(change > 0.01f)) return false;
  SetBoundRect(rect);
  return true;
}

void qvBarcode::DrawContent(qvDC& dc) {
  // The flag is set even when no symbol comes out, so a text that can't be encoded isn't tried
  // again at each drawing.
  if (!std::exchange(symbol_is_current_, true)) SetImage(MakeSymbol());
  const qvPDFImage* const symbol = GetImage();
  if (!symbol) return;
  // The device has the clip of the former rectangle.
  if (FitRect(*symbol)) return Draw(dc);

  // The flip is needed because an image's unit square has its y axis upwards and the page
  // downwards. Only the direction matters here: GetPlacement stretches and moves the result onto
  // the rectangle.
  SetShape(qvMatrix::Scale(1, -1).Then(qvMatrix::Rotation(90 * GetQuarterTurns())));
  qvPicture::DrawContent(dc);
}
