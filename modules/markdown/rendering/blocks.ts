// A Markdown text as a row of blocks that can be shown one by one.

import type { Env, MarkdownIt, Token } from 'markdown-it'

export interface Block {
  /** Lines from its first to that of the next block. */
  lines: number
  html: string
  words: number
}

const TAG = /<(\/?)([a-z][\w-]*)(?:[^<>"']|"[^"]*"|'[^']*')*?(\/?)>/gi
const COMMENT = /<!--[^]*?-->/g
const VOID = new Set('area base br col embed hr img input link meta source track wbr'.split(' '))
/** Elements that nobody closes would else take the whole rest of the text with them. */
const MAX_INSIDE = 100
const WORD = /[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}]|[\p{L}\p{N}\p{M}]+(?:['’._-][\p{L}\p{N}\p{M}]+)*/gu

export interface BlockOptions {
  /** More text follows, so that the last block may not be whole. */
  isCut?: boolean
}

export interface RenderedBlocks {
  blocks: Block[]
  /** The notes at the end, which belong to no line. */
  notes?: Block
}

/** Every line belongs to a block, so that there is at least one. */
export function renderBlocks(markdown: MarkdownIt, text: string, lineCount: number, env: Env, options: BlockOptions = {}): RenderedBlocks {
  const written = groupsOf(markdown.parse(text, env))
  const notes = written.at(-1)?.tokens[0]!.type === 'footnote_block_open' ? written.pop() : undefined
  const groups = joinOpenElements(written, options.isCut ?? false)
  const render = (tokens: Token[]): string => markdown.renderer.render(tokens, markdown.options, env)
  if (groups.length === 0) groups.push({ line: 0, tokens: [] })
  const blocks = groups.map(({ line, tokens }, index) => ({
    lines: (groups[index + 1]?.line ?? lineCount) - (index === 0 ? 0 : line),
    html: render(tokens),
    words: wordsIn(tokens),
  }))
  return { blocks, ...(notes && { notes: { lines: 0, html: render(notes.tokens), words: wordsIn(notes.tokens) } }) }
}

interface Group {
  line: number
  tokens: Token[]
}

/** The tokens of each block at the top level. */
function groupsOf(tokens: readonly Token[]): Group[] {
  const groups: Group[] = []
  let depth = 0
  for (const token of tokens) {
    if (depth === 0) groups.push({ line: Math.max(token.map?.[0] ?? 0, groups.at(-1)?.line ?? 0), tokens: [] })
    groups.at(-1)!.tokens.push(token)
    // A note inside a note leaves ends without a beginning.
    depth = Math.max(0, depth + token.nesting)
  }
  return groups
}

/** An element written as HTML may hold many blocks: they are shown together, or it would end with the first. */
function joinOpenElements(groups: readonly Group[], isCut: boolean): Group[] {
  const joined: Group[] = []
  for (let index = 0; index < groups.length; index++) {
    const open: string[] = []
    let last = index
    for (; last < groups.length && last - index < MAX_INSIDE; last++) {
      for (const token of groups[last]!.tokens) if (token.type === 'html_block') followTags(token.content, open)
      if (open.length === 0) break
    }
    const isWhole = open.length === 0 || (isCut && last === groups.length)
    if (!isWhole) last = index
    const { line } = groups[index]!
    joined.push({ line, tokens: groups.slice(index, last + 1).flatMap(({ tokens }) => tokens) })
    index = last
  }
  return joined
}

function followTags(html: string, open: string[]): void {
  for (const [, slash, name = '', end] of html.replace(COMMENT, '').matchAll(TAG)) {
    const tag = name.toLowerCase()
    if (slash) {
      const start = open.lastIndexOf(tag)
      if (start >= 0) open.length = start
    } else if (!end && !VOID.has(tag)) open.push(tag)
  }
}

function wordsIn(tokens: readonly Token[]): number {
  let words = 0
  for (const { type, children, content } of tokens) {
    if (type === 'inline') words += countWords(children!.map(child => (child.type.endsWith('break') ? ' ' : textOf(child))).join(''))
    else if (type === 'fence' || type === 'code_block') words += countWords(content)
  }
  return words
}

function textOf({ type, content }: Token): string {
  return type === 'text' || type === 'code_inline' || type === 'image' ? content : ''
}

export function countWords(text: string): number {
  let words = 0
  for (const _ of text.matchAll(WORD)) words++
  return words
}
