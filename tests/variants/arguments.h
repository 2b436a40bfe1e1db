// Calls any function of the library on made-up data. The function's row (core/rows.def) has a word for each
// argument:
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
//     fits{1,0}      a 3 x 3 transform, or a 3 x 4 pose, that maps every other point of corrs to its
//                    counterpart
//   mask             a buffer of bytes, of which about half are 0
//   work(n)          a buffer for which it doesn't matter what is left in it
//   null             a null pointer
//   w h n            width, height, count; w%8 is a multiple of 8, w>=5 at least 5, n<=64 at most 64
//   w*2/3            such an expression's value
//   stride           bytes between the rows of the first image before it that has no stride yet
//   strides          one stride for all images before it that have none yet
//     stride+        is never given as 0, which doesn't mean packed rows for this argument
//     stride-        may be shorter than a row
//     out=           an image without a stride argument of its own: it has the stride of the image before it
//   same             the argument before it once more
//   any 7 0..15 1|3  a number: any, this one, one between, one of these; the benchmark takes the first and
//                    the last of the latter two
//
// After the arguments, where a function has rules of its own (the row says why):
//
//   ~1 ~1e-5r        results of the variants may differ by 1, or by 1e-5 of the larger one
//   near2            a pixel of the result depends only on pixels up to 2 away from it: a part of an image
//                    must give the same as the whole
//   !gaps            the function also writes to the gaps between the rows
//   !null            the function doesn't check for null pointers
//   buffers2         the function holds up to 2 scratch buffers at once; without this word only one
//
// "own" alone: the arguments can't be made up. A test in the folder of the function's theme covers it.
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

// Holds an argument or a result of any type, in its first bytes.
using Value = uint64_t;

// The size of a record in bytes; 0 if it has 256 or more, or if its members aren't public.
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
    // The function that users call; null for a kernel. Where it has no variants of its own (NMB_ALSO), it
    // also stands in "portable" and "vector".
    nmbFunction entry;
    nmbFunction portable, vector;
    Type result;
    std::vector<Type> types;
    Value (*invoke)(nmbFunction implementation, const Value* arguments);
};

// Every function and every kernel of the library, theme by theme.
const std::vector<Function>& functions();

// The gaps between the rows of images, and the strides that a call is given.
enum class Gaps : uint8_t {
    none,
    equal,
    different, // a gap of its own for each image
    defaults,  // no gaps, and strides are given as 0
    onlyFirst, // a gap for the first stride; the others are given as 0
    onlyOne,   // a gap only for the stride number Sizes::stride
    tooShort,  // no gaps; stride number Sizes::stride is given an element too short
};

// Chooses a number for an argument where the row allows several, such as 0..15.
enum class Choice : uint8_t { any, first, last };

struct Sizes {
    uint32_t width, height, count;
    Gaps gaps = Gaps::none;
    bool picture = false; // shapes instead of noise where a row gives no bounds, and ellipses as masks
    Choice choice = Choice::any;
    uint32_t stride = 0; // which stride Gaps::onlyOne and tooShort change, counted from 0
    char tooSmall = 0;   // 'w' or 'h': this size is one less than the row demands
};

using Random = std::minstd_rand;

struct Buffer {
    uint8_t* data;
    uint32_t columns, rows, stride, size;
    Type type;
    bool written;
    bool compared;
};

// The arguments of one call of a function. With the same seed, two calls get the same arguments. Each buffer
// ends at a page that can't be accessed.
class Call {
public:
    // "lane" is 0, 1 or 2. Calls with different lanes have different memory, so that they can be compared.
    Call(const Function& function, const Sizes& sizes, unsigned seed, int lane);

    Value run(nmbFunction implementation) const { return function_.invoke(implementation, values_.data()); }
    // Gives the vectors that are both input and output what they held before the first run.
    void restore() const;

    // Makes an argument null.
    void clear(size_t argument) { values_[argument] = 0; }
    bool takesNull(size_t argument) const { return takesNull_[argument]; }
    // The correspondences that the function takes; null if it takes none.
    nmbCorrespondences* record() { return correspondences_.get(); }

    // The number of arguments that are strides.
    uint32_t strides() const { return strideCount_; }
    // The numbers of those strides that the function checks: it refuses one shorter than a row.
    const std::vector<uint32_t>& checkedStrides() const { return checkedStrides_; }

    const std::vector<Buffer>& buffers() const { return buffers_; }
    Value value(size_t argument) const { return values_[argument]; }
    const Sizes& sizes() const { return sizes_; }
    // The numbers that were taken by Choice::first or Choice::last, such as " 0 7".
    const std::string& chosen() const { return chosen_; }

    // Whether the function's row has this mark after the arguments, such as "!gaps".
    bool has(const std::string& mark) const { return marks_.contains(mark); }
    // The number in a mark, such as 2 in "near2"; "otherwise" if the row doesn't have the mark.
    int number(const std::string& mark, int otherwise) const;

    // Copies a part of each image of a larger call into the images of this one: the part that begins at pixel
    // (x, y).
    void cutFrom(const Call& whole, uint32_t x, uint32_t y) const;

    // Compares what this call and another one returned and left in memory, exactly or within the row's
    // tolerance. Returns a text about the first difference; empty if there is none.
    std::string difference(Value result, const Call& other, Value otherResult, bool exact) const;
    // Compares calls whose gaps differ, with a result like difference(): the elements must agree, and nothing
    // may have been written between the rows.
    std::string differenceInLayout(Value result, const Call& other, Value otherResult) const;
    // Compares this call, on the part of a larger call's images that begins at (x, y), with the larger one.
    // The result is like that of difference(). Pixels less than "near" from a side at which the larger images
    // go on may differ.
    std::string differenceFromWhole(const Call& whole, uint32_t x, uint32_t y, uint32_t near) const;
    // Returns a text if anything was written before or between the rows; empty if not.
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
    std::vector<std::pair<uint8_t*, std::vector<uint8_t>>> first_; // what the inout vectors held at first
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
