#include "report/document/saving/frozen_annotations.h"

#include <algorithm>
#include <unordered_set>

#include "pdf/document/layers/optional_content.h"
#include "pdf/syntax/objects/core_object.h"
#include "report/document/report_doc.h"
#include "report/fields/form.h"
#include "report/fields/kinds/button_field.h"
#include "report/fields/widgets/field_appearance.h"
#include "report/objects/annotations/annotation_keys.h"
#include "report/pages/report_page.h"

namespace {

using Widget = qvPDFAcroFormField;

// Comments hang together by their windows and their replies.
bool IsComment(const qvPDFAnnot& annotation) {
  // A popup window counts as well, so Thaw replaces it together with its comment.
  return annotation.Subtype != "Widget" && annotation.Subtype != "Link";
}

// ---- What an annotation says ----

// What the picture of a widget depends on; the picture itself may be made anew at any time.
qvVariant Describe(qvReportDoc& document, Widget& widget) {
  const qvVariant all = widget.CopyContent().value;
  qvDictionary keys;
  for (const char* const key : {"Rect", "F", "MK", "BS", "Border", "OC"}) {
    if (all.GetDictionary()) keys.Set(key, (*all.GetDictionary())[key]);
  }
  // In a PDF these three may be inherited from a parent field, so the widget is asked for them
  // instead of its own dictionary.
  keys.Set("DA", qvVariant::ByteString(widget.GetDefaultAppearance()));
  keys.Set("Q", qvVariant::Integer(widget.GetJustification()));
  keys.Set("V", widget.GetValue());
  const auto* const button = dynamic_cast<qvButtonField*>(document.GetForm().ReadFieldOf(widget));
  // Whether the button is on is compared, not the name of its state.
  if (button) keys.Set("AS", qvVariant::Integer(button->IsOn(widget)));
  return qvVariant::Dictionary(std::move(keys));
}

qvVariant Describe(qvReportDoc& document, qvPDFAnnot& annotation) {
  auto* const widget = dynamic_cast<Widget*>(&annotation);
  return widget ? Describe(document, *widget) : annotation.CopyContent().value;
}

// What a file says becomes an object when somebody asks for it. That is no change.
qvVariant WithoutObject(const qvVariant& value) {
  // An object that stands in place is compared by its content, one from the file by its number. A
  // reference to 12 and the object that was read from number 12 both become the reference 12, so
  // reading it makes no difference.
  auto* const object = dynamic_cast<qvPDFCoreObject*>(value.GetObject());
  if (object && object->StandsInPlace()) return object->CopyContent().value;
  return object && object->GetSourceNumber() ? qvVariant::Reference(object->GetSourceNumber())
                                             : value;
}

bool IsSame(const qvVariant& before, const qvVariant& now, int level = 0) {
  constexpr int deepest = 8;
  const qvVariant a = WithoutObject(before), b = WithoutObject(now);
  // Values at the eighth level count as equal, which also ends the walk through content that
  // contains itself.
  if (level == deepest || a == b) return true;
  const auto is_same = [&](const qvVariant& x, const qvVariant& y) {
    return IsSame(x, y, level + 1);
  };
  if (a.GetArray() && b.GetArray())
    return std::ranges::equal(*a.GetArray(), *b.GetArray(), is_same);
  const qvDictionary* const keys = a.GetDictionary();
  const qvDictionary* const others = b.GetDictionary();
  // Both directions are needed: the first finds keys that were added, the second those that were
  // removed or changed. With {F: 4} before and {F: 4, Q: 1} now, Q isn't found in the first one,
  // and the result is false.
  return keys && others &&
         std::ranges::all_of(*others, [&](const auto& entry) { return keys->Find(entry.name); }) &&
         std::ranges::all_of(*keys, [&](const auto& entry) {
           return others->Find(entry.name) && is_same(entry.value, (*others)[entry.name]);
         });
}

// ---- How it looks ----

// Without the field that goes on changing.
qvRef<qvPDFAnnot> MakePicture(qvReportDoc& document, Widget& widget) {
  qvFieldEx* const field = document.GetForm().ReadFieldOf(widget);
  // Formatting comes before the look is searched for, so the picture shows the formatted value.
  if (field) field->FormatForAppearance(widget);
  const qvRef<qvPDFResource> appearance =
      field ? qvFindShownAppearance(*field, widget) : widget.FindAppearanceByState();
  if (!appearance) return nullptr;
  auto picture = qvMakeRef<qvPDFAnnot>("Stamp");
  picture->Rect = widget.Rect;
  // The flags of the widget stay, so a hidden one gives a hidden picture.
  picture->F = widget.F | AnnotationFlag::ReadOnly;
  picture->AP = qvVariant::Dictionary({{"N", qvVariant::Object(appearance)}});
  if (auto layer = qvLoadOptionalContent(widget.Get("OC"), widget.GetSource()))
    picture->Set("OC", qvVariant::Object(std::move(layer)));
  return picture;
}

// A field with several widgets shows one value in all of them, and that of a signature comes with
// the end of the save.
bool IsWholeField(Widget& widget) {
  // A name of its own and no kids mean that field and widget are one object, which can be copied
  // without a parent.
  return !widget.T.IsEmpty() && !widget.is_removed && widget.Kids.IsEmpty() &&
         widget.GetFieldType() != "Sig";
}

qvRef<Widget> CopyField(Widget& widget, const qvPDFAnnot* picture) {
  if (!IsWholeField(widget)) return nullptr;
  auto field = qvMakeRef<Widget>();
  if (!field->CopyFrom(widget)) return nullptr;
  // A value that the widget doesn't hold itself is written into the copy, which has to stand for
  // the field alone.
  if (field->V.IsEmpty()) field->V = widget.GetValue();
  // That of a button shows all of its states.
  if (widget.GetFieldType() != "Btn") field->AP = picture ? picture->AP : qvVariant();
  return field;
}

}  // namespace

