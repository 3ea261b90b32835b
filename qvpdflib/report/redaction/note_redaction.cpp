/*
 * Hunts through the numbered objects of every PDF source that the document or its pages draw on,
 * and rewrites the pictures whose embedded notes hold the wanted text. For each object the last
 * stream filter is looked at first, and only JPEG and JPEG 2000 data is opened. Notes that match
 * are cut out of the encoded file, which then goes back into the same picture object, so all
 * places that show it are served at once.
 */
#include "report/redaction/note_redaction.h"

#include <set>
#include <vector>

#include "pdf/document/document.h"
#include "pdf/document/pages/page_list.h"
#include "pdf/syntax/objects/resource.h"
#include "pdf/syntax/reading/source.h"
#include "report/document/report_doc.h"
#include "report/search/picture_words.h"

namespace {

// The last filter names the format of the picture itself: [/FlateDecode /DCTDecode] gives
// DCTDecode. A single value counts as its own last member, and an empty list gives an empty
// variant.
qvVariant LastOf(const qvVariant& value, qvPDFSource& source) {
  const qvVariant list = source.Resolve(value);
  const CVariantArray* const members = list.GetArray();
  if (!members) return list;
  return members->IsEmpty() ? qvVariant() : source.Resolve((*members)[members->GetCount() - 1]);
}

// True only when notes were taken out. An object that is already loaded is asked for its own body;
// others are read without being loaded.
bool CleanStream(qvPDFSource& source, std::uint32_t number, const qvWantedText& wanted) {
  const auto* const loaded = dynamic_cast<const qvPDFCoreObject*>(source.GetObject(number));
  qvPDFContent content;
  if (!loaded && !source.ReadContent(number, content)) return false;
  const qvPDFStreamBody* const body = loaded ? loaded->FindBody() : content.body.get();
  // A glance at the name saves decoding all other streams.
  const qvVariant filter = body ? LastOf(body->GetFilter(), source) : qvVariant();
  if (!filter.IsName("DCTDecode") && !filter.IsName("JPXDecode") && !filter.IsName("DCT"))
    return false;
  const std::optional<Bytes> file = qvReadPictureFile(*body);
  if (!file) return false;
  std::vector<PictureNote> notes = img_picture_notes(*file);
  // What stays in this list is what will be cut out, so notes that must never leave are dropped
  // from it together with those that don't match.
  std::erase_if(notes, [&](const PictureNote& note) {
    return note.leaving == PictureNote::Leaving::Never || !qvFindInNote(note, wanted);
  });
  if (notes.empty()) return false;
  const auto picture = source.Load<qvPDFResource>(number, "Image");
  if (!picture) return false;
  // Filter and parameters are both the last of their lists, so that they still belong together
  // once the earlier filters are gone.
  const qvVariant parameters = LastOf(body->GetDecodeParms(), source);
  picture->GetBody().SetEncodedData(img_without_notes(*file, notes), filter, parameters);
  return true;
}

}  // namespace

std::size_t qvRedactPictureNotes(qvReportDoc& document, const qvString& text) {
  const qvWantedText wanted(text);
  if (wanted.IsEmpty()) return 0;
  // A set, so that a source shared by many pages is walked and counted once.
  std::set<qvPDFSource*> sources{document.Pdf().GetSource()};
  const qvPDFPageList& pages = document.Pdf().GetPageList();
  for (std::size_t index = 0; index < pages.GetCount(); ++index)
    sources.insert(pages.GetSource(index));
  sources.erase(nullptr);
  std::size_t count = 0;
  for (qvPDFSource* const source : sources) {
    // Object 0 heads the list of free entries in a PDF and is never a picture.
    for (std::uint32_t number = 1; number < source->GetXref().GetXrefSize(); ++number) {
      if (source->GetXref().hasOffsetEntry(number) && CleanStream(*source, number, wanted)) ++count;
    }
  }
  return count;
}
