// What makes a picture smaller: fewer colours, or fewer pixels. Each answers false, and leaves the
// picture as it is, when that has no pixels of the kind that it needs. Masks go on acting.
#pragma once

#include "report/objects/pictures/picture.h"

class qvPictureHelper {
 public:
  explicit qvPictureHelper(qvPicture& picture) : picture_(picture) {}
  virtual ~qvPictureHelper() = default;

  virtual bool Convert() { return true; }
  bool SwapRedBlue();

 protected:
  qvPicture& picture_;
};

class qvPictureHelperConvert256 final : public qvPictureHelper {
 public:
  using qvPictureHelper::qvPictureHelper;

  // Its own colours where it has no more than 256, else the most frequent ones.
  bool Convert() override;
  // Inks become 255 mixtures of inks, all else 16 colours with dithering.
  bool ReduceWithQuantizer();

 private:
  bool QuantizeInks(qvPictureBitmap bitmap);
};

class qvPictureHelperDownsample final : public qvPictureHelper {
 public:
  qvPictureHelperDownsample(qvPicture& picture, int dots_per_inch)
      : qvPictureHelper(picture), resolution_(dots_per_inch) {}

  // Also true for a picture that stays as it is: one that is coarse enough, has two colours only,
  // or would take more room in a file.
  bool Convert() override;

 private:
  int resolution_;
};
