/*
 * Builds a k-d tree over vectors of signed bytes, each scaled by its own inverse length, and finds
 * approximate nearest neighbours in it. Creation wraps the caller's vectors in a dataset and
 * divides them until each leaf holds one. A query descends to a leaf, queues the branches it
 * passed in a heap by estimated distance, and resumes at the nearest one until the heap or the
 * budget of checks is used up. The dataset only points to the caller's vectors, so these must
 * outlive the tree. Queries change the tree's heap, stamp and index, so a tree can serve one query
 * at a time.
 */
#include "matching/kdTree.h"

#include "core/assertion.h"
#include "core/heap.h"
#include "matching/functions.h"
#include "nimbro/arithmetic.h"
#include "nimbro/matching.h"
#include "nimbro/unprefixed.h"

#include <algorithm>
#include <cstring>
#include <utility>

using namespace nmb::matching;

namespace {

constexpr char source[] = "src/cpu/nimbroKDTree36s8f32C";

template <class T>
bool allocate(T*& block, Size count = 1)
{
    // Zeroed content matters for nested structures: their pointers are null until set, which lets
    // a half-built tree be taken apart.
    return allocateHeap(block, count, Content::zeros);
}

template <class T>
void release(T*& block)
{
    // Leaves null behind, so a later clear or destroy doesn't free the block again.
    freeHeap(std::exchange(block, nullptr));
}

// A random number from 0 to k - 1.
int32_t draw(int32_t k)
{
    // The product is a double: as a float, a random value just below 2^31 would round up to 1 and
    // give k itself. With k = 5, a random value of 2^30 gives 5 * 0.5 = 2.5, hence 2.
    return static_cast<int32_t>(k * (randValue(0) * 0x1p-31));
}

float coordinate(const KDTrees36s8f32Entry& entry, uint32_t dimension)
{
    return entry.invLength * static_cast<float>(entry.vector[dimension]);
}

// These buffers serve only the division of the tree, so they go as soon as it is built, or when
// building fails.
void releaseBuffers(KDTrees36s8f32Tree* tree)
{
    release(tree->mean);
    release(tree->variance);
    release(tree->samples);
}

// Moves the vectors below the split value to the front and returns the index of the first one of the others.
// When all are on one side, returns the middle, so that neither half is empty.
int32_t partition(const KDTrees36s8f32Tree* tree, uint32_t feature, float splitValue, int32_t first,
                  int32_t last)
{
    // Entries before i are below the split value, those after j are not, and those from i to j are
    // still unsorted. A swapped-in entry is tested next, so i stays.
    int32_t i = first, j = last;
    while (i <= j)
        if (coordinate(tree->dataset->entries[tree->index[i]], feature) < splitValue)
            ++i;
        else
            std::swap(tree->index[i], tree->index[j--]);
    // Needs at least two entries; the result is then above first and at most last. For first = 4
    // and last = 7 with all values equal, i stays 4 and the result is 4 + 4 / 2 = 6.
    return i == first || i == last + 1 ? first + (last - first + 1) / 2 : i;
}

bool isFull(const KDTrees36s8f32ResultSet* result)
{
    // "last" is the index of the worst entry, -1 when there is none, so last + 1 is the number of
    // entries.
    return result->last + 1 >= result->capacity;
}

// Keeps the entries in ascending order of distance, equal distances by index. A full set must hold
// at least one entry, as its last one is read.
void insertNeighbor(KDTrees36s8f32ResultSet* result, KDTrees36s8f32Neighbor found)
{
    const auto isBetter = [](const KDTrees36s8f32Neighbor& a, const KDTrees36s8f32Neighbor& b) {
        return a.distance < b.distance || (a.distance == b.distance && a.index < b.index);
    };
    KDTrees36s8f32Neighbor *const begin = result->entries, *end = begin + result->last + 1;
    if (isFull(result)) {
        if (!isBetter(found, end[-1]))
            return;
        // The worst entry is dropped by letting the shift overwrite it. With distances 1, 3, 5 and
        // a capacity of 3, a new 2 moves the 3 onto the 5 and gives 1, 2, 3.
        --end;
    } else {
        ++result->last;
    }
    // No binary search: with a distance of NaN the entries aren't ordered.
    KDTrees36s8f32Neighbor* const position =
        std::find_if(begin, end, [=](const KDTrees36s8f32Neighbor& other) { return isBetter(found, other); });
    std::copy_backward(position, end, end + 1);
    *position = found;
}

} // namespace

