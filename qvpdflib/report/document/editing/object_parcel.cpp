/*
 * Turns objects into a string and back, so that they can be put on another page or into another
 * document. A parcel has the record of each object, then a small PDF page with what the records
 * lack, then an entry for each object that says what to take from that page, and finally the
 * layers. Packing chooses for each object between its record, its drawing and its annotation;
 * unpacking reads the parts in the same order and completes each recorded object. The order of
 * objects ties it all together: entries, resource names and drawn ranges follow it. If a part of
 * the parcel can't be read, no objects come back.
 */
#include "report/document/editing/object_parcel.h"

#include <algorithm>
#include <map>
#include <unordered_set>

#include "colorspace/images/image.h"
#include "fonts/font.h"
#include "fonts/rich_text/rich_text_names.h"
#include "pdf/document/annotations/annot_ex.h"
#include "pdf/document/navigation/hyperlink.h"
#include "report/content/reading/page_content.h"
#include "report/content/writing/editable_content.h"
#include "report/document/files/document_file.h"
#include "report/document/hand_over.h"
#include "report/document/navigation/hyperlinks.h"
#include "report/document/navigation/link_target.h"
#include "report/document/report_doc.h"
#include "report/fields/widgets/widget.h"
#include "report/layers/document_layers.h"
#include "report/model/factory.h"
#include "report/model/records/record_bundle.h"
#include "report/objects/actions/action.h"
#include "report/objects/annotations/annotation_source.h"
#include "report/objects/containers/group.h"
#include "report/objects/containers/packed_resource.h"
#include "report/objects/pictures/picture.h"
#include "report/pages/linked_characters.h"
#include "report/text/layout/format_text.h"
#include "report/text/object/text.h"

namespace object_parcel {
namespace {

using Objects = qvReportPage::Objects;
using Annotations = std::vector<qvRef<qvPDFAnnot>>;

// What is taken of the object that is read from the drawing of another one.
enum class Use : std::uint32_t {
  // The record stands, and the drawing only tells how transparent the object is.
  Transparency,
  AllOfSameType,  // a barcode must not become a polygon
  All,            // a group may come back as a form
};

// Where the file has more of an object than its record.
struct Entry {
  // No list of annotations is that long, so FindAnnotation() answers null for it by its usual test
  // of the range.
  static constexpr std::uint32_t none = 0xFFFFFFFF;

