// Lines that begin with bullets or numbers become list items, when together they prove to be a list.

import { approxEq, median, rectUnionAll } from '../measures'
import type { IrLine, IrListInfo, IrTextBlock } from '../records'
import { countsOn } from '../../labels'
import { firstStrongDir, lineFontSize, withoutBreak } from '../text'
import { parseListMarker, stripMarker, type ListMarker } from './list-marker'

/**
 * At 10 points, items that begin up to about 6 points apart share a level.
 */
const LEVEL_X_TOL_EMS = 0.6
/** The indent of the lines after the first, against the marker. */
const HANGING_MIN_EMS = 0.8
const HANGING_MAX_EMS = 6
/**
 * Bounds the levels that are read from indents. Numbers of several parts take theirs from the
 * count of parts.
 */
const MAX_LIST_LEVELS = 9
/** From the left edge of the body, for dashes. */
const WEAK_INDENT_MIN_EMS = 1.2

interface Candidate {
  marker: ListMarker
  /** The one with the marker, and those up to the next marker. */
  lines: IrLine[]
  /**
   * The left edge of the line with the marker, from which both the level and the hanging of later
   * lines are measured.
   */
  x0: number
  fontSize: number
  isHanging: boolean
}

interface ExplodedBlock {
  block: IrTextBlock
  /** Before the first marker. */
  prefix: IrLine[]
  items: Candidate[]
}

/**
 * Keyed by the candidate object itself, so `rebuild` must get the very objects that were
 * validated. A candidate that is absent was rejected.
 */
type Accepted = Map<Candidate, IrListInfo>

/** Takes the paragraphs of one column, and gives the same list when none is an item. */
export function detectListBlocks(blocks: IrTextBlock[], fallbackBodyLeftX0?: number): IrTextBlock[] {
  const exploded = blocks.map(explodeBlock)
  const plain = exploded.filter(({ items, block }) => items.length === 0 && block.lines.length > 0)
  // Paragraphs without any candidate show where the body begins. With neither these nor a fallback
  // it stays undefined, and weak bullets cannot count as indented.
  const bodyLeft = plain.length > 0 ? median(plain.map(({ block }) => block.box.x0)) : fallbackBodyLeftX0
  const accepted: Accepted = new Map(regionsOf(exploded).flatMap(region => [...validateRegion(region, bodyLeft)]))
  return accepted.size > 0 ? exploded.flatMap(block => rebuild(block, accepted)) : blocks
}

function explodeBlock(block: IrTextBlock): ExplodedBlock {
  // Such a block counts as text without items: it parts the regions around it and comes out of
  // `rebuild` unchanged.
  if (block.dir === 'rtl' || block.tocEntry) return { block, prefix: block.lines, items: [] }
  const prefix: IrLine[] = []
  const items: Candidate[] = []
  for (const [index, line] of block.lines.entries()) {
    // Within a paragraph that the document tells of, "pp." is no label.
    const isWithin = line.tag !== undefined && (line.tag.isContinued || line.tag === block.lines[index - 1]?.tag)
    const marker = isWithin ? undefined : parseListMarker(line)
    const open = items.at(-1)
    if (marker) items.push({ marker, lines: [line], x0: line.box.x0, fontSize: lineFontSize(line), isHanging: false })
    else if (open) {
      // With a marker at 72 in 10 points, a line at 90 is indented by 1.8 ems and hangs, while one
      // at 72 does not. A single such line is enough for the item.
      const indent = (line.box.x0 - open.x0) / open.fontSize
      open.lines.push(line)
      open.isHanging ||= indent >= HANGING_MIN_EMS && indent <= HANGING_MAX_EMS
    } else prefix.push(line)
  }
  return { block, prefix, items }
}

