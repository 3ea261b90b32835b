/*
 * Keeps a page as the dictionary it was read with and moves parts out of it when they are needed:
 * the format on reading, the resources on first use, the annotations into an array of the page's
 * own. Writing goes the other way: changes of the format become keys again, and the resources are
 * written from the map once they have left the keys. Content prepared for a save stands beside the
 * page's own and takes its place in the written file, until it is dropped or taken over.
 */
#include "pdf/document/pages/page.h"

#include <algorithm>
#include <cmath>
#include <unordered_map>

#include "pdf/document/annotations/annot_ex.h"
#include "pdf/document/document.h"
#include "pdf/document/pages/core_page.h"
#include "pdf/document/pages/own_content.h"
#include "pdf/document/pages/unused_fonts.h"
#include "pdf/document/warnings.h"
#include "pdf/syntax/damaged_values.h"
#include "pdf/syntax/reading/source.h"
#include "pdf/syntax/writing/target.h"
#include "platform/rounding.h"
#include "platform/units.h"

qvPDFPage::qvPDFPage(qvPDFDocument& document)
    : document_(&document), format_(document.GetPageFormat()) {}

qvPDFPage::~qvPDFPage() = default;

void qvPDFPage::SetDocument(qvPDFDocument* document) {
  document_ = qvWeak<qvPDFDocument>(document);
}

// ---- Reading and writing ---------------------------------------------------------------

void qvPDFPage::Read(qvDictionary keys, qvPDFSource& source, std::uint32_t number) {
  source_ = qvWeak<qvPDFSource>(&source);
  source_number_ = number;
  keys_ = std::move(keys);
  has_resources_ = false;  // those of a page that could not be read before were none
  // Write puts out its own Type and Parent, so these would stand in the object twice.
  keys_.Remove("Type");
  keys_.Remove("Parent");
  keys_.Remove("Kids");  // some readers would take it for a node
  for (const char* box : {"MediaBox", "CropBox"})
    qvReportDamagedNumbers(source, number, keys_[box]);
  // ReadFormat looks into the keys and follows references through the source, so both must be set
  // by now. FitFormat then shrinks what it found.
  format_ = ReadFormat();
  FitFormat();
  if (keys_["Resources"].IsEmpty())
    source.GetOwner().SetParseErrorFlags(PDFDocumentWarning::NoResources);
}

bool qvPDFPage::Write(qvPDFTarget& target, std::uint32_t number, std::uint32_t parent) {
  // Must come before the keys are written, since it turns changes of the format into keys.
  KeepFormat();
  if (!source_) GetResourceMap();  // every new page has the entry
  StreamWrapper& stream = target.BeginObject(number, false);
  stream.WriteString("<<\n/Type /Page\n/Parent ");
  stream.WriteInt(parent);
  stream.WriteString(" 0 R\n");
  const bool has_other_annotations = HasOtherAnnotsInFile();
  if (prepared_ || has_other_annotations) {
    // The changes for this save go into a copy, so the page keeps its own content, thumbnail and
    // list of annotations.
    qvDictionary keys = keys_;
    if (prepared_) {
      keys.Set("Contents", prepared_->contents);
      keys.Remove("Thumb");  // it shows what the page was
    }
    if (has_other_annotations) keys.Set("Annots", ListWrittenAnnots());
    stream.WriteKeys(keys, source_.get());
  } else {
    stream.WriteKeys(keys_, source_.get());
  }
  // Once GetResourceMap has run, the entry is gone from the keys and has to be written from a map.
  // Until then it is still among the keys and was written with them.
  if (has_resources_) {
    stream.WriteString("/Resources ");
    if (!(prepared_ ? prepared_->resources : resources_).Write(stream)) return false;
    stream.WriteString("\n");
  }
  stream.WriteString(">>");
  target.EndObject();
  return !target.Failed();
}