  // Empty when the object wasn't drawn; TakeDrawn() then finds nothing.
  qvPDFObject::SourceRange drawn;  // in the content
  Use use = Use::Transparency;
  std::uint32_t annotation = none;  // in the page's list
  // Of the page that the object was taken from. FindMove() joins it with the inverse of the new
  // page's matrix.
  qvMatrix to_twips;                // from the places that the annotation gives
  std::int32_t turn_of_page = 0;    // of a widget, in degrees
  std::uint32_t has_image = 0;      // 1: a picture has it, among the resources
};

// The object's place in the parcel is part of the name, so that packing and unpacking find the
// same resource without a table. The fourth object has "Image3", and its fonts are "Own3",
// "Own3Face0" and so on.
std::string NameOfImage(std::size_t object) {
  return std::string("Image").append(std::to_string(object));
}

std::string NameOfFont(std::size_t object) {
  return std::string("Own").append(std::to_string(object));
}

std::string NameOfFont(std::size_t object, std::size_t face) {
  return NameOfFont(object).append("Face").append(std::to_string(face));
}

// Writing and reading both start from here. They have to share the matrix, or else the drawn
// objects would come back elsewhere or in another size.
qvEditableContent::Source SourceOfPack(const qvContentContextRef& context, ByteView content) {
  qvContentState start;
  start.ctm = qvPageToTwips(*context->GetPage());
  return {context, content, context->GetResources(), start};
}

// ---- Packing ----

// The form has all that there is to say of a widget, but for pictures that others drew.
bool CameFromAnnotation(const qvPDFObject& object) {
  if (const auto* const widget = dynamic_cast<const qvFieldWidget*>(&object))
    return widget->HasOthersPictures();
  // An annotation that was made here and not read from a file has a source that is new. Its record
  // is used.
  const qvAnnotationSource* const source = object.GetAnnotationSource();
  return source && !source->IsNew();
}

// The drawing is better than the record where that says nothing which a content couldn't.
Use ChooseUse(const qvPDFObject& object) {
  // Only annotations that didn't come from a file get here, as FillPack() has dealt with the
  // others. They keep their records.
  if (object.IsAnnotation()) return Use::Transparency;
  // Text with glyphs and without a box comes back from its drawing, provided that this is read as
  // text again. Other text keeps its record, and FillPack() adds its fonts.
  if (const auto* const text = dynamic_cast<const qvText*>(&object))
    return text->HasGlyphs() && !text->HasBox() ? Use::AllOfSameType : Use::Transparency;
  if (object.GetType() == qvObjectTypeGroup) return Use::All;
  // Copies of what came from a content have left that, and may be copied again.
  const bool is_of_content = object.GetSourceRange().end != 0 || object.GetTransparency() ||
                             object.GetFillColor() || object.GetStrokeColor() ||
                             object.GetPen().GetDashPhase() != 0;
  // What holds text keeps its record even if it came from a content.
  return is_of_content && !object.HasValidText() ? Use::AllOfSameType : Use::Transparency;
}

// Whatever leads to other parts of its document would take all of that along.
qvRef<qvPDFAnnot> CopyAlone(qvPDFAnnot& annotation, const qvPDFClassTable& classes) {
  const qvRef<qvPDFAnnot> copy = qvCopyAnnot(annotation, classes);
  if (!copy) return nullptr;
  for (const char* const key : {"A", "AA", "Dest", "IRT", "OC", "PA", "Parent"})
    copy->Remove(key);
  return copy;
}

// The entry gets the number of annotations before the thread is added. With two in the pack
// already, a comment with two replies gets 2 and its replies stand at 3 and 4, where TakeReplies()
// looks for them. If nothing can be written, the entry keeps none and the record is used.
void PackAnnotation(qvPDFObject& object, qvPDFPage& pack, Entry& entry) {
  const qvReportDoc& document = *object.GetDocument();
  const qvRef<qvPDFAnnot> own = object.WriteToPDFAnnotation();
  if (!own) return;
  const auto copy = [&](qvPDFAnnot& one) { return CopyAlone(one, document.GetClasses()); };
  const qvAnnotationSource* const source = object.GetAnnotationSource();
  const auto thread = qvCopyThread(*own, source ? source->replies : Annotations(), copy);
  if (thread.empty()) return;
  entry.annotation = static_cast<std::uint32_t>(pack.GetAnnotCount());
  entry.to_twips = document.GetPageMatrix(object.GetPage());
  for (const qvRef<qvPDFAnnot>& annotation : thread)
    pack.AddAnnot(annotation);
}

// The links that the file has laid over some of the words. One on all of them is a value that any
// copy has.
void TellLinks(const qvPDFObject& original, qvReportPage& page, qvPDFObject& copy) {
  // Nothing to do where one link covers the whole text, or where the object already carries links
  // of its own, which would be overwritten.
  if (!original.HasValidText() || !qvHasLinkOfFile(original) ||
      !qvFindHyperLink(original).IsEmpty() || original.IsLinkSet() ||
      original.HasLinkedCharacters()) {
    return;
  }
  const qvLinkedCharacters::Text text(original);
  const qvRectF box = original.GetCoveredRect();
  // Goes through a copy of the list, which also holds the objects while the loop runs.
  for (const qvRef<qvPDFObject>& object : qvReportPage::Objects(page.PeekObjects())) {
    auto* const link = dynamic_cast<qvPDFHyperLink*>(object->GetSourceAnnotation().get());
    const qvString target = link ? qvGetLinkPlace(*link) : qvString();
    if (target.IsEmpty()) continue;
    // Once set, this stays set, as other links may have led to a page before.
    page.GetDocument()->topDocument().File().has_page_links |= qvFindLinkedPage(target).has_value();
    page.WhereShown(*object, [&] {
      for (const qvRectF& area : qvGetLinkAreas(*object)) {
        if (area.Intersected(box).IsEmpty()) continue;
        for (const auto& line : text.FindIn(area)) {
          const auto [first, last] = line.characters->GetRange();
          // The attribute holds a number, so the target is registered as a name and its number is
          // given to the characters from first to last.
          copy.GetFormattedText()->SetAttribute(static_cast<int>(first), static_cast<int>(last),
                                                TextAttribute::Name,
                                                qvRegisterFontName(target.ToWide()));
        }
      }
    });
  }
}

// What the record says of single characters.
void CopyLinks(const FString& from, FString& to) {
  // The runs are given by positions, which mean the same in both texts only if these are equally
  // long. Otherwise nothing is copied.
  for (int i = 0; from.GetLength() == to.GetLength() && i < from.GetRunCount(); ++i) {
    const FormatInfo run = from.GetRun(i);
    // 0 means that the run has no link, and whatever the other text has there stays.
    if (const std::int32_t link = run.format.Get(TextAttribute::Name))
      to.SetAttribute(run.first, run.last, TextAttribute::Name, link);
  }
}

// A copy that is drawn into the content, outside of all layers.
qvRef<qvPDFObject> MakeDrawable(qvPDFObject& object) {
  // The name and the layer that are cleared here aren't lost: the record has them, and TakeOver()
  // gives them back to an object that is read from the drawing.
  const qvRef<qvObject> made = object.GetDocument()->CreateObject(object.GetType(), &object);
  if (!qvReportPage::CanHold(made.get())) return nullptr;
  qvRef<qvPDFObject> copy(static_cast<qvPDFObject*>(made.get()));
  qvTellWords(object, *copy);
  copy->SetName({});
  copy->SetAnnotation(false);
  copy->SetLayer({});
  return copy;
}

// False when the page has got nothing.
bool FillPack(std::span<qvPDFObject* const> objects, qvPDFPage& pack, std::span<Entry> entries) {
  // An object goes into the pack in up to three ways: as an annotation with its replies, as a
  // resource beside its record, or as a drawing. The last is done for all of them at once after
  // the loop, so the loop only gathers the copies and remembers which entry each belongs to.
  Objects drawn;
  std::vector<Entry*> entries_of_drawn;
  for (std::size_t i = 0; i < objects.size(); ++i) {
    qvPDFObject& object = *objects[i];
    // Told for every widget, also for those without an annotation in the pack, since the record
    // doesn't bring it along.
    if (const auto* const widget = dynamic_cast<const qvFieldWidget*>(&object))
      entries[i].turn_of_page = widget->GetTurnOfPage().value_or(0);
    if (CameFromAnnotation(object)) {
      PackAnnotation(object, pack, entries[i]);
      continue;
    }
    entries[i].use = ChooseUse(object);
    // With the record in use, fonts and pixels that it lacks have to go along as resources. A
    // drawing brings its own.
    const bool is_recorded = entries[i].use == Use::Transparency;
    if (object.GetType() == qvObjectTypeText && is_recorded) {
      const qvTextFont fonts = object.GetTextFont();
      const auto put = [&](const std::string& name, const qvRef<qvPDFFont>& font) {
        if (font) pack.GetResourceMap().SetAt(name, qvRef<qvPDFResource>(&font->GetRoot()));
      };
      put(NameOfFont(i), fonts.own);
      for (std::size_t face = 0; fonts.faces && face < fonts.faces->size(); ++face)
        put(NameOfFont(i, face), (*fonts.faces)[face].font);
    }
    if (const auto* const picture = dynamic_cast<const qvPicture*>(&object);
        picture && is_recorded) {
      if (const qvRef<qvPDFImage> image = picture->GetUnrecordedImage()) {
        pack.GetResourceMap().SetAt(NameOfImage(i), qvRef<qvPDFResource>(image.get()));
        entries[i].has_image = 1;
      }
    }
    // For a recorded object the drawing would tell nothing but its transparency, so without one it
    // needn't be drawn.
    if (is_recorded && !object.GetTransparency()) continue;
    if (qvRef<qvPDFObject> copy = MakeDrawable(object)) {
      drawn.push_back(std::move(copy));
      entries_of_drawn.push_back(&entries[i]);
    }
  }
  // Annotations, resources or a turned widget are reason enough to keep the page, even with
  // nothing drawn on it.
  if (drawn.empty()) {
    return pack.GetAnnotCount() > 0 || !pack.GetResourceMap().IsEmpty() ||
           std::ranges::any_of(entries, [](const Entry& entry) { return entry.turn_of_page != 0; });
  }

  // Made after the loop, when the fonts and images are already among the page's resources.
  const auto context = std::make_shared<qvContentContext>(pack);
  const qvEditableContent empty;
  auto written = empty.Write(SourceOfPack(context, {}), drawn, 0, qvEditableContent::Streams::One);
  // The entries then keep their empty ranges, and unpacking falls back to the records.
  if (!written) return true;
  // Both lists were filled side by side, so the same index gives the copy and the entry of its
  // original. The pointers stay good because the entries don't move.
  for (std::size_t i = 0; i < drawn.size(); ++i)
    entries_of_drawn[i]->drawn = written->ranges[drawn[i].get()];
  pack.SetContent(std::move(written->bytes));
  pack.GetResourceMap() = std::move(written->resources);
  return true;
}

// The pixels that the file has would only be there twice.
bool HasFilePixels(const qvPDFObject& object, const Entry& entry) {
  // The answer decides whether the record may go without its pixels, so it must be true only where
  // unpacking gets them from the pack. With a border, the drawing may come back as more than one
  // object; then Complete() uses the record, which needs its pixels.
  if (entry.has_image != 0) return true;
  return object.GetType() == qvObjectTypePicture && entry.use == Use::AllOfSameType &&
         entry.drawn.start < entry.drawn.end && object.GetBorder().width == 0 &&
         static_cast<const qvPicture&>(object).GetImage();
}

// The object itself, or a copy that has its links, or lacks its pixels.
qvRef<qvPDFObject> FindRecorded(qvPDFObject& object, const Entry& entry) {
  const bool has_links = object.GetType() == qvObjectTypeText && qvHasLinkOfFile(object) &&
                         qvFindHyperLink(object).IsEmpty();
  const bool has_file_pixels = HasFilePixels(object, entry);
  // Changes are made to a copy, because the original stays in its document and must keep its image
  // and its text as they are. Where no copy is needed, or none can be made, the object itself is
  // saved.
  const qvRef<qvObject> copy = has_links || has_file_pixels
                                   ? object.GetDocument()->CreateObject(object.GetType(), &object)
                                   : nullptr;
  if (!copy) return qvRef<qvPDFObject>(&object);
  qvRef<qvPDFObject> recorded(static_cast<qvPDFObject*>(copy.get()));
  qvTellWords(object, *recorded);
  // The cast holds because only pictures get has_image, and the other case tests the type.
  if (has_file_pixels) static_cast<qvPicture&>(*recorded).SetImage(nullptr);
  return recorded;
}

// ---- Layers ----

// With those inside of groups.
void CollectParts(qvPDFObject& object, std::vector<qvPDFObject*>& parts) {
  // The group itself comes before its members, for it can have a layer too.
  parts.push_back(&object);
  auto* const group = dynamic_cast<qvGroup*>(&object);
  if (!group) return;
  for (const qvRef<qvPDFObject>& member : group->GetMembers())
    CollectParts(*member, parts);
}

// The document's id, the number of layers, and of each its id, its name and where it is shown.
void PackLayers(std::span<qvPDFObject* const> objects, qvReportDoc& document,
                qvRecordWriter& records) {
  std::vector<qvPDFObject*> parts;
  for (qvPDFObject* const object : objects)
    CollectParts(*object, parts);
  // Each layer is told once, however many parts are on it. Three parts on one layer and a fourth
  // on none give a count of 1.
  std::map<std::u16string, qvString> ids;
  for (const qvPDFObject* const part : parts) {
    if (!part->GetLayer().IsEmpty()) ids.emplace(part->GetLayer().ToWide(), part->GetLayer());
  }
  records.WriteText(qvString::FromUTF8(document.topDocument().GetDocumentId()));
  records.Write(static_cast<std::uint32_t>(ids.size()));
  for (const auto& [key, id] : ids) {
    const qvDocumentLayers::Look look = document.GetLayers().Describe(id);
    records.WriteText(id);
    records.WriteText(look.name);
    records.Write(look.is_shown);
  }
}

// Other documents know neither their layers nor what these hide, and not their pages either. False
// when the list is damaged.
bool UnpackLayers(const Objects& objects, qvReportDoc& document, qvRecordReader& records) {
  qvString home;
  std::uint32_t count = 0;
  if (!records.ReadText(home) || !records.Read(count)) return false;
  struct Layer {
    qvString id;
    qvDocumentLayers::Look look;
  };
  std::vector<Layer> layers;
  // The number isn't used to reserve memory. If it is too large, the loop ends at the first layer
  // that can't be read.
  for (; count > 0; --count) {
    Layer& layer = layers.emplace_back();
    if (!records.ReadText(layer.id) || !records.ReadText(layer.look.name) ||
        !records.Read(layer.look.is_shown))
      return false;
  }
  // In the same document the ids and the links to pages still hold. This comes after the whole
  // list has been read, so damage is noticed here too.
  if (home.ToUTF8() == document.topDocument().GetDocumentId()) return true;

  std::map<std::u16string, qvString> ids;
  // From the id in the other document to that of a layer here which fits its look.
  for (const Layer& layer : layers)
    ids[layer.id.ToWide()] = document.GetLayers().NeedLayer(layer.look);
  std::vector<qvPDFObject*> parts;
  for (const qvRef<qvPDFObject>& object : objects)
    CollectParts(*object, parts);
  for (qvPDFObject* const part : parts) {
    // A part without a layer finds nothing in the map, which then answers an empty id, and so it
    // stays without one. The same goes for an id that the list doesn't have.
    part->SetLayer(ids[part->GetLayer().ToWide()]);
    // A link to a page would lead to whatever page stands there in this document, so it is
    // emptied. Other links stay.
    qvChangeLinks(*part,
                  [](const qvString& link) { return qvFindLinkedPage(link) ? qvString() : link; });
  }
  return true;
}

// ---- Unpacking ----

class Unpacking {
 public:
  // Reads all drawings of the pack at once; Complete() then hands them out object by object. The
  // glyph words are fetched here because they are asked of the content that was read, which is
  // gone after the constructor.
  Unpacking(qvPDFPage& pack, qvReportPage& page)
      : pack_(pack), page_(page), context_(std::make_shared<qvContentContext>(pack)) {
    const Bytes content = pack.GetContent();
    qvEditableContent read;
    drawn_ = read.Read(SourceOfPack(context_, content), page.GetDocument(), qvPDFObject::no_page);
    for (const qvRef<qvPDFObject>& object : drawn_) {
      if (object->GetType() != qvObjectTypeText) continue;
      auto& text = static_cast<qvText&>(*object);
      if (qvGlyphWords words = read.FindGlyphWords(text); !words.empty())
        text.SetGlyphWords(std::move(words));
    }
  }

