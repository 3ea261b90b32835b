// What all contents of one page share while they are read: forms, cells of patterns, soft masks
// and glyphs are contents too, and call each other. The context decodes each of them once, keeps
// them from calling themselves, and knows which layers are shown.
#pragma once

#include <cstdint>
#include <memory>
#include <unordered_map>
#include <vector>

#include "core/coder.h"
#include "pdf/document/document.h"
#include "pdf/document/page.h"

class qvPDFProperties;
enum class LayerUse;

class qvContentContext {
 public:
  explicit qvContentContext(qvPDFPage& page) : page_(&page), document_(page.GetDocument()) {}

  // Objects and brushes keep the context, and may outlive page and document: both are null then.
  qvPDFDocument* GetDocument() const { return document_.get(); }
  qvPDFPage* GetPage() const { return page_.get(); }
  // What the page's content calls by name.
  const qvResourceMap& GetResources() const {
    return page_ ? page_->GetResourceMap() : no_resources_;
  }

  // By the document's limits.
  bool TimeIsOver() const { return document_ && document_->GetLimits().TimeIsOver(); }

  // A content that is being read. False for one that calls itself, that is nested too deeply, or
  // when the page has called more contents than any real one does.
  class Running {
   public:
    Running(qvContentContext& context, const qvPDFCoreObject& content);
    ~Running();
    Running(const Running&) = delete;
    Running& operator=(const Running&) = delete;
    explicit operator bool() const { return allowed_; }

   private:
    qvContentContext& context_;
    bool allowed_;
  };

  // The decoded stream; null when there is none. The object, with its resources, then lives as long
  // as the context.
  std::shared_ptr<const Bytes> GetContent(qvPDFCoreObject& content);

  // Whether a layer, or what several layers say together, is shown. The value is what stands
  // behind the key OC.
  bool IsShown(const qvVariant& layer, qvPDFSource* source);
  bool IsShown(const qvPDFProperties& layer);
  void SetLayerUse(LayerUse use) { layer_use_ = use; }

 private:
  qvWeak<qvPDFPage> page_;
  qvResourceMap no_resources_;
  qvWeak<qvPDFDocument> document_;
  std::vector<const qvPDFCoreObject*> running_;
  std::size_t contents_run_ = 0;
  struct Decoded {
    qvRef<qvPDFCoreObject> object;
    std::shared_ptr<const Bytes> bytes;  // null when it was too much to keep
  };
  std::unordered_map<const qvPDFCoreObject*, Decoded> decoded_;
  std::size_t decoded_bytes_ = 0;
  LayerUse layer_use_ = {};
};
using qvContentContextRef = std::shared_ptr<qvContentContext>;
