// The blocks of a text that changes while it is written. In a long text only those around a change are rendered again. What reaches
// across blocks (references, notes, elements that are opened here and closed there) is then a little late: `renderAll` brings it up.

import type { ChangeSet, Text } from '@codemirror/state'
import type { Env, MarkdownIt } from 'markdown-it'
import { frontLinesIn } from '../front-lines'
import { renderBlocks, type Block } from './blocks'

/** Takes the place of `remove` blocks from the one with the number `from` on. */
export interface BlockChange {
  from: number
  remove: number
  blocks: Block[]
}

/** Shorter ones are rendered whole in less time than a frame has. */
const SHORT_TEXT = 100_000
/** Blocks behind a change that are rendered again at first, to see where the old ones go on. */
const FIRST_LOOK = 4
const REACHES_FAR = /\]:|\[\^|\^\[|<\/?[a-z]/i

interface Footnotes {
  refs?: Record<string, number>
  list?: { label?: string; count?: number }[]
}

export class RenderedDocument {
  /** True when `renderAll` would change something. */
  isBehind = false
  #blocks: Block[] = []
  #notes: Block | undefined
  #env: Env = {}
  readonly #markdown: MarkdownIt
  #text: Text
  readonly #shortText: number

  constructor(markdown: MarkdownIt, text: Text, shortText = SHORT_TEXT) {
    this.#markdown = markdown
    this.#text = text
    this.#shortText = shortText
  }

  renderAll(): BlockChange {
    const old = this.#all()
    this.#env = {}
    const { blocks, notes } = renderBlocks(this.#markdown, this.#text.toString(), this.#text.lines, this.#env)
    this.#blocks = blocks
    this.#notes = notes
    this.isBehind = false
    return differenceOf(old, this.#all())
  }

  change(changes: ChangeSet): BlockChange {
    const before = this.#text
    this.#text = changes.apply(before)
    const isShort = this.#text.length <= this.#shortText || this.#blocks.length === 0
    if (isShort || frontLinesIn(this.#text) !== frontLinesIn(before)) return this.renderAll()
    let [fromA, toA, fromB, toB] = [Infinity, 0, Infinity, 0]
    changes.iterChangedRanges((startA, endA, startB, endB) => {
      fromA = Math.min(fromA, startA)
      toA = Math.max(toA, endA)
      fromB = Math.min(fromB, startB)
      toB = Math.max(toB, endB)
    })
    if (fromA === Infinity) return { from: 0, remove: 0, blocks: [] }
    return this.#renderAround({
      before,
      firstLine: before.lineAt(fromA).number - 1,
      lastLine: before.lineAt(toA).number - 1,
      newLastLine: this.#text.lineAt(toB).number - 1,
    })
  }

  /** Lines count from 0. */
  #renderAround(change: { before: Text; firstLine: number; lastLine: number; newLastLine: number }): BlockChange {
    const { before, firstLine, lastLine, newLastLine } = change
    const starts = this.#startLines()
    // A change may join its block to the one before.
    const from = Math.max(0, starts.findLastIndex(line => line <= firstLine) - 1)
    const startLine = starts[from]!
    const moved = this.#text.lines - before.lines
    const behind = starts.findIndex(line => line > lastLine)
    for (let look = FIRST_LOOK; ; look *= 4) {
      const lookEnd = behind < 0 ? Infinity : behind + look
      const isCut = lookEnd < starts.length
      const endLine = isCut ? starts[lookEnd]! + moved : this.#text.lines
      const source = linesOf(this.#text, startLine, endLine)
      const { blocks } = renderBlocks(
        this.#markdown,
        source,
        endLine - startLine,
        { ...this.#envForPart(), isPart: startLine > 0 },
        { isCut },
      )
      const meeting = isCut ? meetingPoint(blocks, { startLine, newLastLine, moved, starts, from }) : undefined
      if (isCut && !meeting) continue
      const remove = (meeting?.old ?? this.#blocks.length) - from
      const inserted = blocks.slice(0, meeting?.inserted)
      const old = linesOf(before, startLine, starts[from + remove] ?? before.lines)
      this.isBehind ||= REACHES_FAR.test(old) || REACHES_FAR.test(source)
      this.#blocks.splice(from, remove, ...inserted)
      return { from, remove, blocks: inserted }
    }
  }

  /** The first line of each block. */
  #startLines(): number[] {
    let line = 0
    return this.#blocks.map(({ lines }) => {
      line += lines
      return line - lines
    })
  }

  /** References and notes as they were found last; their numbers stay. */
  #envForPart(): Env {
    const { references, footnotes } = this.#env as { references?: Env['references']; footnotes?: Footnotes }
    const list = footnotes?.list?.map(note => ({ ...note, count: 0 }))
    return { references: { ...references }, ...(footnotes && { footnotes: { refs: { ...footnotes.refs }, list } }) }
  }

  get words(): number {
    return this.#all().reduce((sum, { words }) => sum + words, 0)
  }

  #all(): Block[] {
    return this.#notes ? [...this.#blocks, this.#notes] : this.#blocks
  }
}

interface Around {
  startLine: number
  newLastLine: number
  moved: number
  starts: readonly number[]
  from: number
}

/** The first block behind the change that begins where an old one did: from there on all is as it was. */
function meetingPoint(blocks: readonly Block[], around: Around): { inserted: number; old: number } | undefined {
  let line = around.startLine
  let old = around.from
  for (let inserted = 0; inserted < blocks.length; inserted++) {
    if (line > around.newLastLine) {
      while (around.starts[old]! + around.moved < line) old++
      if (around.starts[old]! + around.moved === line) return { inserted, old }
    }
    line += blocks[inserted]!.lines
  }
  return undefined
}

function linesOf(text: Text, from: number, to: number): string {
  return text.sliceString(text.line(from + 1).from, to < text.lines ? text.line(to + 1).from : text.length)
}

function differenceOf(old: readonly Block[], blocks: readonly Block[]): BlockChange {
  const isSame = (a: Block, b: Block): boolean => a.lines === b.lines && a.html === b.html
  const shorter = Math.min(old.length, blocks.length)
  let from = 0
  while (from < shorter && isSame(old[from]!, blocks[from]!)) from++
  let kept = 0
  while (kept < shorter - from && isSame(old.at(-1 - kept)!, blocks.at(-1 - kept)!)) kept++
  return { from, remove: old.length - from - kept, blocks: blocks.slice(from, blocks.length - kept) }
}
