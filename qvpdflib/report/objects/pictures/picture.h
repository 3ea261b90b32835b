// A raster picture on a page: an image of the page's content, a picture file, or pixels that a
// host gave. Whatever it came from, it is drawn as a PDF image, and that keeps its encoded data
// for as long as nobody changes the pixels: one of the content stays in the file until it is drawn,
// and goes back as the same object wherever it was moved.
//
// The attributes show the pixels as a bitmap (picture_bitmap.h), which is made from the image when
// somebody asks. After a change the bitmap counts, and the image is made from that.
#pragma once

#include <filesystem>
#include <memory>
#include <optional>

#include "imaging/files/picture_turn.h"
#include "report/content/reading/content_context.h"
#include "report/objects/pdf_object.h"
#include "report/objects/pictures/picture_bitmap.h"

class qvOpaqueParts;
struct qvPictureFromFile;

class qvPicture : public qvPDFObject {
 public:
  // Beside the numbers of qvEncodedPicture.
  enum Compression : std::int32_t {
    DocumentDefault = 0,
    Colors256 = 1,
    Automatic = 254,  // Flate or "AutomaticCompressionLevel", whichever is smaller
    NotEncoded = 255,
  };

  explicit qvPicture(qvReportDoc* document = nullptr) : qvPicture(qvObjectTypePicture, document) {}
  // Of a page's content. The resources belong to the context. The matrix leads from the picture's
  // unit square to the page.
  qvPicture(qvReportDoc* document, qvContentContextRef context, qvPDFImage& image,
            const qvResourceMap& resources, const qvMatrix& to_page);

  // ---- Pixels ----
  // Null without pixels, and for attributes that don't fit together.
  qvPDFImage* GetImage() const;
  // A frame that waits for its picture.
  bool IsVacant() const { return !GetImage() && !settings_.form; }
  // Takes an image that names no resources, and whose data is written as it is.
  void SetImage(qvRef<qvPDFImage> image);
  // Its image, where a record could only hold what that decodes to.
  qvRef<qvPDFImage> GetUnrecordedImage() const;
  // Gives it back to a picture that was recorded without pixels.
  void TakeUnrecordedImage(qvRef<qvPDFImage> image);
  // Takes pixels, which are compressed as the attribute "Compression" says when they are written.
  void SetBitmap(qvPictureBitmap bitmap);
  // The same for pixels that are to make files smaller; nothing changes where they don't.
  void TakeIfSmaller(qvPictureBitmap bitmap);
  // With its rows; those are missing when there are no pixels, or they can't be decoded.
  const qvPictureBitmap& GetBitmap() const;
  // With rows in place of encoded data.
  qvPictureBitmap GetDecodedBitmap() const;
  // Encodes the rows now, and keeps only that. False without any.
  bool Compress(std::int32_t compression);
  // Joins a picture of the same kind that lies right above or below this one.
  bool MergeStrip(const qvPicture& other);

  // ---- Files: BMP, GIF, JPEG, PNG, TIFF, PostScript. A failure leaves the picture as it is ----
  HRESULT LoadFromStream(ByteView file, int frame = 0);
  // The width stays, and the height follows from how the picture is seen.
  HRESULT LoadFromFile(const std::filesystem::path& path);
  // As upright as its camera was held.
  void TakeFile(const qvPictureFromFile& file);
  // A JPEG file at the JPEG levels of compression, else a PNG file.
  std::optional<Bytes> GetPictureFile() const;

  // ---- Place ----
  // From the unit square, y upwards, to the page. The rectangle says where the picture lies and
  // how large it is; it may be turned, mirrored or slanted in there.
  qvMatrix GetPlacement() const;
  void SetPlacement(const qvMatrix& to_page);  // the rectangle becomes its bounds
  Frame GetFrame() const override { return {GetPlacement(), pixels_.context.get()}; }
  void Rotate(int degrees, std::int32_t page_width, std::int32_t page_height) override;
  void Transform(const qvMatrix& matrix) override;

  // ---- In another program (picture_editor.cpp) ----
  // That is the user's setting "Editor" in the section "Pictures": a command, or "Default" for what
  // the system opens such files with. The call waits until it has ended.
  HRESULT Activate(bool activate) override;
  bool CanActivate() const override;

  // Only the pixels, on the unit square of another placement.
  void DrawImage(qvDC& dc, const qvMatrix& to_page) const;
  // The same as it is seen, which a photo need not be stored as.
  void DrawSeenImage(qvDC& dc, const qvMatrix& to_page) const;
  // Where it has no holes; kept for the next question.
  const qvOpaqueParts& FindOpaqueParts() const;
  // In pixels, or as many of their widths where they are no squares.
  qvPointF GetSeenSize() const;
  void DrawBorder(qvDC& dc, bool force = false) override;
  std::uint32_t GetAnnotationFlags() const override { return 1; }

