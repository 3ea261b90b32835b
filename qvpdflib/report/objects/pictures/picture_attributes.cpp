// The attributes of pictures, what setting them does, and their records and copies.
#include <algorithm>
#include <cmath>

#include "dc/drawing/image.h"
#include "imaging/jpeg/jpeg_segments.h"
#include "platform/system/files.h"
#include "report/document/report_doc.h"
#include "report/model/records/record.h"
#include "report/objects/pdf_object_rows.h"
#include "report/objects/pictures/picture.h"
#include "report/objects/pictures/picture_files.h"
#include "report/objects/pictures/picture_helpers.h"
#include "report/objects/pictures/picture_image.h"

namespace {

// Rows with which more happens than that they are stored.
enum PictureRow : std::uint16_t {
  // These numbers are the Ids of rows in GetAttributeTable, and the methods below compare them
  // with the Id of the attribute that is read or set. A new number has to go into both places.
  CompressionRow = 3,
  FileName = 4,
  BitmapData = 13,
  BitsPerComponent = 16,
  Mask = 19,
  GrayScale = 20,
  RGBMask = 21,
  EncodedData = 117,
  Rotation = 119,
  BlackAndWhite = 120,
  ImageFileData = 121,
  DownsampleResolution = 125,
};

using Shared = std::shared_ptr<const Bytes>;

// A null pointer reads as empty data, so a host can't tell missing bytes from none. The bytes are
// copied, because the shared ones are const.
AttributeValue ValueOf(const Shared& bytes) {
  return bytes ? *bytes : Bytes();
}

// The member's type picks the conversion at compile time, so a row needs no type of its own.
// Strings are converted, other classes are moved out of the value, and numbers, enums and flags go
// through an integer: for a bool, 2 counts as true.
template <class T>
T Take(AttributeValue&& value) {
  if constexpr (std::is_same_v<T, qvString>) {
    return value.ToString();
  } else if constexpr (std::is_class_v<T>) {
    return value.Take<T>();
  } else {
    return static_cast<T>(value.ToInteger());
  }
}

// CopyFrom compares these pointers to see whether two pictures live under the same outermost
// document.
const qvReportDoc* TopDocumentOf(const qvObject& object) {
  return object.GetDocument() ? &object.GetDocument()->topDocument() : nullptr;
}

// With all that it calls, for another document. Null when that fails.
qvRef<qvPDFObject> CopyByRecord(qvPDFObject& form, qvReportDoc* document) {
  // The form is written to a record in memory and read again for the other document, so the two
  // share no objects. The writer has to live until the object is read. The cast gives null if
  // nothing was read, or something that is no PDF object.
  qvRecordWriter writer;
  form.Save(writer);
  const qvRef<qvObject> copy = qvRecordReader(writer.Bytes(), document).ReadObject();
  return qvRef<qvPDFObject>(dynamic_cast<qvPDFObject*>(copy.get()));
}

}  // namespace

// What the table's rows call to check, read and write. Being nested in the class, it reaches the
// private pixels and settings. A check runs before the value is stored; what has to follow from
// the new value is done in Apply.
struct qvPicture::Rows {
  // ---- What is refused before anything has changed ----

  // A damaged picture is found out when it is loaded.
  static HRESULT CanBeLoaded(qvObject& picture, AttributeValue& value) {
    // A file that is recognized as a picture passes by that alone. Any other is run as PostScript
    // on a temporary picture of the same document, so a failure doesn't touch the real one.
    const qvMappedFile file(value.ToString().ToUTF8());
    if (img_is_picture(file.Bytes())) return S_OK;
    return qvMakeRef<qvPicture>(picture.GetDocument())->LoadPostScript(file.Bytes());
  }
  static HRESULT IsPixelFormat(qvObject&, AttributeValue& value) {
    // The format is tried on an empty bitmap that is thrown away, so the picture's own pixels play
    // no part in the answer.
    return qvPictureBitmap().SetPixelFormat(value.ToInteger()) ? S_OK : E_INVALIDARG;
  }
  static HRESULT HasColors(qvObject& picture, AttributeValue& value) {
    // Switching the attribute off passes for any picture, as Apply converts nothing then.
    // Switching it on needs rows with colors.
    const bool has_colors = static_cast<qvPicture&>(picture).GetDecodedBitmap().HasColorRows();
    return has_colors || value.ToInteger() == 0 ? S_OK : E_FAIL;
  }

