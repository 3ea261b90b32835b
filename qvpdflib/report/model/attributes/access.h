// Makes the accessors of attribute rows from two small functions, one that gives a value and one
// that takes it:
//   qvAccess<qvLine>([](const qvLine& line) { return line.GetPrintWhen(); },
//                    [](qvLine& line, AttributeValue&& value) { ... })
// They must capture nothing, so that a row stays constant data.
#pragma once

#include "report/model/attributes/attribute_value.h"

template <class C, class Get, class Set>
constexpr AttributeAccess qvAccess(Get, Set) {
  return {[](const qvObject& object, const Attribute&) -> AttributeValue {
            return Get{}(static_cast<const C&>(object));
          },
          [](qvObject& object, const Attribute&, AttributeValue&& value) {
            Set{}(static_cast<C&>(object), std::move(value));
          },
          nullptr};
}

// For values that are only read.
template <class C, class Get>
constexpr AttributeAccess qvAccess(Get get) {
  return qvAccess<C>(get, [](C&, AttributeValue&&) {});
}

// References to shared objects: a function that gives the place, or null.
template <class C, class Find>
constexpr AttributeAccess qvAccessReference(Find) {
  return {nullptr, nullptr, [](qvObject& object, bool make) -> qvSharedReference* {
            return Find{}(static_cast<C&>(object), make);
          }};
}

// Values that are a member, with nothing else to do when they change:
// qvAccessMember<&qvLayer::x_>().
template <auto Member, class C, class T>
constexpr AttributeAccess qvAccessMemberOf(T C::*) {
  return qvAccess<C>([](const C& object) { return AttributeValue(object.*Member); },
                     [](C& object, AttributeValue&& value) {
                       if constexpr (std::is_same_v<T, qvString>) {
                         object.*Member = value.ToString();
                       } else if constexpr (std::is_floating_point_v<T>) {
                         object.*Member = value.ToFloat();
                       } else if constexpr (std::is_same_v<T, bool>) {
                         object.*Member = value.ToInteger() != 0;
                       } else {
                         object.*Member = static_cast<T>(value.ToInteger());
                       }
                     });
}
template <auto Member>
constexpr AttributeAccess qvAccessMember() {
  return qvAccessMemberOf<Member>(Member);
}

// What can be set (Attribute::Check): numbers from that one on.
template <int least>
HRESULT qvIsNoLess(qvObject&, AttributeValue& value) {
  return value.ToInteger() >= least ? S_OK : E_INVALIDARG;
}
// The same up to that one: numbers that each have a meaning.
template <int least, int most>
HRESULT qvIsWithin(qvObject&, AttributeValue& value) {
  return value.ToInteger() >= least && value.ToInteger() <= most ? S_OK : E_INVALIDARG;
}
