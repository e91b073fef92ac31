// What a screen reader hears of the canvas.

import type { RenderNode } from '../../../main/slides/render/channels'
import type { Texts } from '../../../page/strings'
import type { DeckEditor } from '../deck/deck-editor'
import { hasText, ownNodes, plainText } from '../deck/nodes'
import type { SlidesKey } from '../strings'

/**
 * There is no default, so a new type of node fails to compile here until it has a name. A shape
 * with a line set is called a line.
 */
export function kindOf(node: RenderNode): SlidesKey {
  switch (node.type) {
    case 'picture':
      return 'picture'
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

export function selectionLabel({ shown, selection }: DeckEditor, t: Texts<SlidesKey>): string {
  if (!shown) return t('slide')
  const [found] = selection
  if (!found) return t('slide')
  if (selection.length > 1) return t('severalElements', { count: selection.length })
  const nodes = ownNodes(shown.slide)
  const words = [t(kindOf(found.node)), hasText(found.node) ? plainText(found.node) : '']
  // The place counts the slide's outermost nodes, so an element within a group has the place of
  // its group: in the second of five nodes it is 2 of 5. indexOf compares by identity; a node from
  // another drawing of the slide would give 0.
  const place = t('matches', { current: nodes.indexOf(found.group ?? found.node) + 1, total: nodes.length })
  return [...words, place].filter(word => word !== '').join(', ')
}
