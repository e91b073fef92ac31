import { groupedBy } from '../../../../common'
import { median } from '../../layout/measures'
import { fontSizeOf, objectMatrix, withAlloc } from '../../pdfium'
import { BLANK } from './fold-text'
import type { EditedPage } from '../page-content'
import type { PageTexts } from './page-texts'
import type { PageTextObject } from './text-objects'

/** How letters are set that stand further apart than their font has them, or closer. */
export interface LetterSpacing {
  /** Behind every letter, as a share of its size. */
  gap: number
  /** From one letter to the next, gap and all, where the page shows it: some fonts do not tell the widths of theirs. */
  advances: ReadonlyMap<string, number>
}

/** Of the letters' size: less is not seen, and pairs of letters that stand closer to each other are no reason for others to. */
const LEAST_GAP = 0.008
const LEAST_PAIRS = 5
/** Widths are asked at this size, since PDFium rounds them. */
const MEASURED_SIZE = 1000

/** Nothing for most texts. */
export function letterSpacing({ page, textPage, letters }: PageTexts, objects: readonly PageTextObject[]): LetterSpacing | undefined {
  const { pdfium } = page
  const pairs = withAlloc(pdfium, 16, place =>
    objects.flatMap(({ obj, font }) => {
      const size = fontSizeOf(pdfium, obj) * (objectMatrix(pdfium, obj)?.a ?? 0)
      if (size <= 0) return []
      const own = (letters.byObject.get(obj) ?? []).map(at => {
        pdfium.FPDFText_GetCharOrigin(textPage, at, place, place + 8)
        return { letter: String.fromCodePoint(pdfium.FPDFText_GetUnicode(textPage, at) >>> 0), x: pdfium.memory.HEAPF64[place >> 3]! }
      })
      return own.slice(1).flatMap(({ letter: next, x }, at) => {
        const { letter, x: start } = own[at]!
        const width = [letter, next].some(one => BLANK.test(one)) ? undefined : glyphWidth(page, font, letter)
        const advance = (x - start) / size
        return width === undefined ? [] : { letter, advance, gap: advance - width }
      })
    }),
  )
  const gap = pairs.length < LEAST_PAIRS ? 0 : median(pairs.map(pair => pair.gap))
  if (Math.abs(gap) < LEAST_GAP) return undefined
  const advances = groupedBy(pairs, pair => pair.letter)
  return { gap, advances: new Map([...advances].map(([letter, all]) => [letter, median(all.map(({ advance }) => advance))])) }
}

/** For a size of 1; nothing when the font does not tell. */
export function glyphWidth({ pdfium }: EditedPage, font: number, character: string): number | undefined {
  return withAlloc(pdfium, 4, width =>
    pdfium.FPDFFont_GetGlyphWidth(font, character.codePointAt(0)!, MEASURED_SIZE, width)
      ? pdfium.memory.HEAPF32[width >> 2]! / MEASURED_SIZE
      : undefined,
  )
}
