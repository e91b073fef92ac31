// One paragraph as a block: its runs and format, its bookmarks and comments, and the tracked changes that concern it as a whole.

import { XmlError, findChild, xmlParser, type XNode } from '../../../office-graphics/xml'
import { hasTag, readAttr, startTags, withoutElements } from '../../../office-graphics/markup'
import {
  joined,
  present,
  presentOrNone,
  type BlockBase,
  type BuildContext,
  type DocRun,
  type ImagePlacement,
  type ParagraphBlock,
  type ParagraphFormat,
  type PassthroughBlock,
  type RunContext,
} from '../../model'
import { bookmarkNameOf, bookmarkSpanRecorder, type BookmarkSpanRecorder } from '../../parts/bookmarks'
import { ownParagraphRevision } from '../../parts/revisions'
import { emptyParaMarkFont, emptyParaSizeHalfPoints } from '../formats/empty-paragraph'
import { paragraphChangeOf } from '../formats/paragraph-change'
import { extractParaFormat, ptabDisplayStops } from '../formats/paragraph-format'
import { headingLevelOf, listKindOf, listRefOf } from '../formats/paragraph-kind'
import { valOf } from '../formats/property-values'
import { revisionInfoOf } from '../formats/revision-marks'
import { pinRunImages } from '../pictures/pin-pictures'
import { separatePictures } from '../pictures/separate-pictures'
import { extractRuns } from '../runs/runs'
import { parseFragment } from '../text/parse-fragment'
import { rawPPrOf } from '../text/raw-properties'
import { plainText } from '../text/visible-text'
import { isHiddenParagraph } from './hidden-paragraph'

/** With everything that stands in it. XML that does not parse gives a block that carries it over and shows its text. */
export function buildTextParagraph(
  base: BlockBase,
  xml: string,
  context: BuildContext,
  placement?: ImagePlacement,
): ParagraphBlock | PassthroughBlock {
  // A string here is no paragraph but the label for the block that carries the XML over.
  const paragraph = parseParagraph(xml)
  if (typeof paragraph === 'string') return { ...base, type: 'passthrough', label: paragraph, previewText: plainText(xml) }
  const pPr = findChild(paragraph, 'w:pPr')
  const styleId = valOf(pPr ?? {}, 'w:pStyle')
  // Decided before any runs are read, since a hidden paragraph is kept only as a marker.
  if (isHiddenParagraph(paragraph, pPr, styleId, xml, context)) {
    return { ...base, type: 'passthrough', label: 'Hidden paragraph', invisibleMarker: true }
  }

  // The recorder is filled while `extractRuns` walks the paragraph, so its spans can be asked for
  // only afterwards. Without a bookmark in the XML it is not made at all.
  const recorder = xml.includes('<w:bookmark') ? bookmarkSpanRecorder() : undefined
  const runs = extractRuns(paragraph, context, {
    withPictures: true,
    withFields: true,
    withFragments: true,
    withWideComments: true,
    visitBookmark: recorder && ((mark, before) => recorder.visit(mark, before)),
  })
  // Both steps change the runs in place, and pictures are pinned before they are moved apart.
  if (placement) pinRunImages(runs, placement)
  separatePictures(runs)
  const rawPPr = rawPPrOf(xml)
  // Text boxes hold paragraphs of their own. Their bookmarks and comments would otherwise be
  // counted as belonging to this one.
  const ownXml = withoutElements(xml, 'w:txbxContent')
  const block = joined<ParagraphBlock>(
    base,
    kindOf(pPr, styleId, context),
    { styleId, format: formatOf(paragraph, pPr, styleId, runs, context), rawPPr, runs },
    recorder ? bookmarksOf(ownXml, runs, recorder) : {},
    runs.length > 0 ? crossParaCommentMarkers(ownXml) : commentsWithoutText(ownXml),
    { moveRevision: moveRevisionOf(xml) },
    markChangesOf(pPr, context),
  )
  // Needs the finished runs, because a paragraph counts as deleted whole only if its text is
  // deleted as well as its mark. The result is spread last, so its fields replace those of the
  // block, runs included.
  const revision = ownParagraphRevision(rawPPr, runs)
  return revision.blockRevision ? present({ ...block, ...revision }) : block
}

