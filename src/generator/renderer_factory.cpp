#include "generator/renderer_factory.h"

#include <algorithm>
#include <iterator>
#include <string>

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

namespace korvo::generator {
namespace {

using Creator = std::unique_ptr<SymbologyRenderer> (*)(const GeneratorSettings& settings);

template <typename Renderer>
std::unique_ptr<SymbologyRenderer> Create(const GeneratorSettings& settings) {
  return std::make_unique<Renderer>(settings);
}

struct RendererRow {
  SymbologyType symbology;
  Creator create;
};

using S = SymbologyType;

constexpr RendererRow kRenderers[] = {
    {S::Codabar, Create<CodabarRenderer>},
    {S::Code11, Create<Code11Renderer>},
    {S::Code39Standard, Create<Code39Renderer>},
    {S::Code39Extended, Create<Code39ExtendedRenderer>},
    {S::Code93Standard, Create<Code93Renderer>},
    {S::Code93Extended, Create<Code93ExtendedRenderer>},
    {S::Code128, Create<Code128Renderer>},
    {S::GS1Code128, Create<Gs1Code128Renderer>},
    {S::EAN8, Create<Ean8Renderer>},
    {S::EAN13, Create<Ean13Renderer>},
    {S::EAN14, Create<Ean14Renderer>},
    {S::SCC14, Create<Scc14Renderer>},
    {S::SSCC18, Create<Sscc18Renderer>},
    {S::UPCA, Create<UpcaRenderer>},
    {S::UPCE, Create<UpceRenderer>},
    {S::ISBN, Create<IsbnRenderer>},
    {S::ISSN, Create<IssnRenderer>},
    {S::ISMN, Create<IsmnRenderer>},
    {S::Standard2of5, Create<Standard2of5Renderer>},
    {S::Interleaved2of5, Create<Interleaved2of5Renderer>},
    {S::Matrix2of5, Create<Matrix2of5Renderer>},
    {S::ItalianPost25, Create<ItalianPost25Renderer>},
    {S::IATA2of5, Create<Iata2of5Renderer>},
    {S::ITF14, Create<Itf14Renderer>},
    {S::ITF6, Create<Itf6Renderer>},
    {S::MSI, Create<MsiRenderer>},
    {S::VIN, Create<VinRenderer>},
    {S::DeutschePostIdentcode, Create<IdentcodeRenderer>},
    {S::DeutschePostLeitcode, Create<LeitcodeRenderer>},
    {S::OPC, Create<OpcRenderer>},
    {S::PZN, Create<PznRenderer>},
    {S::Code16K, Create<Code16KRenderer>},
    {S::Pharmacode, Create<PharmacodeRenderer>},
    {S::DataMatrix, Create<DataMatrixRenderer>},
    {S::QR, Create<QrCodeRenderer>},
    {S::Aztec, Create<AztecRenderer>},
    {S::Pdf417, Create<Pdf417Renderer>},
    {S::MacroPdf417, Create<MacroPdf417Renderer>},
    {S::AustraliaPost, Create<AustraliaPostRenderer>},
    {S::Postnet, Create<PostnetRenderer>},
    {S::Planet, Create<PlanetRenderer>},
    {S::OneCode, Create<OneCodeRenderer>},
    {S::RM4SCC, Create<Rm4sccRenderer>},
    {S::DatabarOmniDirectional, Create<DatabarOmniRenderer>},
    {S::DatabarTruncated, Create<DatabarTruncatedRenderer>},
    {S::DatabarLimited, Create<DatabarLimitedRenderer>},
    {S::DatabarExpanded, Create<DatabarExpandedRenderer>},
    {S::SingaporePost, Create<SingaporePostRenderer>},
    {S::AustralianPosteParcel, Create<AustralianPosteParcelRenderer>},
    {S::SwissPostParcel, Create<SwissPostParcelRenderer>},
    {S::GS1DataMatrix, Create<Gs1DataMatrixRenderer>},
    {S::EAN128, Create<Ean128Renderer>},
};

}  // namespace

std::unique_ptr<SymbologyRenderer> SymbologyFactory::Create(const GeneratorSettings& settings) {
  const auto* row = std::ranges::find(kRenderers, settings.symbology, &RendererRow::symbology);
  if (row == std::end(kRenderers)) {
    throw BarcodeException("There is no renderer for the symbology " +
                           std::to_string(static_cast<int64_t>(settings.symbology)) + ".");
  }
  return row->create(settings);
}

}  // namespace korvo::generator
