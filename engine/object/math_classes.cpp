// The records of engine/math, as scripts and stored scenes know them.
#include "engine/math/chance.h"
#include "engine/math/color.h"
#include "engine/math/curve.h"
#include "engine/math/shapes.h"
#include "engine/math/vectors.h"
#include "engine/object/register.h"

namespace scenix {

namespace {

// Scripts have values of their own for these; the classes only name their types.
const auto kVector2 = Register<Vector2>("scenix.Vector2");
const auto kVector3 = Register<Vector3>("scenix.Vector3");
const auto kVector4 = Register<Vector4>("scenix.Vector4");
const auto kQuaternion = Register<Quaternion>("scenix.Quaternion");
const auto kColor = Register<Color>();

const auto kPixel = Register<Pixel>()
                        .Field<&Pixel::r>()
                        .Field<&Pixel::g>()
                        .Field<&Pixel::b>()
                        .Field<&Pixel::a>()
                        .Equality();
const auto kMatrix =
    Register<Matrix4>("scenix.Matrix4").Method<&Compose>().Method<&TransformPoint>().Equality();
const auto kRect = Register<Rect>()
                       .Field<&Rect::x>()
                       .Field<&Rect::y>()
                       .Field<&Rect::width>()
                       .Field<&Rect::height>()
                       .Method<&Rect::Between>()
                       .Method<&Rect::Contains>()
                       .Equality();
const auto kRay =
    Register<Ray>().Field<&Ray::origin>().Field<&Ray::direction>().Method<&Ray::GetPoint>();
const auto kBounds = Register<Bounds>()
                         .Field<&Bounds::center>()
                         .Field<&Bounds::extents>()
                         .Method<&Bounds::Between>()
                         .Method<&Bounds::Contains>()
                         .Equality();
const auto kPlane = Register<Plane>()
                        .Field<&Plane::normal>()
                        .Field<&Plane::distance>()
                        .Method<&Plane::Through>()
                        .Method<&Plane::Raycast>();
const auto kCurveKey = Register<CurveKey>()
                           .Field<&CurveKey::time>()
                           .Field<&CurveKey::value>()
                           .Field<&CurveKey::inSlope>()
                           .Field<&CurveKey::outSlope>()
                           .Equality();
const auto kCurve = Register<Curve>()
                        .Field<&Curve::keys>()
                        .Method<&Curve::Linear>()
                        .Method<&Curve::EaseInOut>()
                        .Method<&Curve::Evaluate>()
                        .Equality();
const auto kColorKey =
    Register<ColorKey>().Field<&ColorKey::time>().Field<&ColorKey::color>().Equality();
const auto kGradient = Register<ColorGradient>()
                           .Field<&ColorGradient::keys>()
                           .Method<&ColorGradient::Evaluate>()
                           .Equality();
const auto kChance = Register<Chance>().Method<&Chance::Integer>().Method<&Chance::Between>();

}  // namespace

}  // namespace scenix
