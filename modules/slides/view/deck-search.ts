// Where the words stand that somebody looks for.

import type { EditOp, EditableParagraph, TextTarget } from '../../../main/hosts/slides/channels'
import type { RenderNode } from '../../../main/slides/render/channels'
import type { TextLayout } from '../../../main/slides/render/text/channels'
import { findPattern, type FindQuery, type FoundMatches, type LongTask } from '../../editor'
import { nameOf, ownNodes } from '../deck/nodes'
import { editedText, paragraphFields, replaceText, textOf, type TextRange } from '../text/edited-text'
import { typing } from '../text/text-keys'
import type { SlidesDesk } from '../desk/desk'

interface Match {
  /** The same one for all that stand in one text. */
  target: TextTarget
  range: TextRange
}

/** In one question to the host. A page that asks thousands of them within a second is taken for one that has gone wild, and slowed. */
const TEXTS_AT_ONCE = 200

export class DeckSearch {
  #query: FindQuery = { text: '', matchCase: false, wholeWords: false }
  #matches: Match[] = []
  #at = -1
  #search: Promise<void> | undefined

  constructor(private readonly desk: SlidesDesk) {}

  get found(): FoundMatches {
    return { current: this.#at + 1, total: this.#matches.length }
  }

  /** Shows the first match at once. */
  async begin(query: FindQuery): Promise<void> {
    await this.#start(query)
    if (this.#query === query) await this.go(1)
  }

  #start(query: FindQuery): Promise<void> {
    this.#query = query
    this.#search = this.#find(query)
    return this.#search
  }

  async #find(query: FindQuery): Promise<void> {
    const matches = query.text === '' ? [] : await this.#findAll(findPattern(query))
    // Another search has begun meanwhile.
    if (this.#query !== query) return
    this.#matches = matches
    this.#at = -1
  }

  async go(step: 1 | -1): Promise<void> {
    await this.#search
    const { length } = this.#matches
    if (length === 0) return
    this.#at = this.#at < 0 ? this.#first(step) : (this.#at + step + length) % length
    const { target, range } = this.#matches[this.#at]!
    const { editor, text } = this.desk
    editor.showSlide(target.slide)
    await editor.readShown()
    await text.open(target.el, target.cell, () => range)
  }

  async replace(replacement: string): Promise<void> {
    if (this.#at < 0) return this.go(1)
    const { text } = this.desk
    text.edit(typing(replacement))
    await text.settle()
    const at = this.#at
    await this.#start(this.#query)
    this.#at = Math.min(at, this.#matches.length) - 1
    await this.go(1)
  }

  /** In one edit, while the slide that is shown stays. Answers how many there were. */
  async replaceAll(replacement: string, { signal, tell }: LongTask): Promise<number> {
    tell(0, 0)
    await this.#search
    const { editor, text } = this.desk
    text.close()
    await text.settle()
    const matches = this.#matches
    const ranges = new Map<TextTarget, TextRange[]>()
    for (const { target, range } of matches) ranges.set(target, [...(ranges.get(target) ?? []), range])
    const targets = [...ranges.keys()]
    const texts = await this.#readTexts(targets, done => tell(done, targets.length))
    if (signal.aborted) return 0
    const ops = targets.flatMap((target, at) => replacing(target, texts[at], ranges.get(target)!, replacement))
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
    const next = this.#matches.findIndex(match => order.indexOf(match.target.slide) >= here)
    if (step > 0) return Math.max(0, next)
    return next <= 0 ? this.#matches.length - 1 : next - 1
  }

  async #findAll(pattern: RegExp): Promise<Match[]> {
    const targets = (await this.desk.editor.readAll()).flatMap(({ id: slide, slide: drawn }) =>
      ownNodes(drawn).flatMap(node => textPlaces(node, this.#query.text).map((place): TextTarget => ({ slide, ...place }))),
    )
    const texts = await this.#readTexts(targets)
    return targets.flatMap((target, at) =>
      (texts[at] ?? []).flatMap((paragraph, para) =>
        Array.from(textOf(paragraph).matchAll(pattern), ({ index, 0: word }): Match => {
          return { target, range: { anchor: { para, offset: index }, head: { para, offset: index + word.length } } }
        }),
      ),
    )
  }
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
  if (node.type === 'group') return group === undefined ? node.children.flatMap(child => textPlaces(child, words, el)) : []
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