  static HRESULT HasPixels(qvObject& picture, AttributeValue& value) {
    // Zero passes without pixels. For "Compression" that is DocumentDefault, so an empty frame can
    // still be given the default.
    return static_cast<qvPicture&>(picture).GetImage() || value.ToInteger() == 0 ? S_OK : E_FAIL;
  }
  static HRESULT CanBeCompressed(qvObject& picture, AttributeValue& value) {
    using enum qvEncodedPicture::Code;
    // More passes here than the attribute's list of values offers: Automatic, Flate and Jpeg2000
    // can be set too, though the list doesn't name them.
    constexpr qvEncodedPicture::Code codes[] = {JpegLow, JpegMedium, JpegHigh, Fax,
                                                Flate,   Jpeg2000,   Jbig2,    Jbig2Huffman};
    const std::int32_t code = value.ToInteger();
    const bool is_known = code == DocumentDefault || code == Colors256 || code == Automatic ||
                          std::ranges::count(codes, qvEncodedPicture::Code{code}) != 0;
    // An unknown number is an invalid argument. A known one on a picture without pixels fails with
    // E_FAIL instead, through HasPixels.
    return is_known ? HasPixels(picture, value) : E_INVALIDARG;
  }

  template <auto Member>
  static constexpr AttributeAccess Setting() {
    // Access to one member of the settings. Writing merely stores the value; if the row does more,
    // as "GrayScale" does, OnAttributeChanged passes it on to Apply afterwards.
    return qvAccess<qvPicture>([](const qvPicture& picture) { return picture.settings_.*Member; },
                               [](qvPicture& picture, AttributeValue&& value) {
                                 auto& member = picture.settings_.*Member;
                                 member =
                                     Take<std::remove_cvref_t<decltype(member)>>(std::move(value));
                               });
  }

  // A value that is there already leaves the image as it is.
  template <auto Member>
  static constexpr AttributeAccess Field() {
    // Reading goes through Describe, so that asking for a width or a depth needn't decode any
    // rows.
    return qvAccess<qvPicture>(
        [](const qvPicture& picture) { return picture.Describe().*Member; },
        [](qvPicture& picture, AttributeValue&& value) {
          auto now =
              Take<std::remove_cvref_t<decltype(picture.Describe().*Member)>>(std::move(value));
          // SetBitmap makes the bitmap count instead of the image. Without this test, setting a
          // width of 640 to 640 would give up an image of the page's content that could go back
          // unchanged.
          if (now == picture.Describe().*Member) return;
          // The copy must bring its pixels along, encoded or as rows. Describe may lack the rows,
          // and the image that they could be decoded from no longer counts after SetBitmap.
          qvPictureBitmap bitmap = picture.GetOwnBitmap();
          bitmap.*Member = std::move(now);
          picture.SetBitmap(std::move(bitmap));
        });
  }

  template <MaskKind Kind>
  static constexpr AttributeAccess MaskPicture() {
    // Reading may create the mask's picture. Writing null, or an object that is no picture,
    // arrives as a null pointer and takes the mask away. The reference taken from the value lives
    // until SetMaskPicture has returned, so the pointer stays valid.
    return qvAccess<qvPicture>(
        [](const qvPicture& picture) { return qvRef<qvObject>(picture.GetMaskPicture(Kind)); },
        [](qvPicture& picture, AttributeValue&& value) {
          picture.SetMaskPicture(Kind,
                                 dynamic_cast<qvPicture*>(value.Take<qvRef<qvObject>>().get()));
        });
  }

  template <auto Get, auto Set = nullptr>
  static constexpr AttributeAccess Functions() {
    // For values that are computed and not kept in a member. Without Set, writing does nothing;
    // the rows that leave it out are also refused by their check CannotBeSet.
    return qvAccess<qvPicture>([](const qvPicture& picture) { return Get(picture); },
                               [](qvPicture& picture, AttributeValue&& value) {
                                 if constexpr (!std::is_null_pointer_v<decltype(Set)>)
                                   Set(picture, std::move(value));
                               });
  }

  static AttributeValue GetRows(const qvPicture& picture) {
    // Nothing is decoded here. OnGetAttribute asks for the rows before, and Save puts a bitmap in
    // place that already has what the record is to hold.
    return ValueOf(picture.Describe().rows);
  }
  // The rows come before what describes them, so the former ones needn't be decoded.
  static void SetRows(qvPicture& picture, AttributeValue&& value) {
    Bytes rows = value.Take<Bytes>();
    qvPictureBitmap bitmap = picture.Describe();
    // Empty data becomes null, since null is what stands for missing rows elsewhere.
    bitmap.rows = rows.empty() ? nullptr : std::make_shared<const Bytes>(std::move(rows));
    // The former encoded data shows other pixels than the new rows, so it must not stay beside
    // them.
    bitmap.encoded = nullptr;
    picture.SetBitmap(std::move(bitmap));
  }

