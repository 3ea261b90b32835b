// Documents of other programs inside of ours: a spreadsheet, a letter, a chart. A machine that has
// such programs sets one server for the process. Without it all class ids are null, and nothing is
// created, shown or edited. Servers answer their failures; they throw nothing.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "platform/base.h"

class qvCanvas;

// One embedded document. It starts its program where a call needs that, and ends it again.
class IqvEmbeddedItem {
 public:
  virtual ~IqvEmbeddedItem() = default;

  // What the server's Load takes; nothing when it fails.
  virtual std::optional<std::string> Save() = 0;
  // Its content, stretched over the whole canvas.
  virtual bool Draw(qvCanvas& canvas) = 0;
  // In hundredths of a millimetre.
  virtual void SetExtent(std::int32_t width, std::int32_t height) = 0;
  // Opens it for the user, or closes it and keeps what was changed.
  virtual bool Activate(bool activate) = 0;

  // The used cells of a spreadsheet's active sheet.
  struct Cell {
    std::u16string formula;
    std::u16string value;
  };
  virtual std::vector<Cell> ListCells() { return {}; }
  virtual void SetCellFormula(std::size_t /*index*/, std::u16string_view /*formula*/) {}

  // The fields of a word processor's document.
  struct Field {
    static constexpr int merge_type = 59;
    int type = 0;
    std::u16string code;  // " MERGEFIELD Customer \* Upper "
  };
  virtual std::vector<Field> ListFields() { return {}; }
  // The field is locked afterwards, so that its program doesn't work it out again.
  virtual void SetFieldResult(std::size_t /*index*/, std::u16string_view /*text*/) {}

  // The item calls it, on its document's thread, when the user has changed it.
  std::function<void()> on_change;
};

class IqvEmbeddingServer {
 public:
  virtual ~IqvEmbeddingServer() = default;

  // The null id for a program that isn't there.
  virtual GUID FindClassId(std::string_view program) = 0;
  // Both are null when they fail. The bytes may come from any file.
  virtual std::unique_ptr<IqvEmbeddedItem> Create(const GUID& class_id) = 0;
  virtual std::unique_ptr<IqvEmbeddedItem> Load(std::string_view bytes) = 0;
};

// Null without one. It must outlive all its items.
IqvEmbeddingServer* qvGetEmbeddingServer();
void qvSetEmbeddingServer(IqvEmbeddingServer* server);