// A binary min-heap that starts at entry 1, so that the parent of entry i is i / 2; entry 0 stays
// unused and costs one place of the capacity. When the heap is full, the node is dropped and its
// branch isn't searched.
void heaplocal_insert(HeapLocal* heap, uint32_t node, float key)
{
    if (!heap->entries || heap->count >= heap->capacity - 1)
        return;
    int32_t position = ++heap->count;
    for (; position > 1 && key < heap->entries[position / 2].key; position /= 2)
        heap->entries[position] = heap->entries[position / 2];
    heap->entries[position] = {node, key};
}

// Sinks an entry until neither child has a smaller key. Both subtrees must already be heaps.
void heaplocal_heapify(HeapLocal* heap, int32_t position)
{
    for (;;) {
        int32_t smallest = position;
        // 64 bits keep the doubled position from overflowing before it is compared with the count.
        for (const int64_t child : {2 * int64_t(position), 2 * int64_t(position) + 1})
            if (child <= heap->count && heap->entries[child].key < heap->entries[smallest].key)
                smallest = static_cast<int32_t>(child);
        if (smallest == position)
            return;
        std::swap(heap->entries[position], heap->entries[smallest]);
        position = smallest;
    }
}

int heaplocal_popMin(HeapLocal* heap, HeapLocalEntry* out)
{
    if (!heap->entries || heap->count < 1)
        return 0;
    // The minimum moves to the end, where lowering the count cuts it off, and the former last
    // entry sinks from the top. With a single entry the swap does nothing and the heap ends up
    // empty.
    std::swap(heap->entries[1], heap->entries[heap->count]);
    *out = heap->entries[heap->count--];
    heaplocal_heapify(heap, 1);
    return 1;
}

// Returns 0 in either case: a null pool tells the caller that memory ran out. That is why the pool
// is released when its block can't be allocated.
int KDTrees36s8f32_Init(KDTrees36s8f32Tree* tree, uint32_t count)
{
    *tree = {};
    tree->queryStamp = -1000;
    tree->worstInit = 123663.0f;
    if (!allocate(tree->pool)) {
        logAssertion(source, 450, "KDTrees36s8f32_tree->pool");
        return 0;
    }
    // A binary tree with n leaves has n - 1 inner nodes, so 2 * n places are enough for its 2 * n
    // - 1 nodes.
    if (!allocate(tree->pool->block, Size(count) * 2)) {
        release(tree->pool);
        logAssertion(source, 455, "KDTrees36s8f32_tree->pool->block");
    }
    return 0;
}

// Keeps the node pool, which buildIndex uses again right after this call, and only forgets the
// dataset, which the tree doesn't own.
int KDTrees36s8f32_clear(KDTrees36s8f32Tree* tree)
{
    release(tree->index);
    if (tree->heap)
        release(tree->heap->entries);
    release(tree->heap);
    releaseBuffers(tree);
    tree->dataset = nullptr;
    tree->maxNNs = 0;
    return 0;
}