/** Candidates without other text between them. */
function regionsOf(exploded: readonly ExplodedBlock[]): Candidate[][] {
  const regions: Candidate[][] = [[]]
  for (const { prefix, items } of exploded) {
    // Text before the first marker parts this block's items from those above, and a block without
    // items parts its neighbours. Blocks that begin with a marker go on in the same region, so a
    // list may run over several paragraphs.
    if (items.length === 0 || prefix.length > 0) regions.push([])
    regions.at(-1)!.push(...items)
  }
  return regions.filter(region => region.length > 0)
}

function validateRegion(region: readonly Candidate[], bodyLeft: number | undefined): Accepted {
  const accepted: Accepted = new Map()
  const tolerance = LEVEL_X_TOL_EMS * (median(region.map(item => item.fontSize)) || 12)
  const isLevel = (x0: number) => (position: number) => approxEq(x0, position, tolerance)
  // Each position is the first edge seen of its group, sorted from the left, and its index is the
  // level. At 10 points, edges at 72, 75 and 90 give 72 and 90, so the item at 75 is on level 0
  // and the one at 90 on level 1.
  const positions = region
    .reduce<number[]>((known, { x0 }) => (known.some(isLevel(x0)) ? known : [...known, x0]), [])
    .toSorted((a, b) => a - b)

  // Numbers such as 2.1 tell their level themselves.
  const depthOf = ({ marker }: Candidate) => marker.labels[0]?.values.length ?? 1
  const isMulti = (item: Candidate) => depthOf(item) > 1
  acceptSequences(region.filter(isMulti), item => depthOf(item) - 1, accepted)
  for (let level = 0; level < Math.min(MAX_LIST_LEVELS, positions.length); level++) {
    // `findIndex` gives the first position that fits, so an item near two of them is still handled
    // on one level only.
    const items = region.filter(item => !isMulti(item) && positions.findIndex(isLevel(item.x0)) === level)
    const { bullet = [], ordered = [] } = groupByKind(items)
    // The strong bullets come from the whole region, this level included, so two at the same
    // indent support each other.
    acceptBullets(bullet, level, { bodyLeft, others: region.filter(isStrongBullet) }, accepted)
    // An ordered item of several lines must hang or be tagged, as a paragraph may merely begin
    // with a number. Those left out are gone before the runs are formed, so they cannot link their
    // neighbours.
    acceptSequences(
      ordered.filter(item => item.lines.length === 1 || item.isHanging || isTagged(item)),
      () => level,
      accepted,
    )
  }
  return accepted
}

function groupByKind(items: readonly Candidate[]): Partial<Record<IrListInfo['kind'], Candidate[]>> {
  const ofKind = (kind: IrListInfo['kind']) => items.filter(item => item.marker.kind === kind)
  return { bullet: ofKind('bullet'), ordered: ofKind('ordered') }
}

function isStrongBullet({ marker }: Candidate): boolean {
  return marker.kind === 'bullet' && !marker.weak
}

/** One bullet alone is a list only with text that hangs beside it, or among `others` on other levels. */
function acceptBullets(
  bullets: readonly Candidate[],
  level: number,
  { bodyLeft, others }: { bodyLeft?: number; others: readonly Candidate[] },
  accepted: Accepted,
): void {
  const hasHanging = bullets.some(item => item.isHanging)
  const isFurtherIn = (item: Candidate, x0: number) => item.x0 - x0 >= WEAK_INDENT_MIN_EMS * Math.max(1, item.fontSize)
  const isIndented = (item: Candidate) => bodyLeft !== undefined && isFurtherIn(item, bodyLeft)
  const isBelowOther = (item: Candidate) => others.length >= 2 && others.some(other => isFurtherIn(item, other.x0))
  const indentedWeak = bullets.filter(item => item.marker.weak && isIndented(item)).length
  for (const item of bullets) {
    // A weak marker needs more proof: a hanging bullet on its level, two weak ones indented from
    // the body with itself among them, or two strong bullets in the region, one of them further
    // out than itself.
    const isItem = item.marker.weak
      ? hasHanging || (indentedWeak >= 2 && isIndented(item)) || isBelowOther(item)
      : others.length >= 2 || item.isHanging
    if (isItem || isTagged(item)) accepted.set(item, { kind: 'bullet', level, marker: item.marker.text })
  }
}

