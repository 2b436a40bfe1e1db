// The median of 3 x 3 pixels. First each column (or each row) is sorted into its low, middle and high pixel.
// The result is the median of three numbers: the highest low pixel, the median of the middle ones, and the
// lowest high pixel.
#pragma once

#include "core/rows.h"

namespace nmb::filters {

template <class T>
struct Sorted {
    T low, middle, high;
};

// Order has lower(a, b) and higher(a, b), which compare two values, or two vectors lane by lane.
template <class Order, class T>
Sorted<T> sorted(T a, T b, T c)
{
    const T low = Order::lower(a, b), high = Order::higher(a, b), rest = Order::lower(high, c);
    return {Order::lower(low, rest), Order::higher(low, rest), Order::higher(high, c)};
}

template <class Order, class T>
T medianOf(T a, T b, T c)
{
    return Order::higher(Order::lower(a, b), Order::lower(Order::higher(a, b), c));
}

template <class Order, class T>
T medianOf(const Sorted<T>& a, const Sorted<T>& b, const Sorted<T>& c)
{
    return medianOf<Order>(Order::higher(Order::higher(a.low, b.low), c.low),
                           medianOf<Order>(a.middle, b.middle, c.middle),
                           Order::lower(Order::lower(a.high, b.high), c.high));
}

// Sets the pixels of "result" to the medians of windows of M x N pixels, and leaves out those whose window
// reaches outside the image. The image is at least as large as a window. Returns false, and does nothing, if
// there is no vector code for windows of this size.
bool filterMedian(Plane<const int16_t> source, uint32_t width, uint32_t height, uint32_t M, uint32_t N,
                  Plane<int16_t> result);

} // namespace nmb::filters
