#pragma once

#include <cstdint>

// What loading one picture may cost, with all metafiles that are nested in it.
namespace korvo::scene {

enum class Cost {
  kNodesMade,
  kNodesVisited,
  kPixels,  // decoded or combined
  kClipVertices,
  kSavedStates,  // at a time
};

// The account stands beside the thread, because a nested metafile may come in through a texture,
// which knows nothing of scenes. Past a limit, every further step throws: a player that outlives
// the failure of one part does not get far with the next one.
class Budget {
 public:
  // Stands around everything that is done for one metafile: the outermost one of a thread opens the
  // account. Throws where too many are nested.
  class Metafile {
   public:
    Metafile();
    ~Metafile();
    Metafile(const Metafile&) = delete;
    Metafile& operator=(const Metafile&) = delete;
  };

  // Throws past a limit, also of time. A negative amount gives back. Does nothing on a thread
  // without an account.
  static void Spend(Cost cost, int64_t amount = 1);
  // Throws where a limit was passed or the time is over: for steps that cost nothing else, and at
  // the end, where a player may have caught the error.
  static void Check();
};

}  // namespace korvo::scene