  // ---- qvObject (picture_attributes.cpp) ----
  const AttributeTable& GetAttributeTable() const override;
  void Init() override;
  void Save(qvRecordWriter& writer) override;
  bool Load(qvRecordReader& reader) override;
  bool CopyFrom(qvObject& source) override;

 protected:
  qvPicture(ObjectTypeConstants type, qvReportDoc* document);
  ~qvPicture() override;

  void DrawContent(qvDC& dc) override;
  // Turns and mirrors the picture as the matrix does; the rectangle stays.
  void SetShape(const qvMatrix& shape);
  // How a device is to enlarge the picture: see qvDC::SetInterpolationMode.
  virtual int ChooseInterpolation(int usual) const;
  void ConstrainRect(qvRectF& rect) const override;
  std::string_view GetAnnotationSubtype() const override { return "Stamp"; }
  bool KeysTellLook() const override { return !settings_.has_own_look; }
  bool StretchesAppearance() const override { return true; }
  qvRectF GetAppearanceRect() const override;

  HRESULT OnGetAttribute(const Attribute& attribute) override;
  bool KeepsValue(const Attribute& row, const AttributeValue& value) override;
  HRESULT OnBeforeSetAttribute(const Attribute& attribute, AttributeValue& value) override;
  HRESULT OnAttributeChanged(const Attribute& attribute) override;

 private:
  struct Rows;

  // Image and bitmap are each made from the other when they are missing.
  struct Pixels {
    qvRef<qvPDFImage> image;
    qvContentContextRef context;  // of an image of the content, with its resources
    const qvResourceMap* resources = nullptr;
    std::shared_ptr<const qvPictureBitmap> bitmap;
    std::int32_t encoded_as = NotEncoded;  // the compression that the image's data has
    // What the last device that stores images got, and in which compression.
    qvRef<qvPDFImage> stored;
    std::int32_t stored_as = NotEncoded;
    bool was_on_screen = false;
    std::shared_ptr<qvDrawnImage> on_screen;  // decoded for the next repaint
    std::shared_ptr<const qvOpaqueParts> opaque;
    std::shared_ptr<const Bytes> file;  // made for a host that asked for encoded data
  };
  // What only hosts set.
  struct Settings {
    qvString file_name;
    std::int32_t compression = DocumentDefault;
    std::int32_t automatic_compression = 0;
    std::int32_t downsample_resolution = 0;
    std::int32_t raster_operation = -1;
    bool gray_scale = false;
    bool black_and_white = false;
    bool swaps_red_and_blue = false;
    bool has_own_look = false;  // not that of the stamp that it came from
    Bytes file_data;            // until it is loaded
    qvRef<qvPDFObject> form;    // shown when there are no pixels
    bool is_content = false;    // the page came with it, whatever was done to its pixels since
    std::int32_t compression_of_file = 0;  // that a file brought along; nobody's choice
    PictureTurn turn;                      // by which the shape makes a file's image upright
    double pixel_height = 1;               // by width, as it is seen
  };
  enum MaskKind { SoftMask, ImageMask };

  const qvResourceMap& GetResources() const;
  const Limits& GetLimits() const;
  // Perhaps without its rows.
  const qvPictureBitmap& Describe() const;
  // With encoded data, or else with rows.
  qvPictureBitmap GetOwnBitmap() const;

  std::int32_t GetWantedCompression() const;
  qvRef<qvPDFImage> Encode(std::int32_t compression) const;
  qvPDFImage* GetStoredImage() const;
  HRESULT ApplyCompression();
  HRESULT LoadAndFit(ByteView file);
  // The first page becomes the picture's form, so it stays vectors and text.
  HRESULT LoadPostScript(ByteView file);
  void TellOfFile(std::string_view fault) const;
  HRESULT Edit();

  // What follows from an attribute's new value.
  HRESULT Apply(const Attribute& attribute);
  HRESULT Convert(bool (qvPictureBitmap::*conversion)());
  HRESULT ApplyBitsPerComponent();
  void ApplyTransparentIndex();
  HRESULT ApplyDownsampling();

  double GetAspectRatio() const;  // height by width, as it lies; 0 without pixels or form
  qvMatrix GetShape() const;
  qvMatrix GetSeenShape() const;  // without the camera's turn
  void TurnUpright(const PictureTurn& turn);
  // Contents and records tell how a photo lies, but not how much of that is the camera's turn.
  void FindTurnOfCamera();
  void ResetShape();
  bool IsUpright() const;
  double GetRotation() const;
  qvMatrix TurnedTo(double radians) const;

  qvRef<qvPicture> GetMaskPicture(MaskKind kind) const;
  void SetMaskPicture(MaskKind kind, qvPicture* mask);

  mutable Pixels pixels_;
  Settings settings_;
  // Where the unit square lay when the rectangle was the second.
  qvMatrix to_page_;
  qvRectF placed_in_;
  // The masks as hosts got them. What is done to one of them is done to the picture it masks.
  mutable qvRef<qvPicture> masks_[2];
  qvWeak<qvPicture> masked_;
};
