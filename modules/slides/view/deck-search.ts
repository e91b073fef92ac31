// Where the words stand that somebody looks for.

import type { EditOp, EditableParagraph, TextTarget } from '../../../main/hosts/slides/channels'
import type { RenderNode } from '../../../main/slides/render/channels'
import type { TextLayout } from '../../../main/slides/render/text/channels'
import { findPattern, type FindQuery, type FoundMatches, type LongTask } from '../../editor'
import { nameOf, ownNodes } from '../deck/nodes'
import { Turns } from '../deck/turns'
import { compare, editedText, inOrder, paragraphFields, replaceText, textOf, type TextRange } from '../text/edited-text'
import { inserting } from '../text/text-keys'
import type { FoundNotes, SlidesDesk } from '../desk/desk'

interface TextMatch {
  /** The same one for all that stand in one text. */
  target: TextTarget
  range: TextRange
}

type Match = TextMatch | { notes: FoundNotes }

/** In one question to the host. A page that asks thousands of them within a second is taken for one that has gone wild, and slowed. */
const TEXTS_AT_ONCE = 200

export class DeckSearch {
  #query: FindQuery = { text: '', matchCase: false, wholeWords: false }
  #matches: Match[] = []
  #at = -1
  #search: Promise<void> | undefined
  readonly #turns = new Turns()
  /** That of the deck when the search began. */
  #state: number | undefined

  constructor(private readonly desk: SlidesDesk) {}

