#include "psinterpreter/objects/description.h"

#include <algorithm>

#include "psinterpreter/objects/conversions.h"
#include "psinterpreter/objects/memory.h"

namespace {

class Describer {
 public:
  explicit Describer(const std::function<void(std::string_view)>& write) : write_(write) {}

  void Add(const psObject& object) {
    if (text_.size() > piece_size) Flush();
    if (object.Is(psType::Array) && object.IsReadable()) return AddArray(object);
    if (object.Is(psType::String) && object.IsReadable()) return AddString(object.AsText());
    switch (object.Type()) {
      case psType::Null:
        text_ += "null";
        break;
      case psType::Name:
        if (!object.IsExecutable()) text_ += '/';
        [[fallthrough]];
      case psType::Boolean:
      case psType::Integer:
      case psType::Real:
        text_ += psObjectToText(object);
        break;
      case psType::Operator:
        text_.append("--").append(object.AsOperator().name).append("--");
        break;
      case psType::FontId:
        text_ += "-fontID-";
        break;
      default: {
        const std::string_view type = psTypeName(object);
        text_.append("-").append(type.substr(0, type.rfind("type"))).append("-");
      }
    }
  }

  void Flush() {
    write_(text_);
    text_.clear();
  }

 private:
  static constexpr std::size_t piece_size = 4096;

  void AddArray(const psObject& array) {
    const auto is_it = [&](const psObject& open) { return open.IsIdentical(array); };
    if (std::ranges::any_of(open_, is_it)) {
      text_ += "\t...Recursive object definition";
      return;
    }
    const Limits::Level level(array.Storage()->Memory().GetLimits());
    if (!level) psThrow(psErrorCode::LimitCheck);
    open_.push_back(array);
    text_ += array.IsExecutable() ? '{' : '[';
    for (const psObject& element : array.AsArray()) {
      if (&element != array.AsArray().data()) text_ += ' ';
      Add(element);
    }
    text_ += array.IsExecutable() ? '}' : ']';
    open_.pop_back();
  }

  void AddString(std::string_view string) {
    constexpr std::string_view special = "\n\r\t\b\f\\()", letters = "nrtbf\\()";
    text_ += '(';
    for (const char character : string) {
      const auto byte = static_cast<std::uint8_t>(character);
      if (const std::size_t at = special.find(character); at != special.npos) {
        text_ += {'\\', letters[at]};
      } else if (byte < ' ' || byte > '~') {
        const auto digit = [&](int shift) { return static_cast<char>('0' + (byte >> shift & 7)); };
        text_ += {'\\', digit(6), digit(3), digit(0)};
      } else {
        text_ += character;
      }
    }
    text_ += ')';
  }

  const std::function<void(std::string_view)>& write_;
  std::string text_;
  std::vector<psObject> open_;
};

}  // namespace

void psDescribeObject(const psObject& object, const std::function<void(std::string_view)>& write) {
  Describer describer(write);
  describer.Add(object);
  describer.Flush();
}
