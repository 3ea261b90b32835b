/*
 * Writes objects as source text into a buffer and hands that to the caller's function piece by
 * piece. Add picks the form for one object and calls itself through the containers for what they
 * hold, while a list of the open containers stops those that hold themselves. There are two ways
 * in: describing one object shows a dictionary by its type alone, while dumping a list of objects
 * also writes out the entries. Both must end with a Flush, or the last piece would be lost.
 */
#include "psinterpreter/objects/description.h"

#include <algorithm>
#include <string>

#include "psinterpreter/objects/conversions.h"
#include "psinterpreter/objects/dictionary.h"
#include "psinterpreter/objects/memory.h"

namespace {

class Describer {
 public:
  // The function is kept by reference and must outlive the describer. Dictionaries are not opened
  // in this form.
  explicit Describer(const std::function<void(std::string_view)>& write) : write_(write) {}
  // Of dictionaries, all entries but those of the skipped one.
  Describer(const std::function<void(std::string_view)>& write, const psDict* skipped)
      : write_(write), skipped_(skipped), has_entries_(true) {}

  void Add(const psObject& object) {
    // Tested between objects, so 4096 is a threshold and no maximum: a long string goes out in one
    // larger piece.
    if (text_.size() > piece_size) Flush();
    // Arrays and strings that may not be read fall through to the last case and show only their
    // type.
    if (object.Is(psType::Array) && object.IsReadable()) return AddArray(object);
    if (has_entries_ && object.Is(psType::Dict)) return AddDictionary(object);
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
        // A type name such as dicttype becomes -dict-. One without that ending is kept whole,
        // since `substr` takes npos as up to the end.
        text_.append("-").append(type.substr(0, type.rfind("type"))).append("-");
      }
    }
  }

  void AddLine(std::size_t place, const psObject& object) {
    text_.append("[").append(std::to_string(place)).append("] ");
    Add(object);
    text_ += '\n';
  }

  void Flush() {
    write_(text_);
    text_.clear();
  }

 private:
  static constexpr std::size_t piece_size = 4096;

  template <class AddElements>
  void AddContainer(const psObject& container, AddElements add_elements) {
    // Just the containers around this one are compared. An array that occurs twice side by side is
    // therefore written twice, and one that holds itself ends in the message.
    const auto is_it = [&](const psObject& open) { return open.IsIdentical(container); };
    if (std::ranges::any_of(open_, is_it)) {
      text_ += "\t...Recursive object definition";
      return;
    }
    // Lives until the elements are written, so that it counts depth and not the number of
    // containers.
    const Limits::Level level(container.Storage()->Memory().GetLimits());
    if (!level) psThrow(psErrorCode::LimitCheck);
    open_.push_back(container);
    add_elements();
    open_.pop_back();
  }

  void AddArray(const psObject& array) {
    AddContainer(array, [&] {
      text_ += array.IsExecutable() ? '{' : '[';
      for (const psObject& element : array.AsArray()) {
        // Told by its address, the first element gets no space before it.
        if (&element != array.AsArray().data()) text_ += ' ';
        Add(element);
      }
      text_ += array.IsExecutable() ? '}' : ']';
    });
  }

  void AddDictionary(const psObject& dictionary) {
    // Without a skipped dictionary the pointer is null and matches none.
    if (&dictionary.AsDict() == skipped_) {
      text_ += "\t...Skipped the dump for systemdict.";
      return;
    }
    AddContainer(dictionary, [&] {
      text_ += "<<";
      for (const psDict::Entry& entry : dictionary.AsDict().Places()) {
        // A null key marks the gap of a removed entry.
        if (entry.key.IsNull()) continue;
        text_ += ' ';
        Add(entry.key);
        text_ += ' ';
        Add(entry.value);
      }
      // Each key and value brings its own space before it, so an empty dictionary reads << >> and
      // one entry << /a 1 >>.
      text_ += " >>";
    });
  }

  void AddString(std::string_view string) {
    // The two run in parallel: the character at a place in the first is written as a backslash and
    // the one at the same place in the second. They must be changed together.
    constexpr std::string_view special = "\n\r\t\b\f\\()", letters = "nrtbf\\()";
    text_ += '(';
    for (const char character : string) {
      // Unsigned for the sake of the octal digits: 233 gives \351, while as a signed char it would
      // be -23 and start with a 7.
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
  const psDict* skipped_ = nullptr;
  bool has_entries_ = false;
  std::string text_;
  // The path from the outermost container to the one being written.
  std::vector<psObject> open_;
};

}  // namespace

void psDescribeObject(const psObject& object, const std::function<void(std::string_view)>& write) {
  Describer describer(write);
  describer.Add(object);
  describer.Flush();
}

void psDumpObjects(std::span<const psObject> objects, const psDict* skipped,
                   const std::function<void(std::string_view)>& write) {
  Describer describer(write, skipped);
  for (std::size_t place = 0; place < objects.size(); ++place)
    describer.AddLine(place, objects[place]);
  describer.Flush();
}
