/*
 * Adds the keys of comments and drawings to those of every annotation, and links an annotation
 * with its pop-up window. Apart from CA, what is added lies in one Comment that is made on demand,
 * so simple shapes do without it. Parent is the one key that the table cannot handle alone: it
 * passes through ReadSpecialKey and WriteSpecialKey, and qvSetPopup sets it for windows made in
 * memory.
 */
#include "pdf/document/annotations/annot_ex.h"

#include "pdf/document/joining/key_join.h"
#include "pdf/document/metadata/file_specification.h"

std::span<const DictionaryEntries> qvPDFAppearanceMK::GetKeyTable() const {
  using enum KeyType;
  // For BC and BG the length of the array carries meaning: one number is grey, three are RGB, four
  // are CMYK, and an empty array is transparent.
  static constexpr DictionaryEntries keys[] = {
      ObjectIdKey(),
      Key<Integer, &qvPDFAppearanceMK::R>(1, "R", {.since = 12, .help = u"Turned"}),
      Key<Reals, &qvPDFAppearanceMK::BC>(2, "BC", {.since = 12, .help = u"Colour of the border"}),
      Key<Reals, &qvPDFAppearanceMK::BG>(3, "BG",
                                         {.since = 12, .help = u"Colour of the background"}),
      Key<String, &qvPDFAppearanceMK::CA>(4, "CA", {.since = 12, .help = u"Text"}),
      Key<String, &qvPDFAppearanceMK::RC>(5, "RC", {.since = 12, .help = u"Text under the mouse"}),
      Key<String, &qvPDFAppearanceMK::AC>(6, "AC",
                                          {.since = 12, .help = u"Text with the button down"}),
      Key<Object, &qvPDFAppearanceMK::I>(7, "I",
                                         {.object_type = "Image", .since = 12, .help = u"Picture"}),
      Key<Object, &qvPDFAppearanceMK::RI>(
          8, "RI", {.object_type = "Image", .since = 12, .help = u"Picture under the mouse"}),
      Key<Object, &qvPDFAppearanceMK::IX>(
          9, "IX", {.object_type = "Image", .since = 12, .help = u"Picture with the button down"}),
      Key<Value, &qvPDFAppearanceMK::IF>(10, "IF", {.since = 12, .help = u"How the picture fits"}),
      Key<Integer, &qvPDFAppearanceMK::TP>(11, "TP",
                                           {.since = 12, .help = u"Where the text stands"}),
  };
  return keys;
}

std::span<const DictionaryEntries> qvPDFAnnotEx::GetKeyTable() const {
  using enum KeyType;
  // The table is joined at the first call and then kept, so the returned span stays valid. The
  // base is named outright, because a virtual call would come back to this method without end. The
  // numbers begin at 100, above the 63 that the base reaches, and a new key needs one that neither
  // table has.
  static const auto keys = qvJoinKeys(
      qvPDFAnnot::GetKeyTable(),
      {Key<Real, &qvPDFAnnotEx::CA>(100, "CA", {.standard = 1, .since = 14, .help = u"Opacity"}),
       RareKey<Values, &qvPDFAnnotEx::comment, &Comment::InkList>(
           101, "InkList", {.since = 13, .help = u"Strokes"}),
       RareKey<Date, &qvPDFAnnotEx::comment, &Comment::CreationDate>(
           102, "CreationDate", {.since = 15, .help = u"When it was made"}),
       RareKey<String, &qvPDFAnnotEx::comment, &Comment::Subj>(103, "Subj",
                                                               {.since = 15, .help = u"Subject"}),
       RareKey<Value, &qvPDFAnnotEx::comment, &Comment::RC>(104, "RC",
                                                            {.since = 15, .help = u"Rich text"}),
       RareKey<Object, &qvPDFAnnotEx::comment, &Comment::IRT>(
           105, "IRT", {.object_type = "Annotation", .since = 15, .help = u"What it answers"}),
       RareKey<Name, &qvPDFAnnotEx::comment, &Comment::RT>(
           106, "RT", {.since = 16, .help = u"How it answers"}),
       RareKey<Name, &qvPDFAnnotEx::comment, &Comment::IT>(
           107, "IT", {.since = 16, .help = u"What it is meant for"}),
       RareKey<Reals, &qvPDFAnnotEx::comment, &Comment::IC>(
           108, "IC", {.since = 14, .help = u"Colour inside"}),
       RareKey<Reals, &qvPDFAnnotEx::comment, &Comment::RD>(
           109, "RD", {.since = 15, .help = u"Space around the drawing"}),
       RareKey<Value, &qvPDFAnnotEx::comment, &Comment::LE>(110, "LE",
                                                            {.since = 14, .help = u"Line endings"}),
       RareKey<Values, &qvPDFAnnotEx::comment, &Comment::CL>(
           111, "CL", {.numbers = true, .since = 16, .help = u"Callout"}),
       RareKey<Value, &qvPDFAnnotEx::comment, &Comment::BE>(
           112, "BE", {.since = 15, .help = u"Border effect"}),
       RareKey<Object, &qvPDFAnnotEx::comment, &Comment::MK>(113, "MK",
                                                             {.object_type = "Characteristics",
                                                              .in_place = true,
                                                              .since = 15,
                                                              .help = u"How it looks"}),
       RareKey<Object, &qvPDFAnnotEx::comment, &Comment::FS>(
           114, "FS", {.object_type = "FileSpecification", .since = 13, .help = u"File"}),
       SpecialKey(115, "Parent", {.since = 13, .help = u"The annotation of a window"})});
  return keys;
}

// A derived class that overrides this must pass on the keys it does not know, as is done here for
// all but Parent.
bool qvPDFAnnotEx::ReadSpecialKey(const DictionaryEntries& key, qvVariant& value) {
  if (key.name != "Parent") return qvPDFAnnot::ReadSpecialKey(key, value);
  // Edit makes the Comment if there is none yet, so a window that has no other rare key gets one
  // for its Parent.
  comment.Edit().Parent.Read(std::move(value), GetSource(), "Annotation");
  return true;
}

// Parent is looked up without Edit, since writing changes nothing. The result tells whether the
// stream still works, not whether there was a Parent to write.
bool qvPDFAnnotEx::WriteSpecialKey(const DictionaryEntries& key, StreamWrapper& stream) {
  if (key.name != "Parent") return qvPDFAnnot::WriteSpecialKey(key, stream);
  comment->Parent.Write("Parent", stream);
  return !stream.Failed();
}

// Popup holds the window, while the way back is only a qvPDFBackLink, so the two do not own each
// other. Use this instead of setting Popup alone, or the window will not know its annotation.
void qvSetPopup(qvPDFAnnot& annotation, qvRef<qvPDFAnnot> popup) {
  if (!popup) return annotation.Popup.Clear();
  // Only qvPDFAnnotEx has a Parent. A window of another class still becomes the Popup, but without
  // a way back.
  if (auto* const window = dynamic_cast<qvPDFAnnotEx*>(popup.get()))
    window->comment.Edit().Parent.Set(&annotation);
  annotation.Popup.Set(std::move(popup));
}
