// What selected objects say, for other programs: as a reader of the page has it, whatever the order
// of the objects, the direction of their letters, and the number of texts that make a word.
#pragma once

#include <string>
#include <vector>

class qvPDFObject;

// Of objects in the order of their pages. UTF-8, without a break at the end; no passwords.
std::string qvTextOfObjects(const std::vector<qvPDFObject*>& objects);
