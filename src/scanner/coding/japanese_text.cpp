#include "scanner/coding/japanese_text.h"

namespace korvo::scanner {
namespace {

// What children learn in their first three years at school: half of all kanji in a text, and a
// fifteenth of those that random bytes make.
constexpr TextView kSchoolKanji =
    u"一右雨円王音下火花貝学気九休玉金空月犬見五口校左三山子四糸字耳七車手十出女小上森人水正生"
    u"青夕石赤千川先早草足村大男竹中虫町天田土二日入年白八百文木本名目立力林六引羽雲園遠何科夏"
    u"家歌画回会海絵外角楽活間丸岩顔汽記帰弓牛魚京強教近兄形計元言原戸古午後語工公広交光考行高"
    u"黄合谷国黒今才細作算止市矢姉思紙寺自時室社弱首秋週春書少場色食心新親図数西声星晴切雪船線"
    u"前組走多太体台地池知茶昼長鳥朝直通弟店点電刀冬当東答頭同道読内南肉馬売買麦半番父風分聞米"
    u"歩母方北毎妹万明鳴毛門夜野友用曜来里理話悪安暗医委意育員院飲運泳駅央横屋温化荷界開階寒感"
    u"漢館岸起期客究急級宮球去橋業曲局銀区苦具君係軽血決研県庫湖向幸港号根祭皿仕死使始指歯詩次"
    u"事持式実写者主守取酒受州拾終習集住重宿所暑助昭消商章勝乗植申身神真深進世整昔全相送想息速"
    u"族他打対待代第題炭短談着注柱丁帳調追定庭笛鉄転都度投豆島湯登等動童農波配倍箱畑発反坂板皮"
    u"悲美鼻筆氷表秒病品負部服福物平返勉放味命面問役薬由油有遊予羊洋葉陽様落流旅両緑礼列練路和";

bool IsBetween(char16_t c, char16_t first, char16_t last) { return c >= first && c <= last; }

bool IsPlain(char16_t c) {
  return IsBetween(c, u' ', u'~') || c == u'\t' || c == u'\r' || c == u'\n';
}

// Kana, their punctuation, and letters and digits as wide as these.
bool IsCommon(char16_t c) {
  return IsBetween(c, u'\u3000', u'\u30FF') || IsBetween(c, u'\uFF01', u'\uFF5E') ||
         kSchoolKanji.find(c) != TextView::npos;
}

// Katakana of half width: a single byte each.
bool IsNarrow(char16_t c) { return IsBetween(c, u'\uFF61', u'\uFF9F'); }
constexpr char16_t kVoiced = u'\uFF9E';  // the mark behind such a character
bool CanBeVoiced(char16_t c) {
  return IsBetween(c, u'\uFF76', u'\uFF84') || IsBetween(c, u'\uFF8A', u'\uFF8E');
}

}  // namespace

bool IsSurelyJapanese(TextView text) {
  int common = 0, rare = 0, narrow = 0, voiced = 0;
  for (size_t i = 0; i < text.size(); ++i) {
    const char16_t c = text[i];
    if (IsPlain(c)) continue;
    // Bytes that Shift JIS has no use for.
    if (c <= u'\u00A0' || IsBetween(c, u'\uE000', u'\uF8FF')) return false;
    if (!IsNarrow(c)) {
      ++(IsCommon(c) ? common : rare);
      continue;
    }
    const char16_t before = i > 0 ? text[i - 1] : u' ';
    const char16_t next = i + 1 < text.size() ? text[i + 1] : u' ';
    const bool standsInWord = IsNarrow(before) || IsNarrow(next);
    if (!standsInWord || (c == kVoiced && !CanBeVoiced(before))) return false;
    ++(c == kVoiced ? voiced : narrow);
  }
  if (common - rare >= 3 && common >= narrow + voiced) return true;
  // Katakana of half width are signs and capital letters in ISO/IEC 8859-1, but there nobody writes
  // a thorn behind every third of them, and Icelandic words have one behind a single letter.
  return common + rare == 0 && voiced >= 2 && narrow > voiced && narrow <= 3 * voiced;
}

}  // namespace korvo::scanner
