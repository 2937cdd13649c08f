/*
 * Maps the character set number of a font to a Windows code page by searching a short constant
 * table.
 */
#include "text/encoding_tables.h"

#include <algorithm>
#include <iterator>

#include "text/code_pages.h"

namespace korvo::text {
namespace {

struct Row {
  int charset, codePage;
};

// Character set 0 is that of the process's locale.
constexpr Row kCodePages[] = {{1, 1252},   {77, 10000}, {78, 10001}, {79, 10003}, {80, 10008},
                              {81, 10002}, {83, 10005}, {84, 10004}, {85, 10006}, {86, 10081},
                              {87, 10021}, {88, 10029}, {89, 10007}, {128, 932},  {129, 949},
                              {130, 1361}, {134, 936},  {136, 950},  {161, 1253}, {162, 1254},
                              {163, 1258}, {177, 1255}, {178, 1256}, {186, 1257}, {204, 1251},
                              {222, 874},  {238, 1250}, {254, 437},  {255, 850},  {65535, 1200}};

}  // namespace

// For example, 128 gives 932, while a number without a row, such as 5, gives `defaultCodePage`.
int EncodingTables::MapCodePage(int charset, int defaultCodePage) {
  // Must come before the search: the table has no row for 0, which would otherwise give the
  // default.
  if (charset == 0) return CodePages::CurrentAnsiCodePage();
  const Row* row = std::ranges::find(kCodePages, charset, &Row::charset);
  return row == std::end(kCodePages) ? defaultCodePage : row->codePage;
}

}  // namespace korvo::text
