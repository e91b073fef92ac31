// Points and directions in space: x to the right, y downwards, z towards the viewer.

export type Vector = readonly [x: number, y: number, z: number]
export type Matrix = readonly [Vector, Vector, Vector]

export function dot(a: Vector, b: Vector): number {
  return a[0] * b[0] + a[1] * b[1] + a[2] * b[2]
}

export function apply([a, b, c]: Matrix, vector: Vector): Vector {
  return [dot(a, vector), dot(b, vector), dot(c, vector)]
}

/** A direction of length 1; one without any length stays. */
export function unit(vector: Vector): Vector {
  const length = Math.sqrt(dot(vector, vector)) || 1
  return [vector[0] / length, vector[1] / length, vector[2] / length]
}

export function transposed([a, b, c]: Matrix): Matrix {
  return [
    [a[0], b[0], c[0]],
    [a[1], b[1], c[1]],
    [a[2], b[2], c[2]],
  ]
}

/** Turns about the upright axis first, then about the horizontal one, then in the plane. */
export function cameraMatrix(latDeg: number, lonDeg: number, revDeg: number): Matrix {
  return multiplied(rotZ(revDeg), multiplied(rotX(latDeg), rotY(lonDeg)))
}

export function rotZ(deg: number): Matrix {
  const [cos, sin] = cosSin(deg)
  return [
    [cos, sin, 0],
    [-sin, cos, 0],
    [0, 0, 1],
  ]
}

function rotX(deg: number): Matrix {
  const [cos, sin] = cosSin(deg)
  return [
    [1, 0, 0],
    [0, cos, sin],
    [0, -sin, cos],
  ]
}

function rotY(deg: number): Matrix {
  const [cos, sin] = cosSin(deg)
  return [
    [cos, 0, -sin],
    [0, 1, 0],
    [sin, 0, cos],
  ]
}

function cosSin(deg: number): [number, number] {
  const angle = (deg * Math.PI) / 180
  return [Math.cos(angle), Math.sin(angle)]
}

function multiplied(left: Matrix, right: Matrix): Matrix {
  const columns = transposed(right)
  const row = (vector: Vector): Vector => apply(columns, vector)
  return [row(left[0]), row(left[1]), row(left[2])]
}
