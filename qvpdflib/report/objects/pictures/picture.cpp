/*
 * Keeps a picture as an image, as a bitmap or as a form, and loads, encodes, places and draws it.
 * Image and bitmap are made from each other when first asked for and cached in pixels_, together
 * with the stored version and what the screen needs; SetImage and SetBitmap replace all of that at
 * once, so nothing derived outlives its source. The place is a matrix from the unit square plus
 * the rectangle it was made for, and GetPlacement stretches it to the present rectangle. Encoding
 * is put off until GetStoredImage or a change of compression calls for it.
 */
#include "report/objects/pictures/picture.h"

#include <algorithm>
#include <cmath>
#include <numbers>

#include "colorspace/images/sample_source.h"
#include "core/filters/filters.h"
#include "dc/export/image_encoding.h"
#include "imaging/jpeg/jpeg_segments.h"
#include "platform/system/files.h"
#include "report/content/targets/content_drawing.h"
#include "report/document/engine_state.h"
#include "report/document/host/document_services.h"
#include "report/document/report_doc.h"
#include "report/objects/containers/form_xobject.h"
#include "report/objects/pictures/opaque_parts.h"
#include "report/objects/pictures/picture_files.h"
#include "report/objects/pictures/picture_helpers.h"
#include "report/objects/pictures/picture_image.h"
#include "report/pages/report_page.h"

namespace {

using Code = qvEncodedPicture::Code;

// Flips the y axis: the image's origin (0, 0) goes to (0, 1), the lower left on a page that counts
// downwards.
constexpr qvMatrix upright{1, 0, 0, -1, 0, 1};
constexpr qvRectF unit_square{0, 0, 1, 1};

constexpr std::int32_t NumberOf(Code code) {
  return static_cast<std::int32_t>(code);
}

// Goes by the last filter alone. All JPEG data counts as medium, whatever its quality; Suits makes
// up for that. Filters not named here count as Flate.
std::int32_t CompressionOf(const qvPDFImage& image) {
  switch (static_cast<FilterId>(qvLastFilterId(image))) {
    case FilterId::DCT:
      return NumberOf(Code::JpegMedium);
    case FilterId::CCITT:
      return NumberOf(Code::Fax);
    case FilterId::JBIG2:
      return NumberOf(Code::Jbig2);
    case FilterId::JPX:
      return NumberOf(Code::Jpeg2000);
    default:
      return NumberOf(Code::Flate);
  }
}

std::int32_t CompressionOf(PictureCoding coding) {
  return NumberOf(coding == PictureCoding::None   ? Code::Raw
                  : coding == PictureCoding::Fax  ? Code::Fax
                  : coding == PictureCoding::Jpeg ? Code::JpegMedium
                                                  : Code::Flate);
}

// Data of any JPEG level serves the others too: encoding it anew only loses more.
bool Suits(std::int32_t wanted, std::int32_t present) {
  return wanted == present || (qvIsJpeg(Code{wanted}) && qvIsJpeg(Code{present}));
}

// 0 without a document, as if nothing were set.
std::int32_t ReadSetting(qvReportDoc* document, const qvSettingKey& key) {
  return document ? document->GetSetting(key).ToInteger() : 0;
}

bool HasScreenColors(const qvPDFImage& image, const qvResourceMap& resources) {
  using Family = qvPDFColorSpace::Family;
  const qvRef<qvPDFColorSpace> space = image.GetColorSpace(&resources);
  if (!space) return true;
  // An indexed space is judged by its base: a palette over DeviceRGB passes, one over CMYK
  // doesn't. Any other space with a base counts as ink, even when that base is RGB.
  const Family family = (space->GetBase() ? space->GetBase() : space.get())->GetFamily();
  const bool is_ink = space->GetBase() && space->GetFamily() != Family::Indexed;
  return !is_ink && (family == Family::DeviceRGB || family == Family::DeviceGray);
}

}  // namespace

qvPicture::qvPicture(ObjectTypeConstants type, qvReportDoc* document)
    : qvPDFObject(type, document), to_page_(upright), placed_in_(unit_square) {
  SetBorder({.width = 0, .color = 0});
}

