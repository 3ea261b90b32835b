// The dates of scripts: an object around a time, which date_fields.h explains.
#pragma once

#include "javascript/engine/library/date_fields.h"
#include "javascript/engine/values/object.h"

class JSDate final : public JSObject {
 public:
  static constexpr JSClass kind = JSClass::Date;

  JSDate(JSHeap& heap, double time);
  // A date that stands for a local date and time of day; months count from 0.
  JSDate(JSHeap& heap, int year, int month, int day, int hours = 0, int minutes = 0,
         int seconds = 0, int milliseconds = 0);
  // With the present time.
  explicit JSDate(JSHeap& heap);
  JSDate(JSHeap& heap, double time, JSObject* prototype);

  double Time() const { return time_; }
  void SetTime(double time) { time_ = JSClipTime(time); }
  bool IsValid() const { return time_ == time_; }

  // Local fields; -1 for an invalid date.
  int GetYear() const { return GetField(JSYear); }
  int GetMonth() const { return GetField(JSMonth); }
  int GetDayOfMonth() const { return GetField(JSDay); }
  int GetHours() const { return GetField(JSHours); }
  int GetMinutes() const { return GetField(JSMinutes); }
  int GetSeconds() const { return GetField(JSSeconds); }
  int GetWeekday() const { return IsValid() ? JSLocalWeekday(time_) : -1; }

 private:
  int GetField(JSDateField field) const {
    return IsValid() ? static_cast<int>(JSLocalFields(time_)[field]) : -1;
  }

  double time_;
};
