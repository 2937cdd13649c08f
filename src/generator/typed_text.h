#pragma once

#include "common/text.h"

// What people type around their data, or copy along with it.
namespace korvo::generator {

struct Symbology;

// The data in `text`: without marks that nobody sees and the symbology lacks, such as U+FEFF, and
// without its line ends and tabs at either end; spaces and hyphens that keep words on one line are
// plain ones. Of a number also without the symbology's words in front, where its check digit stands
// behind, and without the ".0" of a spreadsheet.
Text ReadTypedText(TextView text, const Symbology& symbology);

// What stands behind one or several of `words`, which are capitals with spaces between them: in
// "isbn 3161484100", "EAN/GTIN: 4006381333931" and "ISBN-13: 9783161484100" the number. A text that
// begins with none of them stays as it is.
TextView WithoutWords(TextView text, TextView words);

// "*ABC*" without its asterisks, which stand for the start and stop characters.
TextView WithoutAsterisks(TextView text);

}  // namespace korvo::generator
