// One paragraph as a block: its runs and format, its bookmarks and comments, and the tracked changes that concern it as a whole.

import { childrenOf, findChild, nameOf, xmlParser, type XNode } from '../../../office-graphics/xml'
import { readAttr, rawAttr } from '../../markup/attributes'
import { hasTag, startTags } from '../../markup/start-tags'
import {
  present,
  presentOrNone,
  type BlockBase,
  type BuildContext,
  type DocRun,
  type ImagePlacement,
  type OldParagraphProperties,
  type ParagraphBlock,
  type ParagraphFormat,
  type PassthroughBlock,
  type RunImage,
} from '../../model'
import { bookmarkSpanRecorder } from '../../parts/bookmarks'
import { ownParagraphRevision } from '../../parts/revisions'
import { emptyParaMarkFont, emptyParaSizeHalfPoints } from '../formats/empty-paragraph'
import { defaultParaVanish } from '../formats/hidden-style'
import { extractParaFormat, ptabDisplayStops } from '../formats/paragraph-format'
import { headingLevelOf, listKindOf, listRefOf } from '../formats/paragraph-kind'
import { onOffOf, valOf } from '../formats/property-values'
import { revisionInfoOf } from '../formats/table-properties'
import { pinRunImages } from '../pictures/pin-pictures'
import { EMU_PER_PX } from '../pictures/units'
import { extractRuns } from '../runs/runs'
import { withoutElements } from '../text/element-text'
import { rawPPrOf } from '../text/raw-properties'
import { isBlank, plainText } from '../text/visible-text'

export interface ParagraphOptions {
  /** Pictures flow with the text, as runs. */
  withPictures?: boolean
  placement?: ImagePlacement
}

/** A hidden paragraph with one of these still has to be shown or found. */
const KEEPS_PARAGRAPH = [
  'w:drawing',
  'w:pict',
  'w:object',
  'w:sectPr',
  'w:bookmarkStart',
  'w:commentRangeStart',
  'w:commentRangeEnd',
  'w:numPr',
]
const VISIBLE_WITHOUT_TEXT = ['w:br', 'w:cr', 'w:tab', 'w:sym', 'w:footnoteReference', 'w:endnoteReference']

/** Pixels between two pictures that must not overlap. */
const PICTURE_GAP_PX = 2

/** XML that does not parse gives a block that carries it over and shows its text. */
export function buildTextParagraph(
  base: BlockBase,
  xml: string,
  context: BuildContext,
  { withPictures = false, placement }: ParagraphOptions = {},
): ParagraphBlock | PassthroughBlock {
  const paragraph = parseParagraph(xml)
  if (typeof paragraph === 'string') return { ...base, type: 'passthrough', label: paragraph, previewText: plainText(xml) }
  const pPr = findChild(paragraph, 'w:pPr')
  const styleId = valOf(pPr ?? {}, 'w:pStyle')
  if (isHidden(paragraph, pPr, styleId, xml, context)) {
    return { ...base, type: 'passthrough', label: 'Hidden paragraph', invisibleMarker: true }
  }

  const recorder = bookmarkSpanRecorder()
  const runs = extractRuns(paragraph, context, {
    withPictures,
    withFragments: true,
    visitBookmark: (mark, before) => recorder.visit(mark, before),
  })
  if (withPictures && placement) pinRunImages(runs, placement)
  separatePictures(runs)
  const rawPPr = rawPPrOf(xml)
  const ownXml = withoutElements(xml, 'w:txbxContent')
  return present<ParagraphBlock>({
    ...base,
    ...kindOf(pPr, styleId, context),
    styleId,
    format: formatOf(paragraph, pPr, styleId, runs, context),
    rawPPr,
    runs,
    ...bookmarkNamesOf(ownXml),
    hiddenBookmarkSpans: recorder.spans(runs),
    ...(runs.length > 0 ? crossParaCommentMarkers(ownXml) : commentsWithoutText(ownXml)),
    moveRevision: hasTag(xml, 'w:moveFrom') ? 'from' : hasTag(xml, 'w:moveTo') ? 'to' : undefined,
    ...markChangesOf(pPr, context),
    ...ownParagraphRevision(rawPPr, runs),
  })
}

