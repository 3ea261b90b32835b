// The size and layout of a page, or of the pages that a document makes: all lengths in twips
// (1/1440 inch). A plain value that pages, documents and views copy.
#pragma once

#include <cstdint>
#include <optional>
#include <string>

#include "platform/geometry.h"

class qvPageFormat {
 public:
  // Upwards, as PDF counts: bottom lies below top.
  struct Box {
    std::int32_t left = 0;
    std::int32_t bottom = 0;
    std::int32_t right = 0;
    std::int32_t top = 0;
    friend bool operator==(const Box&, const Box&) = default;
  };

  // The paper of the user's country.
  qvPageFormat();

  std::int32_t Width = 0;  // before the rotation
  std::int32_t Length = 0;
  qvPoint Origin;              // lower left corner of the media box
  std::optional<Box> CropBox;  // what is shown, when that is not all
  std::int32_t PaperSize = 0;  // 1 Letter, 9 A4 and so on, as printers count; 0 = none
  std::int16_t PaperBin = 0;   // "OutputBin" in files
  std::string MediaType;       // name of the paper
  std::int32_t Rotation = 0;   // 0, 90, 180 or 270 degrees
  float FitScale = 1;          // see ComputeFitScale

  // The boxes of a PDF page: two opposite corners in points, in any order. The media box also
  // decides the paper size, when it is that of a known paper.
  void SetMediaBox(double x1, double y1, double x2, double y2);
  void SetCropBox(double x1, double y1, double x2, double y2);

  // Whether the known paper lies on its side. Setting turns the whole format.
  bool IsLandscape() const { return landscape_; }
  void SetLandscape(bool landscape);

  // 0, 90, 180 or 270 for any angle; cut towards 0 between them.
  static int NormalizeRotation(int angle);
  // By an odd number of quarters: what is shown is Length wide and Width long.
  bool IsQuarterTurn() const { return Rotation == 90 || Rotation == 270 || Rotation == -90; }
  std::int32_t GetDisplayedWidth() const { return IsQuarterTurn() ? Length : Width; }
  std::int32_t GetDisplayedLength() const { return IsQuarterTurn() ? Width : Length; }

  // ---- What is seen of the page: all that works on its look asks here ----
  Box GetPaper() const { return {Origin.x, Origin.y, Origin.x + Width, Origin.y + Length}; }
  Box GetShownBox() const { return CropBox.value_or(GetPaper()); }
  // Width and length, turned and without what is cropped away.
  qvPoint GetShownSize() const;
  bool IsShownWide() const { return GetShownSize().x > GetShownSize().y; }
  // From user space, in twips, to below the upper left corner that is seen.
  qvMatrix GetMatrixToShown() const;
  // That corner stays where it is, and what is cropped away stays as wide.
  void SetShownSize(qvPoint size);
  // The same of the paper: of the part that is shown, those edges go along that lay on its edges.
  void SetMediaSize(std::int32_t width, std::int32_t length);

  static constexpr std::int32_t longest_docx_page = 22 * 1440;
  // Shrinks the format until it is shown no larger than this; FitScale tells by how much.
  void ComputeFitScale(std::int32_t most_width, std::int32_t most_length);
  // The rectangle that is shown and printed: the media box less what the crop box cuts off.
  qvRect GetCropAdjustedRect() const;

 private:
  void FindPaperSize();
  void SetPaper(const Box& paper);
  Box Resized(Box box, std::int32_t width, std::int32_t length) const;

  bool landscape_ = false;
};