/** The records of cells leave bookmarks out. These come with the runs that they are counted over, which say nothing of formats. */
export function bookmarksInCell(paragraphXml: string): Bookmarks & Pick<ParagraphBlock, 'runs'> {
  const recorder = bookmarkSpanRecorder()
  // XML that yields no node is read as an empty paragraph.
  const [paragraph = {}] = parseFragment(paragraphXml)
  // Empty maps are enough, since style, link and note lookups have no bearing on where a bookmark
  // stands.
  const context: RunContext = { styles: new Map(), rels: new Map(), noteNumbers: new Map(), xmlSpacePreserve: false }
  const runs = extractRuns(paragraph, context, {
    withFields: true,
    withFragments: true,
    visitBookmark: (mark, before) => recorder.visit(mark, before),
  })
  return { runs, ...bookmarksOf(withoutElements(paragraphXml, 'w:txbxContent'), runs, recorder) }
}

/** Comments that begin, or end, in another paragraph. */
function crossParaCommentMarkers(xml: string): Pick<ParagraphBlock, 'commentStarts' | 'commentEnds'> {
  // A comment with both its marks here is left out; only the halves whose partner is missing are
  // reported. With starts 3 and 4 and an end 3, `commentStarts` is ["4"] and `commentEnds` stays
  // undefined.
  if (!xml.includes('<w:commentRange')) return {}
  const idsOf = (name: string): string[] => startTags(xml, name).flatMap(tag => readAttr(tag, 'w:id') ?? [])
  const starts = idsOf('w:commentRangeStart')
  const ends = idsOf('w:commentRangeEnd')
  const [started, ended] = [new Set(starts), new Set(ends)]
  return { commentStarts: someOf(starts.filter(id => !ended.has(id))), commentEnds: someOf(ends.filter(id => !started.has(id))) }
}

/** Without a run to lie on, every comment of a paragraph is kept as one that begins or ends here. */
function commentsWithoutText(xml: string): Pick<ParagraphBlock, 'commentStarts' | 'commentEnds'> {
  // Comments that lie wholly in this paragraph are missing from the first result, so their
  // references bring them back. With starts 4 and 3, an end 3 and a reference 3, the outcome is
  // starts 4, 3 and ends 3.
  const { commentStarts = [], commentEnds = [] } = crossParaCommentMarkers(xml)
  const inside = startTags(xml, 'w:commentReference').flatMap(tag => readAttr(tag, 'w:id') ?? [])
  // A comment that began earlier and ends here is already among the ends. Adding it again would
  // make it start here as well.
  const others = inside.filter(id => !commentEnds.includes(id))
  return { commentStarts: someOf([...commentStarts, ...others]), commentEnds: someOf([...commentEnds, ...others]) }
}

type Bookmarks = Pick<ParagraphBlock, 'bookmarks' | 'hiddenBookmarks' | 'hiddenBookmarkSpans' | 'bookmarkSpans' | 'bookmarkTags'>

/**
 * The runs must be the very ones that the recorder was filled from, since the spans are counted
 * over them.
 */
function bookmarksOf(xml: string, runs: readonly DocRun[], recorder: BookmarkSpanRecorder): Bookmarks {
  return {
    ...bookmarkNamesOf(xml),
    hiddenBookmarkSpans: recorder.spans(runs),
    bookmarkSpans: recorder.namedSpans(runs),
    bookmarkTags: recorder.otherTags(),
  }
}

/** Names that begin with "_" are the system's own and never shown. */
function bookmarkNamesOf(xml: string): Pick<ParagraphBlock, 'bookmarks' | 'hiddenBookmarks'> {
  // Empty names are dropped, and a name that occurs twice is kept once, at its first place.
  const names = [...new Set(startTags(xml, 'w:bookmarkStart').flatMap(tag => bookmarkNameOf(readAttr(tag, 'w:name') ?? '') || []))]
  return {
    bookmarks: someOf(names.filter(name => !name.startsWith('_'))),
    hiddenBookmarks: someOf(names.filter(name => name.startsWith('_'))),
  }
}

