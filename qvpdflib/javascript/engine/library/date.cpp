/*
 * Gives scripts their Date: the constructor, its functions and the methods of dates. A JSDate
 * holds just one number, the time in milliseconds, and NaN marks an invalid date. Getters split
 * that time into local fields, while setters split it, replace some fields and put it together
 * again, with the conversions coming from date_fields.h. Each time that is stored goes through
 * JSClipTime, in the last constructor or in SetTime. The format functions print the present moment
 * and not a given date.
 */
#include "javascript/engine/library/date.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <iterator>
#include <limits>
#include <string>

#include "javascript/engine/library/library.h"
#include "javascript/engine/values/error.h"
#include "javascript/engine/values/numbers.h"
#include "platform/system/clock.h"

namespace {
// Year, month, day, hours, minutes, seconds and milliseconds, in the order of JSDateField, whose
// values serve as indexes.
constexpr std::size_t field_count = std::tuple_size_v<JSDateFields>;

double PresentTime() {
  return static_cast<double>(qvNowMilliseconds());
}

// Methods call this first, so one that was borrowed for another kind of object throws a TypeError
// before it does anything.
JSDate& ThisDate(JSEnvironment& environment, JSLocalRoots& roots) {
  JSDate* date = JSCast<JSDate>(environment.ThisValue());
  if (date == nullptr) {
    JSThrowError(JSErrorKind::TypeError, "Date method applied to an object which isn't a Date",
                 roots);
  }
  return *date;
}

// ---- Methods of dates ----

JSValue DateToText(JSEnvironment& environment, JSArguments, JSLocalRoots& roots) {
  return roots.NewString(JSDateToText(ThisDate(environment, roots).Time()));
}

JSValue GetTime(JSEnvironment& environment, JSArguments, JSLocalRoots& roots) {
  return ThisDate(environment, roots).Time();
}

JSValue SetTime(JSEnvironment& environment, JSArguments arguments, JSLocalRoots& roots) {
  JSDate& date = ThisDate(environment, roots);
  date.SetTime(arguments[0].ToNumber(roots));
  // Returns what was stored, which can differ from the argument: 1.7 is kept as 1, and a time out
  // of range as NaN.
  return date.Time();
}

template <JSDateField field>
JSValue GetField(JSEnvironment& environment, JSArguments, JSLocalRoots& roots) {
  const JSDate& date = ThisDate(environment, roots);
  // The check must come first, because splitting a time casts it to an integer, which NaN doesn't
  // allow.
  return date.IsValid() ? JSLocalFields(date.Time())[field] : js_not_a_number;
}

JSValue GetDay(JSEnvironment& environment, JSArguments, JSLocalRoots& roots) {
  const JSDate& date = ThisDate(environment, roots);
  return date.IsValid() ? JSLocalWeekday(date.Time()) : js_not_a_number;
}

// Sets a field, and those after it for which there are arguments.
void SetFields(JSDate& date, JSDateField first, std::size_t most, JSArguments arguments,
               JSLocalRoots& roots) {
  double values[field_count];
  // At least one argument is read even if none was given, and those beyond the limit are ignored:
  // setFullYear takes 3 at most, so a fourth isn't even converted.
  const std::size_t count = std::clamp<std::size_t>(arguments.Count(), 1, most);
  for (std::size_t i = 0; i < count; ++i) {
    // All arguments are converted before the date is looked at, since converting an object can run
    // script code that changes this very date.
    values[i] = arguments[i].ToNumber(roots);
  }
  // An invalid date becomes valid only by a year.
  if (!date.IsValid() && first != JSYear) return;
  // An invalid date starts from midnight on January 1, 1970, so setting only the year 2000 gives
  // January 1, 2000. Fields needn't fit together: month 1 set on January 31, 2023 asks for
  // February 31 and gives March 3.
  JSDateFields fields = date.IsValid() ? JSLocalFields(date.Time()) : JSDateFields{1970, 0, 1};
  std::copy_n(values, count, fields.begin() + first);
  date.SetTime(JSTimeFromLocalFields(fields));
}

// The limit keeps the date setters from running on into the time of day, as setDate would with a
// second argument.
template <JSDateField first, std::size_t most>
JSValue SetDateFields(JSEnvironment& environment, JSArguments arguments, JSLocalRoots& roots) {
  JSDate& date = ThisDate(environment, roots);
  SetFields(date, first, most, arguments, roots);
  return date.Time();
}

// Takes the field and all smaller ones, down to milliseconds: setHours has room for 4 arguments
// and setSeconds for 2. Without arguments it throws, where the date setters go on.
template <JSDateField first>
JSValue SetTimeFields(JSEnvironment& environment, JSArguments arguments, JSLocalRoots& roots) {
  // Indexed by the distance from JSHours, so the template works only for hours, minutes and
  // seconds, in this order.
  constexpr std::string_view names[] = {"setHours", "setMinutes", "setSeconds"};
  JSDate& date = ThisDate(environment, roots);
  if (arguments.Count() == 0) {
    JSThrowError(JSErrorKind::TypeError,
                 std::string(names[first - JSHours]) + " method requires at least one argument ",
                 roots);
  }
  SetFields(date, first, field_count - first, arguments, roots);
  return date.Time();
}

// valueOf is getTime, which lets scripts subtract and compare dates as numbers. setYear does the
// same as setFullYear and adds no 1900 to a short year.
constexpr JSMethod date_methods[] = {
    {"getFullYear", 0, GetField<JSYear>},
    {"getMonth", 0, GetField<JSMonth>},
    {"getDate", 0, GetField<JSDay>},
    {"getDay", 0, GetDay},
    {"getHours", 0, GetField<JSHours>},
    {"getMinutes", 0, GetField<JSMinutes>},
    {"getSeconds", 0, GetField<JSSeconds>},
    {"toString", 0, DateToText},
    {"getTime", 0, GetTime},
    {"valueOf", 0, GetTime},
    {"setTime", 1, SetTime},
    {"setFullYear", 3, SetDateFields<JSYear, 3>},
    {"setYear", 3, SetDateFields<JSYear, 3>},
    {"setMonth", 2, SetDateFields<JSMonth, 2>},
    {"setDate", 1, SetDateFields<JSDay, 1>},
    {"setHours", 1, SetTimeFields<JSHours>},
    {"setMinutes", 1, SetTimeFields<JSMinutes>},
    {"setSeconds", 1, SetTimeFields<JSSeconds>},
};

// ---- Functions of the constructor ----

JSValue Parse(JSEnvironment&, JSArguments arguments, JSLocalRoots& roots) {
  // Gives a time and not a date object; text that can't be read gives NaN.
  return JSDateFromText(arguments[0].ToString(roots)->Text());
}

// The formats that a script can name, or give by number. A few numbers mean something else.
struct Format {
  std::string_view name;
  std::string_view pattern;
  std::string_view numbered_pattern = {};
};
// The position of a row is its number in scripts, counted from 0, so a new row belongs at the end.
// Number 18 has a pattern of its own: it prints "Jan 5, 24" where its name prints "Jan 5, 2024".
constexpr Format formats[] = {
    {"m/d", "%#m/%#d"},
    {"m/d/yy", "%#m/%#d/%y"},
    {"m/d/yyyy", "%#m/%#d/%Y"},
    {"mm/dd/yy", "%m/%d/%y"},
    {"mm/dd/yyyy", "%m/%d/%Y"},
    {"mm/yy", "%m/%y"},
    {"mm/yyyy", "%m/%Y"},
    {"d-mmm", "%#d-%b"},
    {"d-mmm-yy", "%#d-%b-%y"},
    {"d-mmm-yyyy", "%#d-%b-%Y"},
    {"dd-mmm-yy", "%d-%b-%y"},
    {"dd-mmm-yyyy", "%d-%b-%Y"},
    {"yy-mm-dd", "%y-%m-%d"},
    {"yyyy-mmm-dd", "%Y-%m-%d"},
    {"mmm-yy", "%b-%y"},
    {"mmm-yyyy", "%b-%Y"},
    {"mmmm-yy", "%B-%y"},
    {"mmmm-yyyy", "%B-%Y"},
    {"mmm d, yyyy", "%b %#d, %Y", "%b %#d, %y"},
    {"mmmm d, yyyy", "%B %#d, %Y"},
    {"m/d/yy h:MM tt", "%#m/%#d/%y  %#I:%M %p"},
    {"m/d/yyyy h:MM tt", "%#m/%#d/%Y  %#H:%M %p"},
    {"m/d/yy HH:MM", "%#m/%#d/%y  %H:%M"},
    {"m/d/yyyy HH:MM", "%#m/%#d/%Y  %H:%M"},
};

JSValue FormatByNumber(JSEnvironment&, JSArguments arguments, JSLocalRoots& roots) {
  constexpr double highest = std::numeric_limits<std::int32_t>::max();
  constexpr double lowest = std::numeric_limits<std::int32_t>::min();
  const double wanted = std::trunc(arguments[0].ToNumber(roots));
  // Casting a double that doesn't fit an int is undefined, so such values, and NaN, which fails
  // both comparisons, become the lowest int and are reported as out of range below. 2.9 was cut to
  // 2 before.
  const int number =
      wanted >= lowest && wanted <= highest ? static_cast<int>(wanted) : static_cast<int>(lowest);
  if (number < 0 || number >= static_cast<int>(std::size(formats))) {
    // A wrong number gives the script a text to read and no exception; FormatByName does the same.
    return roots.NewString("Error : out of range : " + std::to_string(number));
  }
  const Format& format = formats[number];
  return roots.NewString(
      JSFormatNow(format.numbered_pattern.empty() ? format.pattern : format.numbered_pattern));
}

JSValue FormatByName(JSEnvironment&, JSArguments arguments, JSLocalRoots& roots) {
  const std::string_view name = arguments[0].ToString(roots)->Text();
  // The name must match exactly, including capitals, which tell minutes from months.
  const auto format = std::ranges::find(formats, name, &Format::name);
  if (format == std::end(formats)) {
    return roots.NewString("Error format : " + std::string(name));
  }
  return roots.NewString(JSFormatNow(format->pattern));
}

constexpr JSMethod date_functions[] = {
    {"parse", 1, Parse}, {"format", 1, FormatByNumber}, {"formatEx", 1, FormatByName}};

// Without new, Date ignores its arguments and gives the present time as text.
JSValue CallDate(JSEnvironment&, JSArguments, JSLocalRoots& roots) {
  return roots.NewString(JSDateToText(PresentTime()));
}

double TimeFromArguments(JSArguments arguments, JSLocalRoots& roots) {
  if (arguments.Count() == 0) return PresentTime();
  if (arguments.Count() == 1) {
    // An object is reduced to a simple value first, so one that turns into a string is parsed like
    // a string.
    const JSValue value = arguments[0].ToPrimitive(roots);
    return value.IsString() ? JSDateFromText(value.AsString()->Text()) : value.ToNumber(roots);
  }
  // The day starts at 1 and the rest at 0, so a year and a month alone mean midnight on the first
  // of that month.
  JSDateFields fields = {0, 0, 1};
  for (std::size_t i = 0; i < std::min(fields.size(), arguments.Count()); ++i) {
    fields[i] = arguments[i].ToNumber(roots);
  }
  double& year = fields[JSYear];
  // Only here do short years count from 1900: 99 becomes 1999, while 100 stays. NaN fails the test
  // and makes the date invalid in the conversion.
  if (year >= 0 && year <= 99) year += 1900;
  return JSTimeFromLocalFields(fields);
}

JSValue ConstructDate(JSEnvironment&, JSArguments arguments, JSLocalRoots& roots) {
  return roots.Make<JSDate>(TimeFromArguments(arguments, roots));
}
}  // namespace

