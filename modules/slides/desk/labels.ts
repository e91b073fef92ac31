// What a screen reader hears of slides and of the canvas.

import type { RenderNode, RenderSlide } from '../../../main/slides/render/channels'
import { useStrings, type Texts } from '../../../page/strings'
import { useStore } from '../../editor'
import type { DeckEditor } from '../deck/deck-editor'
import { useSettled } from '../deck/use-settled'
import { hasText, ownNodes, plainText, titleOf } from '../deck/nodes'
import { SLIDES_STRINGS, type SlidesKey } from '../strings'
import type { OpenText } from '../text/text-editing'

export function kindOf(node: RenderNode): SlidesKey {
  switch (node.type) {
    case 'picture':
      return node.media === undefined ? 'picture' : node.media === 'video' ? 'video' : 'sound'
    case 'group':
      return 'group'
    case 'table':
      return 'table'
    case 'chart':
      return 'chart'
    case 'text':
      return 'textBox'
    case 'shape':
      return node.line ? 'line' : 'shape'
    case 'placeholder-chip':
      return 'shape'
  }
}

/** The element's text, or what its author says that it shows. */
export function wordsOf(node: RenderNode): string {
  if (node.type === 'picture') return node.descr ?? ''
  return hasText(node) ? plainText(node) : ''
}

/** What the slide is called once it has been drawn; before that it has a number alone. */
export function slideLabel(number: number, slide: RenderSlide | undefined, t: Texts<SlidesKey>): string {
  const title = slide ? titleOf(slide) : ''
  return title === '' ? t('slideNumber', { number }) : t('slideName', { number, title })
}

/** For lists of all slides: the names that they had a moment ago. */
export function useSlideNames({ store }: DeckEditor): (id: string, index: number) => string {
  const t = useStrings(SLIDES_STRINGS)
  const drawings = useSettled(store, snapshot => snapshot.drawings)
  const leftOut = useStore(store, ({ deck }) => deck.slides.flatMap(({ id, isHidden }) => (isHidden ? id : [])))
  return (id, index) => {
    const name = slideLabel(index + 1, drawings.get(id)?.slide, t)
    return leftOut.includes(id) ? `${name}, ${t('leftOut')}` : name
  }
}

/** With nothing selected it is the slide that the keys are meant for. While a text is written, its words are heard from itself. */
export function selectionLabel({ shown, selection, snapshot }: DeckEditor, t: Texts<SlidesKey>, written?: Pick<OpenText, 'cell'>): string {
  if (!shown) return t('slide')
  const [found] = selection
  if (!found) {
    const number = snapshot.deck.slides.findIndex(({ id }) => id === shown.id) + 1
    // Layouts have none.
    return number === 0 ? t('slide') : slideLabel(number, shown.slide, t)
  }
  if (selection.length > 1) return t('severalElements', { count: selection.length })
  const nodes = ownNodes(shown.slide)
  const cell = written?.cell && t('cellAt', { row: written.cell.row + 1, column: written.cell.col + 1 })
  const words = [t(kindOf(found.node)), written ? (cell ?? '') : wordsOf(found.node)]
  const place = t('countOf', { current: nodes.indexOf(found.group ?? found.node) + 1, total: nodes.length })
  return [...words, place].filter(word => word !== '').join(', ')
}
