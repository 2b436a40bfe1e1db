// Least-squares fits of transforms to correspondences (x, y) -> (u, v): the sums over all correspondences,
// and the normal equations that are made of these sums. Number is float or double, or a vector with a
// correspondence in each lane.
#pragma once

namespace nmb::geometry {

template <class Number, class Total = Number>
struct AffineSums {
    Total xx{}, xy{}, yy{}, x{}, y{};
    Total ux{}, uy{}, u{};
    Total vx{}, vy{}, v{};

    void add(Number px, Number py, Number pu, Number pv)
    {
        add(px, py, pu, pv, pu * px, pu * py, pv * px, pv * py);
    }

    // Adds the correspondence (px, py) -> (pu, pv). pux is pu * px, puy is pu * py, and so on: callers choose
    // the precision in which these products are calculated.
    void add(Number px, Number py, Number pu, Number pv, Number pux, Number puy, Number pvx, Number pvy)
    {
        xx += px * px;
        xy += px * py;
        yy += py * py;
        x += px;
        y += py;
        ux += pux;
        uy += puy;
        u += pu;
        vx += pvx;
        vy += pvy;
        v += pv;
    }
};

template <class Number, class Total = Number>
struct HomographySums : AffineSums<Number, Total> {
    Total uxx{}, uxy{}, uyy{}, vxx{}, vxy{}, vyy{};
    Total qx{}, qy{}, qxx{}, qxy{}, qyy{}; // q = u * u + v * v

    void add(Number px, Number py, Number pu, Number pv, Number pux, Number puy, Number pvx, Number pvy)
    {
        AffineSums<Number, Total>::add(px, py, pu, pv, pux, puy, pvx, pvy);
        uxx += px * pux;
        uxy += px * puy;
        uyy += py * puy;
        vxx += px * pvx;
        vxy += px * pvy;
        vyy += py * pvy;
        qx += pu * pux + pv * pvx;
        qy += pu * puy + pv * pvy;
        qxx += pux * pux + pvx * pvx;
        qxy += pux * puy + pvx * pvy;
        qyy += puy * puy + pvy * pvy;
    }

    void add(Number px, Number py, Number pu, Number pv)
    {
        add(px, py, pu, pv, pu * px, pu * py, pv * px, pv * py);
    }
};

// The normal equations left * h = right for the first 8 elements h of a homography; the last one is 1. "left"
// has only the upper triangle.
template <class Number>
struct HomographyEquations {
    Number left[8][8] = {};
    Number right[8];

    HomographyEquations(const HomographySums<Number>& s, Number n)
        : left{{s.xx, s.xy, s.x, 0, 0, 0, -s.uxx, -s.uxy}, {0, s.yy, s.y, 0, 0, 0, -s.uxy, -s.uyy},
               {0, 0, n, 0, 0, 0, -s.ux, -s.uy},           {0, 0, 0, s.xx, s.xy, s.x, -s.vxx, -s.vxy},
               {0, 0, 0, 0, s.yy, s.y, -s.vxy, -s.vyy},    {0, 0, 0, 0, 0, n, -s.vx, -s.vy},
               {0, 0, 0, 0, 0, 0, s.qxx, s.qxy},           {0, 0, 0, 0, 0, 0, 0, s.qyy}},
          right{s.ux, s.uy, s.u, s.vx, s.vy, s.v, -s.qx, -s.qy}
    {
    }
};

template <class Number>
Number squaredLength(Number x, Number y)
{
    return x * x + y * y;
}

} // namespace nmb::geometry
