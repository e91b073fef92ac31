// The lines that stood at the head and foot of all pages, as one header and one footer; or as two, where odd and even pages differ.

import { PAGE_MARK, TOTAL_PAGES_MARK } from '../../../common'
import type { DocRun, DocxSaveOptions, HfParagraph, TabStop } from '../../docx'
import { sum, type FurnitureEntry, type PageSide } from '../layout'
import type { PageGeometry } from './page-geometry'
import { LINE_LEADING, TIGHT_LINE_TWIPS } from './text-measures'
import { TWIPS_PER_PT, halfPoints, twips } from './units'

export interface RunningLines {
  /** For the save, without `titlePg`. */
  options: Pick<DocxSaveOptions, 'header' | 'footer' | 'headerFirst' | 'footerFirst' | 'headerEven' | 'footerEven' | 'evenAndOddHeaders'>
  /** The first page has a header and footer of its own, or none. */
  titlePg: boolean
  /** The distances of both to the edges of the page, in twips. */
  distances: { headerDist?: number; footerDist?: number }
}

type Band = FurnitureEntry['band']

const HF_LINE_FACTOR = 1.4
const SAME_LINE_PT = 2
const HF_CJK_RE = /[\u2E80-\u9FFF\uF900-\uFAFF\u3040-\u30FF]/
/** Behind the page's own number, with a word or a sign between them. */
const TOTAL = new RegExp(`${PAGE_MARK}(\\s*\\p{L}{1,5}\\s+|\\s*[/|–-]\\s*)(\\d+)(?!\\d)`, 'u')
const CENTER_TOL_RATIO = 0.06
const RIGHT_TOL_PT = 8
const LEFT_TOL_TWIPS = 20

export function runningLinesToSave(found: readonly FurnitureEntry[], geo: PageGeometry, pageCount: number): RunningLines {
  const entries = found.map(entry => ({ ...entry, text: withTotal(entry.text, pageCount) }))
  const contentOf = (band: Band, from: readonly FurnitureEntry[]) => {
    const lines = linesOf(band, from)
    return lines.length > 0
      ? { text: lines.map(line => line.map(piece => piece.text).join('\t')).join('\n'), paras: lines.map(line => hfParagraph(line, geo)) }
      : undefined
  }
  const on = (side: PageSide) => entries.filter(entry => (entry.side ?? side) === side)
  const [odd, even] = [on('odd'), on('even')]
  const onFirst = [...odd.filter(entry => entry.coversFirstPage), ...entries.filter(entry => entry.side === 'first')]
  const titlePg = hasOwnFirstPage(entries)
  const { marginTop, marginBottom } = geo.section
  const distanceOf = (band: Band, marginTwips: number) => {
    const distances = [odd, even].flatMap(lines => distanceTwips(linesOf(band, lines), marginTwips) ?? [])
    return distances.length > 0 ? Math.min(...distances) : undefined
  }
  return {
    options: {
      header: contentOf('top', odd),
      footer: contentOf('bottom', odd),
      ...(titlePg && { headerFirst: contentOf('top', onFirst), footerFirst: contentOf('bottom', onFirst) }),
      ...(entries.some(({ side }) => side && side !== 'first') && {
        headerEven: contentOf('top', even),
        footerEven: contentOf('bottom', even),
        evenAndOddHeaders: true,
      }),
    },
    titlePg,
    distances: {
      headerDist: distanceOf('top', marginTop),
      footerDist: distanceOf('bottom', marginBottom),
    },
  }
}

export function hasOwnFirstPage(entries: readonly FurnitureEntry[]): boolean {
  return entries.some(({ side = 'odd', coversFirstPage }) => side === 'odd' && !coversFirstPage)
}

/** In "Page 2 of 7" the last number is that of the pages, and follows it from now on. */
function withTotal(text: string, pageCount: number): string {
  return text.replace(TOTAL, (whole, between: string, total: string) =>
    Number(total) === pageCount ? PAGE_MARK + between + TOTAL_PAGES_MARK : whole,
  )
}

