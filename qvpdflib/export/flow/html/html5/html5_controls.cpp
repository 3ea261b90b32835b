// Form fields as the controls of a form, each in a tinted box that marks its area.
#include <algorithm>
#include <cmath>

#include "core/vocabulary.h"
#include "export/flow/html/html5/html5_dc.h"
#include "export/flow/html/html5/svg_shapes.h"
#include "pdf/document/joining/new_name.h"
#include "report/fields/kinds/button_field.h"

namespace html {
namespace {

using ObjectType = Varkel::Folvane::IqvObjectType;

// Attributes start with a blank, as they directly follow the tag. Content is written only for
// elements that have an end tag, which an input has not.
struct Control {
  std::string_view tag;
  std::string attributes = {};
  std::string content = {};
};

std::string OptionOf(std::u16string_view text, std::string_view attributes) {
  const std::string escaped = EscapeText(text);
  return (Markup() << "<option" << attributes << " value=\"" << escaped << "\">" << escaped
                   << "</option>\n")
      .Take();
}

// The items are the lines of field.text. "a\nb" gives two, and "a\n" gives "a" and an empty one,
// since the loop still runs when the position equals the size. An empty text has no items.
Control MakeList(const qvDC::FormField& field, std::u16string_view shown_text) {
  constexpr std::int32_t list_box = 2;
  constexpr std::string_view selected = " selected=\"selected\"";
  Control control{"select"};
  std::int32_t count = 0;
  for (std::size_t at = 0, end; !field.text.empty() && at <= field.text.size(); at = end + 1) {
    end = std::min(field.text.find(u'\n', at), field.text.size());
    // The search needs field.selected in ascending order; its numbers count items from 0.
    const bool is_selected = std::ranges::binary_search(field.selected, count++);
    control.content += OptionOf(field.text.substr(at, end - at), is_selected ? selected : "");
  }
  if (field.subtype == list_box) {
    // At least two rows, because a browser shows a select of size 1 as a drop-down list.
    control.attributes = " size=\"" + std::to_string(std::max(count, 2)) + "\"";
    // The general value flag means multiple selection here, a tick in MakeButton and a password
    // input in MakeControl.
    if (field.value) control.attributes += " multiple";
  } else if (field.selected.empty()) {
    // A browser would choose the first item.
    control.content += OptionOf(shown_text, std::string(selected) + " hidden");
  }
  return control;
}

Control MakeButton(const qvDC::FormField& field, std::u16string_view caption) {
  if (field.subtype == static_cast<std::int32_t>(qvButtonField::Kind::PushButton))
    return {"input", " value=\"" + EscapeText(caption) + "\" type=\"submit\""};
  // Every kind other than a push button becomes a checkbox.
  return {"input", field.value ? " value=\"1\" type=\"checkbox\" checked"
                               : " value=\"0\" type=\"checkbox\""};
}

Control MakeControl(const qvDC::FormField& field, std::u16string_view shown_text) {
  const auto type = static_cast<ObjectType>(field.type);
  if (type == ObjectType::qvObjectTypeSelection) return MakeList(field, shown_text);
  if (type == ObjectType::qvObjectTypeCheckBox) return MakeButton(field, shown_text);
  // The input gets a fixed value, and the field's own text is not written into the page.
  if (field.value) return {"input", " value=\"97068\" type=\"password\""};
  // Words that only the appearance shows become a placeholder, so they are visible without being
  // the value that the form sends.
  if (field.text.empty() && !shown_text.empty())
    return {"textarea", " placeholder=\"" + EscapeText(shown_text) + "\""};
  return {"textarea", {}, EscapeText(field.text)};
}

// Amounts stand at the right edge of their column.
std::string_view AlignmentOf(const qvRectF& line, const qvRectF& box, float size) {
  const float before = line.left - box.left;
  const float behind = box.right - line.right;
  // The order of the tests matters: a line that starts within one font size of the left edge
  // counts as left, even if it fills the box. With size 10 and a box from 0 to 200, a line from
  // 150 to 198 is 2 from the right and goes right; one from 80 to 120 has equal margins and is
  // centered.
  if (before < size) return {};
  if (behind < size / 2) return " text-align:right;";
  return std::fabs(before - behind) < size / 4 ? " text-align:center;" : "";
}

}  // namespace

// Ids have no blanks, and each stands once on a page; pages and clips have ids, too.
std::string qvHtml5DC::MakeIdOfField(std::string_view name) {
  std::string id(name);
  // Where char is signed, bytes of non-ASCII UTF-8 letters are negative; the first test keeps them
  // from being replaced.
  std::ranges::replace_if(
      id, [](char c) { return c >= 0 && c <= ' '; }, '_');
  // A field called "Page_1" becomes "Field_Page_1" and cannot catch the links to that page.
  if (id.empty() || id.starts_with("Page_") || id.starts_with("clip")) id.insert(0, "Field_");
  id = qvMakeNewName(id, [&](const std::string& text) { return ids_of_fields_.contains(text); });
  // Must follow the naming, so that the next field of the same name finds this id taken.
  ids_of_fields_.insert(id);
  return id;
}

void qvHtml5DC::BeginFormField(const FormField& field) {
  FlushText();
  const auto type = static_cast<ObjectType>(field.type);
  // For other object types field_ stays unset, and EndFormField then writes no control.
  if (type == ObjectType::qvObjectTypeField || type == ObjectType::qvObjectTypeCheckBox ||
      type == ObjectType::qvObjectTypeSelection)
    field_ = OpenField{field};
}

void qvHtml5DC::EndFormField() {
  // Text still waiting belongs to the field's appearance and has to go out while field_ is set.
  FlushText();
  if (!field_) return;
  const OpenField field = *std::exchange(field_, std::nullopt);
  const qvRect& rect = field.description.rect;
  const qvRectF box = GetMatrixToPaper().BoundsOf(
      {static_cast<float>(rect.left), static_cast<float>(rect.top), static_cast<float>(rect.right),
       static_cast<float>(rect.bottom)});
  // Empty styles keep the control out of any clip or mask that earlier drawing needed.
  wrappers_.Enter({});
  markup_ << "<div style=\"position:absolute; " << ToPointBox(box) << "margin:0pt; overflow:hidden;"
          << "background-color:#b2ffff;color:#ff0000;opacity:0.4;border:1pt; z-index=3; ";
  if (field.style) {
    markup_ << StyleOfFont(*field.style);
  } else {
    // Without a font from the appearance, the size is 80% of the height, up to 11pt: 200 twips
    // give 8pt, while 400 would give 16 and are held at 11.
    markup_ << "font-family:Arial; font-size:" << std::min(ToPoints(box.Height() * 0.8), 11.0)
            << "pt; font-style:normal; color:#000000; ";
  }
  // The letters of a low field stay within it.
  markup_ << "line-height:min(1.15em," << ToPoints(box.Height()) << "pt); ";

  const Control control = MakeControl(field.description, field.shown_text);
  // The id is made unique, but the name stays as it is, so fields that share a name still share it
  // in the form.
  markup_ << "\" >\n<" << control.tag << control.attributes << " id=\""
          << EscapeText(MakeIdOfField(field.description.name)) << "\" name=\""
          << EscapeText(field.description.name)
          << "\" style=\"overflow:hidden; z-index:4; background-color:transparent; color:black; "
             "border:none; display:block; width:100%; height:100%; margin:0; padding:0; "
             "font:inherit; resize:none;"
          << (field.style ? AlignmentOf(field.first_line, box, field.style->size) : "") << "\">\n";
  // A line break at the end would be part of a text's value.
  if (control.tag != "input") markup_ << control.content << "</" << control.tag << ">\n";
  markup_ << "\n</div>\n";
}

}  // namespace html
