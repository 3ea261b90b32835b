/*
 * Keeps the value of a text field in V or, for a password, in password_ beside an empty V.
 * WriteValue chooses the place by the password flag, and GetValue reads password_ first. FitValue
 * cuts values to the maximum length, while CutToRoom shortens typed text to what a widget has room
 * for.
 */
#include "report/fields/kinds/text_field.h"

#include <algorithm>

#include "platform/text.h"
#include "report/document/report_doc.h"
#include "report/fields/form.h"
#include "report/fields/widgets/field_appearance.h"

qvString qvTextField::GetValue() const {
  return password_ ? *password_ : GetKeys().GetValue().PDFText();
}

void qvTextField::Set(PDFFieldFlag flag, bool on) {
  const bool moves_value = flag == PDFFieldFlag::Password && Has(flag) != on;
  qvFieldEx::Set(flag, on);
  // GetValue still finds the text in its old place, and WriteValue goes by the new flag: when it
  // is switched on, "abc" moves from V to password_ and V becomes empty.
  if (moves_value) WriteValue(GetValue(), nullptr);
}

void qvTextField::SetMaxLength(std::int32_t length) {
  const qvString before = GetValue();
  GetKeys().MaxLen = std::max(length, 0);
  OutdateWidgets();
  StoreValue(before);
  if (IsInDocument() && !GetValue().IsEqual(before)) GetDocument()->GetForm().Calculate();
}

qvString qvTextField::CutToFit(const qvString& text, std::int32_t staying) const {
  if (GetMaxLength() == 0) return text;
  const std::u16string wide = text.ToWide();
  std::size_t end = 0;
  // With a maximum of 5 and 3 staying, 2 characters fit; without room the result is empty.
  for (std::int32_t room = GetMaxLength() - staying; room > 0 && end < wide.size(); --room)
    NextCharacter(wide, end);
  return text.Left(static_cast<int>(end));
}

void qvTextField::CutToRoom(qvFieldEvent& typed, Keys* widget) const {
  if (!Has(PDFFieldFlag::DoNotScroll) || typed.change.IsEmpty() || !GetDocument()) return;
  if (!widget) {  // it is enough to be seen in one of them
    const std::vector<Keys*> all = GetKeys().GetWidgets();
    const auto area = [](const Keys* one) {
      return one->GetRect().Width() * one->GetRect().Height();
    };
    const auto largest = std::ranges::max_element(all, {}, area);
    if (largest != all.end()) widget = *largest;
  }
  if (!widget || widget->GetRect().IsEmpty()) return;
  const auto [start, end] = std::minmax(typed.selection_start, typed.selection_end);
  const auto has_room = [&, from = start, to = end](int length) {
    qvString text = typed.value.Left(from);
    text.Append(typed.change.Left(length));
    text.Append(typed.value.Mid(to));
    return qvHasRoomFor(*this, *widget, text);
  };
  int most = typed.change.GetLength();
  if (has_room(most)) return;
  // Narrows the range between a length taken to fit and one that doesn't: of 10 typed characters
  // with room for 6, it ends at 6 and 7. The loop below then steps back to 6, and further past
  // blanks or half a character.
  for (int fitting = 0; most - fitting > 1;) {
    const int middle = fitting + (most - fitting) / 2;
    (has_room(middle) ? fitting : most) = middle;
  }
  const auto is_left_over = [](char16_t last) {
    return last <= u' ' || (last >= 0xD800 && last < 0xDC00);  // half a character
  };
  do {
    --most;
  } while (most > 0 && is_left_over(typed.change.GetAt(most - 1)));
  typed.change = typed.change.Left(most);
}

bool qvTextField::FitValue(qvString& value, const Keys*) const {
  value = CutToFit(value);
  return true;
}

// Of a password that was typed before, the file has only the stars.
bool qvTextField::HasValue(const qvString& value, const Keys* widget) const {
  const bool may_have_another = Has(PDFFieldFlag::Password) && !password_;
  return qvFieldEx::HasValue(value, widget) &&
         !(may_have_another && std::ranges::any_of(GetKeys().GetWidgets(), [](const Keys* shown) {
             return qvShowsStoredText(*shown);
           }));
}

void qvTextField::WriteValue(const qvString& value, const Keys*) {
  const bool is_secret = Has(PDFFieldFlag::Password);
  GetKeys().V = qvVariant::Text(is_secret ? qvString() : value);
  // Rich text from the old value would no longer match V.
  GetKeys().RV = {};
  password_ = is_secret ? std::optional(value) : std::nullopt;
  OutdateWidgets();
}

void qvTextField::CopyState(qvFieldEx& source) {
  qvFieldEx::CopyState(source);
  // The password isn't among the keys, so it is copied by itself. The source must be a text field
  // too.
  password_ = static_cast<qvTextField&>(source).password_;
}