  // The object of the record, or a better one in its place.
  qvRef<qvPDFObject> Complete(qvRef<qvPDFObject> recorded, const Entry& entry, std::size_t index) {
    // Tries the sources in order: a widget keeps its record and takes only pictures and its turn;
    // then comes the annotation, then the drawing, and at last the record with transparency, fonts
    // and image added. What replaces the record gets from TakeOver() what only that knows.
    if (auto* const widget = dynamic_cast<qvFieldWidget*>(recorded.get())) {
      auto* const button = dynamic_cast<qvFieldWidget::Keys*>(FindAnnotation(entry));
      // Also null when the entry has no annotation, as casting null gives null. The widget then
      // keeps the look that its record gives it.
      if (button) {
        TurnPictures(*button, FindMove(entry).value_or(qvMatrix()));
        widget->TakePictures(*button);
      }
      widget->SetTurnOfPage(entry.turn_of_page);
      return recorded;
    }
    if (const qvRef<qvPDFObject> annotation = ReadAnnotation(entry, recorded->GetType())) {
      TakeOver(*annotation, *recorded);
      annotation->SetAnnotation(recorded->IsAnnotation());
      return annotation;
    }
    Objects drawn = TakeDrawn(entry.drawn);
    // The members of a group were drawn one after another and come back as loose objects, so they
    // are put into a new group. A single one stands for the group by itself.
    if (entry.use == Use::All && drawn.size() > 1) {
      const auto group = qvMakeRef<qvGroup>(page_.GetDocument());
      group->SetMembers(std::move(drawn));
      drawn = {group};
    }
    const bool is_alike = !drawn.empty() && drawn[0]->GetType() == recorded->GetType();
    // A barcode that was drawn as many shapes, or as one polygon, fails here and goes on with its
    // record.
    if (drawn.size() == 1 &&
        (entry.use == Use::All || (entry.use == Use::AllOfSameType && is_alike))) {
      TakeOver(*drawn[0], *recorded);
      return drawn[0];
    }
    // The first object speaks for all that were drawn for this record.
    if (!drawn.empty()) recorded->SetTransparency(drawn[0]->GetTransparency());
    if (auto* const text = dynamic_cast<qvText*>(recorded.get())) GiveFonts(*text, index);
    if (auto* const picture = dynamic_cast<qvPicture*>(recorded.get()))
      GiveImage(*picture, entry, index);
    return recorded;
  }