  // A file made for a host goes before the bitmap's own data. The result refers to a member of the
  // picture's pixels, so it mustn't be kept across a change to them.
  static const Shared& FindEncoded(const qvPicture& picture) {
    return picture.pixels_.file ? picture.pixels_.file : picture.Describe().encoded;
  }
  static AttributeValue GetEncoded(const qvPicture& picture) {
    return ValueOf(FindEncoded(picture));
  }
  static AttributeValue GetEncodedLength(const qvPicture& picture) {
    // Asking for the length makes no file, as OnGetAttribute does that for "EncodedData" alone.
    // Without such a file or encoded data the length is 0.
    return static_cast<std::uint32_t>(FindEncoded(picture) ? FindEncoded(picture)->size() : 0);
  }
  static void SetEncoded(qvPicture& picture, AttributeValue&& value) {
    constexpr std::uint8_t png_file = 0x89;
    Bytes data = value.Take<Bytes>();
    // Empty data doesn't empty the picture: the encoded data is replaced by the rows that it
    // decodes to.
    if (data.empty()) return SetIsEncoded(picture, false);
    // Reading this attribute can give a whole PNG file, made by GetPictureFile, so one must be
    // accepted here too. It brings its own size and colors. The setter has no result to return,
    // and a file that fails leaves the picture as it is.
    if (data.front() == png_file) return static_cast<void>(picture.LoadFromStream(data));
    // Other data is taken as a bare stream. Width, depth and colors stay as they are now, so the
    // attributes that describe it have to be set to match.
    qvPictureBitmap bitmap = picture.Describe();
    bitmap.encoded = std::make_shared<const Bytes>(std::move(data));
    picture.SetBitmap(std::move(bitmap));
  }
  static AttributeValue IsEncoded(const qvPicture& picture) {
    return picture.Describe().encoded != nullptr;
  }
  static void SetIsEncoded(qvPicture& picture, AttributeValue&& value) {
    // This works in one direction. False turns encoded data into rows; true encodes nothing, which
    // is left to the attribute "Compression".
    if (value.ToInteger() == 0 && picture.Describe().encoded)
      picture.SetBitmap(picture.GetDecodedBitmap());
  }
  static AttributeValue GetEncodedAs(const qvPicture& picture) {
    // This is how the data is held now, which may differ from the compression that the settings
    // ask for.
    return picture.pixels_.encoded_as;
  }

  static AttributeValue GetMaskColor(const qvPicture& picture) {
    return picture.Describe().GetMaskColor();
  }
  static void SetMaskColor(qvPicture& picture, AttributeValue&& value) {
    const auto color = static_cast<COLORREF>(value.ToInteger());
    // As in Field, an equal value mustn't cause a new bitmap, because the image would then have to
    // be encoded again.
    if (color == picture.Describe().GetMaskColor()) return;
    qvPictureBitmap bitmap = picture.GetOwnBitmap();
    bitmap.SetMaskColor(color);
    picture.SetBitmap(std::move(bitmap));
  }

  static AttributeValue GetForm(const qvPicture& picture) {
    return qvRef<qvObject>(picture.settings_.form);
  }
  static void SetForm(qvPicture& picture, AttributeValue&& value) {
    const auto form = value.Take<qvRef<qvObject>>();
    // An object of another type counts as none and removes the form. The type is tested first, so
    // the static cast is valid.
    const bool is_form = form && form->GetType() == qvObjectTypeFormXObject;
    picture.settings_.form =
        qvRef<qvPDFObject>(is_form ? static_cast<qvPDFObject*>(form.get()) : nullptr);
  }

  // Whether there is an editor is another matter.
  static AttributeValue MayActivate(const qvPicture& picture) {
    // The qualified name passes by the override in this class, which also looks for an editor. So
    // the value tells what was set for this picture, and doesn't depend on a user's settings.
    return picture.qvPDFObject::CanActivate();
  }
  static void SetMayActivate(qvPicture& picture, AttributeValue&& value) {
    picture.SetCanActivate(value.ToInteger() != 0);
  }

  static AttributeValue GetRotation(const qvPicture& picture) { return picture.GetRotation(); }
  static void SetRotation(qvPicture& picture, AttributeValue&& value) {
    // SetShape leaves the rectangle alone. Where the rectangle has to grow or shrink with the
    // turn, OnBeforeSetAttribute has done that by now.
    picture.SetShape(picture.TurnedTo(value.ToFloat()));
  }
  // The matrix that a page's content would have for it, in points; none for an upright picture.
  static AttributeValue GetXForm(const qvPicture& picture) {
    // An upright picture still gets a matrix if its camera was turned, because a record has no
    // other row for that turn.
    if (picture.IsUpright() && picture.settings_.turn.IsNone()) return AttributeValue::Floats();
    // One unit of the page is a twentieth of a point, and y changes its direction. A shape of 0,
    // 2880, 1440, 0 becomes 0, -144, 72, 0. The position is left out, since the rectangle tells
    // it.
    const qvMatrix m = picture.GetShape().Then(qvMatrix::Scale(0.05, -0.05));
    return AttributeValue::Floats{float(m.a), float(m.b), float(m.c), float(m.d)};
  }
  static void SetXForm(qvPicture& picture, AttributeValue&& value) {
    auto m = value.Take<AttributeValue::Floats>();
    const bool is_given = m.size() == 4;
    // With four values in any case, the matrix can be built before it is known whether the array
    // was complete; missing ones are 0.
    m.resize(4);
    const qvMatrix shape = qvMatrix{m[0], m[1], m[2], m[3], 0, 0}.Then(qvMatrix::Scale(20, -20));
    // An array of another length, such as the empty one that GetXForm gives, makes the picture
    // upright again. So does a matrix without an inverse, which would press the picture flat.
    is_given&& shape.Inverse() ? picture.SetShape(shape) : picture.ResetShape();
  }
};