void qvPDFPage::CopyFrom(qvPDFPage& other) {
  // The keys copied below may hold references, which can be followed in the same source only. The
  // number becomes 0 because the copy is not the object that stands there.
  source_ = other.source_;
  source_number_ = 0;
  has_resources_ = other.has_resources_;
  fit_scale_ = other.fit_scale_;
  format_ = other.format_;
  resources_ = other.resources_;
  keys_ = other.keys_;
  // The structure and the threads of the document know the original only.
  for (const char* key : {"Annots", "StructParents", "B"})
    keys_.Remove(key);
  TakePreparedContent(other);
}

qvPDFPage::AnnotCopies qvPDFPage::CopyAnnots(qvPDFPage& other,
                                             bool (*is_wanted)(const qvPDFAnnot&)) {
  // Links each original with its copy, windows included. The loop fills it, and the pass over the
  // replies looks the answered ones up in it.
  AnnotCopies copies;
  for (std::size_t i = 0; document_ && i < other.GetAnnotCount(); ++i) {
    qvPDFAnnot* const annotation = other.GetAnnot(i);
    // A popup is not copied by itself here; it comes along with the annotation that it belongs to,
    // further down.
    if (!annotation || annotation->Subtype == "Popup" || !is_wanted(*annotation)) continue;
    auto* const written = dynamic_cast<qvPDFAnnot*>(&annotation->GetAlternate());
    const qvRef<qvPDFAnnot> copy =
        written ? qvCopyAnnot(*written, document_->GetClassTable()) : nullptr;
    if (!copy) continue;
    copies.emplace(annotation, copy);
    AddAnnot(copy);
    qvPDFAnnot* const window = annotation->Popup.Get();
    const auto popup = window ? qvCopyAnnot(*window, document_->GetClassTable()) : nullptr;
    qvSetPopup(*copy, popup);
    if (!popup) continue;
    copies.emplace(window, popup);
    AddAnnot(popup);
  }
  // Replies answer the copies.
  for (const auto& [original, copy] : copies) {
    // This waits until the copies are all made, because a reply may stand in the list before the
    // annotation that it answers. Where the answered one was not copied, the link is left alone.
    auto* const reply = dynamic_cast<qvPDFAnnotEx*>(copy.get());
    const auto answered = reply ? copies.find(reply->comment->IRT.Get()) : copies.end();
    if (answered != copies.end()) reply->comment.Edit().IRT.Set(answered->second);
  }
  return copies;
}

// ---- Keys ------------------------------------------------------------------------------

qvVariant qvPDFPage::Resolve(std::string_view name) const {
  // Without a source the value comes back as it stands, even if it is a reference.
  const qvVariant& value = keys_[name];
  return source_ ? source_->Resolve(value) : value;
}

std::int32_t qvPDFPage::GetInteger(std::string_view name) const {
  return Resolve(name).ToInteger(-1);
}

// The value of a key, to be changed. One that several pages share becomes the page's own copy.
qvVariant& qvPDFPage::MakeOwn(std::string_view name) {
  qvVariant* own = keys_.Find(name);
  // A value that stands in the keys directly is handed out itself, so changes add up from call to
  // call. A reference or an object is replaced by its value first, and later calls then end here.
  if (own && !own->IsReference() && !own->GetObject()) return *own;
  qvVariant value = Resolve(name);
  if (auto* shared = dynamic_cast<qvPDFCoreObject*>(value.GetObject()))
    value = shared->GetContent();
  keys_.Set(name, std::move(value));
  return *keys_.Find(name);
}

void qvPDFPage::SetLocked(bool locked) {
  keys_.Remove("Locked");
  if (locked) keys_.Set("Locked", qvVariant::Integer(1));
}

// ---- Size ------------------------------------------------------------------------------

