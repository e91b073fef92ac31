// The text that is edited on the canvas. Each key goes to the host, which lays the text out as it will be shown; what is typed while one
// edit is on its way goes there together with the next.

import type { ShapeNode, TableNode } from '../../../main/slides/render/channels'
import type { TextLayout } from '../../../main/slides/render/text/channels'
import type { EditOp, TextParagraph, TextTarget } from '../../../main/slides/host/channels'
import { Store } from '../../shared'
import type { DeckEditor } from '../deck/deck-editor'
import { findNode, nameOf, targetOf } from '../deck/nodes'
import { placeLines, type PlacedLine } from './caret-places'
import {
  compare,
  editedText,
  paragraphFields,
  textOf,
  type EditedParagraph,
  type TextLook,
  type TextPlace,
  type TextRange,
} from './edited-text'

export interface OpenText {
  /** The element, by its lasting name. */
  name: string
  cell?: Cell
  /** As the deck has them. */
  paragraphs: readonly TextParagraph[]
  lines: readonly PlacedLine[]
  range: TextRange
  /** For what is typed next. */
  look?: TextLook
}

export interface Cell {
  row: number
  col: number
}

export interface Draft {
  paragraphs: readonly EditedParagraph[]
  lines: readonly PlacedLine[]
  range: TextRange
  look: TextLook | undefined
}

export interface TextEdit {
  /** Looks at where lines stand, so the text must have been laid out. */
  needsLines?: boolean
  /** What is left out stays; nothing changes nothing. */
  run: (now: Draft) => { paragraphs?: readonly EditedParagraph[]; range?: TextRange; look?: TextLook } | undefined
}

/** A rest in typing ends what is undone at once. */
const REST_MS = 1_000

export class TextEditing {
  readonly store = new Store<{ text: OpenText | undefined }>({ text: undefined })
  #waiting: TextEdit[] = []
  #work: Promise<void> | undefined
  #opening: Promise<boolean> | undefined
  #step = ''
  #lastChange = 0
  #isLeft = false

  constructor(readonly editor: DeckEditor) {}

  /** Nothing from the moment on in which it is left, though the last letters may still be on their way. */
  get text(): OpenText | undefined {
    return this.#isLeft ? undefined : this.store.snapshot.text
  }

  /** Resolves when the text that opens now is there. */
  get opening(): Promise<boolean> | undefined {
    return this.#opening
  }

