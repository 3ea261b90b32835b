// One file on its way into a host's stream. Readers look for the end of a file at the end of its
// stream, so nothing of an earlier, longer one may follow.
#pragma once

#include <memory>
#include <string>

#include "core/streams/stream.h"
#include "managed/stream.h"

namespace Varkel::Folvane::Inside {

class WrittenFile {
 public:
  // Keeps the host's stream.
  explicit WrittenFile(std::shared_ptr<IqvStream> stream);
  // For a stream that is needed no longer than the call.
  explicit WrittenFile(IqvStream& stream);

  // What the engine writes to, from the first byte to the last.
  const std::shared_ptr<qvIOBasic>& Target() const { return target_; }
  // The file is complete; false when the stream refuses it.
  bool End();

 private:
  class Watched;

  std::shared_ptr<Watched> stream_;
  std::shared_ptr<qvIOBasic> target_;
};

}  // namespace Varkel::Folvane::Inside