// Two opposite corners in ascending order; false when there is no box that has an area.
bool qvPDFPage::ReadBox(std::string_view name, std::array<double, 4>& corners) const {
  const qvVariant value = Resolve(name);
  const CVariantArray* array = value.GetArray();
  // Numbers after the fourth are ignored. When the answer is false, the corners may be partly
  // overwritten, so callers must not use them.
  if (!array || array->GetCount() < 4) return false;
  for (std::size_t i = 0; i < 4; ++i) {
    // A single corner may be a reference of its own, even in an array that stands in the page.
    const qvVariant corner = source_ ? source_->Resolve((*array)[i]) : (*array)[i];
    if (!corner.IsNumber()) return false;
    corners[i] = corner.ToDouble();
  }
  // Files may name the corners in either order: [612 792 0 0] becomes 0, 0, 612, 792.
  if (corners[0] > corners[2]) std::swap(corners[0], corners[2]);
  if (corners[1] > corners[3]) std::swap(corners[1], corners[3]);
  return corners[0] < corners[2] && corners[1] < corners[3];
}

// Starts from the format of the document and lays over it what the page says. The result has the
// size in the file, not yet shrunk, and KeepFormat relies on that when it compares.
qvPageFormat qvPDFPage::ReadFormat() const {
  qvPageFormat format;
  if (document_) format = document_->GetPageFormat();
  std::array<double, 4> box{};
  if (ReadBox("MediaBox", box)) {
    // A crop box that came with the document's format doesn't belong to this page's media box.
    format.CropBox.reset();
    format.SetMediaBox(box[0], box[1], box[2], box[3]);
  }
  if (ReadBox("CropBox", box)) {
    format.SetCropBox(box[0], box[1], box[2], box[3]);
    // The crop box is cut to the media box: where the page runs from 0 to 612 points across, a
    // crop from -10 to 700 ends up as 0 to 612. If nothing is left of it, the page has none.
    qvPageFormat::Box& crop = *format.CropBox;
    crop.left = std::max(crop.left, format.Origin.x);
    crop.bottom = std::max(crop.bottom, format.Origin.y);
    crop.right = std::min(crop.right, format.Origin.x + format.Width);
    crop.top = std::min(crop.top, format.Origin.y + format.Length);
    if (crop.left >= crop.right || crop.bottom >= crop.top) format.CropBox.reset();
  }
  if (keys_.Find("Rotate"))
    format.Rotation = qvPageFormat::NormalizeRotation(Resolve("Rotate").ToInteger());
  format.PaperBin = static_cast<std::int16_t>(Resolve("OutputBin").ToInteger());
  format.MediaType = Resolve("MediaType").Bytes();
  return format;
}

// Lengths are cut towards zero: 11907 twips at a scale of 0.5 become 5953. Width and length stay
// at 1 or more, so that a tiny page doesn't lose its area.
static qvPageFormat ScaledFormat(qvPageFormat format, float scale) {
  if (scale == 1) return format;
  const auto apply = [&](std::initializer_list<std::int32_t*> lengths) {
    for (std::int32_t* const length : lengths)
      *length = qvRounded(std::trunc(static_cast<float>(*length) * scale));
  };
  apply({&format.Width, &format.Length, &format.Origin.x, &format.Origin.y});
  if (auto& crop = format.CropBox) apply({&crop->left, &crop->bottom, &crop->right, &crop->top});
  format.Width = std::max(format.Width, 1);
  format.Length = std::max(format.Length, 1);
  return format;
}

void qvPDFPage::FitFormat() {
  // The scale is computed on a copy, from which nothing but FitScale is used. The page's own
  // format changes only if its document asks for the limit.
  qvPageFormat fitted = format_;
  fitted.ComputeFitScale(qvPageFormat::longest_docx_page, qvPageFormat::longest_docx_page);
  if (fitted.FitScale == 1 || !document_ || !document_->LimitPageSizeToDOCXMax()) return;
  fit_scale_ = fitted.FitScale;
  format_ = ScaledFormat(format_, fit_scale_);
}

qvPageFormat qvPDFPage::GetFormatInFile() const {
  // Lengths were cut once when the page was shrunk and are cut again here, so the result can be a
  // little off: 11907 twips at 0.5 became 5953 and come back as 11906.
  return ScaledFormat(format_, 1 / fit_scale_);
}

