// Calls any function of the manifest on data made for it, from the words that its row gives:
//
//   in out inout     a buffer: an image of w x h elements. in(3*w,h/2) has other columns and rows, in(36)
//                    is a vector; * / + - apply from left to right, and / rounds up
//   rows(36,n)       an array of pointers to the n rows of such an image
//     {1,0.5}        exactly these numbers
//     [0..255]       bounds of its elements; without them integers are any, floats -1000 to 1000
//     ?              this pointer may be null
//     @16            its alignment in bytes; without it that of its elements
//   dominant(w)      a symmetric matrix of so many rows for a solver: its diagonal outweighs the rest
//   corrs(2,8)       n correspondences, but at least 8, of points with 2 or 3 coordinates, which a projection
//                    relates
//     fits{1,0}      a 3 x 3 transform, or a 3 x 4 pose, that brings every other of these points to its
//                    counterpart
//   mask             a buffer of bytes, of which about half are 0
//   work(n)          a buffer for which it doesn't matter what is left in it
//   null             a null pointer
//   w h n            width, height, count; w%8 is a multiple of 8, w>=5 at least 5, n<=64 at most 64
//   w*2/3            such an expression's value
//   stride           bytes between the rows of the first image before it that has no stride yet
//   strides          the same for all images before it that have none
//     +              never given as 0: there that doesn't mean packed rows
//     -              may be shorter than a row
//     in=            instead: this image's rows are as far apart as those of the one before it
//   same             the number before it
//   any 7 0..15 1|3  a number: any, this one, one between, one of these; the benchmark takes the first and
//                    the last of each
//
// Behind the arguments, where a function has rules of its own (the row says why):
//
//   ~1 ~1e-5r        the variants may differ by 1, by that part of the larger value
//   near2            a result's pixel depends on what lies up to 2 pixels from it: pictures are also tried in
//                    parts
//   !gaps            what lies behind the rows is written too
//   !null            pointers aren't checked
//   buffers2         holds so many scratch buffers at once; without it one
//
// "own" alone: the arguments can't be made up; the family tests the function itself.
#pragma once

#include "nimbro.h"

#include <cstring>
#include <map>
#include <memory>
#include <random>
#include <string>
#include <type_traits>
#include <utility>
#include <vector>

namespace variants {

struct Type {
    enum Kind : uint8_t { none, natural, integer, real, other } kind;
    uint8_t size;
    bool pointer;
};

// An argument or a result of any type, in the first bytes.
using Value = uint64_t;

// 0 for records that are large or that users don't see into.
template <class T>
constexpr uint8_t sizeOfRecord()
{
    if constexpr (requires { sizeof(T); })
        return sizeof(T) < 256 ? sizeof(T) : 0;
    return 0;
}

template <class T>
constexpr Type typeOf()
{
    using Element = std::remove_cv_t<std::remove_pointer_t<T>>;
    if constexpr (std::is_pointer_v<Element>)
        return typeOf<Element>();
    else if constexpr (std::is_void_v<Element>)
        return {Type::none, 1, std::is_pointer_v<T>};
    else if constexpr (std::is_floating_point_v<Element>)
        return {Type::real, sizeof(Element), std::is_pointer_v<T>};
    else if constexpr (std::is_integral_v<Element> || std::is_enum_v<Element>)
        return {std::is_signed_v<Element> ? Type::integer : Type::natural, sizeof(Element),
                std::is_pointer_v<T>};
    else
        return {Type::other, sizeOfRecord<Element>(), std::is_pointer_v<T>};
}

// A function with its arguments' types, callable through any of its implementations.
struct Function {
    const char* name;
    const char* arguments;
    // What users call; null for a kernel. A function that has no implementations of its own stands for them.
    nmbFunction entry;
    nmbFunction portable, vector;
    Type result;
    std::vector<Type> types;
    Value (*invoke)(nmbFunction implementation, const Value* arguments);
};

// Every built function, then every built kernel.
const std::vector<Function>& functions();

// What lies behind the rows of images.
enum class Gaps : uint8_t {
    none,
    equal,
    different, // each image has its own
    defaults,  // none, and strides are given as 0
    onlyFirst, // behind the rows up to the first stride; the others are given as 0
    onlyOne,   // behind the rows of one stride, Sizes::stride
    tooShort,  // none, and that stride is given an element shorter than its rows
};

// Which of the numbers that a row leaves open.
enum class Choice : uint8_t { any, first, last };

struct Sizes {
    uint32_t width, height, count;
    Gaps gaps = Gaps::none;
    bool picture = false; // shapes instead of noise where a row gives no bounds, and masks of one piece
    Choice choice = Choice::any;
    uint32_t stride = 0; // which one differs, counted from 0
};

using Random = std::minstd_rand;

struct Buffer {
    uint8_t* data;
    uint32_t columns, rows, stride, size;
    Type type;
    bool written;
    bool compared;
};

// A function's arguments, made twice over the same seed they are the same. Each buffer ends at a page that
// can't be touched.
class Call {
public:
    // Each lane has its own memory, so that two calls can be compared.
    Call(const Function& function, const Sizes& sizes, unsigned seed, int lane);

