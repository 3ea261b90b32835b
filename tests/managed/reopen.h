// Opening a document with the design data that it was saved with.
#pragma once

#include "tests/managed/host.h"

// From a stream or a file.
template <class Source>
bool OpenWithDesign(IqvDocument& document, Source& source) {
  // The setting belongs to the process.
  const IqvAttribute ignores_design = document.Attribute("IgnoreDesignInformationOnOpen");
  ignores_design.SetValue(false);
  const bool is_open = document.Open(source);
  ignores_design.SetValue(true);
  return is_open;
}

inline IqvDocument ReopenWithDesign(IqvDocument& document) {
  IqvMemoryStream stream;
  EXPECT_TRUE(document.Save(stream, IqvFileSaveOption::qvFileSaveAll));
  stream.SetPosition(0);
  IqvDocument reopened;
  EXPECT_TRUE(OpenWithDesign(reopened, stream));
  return reopened;
}
