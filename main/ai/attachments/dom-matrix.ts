// The two-dimensional affine matrix that browsers have and the PDF reader counts on.

type SixNumbers = [number, number, number, number, number, number]

export function installDomMatrixPolyfill(): void {
  const scope = globalThis as { DOMMatrix?: unknown }
  scope.DOMMatrix ??= AffineMatrix
}

/** Multiplying gives the matrix that applies the other first and then this one. */
export class AffineMatrix {
  readonly is2D = true
  a: number
  b: number
  c: number
  d: number
  e: number
  f: number

  constructor(from: ArrayLike<number> | AffineMatrix = [1, 0, 0, 1, 0, 0]) {
    ;[this.a, this.b, this.c, this.d, this.e, this.f] =
      from instanceof AffineMatrix ? from.#numbers() : (Array.from(from).slice(0, 6) as SixNumbers)
  }

  get isIdentity(): boolean {
    return this.#numbers().every((number, index) => number === (index === 0 || index === 3 ? 1 : 0))
  }

  multiply(other: AffineMatrix): AffineMatrix {
    return new AffineMatrix(this).multiplySelf(other)
  }

  multiplySelf(other: AffineMatrix): this {
    return this.#set(product(this, other))
  }

  preMultiplySelf(other: AffineMatrix): this {
    return this.#set(product(other, this))
  }

  translate(x = 0, y = 0): AffineMatrix {
    return new AffineMatrix(this).translateSelf(x, y)
  }

  translateSelf(x = 0, y = 0): this {
    return this.multiplySelf(new AffineMatrix([1, 0, 0, 1, x, y]))
  }

  scale(x = 1, y = x): AffineMatrix {
    return new AffineMatrix(this).scaleSelf(x, y)
  }

  scaleSelf(x = 1, y = x): this {
    return this.multiplySelf(new AffineMatrix([x, 0, 0, y, 0, 0]))
  }

  inverse(): AffineMatrix {
    return new AffineMatrix(this).invertSelf()
  }

  /** All numbers become NaN where there is no inverse. */
  invertSelf(): this {
    const { a, b, c, d, e, f } = this
    const determinant = a * d - b * c
    if (determinant === 0 || !Number.isFinite(determinant)) return this.#set([NaN, NaN, NaN, NaN, NaN, NaN])
    return this.#set([d, -b, -c, a, c * f - d * e, b * e - a * f].map(number => number / determinant) as SixNumbers)
  }

  transformPoint({ x = 0, y = 0 }: { x?: number; y?: number } = {}): { x: number; y: number; z: number; w: number } {
    return { x: this.a * x + this.c * y + this.e, y: this.b * x + this.d * y + this.f, z: 0, w: 1 }
  }

  #numbers(): SixNumbers {
    return [this.a, this.b, this.c, this.d, this.e, this.f]
  }

  #set(numbers: SixNumbers): this {
    ;[this.a, this.b, this.c, this.d, this.e, this.f] = numbers
    return this
  }
}

function product(outer: AffineMatrix, inner: AffineMatrix): SixNumbers {
  const { a, b, c, d, e, f } = outer
  return [
    a * inner.a + c * inner.b,
    b * inner.a + d * inner.b,
    a * inner.c + c * inner.d,
    b * inner.c + d * inner.d,
    a * inner.e + c * inner.f + e,
    b * inner.e + d * inner.f + f,
  ]
}
