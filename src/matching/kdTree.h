// A k-d tree over vectors of 36 bytes. Each vector is given with the inverse of its length and counts as
// scaled to the length 1. All functions are exported: other libraries know them by these names.
#pragma once

#include "nimbro/matching.h"

NIMBRO_BEGIN

enum {
    KDTREE_DIMENSIONS = 36,
    KDTREE_SAMPLES = 101 // the most vectors from which a node's split is calculated
};

struct KDTrees36s8f32Entry {
    const int8_t* vector;
    float invLength;
};

struct KDTrees36s8f32Dataset {
    uint32_t count;
    KDTrees36s8f32Entry* entries;
};

// Inner nodes: vectors whose element "feature" is below splitValue are on the left. Leaves: left and right
// are -1, and "feature" is the index of the leaf's vector.
struct KDTrees36s8f32Node {
    uint32_t feature;
    float splitValue;
    int32_t left, right;
};

struct KDTrees36s8f32Pool {
    uint32_t count;
    KDTrees36s8f32Node* block;
};

// A binary heap of the branches that a search hasn't taken yet, the smallest key first. The key estimates the
// squared distance of the branch's vectors. It can be too large: an element that splits twice counts twice.
struct HeapLocalEntry {
    uint32_t node;
    float key;
};
struct HeapLocal {
    HeapLocalEntry* entries; // the heap begins at entries[1]
    int32_t capacity, count;
};

struct KDTrees36s8f32Neighbor {
    uint32_t index;
    float distance;
};
struct KDTrees36s8f32ResultSet {
    KDTrees36s8f32Neighbor* entries; // the nearest first
    int32_t capacity, last;          // last: the index of the last entry, -1 for none
};

struct KDTrees36s8f32Tree {
    // While the tree is built: the vectors' indices, in an order in which every node covers a range of them.
    // Afterwards: for each vector the stamp of the last query that compared it. Stamps are negative, so that
    // an index left from building isn't taken for a stamp.
    int32_t* index;
    int32_t queryStamp;
    int32_t count;
    // Used only while the tree is built, then null.
    float* mean;
    float* variance;
    float (*samples)[KDTREE_DIMENSIONS];

    int32_t root;
    HeapLocal* heap;
    KDTrees36s8f32Pool* pool;
    KDTrees36s8f32Dataset* dataset;
    int32_t maxNNs;
    float worstInit; // above all distances: the limit until the result set is full
};

struct nmbKDTree36s8f32 {
    KDTrees36s8f32Tree* tree;
    KDTrees36s8f32Dataset* dataset;
};

NIMBRO_API void heaplocal_insert(HeapLocal* heap, uint32_t node, float key);
NIMBRO_API void heaplocal_heapify(HeapLocal* heap, int32_t position);
NIMBRO_API int heaplocal_popMin(HeapLocal* heap, HeapLocalEntry* out);

NIMBRO_API int KDTrees36s8f32_Init(KDTrees36s8f32Tree* tree, uint32_t count);
NIMBRO_API int KDTrees36s8f32_clear(KDTrees36s8f32Tree* tree);
NIMBRO_API int KDTrees36s8f32_buildIndex(KDTrees36s8f32Tree* tree, KDTrees36s8f32Dataset* dataset);
NIMBRO_API void KDTrees36s8f32_divideTree(KDTrees36s8f32Tree* tree, int32_t* out, int32_t first,
                                          int32_t last);
NIMBRO_API void KDTrees36s8f32_compMeanVar(KDTrees36s8f32Tree* tree, int32_t first, int32_t last, float* mean,
                                           float* variance, float (*samples)[KDTREE_DIMENSIONS]);
NIMBRO_API int32_t KDTrees36s8f32_selectDivision(const float* variance);
NIMBRO_API void KDTrees36s8f32_getNeighbors(KDTrees36s8f32Tree* tree, KDTrees36s8f32ResultSet* result,
                                            int32_t maxNNs, const KDTrees36s8f32Entry* query,
                                            int32_t maxChecks);
NIMBRO_API void KDTrees36s8f32_searchLevel(KDTrees36s8f32Tree* tree, KDTrees36s8f32ResultSet* result,
                                           const KDTrees36s8f32Entry* query, int32_t node, float mindist,
                                           int32_t* checks, int32_t maxChecks);

NIMBRO_END
