// The parts of a search tree over vectors of 36 bytes. Users find its operations, so the names are theirs.
#pragma once

#include "nimbro/matching.h"

NIMBRO_BEGIN

enum { KDTREE_DIMENSIONS = 36, KDTREE_SAMPLES = 101 };

struct KDTrees36s8f32Entry {
    const int8_t* vector;
    float invLength;
};

struct KDTrees36s8f32Dataset {
    uint32_t count;
    KDTrees36s8f32Entry* entries;
};

// A leaf has no children and its vector's number as feature. In other nodes, vectors with less than
// splitValue in the dimension "feature" are on the left.
struct KDTrees36s8f32Node {
    uint32_t feature;
    float splitValue;
    int32_t left, right;
};

struct KDTrees36s8f32Pool {
    uint32_t count;
    KDTrees36s8f32Node* block;
};

// Branches that a search didn't take, the nearest first. Entry 0 isn't used.
struct HeapLocalEntry {
    uint32_t node;
    float key;
};
struct HeapLocal {
    HeapLocalEntry* entries;
    int32_t capacity, count;
};

struct KDTrees36s8f32Neighbor {
    uint32_t index;
    float distance;
};
struct KDTrees36s8f32ResultSet {
    KDTrees36s8f32Neighbor* entries; // nearest first
    int32_t capacity, last;
};

struct KDTrees36s8f32Tree {
    int32_t* index;     // an order of the vectors; later the last query that met each vector
    int32_t queryStamp; // below all numbers of vectors
    int32_t count;
    float* mean; // these three while the tree is built
    float* variance;
    float (*samples)[KDTREE_DIMENSIONS];
    int32_t root;
    HeapLocal* heap;
    KDTrees36s8f32Pool* pool;
    KDTrees36s8f32Dataset* dataset;
    int32_t maxNNs;
    float worstInit;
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