 private:
  // What only the record knows.
  static void TakeOver(qvPDFObject& object, qvPDFObject& recorded) {
    // Called when a drawn object or an annotation takes the place of the record. These were made
    // without name and layer, or don't know them, and the record is dropped afterwards.
    object.SetName(recorded.GetName());
    object.CopyAddedAttributes(recorded);
    object.SetHyperLink(recorded.GetHyperLink());
    if (object.GetType() == qvObjectTypeText && recorded.HasLinkedCharacters()) {
      object.SetSourceRange({});  // else it would say only what it was read from
      CopyLinks(*recorded.GetFormattedText(), *object.GetFormattedText());
    }
    object.SetLayer(recorded.GetLayer());
    // Events are numbered from 1 up to and including the count.
    for (int event = 1; event <= qvObjectEventCount; ++event) {
      if (qvAction* const action = recorded.GetAction(qvObjectEvent(event)))
        object.SetAction(qvObjectEvent(event), qvRef<qvAction>(action));
    }
  }

  void GiveImage(qvPicture& picture, const Entry& entry, std::size_t index) {
    if (entry.has_image == 0) return;
    // If the name is missing or leads to a form of another kind, the cast gives null and the
    // picture stays as recorded.
    auto* const image = dynamic_cast<qvPDFImage*>(
        pack_.GetResourceMap().Lookup(NameOfImage(index), ResourceType::XObject));
    if (image) picture.TakeUnrecordedImage(qvRef<qvPDFImage>(image));
  }

