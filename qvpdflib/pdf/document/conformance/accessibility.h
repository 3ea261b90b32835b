// What screen readers need of a file: tags that say in which order its words are read, and what
// pictures show. PDF/UA asks for that, and so does the level A of PDF/A.
#pragma once

#include <string>

class qvPDFDocument;

// Which tags the next file lacks, in words; empty when it has all.
std::string qvFindUntagged(qvPDFDocument& document);
// Gives that file what PDF/UA wants beside the tags, as far as a program can: the fonts, and the
// document's title in the window. Answers what is still missing.
std::string qvMakeAccessible(qvPDFDocument& document);