JSDate::JSDate(JSHeap& heap, double time) : JSDate(heap, time, heap.GetDatePrototype()) {}

JSDate::JSDate(JSHeap& heap) : JSDate(heap, PresentTime()) {}

// The factors turn the ints into doubles, which the braces wouldn't do silently. Fields out of
// range carry over, so month 12 is January of the next year.
JSDate::JSDate(JSHeap& heap, int year, int month, int day, int hours, int minutes, int seconds,
               int milliseconds)
    : JSDate(heap, JSTimeFromLocalFields({1.0 * year, 1.0 * month, 1.0 * day, 1.0 * hours,
                                          1.0 * minutes, 1.0 * seconds, 1.0 * milliseconds})) {}

// The other constructors all end here, so none of them can store a time that wasn't clipped.
JSDate::JSDate(JSHeap& heap, double time, JSObject* prototype)
    : JSObject(heap, prototype, JSClass::Date), time_(JSClipTime(time)) {}

JSObject* JSCreateDatePrototype(JSLocalRoots& roots) {
  // The prototype is itself a date, an invalid one, so date methods called on it answer NaN or
  // "Invalid Date" and don't throw. It inherits from the object prototype.
  auto* prototype = roots.Make<JSDate>(js_not_a_number, roots.Heap().GetObjectPrototype());
  JSPutMethods(prototype, date_methods, JSDontEnum | JSDontDelete, roots);
  return prototype;
}

JSFunction* JSCreateDateConstructor(JSLocalRoots& roots) {
  // The first function answers plain calls, the second those with new.
  auto* constructor = roots.Make<JSNativeFunction>(CallDate, 1, ConstructDate);
  JSPutMethods(constructor, date_functions, JSDontEnum | JSDontDelete, roots);
  return constructor;
}