const AttributeTable& qvPicture::GetAttributeTable() const {
  using Common = qvPDFObjectRows;
  using Bitmap = qvPictureBitmap;
  using enum AttributeType;
  // Each entry is a number, which is the attribute's value, followed by the text for it. The
  // numbers must agree with those that CanBeCompressed accepts.
  constexpr std::u16string_view compressions =
      u"/0Document default/1 256 Color Compression/2JPeg Low/7JPeg Medium/9JPeg High/10CCITT Fax"
      u"/13JBIG2 Arithmetic/14JBIG2 Huffman";
  constexpr std::uint32_t hidden = AttributeIsHidden;
  // Passing rows can be set and read but don't go into records. Triggers don't either, and have no
  // default: setting one starts work in Apply, and its result is saved with the pixels.
  constexpr std::uint32_t passing = AttributeIsHidden | AttributeIsNotSaved;
  constexpr std::uint32_t child = AttributeIsHidden | AttributeHasNoDefault;
  constexpr std::uint32_t trigger = AttributeHasNoDefault | AttributeIsNotSaved;
  // clang-format off
  static constexpr Attribute own_rows[] = {
      {.Id = FileName, .Category = '*', .Name = u"FileName", .Type = File, .HelpString = u"File name; the rectangle gets as high as the picture then is", .Values = u"Image Files(*.bmp;*.jpg;*.jpeg)", .Access = Rows::Setting<&Settings::file_name>(), .Check = Rows::CanBeLoaded},
      Common::InCategory(Common::BorderColor, '*'),
      Common::InCategory(Common::BorderWidth, '*'),
      {.Id = CompressionRow, .Category = '*', .Name = u"Compression", .Type = Enum, .HelpString = u"Image compression algorithm", .Values = compressions, .Access = Rows::Setting<&Settings::compression>(), .Check = Rows::CanBeCompressed},
      Common::HyperLink,
      Common::Locked,
      {.Id = BitmapData, .Name = u"BitmapData", .Type = Data, .Options = hidden, .HelpString = u"Bitmap Data", .Access = Rows::Functions<Rows::GetRows, Rows::SetRows>()},
      {.Id = 14, .Name = u"BitmapWidth", .Type = Int32, .Options = hidden, .HelpString = u"Bitmap Width", .Access = Rows::Field<&Bitmap::width>()},
      {.Id = 15, .Name = u"BitmapHeight", .Type = Int32, .Options = hidden, .HelpString = u"Bitmap Height", .Access = Rows::Field<&Bitmap::height>()},
      {.Id = BitsPerComponent, .Name = u"BitsPerComponent", .Type = Int16, .Options = hidden, .HelpString = u"BitsPerComponent", .Access = Rows::Field<&Bitmap::bits_per_component>(), .Check = Rows::IsPixelFormat},
      {.Id = 17, .Name = u"ColorSpace", .Type = Int32, .Options = hidden, .HelpString = u"ColorSpace", .Access = Rows::Field<&Bitmap::model>()},
      {.Id = 18, .Name = u"Palette", .Type = Array, .Options = hidden, .HelpString = u"Palette", .Access = Rows::Field<&Bitmap::palette>()},
      {.Id = Mask, .Name = u"Mask", .Type = Int32, .Default = -1, .Options = hidden, .HelpString = u"Mask", .Access = Rows::Field<&Bitmap::mask>()},
      Common::ObjectTypeOf(qvObjectTypePicture),
      {.Id = GrayScale, .Category = 'A', .Name = u"GrayScale", .Type = Boolean, .Options = trigger, .Access = Rows::Setting<&Settings::gray_scale>(), .Check = Rows::HasPixels},
      Common::Hidden,
      {.Id = RGBMask, .Category = 'A', .Name = u"RGBMask", .Type = Color, .Default = -1, .Options = AttributeIsNotSaved, .HelpString = u"RGBMask", .Access = Rows::Functions<Rows::GetMaskColor, Rows::SetMaskColor>()},
      Common::ClipPoints, Common::ClipVertices, Common::ClipOps,
      {.Id = 103, .Name = u"BitsPerColor", .Type = Int16, .Options = hidden, .HelpString = u"BitsPerColor", .Access = Rows::Field<&Bitmap::bits_per_color>()},
      {.Id = 104, .Name = u"ColorDepth", .Type = Int16, .Options = hidden, .HelpString = u"ColorDepth", .Access = Rows::Field<&Bitmap::color_depth>()},
      {.Id = 105, .Name = u"Form", .Type = Object, .Default = 16, .Options = child, .Access = Rows::Functions<Rows::GetForm, Rows::SetForm>()},
      {.Id = 106, .Name = u"SoftMask", .Type = Object, .Default = 7, .Options = child, .Access = Rows::MaskPicture<SoftMask>()},
      Common::WithId(Common::LayerID, 107),
      {.Id = 108, .Name = u"ImageMask", .Type = Object, .Default = 7, .Options = child, .Access = Rows::MaskPicture<ImageMask>()},
      Common::Annotation,
      {.Id = 116, .Name = u"Encoded", .Type = Boolean, .Options = hidden, .Access = Rows::Functions<Rows::IsEncoded, Rows::SetIsEncoded>()},
      {.Id = EncodedData, .Name = u"EncodedData", .Type = Data, .Options = hidden, .HelpString = u"Encoded Bitmap Data", .Access = Rows::Functions<Rows::GetEncoded, Rows::SetEncoded>()},
      {.Id = 118, .Name = u"EncodedDataLength", .Type = Int32, .Options = hidden, .HelpString = u"Encoded Bitmap Data Length", .Access = Rows::Functions<Rows::GetEncodedLength>(), .Check = Common::CannotBeSet},
      {.Id = Rotation, .Category = 'A', .Name = u"Rotation", .Type = Single, .Options = hidden, .HelpString = u"Rotation in radians", .Access = Rows::Functions<Rows::GetRotation, Rows::SetRotation>()},
      {.Id = BlackAndWhite, .Category = 'A', .Name = u"BlackAndWhite", .Type = Boolean, .Options = hidden | trigger, .Access = Rows::Setting<&Settings::black_and_white>(), .Check = Rows::HasColors},
      {.Id = ImageFileData, .Name = u"ImageFileData", .Type = Data, .Options = hidden | trigger, .HelpString = u"ImageFileData is an array of bytes that contain the compressed image in its original format as it would be when saved to a file", .Access = Rows::Setting<&Settings::file_data>()},
      {.Id = 122, .Category = '*', .Name = u"CompressionBeforeDecoding", .Type = Enum, .Default = NotEncoded, .Options = passing, .Values = compressions, .Access = Rows::Functions<Rows::GetEncodedAs>(), .Check = Common::CannotBeSet},
      {.Id = 123, .Category = '*', .Name = u"NeedToInvertRandB", .Type = Boolean, .Options = passing, .Access = Rows::Setting<&Settings::swaps_red_and_blue>()},
      {.Id = 124, .Category = '*', .Name = u"AutomaticCompressionLevel", .Type = Int32, .Options = passing, .Access = Rows::Setting<&Settings::automatic_compression>()},
      {.Id = DownsampleResolution, .Category = '*', .Name = u"DownsampleResolution", .Type = Int16, .Options = passing, .Access = Rows::Setting<&Settings::downsample_resolution>(), .Check = qvIsNoLess<1>},
      Common::WithId(Common::Visible, 126),
      {.Id = 127, .Category = 'A', .Name = u"ROP", .Type = Int32, .Default = -1, .Options = hidden, .Access = Rows::Setting<&Settings::raster_operation>()},
      Common::WithAccess(Common::WithId(Common::CanActivate, 128), Rows::Functions<Rows::MayActivate, Rows::SetMayActivate>()),
      {.Id = 130, .Name = u"Predictor", .Type = Int32, .Options = hidden, .Access = Rows::Field<&Bitmap::predictor>()},
      {.Id = 131, .Name = u"PredictorBitsPerComponent", .Type = Int32, .Options = hidden, .Access = Rows::Field<&Bitmap::predictor_bits>()},
      {.Id = 132, .Name = u"PredictorColumns", .Type = Int32, .Options = hidden, .Access = Rows::Field<&Bitmap::predictor_columns>()},
      {.Id = 133, .Name = u"PredictorColors", .Type = Int32, .Options = hidden, .Access = Rows::Field<&Bitmap::predictor_colors>()},
      Common::XAML,
      Common::StartOffset, Common::EndOffset,
      Common::Opacity,
      {.Id = 65510, .Name = u"XForm", .Type = FloatArray, .Options = hidden, .Access = Rows::Functions<Rows::GetXForm, Rows::SetXForm>()},
  };
  // clang-format on
  static constexpr auto rows = qvJoinRows(Common::NameAndPlace, own_rows);
  // Built at the first call and shared by all pictures. The joined rows are static as well, so
  // they live as long as the table.
  static const AttributeTable table(rows);
  return table;
}

