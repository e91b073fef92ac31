// Characters as readers count them, and how wide they are where no font tells.

/** East Asian wide characters, from and to, in order. */
const WIDE_RANGES = [
  [0x1100, 0x115f],
  [0x2e80, 0x303e],
  [0x3041, 0x33ff],
  [0x3400, 0x4dbf],
  [0x4e00, 0x9fff],
  [0xa000, 0xa4cf],
  [0xa960, 0xa97f],
  [0xac00, 0xd7a3],
  [0xf900, 0xfaff],
  [0xfe30, 0xfe4f],
  [0xff00, 0xff60],
  [0xffe0, 0xffe6],
  [0x1b000, 0x1b2ff],
  [0x20000, 0x3fffd],
] as const

const ZERO_WIDTH = /[\p{Mn}\p{Me}\p{Cf}]/u
/** Joiner, emoji selector, flags and skin tones: what makes one picture of several characters. */
export const EMOJI_JOIN = /\u200d|\ufe0f|\p{Regional_Indicator}|\p{Emoji_Modifier}/u
const ADVANCES = new Map([...advancesOf("iIlj.,:;'!|", 0.28), ...advancesOf(' ftr', 0.32), ...advancesOf('mwMW', 0.82)])
const OTHER_ADVANCE = 0.52

/** Western letters, digits and signs stand alone. Asking for each of them takes ten times as long. */
const ALL_ALONE = /^[\u0020-\u02ff]*$/
/** The time that it takes grows with the square of the length. */
const SEGMENTED_AT_ONCE = 500
const segmenter = new Intl.Segmenter(undefined, { granularity: 'grapheme' })

export function graphemes(text: string): string[] {
  if (ALL_ALONE.test(text)) return text.split('')
  const found: string[] = []
  for (let at = 0; at < text.length;) {
    const pieces = Array.from(segmenter.segment(text.slice(at, at + SEGMENTED_AT_ONCE)), ({ segment }) => segment)
    // The last one may go on behind the cut.
    const isEnd = at + SEGMENTED_AT_ONCE >= text.length || pieces.length === 1
    for (const piece of isEnd ? pieces : pieces.slice(0, -1)) {
      found.push(piece)
      at += piece.length
    }
  }
  return found
}

export function isWideChar(codePoint: number): boolean {
  return codePoint >= WIDE_RANGES[0][0] && WIDE_RANGES.some(([from, to]) => codePoint >= from && codePoint <= to)
}

/** In sizes of the font. */
export function clusterAdvanceEm(cluster: string): number {
  if (cluster.length > 1 && EMOJI_JOIN.test(cluster)) return 1
  let advance = 0
  for (const character of cluster) advance += ZERO_WIDTH.test(character) ? 0 : charAdvanceEm(character.codePointAt(0)!)
  return advance
}

function charAdvanceEm(codePoint: number): number {
  const isSymbol =
    codePoint >= 0x1f000 || isWithin(codePoint, 0x2600, 0x27bf) || isWithin(codePoint, 0x25a0, 0x25ff) || codePoint === 0x203b
  if (isWideChar(codePoint) || isSymbol) return 1
  return ADVANCES.get(codePoint) ?? OTHER_ADVANCE
}

function isWithin(codePoint: number, from: number, to: number): boolean {
  return codePoint >= from && codePoint <= to
}

function advancesOf(characters: string, advance: number): [number, number][] {
  return Array.from(characters, character => [character.codePointAt(0)!, advance])
}
