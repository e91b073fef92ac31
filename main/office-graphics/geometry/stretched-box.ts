/** Before it is turned about its centre. */
interface TurnedBox {
  x: number
  y: number
  cx: number
  cy: number
}

/**
 * A turned box after everything around it was stretched. The width of one that is turned by a quarter, more or less, stands upright, and
 * grows with the height.
 */
export function stretchedBox({ x, y, cx, cy }: TurnedBox, rotationDeg: number, scale: { x: number; y: number }): TurnedBox {
  const isUpright = Math.round(rotationDeg / 90) % 2 !== 0
  const [width, height] = isUpright ? [cx * scale.y, cy * scale.x] : [cx * scale.x, cy * scale.y]
  return { x: (x + cx / 2) * scale.x - width / 2, y: (y + cy / 2) * scale.y - height / 2, cx: width, cy: height }
}