// ---- Masks ----

qvRef<qvPicture> qvPicture::GetMaskPicture(MaskKind kind) const {
  // The mask's picture is made when somebody first asks, and kept, so that hosts get the same
  // object each time. Without a mask in the bitmap, and none kept, the result is null.
  const qvRef<qvPDFImage>& image = kind == SoftMask ? Describe().soft_mask : Describe().image_mask;
  qvRef<qvPicture>& mask = masks_[kind];
  // Masks have no masks, whatever a file says.
  if (mask || !image || masked_) return mask;
  mask = qvMakeRef<qvPicture>(GetDocument());
  mask->SetImage(image);
  mask->SetBoundRect(GetBoundRect());
  // This link lets a change to the mask reach the picture it belongs to, see OnAttributeChanged.
  // It is weak because the picture holds the mask: two strong references would keep both alive
  // forever.
  mask->masked_ = const_cast<qvPicture*>(this);
  return mask;
}

void qvPicture::SetMaskPicture(MaskKind kind, qvPicture* mask) {
  const auto member = kind == SoftMask ? &qvPictureBitmap::soft_mask : &qvPictureBitmap::image_mask;
  const qvPDFImage* const image = mask ? mask->GetImage() : nullptr;
  // The mask's image is decoded with the mask's own resources. If that fails, it counts as no
  // mask, and one that the bitmap has is removed.
  const auto rows = image ? image->OpenRows(&mask->GetResources()) : nullptr;
  // With nothing to set and nothing to remove, the image stays as it is.
  if (!rows && !(Describe().*member)) return;
  // SetBitmap may let go of the mask pictures, so one that hosts already hold is kept here and put
  // back at the end. A picture that came from elsewhere isn't adopted: GetMaskPicture later makes
  // a new one from the converted mask.
  qvRef<qvPicture> known = masks_[kind] == mask ? masks_[kind] : nullptr;
  qvPictureBitmap bitmap = GetOwnBitmap();
  bitmap.*member = !rows              ? nullptr
                   : kind == SoftMask ? qvMakeSoftMask(*rows)
                                      : qvMakeStencil(*rows);
  // Negative values are marks that say whether there is a soft mask, so they have to follow the
  // change. Zero and above choose what is transparent in the pixels themselves, and stay.
  if (bitmap.mask < 0)
    bitmap.mask = bitmap.soft_mask ? qvPictureBitmap::has_soft_mask : qvPictureBitmap::no_mask;
  SetBitmap(std::move(bitmap));
  masks_[kind] = std::move(known);
}

