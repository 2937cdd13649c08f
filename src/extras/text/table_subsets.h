#pragma once

#include <cstdint>
#include <map>
#include <vector>

#include "text/tables/cmap_table.h"

// Tables of a font, changed for one with fewer glyphs. What does not change stays as it was.
namespace korvo::text {

// A character map with these codes alone, in the format of `source`. InvalidOperationException
// where that has no room for them.
std::vector<uint8_t> WriteCmap(const CmapTable& source, std::map<char32_t, int> codes);

// A post table without the names of other glyphs; `glyphs` has the old numbers by the new ones.
std::vector<uint8_t> SubsetPost(std::vector<uint8_t> post, const std::vector<int>& glyphs);

// An OS/2 table whose version fits its selection flags: some readers refuse others.
std::vector<uint8_t> FixOs2Version(std::vector<uint8_t> os2);

}  // namespace korvo::text