  void GiveFonts(qvText& text, std::size_t index) {
    const auto find = [&](const std::string& name) {
      return qvRef<qvPDFFont>(
          dynamic_cast<qvPDFFont*>(pack_.GetResourceMap().Lookup(name, ResourceType::Font)));
    };
    qvTextFont fonts{.own = find(NameOfFont(index))};
    // Without its own font the text keeps what the record says, its faces included.
    if (!fonts.own) return;
    std::vector<qvTextFace> faces = text.GetFaces();
    // Faces are matched by their position, as they were numbered when packing. One that had no
    // font gets null here.
    for (std::size_t face = 0; face < faces.size(); ++face)
      faces[face].font = find(NameOfFont(index, face));
    fonts.faces = qvMakeTextFaces(std::move(faces));
    text.SetOwnFonts(fonts, context_);
  }

  // Each is handed out once, whatever the entries say.
  Objects TakeDrawn(qvPDFObject::SourceRange range) {
    // The objects stand in the order in which they were written, so their ends rise and can be
    // searched by halves. An object belongs to the range if its end lies behind the start and not
    // behind the end: for 100 to 180, of objects that end at 100, 140, 180 and 230 the second and
    // third are taken.
    const auto end_of = [](const qvRef<qvPDFObject>& one) { return one->GetSourceRange().end; };
    const auto rest = std::span(drawn_).subspan(next_drawn_);
    const auto first = std::ranges::upper_bound(rest, range.start, {}, end_of);
    const auto end = std::ranges::upper_bound(first, rest.end(), range.end, {}, end_of);
    // The end is counted from the rest, not from the whole list, hence the addition. What was
    // passed over isn't offered again, so entries have to be asked in the order of packing.
    if (first != end) next_drawn_ += static_cast<std::size_t>(end - rest.begin());
    return Objects(first, end);
  }

