/** Five letters fill it. */
const LARGEST = { widthPt: 412.4, heightPt: 247.45 }

/** The letters of a watermark fill a box of this size: those of longer texts are narrower, and lower in the same measure. */
export function watermarkSize(text: string): { widthPt: number; heightPt: number } {
  const { widthPt, heightPt } = LARGEST
  return { widthPt, heightPt: Number((heightPt * Math.min(1, 5 / text.length)).toFixed(2)) }
}