  get found(): FoundMatches {
    return { current: this.#at + 1, total: this.#matches.length }
  }

  /** Shows the first match at once. */
  begin(query: FindQuery): Promise<void> {
    const search = this.#start(query)
    const showFirst = async (): Promise<void> => {
      await search
      if (this.#query !== query) return
      this.#at = -1
      await this.#go(1)
    }
    // Before the Enter that asks for the next one.
    return this.desk.editor.bring(() => this.#turns.take(showFirst))
  }

  #start(query: FindQuery): Promise<void> {
    this.#query = query
    this.#search = this.#find(query)
    return this.#search
  }

  async #find(query: FindQuery): Promise<void> {
    this.#state = this.desk.editor.snapshot.deck.state
    const matches = query.text === '' ? [] : await this.#findAll(findPattern(query))
    // Another search has begun meanwhile.
    if (this.#query !== query) return
    this.#matches = matches
    this.#at = -1
  }

  /** Whoever has written since the search has moved what stands behind. */
  async #renew(): Promise<void> {
    const { editor, text } = this.desk
    await this.#search
    await text.settle()
    await editor.queue.settle()
    if (this.#state === editor.snapshot.deck.state) return
    const at = this.#at
    await this.#start(this.#query)
    this.#at = Math.min(at, this.#matches.length - 1)
  }

  /** What is typed next is for the match. */
  go(step: 1 | -1): Promise<void> {
    return this.desk.editor.bring(() => this.#turns.take(() => this.#go(step)))
  }

  async #go(step: 1 | -1): Promise<void> {
    await this.#renew()
    const { length } = this.#matches
    if (length > 0) await this.#show(this.#at < 0 ? this.#first(step) : (this.#at + step + length) % length)
    else this.leave()
  }

  async #show(at: number): Promise<void> {
    this.#at = at
    const match = this.#matches[at]!
    const { editor, text, view } = this.desk
    editor.showSlide(slideOf(match))
    if ('notes' in match) {
      text.close()
      return view.change({ foundNotes: match.notes, hasNotes: true })
    }
    this.leave()
    await editor.readShown()
    await text.open(match.target.el, match.target.cell, () => match.range)
  }

  /** Notes show no match any more. */
  leave(): void {
    this.desk.view.change({ foundNotes: undefined })
  }

  /** What is selected. Somebody who has gone elsewhere meanwhile sees first what would be replaced. */
  replace(replacement: string): Promise<void> {
    return this.#turns.take(() => this.#replace(replacement))
  }

  async #replace(replacement: string): Promise<void> {
    await this.#renew()
    const at = this.#matches.findIndex(match => this.#isShown(match))
    if (at < 0) return this.#at < 0 ? this.#go(1) : this.#show(this.#at)
    const match = this.#matches[at]!
    const { editor, text } = this.desk
    if ('notes' in match) await editor.edit([replacingNotes([match.notes], replacement)])
    else {
      text.edit(inserting(replacement))
      await text.settle()
    }
    await this.#start(this.#query)
    // "Silva e Costa" in the place of "Silva" is not replaced again.
    const again = [...replacement.matchAll(findPattern(this.#query))].length
    this.#at = Math.min(at + again, this.#matches.length) - 1
    await this.#go(1)
  }

  #isShown(match: Match): boolean {
    const { editor, text, view } = this.desk
    if (slideOf(match) !== editor.snapshot.slideId) return false
    if ('notes' in match) {
      const { foundNotes } = view.snapshot
      return foundNotes?.from === match.notes.from && foundNotes.slide === match.notes.slide
    }
    const { target, range } = match
    const open = text.text
    if (open?.name !== target.el || open.cell?.row !== target.cell?.row || open.cell?.col !== target.cell?.col) return false
    const [from, to] = inOrder(open.range)
    return compare(from, range.anchor) === 0 && compare(to, range.head) === 0
  }

  /** In one edit, while the slide that is shown stays. Answers how many there were. */
  async replaceAll(replacement: string, { signal, tell }: LongTask): Promise<number> {
    tell(0, 0)
    const { editor, text } = this.desk
    text.close()
    this.leave()
    await this.#renew()
    const matches = this.#matches
    const ranges = new Map<TextTarget, TextRange[]>()
    for (const match of matches) if ('target' in match) ranges.set(match.target, [...(ranges.get(match.target) ?? []), match.range])
    const inNotes = matches.flatMap(match => ('notes' in match ? match.notes : []))
    const targets = [...ranges.keys()]
    const texts = await this.#readTexts(targets, done => tell(done, targets.length))
    if (signal.aborted) return 0
    // Who has changed something meanwhile would lose it.
    if (this.#state !== editor.snapshot.deck.state) return this.replaceAll(replacement, { signal, tell })
    const ops = [
      ...targets.flatMap((target, at) => replacing(target, texts[at], ranges.get(target)!, replacement)),
      ...[...new Set(inNotes.map(({ slide }) => slide))].map(id =>
        replacingNotes(
          inNotes.filter(({ slide }) => slide === id),
          replacement,
        ),
      ),
    ]
    tell(0, 0)
    const { applied } = await editor.edit(ops)
    await this.#start(this.#query)
    return applied ? matches.length : 0
  }

  /** What the host says of each. */
  async #readTexts(targets: readonly TextTarget[], tell?: (done: number) => void): Promise<(EditableParagraph[] | null)[]> {
    let done = 0
    const read = async (some: TextTarget[]): Promise<(EditableParagraph[] | null)[]> => {
      const texts = await this.desk.api.readTexts(some)
      tell?.((done += some.length))
      return texts
    }
    const starts = Array.from({ length: Math.ceil(targets.length / TEXTS_AT_ONCE) }, (_, at) => at * TEXTS_AT_ONCE)
    return (await Promise.all(starts.map(from => read(targets.slice(from, from + TEXTS_AT_ONCE))))).flat()
  }

  /** From the slide on which one is. */
  #first(step: 1 | -1): number {
    const { deck, slideId } = this.desk.editor.snapshot
    const order = deck.slides.map(({ id }) => id)
    const here = order.indexOf(slideId ?? '')
    const next = this.#matches.findIndex(match => order.indexOf(slideOf(match)) >= here)
    if (step > 0) return Math.max(0, next)
    return next <= 0 ? this.#matches.length - 1 : next - 1
  }

  async #findAll(pattern: RegExp): Promise<Match[]> {
    const { api, editor } = this.desk
    const slides = await editor.readAll()
    const targets = slides.flatMap(({ id: slide, slide: drawn }) =>
      ownNodes(drawn).flatMap(node => textPlaces(node, this.#query.text).map((place): TextTarget => ({ slide, ...place }))),
    )
    const [texts, notes] = await Promise.all([this.#readTexts(targets), api.readNotes(slides.map(({ id }) => id))])
    const inTexts = targets.flatMap((target, at) =>
      (texts[at] ?? []).flatMap((paragraph, para) =>
        Array.from(textOf(paragraph).matchAll(pattern), ({ index, 0: word }): TextMatch => {
          return { target, range: { anchor: { para, offset: index }, head: { para, offset: index + word.length } } }
        }),
      ),
    )
    const inNotes = slides.flatMap(({ id: slide }, at) =>
      Array.from((notes[at] ?? '').matchAll(pattern), ({ index, 0: word }) => ({
        notes: { slide, text: notes[at]!, from: index, to: index + word.length },
      })),
    )
    const places = new Map(slides.map(({ id }, at) => [id, at]))
    return [...inTexts, ...inNotes].toSorted((one, other) => places.get(slideOf(one))! - places.get(slideOf(other))!)
  }
}

function slideOf(match: Match): string {
  return 'notes' in match ? match.notes.slide : match.target.slide
}

/** `found` are those of one slide. */
function replacingNotes(found: readonly FoundNotes[], replacement: string): EditOp {
  const { slide, text } = found[0]!
  const replaced = found.reduceRight((now, { from, to }) => now.slice(0, from) + replacement + now.slice(to), text)
  return { op: 'setNotes', target: { slide }, text: replaced }
}

function replacing(
  { slide, el, group, cell }: TextTarget,
  read: EditableParagraph[] | null | undefined,
  ranges: readonly TextRange[],
  replacement: string,
): EditOp[] {
  if (!read) return []
  // From the last to the first, since each moves what stands behind it.
  const paragraphs = ranges.reduceRight((edited, range) => replaceText(edited, range, replacement).paragraphs, editedText(read))
  const op = cell ? 'setTableCell' : 'setText'
  return [{ op, target: { slide, el }, ...(group && { group }), ...cell, paragraphs: paragraphFields(paragraphs, read) }]
}

/** Only texts that may hold the words: each of them costs the host some time. */
function textPlaces(node: RenderNode, words: string, group?: string): Omit<TextTarget, 'slide'>[] {
  const el = nameOf(node)
  if (node.type === 'group') return node.children.flatMap(child => textPlaces(child, words, group ?? el))
  if (node.type === 'table')
    return node.cells.filter(({ text }) => mayHold(text, words)).map(({ row, col }) => ({ el, cell: { row, col } }))
  const isText = (node.type === 'shape' || node.type === 'text') && mayHold(node.text, words)
  return isText ? [{ el, ...(group !== undefined && { group }) }] : []
}

/** A layout has lost the blanks at the ends of its lines. */
function mayHold(layout: TextLayout | undefined, words: string): boolean {
  const squeezed = (text: string): string => text.replaceAll(/\s/g, '').toLowerCase()
  const shown = layout?.lines.flatMap(({ runs }) => runs.filter(({ isBullet }) => !isBullet).map(({ text }) => text)).join('') ?? ''
  return squeezed(shown).includes(squeezed(words))
}
