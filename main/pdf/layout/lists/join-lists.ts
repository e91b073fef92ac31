// Numbers that count on over pages, and over what stands between them, are one numbering: the clauses of a contract with "2.1" and "(a)"
// below them, the paragraphs of a judgment. Those of one page are known by then, but for letters and for an item that was alone there.

import type { IrListInfo, IrListLevel, IrPage, IrTextBlock } from '../records'
import { labelStyleOf, readLabels, type Label } from '../../labels'
import { lineFontSize, lineText } from '../text'
import { parseListMarker, stripMarker } from './list-marker'

/** Pages are scanned, bound and mirrored. */
const SAME_PLACE_EMS = 2
const FURTHER_OUT_EMS = 0.8
/** The indent of the lines after the first, against the number. */
const HANGING_MAX_EMS = 6
/** Office programs know no more. */
const MOST_LEVELS = 9

interface Item {
  block: IrTextBlock
  x0: number
  em: number
  /** All that its label may mean. */
  labels: Label[]
}

interface Level extends IrListLevel {
  style: string
  x0: number
  /** Two of its items have followed each other. */
  isProven: boolean
  /** "1 Definitions" is an item where "1.1" stands below it. */
  isBare: boolean
}

interface Numbering {
  levels: Level[]
  /** The last number on each level, until one above it goes on. */
  counts: number[]
  items: { item: Item; label: Label; level: number }[]
}

/** Changes the pages. What stands in a cell or a note counts by itself. */
export function joinLists(pages: readonly IrPage[]): void {
  joinBullets(pages)
  const inner = pages.flatMap(page => innerTextsOf(page).map(texts => itemsIn(texts)))
  let count = 0
  for (const items of [pages.flatMap(itemsOf), ...inner]) count += joinNumberings(items, count)
}

function innerTextsOf({ blocks, footnotes = [] }: IrPage): IrTextBlock[][] {
  const cells = blocks.flatMap(block => (block.kind === 'table' ? block.rows.flat() : []))
  return [...cells, ...footnotes].flatMap(place => (place.blocks.length > 1 ? [place.blocks] : []))
}

/** A bullet that is alone on its page shows its list by those that look like it and stand where it does. */
function joinBullets(pages: readonly IrPage[]): void {
  const texts = pages.flatMap(({ blocks }) => blocks.filter(block => block.kind === 'text'))
  const items = texts.filter(({ list }) => list?.kind === 'bullet')
  for (const block of items.length > 0 ? texts : []) {
    const marker = block.list || block.lines.length === 0 ? undefined : parseListMarker(block.lines[0]!)
    if (marker?.kind !== 'bullet' || marker.weak) continue
    const em = lineFontSize(block.lines[0]!)
    const like = items.find(({ list, box }) => list!.marker === marker.text && Math.abs(box.x0 - block.box.x0) <= SAME_PLACE_EMS * em)
    if (like) setList(block, { ...like.list!, marker: marker.text })
  }
}

/** Tells how many there are. */
function joinNumberings(items: readonly Item[], firstId: number): number {
  /** The one that was used last comes first. */
  let numberings: Numbering[] = []
  for (const item of items) {
    const [latest] = numberings
    const own = goOn(numberings, item) ?? (latest && goDeeper(latest, item) ? latest : begin(item))
    if (own) numberings = [own, ...numberings.filter(other => other !== own)]
  }
  for (const [index, { levels, items: own }] of numberings.entries()) {
    const areItems = levelsWithItems(levels)
    const shown = levels.map(({ format, text, start }): IrListLevel => ({ format, text, start }))
    for (const { item, label, level } of own) {
      // Those that follow each other on their page are proven.
      if (!areItems[level] && !item.block.list) continue
      setList(item.block, { kind: 'ordered', level, marker: label.text, seqId: firstId + index, levels: shown })
    }
  }
  return numberings.length
}

/** Below a clause a first item may stay alone, and so may the one above several. */
function levelsWithItems(levels: readonly Level[]): boolean[] {
  const areItems: boolean[] = []
  for (const [at, { isProven, isBare }] of levels.entries()) {
    const isNumber = !isBare || levels[at + 1]?.text.includes(`%${at + 1}.`)
    const isAboveItems = !isBare && levels[at + 1]?.isProven
    areItems.push(Boolean((isProven || isAboveItems) && isNumber) || areItems.at(-1) === true)
  }
  return areItems
}

function setList(block: IrTextBlock, list: IrListInfo): void {
  if (!block.list) block.lines = [stripMarker(block.lines[0]!, list.marker.length), ...block.lines.slice(1)]
  block.list = list
  // Short items may end below each other.
  if (block.align === 'right') block.align = 'left'
  block.firstLineIndentPt = 0
}

function itemsOf({ blocks, sections = [] }: IrPage): Item[] {
  // Where the first column would have it.
  const columns = sections.flatMap(section => section.columns.map(column => ({ column, first: section.columns[0]! })))
  const apartOf = (block: IrTextBlock): number => {
    const place = columns.find(({ column }) => column.blocks.includes(block))
    return place ? place.column.box.x0 - place.first.box.x0 : 0
  }
  return itemsIn(
    blocks.filter(block => block.kind === 'text'),
    apartOf,
  )
}