qvPicture::qvPicture(qvReportDoc* document, qvContentContextRef context, qvPDFImage& image,
                     const qvResourceMap& resources, const qvMatrix& to_page)
    : qvPicture(document) {
  // Has to come first, because SetImage empties pixels_ and would wipe the context and the
  // resources. The resources are held by address only, and GetResources stops using them once the
  // context has no page.
  SetImage(qvRef<qvPDFImage>(&image));
  settings_.is_content = true;
  pixels_.context = std::move(context);
  pixels_.resources = &resources;
  SetPlacement(to_page);
}

qvPicture::~qvPicture() = default;

// ---- Pixels ----

const qvResourceMap& qvPicture::GetResources() const {
  static const qvResourceMap none{};
  // They went with their page.
  return pixels_.context && pixels_.context->GetPage() ? *pixels_.resources : none;
}

const Limits& qvPicture::GetLimits() const {
  static const Limits usual;
  return GetDocument() ? GetDocument()->topDocument().Pdf().GetLimits() : usual;
}

qvPDFImage* qvPicture::GetImage() const {
  // Null when there is neither image nor bitmap, which callers have to expect.
  if (!pixels_.image && pixels_.bitmap) pixels_.image = qvComposeImage(*pixels_.bitmap);
  return pixels_.image.get();
}

void qvPicture::SetImage(qvRef<qvPDFImage> image) {
  pixels_ = {};
  masks_[SoftMask] = masks_[ImageMask] = nullptr;
  if (!image) return;
  // Both are set to the same value on purpose: TakeFile reads their equality as a sign that nobody
  // chose the compression. A null image leaves the setting as it was.
  settings_.compression = pixels_.encoded_as = CompressionOf(*image);
  pixels_.image = std::move(image);
}

qvRef<qvPDFImage> qvPicture::GetUnrecordedImage() const {
  // Null as soon as encoded_as says something else than the image's own filter does, or the
  // description holds encoded data.
  const bool is_as_stored = pixels_.image && pixels_.encoded_as == CompressionOf(*pixels_.image);
  if (!is_as_stored || Describe().encoded) return nullptr;
  return pixels_.image->AsXObject(&GetResources());
}

void qvPicture::TakeUnrecordedImage(qvRef<qvPDFImage> image) {
  // SetImage would replace the setting by what the data is.
  const std::int32_t compression = settings_.compression;
  SetImage(std::move(image));
  settings_.compression = compression;
}

void qvPicture::SetBitmap(qvPictureBitmap bitmap) {
  const qvPictureBitmap* const former = pixels_.bitmap.get();
  // A mask's picture stays only while the new bitmap shares the very same mask. This has to be
  // asked before pixels_ is emptied, as the former bitmap may go with it.
  if (!former || former->soft_mask != bitmap.soft_mask) masks_[SoftMask] = nullptr;
  if (!former || former->image_mask != bitmap.image_mask) masks_[ImageMask] = nullptr;
  pixels_ = {};
  if (const COLORREF ink = bitmap.GetInk(); ink != qvNoColor) SetFill(qvFill::Solid(ink));
  if (bitmap.encoded) {
    // GetBitmap can decode the rows again from the encoded data.
    bitmap.rows = nullptr;
    const std::int32_t code = NumberOf(bitmap.HasJpeg() ? Code::JpegMedium : Code::Flate);
    // With another JPEG level as the setting, JPEG data is marked as that level, and so nothing
    // will want to encode it anew.
    pixels_.encoded_as = Suits(settings_.compression, code) ? settings_.compression : code;
  }
  pixels_.bitmap = std::make_shared<const qvPictureBitmap>(std::move(bitmap));
}

void qvPicture::TakeIfSmaller(qvPictureBitmap bitmap) {
  // Compares what would really be stored. No data counts as the largest size, so anything that can
  // be encoded beats it.
  const auto stored_size = [this] {
    qvPDFImage* const stored = GetStoredImage();
    const auto data = stored ? stored->GetBody().GetEncodedData() : std::nullopt;
    return data ? data->size() : SIZE_MAX;
  };
  const std::size_t former_size = stored_size();
  const Pixels former = pixels_;
  const qvRef<qvPicture> former_masks[] = {masks_[SoftMask], masks_[ImageMask]};
  SetBitmap(std::move(bitmap));
  // At equal size the new bitmap stays. Otherwise the former pixels and masks come back; keeping
  // them is cheap where the copies only share their data.
  if (stored_size() <= former_size) return;
  pixels_ = former;
  std::ranges::copy(former_masks, masks_);
}