qvFrozenAnnotations::qvFrozenAnnotations(qvReportPage& page) : document_(page.GetDocument()) {
  qvPDFPage& pdf = *page.Pdf();
  // This page serves to collect the copies. The entries hold references to them, so they outlive
  // it. Widgets are left out because MakePicture makes theirs.
  qvPDFPage others(document_->Pdf());
  const auto copies = others.CopyAnnots(
      pdf, [](const qvPDFAnnot& annotation) { return annotation.Subtype != "Widget"; });
  for (std::size_t i = 0; i < pdf.GetAnnotCount(); ++i) {
    const qvRef<qvPDFAnnot> annotation(pdf.GetAnnot(i));
    if (!annotation) continue;
    auto* const widget = dynamic_cast<Widget*>(annotation.get());
    const auto copy = copies.find(annotation.get());
    const qvRef<qvPDFAnnot> stand_in = widget                 ? MakePicture(*document_, *widget)
                                       : copy == copies.end() ? nullptr
                                                              : copy->second;
    // The description is taken after MakePicture, whose formatting may change the widget. Taken
    // before, it would make an untouched field look changed at the end.
    entries_.push_back({annotation, stand_in, Describe(*document_, *annotation),
                        widget ? CopyField(*widget, stand_in.get()) : nullptr});
  }
  for (const qvRef<qvPDFAnnot>& link : qvMakeLinks(page, &parted_links_))
    entries_.push_back({nullptr, link});
}

// The document goes on with what the field says now.
bool qvFrozenAnnotations::TakeBack(const Entry& entry) const {
  // Refused for a field that was renamed, removed or split since, and for one with namesakes.
  // Otherwise the earlier content goes into the alternate of the widget in the save settings, and
  // the widget itself keeps its present value.
  auto* const widget = dynamic_cast<Widget*>(entry.original.get());
  if (!entry.field || !widget || !IsWholeField(*widget) || !widget->T.IsEqual(entry.field->T))
    return false;
  const qvFieldEx* const field = document_->GetForm().ReadFieldOf(*widget);
  if (!field || document_->GetForm().HasNamesakes(*field)) return false;
  Widget& written = document_->Pdf().GetSaveSettings().alternates.Of(*widget);
  return written.CopyFrom(*entry.field);
}

qvFrozenAnnotations::Thawed qvFrozenAnnotations::Thaw(qvReportPage* original) const {
  Thawed thawed{.page = nullptr, .stand_ins = parted_links_};
  if (!entries_.empty()) thawed.page = qvMakeRef<qvPDFPage>(document_->Pdf());
  // Starts with what lies on the page now, and loses each annotation that can't be written as its
  // own.
  std::unordered_set<const qvPDFAnnot*> same;
  const bool has_original = original && original->WriteAnnotations();
  for (std::size_t i = 0; has_original && i < original->Pdf()->GetAnnotCount(); ++i)
    same.insert(original->Pdf()->GetAnnot(i));
  same.erase(nullptr);
  const std::size_t all = same.size();
  bool are_comments_same = true;
  for (const Entry& entry : entries_) {
    if (!entry.original) continue;
    // The order matters: TakeBack writes into the settings, so it is asked last, for a widget that
    // is still on the page and says something else.
    const bool is_same =
        same.contains(entry.original.get()) &&
        (IsSame(entry.description, Describe(*document_, *entry.original)) || TakeBack(entry));
    if (!is_same) same.erase(entry.original.get());
    are_comments_same &= is_same || !IsComment(*entry.original);
  }

  // A second pass, because the verdict on the comments isn't known before the first has seen every
  // entry.
  std::size_t originals = 0;
  for (const Entry& entry : entries_) {
    const bool is_original =
        same.contains(entry.original.get()) && (are_comments_same || !IsComment(*entry.original));
    originals += is_original;
    const auto* const widget = dynamic_cast<const Widget*>(entry.original.get());
    if (widget && !is_original) thawed.pictures.push_back(widget->GetFullName().ToUTF8());
    if (const qvRef<qvPDFAnnot>& annotation = is_original ? entry.original : entry.stand_in)
      thawed.page->AddAnnot(annotation);
    if (!is_original && entry.original && entry.stand_in)
      thawed.stand_ins[entry.original.get()] = {entry.stand_in};
  }
  // If three annotations were handed in and a fourth was added since, `all` is 4 and `originals`
  // at most 3, so the page doesn't count as unchanged.
  thawed.is_unchanged = has_original && originals == all;
  return thawed;
}
