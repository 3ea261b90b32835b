// "event" as the AF functions use it. What can't be read is a TypeError.
#pragma once

#include <string>
#include <string_view>

#include "javascript/engine/values/function.h"

// In characters.
struct AFKeystroke {
  std::u32string value;
  std::u32string change;
  // Of the selection that the change replaces; both lie within the value.
  std::size_t start;
  std::size_t end;

  std::u32string Staying() const { return value.substr(0, start) + value.substr(end); }
  // A mask has no place for it.
  bool Overflows(std::size_t places) const {
    return change.size() + value.size() - (end - start) > places || start >= places;
  }
};

class AFEvent {
 public:
  explicit AFEvent(JSLocalRoots& roots);

  std::string_view GetValue() const;  // good for as long as the roots
  bool WillCommit() const;
  bool IsCalculation() const;
  AFKeystroke GetKeystroke() const;
  JSValue GetTarget() const;
  // That of the field's own number format; a comma when it has none.
  char GetDecimalMark() const;

  void SetValue(std::string_view text) const { SetValue(roots_.NewString(text)); }
  void SetValue(JSString* text) const { event_->Put("value", text, roots_); }
  void SetChange(std::u32string_view text) const;
  void SetResult(bool goes_on) const { event_->Put("rc", goes_on, roots_); }

 private:
  JSLocalRoots& roots_;
  JSObject* event_;
};

// A property as text; a TypeError with that message when reading or converting it throws.
JSString* AFReadText(JSValue object, std::string_view name, std::string_view message,
                     JSLocalRoots& roots);

void AFNeedArguments(JSArguments arguments, std::size_t count, JSLocalRoots& roots);
void AFNeedAtLeast(JSArguments arguments, std::size_t count, JSLocalRoots& roots);
// The number as an index into a table of that size; the size itself when it is none.
std::size_t AFTableIndex(double number, std::size_t size);
// With six decimals.
std::string AFWriteNumber(double number);
