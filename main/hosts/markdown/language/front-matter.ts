// What other programs keep about a note above its text: names and values between two lines of dashes. It is not shown.

import type { MarkdownIt, StateBlock } from 'markdown-it'

/** A text of any length may stand between two lines. */
const MOST_FRONT_LINES = 100
const BEGIN = /^---\s*$/
const END = /^(?:---|\.\.\.)\s*$/
const FIRST_FIELD = /^(?:[\p{L}_][^:]*|"[^"]*"|'[^']*'):(?:\s|$)/u
const FIELD_OR_MORE = /^(?:[\p{L}_][^:]*:(?:\s|$)|["'#\s\]}]|- )/u
/** A picture that nobody shows any more would be thrown away. */
const PICTURE = /!\[|<img/i

/** How many lines it takes at the start of a text, with those around it; 0 where there is none. */
export function frontLinesOf(lineAt: (index: number) => string | undefined): number {
  if (!beginsFront(lineAt(0) ?? '', lineAt(1) ?? '')) return 0
  for (let index = 1; index < MOST_FRONT_LINES; index++) {
    const line = lineAt(index) ?? ''
    if (endsFront(line)) return index + 1
    if (!isFrontField(line)) return 0
  }
  return 0
}

export function beginsFront(line: string, next: string): boolean {
  return BEGIN.test(line) && FIRST_FIELD.test(next)
}

export function isFrontField(line: string): boolean {
  return line.trim() !== '' && FIELD_OR_MORE.test(line) && !PICTURE.test(line)
}

export function endsFront(line: string): boolean {
  return END.test(line)
}

/** `env.isPart`: the lines that are read do not begin the text. */
export function frontMatter(markdown: MarkdownIt): void {
  markdown.block.ruler.before('table', 'front_matter', (state: StateBlock, startLine, endLine, silent) => {
    if (startLine > 0 || silent || state.parentType !== 'root' || state.env.isPart) return false
    const lineAt = (index: number): string | undefined =>
      index < endLine ? state.src.slice(state.bMarks[index], state.eMarks[index]) : undefined
    const count = frontLinesOf(lineAt)
    if (count === 0) return false
    const token = state.push('front_matter', '', 0)
    token.hidden = true
    token.map = [0, count]
    state.line = count
    return true
  })
  markdown.renderer.rules.front_matter = () => ''
}