const qvPictureBitmap& qvPicture::Describe() const {
  static const qvPictureBitmap none;
  if (!pixels_.bitmap && pixels_.image) {
    // The fill is the ink for images that bring no colours of their own; without a visible fill it
    // is black.
    const COLORREF ink = GetFill().IsVisible() ? GetFill().color : 0;
    pixels_.bitmap = std::make_shared<const qvPictureBitmap>(
        qvDescribeImage(*pixels_.image, GetResources(), ink));
  }
  // The reference points into pixels_. GetBitmap replaces that bitmap when it decodes, so don't
  // hold on to a description across such a call.
  return pixels_.bitmap ? *pixels_.bitmap : none;
}

const qvPictureBitmap& qvPicture::GetBitmap() const {
  if (Describe().rows || !GetImage()) return Describe();
  // Decodes into a copy of the description. If that fails, the caller gets the description without
  // rows, so HasRows has to be asked before they are used.
  qvPictureBitmap bitmap = Describe();
  if (qvDecodeImage(*pixels_.image, GetResources(), bitmap))
    pixels_.bitmap = std::make_shared<const qvPictureBitmap>(std::move(bitmap));
  return *pixels_.bitmap;
}

qvPictureBitmap qvPicture::GetOwnBitmap() const {
  return Describe().encoded ? Describe() : GetBitmap();
}

qvPictureBitmap qvPicture::GetDecodedBitmap() const {
  qvPictureBitmap bitmap = GetBitmap();
  bitmap.encoded = nullptr;
  // Predictors tell how encoded bytes are to be read, so they go together with them.
  bitmap.predictor = bitmap.predictor_bits = bitmap.predictor_columns = bitmap.predictor_colors = 0;
  return bitmap;
}

bool qvPicture::MergeStrip(const qvPicture& other) {
  const qvRect own = GetIntegerRect();
  const qvRect strip = other.GetIntegerRect();
  const bool is_below = own.bottom == strip.top;
  // Strips join only when their edges meet exactly, both lie as stored and neither has encoded
  // data, which would have to be decoded and packed again.
  if (own.left != strip.left || own.right != strip.right ||
      (!is_below && strip.bottom != own.top) || !IsUpright() || !other.IsUpright() ||
      Describe().encoded || other.Describe().encoded) {
    return false;
  }
  // With rows of another height, all would move; each edge was rounded to a twip.
  const double rows = Describe().height, other_rows = other.Describe().height;
  // Compares the heights of a row without dividing, with a twip of play for each strip. With 20
  // rows each, 300 and 301 twips differ by 20, within the 40 allowed; 300 and 303 differ by 60 and
  // stay apart.
  if (std::fabs(own.Height() * other_rows - strip.Height() * rows) > rows + other_rows)
    return false;
  // The upper strip comes first, whichever of the two this is. Nothing is changed before the rows
  // have been joined, and the other picture stays as it is.
  qvPictureBitmap joined = (is_below ? *this : other).GetBitmap();
  if (!joined.AppendBelow((is_below ? other : *this).GetBitmap())) return false;
  SetBitmap(std::move(joined));
  SetBoundRect(qvRect{own.left, std::min(own.top, strip.top), own.right,
                      std::max(own.bottom, strip.bottom)});
  SetModified(true);
  return true;
}

// ---- Compression ----

std::int32_t qvPicture::GetWantedCompression() const {
  // The result can still be DocumentDefault, when the document has no wish either;
  // ApplyCompression asks for that.
  return settings_.compression != DocumentDefault
             ? settings_.compression
             : ReadSetting(GetDocument(), u"DefaultImageCompression");
}

qvRef<qvPDFImage> qvPicture::Encode(std::int32_t compression) const {
  qvPictureBitmap bitmap = GetDecodedBitmap();
  if (compression == Colors256) bitmap.ConvertToPalette();
  // Neither value names a way to encode, so the choice is left to qvEncodingOf.
  const bool is_undecided = compression == Automatic || compression == NotEncoded;
  return qvEncodeImage(std::move(bitmap), qvEncodingOf(is_undecided ? 0 : compression));
}

