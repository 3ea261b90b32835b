// What the devices of exporters share: they know which pictures and resources stand in the
// package already, so that each is written once, and write pictures as files.
#pragma once

#include <array>
#include <cstdint>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <tuple>
#include <utility>

#include "dc/drawing/image.h"
#include "pdf/syntax/objects/external_resource.h"

class qvIOBasic;

// Tells a picture of a file by its origin and by what devices may change of its look.
class qvPictureKey {
 public:
  qvPictureKey() = default;
  explicit qvPictureKey(const qvDrawnImage& image)
      : file_(image.origin.file),
        place_(image.origin.number, image.mask != nullptr, image.matte.value_or(qvNoColor)) {}

 private:
  template <class Made>
  friend class qvMadeOfPictures;

  qvWeak<qvPDFSource> file_;
  std::tuple<std::uint32_t, bool, COLORREF> place_;
};

// What was made of pictures. One that comes again needs not even be read.
template <class Made>
class qvMadeOfPictures {
 public:
  // Null for a new picture, and for one whose origin is unknown.
  const Made* Find(const qvPictureKey& key) const {
    const qvPDFSource* const file = key.file_.get();
    const auto known = file ? made_.find(key.place_) : made_.end();
    return known != made_.end() && known->second.first.get() == file ? &known->second.second
                                                                     : nullptr;
  }
  void Add(const qvPictureKey& key, Made made) {
    if (std::get<0>(key.place_) != 0)
      made_.insert_or_assign(key.place_, std::pair(key.file_, std::move(made)));
  }
  void Clear() { made_.clear(); }

 private:
  std::map<std::tuple<std::uint32_t, bool, COLORREF>, std::pair<qvWeak<qvPDFSource>, Made>> made_;
};

// A device has one of these for the time of its export.
class qvExportServices {
 public:
  // ---- Pictures ----
  // The name of the file that shows an equal picture; null when there is none yet. Then the
  // device writes one, and says which.
  const std::string* LookupImageCache(const qvDrawnImage& image);
  // The same for a picture that is too large to be read for this: only its origin is asked.
  const std::string* LookupOrigin(const qvDrawnImage& image);
  // Of the picture that was looked up last and not found.
  void AddImageName(std::string name);

  // ---- Resources ----
  // Does the package have something under the name, or under another one something equal? That
  // name then takes the place of the first. The name may be empty.
  bool FindSharedResource(std::u16string& name, const zwExternalResource& resource) const;
  // Takes the place of what had the name.
  void AddSharedResource(std::shared_ptr<const zwExternalResource> resource, std::u16string name);

 private:
  using ImageKey = std::array<std::uint8_t, 32>;  // a digest of all that is seen

  qvMadeOfPictures<std::string> names_by_origin_;
  std::map<ImageKey, std::string> image_names_;
  qvPictureKey pending_origin_;
  ImageKey pending_key_{};
  bool has_pending_key_ = false;
  std::map<std::u16string, std::shared_ptr<const zwExternalResource>> resources_;
};

// ---- Pictures as files ---------------------------------------------------------
// Stencils are painted with the ink. Who wants hexadecimal text switches the stream's filter on.
// False when the picture can't be read, or the stream fails.

// As few bits as the picture needs, with its opacity.
bool qvWriteBitmapToPng(qvIOBasic& stream, const qvDrawnImage& image, COLORREF ink = 0);
// A JPEG file; data that is one already goes as it is. Opacity is lost.
bool qvWriteBitmap24ToStream(qvIOBasic& stream, const qvDrawnImage& image, int quality = 75);
// Without opacity, as the next two.
bool qvWriteBmpFile(qvIOBasic& stream, const qvDrawnImage& image, COLORREF ink = 0);
// The same without the file header, as clipboards and metafiles have it.
bool qvWriteBitmapInfo(qvIOBasic& stream, const qvDrawnImage& image, COLORREF ink = 0);
// Of more than 256 colours the most frequent ones stay.
bool qvWriteBitmapAsGif(qvIOBasic& stream, const qvDrawnImage& image, COLORREF ink = 0);

// One line of a text, counted from 0; empty beyond the last one.
std::u16string_view qvGetTextLine(std::u16string_view text, std::size_t index);
