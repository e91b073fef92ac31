// Cuts a paragraph into the pieces that lines are made of.

import { graphemes, isWideChar } from '../../../fonts/text-metrics'
import type { TextParagraph } from '../../../pptx/model'
import type { RunLook } from './run-look'
import { runLook } from './run-look'
import type { TextSetting } from './setting'
import { shownText } from './symbols'

export interface TextToken {
  text: string
  look: RunLook
  /** Blanks never begin a line because the one before is full; a break ends its line. */
  kind: 'word' | 'wide' | 'space' | 'break'
  /** Belongs to the token before it: a word may change its look, and no line ends there. */
  isJoined: boolean
  /** The level of its direction: odd ones run from right to left. */
  level: number
  /** Both are found once the paragraph is cut as a whole. */
  width: number
  logicalOrder: number
}

const PIECES = /[\n\v]|[ \t]|[^ \t\n\v]+/g
const NO_BREAK_SPACE = /\u00a0/g
/** Quickly passes over text without any wide character. */
const MAYBE_WIDE = /[\u1100-\u115f\u2e80-\uffe6\ud800-\udfff]/
/** Thai, Lao, Burmese and Khmer have no blanks between words. */
const WITHOUT_BLANKS = /[\u0e00-\u0eff\u1000-\u109f\u1780-\u17ff]/
const HYPHENS = /[-\u2010\u2013\u2014]/
const AFTER_HYPHEN = /(?<=[\p{L}\p{N}][-\u2010\u2013\u2014])(?=[\p{L}\p{N}])/u
const ENDS_WITH_HYPHEN = /[\p{L}\p{N}][-\u2010\u2013\u2014]$/u

const words = new Intl.Segmenter(undefined, { granularity: 'word' })

/** In the order of reading. */
export function tokenizeParagraph({ runs }: TextParagraph, setting: TextSetting): TextToken[] {
  const tokens: TextToken[] = []
  for (const [index, run] of runs.entries()) {
    const look = runLook(run, index, setting)
    const first = tokens.length
    for (const [piece] of shownText(run, look.style, setting.metrics).matchAll(PIECES)) {
      if (piece === '\n' || piece === '\v') tokens.push(newToken('\n', look, 'break'))
      else if (piece === ' ' || piece === '\t') tokens.push(newToken(piece, look, 'space'))
      else pushWords(tokens, piece, look)
    }
    const [before, next] = [tokens[first - 1], tokens[first]]
    if (before?.kind === 'word' && next?.kind === 'word' && !ENDS_WITH_HYPHEN.test(before.text)) next.isJoined = true
  }
  return tokens
}

/** Wide characters stand alone, since a line may end at each of them. */
function pushWords(tokens: TextToken[], piece: string, look: RunLook): void {
  if (!MAYBE_WIDE.test(piece)) return pushWord(tokens, piece, look)
  let word = ''
  for (const segment of graphemes(piece)) {
    if (isWideChar(segment.codePointAt(0)!)) {
      pushWord(tokens, word, look)
      tokens.push(newToken(segment, look, 'wide'))
      word = ''
    } else word += segment
  }
  pushWord(tokens, word, look)
}

function pushWord(tokens: TextToken[], word: string, look: RunLook): void {
  if (word === '') return
  const text = word.replace(NO_BREAK_SPACE, ' ')
  const parts = WITHOUT_BLANKS.test(text)
    ? Array.from(words.segment(text), ({ segment }) => segment)
    : HYPHENS.test(text)
      ? text.split(AFTER_HYPHEN)
      : [text]
  for (const part of parts) tokens.push(newToken(part, look, 'word'))
}

function newToken(text: string, look: RunLook, kind: TextToken['kind']): TextToken {
  return { text, look, kind, isJoined: false, level: 0, width: 0, logicalOrder: 0 }
}
