// Which style a face has, told by the words in its names, and how near that is to a wish.

import { fontNameKey } from '../../common'

const STYLE_WORD = /semibold|extrabold|bold|italic|oblique|light|thin|medium|heavy|black|regular|w\d/g
const REGULARISH = ['regular', 'medium', 'w3', 'w4']
/** In hundreds, as style sheets count them. */
const WEIGHTS: Readonly<Record<string, number>> = {
  thin: 1,
  light: 3,
  regular: 4,
  medium: 5,
  semibold: 6,
  bold: 7,
  extrabold: 8,
  heavy: 9,
  black: 9,
}

/** All family names and then all style names as one key, in which style words are looked for. */
export function styleText({ families, subfamilies }: { families: readonly string[]; subfamilies: readonly string[] }): string {
  return fontNameKey([...families, ...subfamilies].join(' '))
}

/** The style words in a name, in their order and with repeats; they are found inside other words too. */
export function styleTokens(text: string): string[] {
  return (fontNameKey(text).match(STYLE_WORD) ?? []).map(word => (word === 'oblique' ? 'italic' : word))
}

/** How well a face with the style words `have` answers a wish; an empty wish asks for the regular face. */
export function styleScore(have: readonly string[], want: readonly string[]): number {
  const wanted = want.length > 0 ? want : REGULARISH
  const hits = want.filter(word => have.includes(word)).length
  const extras = have.filter(word => !wanted.includes(word)).length
  const bonus = want.length === 0 && have.some(word => REGULARISH.includes(word)) ? 1 : 0
  // A page can make a face bold, but not upright.
  const slant = have.includes('italic') && !want.includes('italic') ? 4 : 0
  return 4 * hits - extras - slant + bonus
}

/**
 * From 0 to below 1, for faces of equal score: how far a face is from the wish. The slant counts more than the weight, since a page can
 * make a face bold but not upright.
 */
export function styleDistance(have: readonly string[], want: readonly string[]): number {
  const isSlantWanted = have.includes('italic') === want.includes('italic')
  return (isSlantWanted ? 0 : 0.5) + Math.abs(weightOf(have) - weightOf(want)) / 20
}

export function wantedTokens({ bold = false, italic = false }: { bold?: boolean; italic?: boolean }): string[] {
  return [...(bold ? ['bold'] : []), ...(italic ? ['italic'] : [])]
}

/** The last word tells it: before it stand those that the family has in its name. */
function weightOf(words: readonly string[]): number {
  const weights = words.map(word => WEIGHTS[word] ?? Number(/^w(\d)$/.exec(word)?.[1]))
  return weights.findLast(weight => !Number.isNaN(weight)) ?? WEIGHTS.regular!
}
