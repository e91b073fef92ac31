// Mends what writers of PDF files get wrong about characters, before anybody groups them. All functions change the list they get.

import { accentedLetter, isOwnAccent } from '../../pdfium'
import { isSlantOf, median, overlapRatio, rectCenterX, rectCenterY, rectHeight, rectUnion } from '../measures'
import type { ExtractedChar } from '../records'
import { isSpaceCode } from './char-classes'
import { isSameBox } from './right-to-left'

// A letter drawn twice, to look bold or to throw a shadow. Distances in ems.
const DOUBLE_DRAW_MAX_DIST_RATIO = 0.3
const DOUBLE_DRAW_MIN_SIZE_RATIO = 0.8
const DOUBLE_DRAW_MAX_SIZE_RATIO = 1.25
const DOUBLE_DRAW_MIN_BOX_OVERLAP = 0.5
const NEXT_LETTER_MIN_EMS = 0.15
/** The larger of two copies stays, and the later one when neither is this much larger. */
const LARGER_COPY_RATIO = 1.01

/** A power of two. */
const NEAR_CELLS = 128
const NEAR_CELL_PT = 12
const NEAR_PRIME = 7919

/** Measured size to declared size. */
const CALIBRATE_MIN_RATIO = 0.3
const CALIBRATE_MAX_RATIO = 0.9
const TALL_LETTER = /[A-Zbdfhkl]/
/** How high these are in nearly every font, at least, in its declared size. */
const TALL_MIN_EMS = 0.6
const MAX_SAMPLE = 100

const REGIONAL_MIN_SC_CHARS = 10
const SC_INDICATORS = new Set('为对说这读们还进关问间门业务经条现发见车书长风华万与从众体单声义写办产乐让论')
const TC_INDICATORS = new Set('為對說這讀們還進關問間門業務經條現發見車書長風華萬與從眾體單聲義寫辦產樂讓論')
const TC_FAMILY = /\sTC$/
const SC_FAMILIES: readonly (readonly [name: RegExp, family: string])[] = [
  [/hei|pingfang/i, 'SimHei'],
  [/kai/i, 'KaiTi'],
  [/song|sung|ming/i, 'SimSun'],
  [/(?:)/, 'FangSong'],
]

const EM_DASH = 0x2014
const HORIZONTAL_BAR = 0x2015

export function dedupeDoubleDrawnChars(chars: ExtractedChar[]): void {
  const dropped = new Set<number>()
  for (const [a, b] of nearPairs(chars)) {
    if (dropped.has(a) || dropped.has(b)) continue
    const [first, second] = [chars[a]!, chars[b]!]
    if (!isDrawnTwice(first, second) || (b - a === 1 && (isLigature(first, second) || isNextLetter(first, second)))) continue
    dropped.add(sizeOf(first) > LARGER_COPY_RATIO * sizeOf(second) ? b : a)
  }
  if (dropped.size > 0) keepOnly(chars, index => !dropped.has(index))
}

/** The same letters at nearly the same place, in their order. */
function nearPairs(chars: readonly ExtractedChar[]): [number, number][] {
  const pairs: [number, number][] = []
  // The last of each letter in each square of the page, and before each character the one before it there. Others may share a place.
  const last = new Int32Array(NEAR_CELLS ** 2).fill(-1)
  const previous = new Int32Array(chars.length)
  const placeOf = (column: number, row: number, code: number) => (column * NEAR_CELLS + row + code * NEAR_PRIME) & (NEAR_CELLS ** 2 - 1)
  for (let index = 0; index < chars.length; index++) {
    const char = chars[index]!
    if (char.isGenerated || isSpaceCode(char.code)) continue
    const [x, y] = [rectCenterX(char.box), rectCenterY(char.box)]
    const reach = DOUBLE_DRAW_MAX_DIST_RATIO * DOUBLE_DRAW_MAX_SIZE_RATIO * sizeOf(char)
    const [left, right] = [Math.floor((x - reach) / NEAR_CELL_PT), Math.floor((x + reach) / NEAR_CELL_PT)]
    const [bottom, top] = [Math.floor((y - reach) / NEAR_CELL_PT), Math.floor((y + reach) / NEAR_CELL_PT)]
    for (let column = left; column <= right; column++) {
      for (let row = bottom; row <= top; row++) {
        for (let other = last[placeOf(column, row, char.code)]!; other >= 0; other = previous[other]!) {
          const { code, box } = chars[other]!
          if (code === char.code && Math.abs(rectCenterX(box) - x) < reach && Math.abs(rectCenterY(box) - y) < reach)
            pairs.push([other, index])
        }
      }
    }
    const place = placeOf(Math.floor(x / NEAR_CELL_PT), Math.floor(y / NEAR_CELL_PT), char.code)
    previous[index] = last[place]!
    last[place] = index
  }
  return pairs.toSorted(([a, b], [c, d]) => a - c || b - d)
}

/** Some fonts declare sizes far larger than they draw. */
export function calibrateFontSizes(chars: ExtractedChar[]): void {
  for (const [declared, group] of groupBySize(chars)) {
    // In one font they are all of one height.
    // A font without measures of its own gives the ink of each letter, which tells no size.
    // The box of a turned letter is as high as the letter is wide.
    const upright = group.filter(char => isSlantOf(char.angle, 0))
    const sample = upright.slice(0, MAX_SAMPLE).filter(char => char.text.trim() !== '' && !isSameBox(char.box, char.looseBox))
    const size = median(sample.flatMap(char => Math.max(0, rectHeight(char.looseBox)) || []))
    const ratio = size / declared
    // Other fonts are drawn as they declare, and tell too little of what they reach below the line.
    const tall = sample.filter(({ text }) => TALL_LETTER.test(text))
    if (tall.length > 0 && median(tall.map(({ box }) => rectHeight(box))) >= TALL_MIN_EMS * declared) continue
    if (ratio >= CALIBRATE_MIN_RATIO && ratio <= CALIBRATE_MAX_RATIO) for (const char of group) char.fontSize = size
  }
}

