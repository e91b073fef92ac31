// The text that is edited on the canvas. Each key goes to the host, which lays the text out as it will be shown; what is typed while one
// edit is on its way goes there together with the next.

import type { RenderTableCell, ShapeNode, TableNode } from '../../../main/slides/render/channels'
import type { TextLayout } from '../../../main/slides/render/text/channels'
import type { EditOp, EditableParagraph, TextParagraph, TextTarget } from '../../../main/hosts/slides/channels'
import { Store } from '../../editor'
import type { DeckEditor } from '../deck/deck-editor'
import { versionOf } from '../deck/deck-view'
import { findNode, nameOf, targetOf, type FoundNode } from '../deck/nodes'
import { Turns } from '../deck/turns'
import { placeLines, type PlacedLine } from './caret-places'
import { uprightLayout } from './turned-text'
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
  /** The text may be left for another one while the last letters are on their way. */
  slideId: string
  /** The element, by its lasting name. */
  name: string
  cell?: Cell
  /** As the deck has them. */
  paragraphs: readonly EditableParagraph[]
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
  /** Undone together with what is typed around it. Everything else is a step of its own. */
  isTyping?: boolean
  /** What is left out stays; nothing changes nothing. */
  run: (now: Draft) => TextChange | undefined
}

export interface TextChange {
  paragraphs?: readonly EditedParagraph[]
  range?: TextRange
  look?: TextLook
  /** Opens another text, to which everything belongs that was typed since. */
  goOn?: () => void
}

/** A rest in typing ends what is undone at once. */
const REST_MS = 1_000

/** Where the keys go. It changes with the key that opens or leaves a text, and the text follows when the host has answered. */
type Focus = Pick<OpenText, 'slideId' | 'name' | 'cell'>

export class TextEditing {
  readonly store = new Store<{ text: OpenText | undefined }>({ text: undefined })
  #focus: Focus | undefined
  /** What the text in the store shows, which may have been left, with the last letters still on their way. */
  #shown: Focus | undefined
  #waiting: { to: Focus; edit: TextEdit }[] = []
  readonly #turns = new Turns()
  #step = ''
  #lastChange = { isTyping: false, at: 0 }
  /** The version of its slide when the text was read. */
  #version: number | undefined

  constructor(readonly editor: DeckEditor) {
    // A text is left with its slide.
    editor.store.watch(
      ({ slideId }) => slideId,
      slideId => this.#focus?.slideId !== slideId && this.close(),
    )
  }

  get focus(): Focus | undefined {
    return this.#focus
  }

  /** Nothing while it opens, and from the moment on in which it is left. */
  get text(): OpenText | undefined {
    return this.#focus && this.#focus === this.#shown ? this.store.snapshot.text : undefined
  }