// What the program changed becomes keys; the rest stays as it was read.
void qvPDFPage::KeepFormat() {
  // The keys are read again and shrunk in the same way as on reading. An untouched page thus
  // compares equal despite the cut lengths, and its boxes keep their exact numbers.
  const qvPageFormat old = ScaledFormat(ReadFormat(), fit_scale_);
  const auto set_box = [&](std::string_view name, std::int32_t left, std::int32_t bottom,
                           std::int32_t right, std::int32_t top) {
    CVariantArray corners;
    // From twips of the shrunk page to points in the file: 5953 twips are 297.65 points, which at
    // a scale of 0.5 gives 595.3.
    for (const std::int32_t corner : {left, bottom, right, top})
      corners.Add(qvVariant::Double(corner / qvTwipsPerPoint / fit_scale_));
    keys_.Set(name, qvVariant::Array(std::move(corners)));
  };
  const bool is_same =
      old.Width == format_.Width && old.Length == format_.Length && old.Origin == format_.Origin;
  // A page without the key gets one even if its size equals the document's, because the file has
  // to state it.
  if (!is_same || keys_["MediaBox"].IsEmpty()) {
    set_box("MediaBox", format_.Origin.x, format_.Origin.y, format_.Origin.x + format_.Width,
            format_.Origin.y + format_.Length);
  }
  if (old.CropBox != format_.CropBox) {
    if (const auto& crop = format_.CropBox)
      set_box("CropBox", crop->left, crop->bottom, crop->right, crop->top);
    else
      keys_.Remove("CropBox");
  }
  if (old.Rotation != format_.Rotation) keys_.Set("Rotate", qvVariant::Integer(format_.Rotation));
  if (old.PaperBin != format_.PaperBin)
    keys_.Set("OutputBin", qvVariant::Integer(format_.PaperBin));
  if (old.MediaType != format_.MediaType)
    keys_.Set("MediaType", qvVariant::Name(format_.MediaType));
}

qvPDFPage::Size qvPDFPage::GetShownSize() const {
  const qvPageFormat::Box shown = format_.GetShownBox();
  Size size{(shown.right - shown.left) / qvTwipsPerPoint,
            (shown.top - shown.bottom) / qvTwipsPerPoint};

  // The format counts in twips. Where the file says the same more exactly, its numbers count.
  std::array<double, 4> media{};
  std::array<double, 4> box{};
  if (ReadBox("MediaBox", media)) {
    if (format_.CropBox && ReadBox("CropBox", box)) {
      // Cut to the media box as in ReadFormat, so that both sizes describe the same area.
      box = {std::max(box[0], media[0]), std::max(box[1], media[1]), std::min(box[2], media[2]),
             std::min(box[3], media[3])};
    } else {
      box = media;
    }
    const Size exact{(box[2] - box[0]) * fit_scale_, (box[3] - box[1]) * fit_scale_};
    constexpr double twip = 0.05;
    // Within two twips, 0.1 points, the difference is taken for rounding: 595.28 in the file wins
    // over 595.3 from the format. If the program has set the width to 612, the gap is far larger
    // and the format's number stays.
    if (std::fabs(exact.width - size.width) <= 2 * twip) size.width = exact.width;
    if (std::fabs(exact.height - size.height) <= 2 * twip) size.height = exact.height;
  }
  // Both sizes were measured on the unturned page until here, so the sides change places last.
  if (format_.IsQuarterTurn()) std::swap(size.width, size.height);
  return size;
}

double qvPDFPage::GetUserUnit() const {
  const double unit = Resolve("UserUnit").ToDouble();
  constexpr double largest = 75'000;
  // Zero, negative numbers and those above the largest count as 1, so callers can multiply and
  // divide by the result.
  return unit > 0 && unit <= largest ? unit : 1;
}

// ---- Content ---------------------------------------------------------------------------

// The content streams as references and objects, in their order.
CVariantArray qvPDFPage::GetContentList() const {
  const qvVariant& contents = keys_["Contents"];
  if (contents.IsEmpty()) return {};
  const qvVariant value = Resolve("Contents");
  if (const CVariantArray* array = value.GetArray()) return *array;
  // A single stream is returned as it stands in the keys, not resolved, so that lists built from
  // this one still refer to the object in the file.
  return {contents};
}

