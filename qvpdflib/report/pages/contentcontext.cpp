/*
 * Keeps the state that contents of a page share while they call each other. A caller first makes a
 * Running, which refuses loops and excess, and then asks GetContent for the decoded bytes, which
 * are kept up to a limit. IsShown answers for layers.
 */
#include "report/pages/contentcontext.h"

#include <algorithm>

#include "pdf/document/catalog.h"
#include "pdf/document/optionalcontent.h"
#include "pdf/syntax/source.h"
#include "report/document/layers.h"
#include "report/document/reportdoc.h"

// ---- Contents that call others ---------------------------------------------------------

qvContentContext::Running::Running(qvContentContext& context, const qvPDFCoreObject& content)
    : context_(context) {
  constexpr std::size_t deepest = 40;
  constexpr std::size_t most = 250'000;
  std::vector<const qvPDFCoreObject*>& running = context.running_;
  // Depth goes down again as contents end, but contents_run_ never does, so it limits the whole
  // life of the context.
  allowed_ = running.size() < deepest && context.contents_run_ < most &&
             std::ranges::find(running, &content) == running.end();
  if (!allowed_) return;
  ++context.contents_run_;
  running.push_back(&content);
}

qvContentContext::Running::~Running() {
  // Only what was pushed is popped. These objects must end in the reverse of the order in which
  // they began.
  if (allowed_) context_.running_.pop_back();
}

std::shared_ptr<const Bytes> qvContentContext::GetContent(qvPDFCoreObject& content) {
  const auto known = decoded_.find(&content);
  if (known != decoded_.end() && known->second.bytes) return known->second.bytes;
  const qvPDFStreamBody* const body = content.FindBody();
  std::optional<Bytes> data = body ? body->GetData() : std::nullopt;
  if (!data) {
    if (document_) document_->SetParseErrorFlags(PDFWarning::SomethingRepaired);
    return nullptr;
  }
  auto bytes = std::make_shared<const Bytes>(std::move(*data));
  constexpr std::size_t most_kept = std::size_t{64} << 20;
  const bool is_kept = decoded_bytes_ + bytes->size() <= most_kept;
  if (is_kept) decoded_bytes_ += bytes->size();
  // With 40 MiB held, another 30 would pass 64, so those bytes are decoded anew at each call. The
  // entry still holds the object, so its address, the key, can't pass to another.
  decoded_.emplace(&content, Decoded{qvRef<qvPDFCoreObject>(&content), is_kept ? bytes : nullptr});
  return bytes;
}

// ---- Layers ----------------------------------------------------------------------------

bool qvContentContext::IsShown(const qvVariant& layer, qvPDFSource* source) {
  const qvRef<qvPDFProperties> properties = qvLoadOptionalContent(layer, source);
  return !properties || IsShown(*properties);
}

bool qvContentContext::IsShown(const qvPDFProperties& layer) {
  if (const auto* const edited = dynamic_cast<qvReportPdfDocument*>(document_.get()))
    return edited->Report().GetLayers().IsShown(layer, layer_use_);
  const auto* const all = document_ ? document_->GetCatalog().OCProperties.Get() : nullptr;
  // Without a document or any settings for layers, everything is shown.
  return !all || all->IsVisible(layer);
}
