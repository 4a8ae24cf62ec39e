// Vectors and matrices of a left-handed space: x to the right, y up, z away. A point is a row; matrices apply in the
// order in which they are multiplied.
#pragma once

namespace vantrel::graphics {

struct Vector3 {
  float x, y, z;
};

struct Vector4 {
  float x, y, z, w;
  Vector3 xyz() const { return {x, y, z}; }
};

struct Matrix {
  Vector4 rows[4] = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}, {0, 0, 0, 1}};
};

Vector3 operator-(Vector3 a, Vector3 b);
float Dot(Vector3 a, Vector3 b);
float Length(Vector3 v);

Vector4 operator*(Vector4 v, const Matrix& m);
Matrix operator*(const Matrix& first, const Matrix& second);

// Puts the eye at the origin, looking along z.
Matrix LookAt(Vector3 eye, Vector3 target, Vector3 up);
// What is visible comes to lie in -w <= x, y <= w and 0 <= z <= w. The field of view is the vertical one, in radians.
Matrix Perspective(float fieldOfView, float aspect, float nearPlane, float farPlane);
// Clockwise as seen from above.
Matrix RotationY(float radians);

}  // namespace vantrel::graphics
