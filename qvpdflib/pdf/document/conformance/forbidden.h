// What the standards for archives forbid. Most of it can leave the next file, while the document
// keeps it; where something has to stay, the file must not claim the standard. The log gets a line
// for each kind.
#pragma once

#include <string>

class qvPDFDocument;

// Attachments, scripts and other actions, notes that nobody sees; layers with what they hide.
// The part is that of PDF/A.
void qvLeaveOutForbidden(qvPDFDocument& document, int part, std::string& log);
// For readers that know no layers. What is hidden leaves the contents when these are prepared.
void qvLeaveOutLayers(qvPDFDocument& document, std::string& log);

// What is still forbidden, in words; empty when there is nothing. For a file that was sound, only
// what didn't come with it matters.
std::string qvFindForbidden(qvPDFDocument& document, int part, bool only_new);
// The metadata of the next file say nothing of PDF/A any more.
void qvDropArchiveClaim(qvPDFDocument& document);
