#include "symbology/upce.h"

namespace korvo::symbology {

Text ExpandToUpca(TextView digits) {
  if (digits.size() != 7) return {};
  const char16_t last = digits[6];
  // So many of the digits come before the zeros that were left out.
  const size_t head = last <= u'2' ? 3 : last == u'3' ? 4 : last == u'4' ? 5 : 6;
  if (last == u'3' && digits[3] <= u'2') return {};
  Text expanded(digits.substr(0, head));
  if (last <= u'2') expanded += last;
  const Text tail(last <= u'4' ? digits.substr(head, 6 - head) : digits.substr(6));
  return expanded.append(11 - expanded.size() - tail.size(), u'0') + tail;
}

}  // namespace korvo::symbology