  qvPDFAnnot* FindAnnotation(const Entry& entry) {
    // Keeps out none as well as a number that is too large for this pack.
    return entry.annotation < pack_.GetAnnotCount() ? pack_.GetAnnot(entry.annotation) : nullptr;
  }

  qvRef<qvPDFObject> ReadAnnotation(const Entry& entry, ObjectTypeConstants type) {
    qvPDFAnnot* const annotation = FindAnnotation(entry);
    const std::optional<qvMatrix> move = FindMove(entry);
    // Null makes Complete() go on to the drawing and the record. That happens without an
    // annotation, for a widget, or if the page's matrix can't be inverted.
    if (!annotation || annotation->Subtype == "Widget" || !move) return nullptr;
    // Before the object is made, for it reads its place from the annotation.
    Move(*annotation, *move);
    const qvRef<qvPDFObject> object =
        qvMakeAnnotationObject(*annotation, *page_.Pdf(), *page_.GetDocument());
    // An annotation that would become another type than the record says isn't used.
    if (object->GetType() != type) return nullptr;
    // It has the page only while it is read. Afterwards it belongs to none, like the other
    // unpacked objects.
    object->SetPage(page_.GetPage());
    object->ReadFromPDFAnnotation(*annotation);
    object->SetPage(qvPDFObject::no_page);
    object->GetAnnotationSource()->replies = TakeReplies(entry.annotation, *move);
    return object;
  }