    Value run(nmbFunction implementation) const { return function_.invoke(implementation, values_.data()); }
    // Gives the inout vectors what they held before the first call.
    void restore() const;

    // Makes an argument null.
    void clear(size_t argument) { values_[argument] = 0; }
    bool takesNull(size_t argument) const { return takesNull_[argument]; }
    // The correspondences that the function takes; null for others.
    nmbCorrespondences* record() { return correspondences_.get(); }

    // How many strides are arguments, and which of them may not be shorter than a row.
    uint32_t strides() const { return strideCount_; }
    const std::vector<uint32_t>& checkedStrides() const { return checkedStrides_; }

    const std::vector<Buffer>& buffers() const { return buffers_; }
    Value value(size_t argument) const { return values_[argument]; }
    const Sizes& sizes() const { return sizes_; }
    // The first or last numbers that were taken, such as " 0 7".
    const std::string& chosen() const { return chosen_; }

    // A word behind the arguments: what it says of itself, or the other number where it isn't there.
    bool has(const std::string& mark) const { return marks_.contains(mark); }
    int number(const std::string& mark, int otherwise) const;

    // Makes the images those parts of a larger call's that begin at a pixel.
    void cutFrom(const Call& whole, uint32_t x, uint32_t y) const;

    // Empty when both calls left the same result and the same memory, exactly or within the row's tolerance.
    std::string difference(Value result, const Call& other, Value otherResult, bool exact) const;
    // The same for calls whose gaps differ: elements must agree, and nothing may be written between them.
    std::string differenceInLayout(Value result, const Call& other, Value otherResult) const;
    // The same for a part of a larger call: what lies near a side where more would follow may differ.
    std::string differenceFromWhole(const Call& whole, uint32_t x, uint32_t y, uint32_t near) const;
    // Empty when nothing was written between or before the rows.
    std::string writtenOutside() const;

private:
    struct Place {
        uint32_t column, row;
    };
    Place placeIn(const Call& whole, size_t buffer, uint32_t x, uint32_t y) const;

    struct Plan;
    class Strides;
    std::vector<std::string> parse();
    void planBuffer(std::string word, size_t argument, std::vector<Plan>& plans);
    void planMatch(std::string word, size_t argument, std::vector<Plan>& plans, uint32_t gap);
    Value numberFrom(const std::string& word, size_t argument, Random& random) const;
    void fill(const std::vector<Plan>& plans, Random& random, int lane);
    void match(size_t first);
    void fitHalf(const Buffer& transform) const;

    const Function& function_;
    Sizes sizes_;
    std::vector<Buffer> buffers_;
    std::vector<Value> values_;
    std::vector<std::pair<uint8_t*, std::vector<uint8_t>>> first_; // of the inout vectors
    std::vector<std::vector<const void*>> rowPointers_;
    std::shared_ptr<nmbCorrespondences> correspondences_;
    std::map<std::string, int> marks_;
    std::vector<bool> takesNull_;
    std::vector<uint32_t> checkedStrides_;
    uint32_t strideCount_ = 0;
    std::string chosen_;
    double absolute_ = 0, relative_ = 0;
};

} // namespace variants
