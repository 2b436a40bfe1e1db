// Node types with a kernel for each kind of hardware, and nodes that bind such a type to channels.
#pragma once

#include "engine/graph/node.h"

#include <stdexcept>
#include <type_traits>
#include <utility>

namespace zun::graph {

// A node type: its kernels, which all nodes of the type share.
class KernelRegistration {
public:
    virtual uint32_t cost() const = 0; // as registered; nothing in the engine uses it
    virtual uint32_t mask() const = 0; // the kinds of hardware that have a kernel
    virtual void run(HardwareType kind, NodeStub& stub, const std::vector<Pin>& pins) const = 0;
    virtual ~KernelRegistration() = default;
};

template <class Signature>
class KernelRegistrationT;

template <class... Parameters>
class KernelRegistrationT<void(NodeStub&, Parameters...)> : public KernelRegistration {
public:
    using Kernel = std::function<void(NodeStub&, Parameters...)>;
    using Kernels = std::unordered_map<HardwareType, Kernel>;

    KernelRegistrationT(uint32_t cost, Kernels given) : costWord_(cost), kernels_(std::move(given))
    {
        for (const auto& [kind, kernel] : kernels_)
            kinds_ |= kind;
    }
    KernelRegistrationT(uint32_t cost, HardwareType kind, Kernel kernel)
        : KernelRegistrationT(cost, Kernels{{kind, std::move(kernel)}})
    {
    }
    KernelRegistrationT(uint32_t cost, HardwareType kind1, Kernel kernel1, HardwareType kind2, Kernel kernel2)
        : KernelRegistrationT(cost, addKernel({{kind1, std::move(kernel1)}}, kind2, std::move(kernel2)))
    {
    }

    uint32_t cost() const override { return costWord_; }
    uint32_t mask() const override { return kinds_; }
    void run(HardwareType kind, NodeStub& stub, const std::vector<Pin>& pins) const override
    {
        call(kernels_.at(kind), stub, pins, std::index_sequence_for<Parameters...>());
    }

private:
    static Kernels addKernel(Kernels kernels, HardwareType kind, Kernel kernel)
    {
        if (!kernels.emplace(kind, std::move(kernel)).second)
            throw std::runtime_error("kernel already exists on hardware " + std::to_string(kind));
        return kernels;
    }

    template <size_t... Index>
    static void call(const Kernel& kernel, NodeStub& stub, const std::vector<Pin>& pins,
                     std::index_sequence<Index...>)
    {
        kernel(stub, argument<Parameters>(pins[Index])...);
    }

    // Turns a pin into an argument of the kernel. A pointer parameter gets the address of the channel's data,
    // any other parameter the data itself.
    template <class Parameter>
    static Parameter argument(const Pin& pin)
    {
        if constexpr (std::is_pointer_v<Parameter>)
            return *static_cast<const Parameter*>(pin.channel);
        else
            return **static_cast<const Parameter* const*>(pin.channel);
    }

    uint32_t costWord_;
    Kernels kernels_;
    uint32_t kinds_ = 0;
};

// The registration of a node type whose kernels are functions: cpuKernel, then optionally another
// HardwareType and its kernel. It is created by the first call and never destroyed, because runners may still
// use it while the process exits.
template <uint32_t cost, auto cpuKernel, auto... other>
auto& registrationOf()
{
    using Registration = KernelRegistrationT<std::remove_pointer_t<decltype(cpuKernel)>>;
    static Registration& made = *new Registration(cost, hardwareCpu, cpuKernel, other...);
    return made;
}

template <class Signature>
class NodeT;

template <class... Parameters>
class NodeT<void(NodeStub&, Parameters...)> : public NodeBase {
public:
    template <class... T, ChannelDirection... Directions>
    NodeT(Graph* owner, std::string name, KernelRegistration& registration,
          ChannelView<T, Directions>... views)
        : NodeBase(owner, std::move(name)), kernels_(&registration)
    {
        setMask(registration.mask());
        pins = {Pin{ChannelView<std::remove_pointer_t<Parameters>, Directions>(views).slot, Directions}...};
    }

    KernelRegistration& registration() const override { return *kernels_; }

    using INode::mask;
    uint32_t mask(uint32_t wanted) override
    {
        wanted &= kernels_->mask();
        if (!wanted)
            throw std::runtime_error("mask(): no hardware in mask");
        setMask(wanted);
        return kinds_;
    }
    uint32_t mask() const override { return kinds_; }

    void run(HardwareType kind) override
    {
        if (!(kind & kinds_))
            throw std::runtime_error("NodeBase::run() : hardware not in mask");
        kernels_->run(kind, ownStub, pins);
    }

    const Estimates& estimates() const override { return times_; }
    Estimates& estimates() override { return times_; }
    void setEstimates(const Times& given) override
    {
        for (const auto& [kind, estimate] : given)
            if (const auto entry = times_.find(kind); entry != times_.end()) {
                entry->second.estimate = estimate;
                entry->second.count = 0;
            }
    }
    Times getEstimates() const override { return collect(&HardwareEstimate::estimate); }
    Times getLastDurations() const override { return collect(&HardwareEstimate::lastDuration); }

private:
    // Restricts the node to the wanted kinds of hardware. Those that it could run on before keep their
    // estimates of running times.
    void setMask(uint32_t wanted)
    {
        kinds_ = wanted;
        for (uint32_t bit = 1; bit <= hardwareOther; bit <<= 1) {
            const auto kind = static_cast<HardwareType>(bit);
            if (wanted & bit)
                times_.try_emplace(kind);
            else
                times_.erase(kind);
        }
    }

    Times collect(uint64_t HardwareEstimate::*field) const
    {
        Times result;
        for (const auto& [kind, entry] : times_)
            result[kind] = entry.*field;
        return result;
    }

    KernelRegistration* kernels_;
    uint32_t kinds_ = 0;
    Estimates times_;
};

} // namespace zun::graph