Bytes qvPDFPage::GetContent() {
  return JoinStreams(GetContentList()).content;
}

bool qvPDFPage::IsContentReadable() {
  // Made before the streams are read, so that it covers the reads of the join. A page without
  // content counts as readable.
  const qvLostReads lost(GetSource());
  const Joined joined = JoinStreams(GetContentList());
  return !lost && joined.before.IsEmpty() && joined.behind.IsEmpty();
}

namespace {

// The streams of one content, decoded. A file may list one very often, which is then read once.
class ContentStreams {
 public:
  // Uses are counted up front, so that Read knows which streams will come again and keeps those
  // alone in memory.
  ContentStreams(qvPDFSource* source, const CVariantArray& streams) : source_(source) {
    for (const qvVariant& item : streams) {
      if (item.IsReference()) ++uses_[item.GetNumber()];
    }
  }

  struct Stream {
    std::shared_ptr<Bytes> data;  // null when it can't be decoded
    bool is_there = false;
  };
  Stream Read(const qvVariant& item) {
    // A stream used once is not stored, which leaves the caller as the sole holder of its bytes.
    // JoinStreams depends on this to move them.
    if (!item.IsReference() || uses_[item.GetNumber()] == 1) return Decode(item);
    const auto [known, is_new] = repeated_.try_emplace(item.GetNumber());
    // A failure is stored as well, so a broken stream that is listed often is decoded just once.
    if (is_new) known->second = Decode(item);
    return known->second;
  }

 private:
  Stream Decode(const qvVariant& item) const {
    auto* const object = dynamic_cast<qvPDFCoreObject*>(
        item.IsReference() && source_ ? source_->GetObject(item.GetNumber()) : item.GetObject());
    // Owns the body that ReadContent delivers. It has to live as long as the pointer below, which
    // may point into it.
    qvPDFContent read;
    const qvPDFStreamBody* body = object ? object->FindBody() : nullptr;
    if (!object && item.IsReference() && source_ && source_->ReadContent(item.GetNumber(), read))
      body = read.body.get();
    std::optional<Bytes> data = body ? body->GetData() : std::nullopt;
    // The flag tells a stream that can't be decoded, which must be kept, from an entry that has no
    // stream at all.
    return {data ? std::make_shared<Bytes>(std::move(*data)) : nullptr, body != nullptr};
  }

  qvPDFSource* source_;
  std::unordered_map<std::uint32_t, std::size_t> uses_;
  std::unordered_map<std::uint32_t, Stream> repeated_;
};

}  // namespace

// For the streams bad, good, bad, good the content is the two good ones with a line end between,
// the first bad one goes to before and the second to behind. Streams that are there are thus kept
// even if they can't be decoded.
qvPDFPage::Joined qvPDFPage::JoinStreams(const CVariantArray& streams) {
  Joined joined;
  Bytes& content = joined.content;
  ContentStreams all(source_.get(), streams);
  bool is_full = false;
  for (const qvVariant& item : streams) {
    if (is_full) {
      joined.behind.Add(item);
      continue;
    }
    const auto [data, is_there] = all.Read(item);
    if (!data) {
      if (is_there) (content.empty() ? joined.before : joined.behind).Add(item);
      if (source_)
        source_->ReportError(item.GetNumber(), "Page", "Contents", -2, "Unreadable page content");
      continue;
    }
    // Guards against a small file that lists a large stream very often. The first bytes are taken
    // whatever their size; as soon as the sum passes the limit, this stream and those after it go
    // to behind undecoded.
    is_full = !content.empty() && source_ &&
              !source_->GetOwner().GetLimits().Allows(content.size() + data->size());
    if (is_full) {
      joined.behind.Add(item);
      continue;
    }
    // With one holder the bytes are moved instead of copied. A repeated stream has a second holder
    // in the map, and moving it would leave the next use empty.
    if (content.empty() && data.use_count() == 1) {
      content = std::move(*data);
      continue;
    }
    // Without the line end, "0 0 m" followed by "5 w" would run together as "m5".
    if (!content.empty()) content.push_back('\n');
    content.insert(content.end(), data->begin(), data->end());
  }
  return joined;
}