  // They stand behind the comment.
  Annotations TakeReplies(std::size_t comment, const qvMatrix& move) {
    Annotations replies;
    // Ends at the first annotation that answers no other, which begins the next thread. With
    // comments at 0 and 3 and replies at 1 and 2, the comment at 0 gets two replies.
    for (std::size_t i = comment + 1; i < pack_.GetAnnotCount(); ++i) {
      auto* const reply = dynamic_cast<qvPDFAnnotEx*>(pack_.GetAnnot(i));
      if (!reply || reply->comment->IRT.IsEmpty()) break;
      Move(*reply, move);
      replies.emplace_back(reply);
    }
    return replies;
  }

  // From the user space of one page to that of another, which may be turned against it.
  std::optional<qvMatrix> FindMove(const Entry& entry) const {
    // First from the former page to twips, then back from twips to the new page. If the latter
    // can't be inverted, there is no way.
    const std::optional<qvMatrix> to_page = qvPageToTwips(*page_.Pdf()).Inverse();
    return to_page ? std::optional(entry.to_twips.Then(*to_page)) : std::nullopt;
  }

  void Move(qvPDFAnnot& annotation, qvMatrix move) {
    qvAnnotationKeys keys(annotation);
    // Such an annotation isn't turned with the page; only its lower left corner follows. If this
    // goes from (50, 700) to (50, 750), everything moves by (0, 50). The new matrix also holds for
    // the popup and the pictures, and as its a is 1, TurnPictures() does nothing.
    if (keys.IsUpright()) {
      const qvPointF from{keys.GetRect().left, keys.GetRect().bottom}, to = move.Apply(from);
      move = qvMatrix::Translation(to.x - from.x, to.y - from.y);
    }
    keys.Transform(move);
    keys.PutInto(annotation);
    if (qvPDFAnnot* const window = annotation.Popup.Get())
      window->SetRect(move.BoundsOf(window->GetRect()));
    TurnPictures(annotation, move);
  }

  void TurnPictures(const qvPDFAnnot& annotation, const qvMatrix& move) {
    // A viewer fits the form's box into the annotation's rectangle, so shifting and scaling need
    // no help, but a turn does. Unturned pages give a positive a; at a quarter turn it is 0 and at
    // a half turn negative.
    if (move.a > 0) return;
    using enum PDFAppearance;
    for (const PDFAppearance kind : {Normal, Rollover, Down}) {
      for (const qvPDFAnnot::Appearance& appearance : annotation.GetAppearances(kind)) {
        auto* const form = dynamic_cast<qvPDFImage*>(appearance.form.get());
        // Several appearances may share one form. The set lets each be turned once, for a second
        // time would turn it further.
        if (!form || !turned_.insert(form).second) continue;
        const qvMatrix m = form->GetMatrix().Then(move);
        form->Matrix = {m.a, m.b, m.c, m.d, m.e, m.f};
      }
    }
  }

  qvPDFPage& pack_;
  qvReportPage& page_;
  qvContentContextRef context_;
  Objects drawn_;
  // The first drawn object that hasn't been handed out or passed over.
  std::size_t next_drawn_ = 0;
  std::unordered_set<const qvPDFImage*> turned_;
};

// All or nothing: one object that can't be read, or that a page can't hold, empties the result. A
// count that is too large ends that way as well, and one of 0 or less gives no objects.
Objects ReadRecords(qvRecordReader& records) {
  std::int32_t count = 0;
  if (!records.Read(count)) return {};
  Objects objects;
  while (std::ssize(objects) < count) {
    const qvRef<qvObject> read = records.ReadObject();
    if (!qvReportPage::CanHold(read.get())) return {};
    read->ResolveSharedReferences();
    objects.emplace_back(static_cast<qvPDFObject*>(read.get()))->SetPage(qvPDFObject::no_page);
  }
  return objects;
}

}  // namespace
}  // namespace object_parcel

