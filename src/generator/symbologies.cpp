/*
 * Keeps one constant table with a row for each symbology that can be drawn, and gives out either
 * the whole table or the row of one type. A row ties a type to the function that creates its
 * renderer, to the alphabet and length of its data and to its rule for check digits.
 * SymbologyRenderer looks its row up when it is constructed and goes by it in checks and messages.
 * Two compile-time checks hold the table against the list of types and against CheckSumFactory.
 */
#include "generator/symbologies.h"

#include <algorithm>
#include <iterator>

#include "common/errors.h"
#include "generator/linear/codabar_renderers.h"
#include "generator/linear/code128_renderer.h"
#include "generator/linear/code16k_renderer.h"
#include "generator/linear/code39_renderers.h"
#include "generator/linear/code93_renderers.h"
#include "generator/linear/databar_renderers.h"
#include "generator/linear/ean_renderers.h"
#include "generator/linear/gs1_code128_renderers.h"
#include "generator/linear/parcel_renderers.h"
#include "generator/linear/two_of_five_renderers.h"
#include "generator/matrix/aztec_renderer.h"
#include "generator/matrix/data_matrix_renderer.h"
#include "generator/matrix/qr_renderer.h"
#include "generator/postal/deutsche_post_renderers.h"
#include "generator/postal/postal_renderers.h"
#include "generator/stacked/pdf417_renderer.h"
#include "symbology/check_characters.h"
#include "symbology/element_patterns.h"
#include "symbology/gs1.h"
#include "symbology/postal_tables.h"
#include "symbology/text_filter.h"