/** From top to bottom, each with its pieces from the left. */
function linesOf(band: Band, entries: readonly FurnitureEntry[]): FurnitureEntry[][] {
  const lines: FurnitureEntry[][] = []
  for (const entry of entries.filter(each => each.band === band).toSorted((a, b) => a.edgeDistPt - b.edgeDistPt)) {
    const line = lines.at(-1)
    if (line && entry.edgeDistPt - line[0]!.edgeDistPt <= SAME_LINE_PT) line.push(entry)
    else lines.push([entry])
  }
  for (const line of lines) line.sort((a, b) => a.x0 - b.x0)
  return band === 'top' ? lines : lines.toReversed()
}

/** A first piece at the left, and one that stands alone, has its place from the paragraph; all others stand at tab stops. */
function hfParagraph(line: readonly FurnitureEntry[], geo: PageGeometry): HfParagraph {
  const place = placeOf(line[0]!, geo)
  const firstTab = line.length === 1 || !place.align ? 1 : 0
  const tabStops = line.slice(firstTab).map(entry => tabStopOf(entry, geo))
  return {
    runs: line.map((entry, index) => runOf(entry, index < firstTab ? '' : '\t')),
    spaceAfter: 0,
    lineRule: 'exact',
    lineRawTwips: Math.max(TIGHT_LINE_TWIPS, twips(Math.max(...line.map(entry => entry.fontSizePt)) * LINE_LEADING)),
    ...(tabStops.length > 0 && { tabStops }),
    ...(firstTab === 1 && place),
  }
}

function tabStopOf(entry: FurnitureEntry, geo: PageGeometry): TabStop {
  const { x0, x1 } = entry
  const { align } = placeOf(entry, geo)
  const pos = (x: number): number => twips(x - geo.marginLeftPt)
  if (align === 'center') return { val: 'center', pos: pos((x0 + x1) / 2) }
  return align === 'right' ? { val: 'right', pos: pos(x1) } : { val: 'left', pos: pos(x0) }
}

function runOf({ text, fontSizePt, fontFamily, bold, italic, color }: FurnitureEntry, before: string): DocRun {
  return {
    text: before + text,
    ...(fontSizePt > 0 && { sizeHalfPoints: halfPoints(fontSizePt) }),
    ...(bold && { bold }),
    ...(italic && { italic }),
    ...(color && color !== '000000' && { color }),
    ...(fontFamily && (HF_CJK_RE.test(text) ? { font: fontFamily } : { fontAscii: fontFamily })),
  }
}

function placeOf(
  { x0, x1 }: FurnitureEntry,
  { section, marginLeftPt, marginRightPt }: PageGeometry,
): Pick<HfParagraph, 'align' | 'indentLeft'> {
  const pageWidthPt = section.pageWidth / TWIPS_PER_PT
  if (Math.abs((x0 + x1) / 2 - pageWidthPt / 2) <= CENTER_TOL_RATIO * pageWidthPt) return { align: 'center' }
  if (x1 >= pageWidthPt - marginRightPt - RIGHT_TOL_PT) return { align: 'right' }
  const indentLeft = twips(x0 - marginLeftPt)
  return indentLeft > LEFT_TOL_TWIPS ? { indentLeft } : {}
}

/** Where the lines stood, but never so far inside the page that they would push the text away. Nothing without lines. */
function distanceTwips(lines: readonly (readonly FurnitureEntry[])[], marginTwips: number): number | undefined {
  if (lines.length === 0) return undefined
  const heightsPt = lines.map(line => Math.max(...line.map(entry => entry.fontSizePt)) * HF_LINE_FACTOR)
  const heightTwips = sum(heightsPt.map(height => Math.ceil(height * TWIPS_PER_PT)))
  const measured = Math.min(...lines.flat().map(line => Math.max(0, line.edgeDistPt - line.fontSizePt)))
  return Math.min(twips(measured), Math.max(0, marginTwips - heightTwips))
}