// ---- What reading and setting do ----

HRESULT qvPicture::OnGetAttribute(const Attribute& attribute) {
  // The angle is to leave out how the camera was held, so that turn must be found before the angle
  // is read.
  if (attribute.Id == Rotation) FindTurnOfCamera();
  if (attribute.Id == BitmapData) return GetBitmap().rows ? S_OK : E_FAIL;
  if (attribute.Id != EncodedData) return qvPDFObject::OnGetAttribute(attribute);
  // Encoded data that is there already is given as it is. Otherwise a JPEG or PNG file is made and
  // kept, which the getter then finds through FindEncoded.
  if (Rows::FindEncoded(*this)) return S_OK;
  std::optional<Bytes> file = GetPictureFile();
  if (!file) return E_FAIL;
  pixels_.file = std::make_shared<const Bytes>(std::move(*file));
  return S_OK;
}

// A file may hold another picture by now. What can't be read has no data to lose.
bool qvPicture::KeepsValue(const Attribute& row, const AttributeValue& value) {
  const auto* const data = value.As<AttributeValue::Data>();
  // True means that the value needn't be set. This calls OnGetAttribute, so it may decode the rows
  // or make a file just to compare with empty data.
  if (data && data->empty() && FAILED(OnGetAttribute(row))) return true;
  // The same file name is therefore loaded again each time it is set. An empty name is compared
  // like any other value.
  const bool reads_file = row.Type == AttributeType::File && !value.ToString().IsEmpty();
  return !reads_file && qvPDFObject::KeepsValue(row, value);
}

HRESULT qvPicture::OnBeforeSetAttribute(const Attribute& attribute, AttributeValue& value) {
  // The turn by the camera has to be known before TurnedTo is asked. SetPlacement then makes the
  // rectangle the bounds of the turned picture: one of 200 by 100, turned by a right angle, gets a
  // rectangle of 100 by 200.
  if (attribute.Id == Rotation) FindTurnOfCamera();
  // The picture keeps its size; in records, the rectangle has made room already.
  if (attribute.Id == Rotation && !GetBoundRect().Normalized().IsEmpty())
    SetPlacement(TurnedTo(value.ToFloat()));
  return qvPDFObject::OnBeforeSetAttribute(attribute, value);
}

