import { median } from '../../layout/measures'
import { fontSizeOf, objectMatrix, withAlloc } from '../../pdfium'
import { BLANK } from './fold-text'
import type { PageTexts } from './page-texts'
import { glyphWidth } from './run-fonts'
import type { PageTextObject } from './text-objects'

/** Of the letters' size: less is not seen, and pairs of letters that stand closer to each other are no reason for others to. */
const LEAST_GAP = 0.008
const LEAST_PAIRS = 5

/** By how many points the letters of a text stand further apart than their font has them, or closer. */
export function letterGapOf({ page, textPage, letters }: PageTexts, objects: readonly PageTextObject[]): number {
  const { pdfium } = page
  const gaps = withAlloc(pdfium, 16, place =>
    objects.flatMap(({ obj, font }) => {
      const size = fontSizeOf(pdfium, obj) * (objectMatrix(pdfium, obj)?.a ?? 0)
      if (size <= 0) return []
      const own = (letters.byObject.get(obj) ?? []).map(at => {
        pdfium.FPDFText_GetCharOrigin(textPage, at, place, place + 8)
        return { letter: String.fromCodePoint(pdfium.FPDFText_GetUnicode(textPage, at) >>> 0), x: pdfium.memory.HEAPF64[place >> 3]! }
      })
      return own.slice(1).flatMap(({ letter, x }, at) => {
        const before = own[at]!
        const width = [letter, before.letter].some(one => BLANK.test(one)) ? undefined : glyphWidth(page, font, before.letter)
        return width === undefined ? [] : (x - before.x) / size - width
      })
    }),
  )
  const gap = gaps.length < LEAST_PAIRS ? 0 : median(gaps)
  const [first] = objects
  return Math.abs(gap) < LEAST_GAP || !first ? 0 : gap * fontSizeOf(pdfium, first.obj) * (objectMatrix(pdfium, first.obj)?.a ?? 0)
}
