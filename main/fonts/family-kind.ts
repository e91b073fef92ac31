// What a family looks like, told by its name.

const MONO_RE = /mono|courier|consolas|menlo|monaco|code|typewriter/i
export const SERIF_RE =
  /serif|roman|times|garamond|georgia|playfair|didot|bodoni|baskerville|caslon|palatino|antiqua|minion|lora|merriweather|crimson|spectral|charter|literata|song|songti|宋|mincho|明朝|ming|batang|바탕|myeongjo|명조|gungsuh|궁서|細明|標楷|儷宋/i

/**
 * Words count anywhere in the name, in either case, and mono wins: "Noto Serif Mono" is mono,
 * "Noto Serif" is serif, an unmatched name sans.
 */
export function classifyFamily(family: string): 'mono' | 'serif' | 'sans' {
  if (MONO_RE.test(family)) return 'mono'
  return SERIF_RE.test(family) ? 'serif' : 'sans'
}
