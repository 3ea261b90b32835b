// What a host does for the scripts of a document.
#include <algorithm>
#include <limits>

#include "managed/document.h"
#include "managed/inside/link.h"

namespace Varkel::Folvane {

using namespace Inside;

int IqvDocument::RunTimers() {
  return WithDocument(*this, [](qvReportDoc&, Session& session) {
    return static_cast<int>(
        std::min<std::int64_t>(session.Document().RunTimers(), std::numeric_limits<int>::max()));
  });
}

bool IqvDocument::ScriptsRanOutOfTime() const {
  return WithDocument(
      *this, [](qvReportDoc&, Session& session) { return session.Document().HasRunOutOfTime(); });
}

}  // namespace Varkel::Folvane