HRESULT qvPicture::Convert(bool (qvPictureBitmap::*conversion)()) {
  qvPictureBitmap bitmap = GetDecodedBitmap();
  // A transparent color is compared with the pixels, and after the conversion they have other
  // colors. So it becomes a soft mask first. Bitmaps with indices mark an index instead.
  if (!bitmap.HasIndices()) qvTurnKeyIntoSoftMask(bitmap);
  // The conversion works on a copy, so a failure leaves the picture's pixels untouched.
  if (!(bitmap.*conversion)()) return E_FAIL;
  SetBitmap(std::move(bitmap));
  return S_OK;
}

HRESULT qvPicture::ApplyBitsPerComponent() {
  qvPictureBitmap bitmap = GetOwnBitmap();
  // The setter has stored the number already; this brings the rest of the format into line with
  // it. S_FALSE is no failure, so OnAttributeChanged still goes on to mark the picture as
  // modified.
  if (!bitmap.SetPixelFormat(bitmap.bits_per_component)) return S_FALSE;
  SetBitmap(std::move(bitmap));
  return S_OK;
}

void qvPicture::ApplyTransparentIndex() {
  const std::vector<std::int32_t> colors = Describe().GetColors();
  // A negative mask turns into a huge index here, so the test for the size also catches pictures
  // without a transparent index.
  const auto index = static_cast<std::size_t>(Describe().mask);
  // Work is needed if the palette has the transparent color more than once. With red, white, white
  // and mask 1, pixels of index 2 are white as well, but would stay opaque.
  if (index >= colors.size() || std::ranges::count(colors, colors[index]) == 1) return;
  qvPictureBitmap bitmap = GetDecodedBitmap();
  bitmap.MergeTransparentIndices();
  // Without rows, decoding has failed, and the picture keeps what it has.
  if (bitmap.HasRows()) SetBitmap(std::move(bitmap));
}

HRESULT qvPicture::ApplyDownsampling() {
  // The resolution is an order to be carried out once. Back at 0, the same number can be given
  // again later.
  const std::int32_t resolution = std::exchange(settings_.downsample_resolution, 0);
  const qvPointF before = GetSeenSize();
  if (resolution <= 0 || !qvPictureHelperDownsample(*this, resolution).Convert()) return E_FAIL;
  // Pixels may have become squares, but the picture keeps its proportions.
  const qvPointF after = GetSeenSize();
  // Say 400 by 100 pixels, each twice as high as wide, are seen as 400 by 200. Made into 100 by
  // 50, they would be seen as 100 by 100. The factor 200 * 100 / (400 * 100) halves the pixel
  // height to 1, and the picture is seen as 100 by 50, twice as wide as high again.
  settings_.pixel_height *= double{before.y} * after.x / (double{before.x} * after.y);
  return S_OK;
}

// Runs after the new value has been stored, so it reads the settings and the bitmap, not the
// value.
HRESULT qvPicture::Apply(const Attribute& attribute) {
  switch (attribute.Id) {
    case CompressionRow:
      return ApplyCompression();
    case FileName:
      return LoadFromFile(settings_.file_name.ToUTF8());
    case ImageFileData:
      // The file's bytes are moved out of the settings, so they aren't kept beside the pixels made
      // from them.
      return LoadAndFit(std::exchange(settings_.file_data, {}));
    case BitsPerComponent:
      return ApplyBitsPerComponent();
    case GrayScale:
      // Setting this to false brings no colors back; the conversion has replaced the pixels.
      return settings_.gray_scale ? Convert(&qvPictureBitmap::ConvertToGrayScale) : S_OK;
    case BlackAndWhite:
      return settings_.black_and_white ? Convert(&qvPictureBitmap::ConvertToBlackAndWhite) : S_OK;
    case Mask:
    case RGBMask:
      ApplyTransparentIndex();
      return S_OK;
    case DownsampleResolution:
      return ApplyDownsampling();
    default:
      return qvPDFObject::OnAttributeChanged(attribute);
  }
}

HRESULT qvPicture::OnAttributeChanged(const Attribute& attribute) {
  const HRESULT result = Apply(attribute);
  // After a failure nothing is marked as changed or redrawn. A new name has no effect on the look,
  // so it stops here too.
  if (FAILED(result) || attribute.Id == AttributeId::Name) return result;
  SetModified(true);
  // Once set, the flag stays set here, even if a later change leaves the look alone.
  settings_.has_own_look |= !LeavesLook(attribute);
  Invalidate(Varkel::Folvane::qvRefreshEventReasons::qvRefreshReasonUnknown);
  if (qvPicture* const masked = masked_.get()) {
    // The changed mask is set anew on the picture it masks, which converts its pixels again in
    // SetMaskPicture and goes through this method itself. The mask stays the same object for the
    // host.
    if (masked->masks_[SoftMask] == this) masked->SetAttribute(u"SoftMask", qvRef<qvObject>(this));
    if (masked->masks_[ImageMask] == this)
      masked->SetAttribute(u"ImageMask", qvRef<qvObject>(this));
  }
  return result;
}