// Gives a copy what the original knows only through its page: links over its words and the words
// of its glyphs. The copy must have the same type, as it is cast to text along with the original.
// An original without a document or a page can only settle the link of the whole object.
void qvTellWords(const qvPDFObject& original, qvPDFObject& copy) {
  qvReportDoc* const document = original.GetDocument();
  if (!copy.GetHyperLink().IsEmpty()) copy.SetHyperLink(qvFindLinkForCopy(original));
  if (original.GetType() != qvObjectTypeText || !document || original.GetPage() < 0) return;
  qvReportPage* const page = document->GetPage(static_cast<std::size_t>(original.GetPage()));
  if (!page) return;
  object_parcel::TellLinks(original, *page, copy);
  qvGlyphWords words = page->FindGlyphWords(static_cast<const qvText&>(original));
  if (!words.empty()) static_cast<qvText&>(copy).SetGlyphWords(std::move(words));
}

// At least one object is needed, and all have to come from one document, since the first one's is
// used for the rest. The order of writing is the format: count, records, file, entries, layers.
// Whoever changes it has to change qvUnpackObjects() alike.
std::string qvPackObjects(std::span<qvPDFObject* const> objects) {
  using namespace object_parcel;
  qvReportDoc& document = *objects.front()->GetDocument();
  // Stands before the first access, so that it covers all that is read while packing. If something
  // couldn't be read, the parcel is empty.
  const qvUnreadParts unread(document);
  qvRecordWriter records, file;
  std::vector<Entry> entries(objects.size());
  const bool has_file = qvWritePackedPage(file, document.GetClasses(), [&](qvPDFPage& pack) {
    return FillPack(objects, pack, entries);
  });
  records.Write(static_cast<std::int32_t>(objects.size()));
  // Without a file an empty entry is passed, so that the record keeps its pixels.
  for (std::size_t i = 0; i < objects.size(); ++i)
    FindRecorded(*objects[i], has_file ? entries[i] : Entry())->Save(records);
  // Written even when there is no file, because the reader expects it here. The entries follow
  // only if there is one.
  records.WriteBytes(file.Bytes());
  for (std::size_t i = 0; has_file && i < entries.size(); ++i)
    records.Write(entries[i]);
  PackLayers(objects, document, records);
  std::string parcel = qvPackRecords(records, document);
  if (unread) parcel.clear();  // it may be large, and isn't copied
  return parcel;
}

qvReportPage::Objects qvUnpackObjects(std::string_view parcel, qvReportPage& page) {
  using namespace object_parcel;
  if (!page.GetDocument() || !page.Pdf()) return {};
  qvRecordBundle bundle(parcel, *page.GetDocument());
  qvRecordReader* const records = bundle.GetRecords();
  Objects objects = records ? ReadRecords(*records) : Objects();
  std::unique_ptr<qvPDFDocument> pack;
  // A parcel without a file is no failure: pack stays null, and the records are used as they are.
  if (objects.empty() || !qvReadPackedPage(*records, pack)) return {};
  if (pack) {
    Unpacking unpacking(*pack->GetPagePtr(0), page);
    for (std::size_t i = 0; i < objects.size(); ++i) {
      Entry entry;
      // One entry for each object, in the same order; if one is missing, nothing is unpacked.
      if (!records->Read(entry)) return {};
      objects[i] = unpacking.Complete(objects[i], entry, i);
    }
    // What the contents call is kept by itself.
    if (pack->GetPagePtr(0)->GetAnnotCount() > 0)
      page.GetDocument()->topDocument().Pdf().GetKeptDocuments().Add(std::move(pack));
  }
  // Comes after Complete(), which may have put other objects in place of the recorded ones and
  // given them the layer ids of the former document.
  if (!UnpackLayers(objects, *page.GetDocument(), *records)) return {};
  for (const qvRef<qvPDFObject>& object : objects)
    object->MakeIndependent();
  return objects;
}
