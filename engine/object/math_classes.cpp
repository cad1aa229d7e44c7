// The records of engine/math, as scripts and stored scenes know them.
#include "engine/math/chance.h"
#include "engine/math/color.h"
#include "engine/math/curve.h"
#include "engine/math/shapes.h"
#include "engine/math/vectors.h"
#include "engine/object/register.h"

namespace scenix {

namespace {

const auto kPixel =
    Register<Pixel>().Field<&Pixel::r>().Field<&Pixel::g>().Field<&Pixel::b>().Field<&Pixel::a>();
const auto kMatrix =
    Register<Matrix4>("scenix.Matrix4").Method<&Compose>().Method<&TransformPoint>();
const auto kRect = Register<Rect>()
                       .Field<&Rect::x>()
                       .Field<&Rect::y>()
                       .Field<&Rect::width>()
                       .Field<&Rect::height>()
                       .Method<&Rect::Between>()
                       .Method<&Rect::Contains>();
const auto kRay =
    Register<Ray>().Field<&Ray::origin>().Field<&Ray::direction>().Method<&Ray::GetPoint>();
const auto kBounds = Register<Bounds>()
                         .Field<&Bounds::center>()
                         .Field<&Bounds::extents>()
                         .Method<&Bounds::Between>()
                         .Method<&Bounds::Contains>();
const auto kPlane = Register<Plane>()
                        .Field<&Plane::normal>()
                        .Field<&Plane::distance>()
                        .Method<&Plane::Through>()
                        .Method<&Plane::Raycast>();
const auto kCurveKey = Register<CurveKey>()
                           .Field<&CurveKey::time>()
                           .Field<&CurveKey::value>()
                           .Field<&CurveKey::inSlope>()
                           .Field<&CurveKey::outSlope>();
const auto kCurve = Register<Curve>()
                        .Field<&Curve::keys>()
                        .Method<&Curve::Linear>()
                        .Method<&Curve::EaseInOut>()
                        .Method<&Curve::Evaluate>();
const auto kColorKey = Register<ColorKey>().Field<&ColorKey::time>().Field<&ColorKey::color>();
const auto kGradient =
    Register<ColorGradient>().Field<&ColorGradient::keys>().Method<&ColorGradient::Evaluate>();
const auto kChance = Register<Chance>().Method<&Chance::Integer>().Method<&Chance::Between>();

}  // namespace

}  // namespace scenix
