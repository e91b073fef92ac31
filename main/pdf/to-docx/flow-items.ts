// What follows each other on a page of flowing text. Floating pictures are left out, since they are pinned to the page, and the texts of a
// card are one piece.

import type { ColumnEdges } from './indents'
import type { PageGeometry } from './page-geometry'
import { columnEdgesOf } from './sections'
import {
  rectUnionAll,
  type IrBlock,
  type ImageFloat,
  type IrCard,
  type IrImageBlock,
  type IrPage,
  type IrSection,
  type IrTable,
  type IrTextBlock,
  type Rect,
} from '../layout'

export type FlowItem = IrTextBlock | IrTable | IrImageBlock | CardItem

export interface CardItem {
  kind: 'card'
  box: Rect
  card: IrCard
  /** The card's number on the page. */
  cardId: number
  /** In the order of the page; at least one. */
  members: IrTextBlock[]
}

export interface FlowColumn extends ColumnEdges {
  items: FlowItem[]
}

export interface FlowSection {
  section: IrSection
  columns: FlowColumn[]
}

export function flowSectionsOf(page: IrPage, geo: PageGeometry): FlowSection[] {
  const placed = new Set<number>()
  const itemOf = (block: IrBlock): FlowItem[] => {
    if (isFloatImage(block)) return []
    const card = block.kind === 'text' && block.cardId !== undefined ? page.cards?.[block.cardId] : undefined
    if (!card) return [block]
    const cardId = (block as IrTextBlock).cardId!
    if (placed.has(cardId)) return []
    placed.add(cardId)
    return [{ kind: 'card', box: card.box, card, cardId, members: membersOf(page, cardId) }]
  }
  return sectionsOf(page).map(section => {
    const edges = columnEdgesOf(section, geo)
    return { section, columns: section.columns.map(({ blocks }, index) => ({ ...edges[index]!, items: blocks.flatMap(itemOf) })) }
  })
}

export function floatImagesOf(page: IrPage): IrImageBlock[] {
  return sectionsOf(page).flatMap(section => section.columns.flatMap(column => column.blocks.filter(isFloatImage)))
}

/** What lies at its place on the page, from the bottom up. The panel of a card is painted with the card. */
export function pinnedImagesOf(page: IrPage): IrImageBlock[] {
  const { bgPanels = [], decorImages = [], blocks, canvas } = page
  const isCard = ({ cardId }: IrImageBlock) =>
    cardId !== undefined && !canvas && blocks.some(block => block.kind === 'text' && block.cardId === cardId)
  return [...bgPanels.filter(panel => !isCard(panel)), ...decorImages, ...floatImagesOf(page)].toSorted((a, b) => (a.z ?? 0) - (b.z ?? 0))
}

export function isFloatImage(block: IrBlock): block is IrImageBlock & { float: ImageFloat } {
  return block.kind === 'image' && block.float !== undefined
}

function membersOf({ blocks }: IrPage, cardId: number): IrTextBlock[] {
  return blocks.filter(block => block.kind === 'text').filter(block => block.cardId === cardId)
}

function sectionsOf({ sections = [], blocks }: IrPage): IrSection[] {
  if (sections.length > 0 || blocks.length === 0) return sections
  const box = rectUnionAll(blocks.map(block => block.box))
  return [{ box, columns: [{ box, blocks }], gutterWidthsPt: [], dir: 'ltr' }]
}