// ---- Records and copies ----

void qvPicture::Init() {
  // The pixels go first, so that the defaults set by the base class meet no old image that they
  // would have to decode or change. The second call clears what those defaults may have left as a
  // bitmap.
  SetImage(nullptr);
  qvPDFObject::Init();
  SetImage(nullptr);
  settings_ = {};
}

// A record holds encoded data or rows, never both.
void qvPicture::Save(qvRecordWriter& writer) {
  // The pixels are replaced while the record is written and put back afterwards, so saving doesn't
  // change the picture. The copy is cheap, as it holds references to the data.
  const Pixels kept = pixels_;
  // Data that waits to be encoded anew would be taken for done.
  qvPictureBitmap bitmap = kept.encoded_as == NotEncoded ? GetDecodedBitmap() : GetOwnBitmap();
  if (bitmap.encoded) bitmap.rows = nullptr;
  pixels_.bitmap = std::make_shared<const qvPictureBitmap>(std::move(bitmap));
  // Otherwise FindEncoded would give the file that was made for a host, and that would be saved in
  // place of the bitmap's data.
  pixels_.file = nullptr;
  qvPDFObject::Save(writer);
  pixels_ = kept;
}

bool qvPicture::Load(qvRecordReader& reader) {
  if (!qvPDFObject::Load(reader)) return false;
  // This needs the shape and the pixels from the record, so it comes after the base class has read
  // them.
  FindTurnOfCamera();
  qvPictureBitmap bitmap = Describe();
  // Older records, and those without depths, have them worked out from the other values. Without
  // pixels there is nothing to work out.
  if (GetVersion() < 3 || bitmap.bits_per_color <= 0 || bitmap.color_depth <= 0) {
    if (!bitmap.rows && !bitmap.encoded) return true;
    bitmap.DeriveDepths();
    SetBitmap(std::move(bitmap));
    return true;
  }
  // For pixels with a palette that are neither JPEG data nor a ramp of grays, a JPEG level is
  // replaced by Flate. The setting is changed directly, so that loading doesn't start a
  // compression.
  const bool is_jpeg_level = settings_.compression >= 2 && settings_.compression <= 9;
  if (is_jpeg_level && !bitmap.palette.empty() && !bitmap.HasJpeg() && !bitmap.HasGrayRamp())
    settings_.compression = static_cast<std::int32_t>(qvEncodedPicture::Code::Flate);
  return true;
}

bool qvPicture::CopyFrom(qvObject& source) {
  if (source.GetType() != GetType()) return false;
  // Otherwise the picture would drop its own pixels below before it had copied them.
  if (&source == this) return true;
  auto& other = static_cast<qvPicture&>(source);
  // Another document may be closed, or used by another thread: its pixels come by the record.
  const bool shares =
      !GetDocument() || !other.GetDocument() || TopDocumentOf(other) == TopDocumentOf(*this);
  const Pixels pixels = other.pixels_;
  const Settings settings = other.settings_;
  // Pixels that are shared go over by reference at the end. Taking them from the source meanwhile
  // keeps the base class from copying them as attributes too.
  if (shares) other.pixels_ = {};
  other.settings_.form = nullptr;
  // The source lacks its form and masks until the base class is done, so neither is copied along
  // as a child. The copy makes its own mask pictures when asked. During this time, nobody else may
  // use the source.
  const qvRef<qvPicture> masks[] = {std::exchange(other.masks_[SoftMask], nullptr),
                                    std::exchange(other.masks_[ImageMask], nullptr)};
  SetImage(nullptr);
  const bool copied = qvPDFObject::CopyFrom(other);
  // The source gets everything back before the result is looked at, so it is whole again even if
  // the copying failed.
  std::ranges::copy(masks, other.masks_);
  other.pixels_ = pixels;
  other.settings_ = settings;

  if (shares) pixels_ = pixels;
  settings_ = settings;
  // A form belongs to its document, so another document gets a copy of it. The line before has put
  // the source's form here, and this replaces it, with null if copying fails.
  if (!shares && settings.form) settings_.form = CopyByRecord(*settings.form, GetDocument());
  // The matrix holds for the rectangle beside it, so the two have to be copied together.
  to_page_ = other.to_page_;
  placed_in_ = other.placed_in_;
  // A form that the source has but that couldn't be copied makes the whole copy count as failed.
  return copied && (settings_.form || !settings.form);
}
