// Whether what a stream decodes to can be trusted.
#pragma once

class qvPDFStreamBody;

// The compressed data holds wrong bytes: from some place on, what comes out of it may be anything.
// Data that only ends too early is right as far as it goes. Decodes all of it, so ask only where
// something is wrong.
bool qvHoldsWrongBytes(const qvPDFStreamBody& body);