/** Comments that begin, or end, in another paragraph. */
export function crossParaCommentMarkers(xml: string): Pick<ParagraphBlock, 'commentStarts' | 'commentEnds'> {
  if (!xml.includes('<w:commentRange')) return {}
  const idsOf = (name: string): string[] => startTags(xml, name).flatMap(tag => readAttr(tag, 'w:id') ?? [])
  const starts = idsOf('w:commentRangeStart')
  const ends = idsOf('w:commentRangeEnd')
  const [started, ended] = [new Set(starts), new Set(ends)]
  return { commentStarts: someOf(starts.filter(id => !ended.has(id))), commentEnds: someOf(ends.filter(id => !started.has(id))) }
}

/** Without a run to lie on, every comment of a paragraph is kept as one that begins or ends here. */
function commentsWithoutText(xml: string): Pick<ParagraphBlock, 'commentStarts' | 'commentEnds'> {
  const { commentStarts = [], commentEnds = [] } = crossParaCommentMarkers(xml)
  const inside = startTags(xml, 'w:commentReference').flatMap(tag => readAttr(tag, 'w:id') ?? [])
  const others = inside.filter(id => !commentEnds.includes(id))
  return { commentStarts: someOf([...commentStarts, ...others]), commentEnds: someOf([...commentEnds, ...others]) }
}

/** Names that begin with "_" are the system's own and never shown. */
export function bookmarkNamesOf(xml: string): Pick<ParagraphBlock, 'bookmarks' | 'hiddenBookmarks'> {
  if (!xml.includes('<w:bookmarkStart')) return {}
  const names = [...new Set(startTags(xml, 'w:bookmarkStart').flatMap(tag => readAttr(tag, 'w:name') ?? []))]
  return {
    bookmarks: someOf(names.filter(name => !name.startsWith('_'))),
    hiddenBookmarks: someOf(names.filter(name => name.startsWith('_'))),
  }
}

/** The parsed paragraph, or what to call a block that has none. */
function parseParagraph(xml: string): XNode | 'Paragraph' | 'Unknown paragraph' {
  try {
    return xmlParser.parse(xml).find(node => 'w:p' in node) ?? 'Unknown paragraph'
  } catch {
    return 'Paragraph'
  }
}

function isHidden(paragraph: XNode, pPr: XNode | undefined, styleId: string | undefined, xml: string, { styles }: BuildContext): boolean {
  const isHiddenByStyle = styleId === undefined ? defaultParaVanish(styles) : styles.get(styleId)?.display?.vanish
  if (isHiddenByStyle) return staysHidden(xml)
  const markRPr = findChild(pPr ?? {}, 'w:rPr') ?? {}
  const isMarkHidden = onOffOf(markRPr, 'w:vanish') === true && onOffOf(markRPr, 'w:specVanish') !== true
  return isMarkHidden && isBlank(plainText(xml)) && staysHidden(xml) && !showsWithoutText(paragraph)
}

function staysHidden(xml: string): boolean {
  const isSwitchedOff = startTags(xml, 'w:vanish').some(tag => ['0', 'false', 'off'].includes(rawAttr(tag, 'w:val') ?? ''))
  return !isSwitchedOff && !KEEPS_PARAGRAPH.some(name => hasTag(xml, name))
}

function showsWithoutText(paragraph: XNode): boolean {
  const waiting = [paragraph]
  for (let node = waiting.pop(); node; node = waiting.pop()) {
    for (const child of childrenOf(node)) {
      const name = nameOf(child)
      if (name === undefined || name === 'w:pPr' || name === 'w:rPr') continue
      if (VISIBLE_WITHOUT_TEXT.includes(name)) return true
      waiting.push(child)
    }
  }
  return false
}

function kindOf(
  pPr: XNode | undefined,
  styleId: string | undefined,
  context: BuildContext,
): Pick<ParagraphBlock, 'type' | 'level' | 'list'> {
  const list = listRefOf(context, pPr, styleId)
  if (list) return { type: 'listItem', list: { kind: listKindOf(context, list.numId, list.ilvl), ...list } }
  const level = headingLevelOf(pPr, styleId, context)
  return level === undefined ? { type: 'paragraph' } : { type: 'heading', level }
}

