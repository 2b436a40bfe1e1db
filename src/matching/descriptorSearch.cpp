#include "matching/functions.h"

using namespace nmb::matching;

uint32_t nmbKMeansTreeSearch36x10s8(const int8_t* centers, const uint32_t* centerScales,
                                    const uint32_t* children, const uint8_t* numChildren, int32_t numNodes,
                                    const int8_t* key)
{
    Choice<nmbKMeansTreeSearch36x10s8C> choice;
    choice.dspNeeds(int64_t(numNodes) * 360 > smallImage);
    if (!choice.accepts(centers && centerScales && children && numChildren && key))
        return 0;
    return choice.call(centers, centerScales, children, numChildren, numNodes, key);
}

void nmbLinearSearch8x36s8(const uint32_t* dbLUT, uint32_t numDBLUT, const int8_t* descDB,
                           const uint32_t* descDBInvLenQ38, const uint16_t* descDBTargetId,
                           uint32_t numDescDB, const int8_t* srcDesc, const uint32_t* srcDescInvLenQ38,
                           const uint32_t* srcDescIdx, uint32_t numSrcDesc, const uint16_t* targetsToIgnore,
                           uint32_t numTargetsToIgnore, uint32_t maxDistanceQ31,
                           uint32_t* correspondenceDBIdx, uint32_t* correspondencSrcDescIdx,
                           uint32_t* correspondenceDistanceQ31, uint32_t maxNumCorrespondences,
                           uint32_t* numCorrespondences)
{
    Choice<nmbLinearSearch8x36s8C> choice;
    choice.dspNeeds(numDBLUT * 8 > smallImage || numDescDB * 36 > smallImage ||
                    numSrcDesc * 36 > smallImage || numTargetsToIgnore * 2 > smallImage ||
                    maxNumCorrespondences * 4 > smallImage || multiples(4, descDB) || multiples(4, srcDesc));
    NMB_CHECK(choice, dbLUT && descDB && descDBInvLenQ38 && descDBTargetId && srcDesc && srcDescInvLenQ38 &&
              srcDescIdx && (numTargetsToIgnore==0 || targetsToIgnore) && correspondenceDBIdx &&
              correspondencSrcDescIdx && correspondenceDistanceQ31 && numCorrespondences);
    choice.call(dbLUT, numDBLUT, descDB, descDBInvLenQ38, descDBTargetId, numDescDB, srcDesc,
                srcDescInvLenQ38, srcDescIdx, numSrcDesc, targetsToIgnore, numTargetsToIgnore, maxDistanceQ31,
                correspondenceDBIdx, correspondencSrcDescIdx, correspondenceDistanceQ31,
                maxNumCorrespondences, numCorrespondences);
}

int32_t nmbLinearSearchPrepare8x36s8(const uint32_t* dbLUT, uint32_t numDBLUT, int8_t* descDB,
                                     uint32_t* descDBInvLenQ38, uint16_t* descDBTargetId,
                                     uint32_t* descDBOriginalIdx, uint32_t numDescDB)
{
    Choice<nmbLinearSearchPrepare8x36s8C> choice;
    choice.dspNeeds(numDBLUT * 8 > smallImage || numDescDB * 36 > smallImage);
    if (!choice.accepts(dbLUT && descDB && descDBInvLenQ38 && descDBTargetId && descDBOriginalIdx))
        return -1;
    return choice.call(dbLUT, numDBLUT, descDB, descDBInvLenQ38, descDBTargetId, descDBOriginalIdx,
                       numDescDB);
}
