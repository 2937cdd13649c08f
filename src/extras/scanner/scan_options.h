#pragma once

#include <chrono>
#include <optional>
#include <span>
#include <vector>

#include "scanner/context/decode_result.h"
#include "scanner/recognizers.h"

// What may be asked of a scan beside its types. Readers know nothing of it: some of it is done with
// what a ScanPipeline runs, the rest with what it has read.
namespace korvo::scanner {

// All that read neither linear symbols nor Aztec, which takes less time.
std::vector<Recognizer> QuickRecognizers();
// None of them begins later than this after the call. What was read until then stays.
std::vector<Recognizer> StopAfter(std::chrono::milliseconds time,
                                  std::span<const Recognizer> recognizers);

// Takes the check characters off that are up to the writer, of Code 39 and the 2 of 5 family.
// Symbols that end in no such character go, and so does Codabar, which has none.
void VerifyOptionalChecks(DecodeResultList& results);

// Takes the function characters out of GS1 data that was read as plain text: the mark before it and
// the separators behind elements.
void DropFunctionCharacters(DecodeResultList& results);

// How a customer of Australia Post wrote in his own bars.
enum class CustomerInformation { Characters, Digits };
// The text of a symbol with what these bars say in their place; nothing where they say nothing.
std::optional<Text> DecodeCustomerInformation(TextView text, CustomerInformation kind);

}  // namespace korvo::scanner