qvVariant qvPDFPage::MakeStream(Bytes data) const {
  auto stream = qvMakeRef<qvPDFCoreObject>();
  // Without a document there are no save settings to ask, and the flag is true.
  stream->GetBody().SetData(std::move(data),
                            !document_ || document_->GetSaveSettings().compresses_content);
  return qvVariant::Object(std::move(stream));
}

// A prepared content is not touched by this and is still the one that Write puts out.
void qvPDFPage::SetContent(Bytes content) {
  keys_.Set("Contents", MakeStream(std::move(content)));
}

// Changes nothing in the page, so it serves AddContent, which stores the list, and PrepareAround,
// which only prepares it. An empty part adds no stream.
qvVariant qvPDFPage::ContentWith(Bytes before, Bytes after) const {
  CVariantArray streams = GetContentList();
  if (!before.empty()) streams.InsertAt(0, MakeStream(std::move(before)));
  if (!after.empty()) streams.Add(MakeStream(std::move(after)));
  return qvVariant::Array(std::move(streams));
}

void qvPDFPage::AddContent(Bytes before, Bytes after) {
  keys_.Set("Contents", ContentWith(std::move(before), std::move(after)));
}

void qvPDFPage::PrepareInstead(Bytes content, qvResourceMap resources) {
  // A copy, since unused entries are removed from it below and the page must keep its own. The
  // call also moves the resources out of the keys, without which Write would not put out the
  // prepared ones.
  qvResourceMap old_resources = GetResourceMap();
  Joined old = JoinStreams(GetContentList());
  qvResourceList lost;
  // Nobody knows what a stream calls that can't be decoded.
  if (old.before.IsEmpty() && old.behind.IsEmpty()) {
    // Appearances without resources of their own use those of the page, so what they call must
    // stay too.
    const Bytes callers = qvJoinCallers(*this, content);
    qvRemoveUnusedResources(callers, resources, &lost);
    qvRemoveUnusedFonts(callers, resources);
  }
  // So far the list has whatever the new content doesn't call. With F1, F2 and F3, where the old
  // content calls F1 and F2 and the new one F1, it holds F2 and F3; the old content never called
  // F3, which leaves F2 as lost.
  if (!lost.empty()) {
    qvResourceList never_called;
    qvRemoveUnusedResources(old.content, old_resources, &never_called);
    std::erase_if(lost,
                  [&](const auto& one) { return std::ranges::count(never_called, one) != 0; });
  }
  // The new stream takes the place of those that were read, between the unread ones before and
  // behind it, which keeps their order.
  CVariantArray& streams = old.before;
  streams.Add(MakeStream(std::move(content)));
  for (const qvVariant& unread : old.behind)
    streams.Add(unread);
  prepared_ =
      std::make_shared<Prepared>(streams.GetCount() == 1 ? streams[0] : qvVariant::Array(streams),
                                 std::move(resources), std::move(lost));
}

void qvPDFPage::PrepareAround(Bytes before, Bytes after, qvResourceMap resources) {
  // Called for its effect: Write puts out prepared resources only after the page's own have moved
  // from the keys to the map. Nothing is lost here, as the old streams still run.
  GetResourceMap();
  prepared_ = std::make_shared<Prepared>(ContentWith(std::move(before), std::move(after)),
                                         std::move(resources));
}

Bytes qvPDFPage::GetPreparedContent() {
  if (!prepared_) return GetContent();
  // PrepareInstead stores a lone stream without an array, so it is wrapped in one for the join.
  return JoinStreams(prepared_->contents.GetArray() ? *prepared_->contents.GetArray()
                                                    : CVariantArray{prepared_->contents})
      .content;
}