qvPDFImage* qvPicture::GetStoredImage() const {
  // The data goes out untouched if it is encoded, nobody forces a new encoding, and its colours
  // may stay or are screen colours already. An image has to be there.
  const bool passes_through =
      pixels_.encoded_as != NotEncoded && !ReadSetting(GetDocument(), u"ForceImageReencoding") &&
      (qvEngineState().keep_original_colors || HasScreenColors(*GetImage(), GetResources()));
  // NotEncoded doubles as the cache's key for data passed through. A changed setting gives another
  // key, and the stored image is made anew.
  const std::int32_t wanted = passes_through ? NotEncoded : GetWantedCompression();
  if (pixels_.stored && pixels_.stored_as == wanted) return pixels_.stored.get();
  // Rows that were decoded only for this are let go again.
  const auto described = pixels_.bitmap;
  pixels_.stored = passes_through ? GetImage()->AsXObject(&GetResources()) : Encode(wanted);
  pixels_.stored_as = wanted;
  pixels_.bitmap = described;
  return pixels_.stored.get();
}

bool qvPicture::Compress(std::int32_t compression) {
  settings_.compression = compression;
  // Asks for the wanted compression after setting it, so that DocumentDefault turns into the
  // document's own.
  qvRef<qvPDFImage> image = Encode(GetWantedCompression());
  if (!image) return false;
  SetImage(std::move(image));
  // SetImage has noted what the data is. The caller's JPEG level is put back, but a request that
  // came out as something else isn't.
  if (Suits(compression, pixels_.encoded_as))
    settings_.compression = pixels_.encoded_as = compression;
  return true;
}

HRESULT qvPicture::ApplyCompression() {
  std::int32_t& compression = settings_.compression;
  if (!GetImage()) return E_FAIL;
  // With Colors256 the flag isn't even looked at, and the swap stays due for a later call.
  const bool swaps = compression != Colors256 && std::exchange(settings_.swaps_red_and_blue, false);
  if (compression == pixels_.encoded_as && !swaps) return S_OK;
  qvPictureBitmap bitmap = GetDecodedBitmap();
  if (!bitmap.HasRows()) return E_FAIL;
  // Two colours make no JPEG data, and a fax that is packed in another way only gets larger. Nor is
  // there a reason to pack anything anew where nobody has said how.
  const bool is_undecided = GetWantedCompression() == DocumentDefault;
  if ((is_undecided || (bitmap.color_depth == 1 && qvIsJpeg(Code{compression}))) && !swaps)
    return S_OK;
  if (compression == Colors256 && !bitmap.HasIndices())
    return qvPictureHelperConvert256(*this).Convert() ? S_OK : E_FAIL;
  // The bitmap has only rows now, so the next stored image is encoded by the new setting.
  SetBitmap(std::move(bitmap));
  if (swaps) qvPictureHelper(*this).SwapRedBlue();
  if (compression != Automatic) return S_OK;

  const auto size_at = [&](std::int32_t level) {
    const qvRef<qvPDFImage> image = Encode(level);
    const auto data = image ? image->GetBody().GetEncodedData() : std::nullopt;
    // An attempt that fails counts as the largest size and so loses.
    return data ? data->size() : SIZE_MAX;
  };
  const std::int32_t lossless = NumberOf(Code::Flate);
  const std::int32_t other = settings_.automatic_compression;
  // Lossless wins a tie: 40000 bytes against 12000 takes the other, 12000 against 12000 stays
  // lossless. This writes to the setting itself, so Automatic is replaced by the winner.
  compression = size_at(lossless) <= size_at(other) ? lossless : other;
  return S_OK;
}

// ---- Files ----