function isTagged({ lines }: Candidate): boolean {
  return lines[0]!.tag?.isItem === true
}

/** Two numbers or more that follow each other, unless the document itself tells of a list. */
function acceptSequences(items: readonly Candidate[], levelOf: (item: Candidate) => number, accepted: Accepted): void {
  const runs: Candidate[][] = []
  // An item is compared only with the end of the latest run, so a run that has been broken is not
  // taken up again.
  for (const item of items) {
    const run = runs.at(-1)
    if (run && countsOn(run.at(-1)!.marker.labels, item.marker.labels)) run.push(item)
    else runs.push([item])
  }
  for (const item of runs.filter(run => run.length >= 2 || isTagged(run[0]!)).flat()) {
    accepted.set(item, { kind: 'ordered', level: levelOf(item), marker: item.marker.text })
  }
}

function rebuild({ block, prefix, items }: ExplodedBlock, accepted: Accepted): IrTextBlock[] {
  // Without an accepted item the block itself is returned, which keeps the fields that
  // `plainBlock` would not carry over.
  if (!items.some(item => accepted.has(item))) return [block]
  const blocks: IrTextBlock[] = prefix.length > 0 ? [plainBlock(prefix, block, block.firstLineIndentPt)] : []
  let rejected: IrLine[] = []
  // Rejected candidates in a row become one paragraph again. It is closed before each accepted
  // item to keep the order, and once after the loop, or the last rejected lines would be lost.
  const flush = () => {
    if (rejected.length > 0) blocks.push(plainBlock(rejected, block, 0))
    rejected = []
  }
  for (const item of items) {
    const list = accepted.get(item)
    if (list) {
      flush()
      blocks.push(itemToBlock(item, list))
    } else rejected.push(...item.lines)
  }
  flush()
  return blocks
}

function plainBlock([first, ...others]: IrLine[], { align }: IrTextBlock, firstLineIndentPt: number): IrTextBlock {
  const lines = [withoutBreak(first!), ...others]
  return { kind: 'text', lines, box: boxOf(lines), align, firstLineIndentPt, dir: firstStrongDir(lines) }
}

/** An item without text keeps its marker as text. */
function itemToBlock({ lines, marker }: Candidate, list: IrListInfo): IrTextBlock {
  const [first, ...others] = lines
  // A first line that held only the marker has no spans left and is dropped when text follows
  // below. The box is still taken from all the lines, so it covers the marker.
  const stripped = [stripMarker(withoutBreak(first!), marker.text.length), ...others].filter(line => line.spans.length > 0)
  const kept = stripped.length > 0 ? stripped : lines
  return {
    kind: 'text',
    lines: kept,
    box: boxOf(lines),
    align: 'left',
    firstLineIndentPt: 0,
    dir: firstStrongDir(kept),
    list: { ...list, ...lookOf(first!, marker) },
  }
}

/**
 * The look can be told only when the marker is a span of its own with another after it. A sign of
 * 8 points beside text of 10 gives a ratio of 0.8 and is noted; 10.4 beside 10 is within the
 * tolerance, so only another colour would count.
 */
function lookOf({ spans: [sign, text] }: IrLine, { kind, text: marker }: ListMarker): Pick<IrListInfo, 'look'> {
  if (kind !== 'bullet' || !sign || !text || sign.text.trim() !== marker.trim()) return {}
  const sizeRatio = sign.fontSize / Math.max(1, text.fontSize)
  const isOther = sign.color !== text.color || Math.abs(sizeRatio - 1) > 0.05
  return isOther ? { look: { color: sign.color, sizeRatio } } : {}
}

function boxOf(lines: readonly IrLine[]): IrTextBlock['box'] {
  return rectUnionAll(lines.map(line => line.box))
}