function itemsIn(texts: readonly IrTextBlock[], apartOf: (block: IrTextBlock) => number = () => 0): Item[] {
  return texts.flatMap(block => {
    if (block.lines.length === 0 || block.tocEntry || block.isCode || block.dir === 'rtl' || block.cardId !== undefined) return []
    const { list, lines, box } = block
    if (list?.kind === 'bullet') return []
    const labels = readLabels((list?.marker ?? '') + lineText(lines[0]!))
    return labels.length > 0 && (list || mayBeItem(block, labels[0]!))
      ? { block, x0: box.x0 - apartOf(block), em: lineFontSize(lines[0]!), labels }
      : []
  })
}

/** The lines after the first hang beside the number, or return to the edge of the text. */
function mayBeItem({ lines, align }: IrTextBlock, { text }: Label): boolean {
  const [first, ...others] = lines
  if (align === 'center' || lineText(first!).length <= text.length) return false
  const em = lineFontSize(first!)
  return others.every(line => Math.abs(line.box.x0 - first!.box.x0) <= HANGING_MAX_EMS * em)
}

interface Place {
  numbering: Numbering
  level: number
  label: Label
  apartEms: number
}

/** Where the item has the next number, nearest to where such items begin. Only in the latest numbering do lower levels begin again. */
function placesOf(numbering: Numbering, item: Item, isLatest: boolean): Place[] {
  const { levels, counts } = numbering
  return levels.flatMap(({ style, x0 }, level) => {
    const label = item.labels.find(other => other.style === style && isNext(other.values, counts, level))
    const apartEms = Math.round(Math.abs(item.x0 - x0) / item.em)
    const isOpen = isLatest || counts[level] !== undefined
    return label && isOpen && Math.abs(item.x0 - x0) <= SAME_PLACE_EMS * item.em ? { numbering, level, label, apartEms } : []
  })
}

function goOn(numberings: readonly Numbering[], item: Item): Numbering | undefined {
  const places = numberings.flatMap((numbering, at) => placesOf(numbering, item, at === 0))
  const [place] = places.toSorted((a, b) => a.apartEms - b.apartEms)
  if (!place) return undefined
  const { numbering, level, label } = place
  numbering.levels[level]!.isProven ||= numbering.counts[level] !== undefined
  take(numbering, item, label, level)
  return numbering
}

/** The upper numbers of "2.1" are those of the levels above it. Programs differ in how they count where a level is left out. */
function isNext(values: readonly number[], counts: readonly number[], level: number): boolean {
  if (level > counts.length || (values.length > 1 && values.length !== level + 1)) return false
  const from = level + 1 - values.length
  return values.every((value, at) => value === (counts[from + at] ?? 0) + (from + at === level ? 1 : 0))
}

/** A first number of another kind below the last item. One of the same kind begins a list of its own within a clause. */
function goDeeper(numbering: Numbering, item: Item): boolean {
  const { levels, counts, items } = numbering
  const { item: above, level } = items.at(-1)!
  if (level + 1 !== levels.length || levels.length === MOST_LEVELS) return false
  const isFurtherOut = item.x0 - above.x0 <= -FURTHER_OUT_EMS * item.em
  const label = item.labels.find(
    own => isNext(own.values, counts, level + 1) && (own.values.length > 1 || (!isFurtherOut && own.style !== levels[level]!.style)),
  )
  if (!label) return false
  levels.push(levelOf(label, level + 1, 1))
  take(numbering, item, label, level + 1)
  return true
}

function begin(item: Item): Numbering | undefined {
  const label = item.labels.find(({ format, values }) => format === 'decimal' || values[0] === 1 || item.block.list)
  if (!label || label.values.length > MOST_LEVELS) return undefined
  const { values } = label
  const level = values.length - 1
  // Levels above it have no items of their own, so they stay at their first number.
  const levels = values.map((value, at) => levelOf({ ...label, values: values.slice(0, at + 1) }, at, value))
  const numbering: Numbering = { levels, counts: values.slice(0, -1), items: [] }
  take(numbering, item, label, level)
  return numbering
}

function take(numbering: Numbering, item: Item, label: Label, level: number): void {
  numbering.counts = [...numbering.counts.slice(0, level), label.values.at(-1)!]
  numbering.levels[level]!.x0 = item.x0
  numbering.items.push({ item, label, level })
}

function levelOf(label: Label, level: number, start: number): Level {
  const { format, values, before, after } = label
  const numbers = values.map((_, at) => `%${level + 2 - values.length + at}`)
  return {
    format,
    text: `${before}${numbers.join('.')}${after}`,
    start,
    style: labelStyleOf(label),
    x0: 0,
    isProven: false,
    isBare: after === '' && values.length === 1,
  }
}