  /**
   * `rangeIn` tells what is selected first; without it the cursor stands at the end. False for what has no text that can be edited.
   * What is typed from now on belongs to this text.
   */
  open(name: string, cell: Cell | undefined, rangeIn?: (text: Pick<OpenText, 'paragraphs' | 'lines'>) => TextRange): Promise<boolean> {
    const { slideId } = this.editor.snapshot
    if (slideId === undefined) return Promise.resolve(false)
    const focus: Focus = { slideId, name, ...(cell && { cell }) }
    this.#focus = focus
    this.editor.select([name])
    return this.#turns.take(async () => {
      const read = await this.#read(focus)
      if (!read && this.#focus === focus) this.#focus = undefined
      const end = endOf(read?.paragraphs ?? [])
      this.#shown = focus
      this.store.change({ text: read && { ...focus, ...read, range: rangeIn?.(read) ?? { anchor: end, head: end } } })
      this.#step = this.editor.newStep()
      return read !== undefined
    })
  }

  edit(edit: TextEdit): void {
    const to = this.#focus
    if (!to) return
    this.#waiting.push({ to, edit })
    void this.#turns.take(() => this.#send(to))
  }

  /** Texts that are opened from now on may need what it does. */
  waitFor(act: Promise<unknown>): void {
    void this.#turns.take(() => act)
  }

  /** Resolves when the host has everything that was typed. */
  settle(): Promise<void> {
    return this.#turns.end()
  }

  close(): void {
    const left = this.#focus
    if (!left) return
    this.#focus = undefined
    const leave = (): void => {
      if (this.#shown === left) this.store.change({ text: undefined })
    }
    if (this.#turns.isIdle) leave()
    else void this.#turns.take(async () => leave())
  }

  /** After changes from elsewhere. */
  refresh(): Promise<void> {
    return this.#turns.take(async () => {
      const { text } = this.store.snapshot
      if (text) await this.#readAgain(text)
    })
  }

  /** After undoing: whoever writes on does so behind what has come back. */
  followHistory(): Promise<void> {
    return this.#turns.take(async () => {
      const { text: before } = this.store.snapshot
      if (!before) return
      await this.#readAgain(before)
      const { text } = this.store.snapshot
      const end = text && endOfChange(before.paragraphs.map(textOf), text.paragraphs.map(textOf))
      if (end) this.store.change({ text: { ...text, range: { anchor: end, head: end } } })
    })
  }

  async #readAgain(text: OpenText): Promise<void> {
    const read = await this.#read(text)
    this.#step = this.editor.newStep()
    this.store.change({ text: read && { ...text, ...read, range: within(text.range, read.paragraphs) } })
  }

  /** All that waits for the text by now. */
  async #send(to: Focus): Promise<void> {
    const isNext = (): boolean => this.#waiting[0]?.to === to
    while (isNext()) {
      const { text } = this.store.snapshot
      if (!text || this.#shown !== to) return void (this.#waiting = this.#waiting.filter(waiting => waiting.to !== to))
      // Somebody has written in another window.
      if (this.#version !== versionOf(this.editor.snapshot.deck, to.slideId)) {
        await this.#readAgain(text)
        continue
      }
      let draft: Draft = { paragraphs: editedText(text.paragraphs), lines: text.lines, range: text.range, look: text.look }
      const { paragraphs } = draft
      let isTyping = true
      let goOn: (() => void) | undefined
      while (isNext() && !goOn) {
        const { edit } = this.#waiting[0]!
        const isChanged = draft.paragraphs !== paragraphs
        if (edit.needsLines && isChanged) break
        const change = edit.run(draft)
        if (change?.paragraphs) {
          if (isChanged && !(isTyping && edit.isTyping)) break
          isTyping = edit.isTyping === true
        }
        this.#waiting.shift()
        goOn = change?.goOn
        if (change && !goOn) draft = { ...draft, look: undefined, ...change }
      }
      const { range, look } = draft
      if (draft.paragraphs === paragraphs) this.store.change({ text: { ...text, range, look } })
      else await this.#apply(text, draft, isTyping)
      // A key that came later may have led elsewhere at once.
      if (goOn && this.#focus === to) this.#goOn(to, goOn)
    }
  }

  #goOn(from: Focus, open: () => void): void {
    open()
    const to = this.#focus
    if (!to || to === from) return
    this.#waiting = this.#waiting.map(waiting => (waiting.to === from ? { ...waiting, to } : waiting))
    void this.#turns.take(() => this.#send(to))
  }

  async #apply(text: OpenText, { paragraphs, range, look }: Draft, isTyping: boolean): Promise<void> {
    const op = this.#opFor(text, paragraphs)
    if (!op) return this.store.change({ text: undefined })
    const [last, at] = [this.#lastChange, performance.now()]
    if (!isTyping || !last.isTyping || at - last.at > REST_MS) this.#step = this.editor.newStep()
    this.#lastChange = { isTyping, at }
    await this.editor.edit([op], this.#step)
    if (text.slideId !== this.editor.snapshot.slideId) await this.editor.slides.read(text.slideId)
    const read = await this.#read(text)
    this.store.change({ text: read && { ...text, ...read, range: within(range, read.paragraphs), look } })
  }

  #opFor(text: OpenText, paragraphs: readonly EditedParagraph[]): EditOp | undefined {
    const found = this.#find(text)
    const { slideId, cell } = text
    const fields = paragraphFields(paragraphs, text.paragraphs)
    return found && { op: cell ? 'setTableCell' : 'setText', ...targetOf(slideId, found), ...cell, paragraphs: fields }
  }

  #find({ slideId, name }: Focus): FoundNode | undefined {
    const { editor } = this
    const drawing = editor.snapshot.drawings.get(slideId)
    return drawing && findNode(drawing.slide, editor.slides.nameNow(name, slideId))
  }

  async #read(focus: Focus): Promise<Pick<OpenText, 'name' | 'paragraphs' | 'lines'> | undefined> {
    const found = this.#find(focus)
    if (!found) return undefined
    const { slideId, cell } = focus
    this.#version = versionOf(this.editor.snapshot.deck, slideId)
    const name = nameOf(found.node)
    const target: TextTarget = { slide: slideId, el: name, ...(found.group && { group: nameOf(found.group) }), ...(cell && { cell }) }
    const paragraphs = await this.editor.api.readText(target)
    if (!paragraphs) return undefined
    const layout = layoutOf(found.node as ShapeNode | TableNode, cell)
    return { name, paragraphs, lines: layout ? placeLines(layout, paragraphs.map(textOf)) : [] }
  }
}

/** As it is written in: a text that was turned as a whole counts as it was before. */
export function layoutOf(node: ShapeNode | TableNode, cell: Cell | undefined): TextLayout | undefined {
  const box = boxWithText(node, cell)
  return box?.text && uprightLayout(box.text, box)
}

export function boxWithText(node: ShapeNode | TableNode, cell: Cell | undefined): Pick<RenderTableCell, 'w' | 'h' | 'text'> | undefined {
  if (node.type !== 'table') return { ...node.box, text: node.text }
  return node.cells.find(({ row, col }) => row === cell?.row && col === cell.col)
}

export function endOf(paragraphs: readonly Pick<EditedParagraph, 'runs'>[]): TextPlace {
  const para = Math.max(0, paragraphs.length - 1)
  return { para, offset: paragraphs[para] ? textOf(paragraphs[para]).length : 0 }
}

/** Behind the letters in which the paragraphs differ. Nothing where they are the same. */
export function endOfChange(before: readonly string[], after: readonly string[]): TextPlace | undefined {
  const [old, now] = [before.join('\n'), after.join('\n')]
  if (old === now) return undefined
  const shorter = Math.min(old.length, now.length)
  let from = 0
  while (from < shorter && old[from] === now[from]) from++
  let behind = 0
  while (behind < shorter - from && old.at(-1 - behind) === now.at(-1 - behind)) behind++
  const lines = now.slice(0, now.length - behind).split('\n')
  return { para: lines.length - 1, offset: lines.at(-1)!.length }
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
