// Formulas between dollar signs, and in fenced blocks of the language "math". A dollar sign is no formula where a price would stand:
// before or after white space on its inner side, before a number, or between a letter and a digit as in "US$5".

import type { MarkdownIt, StateBlock, StateInline } from 'markdown-it'
import temml from 'temml'

/** Longer ones are shown as they are written: typesetting them would take too long. */
const MAX_LENGTH = 20_000
/** In the units of the formula's font. A rule or a space of any size would push the text away. */
const MAX_SIZE: [number, number] = [50, 50]

export function formulas(markdown: MarkdownIt): void {
  const { escapeHtml } = markdown.utils
  const { rules } = markdown.renderer
  const written = (tex: string, displayMode: boolean): string => {
    const formula = typeset(tex, displayMode)
    return formula ?? `<code class="formula-error">${escapeHtml(tex)}</code>`
  }
  markdown.block.ruler.before('fence', 'formula', blockFormula, { alt: ['paragraph', 'reference', 'blockquote', 'list'] })
  markdown.inline.ruler.after('escape', 'formula', inlineFormula)
  rules.formula_block = (tokens, index) => `<p>${written(tokens[index]!.content, true)}</p>\n`
  rules.formula = (tokens, index) => written(tokens[index]!.content, tokens[index]!.markup === '$$')
  const fence = rules.fence!
  rules.fence = (tokens, index, options, env, self) => {
    const { info, content } = tokens[index]!
    return info.trim() === 'math' ? `<p>${written(content, true)}</p>\n` : fence(tokens, index, options, env, self)
  }
}

/** Nothing for what is no formula. */
function typeset(tex: string, displayMode: boolean): string | undefined {
  if (tex.length > MAX_LENGTH) return undefined
  try {
    return temml.renderToString(tex, { displayMode, throwOnError: true, maxSize: MAX_SIZE })
  } catch {
    return undefined
  }
}

/** From a line that begins with two dollar signs to one that ends with them; there is no empty line between. */
function blockFormula(state: StateBlock, startLine: number, endLine: number, silent: boolean): boolean {
  if (state.sCount[startLine]! - state.blkIndent >= 4) return false
  const lineOf = (line: number): string => state.src.slice(state.bMarks[line]! + state.tShift[line]!, state.eMarks[line]).trimEnd()
  const first = lineOf(startLine)
  if (!first.startsWith('$$')) return false
  const lines = [first.slice(2)]
  let line = startLine
  while (!lines.at(-1)!.endsWith('$$')) {
    line++
    if (line >= endLine || state.isEmpty(line) || state.sCount[line]! < state.blkIndent) return false
    lines.push(lineOf(line))
  }
  const content = lines.join('\n').slice(0, -2)
  if (content.trim() === '' || content.includes('$$')) return false
  if (silent) return true
  const token = state.push('formula_block', 'math', 0)
  token.block = true
  token.content = content
  token.map = [startLine, line + 1]
  state.line = line + 1
  return true
}

function inlineFormula(state: StateInline, silent: boolean): boolean {
  const { src, pos, posMax } = state
  if (src[pos] !== '$') return false
  const mark = src[pos + 1] === '$' ? '$$' : '$'
  const from = pos + mark.length
  if (/\s/.test(src[from] ?? ' ') || /^\p{L}\$\d/u.test(src.slice(Math.max(0, pos - 1), from + 1))) return false
  // Only the next sign counts, so that a text full of them is read once.
  let to = src.indexOf('$', from)
  while (to > 0 && src[to - 1] === '\\') to = src.indexOf('$', to + 1)
  if (to < 0 || to === from || to + mark.length > posMax || !src.startsWith(mark, to) || /\s/.test(src[to - 1]!)) return false
  if (mark === '$' && /^(?: ?\d|\$)/.test(src.slice(to + 1, to + 3))) return false
  if (!silent) {
    const token = state.push('formula', 'math', 0)
    token.markup = mark
    token.content = src.slice(from, to)
  }
  state.pos = to + mark.length
  return true
}
