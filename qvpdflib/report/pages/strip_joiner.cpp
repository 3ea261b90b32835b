/*
 * Gathers neighbouring pictures that are shown alike into a series, and merges those in rounds
 * until a round joins nothing. Add lengthens the series or ends it, and EndSeries enters the
 * result in joins. It has to be called once more after the last object, or the last series stays
 * unjoined.
 */
#include "report/pages/strip_joiner.h"

#include "colorspace/images/sample_source.h"
#include "report/objects/pictures/picture.h"

namespace {

// Pictures with a filter keep their data as it is.
qvPicture* AsStrip(qvPDFObject& object) {
  if (object.GetType() != qvObjectTypePicture || object.GetFill().brush) return nullptr;
  auto& picture = static_cast<qvPicture&>(object);
  return picture.GetImage() && qvLastFilterId(*picture.GetImage()) == 0 ? &picture : nullptr;
}

bool AreShownAlike(const qvPDFObject& a, const qvPDFObject& b) {
  return a.GetClip() == b.GetClip() && a.GetTransparency() == b.GetTransparency() &&
         a.GetLayer() == b.GetLayer();
}

}  // namespace

void qvStripJoiner::Add(qvPDFObject& object) {
  qvPicture* const strip = AsStrip(object);
  // Comparing with the latest strip is enough, since that one was compared with its own
  // predecessor.
  if (!series_.empty() && (!strip || !AreShownAlike(*series_.back().front(), *strip))) EndSeries();
  if (strip) series_.push_back({strip});
}

void qvStripJoiner::EndSeries() {
  // Five strips that all fit together shrink to three entries, then two, then one.
  while (series_.size() > 1 && JoinPairs()) {
  }
  for (const Strips& strips : series_) {
    if (strips.size() == 1) continue;
    strips.front()->SetModified(false);
    for (const qvPicture* const strip : strips)
      joins.emplace(strip, qvRef<qvPDFObject>(strips.front()));
  }
  series_.clear();
}

// Pair by pair: thousands of single rows, added one by one, would be copied thousands of times.
bool qvStripJoiner::JoinPairs() {
  std::vector<Strips> joined;
  for (std::size_t i = 0; i < series_.size(); ++i) {
    joined.push_back(std::move(series_[i]));
    // A neighbour that was taken in is skipped; one that wasn't starts the next pair.
    if (i + 1 < series_.size() && Join(joined.back(), series_[i + 1])) ++i;
  }
  const bool has_joined = joined.size() < series_.size();
  series_ = std::move(joined);
  return has_joined;
}

bool qvStripJoiner::Join(Strips& strips, const Strips& next) {
  qvPicture& picture = *strips.front();
  if (!limits_.Allows(copied_) || !picture.MergeStrip(*next.front())) return false;
  // The pixels are in the first picture now. The emptied strip stays in the list, because
  // EndSeries still needs it as a key.
  next.front()->SetImage(nullptr);
  copied_ += picture.GetBitmap().rows->size();
  strips.insert(strips.end(), next.begin(), next.end());
  return true;
}