void qvPDFPage::TakePreparedContent(const qvPDFPage& page) {
  // Holds the prepared state while it is being taken over, as the page passed in may be this one,
  // which drops its own at the end.
  const std::shared_ptr<const Prepared> prepared = page.prepared_;
  if (!prepared) return;
  keys_.Set("Contents", prepared->contents);
  GetResourceMap() = prepared->resources;
  prepared_ = nullptr;
}

// ---- Resources -------------------------------------------------------------------------

qvResourceMap& qvPDFPage::GetResourceMap() {
  // Only the first call moves the entry. From then on the map is what counts, and Write takes the
  // resources from there.
  if (!std::exchange(has_resources_, true)) {
    qvVariant resources = keys_.Take("Resources");
    // One that stands in a node above was made an object for all its pages.
    if (auto* shared = dynamic_cast<qvPDFCoreObject*>(resources.GetObject()))
      resources = shared->GetContent();
    resources_.SetValue(std::move(resources), source_.get());
  }
  return resources_;
}

// ---- Annotations -----------------------------------------------------------------------

std::size_t qvPDFPage::GetAnnotCount() {
  if (keys_["Annots"].IsEmpty()) return 0;
  if (keys_["Annots"].IsReference()) {
    // If the list can't be read just now, MakeOwn would put the failed result in place of the
    // reference, and the annotations would be gone for good.
    const qvLostReads lost(GetSource());
    Resolve("Annots");
    if (lost) return 0;  // the next who asks may get them
  }
  const CVariantArray* annotations = MakeOwn("Annots").GetArray();
  return annotations ? annotations->GetCount() : 0;
}

qvPDFAnnot* qvPDFPage::GetAnnot(std::size_t index) {
  if (index >= GetAnnotCount()) return nullptr;
  // The count above has made sure that the key is there and holds an array.
  return qvLoadAnnot((*keys_.Find("Annots")->GetArray())[index], source_.get());
}

void qvPDFPage::AddAnnot(qvRef<qvPDFAnnot> annotation) {
  qvVariant& annotations = MakeOwn("Annots");
  if (!annotations.GetArray()) annotations = qvVariant::Array({});
  annotations.GetArray()->Add(qvVariant::Object(std::move(annotation)));
}

void qvPDFPage::RemoveAnnot(std::size_t index) {
  // An index past the end is ignored. Those behind the removed one move down by one, so a loop
  // that removes several should run backwards.
  if (index < GetAnnotCount()) keys_.Find("Annots")->GetArray()->RemoveAt(index);
}

bool qvPDFPage::HasOtherAnnotsInFile() {
  if (!document_) return false;
  const qvPDFAlternates& alternates = document_->GetSaveSettings().alternates;
  // When the save neither adds nor leaves out anything, Write keeps the entry as it was read, and
  // no annotation has to be loaded.
  return !alternates.GetAdded(*this).empty() || (alternates.LeavesOut() && GetAnnotCount() > 0);
}

qvVariant qvPDFPage::ListWrittenAnnots() {
  static const qvPDFAlternates none;
  const qvPDFAlternates& alternates = document_ ? document_->GetSaveSettings().alternates : none;
  CVariantArray written;
  for (std::size_t i = 0; i < GetAnnotCount(); ++i) {
    // The annotation is loaded for the question only; what goes into the list is the entry itself,
    // so a reference stays one.
    if (!alternates.LeavesOut(GetAnnot(i))) written.Add((*keys_.Find("Annots")->GetArray())[i]);
  }
  for (const qvRef<qvPDFCoreObject>& annotation : alternates.GetAdded(*this)) {
    if (!alternates.LeavesOut(annotation.get())) written.Add(qvVariant::Object(annotation));
  }
  return qvVariant::Array(std::move(written));
}

qvPDFCorePage& qvPDFPage::GetCorePage() {
  // One object serves the page for its whole life, so a reference from an earlier call sees the
  // lists change with the next.
  if (!core_page_) core_page_ = qvMakeRef<qvPDFCorePage>();
  core_page_->RebuildResourceLists(*this);
  return *core_page_;
}