void KDTrees36s8f32_compMeanVar(KDTrees36s8f32Tree* tree, int32_t first, int32_t last, float* mean,
                                float* variance, float (*samples)[KDTREE_DIMENSIONS])
{
    std::fill_n(mean, KDTREE_DIMENSIONS, 0.0f);
    std::fill_n(variance, KDTREE_DIMENSIONS, 0.0f);
    // The first entries of the range can stand for all of it because divideTree has shuffled the
    // index. The range must not be empty, as n is a divisor below.
    const int32_t n = std::min<int32_t>(KDTREE_SAMPLES, last - first + 1);
    for (int32_t i = 0; i < n; ++i) {
        const KDTrees36s8f32Entry& entry = tree->dataset->entries[tree->index[first + i]];
        for (uint32_t d = 0; d < KDTREE_DIMENSIONS; ++d) {
            samples[i][d] = coordinate(entry, d);
            mean[d] += samples[i][d];
        }
    }
    const float inverse = 1 / static_cast<float>(n);
    for (uint32_t d = 0; d < KDTREE_DIMENSIONS; ++d)
        mean[d] *= inverse;
    for (int32_t i = 0; i < n; ++i)
        for (uint32_t d = 0; d < KDTREE_DIMENSIONS; ++d) {
            const float difference = samples[i][d] - mean[d];
            // The sum isn't divided by n: selectDivision only compares dimensions, and n is the
            // same for all.
            variance[d] += difference * difference;
        }
}

int32_t KDTrees36s8f32_selectDivision(const float* variance)
{
    // Draws one of the 5 dimensions with the largest variance.
    constexpr int32_t maxCandidates = 5;
    int32_t candidates[maxCandidates], n = 0;
    for (int32_t d = 0; d < KDTREE_DIMENSIONS; ++d) {
        if (n < maxCandidates)
            ++n;
        else if (!(variance[d] > variance[candidates[maxCandidates - 1]]))
            continue;
        // Insertion into a descending list; when it is full, the last candidate is overwritten.
        // Variances 9, 7, 5, 4, 2 and a new 6 become 9, 7, 6, 5, 4. Among equals the lower
        // dimension stays ahead.
        int32_t i = n - 1;
        for (; i > 0 && variance[d] > variance[candidates[i - 1]]; --i)
            candidates[i] = candidates[i - 1];
        candidates[i] = d;
    }
    return candidates[draw(maxCandidates)];
}

// Nodes are stored in depth-first order, left before right, so that a left child follows its parent. There is
// no recursion, as a tree can be as deep as it has leaves. Instead, nodes whose right half isn't divided yet
// form a stack: until then "right" links to the next one of them, and "left" holds the last index of their
// range.
void KDTrees36s8f32_divideTree(KDTrees36s8f32Tree* tree, int32_t* out, int32_t first, int32_t last)
{
    for (int32_t i = 0; i < tree->count; ++i)
        tree->index[i] = i;
    // A Fisher-Yates shuffle: each step settles position k - 1 with one of the k entries not
    // settled yet.
    for (int32_t k = tree->count; k > 0; --k)
        std::swap(tree->index[k - 1], tree->index[draw(k)]);

    KDTrees36s8f32Node* const nodes = tree->pool->block;
    constexpr int32_t none = -1;
    int32_t waiting = none, unused;
    for (;;) {
        const int32_t number = static_cast<int32_t>(tree->pool->count++);
        *out = number;
        KDTrees36s8f32Node& node = nodes[number];
        if (first < last) {
            KDTrees36s8f32_compMeanVar(tree, first, last, tree->mean, tree->variance, tree->samples);
            node.feature = static_cast<uint32_t>(KDTrees36s8f32_selectDivision(tree->variance));
            node.splitValue = tree->mean[node.feature];
            const int32_t split = partition(tree, node.feature, node.splitValue, first, last);
            // For three vectors split after the first, node 0 stores left = 2 and waits while node
            // 1 becomes a leaf for entry 0. Then node 0 gets left = 1, and its right half, entries
            // 1 to 2, starts at node 2.
            node.left = last;
            node.right = waiting;
            waiting = number;
            last = split - 1;
            out = &unused; // the left child's index follows from its parent's
            continue;
        }
        // A leaf has the vector's number in "feature" and a negative "left", by which the search
        // recognises it. The index isn't needed to find the vector, so queries can use it for
        // stamps.
        node = {static_cast<uint32_t>(tree->index[first]), 0, none, none};
        if (waiting == none)
            return;
        KDTrees36s8f32Node& parent = nodes[waiting];
        // The half just finished ends at "last", so the right half starts behind it and the split
        // needn't be stored.
        first = last + 1;
        last = parent.left;
        // Both links must be read before they are replaced: "left" gives the end of the range
        // above, and "right" is overwritten through "out" in the next round.
        parent.left = waiting + 1;
        waiting = parent.right;
        out = &parent.right;
    }
}