/** Accents that are drawn by themselves go to their letters. */
export function joinDrawnAccents(chars: ExtractedChar[]): void {
  const joined = new Set<number>()
  for (let index = 0; index < chars.length; index++) {
    const accent = chars[index]!
    if (!isOwnAccent(accent.code)) continue
    const found = accentedLetter(index, at => {
      const char = joined.has(at) ? undefined : chars[at]
      const box = char === accent ? accent.box : char?.looseBox
      return char && box && { text: char.text, left: box.x0, right: box.x1 }
    })
    if (!found) continue
    const { at, text } = found
    const letter = chars[at]!
    chars[at] = { ...letter, text, code: text.codePointAt(0)!, box: rectUnion(letter.box, accent.box) }
    joined.add(index)
  }
  if (joined.size > 0) keepOnly(chars, index => !joined.has(index))
}

/** Programs set up for traditional Chinese write simplified text in fonts that a reader of it does not have. */
export function normalizeRegionalFontArtifacts(chars: readonly ExtractedChar[]): void {
  const ideographs = chars.filter(char => char.script === 'cjk')
  const count = (letters: Set<string>) => ideographs.filter(char => letters.has(char.text)).length
  if (count(SC_INDICATORS) < REGIONAL_MIN_SC_CHARS || count(TC_INDICATORS) > 0) return
  for (const char of chars) {
    if (TC_FAMILY.test(char.fontFamily)) char.fontFamily = SC_FAMILIES.find(([name]) => name.test(char.fontFamily))![1]
  }
}

/** Dashes between ideographs join up only as horizontal bars. */
export function normalizeCjkDashes(chars: readonly ExtractedChar[]): void {
  for (let from = 0; from < chars.length; from++) {
    if (chars[from]!.code !== EM_DASH) continue
    let to = from
    while (chars[to]?.code === EM_DASH) to++
    if (isCjk(chars[from - 1]) || isCjk(chars[to])) {
      for (const dash of chars.slice(from, to)) Object.assign(dash, { code: HORIZONTAL_BAR, text: String.fromCodePoint(HORIZONTAL_BAR) })
    }
    from = to
  }
}

/** The characters of each family and size, to a tenth of a point. */
function groupBySize(chars: readonly ExtractedChar[]): [size: number, chars: ExtractedChar[]][] {
  const families = new Map<string, Map<number, ExtractedChar[]>>()
  let last: ExtractedChar[] = []
  for (const char of chars) {
    if (last[0]?.fontSize === char.fontSize && last[0].fontFamily === char.fontFamily) {
      last.push(char)
      continue
    }
    const size = Math.round(char.fontSize * 10) / 10
    let sizes = families.get(char.fontFamily)
    if (!sizes) families.set(char.fontFamily, (sizes = new Map()))
    last = sizes.get(size) ?? []
    last.push(char)
    sizes.set(size, last)
  }
  return [...families.values()].flatMap(sizes => [...sizes])
}

function isDrawnTwice(a: ExtractedChar, b: ExtractedChar): boolean {
  const ratio = sizeOf(b) / sizeOf(a)
  if (ratio < DOUBLE_DRAW_MIN_SIZE_RATIO || ratio > DOUBLE_DRAW_MAX_SIZE_RATIO) return false
  const distance = Math.hypot(rectCenterX(a.box) - rectCenterX(b.box), rectCenterY(a.box) - rectCenterY(b.box))
  const isNear = distance < DOUBLE_DRAW_MAX_DIST_RATIO * Math.max(sizeOf(a), sizeOf(b))
  return isNear && overlapRatio(a.box, b.box) >= DOUBLE_DRAW_MIN_BOX_OVERLAP
}

/** One glyph that stands for the same letter twice, as in "ff". */
function isLigature(a: ExtractedChar, b: ExtractedChar): boolean {
  const isOneObject = a.textObjId === undefined || b.textObjId === undefined || a.textObjId === b.textObjId
  return isOneObject && isSameBox(a.box, b.box)
}

/** Letters of italics reach over each other; what is drawn twice hardly moves. */
function isNextLetter(a: ExtractedChar, b: ExtractedChar): boolean {
  return a.textObjId === b.textObjId && b.originX - a.originX >= NEXT_LETTER_MIN_EMS * sizeOf(a)
}

function sizeOf(char: ExtractedChar): number {
  return Math.max(1, char.fontSize)
}

function isCjk(char: ExtractedChar | undefined): boolean {
  const code = char?.code ?? 0
  return (
    (code >= 0x1100 && code <= 0x115f) ||
    (code >= 0x2e80 && code <= 0x9fff) ||
    (code >= 0xac00 && code <= 0xd7a3) ||
    (code >= 0xf900 && code <= 0xfaff) ||
    (code >= 0xff00 && code <= 0xff60)
  )
}

function keepOnly(chars: ExtractedChar[], stays: (index: number) => boolean): void {
  const kept = chars.filter((_, index) => stays(index))
  chars.length = 0
  for (const char of kept) chars.push(char)
}
