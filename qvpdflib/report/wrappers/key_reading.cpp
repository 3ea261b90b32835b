// The keys of PDF objects as automation values.
#include <utility>

#include "pdf/syntax/reading/source.h"
#include "platform/text.h"
#include "report/wrappers/key_values.h"

namespace {

BSTR WidenKeyText(std::string_view bytes) {
  const bool is_marked = bytes.starts_with("\xFE\xFF");
  return is_marked ? qvString::FromPDFText(bytes).ToWide() : Windows1252ToWide(bytes);
}

template <class To, class From, class Convert>
VARIANT ListOf(const From& elements, const Convert& convert) {
  SAFEARRAY<To> list;
  for (const auto& element : elements)
    list.push_back(static_cast<To>(convert(element)));
  return VARIANT(std::move(list));
}

class KeyReader {
 public:
  KeyReader(qvPDFSource* source, const qvObjectWrapping& wrap) : source_(source), wrap_(wrap) {}

  // A dictionary in place becomes an object, which the value holds from here on.
  VARIANT Follow(const qvPDFObjectReader& origin, qvVariant& value) const {
    qvPDFLink<qvPDFCoreObject> link;
    static_cast<qvPDFObjectReader&>(link) = origin;
    link.SetValue(value);
    qvPDFCoreObject* const object = link.Get();
    value = link.GetValue();
    return object ? VARIANT(wrap_(*object)) : VARIANT();
  }

  VARIANT ReadLink(qvPDFLinkBase& link) const {
    qvVariant value = link.GetValue();
    VARIANT object = Follow(link, value);
    link.SetValue(std::move(value));
    return object;
  }

  VARIANT ReadLinks(qvPDFObjArrayBase& links) const {
    CVariantArray values = links.GetValues();
    SAFEARRAY<VARIANT> objects;
    for (qvVariant& value : values)
      objects.push_back(Follow(links, value));
    links.SetValues(std::move(values));
    return VARIANT(std::move(objects));
  }

  VARIANT ReadArray(CVariantArray& array, int depth = 0) {
    constexpr int deepest = 32;
    if (depth > deepest || array.GetCount() > elements_left_) return {};
    elements_left_ -= array.GetCount();
    SAFEARRAY<VARIANT> elements;
    for (qvVariant& element : array)
      elements.push_back(ReadElement(element, depth));
    return VARIANT(std::move(elements));
  }

 private:
  VARIANT ReadElement(qvVariant& value, int depth) {
    using Tag = qvVariant::Tag;
    switch (value.GetTag()) {
      case Tag::Integer:
        if (std::in_range<std::int32_t>(value.ToInteger64())) return VARIANT(value.ToInteger());
        [[fallthrough]];
      case Tag::Double:
        return VARIANT(value.ToDouble());
      case Tag::Float:
        return VARIANT(static_cast<float>(value.ToDouble()));
      case Tag::Boolean:
        return VARIANT(value.ToBoolean());
      case Tag::ByteString:
      case Tag::WideText:
        return VARIANT(value.PDFText().ToWide());
      case Tag::Array:
        return ReadArray(*value.GetArray(), depth + 1);
      case Tag::Reference:
        if (qvVariant found = source_ ? source_->Resolve(value) : qvVariant();
            !found.GetDictionary())
          return ReadElement(found, depth);
        [[fallthrough]];
      case Tag::Dictionary:
      case Tag::Object: {
        qvPDFObjectReader origin;
        origin.SetOrigin(source_, "PDFCoreObject");
        return Follow(origin, value);
      }
      default:
        return {};
    }
  }

  qvPDFSource* source_;
  const qvObjectWrapping& wrap_;
  std::size_t elements_left_ = 1 << 20;  // arrays can refer to themselves
};

}  // namespace

VARIANT qvReadKey(qvPDFCoreObject& object, const DictionaryEntries& key,
                  const qvObjectWrapping& wrap) {
  using enum KeyType;
  KeyReader reader(object.GetSource(), wrap);
  switch (key.type) {
    case Name:
      return VARIANT(Windows1252ToWide(key.Member<qvName>(object).View()));
    case NameOrText:
      return VARIANT(key.Member<qvVariant>(object).PDFText().ToWide());
    case Text:
      return VARIANT(WidenKeyText(key.Member<std::string>(object)));
    case String:
      return VARIANT(key.Member<qvString>(object).ToWide());
    case Byte:
      return VARIANT(std::int16_t{key.Member<std::uint8_t>(object)});
    case Short:
      return VARIANT(static_cast<std::int16_t>(key.Member<std::uint16_t>(object)));
    case Integer:
      return VARIANT(key.Member<std::int32_t>(object));
    case Boolean:
      return VARIANT(key.Member<bool>(object));
    case Real:
      return VARIANT(static_cast<float>(key.Member<double>(object)));
    case Integers:
      return ListOf<std::int32_t>(key.Member<qvArray<std::int32_t>>(object), std::identity());
    case Reals:
      return ListOf<float>(key.Member<qvArray<double>>(object), std::identity());
    case Block:
      return ListOf<std::uint8_t>(key.Member<std::string>(object), std::identity());
    case Names:
      return ListOf<BSTR>(key.Member<qvArray<qvName>>(object),
                          [](const qvName& name) { return Windows1252ToWide(name.View()); });
    case Values: {
      auto& values = key.Member<CVariantArray>(object);
      return values.IsEmpty() ? VARIANT() : reader.ReadArray(values);
    }
    case Object:
      return reader.ReadLink(key.Member<qvPDFLinkBase>(object));
    case Objects:
      return reader.ReadLinks(key.Member<qvPDFObjArrayBase>(object));
    default:
      return {};
  }
}