// Returns -2 for an empty dataset and -1 when memory runs out. The dataset must not have more
// vectors than Init was given, as the pool doesn't grow.
int KDTrees36s8f32_buildIndex(KDTrees36s8f32Tree* tree, KDTrees36s8f32Dataset* dataset)
{
    KDTrees36s8f32_clear(tree);
    tree->pool->count = 0;
    tree->queryStamp = -1000;
    tree->count = static_cast<int32_t>(dataset->count);
    if (!dataset->count)
        return -2;
    tree->dataset = dataset;
    const Size count = dataset->count;
    if (!allocate(tree->heap) || !allocate(tree->heap->entries, count + 1) || !allocate(tree->index, count) ||
        !allocate(tree->mean, KDTREE_DIMENSIONS) || !allocate(tree->variance, KDTREE_DIMENSIONS) ||
        !allocate(tree->samples, KDTREE_SAMPLES)) {
        KDTrees36s8f32_clear(tree);
        return -1;
    }
    tree->heap->capacity = tree->count + 1;
    KDTrees36s8f32_divideTree(tree, &tree->root, 0, tree->count - 1);
    releaseBuffers(tree);
    return 0;
}

void KDTrees36s8f32_searchLevel(KDTrees36s8f32Tree* tree, KDTrees36s8f32ResultSet* result,
                                const KDTrees36s8f32Entry* query, int32_t node, float mindist,
                                int32_t* checks, int32_t maxChecks)
{
    // Stays valid during the descent, since a neighbour is inserted only at the end. Until the set
    // is full, worstInit is the limit.
    const float worst = isFull(result) ? result->entries[result->last].distance : tree->worstInit;
    if (!(worst >= mindist))
        return;
    const KDTrees36s8f32Node* at = tree->pool->block + node;
    while (at->left >= 0) {
        const float difference = coordinate(*query, at->feature) - at->splitValue;
        // Adds the squared distance to the splitting plane. With a query coordinate of 0.2 and a
        // split of 0.5, the left side is taken and the right one queued at mindist + 0.09. Terms
        // of a recurring dimension add up, so this is an estimate, not a strict lower bound.
        const float bound = mindist + difference * difference;
        const bool isLeft = difference < 0;
        if (!isFull(result) || bound < worst)
            heaplocal_insert(tree->heap, static_cast<uint32_t>(isLeft ? at->right : at->left), bound);
        at = tree->pool->block + (isLeft ? at->left : at->right);
    }
    const uint32_t vector = at->feature;
    // The stamp marks vectors already measured in this query. The budget applies only once the set
    // is full, so a query can exceed maxChecks to fill it.
    if (tree->index[vector] == tree->queryStamp || (*checks >= maxChecks && isFull(result)))
        return;
    ++*checks;
    tree->index[vector] = tree->queryStamp;
    const KDTrees36s8f32Entry& entry = tree->dataset->entries[vector];
    float distance;
    nmbSumOfSquaredDiffs36xNs8(entry.vector, entry.invLength, &query->vector, &query->invLength, 1,
                               &distance);
    insertNeighbor(result, {vector, distance});
}

void KDTrees36s8f32_getNeighbors(KDTrees36s8f32Tree* tree, KDTrees36s8f32ResultSet* result, int32_t maxNNs,
                                 const KDTrees36s8f32Entry* query, int32_t maxChecks)
{
    tree->maxNNs = result->capacity = maxNNs;
    result->last = -1;
    tree->heap->count = 0;
    // A new stamp invalidates all marks of the previous query without clearing the index. It
    // starts out negative, so it differs from the vector numbers left by the build. Unsigned
    // arithmetic keeps a wrap-around defined.
    tree->queryStamp = static_cast<int32_t>(static_cast<uint32_t>(tree->queryStamp) - 1);
    int32_t checks = 0;
    HeapLocalEntry next = {static_cast<uint32_t>(tree->root), 0};
    do
        KDTrees36s8f32_searchLevel(tree, result, query, static_cast<int32_t>(next.node), next.key, &checks,
                                   maxChecks);
    while (heaplocal_popMin(tree->heap, &next) && (checks < maxChecks || !isFull(result)));
}