namespace korvo::generator {
namespace {

// The address of a constructor cannot be taken, so each renderer gets a plain function of one
// common signature, which a constexpr row can store.
template <typename Renderer>
std::unique_ptr<SymbologyRenderer> Create(const GeneratorSettings& settings) {
  return std::make_unique<Renderer>(settings);
}

constexpr Alphabet kDigits{
    .name = "digits", .characters = symbology::kDigits, .separators = Separators::Signs};
// Data may use the first 16 characters of the alphabet, ten digits and six signs. Anything later
// in it is not held here, so KeepCharacters refuses it unless it is a blank.
constexpr Alphabet kCodabar{.name = "digits and -$:/.+",
                            .characters = symbology::kCodabarAlphabet.substr(0, 16),
                            .separators = Separators::Spaces};
constexpr Alphabet kCode11{.name = "digits and -",
                           .characters = symbology::kCode11Alphabet,
                           .separators = Separators::Spaces};
constexpr Alphabet kCode39{.name = "digits, letters, spaces and -.$/+%",
                           .characters = symbology::kCode39Alphabet,
                           .makesCapitals = true};
// The same characters as for Code 39 but without makesCapitals: KeepCharacters turns "ab" into
// "AB" there and refuses it here. Neither has separators, since a space is data in both.
constexpr Alphabet kCode93{.name = "digits, capitals, spaces and -.$/+%",
                           .characters = symbology::kCode39Alphabet};
constexpr Alphabet kDigitsAndLetters{.name = "digits and letters",
                                     .characters = symbology::kRm4sccGroupCharacters,
                                     .separators = Separators::Signs,
                                     .makesCapitals = true};
constexpr Alphabet kVin{.name = "digits and letters but I, O and Q",
                        .characters = u"0123456789ABCDEFGHJKLMNPRSTUVWXYZ",
                        .separators = Separators::Signs,
                        .makesCapitals = true};
constexpr Alphabet kAscii{.name = "ASCII characters", .last = 0x7F};
constexpr Alphabet kElements{.name = "GS1 elements such as (01)04012345123456(10)AB",
                             .characters = symbology::kGs1Characters,
                             .separators = Separators::Spaces};
constexpr Alphabet kLatin1{.name = "characters up to U+00FF", .last = 0xFF};
// The highest value of a char16_t, so Holds accepts each code unit, the halves of surrogate pairs
// included, and KeepCharacters drops nothing.
constexpr Alphabet kAnyText{.name = "any text", .last = 0xFFFF};

constexpr Options k2D{.takesData2D = true};
constexpr Options k2DWithLogo{.takesData2D = true, .takesLogo = true};
// Stands in rows with and without a fixed length. ISBN has 12 digits and so counts as EAN or UPC
// for IsEanOrUpc; the 2 of 5 rows have 0 and do not.
constexpr Options kWithSupplement{.takesSupplement = true};
constexpr Options kWithCheckText{.showsCheckText = true};
constexpr Options kArticle{.takesSupplement = true, .words = u"EAN GTIN"};
constexpr Options kUpc{.takesSupplement = true, .words = u"UPC-A UPC-E UPCA UPCE UPC GTIN"};
constexpr Options kCarton{.words = u"GTIN EAN ITF SCC"};
// FitNumber puts missing zeros in front: 15 digits for a length of 17 get two before the first.
// With kCarton they would go behind the last.
constexpr Options kPallet{.hasZerosInFront = true, .words = u"SSCC NVE"};
constexpr Options kMedicine{.words = u"PZN"};
constexpr Options kGlasses{.words = u"OPC"};
constexpr Options kGermanParcel{.words = u"IDENTCODE LEITCODE"};
constexpr Options kPostalCode{.hasZerosInFront = true};

using S = SymbologyType;
using enum CheckDigits;

// Fields go by position: type, creator, alphabet, check, digits, howMany, options. An empty {} for
// howMany lets options follow. With 0 digits FitNumber leaves the length alone; otherwise it lets
// one digit more through where check is not None, so a length of 12 admits 13 digits, but the 17
// of VIN no 18th.
constexpr Symbology kSymbologies[] = {
    {S::Codabar, Create<CodabarRenderer>, kCodabar, None},
    {S::Code11, Create<Code11Renderer>, kCode11, Usual},
    {S::Code39Standard, Create<Code39Renderer>, kCode39, Asked},
    {S::Code39Extended, Create<Code39ExtendedRenderer>, kAscii, Asked},
    {S::Code93Standard, Create<Code93Renderer>, kCode93, Required},
    {S::Code93Extended, Create<Code93ExtendedRenderer>, kAscii, Required},
    {S::Code128, Create<Code128Renderer>, kLatin1, Required, 0, {}, kWithCheckText},
    {S::GS1Code128, Create<Gs1Code128Renderer>, kElements, Required, 0, {}, kWithCheckText},
    {S::EAN128, Create<Ean128Renderer>, kElements, Always},
    {S::EAN8, Create<Ean8Renderer>, kDigits, Required, 7, {}, kArticle},
    {S::EAN13, Create<Ean13Renderer>, kDigits, Required, 12, {}, kArticle},
    {S::EAN14, Create<Ean14Renderer>, kDigits, Required, 13, {}, kCarton},
    {S::SCC14, Create<Scc14Renderer>, kDigits, Required, 13, {}, kCarton},
    {S::SSCC18, Create<Sscc18Renderer>, kDigits, Required, 17, {}, kPallet},
    {S::UPCA, Create<UpcaRenderer>, kDigits, Required, 11, {}, kUpc},
    {S::UPCE, Create<UpceRenderer>, kDigits, Required, 6, "6, or 7 that begin with 0", kUpc},
    {S::ISBN, Create<IsbnRenderer>, kDigits, Required, 12, "9, or 12 that begin with 978 or 979",
     kWithSupplement},
    {S::ISSN, Create<IssnRenderer>, kDigits, Always, 12, "7, or 12 that begin with 977"},
    {S::ISMN, Create<IsmnRenderer>, kDigits, Always, 12, "8, or 12 that begin with 9790"},
    {S::Standard2of5, Create<Standard2of5Renderer>, kDigits, Asked, 0, {}, kWithSupplement},
    {S::Interleaved2of5, Create<Interleaved2of5Renderer>, kDigits, Asked, 0, {}, kWithSupplement},
    {S::Matrix2of5, Create<Matrix2of5Renderer>, kDigits, Asked},
    {S::ItalianPost25, Create<ItalianPost25Renderer>, kDigits, Asked},
    {S::IATA2of5, Create<Iata2of5Renderer>, kDigits, Usual},
    {S::ITF14, Create<Itf14Renderer>, kDigits, Usual, 13, {}, kCarton},
    {S::ITF6, Create<Itf6Renderer>, kDigits, None, 6},
    {S::MSI, Create<MsiRenderer>, kDigits, Asked},
    {S::VIN, Create<VinRenderer>, kVin, None, 17},
    {S::DeutschePostIdentcode, Create<IdentcodeRenderer>, kDigits, Required, 11, {}, kGermanParcel},
    {S::DeutschePostLeitcode, Create<LeitcodeRenderer>, kDigits, Required, 13, {}, kGermanParcel},
    {S::OPC, Create<OpcRenderer>, kDigits, Usual, 9, {}, kGlasses},
    {S::PZN, Create<PznRenderer>, kDigits, Always, 0, "8 with the check digit, or 6 of an old one",
     kMedicine},
    {S::Code16K, Create<Code16KRenderer>, kAscii, Required},
    {S::Pharmacode, Create<PharmacodeRenderer>, kDigits, None, 0, "from 3 to 131070"},
    {S::DatabarOmniDirectional, Create<DatabarOmniRenderer>, kDigits, Usual, 13, {}, kCarton},
    {S::DatabarTruncated, Create<DatabarTruncatedRenderer>, kDigits, Usual, 13, {}, kCarton},
    {S::DatabarLimited, Create<DatabarLimitedRenderer>, kDigits, Usual, 13, "13, the first 0 or 1",
     kCarton},
    {S::DatabarExpanded, Create<DatabarExpandedRenderer>, kElements, None},
    {S::SwissPostParcel, Create<SwissPostParcelRenderer>, kDigits, Required, 0,
     "18 from 99 on, or 8 as in RM12345678CH"},
    {S::AustralianPosteParcel, Create<AustralianPosteParcelRenderer>, kAscii, Required},
    {S::Postnet, Create<PostnetRenderer>, kDigits, Always, 11, "up to 11"},
    {S::Planet, Create<PlanetRenderer>, kDigits, Always, 13, "up to 13"},
    {S::OneCode, Create<OneCodeRenderer>, kDigits, None, 0, "20, 25, 29 or 31, the second up to 4"},
    {S::RM4SCC, Create<Rm4sccRenderer>, kDigitsAndLetters, Always},
    {S::SingaporePost, Create<SingaporePostRenderer>, kDigits, Always, 6, {}, kPostalCode},
    {S::AustraliaPost, Create<AustraliaPostRenderer>, kAscii, None},
    {S::DataMatrix, Create<DataMatrixRenderer>, kAnyText, None, 0, {}, k2D},
    {S::GS1DataMatrix, Create<Gs1DataMatrixRenderer>, kElements, None, 0, {}, k2D},
    {S::QR, Create<QrCodeRenderer>, kAnyText, None, 0, {}, k2DWithLogo},
    {S::Aztec, Create<AztecRenderer>, kAnyText, None, 0, {}, k2D},
    {S::Pdf417, Create<Pdf417Renderer>, kAnyText, None, 0, {}, k2D},
    {S::MacroPdf417, Create<MacroPdf417Renderer>, kAnyText, None, 0, {}, k2D},
};

#define KORVO_TYPE(name, writers, readers) S::name,
constexpr S kAllTypes[] = {KORVO_SYMBOLOGIES(KORVO_TYPE)};
#undef KORVO_TYPE

// Callers may ask for a Micro QR Code, and are refused.
static_assert(std::ranges::all_of(kAllTypes,
                                  [](S type) {
                                    // S{} is the value 0, so a name defined as 0 needs no row.
                                    // Each other type but MicroQR must be found in the table, or
                                    // the build stops; otherwise FindSymbology would throw for it,
                                    // and only at run time.
                                    return type == S{} || type == S::MicroQR ||
                                           std::ranges::find(kSymbologies, type,
                                                             &Symbology::type) !=
                                               std::end(kSymbologies);
                                  }),
              "Add the new symbology to kSymbologies, or give it no bit for writers.");

static_assert(std::ranges::all_of(kSymbologies,
                                  [](const Symbology& row) {
                                    // Where check is not None, WantsCheckSum can be true, and a
                                    // renderer may then call ComputeCheckText, which asks
                                    // CheckSumFactory by the type.
                                    return row.check == None ||
                                           symbology::CheckSumFactory::HasCheck(row.type);
                                  }),
              "Say in CheckSumFactory which check characters the new symbology has.");

}  // namespace

// A list of characters decides alone, and `last` is then ignored. Without a list the limit is
// included: kLatin1 holds U+00FF but not U+0100.
bool Alphabet::Holds(char16_t c) const {
  return characters.empty() ? c <= last : characters.find(c) != TextView::npos;
}

// KeepCharacters asks this only after Holds has said no, so a character that is both data and
// separator stays data.
bool Alphabet::IsSeparator(char16_t c) const {
  switch (separators) {
    case Separators::None:
      return false;
    case Separators::Spaces:
      return symbology::IsBlank({&c, 1});
    case Separators::Signs:
      return symbology::IsSign(c);
  }
  return false;
}

// howMany wins over digits: UPCE has a length of 6, yet gives "digits: 6, or 7 that begin with 0".
// SSCC18 gives "17 digits". ThrowInvalidData puts the text behind "takes", so the wording of a row
// has to fit there.
std::string Symbology::DescribeData() const {
  const std::string name(alphabet.name);
  if (!howMany.empty()) return name + ": " + std::string(howMany);
  return digits > 0 ? std::to_string(digits) + " " + name : name;
}

std::span<const Symbology> AllSymbologies() { return kSymbologies; }

// The reference points into the static table, so a renderer can keep it as a member without owning
// anything. The search compares types alone and takes the first match.
const Symbology& FindSymbology(SymbologyType type) {
  const auto* row = std::ranges::find(kSymbologies, type, &Symbology::type);
  if (row != std::end(kSymbologies)) return *row;
  const BarCodeType asked = FromSymbologyFlag(type);
  // Going to BarCodeType and back gives the same value only if the type has a counterpart there,
  // and then there is a name for the message. Otherwise the number is all that can be told.
  if (ToSymbologyFlag(asked) == type) {
    throw BarcodeException(std::string(NameOf(asked)) + " is read, not drawn.");
  }
  throw BarcodeException("There is no renderer for the symbology " +
                         std::to_string(static_cast<int64_t>(type)) + ".");
}

}  // namespace korvo::generator