/**
 * If both kinds of move occur, "from" wins.
 */
function moveRevisionOf(xml: string): ParagraphBlock['moveRevision'] {
  if (!xml.includes('<w:move')) return undefined
  return hasTag(xml, 'w:moveFrom') ? 'from' : hasTag(xml, 'w:moveTo') ? 'to' : undefined
}

/** The parsed paragraph, or what to call a block that has none. */
function parseParagraph(xml: string): XNode | 'Paragraph' | 'Unknown paragraph' {
  try {
    return xmlParser.parse(xml).find(node => 'w:p' in node) ?? 'Unknown paragraph'
  } catch (error) {
    // Only malformed XML is turned into a label; any other error is passed on, so that it is not
    // mistaken for a bad document.
    if (error instanceof XmlError) return 'Paragraph'
    throw error
  }
}

function kindOf(
  pPr: XNode | undefined,
  styleId: string | undefined,
  context: BuildContext,
): Pick<ParagraphBlock, 'type' | 'level' | 'list'> {
  // Lists are asked for first: a paragraph in a heading style that also has a list number becomes
  // a listItem, without a level.
  const list = listRefOf(context, pPr, styleId)
  if (list) return { type: 'listItem', list: { kind: listKindOf(context, list.numId, list.ilvl), ...list } }
  const level = headingLevelOf(pPr, styleId, context)
  // Compared with undefined, so that only a missing level makes a plain paragraph.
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
  // True for a paragraph without runs, and for one whose runs have no text and only carry a range
  // mark or field XML. A textless run with neither, such as one that holds something else, makes
  // the paragraph count as filled, and the size of its mark is then not recorded.
  const isEmpty = runs.every(run => run.text === '' && (run.rangeMarkXml ?? run.fieldXml) !== undefined)
  // A style is consulted for `autoSpace` only if the paragraph is silent, and only a false is
  // taken over from it.
  return presentOrNone<ParagraphFormat>(format, {
    autoSpace: format.autoSpace ?? (styles.get(styleId ?? '')?.display?.autoSpace === false ? false : undefined),
    emptyRunSizeHalfPoints: isEmpty ? emptyParaSizeHalfPoints(paragraph, pPr) : undefined,
    emptyRunFontFamily: isEmpty ? emptyParaMarkFont(paragraph, pPr) : undefined,
    tabStops: withPositionalStops(format.tabStops, paragraph, runs),
  })
}

function withPositionalStops(stops: ParagraphFormat['tabStops'], paragraph: XNode, runs: readonly DocRun[]): ParagraphFormat['tabStops'] {
  // Positional tabs matter only where a run has a tab character to be placed.
  if (!runs.some(run => run.text.includes('\t'))) return stops
  // The middle and the end of the line, each once.
  const positions = new Set<number>()
  // `add` returns the set, which is truthy, so the filter records a position as it lets it
  // through: two right-aligned tabs give one stop at 100. The paragraph's own stops come first and
  // are not compared.
  const positional = ptabDisplayStops(paragraph).filter(({ pos }) => !positions.has(pos) && positions.add(pos))
  return someOf([...(stops ?? []), ...positional])
}

function markChangesOf(pPr: XNode | undefined, context: BuildContext): Pick<ParagraphBlock, 'pPrChangeInfo' | 'paraMarkDel'> {
  if (!pPr) return {}
  // The `w:rPr` inside the paragraph properties describes the paragraph mark, so a deletion found
  // there concerns the mark and not the text.
  const deletion = findChild(findChild(pPr, 'w:rPr') ?? {}, 'w:del')
  return {
    pPrChangeInfo: paragraphChangeOf(pPr, context),
    paraMarkDel: deletion && revisionInfoOf(deletion),
  }
}

/**
 * Turns an empty list into undefined, so that a block has no field for what it lacks.
 */
function someOf<Item>(items: Item[]): Item[] | undefined {
  return items.length > 0 ? items : undefined
}