function formatOf(
  paragraph: XNode,
  pPr: XNode | undefined,
  styleId: string | undefined,
  runs: readonly DocRun[],
  { styles }: BuildContext,
): ParagraphFormat | undefined {
  const format = (pPr && extractParaFormat(pPr)) ?? {}
  const isEmpty = runs.length === 0
  return presentOrNone<ParagraphFormat>({
    ...format,
    autoSpace: format.autoSpace ?? (styles.get(styleId ?? '')?.display?.autoSpace === false ? false : undefined),
    emptyRunSizeHalfPoints: isEmpty ? emptyParaSizeHalfPoints(paragraph, pPr) : undefined,
    emptyRunFontFamily: isEmpty ? emptyParaMarkFont(paragraph, pPr) : undefined,
    tabStops: withPositionalStops(format.tabStops, paragraph, runs),
  })
}

function withPositionalStops(stops: ParagraphFormat['tabStops'], paragraph: XNode, runs: readonly DocRun[]): ParagraphFormat['tabStops'] {
  if (!runs.some(run => run.text.includes('\t'))) return stops
  const all = [...(stops ?? [])]
  for (const stop of ptabDisplayStops(paragraph)) {
    if (!all.some(other => other.rel === 'margin' && other.pos === stop.pos)) all.push(stop)
  }
  return someOf(all)
}

/** A picture that must not overlap moves below the first one that it would cover. */
function separatePictures(runs: readonly DocRun[]): void {
  const wrapped = runs.flatMap(({ image }) => (image?.wrap && image.wrap !== 'front' && image.wrap !== 'behind' ? [image] : []))
  const settled = wrapped.filter(image => !image.noOverlap)
  for (const image of wrapped) {
    const other = image.noOverlap && settled.find(candidate => overlapVertically(image, candidate))
    if (!other) continue
    image.wrap = 'front'
    image.offsetXEmu = 0
    image.offsetYEmu = ((other.heightPx ?? 0) + PICTURE_GAP_PX) * EMU_PER_PX
  }
}

function overlapVertically(one: RunImage, other: RunImage): boolean {
  const topOf = (image: RunImage): number => (image.offsetYEmu ?? 0) / EMU_PER_PX
  const endOf = (image: RunImage): number => topOf(image) + (image.heightPx ?? 0)
  return topOf(one) < endOf(other) && topOf(other) < endOf(one)
}

function markChangesOf(pPr: XNode | undefined, context: BuildContext): Pick<ParagraphBlock, 'pPrChangeInfo' | 'paraMarkDel'> {
  if (!pPr) return {}
  const change = findChild(pPr, 'w:pPrChange')
  const deletion = findChild(findChild(pPr, 'w:rPr') ?? {}, 'w:del')
  return {
    pPrChangeInfo: change && present({ ...revisionInfoOf(change), old: oldPropertiesOf(findChild(change, 'w:pPr'), context) }),
    paraMarkDel: deletion && revisionInfoOf(deletion),
  }
}

function oldPropertiesOf(pPr: XNode | undefined, context: BuildContext): OldParagraphProperties | undefined {
  if (!pPr) return undefined
  const styleId = valOf(pPr, 'w:pStyle')
  return presentOrNone<OldParagraphProperties>({ ...extractParaFormat(pPr), styleId, ...oldKindOf(pPr, styleId, context) })
}

function oldKindOf(pPr: XNode, styleId: string | undefined, context: BuildContext): OldParagraphProperties {
  const numPr = findChild(pPr, 'w:numPr') ?? {}
  const numId = valOf(numPr, 'w:numId')
  if (numId) {
    const ilvl = Number.parseInt(valOf(numPr, 'w:ilvl') ?? '', 10) || 0
    return { type: 'docListItem', numId, ilvl, kind: listKindOf(context, numId, ilvl) }
  }
  const level = headingLevelOf(pPr, styleId, context)
  if (level !== undefined) return { type: 'docHeading', level }
  return styleId === undefined ? {} : { type: 'docParagraph' }
}

function someOf<Item>(items: Item[]): Item[] | undefined {
  return items.length > 0 ? items : undefined
}
