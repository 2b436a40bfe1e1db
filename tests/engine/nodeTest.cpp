#include "engine/graph/kernel.h"

#include <gtest/gtest.h>

using namespace zun::graph;

namespace {

using Signature = void(NodeStub&, int, int*);

void copy(NodeStub&, int from, int* to)
{
    *to = from;
}

} // namespace

TEST(HardwareEstimate, IgnoresTheFirstRunAndAveragesTheRest)
{
    struct Case {
        uint64_t seed;
        std::vector<std::pair<uint64_t, uint64_t>> steps; // duration, estimate after it
    };
    for (const Case& test :
         {Case{0, {{100, 1}, {200, 200}, {300, 250}}}, Case{1000, {{100, 1000}, {200, 600}}}}) {
        HardwareEstimate estimate;
        estimate.estimate = test.seed;
        for (const auto& [duration, expected] : test.steps) {
            estimate.update(duration);
            EXPECT_EQ(estimate.estimate, expected);
            EXPECT_EQ(estimate.lastDuration, duration);
        }
    }
}

TEST(Node, KeepsTheStatisticsOfTheHardwareItStaysOn)
{
    auto& registration = registrationOf<10000, copy, hardwareGpu, copy>();
    EXPECT_THROW(KernelRegistrationT<Signature>(10000, hardwareCpu, copy, hardwareCpu, copy),
                 std::runtime_error);
    ChannelValue<int> from = 1, to;
    NodeT<Signature> node(nullptr, "node", registration, Input<int>(from), Output<int>(to));
    node.setEstimates({{hardwareCpu, 10}, {hardwareGpu, 20}, {hardwareDsp, 30}});
    EXPECT_THROW(node.mask(hardwareDsp), std::runtime_error);
    EXPECT_EQ(node.getEstimates(), (INode::Times{{hardwareCpu, 10}, {hardwareGpu, 20}}));
    EXPECT_EQ(node.mask(hardwareCpu | hardwareDsp), uint32_t(hardwareCpu));
    EXPECT_THROW(node.run(hardwareGpu), std::runtime_error);
    EXPECT_EQ(node.mask(hardwareCpu | hardwareGpu), uint32_t(hardwareCpu | hardwareGpu));
    EXPECT_EQ(node.getEstimates(), (INode::Times{{hardwareCpu, 10}, {hardwareGpu, 0}}));

    from.value = 2;
    node.run(hardwareGpu);
    EXPECT_EQ(to.value, 2);
}
