// Vector and matrix arithmetic.
#include "platform/graphics/matrix.h"

#include <cmath>

namespace vantrel::graphics {
namespace {

Vector3 cross(Vector3 a, Vector3 b) { return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x}; }

Vector3 unit(Vector3 v) {
  const float length = Length(v);
  return {v.x / length, v.y / length, v.z / length};
}

}  // namespace

Vector3 operator-(Vector3 a, Vector3 b) { return {a.x - b.x, a.y - b.y, a.z - b.z}; }
float Dot(Vector3 a, Vector3 b) { return a.x * b.x + a.y * b.y + a.z * b.z; }
float Length(Vector3 v) { return std::sqrt(Dot(v, v)); }

Vector4 operator*(Vector4 v, const Matrix& m) {
  const auto column = [&](float Vector4::*c) {
    return v.x * m.rows[0].*c + v.y * m.rows[1].*c + v.z * m.rows[2].*c + v.w * m.rows[3].*c;
  };
  return {column(&Vector4::x), column(&Vector4::y), column(&Vector4::z), column(&Vector4::w)};
}

Matrix operator*(const Matrix& first, const Matrix& second) {
  Matrix product;
  for (int i = 0; i < 4; ++i) product.rows[i] = first.rows[i] * second;
  return product;
}

Matrix LookAt(Vector3 eye, Vector3 target, Vector3 up) {
  const Vector3 z = unit(target - eye), x = unit(cross(up, z)), y = cross(z, x);
  return {{{x.x, y.x, z.x, 0}, {x.y, y.y, z.y, 0}, {x.z, y.z, z.z, 0}, {-Dot(x, eye), -Dot(y, eye), -Dot(z, eye), 1}}};
}

// Angles go through double precision, so that the last bit of no mathematics library shows.

Matrix Perspective(float fieldOfView, float aspect, float nearPlane, float farPlane) {
  const float zoom = float(1 / std::tan(fieldOfView / 2.0)), depth = farPlane / (farPlane - nearPlane);
  return {{{zoom / aspect, 0, 0, 0}, {0, zoom, 0, 0}, {0, 0, depth, 1}, {0, 0, -nearPlane * depth, 0}}};
}

Matrix RotationY(float radians) {
  const float cosine = float(std::cos(double(radians))), sine = float(std::sin(double(radians)));
  return {{{cosine, 0, -sine, 0}, {0, 1, 0, 0}, {sine, 0, cosine, 0}, {0, 0, 0, 1}}};
}

}  // namespace vantrel::graphics