void qvPicture::TakeFile(const qvPictureFromFile& file) {
  // A compression that only said what the former data was is nobody's choice.
  const bool is_chosen = settings_.compression != pixels_.encoded_as &&
                         settings_.compression != settings_.compression_of_file;
  // Has to be read before SetImage below overwrites the setting.
  const std::int32_t chosen = is_chosen ? settings_.compression : DocumentDefault;
  const std::int32_t own = CompressionOf(file.coding);
  const std::int32_t usual =
      file.is_encoded ? DocumentDefault : ReadSetting(GetDocument(), u"DefaultImageCompression");
  SetImage(file.image);
  settings_.is_content = false;
  // A choice goes first, then the document's default, then the file's own coding. The default is 0
  // for files that come encoded, so those keep their data.
  settings_.compression = chosen ? chosen : usual && own ? usual : own;
  // Remembered so that the next file doesn't take this value for somebody's choice.
  settings_.compression_of_file = chosen ? DocumentDefault : settings_.compression;
  const bool keeps_data = file.is_encoded && Suits(settings_.compression, own);
  // NotEncoded makes GetStoredImage encode the picture by its setting instead of passing the data
  // through.
  pixels_.encoded_as = keeps_data ? settings_.compression : NotEncoded;
  TurnUpright(file.turn);
  const bool has_densities = file.x_density > 0 && file.y_density > 0;
  // 200 by 100 pixels per inch gives 2: each pixel is twice as high as it is wide.
  settings_.pixel_height = has_densities ? double(file.x_density) / file.y_density : 1;
  if (file.is_damaged) TellOfFile("The picture is damaged; some of it is missing");
}

// How a host turned the former picture stays.
void qvPicture::TurnUpright(const PictureTurn& turn) {
  // GetSeenShape takes out the former turn, so the new one may be noted only afterwards.
  if (settings_.turn != turn) SetShape(qvMatrixOf(turn).Then(GetSeenShape()));
  settings_.turn = turn;
}

void qvPicture::FindTurnOfCamera() {
  // One that lies as it is stored was placed without a look at the note.
  if (!settings_.turn.IsNone() || IsUpright()) return;
  // Only the note is taken over. The shape stays, since the picture already lies that way.
  if (const qvPictureBitmap& bitmap = Describe(); bitmap.HasJpeg())
    settings_.turn = img_jpeg_noted_turn(*bitmap.encoded);
}

void qvPicture::TellOfFile(std::string_view fault) const {
  if (qvReportDoc* const document = GetDocument())
    document->AddError(0, GetName(), qvString::FromWide(u"FileName"), E_FAIL,
                       qvString::FromUTF8(fault), 0);
}

HRESULT qvPicture::LoadFromStream(ByteView file, int frame) {
  img_status status = IMG_OK;
  const auto read = qvReadPictureFile(file, frame, GetLimits(), &status);
  // What isn't known as a picture is tried as PostScript. On failure the former picture stays.
  if (!read && !img_is_picture(file)) return LoadPostScript(file);
  if (!read) {
    TellOfFile(status == IMG_UNSUPPORTED     ? "The picture is of a kind that can't be read"
               : status == IMG_OUT_OF_MEMORY ? "The picture is too large"
                                             : "The picture is damaged");
    return E_FAIL;
  }
  TakeFile(*read);
  // Image and form exclude each other; LoadPostScript drops the image in turn.
  settings_.form = nullptr;
  return S_OK;
}

HRESULT qvPicture::LoadPostScript(ByteView file) {
  qvReportDoc* const document = GetDocument();
  qvRef<qvPDFImage> content;
  auto form = qvMakeRef<qvFormXObject>(document);
  // The order counts: the services need the document, and the form needs the converted content.
  if (!document || FAILED(document->GetServices().ConvertPostScript(*document, file, content)) ||
      FAILED(form->LoadUpright(*content))) {
    // Of a job that fails, the interpreter has told.
    constexpr std::string_view mark = "%!";
    if (file.empty())
      TellOfFile("The file is missing, empty or can't be opened");
    else if (std::ranges::search(file.first(std::min<std::size_t>(file.size(), 1024)), mark)
                 .empty())
      TellOfFile("The file is no picture");
    return E_FAIL;
  }
  // DrawContent prefers an image to a form, so the former one has to go.
  SetImage(nullptr);
  TurnUpright({});
  settings_.form = std::move(form);
  return S_OK;
}

HRESULT qvPicture::LoadAndFit(ByteView file) {
  // Asked before loading, which empties the context.
  const bool was_content = pixels_.context != nullptr;
  if (FAILED(LoadFromStream(file))) return E_FAIL;
  // How the former image lay had to do with how its rows were stored.
  if (was_content) SetShape(qvMatrixOf(settings_.turn).Then(upright));
  qvRectF rect = GetBoundRect();
  // The width stays: 3000 wide with a ratio of 0.75 becomes 2250 high. The ratio depends on the
  // rotation, so the shape has to be right by now.
  rect.bottom = rect.top + static_cast<float>(rect.Width() * GetAspectRatio());
  SetBoundRect(rect);
  return S_OK;
}

