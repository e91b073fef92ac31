// "<Tenant>" and "<name of the court>" are blanks that somebody is to fill in, and no HTML: as such they would not be shown at all.

import type { MarkdownIt, StateBlock, StateInline } from 'markdown-it'

const TAG = /<\/?([a-z][a-z0-9-]*)(?=[\s/>])([^<>]*)>/iy
/** Whoever writes "<Address>" with one capital letter means no element. */
const WORD = /^[A-Z][a-z]+$/
const VALUE_OR_END = /[=/]/

const ELEMENTS = new Set(
  (
    'a abbr acronym address applet area article aside audio b base basefont bdi bdo big blink blockquote body br button canvas caption ' +
    'center cite code col colgroup dd del details dfn dialog dir div dl dt em embed fieldset figcaption figure font footer form frame ' +
    'frameset h1 h2 h3 h4 h5 h6 head header hgroup hr html i iframe img input ins kbd label legend li link main map mark marquee menu ' +
    'meta meter nav nobr noframes noscript object ol optgroup option output p param picture plaintext pre progress q rp rt ruby s samp ' +
    'script section select slot small source span strike strong style sub summary sup table tbody td template textarea tfoot th thead ' +
    'time title tr track tt u ul var video wbr xmp ' +
    // Of drawings and formulas, those that may stand without attributes, and those that end with a tag of their own.
    'svg g defs desc text tspan textpath symbol clippath mask pattern marker lineargradient radialgradient filter ' +
    'math mi mn mo ms mtext mrow mfrac msqrt mroot mstyle msub msup msubsup munder mover munderover mtable mtr mtd semantics annotation'
  ).split(' '),
)

export function blanksToFill(markdown: MarkdownIt): void {
  markdown.inline.ruler.before('html_inline', 'blank_to_fill', (state: StateInline, silent) => {
    if (!isBlank(state.src, state.pos)) return false
    if (!silent) state.pending += '<'
    state.pos++
    return true
  })
  // At the beginning of a line it would begin a block of HTML.
  markdown.block.ruler.before('html_block', 'blank_to_fill', (state: StateBlock, startLine, endLine, silent) => {
    if (silent || !isBlank(state.src, state.bMarks[startLine]! + state.tShift[startLine]!)) return false
    const [underlinedHeading, paragraph] = state.md.block.ruler.getRules('').slice(-2)
    return underlinedHeading!(state, startLine, endLine, false) || paragraph!(state, startLine, endLine, false)
  })
}

function isBlank(text: string, at: number): boolean {
  if (text[at] !== '<') return false
  TAG.lastIndex = at
  const [, name = '', rest = ''] = TAG.exec(text) ?? []
  return name !== '' && !VALUE_OR_END.test(rest) && (WORD.test(name) || !ELEMENTS.has(name.toLowerCase()))
}
