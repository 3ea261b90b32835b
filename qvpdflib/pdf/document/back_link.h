// The way from an object up to the one that holds it. An ordinary link would keep both alive for
// ever; this one lets go of an object that nobody else wants.
#pragma once

#include "pdf/syntax/reading/source.h"

template <class T>
class qvPDFBackLink {
 public:
  // What the file says.
  void Read(qvVariant value, qvPDFSource* source, std::string_view type_name) {
    read_.SetOrigin(source, type_name);
    read_.SetValue(std::move(value));
    object_.reset();
  }
  T* Get() const { return object_ ? object_.get() : read_.Get(); }
  void Set(T* object) {
    read_.Clear();
    object_ = qvWeak<T>(object);
  }
  void Clear() { Set(nullptr); }

  // "/Parent 12 0 R", or nothing.
  void Write(std::string_view key, StreamWrapper& stream) const {
    if (T* const object = object_.get())
      stream.WriteKey(key, qvVariant::Object(qvRef<T>(object)));
    else
      stream.WriteKey(key, read_.GetValue(), read_.GetSource());
  }

 private:
  qvPDFLink<T> read_;
  qvWeak<T> object_;
};