HRESULT qvPicture::LoadFromFile(const std::filesystem::path& path) {
  settings_.file_name = qvString::FromUTF8(path.string());
  return LoadAndFit(qvMappedFile(path).Bytes());
}

std::optional<Bytes> qvPicture::GetPictureFile() const {
  const qvPDFImage* const image = GetImage();
  if (!image) return std::nullopt;
  if (qvIsJpeg(Code{settings_.compression})) {
    if (Describe().HasJpeg() && pixels_.encoded_as != NotEncoded) {
      Bytes jpeg = *Describe().encoded;
      // The data is handed out unchanged if its note agrees with how the picture lies. If the
      // picture lies as stored, the note is removed from a copy. In any other case the rows are
      // turned and encoded again.
      const PictureTurn noted = img_jpeg_noted_turn(jpeg);
      if (noted == settings_.turn) return jpeg;
      // On the page it doesn't lie as its camera says.
      if (settings_.turn.IsNone()) {
        img_jpeg_forget_turn(jpeg);
        return jpeg;
      }
    }
    const auto rows = qvTurnedRows(image->OpenRows(&GetResources()), settings_.turn);
    const auto jpeg = rows && rows->GetFormat() != qvPictureRows::Format::Bits
                          ? qvPDFImage::MakeFromRows(*rows, qvEncodingOf(settings_.compression))
                          : nullptr;
    if (jpeg) return jpeg->GetBody().GetEncodedData();
  }
  // Also the way out for a JPEG setting that rows of single bits can't follow. The mask is turned
  // along with the rows, or the two would no longer match.
  const auto rows = qvTurnedRows(image->OpenRows(&GetResources()), settings_.turn);
  const auto opacity = qvTurnedRows(image->OpenMask(&GetResources()), settings_.turn);
  return rows ? qvWritePngFile(*rows, opacity.get()) : std::nullopt;
}

// ---- Place ----

qvMatrix qvPicture::GetPlacement() const {
  const qvRectF rect = GetBoundRect().Normalized();
  // Returns the matrix itself, free of rounding, as long as the rectangle is the one it was made
  // for.
  if (rect == placed_in_) return to_page_;
  const auto scale = [](float now, float then) { return then > 0 ? double{now} / then : 1; };
  // From the unit square to the rectangle from (100, 200) to (400, 800), an upright picture is
  // scaled by 300 and 600 and then moved, so the image's origin goes to (100, 800). A side that
  // was 0 is not scaled.
  return to_page_.Then(qvMatrix::Translation(-placed_in_.left, -placed_in_.top))
      .Then(qvMatrix::Scale(scale(rect.Width(), placed_in_.Width()),
                            scale(rect.Height(), placed_in_.Height())))
      .Then(qvMatrix::Translation(rect.left, rect.top));
}

void qvPicture::SetPlacement(const qvMatrix& to_page) {
  SetShape(to_page);
  SetBoundRect(placed_in_);
}

void qvPicture::Rotate(int degrees, std::int32_t page_width, std::int32_t page_height) {
  // The shape is taken before the base class moves the rectangle. Turning about the origin is
  // enough, as GetPlacement fits the result into whatever rectangle follows.
  SetShape(GetShape().Then(qvMatrix::Rotation(degrees)));
  qvPDFObject::Rotate(degrees, page_width, page_height);
}

void qvPicture::Transform(const qvMatrix& matrix) {
  const qvMatrix shape = GetShape().Then(matrix);
  const bool is_empty = GetBoundRect().Normalized().IsEmpty();
  qvPDFObject::Transform(matrix);
  // An empty rectangle stays as the base class left it; SetPlacement would blow it up to the
  // bounds of the shape.
  is_empty ? SetShape(shape) : SetPlacement(shape);
}

// The placement, as far as an empty rectangle doesn't make it forget how the picture lies.
qvMatrix qvPicture::GetShape() const {
  return GetBoundRect().Normalized().IsEmpty() ? to_page_ : GetPlacement();
}

qvMatrix qvPicture::GetSeenShape() const {
  // Quarter turns and mirrorings can always be undone, so the inverse exists.
  return qvMatrixOf(settings_.turn).Inverse()->Then(GetShape());
}