int32_t nmbKDTreeCreate36s8f32C(const int8_t* vectors, const float* invLengths, int32_t numVectors,
                                nmbKDTree36s8f32** kdtree)
{
    const uint32_t count = static_cast<uint32_t>(numVectors);
    nmbKDTree36s8f32* made;
    *kdtree = nullptr;
    if (!allocate(made))
        return NIMBRO_RESULT_FAIL;
    const auto build = [&] {
        if (!allocate(made->dataset) || !allocate(made->dataset->entries, count))
            return false;
        made->dataset->count = count;
        for (size_t i = 0; i < count; ++i)
            made->dataset->entries[i] = {vectors + KDTREE_DIMENSIONS * i, invLengths[i]};
        if (!allocate(made->tree))
            return false;
        KDTrees36s8f32_Init(made->tree, count);
        // An empty dataset (-2) still makes a valid tree, for which queries find nothing.
        return made->tree->pool && KDTrees36s8f32_buildIndex(made->tree, made->dataset) != -1;
    };
    if (!build()) {
        nmbKDTreeDestroy36s8f32C(made);
        return NIMBRO_RESULT_FAIL;
    }
    *kdtree = made;
    return NIMBRO_RESULT_OK;
}

// Also takes apart what a failed creation leaves, hence the tests for null. The handle itself must
// not be null. Contents go before the structures that point to them.
int32_t nmbKDTreeDestroy36s8f32C(nmbKDTree36s8f32* kdtree)
{
    if (kdtree->tree) {
        KDTrees36s8f32_clear(kdtree->tree);
        if (kdtree->tree->pool)
            release(kdtree->tree->pool->block);
        release(kdtree->tree->pool);
        release(kdtree->tree);
    }
    if (kdtree->dataset)
        release(kdtree->dataset->entries);
    release(kdtree->dataset);
    release(kdtree);
    return 0;
}

int32_t nmbKDTreeQuery36s8f32C(nmbKDTree36s8f32* kdtree, const int8_t* query, float queryInvLen,
                               int32_t maxNNs, float maxDist, int32_t maxChecks, uint32_t,
                               uint32_t* numNNsFound, uint32_t* NNInds, float* NNDists)
{
    KDTrees36s8f32Tree* const tree = kdtree->tree;
    *numNNsFound = 0;
    if (!tree->count || !maxNNs)
        return 0;
    KDTrees36s8f32ResultSet result = {};
    // Room for every vector is enough even if maxNNs is larger, because the stamps let each vector
    // in only once. The set then never counts as full, and the search goes on until the heap is
    // empty.
    if (!allocate(result.entries, static_cast<uint32_t>(std::min(maxNNs, tree->count)))) {
        logAssertion(source, 1032, "newContents != __null");
        return NIMBRO_RESULT_FAIL;
    }
    const KDTrees36s8f32Entry from = {query, queryInvLen};
    KDTrees36s8f32_getNeighbors(tree, &result, maxNNs, &from, maxChecks);
    uint32_t found = 0;
    // The entries are sorted, so the first one that isn't nearer than maxDist ends the list;
    // maxDist itself is excluded. NNInds and NNDists need room for the smaller of maxNNs and the
    // number of vectors.
    for (; static_cast<int32_t>(found) <= result.last && result.entries[found].distance < maxDist; ++found) {
        NNInds[found] = result.entries[found].index;
        NNDists[found] = result.entries[found].distance;
    }
    *numNNsFound = found;
    release(result.entries);
    return 0;
}
