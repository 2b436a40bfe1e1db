#include "engine/segmentation/cutGraph.h"

#include "tests/fakes.h"

#include <random>

using namespace TARU;

TEST(CutGraph, AddsUpWhatTiesANode)
{
    SegCutGraph graph(1);
    cutGraphAddTermWeights(graph, 0, 3, 1);
    EXPECT_EQ(graph.flow, 1);
    EXPECT_EQ(graph.nodes[0].terminal, 2);
    cutGraphAddTermWeights(graph, 0, 0, 5);
    EXPECT_EQ(graph.flow, 3);
    EXPECT_EQ(graph.nodes[0].terminal, -3);
}

TEST(CutGraph, SkipsWhatItRefuses)
{
    CapturedLog log("E TARU: ");
    SegCutGraph graph(2);
    cutGraphAddEdge(graph, 1, 1, 1);
    cutGraphAddEdge(graph, 0, 2, 1);
    cutGraphAddEdge(graph, 0, 1, -0.5f);
    cutGraphAddTermWeights(graph, -1, 1, 1);
    EXPECT_FALSE(cutGraphInSourceSegment(graph, 2));
    EXPECT_EQ(log.take(), (std::vector<std::string>{"wrong node index", "wrong node index", "negative weight",
                                                    "wrong node index", "wrong node index"}));
    EXPECT_EQ(graph.arcs.size(), 2u);
}

// Compares with the cheapest of all possible cuts of small random graphs.
TEST(CutGraph, FindsTheLeastCut)
{
    std::mt19937 random(1);
    const auto below = [&](int n) { return int(random() % unsigned(n)); };
    for (int round = 0; round < 3000; ++round) {
        const int count = 1 + below(9);
        std::vector<std::array<int, 2>> ties(count);
        std::vector<std::array<int, 3>> edges;
        SegCutGraph graph(count);
        for (int i = 0; i < count; ++i) {
            ties[i] = {below(6), below(6)};
            cutGraphAddTermWeights(graph, i, float(ties[i][0]), float(ties[i][1]));
        }
        for (int i = 0; i < count; ++i)
            for (int j = 0; j < i; ++j)
                if (below(2)) {
                    edges.push_back({i, j, below(6)});
                    cutGraphAddEdge(graph, i, j, float(edges.back()[2]));
                }
        cutGraphMaxFlow(graph);

        const auto cost = [&](unsigned sources) {
            const auto isSource = [&](int i) { return sources >> i & 1; };
            int sum = 0;
            for (int i = 0; i < count; ++i)
                sum += ties[i][isSource(i)];
            for (const auto& [i, j, weight] : edges)
                sum += isSource(i) != isSource(j) ? weight : 0;
            return sum;
        };
        int least = cost(0);
        for (unsigned sources = 1; sources < 1u << count; ++sources)
            least = std::min(least, cost(sources));
        unsigned found = 0;
        for (int i = 0; i < count; ++i)
            found |= unsigned(cutGraphInSourceSegment(graph, i)) << i;
        ASSERT_EQ(graph.flow, least) << round;
        ASSERT_EQ(cost(found), least) << round;
    }
}
