// Where the words stand that somebody looks for.

import type { RenderNode } from '../../../main/slides/render/channels'
import type { TextLayout } from '../../../main/slides/render/text/channels'
import type { FindQuery, FoundMatches } from '../../shared'
import { nameOf, ownNodes } from '../deck/nodes'
import { textOf, type TextRange } from '../text/edited-text'
import type { Cell } from '../text/text-editing'
import { typing } from '../text/text-keys'
import type { SlidesDesk } from '../desk/desk'

interface Match {
  slideId: string
  name: string
  cell?: Cell
  range: TextRange
}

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
    const pattern = patternOf(query)
    const matches = pattern ? await this.#findAll(pattern) : []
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
    const { slideId, name, cell, range } = this.#matches[this.#at]!
    const { editor, text } = this.desk
    editor.showSlide(slideId)
    await editor.readShown()
    await text.open(name, cell, () => range)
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

  /** One step to undo. */
  async replaceAll(replacement: string): Promise<void> {
    await this.#search
    const { editor, text } = this.desk
    const step = editor.newStep()
    text.close()
    // From the last to the first, since each moves what stands behind it.
    for (const { slideId, name, cell, range } of this.#matches.toReversed()) {
      editor.showSlide(slideId)
      await editor.readShown()
      await text.open(name, cell, () => range)
      text.continue(step)
      text.edit(typing(replacement))
      await text.settle()
    }
    text.close()
    await this.#start(this.#query)
  }

  /** From the slide on which one is. */
  #first(step: 1 | -1): number {
    const { deck, slideId } = this.desk.editor.snapshot
    const order = deck.slides.map(({ id }) => id)
    const here = order.indexOf(slideId ?? '')
    const next = this.#matches.findIndex(match => order.indexOf(match.slideId) >= here)
    if (step > 0) return Math.max(0, next)
    return next <= 0 ? this.#matches.length - 1 : next - 1
  }

  async #findAll(pattern: RegExp): Promise<Match[]> {
    const { api, editor } = this.desk
    const matches: Match[] = []
    for (const { id: slideId, slide } of await editor.readAll()) {
      for (const place of ownNodes(slide).flatMap(node => textPlaces(node, this.#query.text))) {
        const { name, group, cell } = place
        const paragraphs = await api.readText({ slide: slideId, el: name, ...(group && { group }), ...(cell && { cell }) })
        for (const [para, paragraph] of (paragraphs ?? []).entries()) {
          for (const { index, 0: word } of textOf(paragraph).matchAll(pattern)) {
            const range = { anchor: { para, offset: index }, head: { para, offset: index + word.length } }
            matches.push({ slideId, name, ...(cell && { cell }), range })
          }
        }
      }
    }
    return matches
  }
}

/** Only texts that may hold the words: each of them costs a question to the host. */
function textPlaces(node: RenderNode, words: string, group?: string): { name: string; group?: string; cell?: Cell }[] {
  const name = nameOf(node)
  if (node.type === 'group') return group === undefined ? node.children.flatMap(child => textPlaces(child, words, name)) : []
  if (node.type === 'table') {
    return node.cells.filter(({ text }) => mayHold(text, words)).map(({ row, col }) => ({ name, cell: { row, col } }))
  }
  const isText = (node.type === 'shape' || node.type === 'text') && mayHold(node.text, words)
  return isText ? [{ name, ...(group !== undefined && { group }) }] : []
}

/** A layout has lost the blanks at the ends of its lines. */
function mayHold(layout: TextLayout | undefined, words: string): boolean {
  const squeezed = (text: string): string => text.replaceAll(/\s/g, '').toLowerCase()
  const shown = layout?.lines.flatMap(({ runs }) => runs.filter(({ isBullet }) => !isBullet).map(({ text }) => text)).join('') ?? ''
  return squeezed(shown).includes(squeezed(words))
}

function patternOf({ text, matchCase, wholeWords }: FindQuery): RegExp | undefined {
  if (text === '') return undefined
  const words = text.replaceAll(/[.*+?^${}()|[\]\\]/g, String.raw`\$&`)
  return new RegExp(wholeWords ? String.raw`(?<![\p{L}\p{N}])${words}(?![\p{L}\p{N}])` : words, matchCase ? 'gu' : 'giu')
}