void qvPicture::SetShape(const qvMatrix& shape) {
  to_page_ = shape;
  // Belongs to the matrix and must change with it. The object's own rectangle isn't touched.
  placed_in_ = shape.BoundsOf(unit_square);
}

void qvPicture::ResetShape() {
  SetShape(upright);
}

bool qvPicture::IsUpright() const {
  // The rectangle is left out of it, because stretching with positive factors changes none of
  // these signs.
  return to_page_.b == 0 && to_page_.c == 0 && to_page_.a > 0 && to_page_.d < 0;
}

// Counter-clockwise. What is mirrored is so from left to right.
double qvPicture::GetRotation() const {
  const qvMatrix shape = GetSeenShape();
  // Measures where the picture's upward side points. Subtracting from 0 avoids a negative zero,
  // which would make an upside-down picture -180 degrees instead of 180.
  return std::atan2(0 - shape.c, -shape.d);
}

// Around its centre.
qvMatrix qvPicture::TurnedTo(double radians) const {
  const qvMatrix shape = GetShape();
  // The matrix turns clockwise and the angles run the other way, hence the present angle minus the
  // wanted one: from 0 to a quarter gives -90.
  double degrees = (GetRotation() - radians) * 180 / std::numbers::pi;
  if (!std::isfinite(degrees)) return shape;
  // A float of radians never is a whole quarter.
  const double quarters = std::round(degrees / 90) * 90;
  // A quarter as a float comes out as about 90.0000025 degrees. Left like that, the matrix would
  // keep tiny slants and IsUpright would say no.
  if (std::fabs(degrees - quarters) < 0.001) degrees = quarters;
  if (degrees == 0) return shape;
  const qvPointF centre = shape.Apply({0.5f, 0.5f});
  return shape.Then(qvMatrix::Translation(-centre.x, -centre.y))
      .Then(qvMatrix::Rotation(degrees))
      .Then(qvMatrix::Translation(centre.x, centre.y));
}

qvPointF qvPicture::GetSeenSize() const {
  const qvPDFImage* const image = GetImage();
  if (!image) return {};
  const auto [width, height] = settings_.turn.swaps_sides ? std::pair(image->Height, image->Width)
                                                          : std::pair(image->Width, image->Height);
  return {static_cast<float>(width), static_cast<float>(height * settings_.pixel_height)};
}

double qvPicture::GetAspectRatio() const {
  const qvPointF size = GetSeenSize();
  const auto* const form = static_cast<const qvFormXObject*>(settings_.form.get());
  const double width = GetImage() ? size.x : 1;
  const double height = GetImage() ? size.y : form ? form->GetAspectRatio() : 0;
  if (width <= 0 || height <= 0) return 0;
  const double sine = std::fabs(std::sin(GetRotation()));
  const double cosine = std::fabs(std::cos(GetRotation()));
  // Height by width of the box around the turned picture: 400 by 300 gives 0.75 upright and 1.33
  // after a quarter turn. 0 means that there is nothing to measure.
  return (width * sine + height * cosine) / (width * cosine + height * sine);
}

void qvPicture::ConstrainRect(qvRectF& rect) const {
  const double ratio = GetTracking() == Tracking::Constrained ? GetAspectRatio() : 0;
  if (ratio == 0) return;
  // The shorter side decides. With a ratio of 0.75, 100 by 400 becomes 100 by 75, and 400 by 100
  // becomes 133 by 100.
  if (std::fabs(rect.Height()) > std::fabs(rect.Width())) {
    rect.bottom = rect.top + static_cast<float>(rect.Width() * ratio);
  } else {
    rect.right = rect.left + static_cast<float>(rect.Height() / ratio);
  }
}

// ---- Drawing ----

