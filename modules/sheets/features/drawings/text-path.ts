// Paths of shapes. The browser's own cannot be read again, which printing needs.

interface PathText {
  d: string
  /** As an attribute, with a blank before it. */
  transform: string
}

const texts = new WeakMap<Path2D, PathText>()

/** `d` as SVG has it, stretched by two factors. */
export function textPath(d: string, x = 1, y = 1): Path2D {
  const path = new Path2D()
  path.addPath(new Path2D(d), new DOMMatrix([x, 0, 0, y, 0, 0]))
  texts.set(path, { d, transform: x === 1 && y === 1 ? '' : ` transform="scale(${x} ${y})"` })
  return path
}

export function pathText(path: Path2D): PathText {
  return texts.get(path) ?? { d: '', transform: '' }
}