  /**
   * `rangeIn` tells what is selected first; without it the cursor stands at the end. False for what has no text that can be edited.
   * What is typed from now on belongs to this text.
   */
  open(name: string, cell: Cell | undefined, rangeIn?: (lines: readonly PlacedLine[]) => TextRange): Promise<boolean> {
    const opening = this.#open(name, cell, rangeIn).finally(() => {
      if (this.#opening === opening) this.#opening = undefined
    })
    this.#opening = opening
    return opening
  }

  async #open(name: string, cell: Cell | undefined, rangeIn?: (lines: readonly PlacedLine[]) => TextRange): Promise<boolean> {
    await this.#work
    const read = await this.#read(name, cell)
    if (!read) return false
    const end = endOf(read.paragraphs)
    this.editor.select([name])
    this.store.change({ text: { name, ...(cell && { cell }), ...read, range: rangeIn?.(read.lines) ?? { anchor: end, head: end } } })
    this.#step = this.editor.newStep()
    return true
  }

  /** What follows is undone together with other edits of that name. */
  continue(step: string): void {
    this.#step = step
    this.#lastChange = performance.now()
  }

  edit(edit: TextEdit): void {
    if (this.#opening) return void this.#opening.then(() => this.edit(edit))
    if (!this.text) return
    this.#waiting.push(edit)
    this.#work ??= this.#send().finally(() => {
      this.#work = undefined
      if (this.#isLeft) this.#leave()
    })
  }

  /** Resolves when the host has everything that was typed. */
  async settle(): Promise<void> {
    await this.#opening
    await this.#work
  }

  /** A text that is just opening is left as soon as it is there. */
  close(): void {
    if (this.#opening) return void this.#opening.then(() => this.close())
    if (!this.text) return
    this.#isLeft = true
    if (!this.#work) this.#leave()
  }

  /** After changes from elsewhere, such as undoing. */
  async refresh(): Promise<void> {
    await this.settle()
    const { text } = this
    if (!text) return
    const name = this.editor.nameNow(text.name)
    const read = await this.#read(name, text.cell)
    if (this.text !== text) return
    this.#step = this.editor.newStep()
    this.store.change({ text: read && { ...text, ...read, name, range: within(text.range, read.paragraphs) } })
  }

  #leave(): void {
    this.#isLeft = false
    this.store.change({ text: undefined })
  }

  async #send(): Promise<void> {
    // Keys that follow at once belong to the same edit.
    await Promise.resolve()
    while (this.#waiting.length > 0) {
      const { text } = this.store.snapshot
      if (!text) break
      let draft: Draft = { paragraphs: editedText(text.paragraphs), lines: text.lines, range: text.range, look: text.look }
      const { paragraphs } = draft
      while (this.#waiting.length > 0) {
        if (this.#waiting[0]!.needsLines && draft.paragraphs !== paragraphs) break
        const change = this.#waiting.shift()!.run(draft)
        if (change) draft = { ...draft, look: undefined, ...change }
      }
      const { range, look } = draft
      if (draft.paragraphs === paragraphs) this.store.change({ text: { ...text, range, look } })
      else await this.#apply(text, draft)
    }
    this.#waiting = []
  }

  async #apply(text: OpenText, { paragraphs, range, look }: Draft): Promise<void> {
    const op = this.#opFor(text, paragraphs)
    if (!op) return this.store.change({ text: undefined })
    const now = performance.now()
    if (now - this.#lastChange > REST_MS) this.#step = this.editor.newStep()
    this.#lastChange = now
    await this.editor.edit([op], this.#step)
    const name = this.editor.nameNow(text.name)
    const read = await this.#read(name, text.cell)
    this.store.change({ text: read && { ...text, ...read, name, range: within(range, read.paragraphs), look } })
  }

  #opFor({ name, cell }: OpenText, paragraphs: readonly EditedParagraph[]): EditOp | undefined {
    const target = this.#target(name)
    return target && { op: cell ? 'setTableCell' : 'setText', ...target, ...cell, paragraphs: paragraphFields(paragraphs) }
  }

  #target(name: string): ReturnType<typeof targetOf> | undefined {
    const { shown } = this.editor
    const found = shown && findNode(shown.slide, name)
    return found && targetOf(shown.id, found)
  }

  async #read(name: string, cell: Cell | undefined): Promise<Pick<OpenText, 'paragraphs' | 'lines'> | undefined> {
    const { shown } = this.editor
    const found = shown && findNode(shown.slide, name)
    if (!found) return undefined
    const target: TextTarget = { slide: shown.id, el: name, ...(found.group && { group: nameOf(found.group) }), ...(cell && { cell }) }
    const paragraphs = await this.editor.api.readText(target)
    if (!paragraphs) return undefined
    const layout = layoutOf(found.node as ShapeNode | TableNode, cell)
    return { paragraphs, lines: layout ? placeLines(layout, paragraphs.map(textOf)) : [] }
  }
}

export function layoutOf(node: ShapeNode | TableNode, cell: Cell | undefined): TextLayout | undefined {
  if (node.type !== 'table') return node.text
  return node.cells.find(({ row, col }) => row === cell?.row && col === cell.col)?.text
}

export function endOf(paragraphs: readonly Pick<EditedParagraph, 'runs'>[]): TextPlace {
  const para = Math.max(0, paragraphs.length - 1)
  return { para, offset: paragraphs[para] ? textOf(paragraphs[para]).length : 0 }
}

/** What was there may be gone. */
function within({ anchor, head }: TextRange, paragraphs: readonly TextParagraph[]): TextRange {
  const inside = (place: TextPlace): TextPlace => {
    const end = endOf(paragraphs)
    if (compare(place, end) > 0) return end
    return { para: place.para, offset: Math.min(place.offset, paragraphs[place.para] ? textOf(paragraphs[place.para]!).length : 0) }
  }
  return { anchor: inside(anchor), head: inside(head) }
}