// Images of the content look as they do on a page that nobody made objects of.
int qvPicture::ChooseInterpolation(int usual) const {
  constexpr int never = 1, always = 2;
  qvReportDoc* const document = GetDocument();
  if (!document || settings_.is_content || GetImage()->GetBits() != 1) return usual;
  const std::int32_t wanted = ReadSetting(document, u"BlackAndWhiteImageInterpolation");
  // The setting counts the other way round than the modes: its 1 is always, its 2 never. Other
  // values leave it to the size on the page.
  if (wanted == 1 || wanted == 2) return wanted == 1 ? always : never;
  const qvReportPage* const page =
      GetPage() == no_page ? nullptr : document->GetPage(static_cast<std::size_t>(GetPage()));
  if (!page) return usual;
  const qvPoint size = page->GetDisplayedSize();
  const qvRectF rect = GetBoundRect().Normalized();
  // One side is enough: on a page 12240 wide, a picture counts as a scan from 9792 on.
  const bool is_scan = rect.Width() >= 0.8 * size.x || rect.Height() >= 0.8 * size.y;
  return is_scan ? always : usual;
}

qvRectF qvPicture::GetAppearanceRect() const {
  // Half of the border lies outside the rectangle; a width of 3 adds 30 on each side.
  const float half_of_border = static_cast<float>(GetBorder().width) * 10;
  return GetAnnotatedRect().Inflated(half_of_border, half_of_border);
}

void qvPicture::DrawContent(qvDC& dc) {
  if (DrawForms(dc)) return;
  if (GetOpacity() < 100) {
    qvTransparency transparency = dc.State().transparency;
    const float opacity = static_cast<float>(std::max(GetOpacity(), 0)) / 100;
    // Multiplied, so that what is drawn around this picture keeps its say: 40 percent within 0.5
    // gives 0.2. Lines are faded only without an image, since a form can draw them.
    transparency.fill_alpha *= opacity;
    if (!GetImage()) transparency.stroke_alpha *= opacity;
    dc.SetTransparency(transparency);
  }
  if (GetImage() || !settings_.form) return DrawImage(dc, GetPlacement());
  static_cast<qvFormXObject&>(*settings_.form).DrawOn(dc, GetPlacement());
}

void qvPicture::DrawImage(qvDC& dc, const qvMatrix& to_page) const {
  const qvPDFImage* const image = GetImage();
  if (!image || to_page.Determinant() == 0) return;
  dc.SelectBrush(GetFill());
  // A device that takes whole images gets the stored one; if it declines, the pixels are drawn
  // below.
  if (dc.SupportsXObjects() && dc.DrawXObject({GetStoredImage(), to_page})) return;
  const int interpolation = dc.GetInterpolationMode();
  dc.SetInterpolationMode(ChooseInterpolation(interpolation));
  // Who goes through a document once would end up holding all its pictures.
  const bool is_screen = dc.purpose == DrawingPurpose::View && dc.HasPixels();
  // The first drawing on a screen only leaves a mark, and the second starts keeping the drawn
  // pixels. A new image starts over, as the mark is part of pixels_.
  const bool is_repaint = is_screen && std::exchange(pixels_.was_on_screen, true);
  if (is_repaint && !pixels_.on_screen) pixels_.on_screen = std::make_shared<qvDrawnImage>();
  if (!qvDrawImage(dc, *image, GetResources(), to_page, pixels_.on_screen.get()) && pixels_.context)
    pixels_.context->Report(qvContentProblem::Unreadable, image->GetId());
  dc.SetInterpolationMode(interpolation);
}

void qvPicture::DrawSeenImage(qvDC& dc, const qvMatrix& to_page) const {
  // The turn goes first, so the caller can place the picture as it is seen, not as it is stored.
  DrawImage(dc, qvMatrixOf(settings_.turn).Then(to_page));
}

const qvOpaqueParts& qvPicture::FindOpaqueParts() const {
  // Kept in pixels_, so a new image or bitmap drops the grid too.
  if (!pixels_.opaque) pixels_.opaque = std::make_shared<const qvOpaqueParts>(*this);
  return *pixels_.opaque;
}

// Who designs a page has to find the frame that waits for a picture, also on a dark one.
void qvPicture::DrawBorder(qvDC& dc, bool force) {
  const bool shows_frame = IsVacant() && ShowsMarks(dc);
  // A vacant picture has no border in print unless it is forced.
  if (!IsVacant() || force || shows_frame) qvPDFObject::DrawBorder(dc, force || shows_frame);
  if (!shows_frame) return;
  // White dots over the border just drawn, so one of the two stands out on any ground.
  dc.SelectPen(qvPen(0, qvRGB(255, 255, 255), qvPen::Dotted));
  dc.DrawRectangle(GetBoundRect());
}
