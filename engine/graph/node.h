// The parts of a task graph: nodes, pins that connect them to channels of data, and estimates of running
// times.
#pragma once

#include <algorithm>
#include <cstdint>
#include <functional>
#include <string>
#include <type_traits>
#include <unordered_map>
#include <utility>
#include <vector>

namespace zun::graph {

class Graph;
class KernelRegistration;

// Kinds of hardware that a runner can stand for. They are bits, so that a mask can hold several.
enum HardwareType : uint32_t { hardwareCpu = 1, hardwareGpu = 2, hardwareDsp = 4, hardwareOther = 128 };

// The result of a node: 0 for success, anything else fails the frame.
using Action = int32_t;

enum class ChannelDirection { input, output };

// A channel with its data. Its member "slot" points at the value, but can be pointed at other data between
// frames.
template <class T>
struct ChannelValue {
    ChannelValue(T initial = {}) : value(std::move(initial)) {}
    ChannelValue(const ChannelValue&) = delete;
    ChannelValue& operator=(const ChannelValue&) = delete;

    T value;
    T* slot = &value;
};

// Names a channel by the address of its slot, which is a pointer to the data. Nodes with views of the same
// slot are connected.
template <class T, ChannelDirection Direction>
struct ChannelView {
    ChannelView(T* const* slot) : slot(slot) {}
    ChannelView(ChannelValue<std::remove_const_t<T>>& value) : slot(&value.slot) {}
    template <class Writable>
    requires std::is_same_v<const Writable, T> ChannelView(ChannelView<Writable, Direction> other)
        : slot(other.slot)
    {
    }

    T* const* slot;
};
template <class T>
using Input = ChannelView<T, ChannelDirection::input>;
template <class T>
using Output = ChannelView<T, ChannelDirection::output>;

struct Pin {
    const void* channel; // address of the slot
    ChannelDirection direction;
};

// Describes a node to its kernel.
struct NodeStub {
    std::string name;
};

// Running times of one node on one kind of hardware, in nanoseconds.
struct HardwareEstimate {
    uint32_t count = 0; // runs measured
    uint64_t lastDuration = 0;
    uint64_t estimate = 0;
    uint64_t excess = 0; // estimate minus that for the node's fastest hardware

    void update(uint64_t duration);
};

class INode {
public:
    using Estimates = std::unordered_map<HardwareType, HardwareEstimate>;
    using Times = std::unordered_map<HardwareType, uint64_t>;

    virtual ~INode() = default;
    virtual KernelRegistration& registration() const = 0;
    // Restricts the node to the given hardware, as far as there are kernels for it. Returns the resulting
    // mask.
    virtual uint32_t mask(uint32_t kinds) = 0;
    virtual uint32_t mask(HardwareType kind) { return mask(uint32_t{kind}); }
    virtual uint32_t mask() const = 0;
    virtual void run(HardwareType kind) = 0;
    virtual const Estimates& estimates() const = 0;
    virtual void setBody(std::function<Action()> body) = 0;
    virtual NodeStub& stub() = 0;
    virtual void setEstimates(const Times& times) = 0;
    virtual Times getEstimates() const = 0;
    virtual Times getLastDurations() const = 0;
    virtual const std::string& name() { return stub().name; }
};

class NodeBase : public INode {
public:
    using INode::estimates;
    virtual Estimates& estimates() = 0;

    void setBody(std::function<Action()> newBody) override { body = std::move(newBody); }
    NodeStub& stub() override { return ownStub; }

    const std::vector<Pin>& getPins() const { return pins; }
    // Makes the node run after another one of its graph with which it shares no channel. Call it before the
    // graph's first frame.
    void runAfter(NodeBase& other)
    {
        const auto isSignal = [&](const Pin& pin) { return pin.channel == &other; };
        if (std::none_of(other.pins.begin(), other.pins.end(), isSignal))
            other.pins.push_back({&other, ChannelDirection::output});
        pins.push_back({&other, ChannelDirection::input});
    }
    // Runs the kernel, then the function that was given to setBody, if any. Returns that function's result,
    // else 0.
    Action runAll(HardwareType kind)
    {
        run(kind);
        return body ? body() : 0;
    }

protected:
    NodeBase(Graph* owner, std::string name) : owner(owner), ownStub{std::move(name)} {}

    Graph* owner;
    NodeStub ownStub;
    std::function<Action()> body;
    std::vector<Pin> pins;
};

} // namespace zun::graph
