// The information dictionary as the opened file has it. Some writers put it into the trailer, where
// nothing can refer to it.
#pragma once

class qvPDFCoreObject;
class qvPDFDocument;

// The object stays as it is when the file has none, or fails to give it. What was set there stays.
void qvReadSavedInfo(qvPDFDocument& document, qvPDFCoreObject& info);
