// What of a parsed document the page gets: everything that it shows, without the XML that only a save needs.

import {
  bookmarksInCell,
  imageMeta,
  rawBool,
  markRevisionOf,
  readSections,
  tablePartsOf,
  type DocBlock,
  type DocTextbox,
  type InlineControl,
  type ParsedDocx,
} from '../../../main/docx'
import { firstTag, tagEnd } from '../../../main/office-graphics/markup'
import { readBookmarks, type Bookmark } from '../records/bookmarks'
import type { ShownBlock, ShownContent, ShownDocument, Source } from '../records/messages'
import { readDescription } from '../records/picture-description'
import { countOtherChanges } from './other-changes'

/** What the records of a paragraph in a table cannot carry: such a paragraph is shown and kept, never written anew. */
const NOT_IN_RUNS = /<w:customXml[\s/>]/
const FILLED_IN = /<(?:w14:checkbox|w:date|w:dropDownList|w:comboBox|w:showingPlcHdr)[\s/>]/

export function shownDocument(document: ParsedDocx): ShownDocument & ShownContent {
  const { internal: _, extras, blocks, stories, ...rest } = document
  const shown = shownBlocks(blocks)
  return {
    ...rest,
    blocks: shown,
    stories: new Map([...stories].map(([key, story], index) => [key, shownBlocks(story, `${index}:`)])),
    sections: readSections(document),
    charts: extras.chartParts,
    usedStyles: new Set(shown.flatMap(block => ('styleId' in block && block.styleId ? [block.styleId] : []))),
    isMostlyEastAsian: isMostlyEastAsian(shown),
    otherChanges: countOtherChanges(document),
  }
}

function isMostlyEastAsian(blocks: readonly ShownBlock[]): boolean {
  const text = blocks
    .slice(0, 200)
    .flatMap(block => ('runs' in block ? block.runs.map(run => run.text) : [block.previewText ?? '']))
    .join('')
  return (text.match(/[\u3040-\u9fff\uac00-\ud7af\uf900-\ufaff]/g)?.length ?? 0) * 3 > text.replace(/\s/g, '').length
}

/** `story` begins the sources of its elements. */
function shownBlocks(blocks: readonly DocBlock[], story: Source = ''): ShownBlock[] {
  return blocks.filter(block => !block.hidden).map(block => shownBlock(block, story))
}

/** The table's own element, out of the content control that may stand around it; nothing when it is wrapped in something else. */
export function tableXmlOf({ originalXml, sdtShell }: DocBlock): string | undefined {
  const xml = sdtShell ? originalXml.slice(sdtShell.openXml.length, originalXml.length - sdtShell.closeXml.length) : originalXml
  return /^<w:tbl[\s>]/.test(xml) ? xml : undefined
}

function shownBlock(block: DocBlock, story: Source): ShownBlock {
  const { originalXml: _, sdtShell, ...shown } = block
  const control = sdtShell && { sdtShell: { ...sdtShell, openXml: '', closeXml: '' } }
  if (shown.type === 'table')
    return {
      ...shown,
      ...control,
      originalXml: '',
      locked: lockedParts(block, story),
      cellBookmarks: bookmarksIn(tableXmlOf(block) ?? '', `${story}${block.docxIndex}`),
    }
  if ('runs' in shown) {
    const markRevision = markRevisionOf(shown.rawPPr)
    const runsIn = rawBool(firstTag(shown.rawPPr ?? '', 'w:specVanish'))
    delete shown.rawPPr
    const inline = inlineControlOf(block)
    if (inline) shown.runs = shown.runs.map(run => ({ ...run, controls: [inline, ...(run.controls ?? [])] }))
    return { ...shown, ...control, originalXml: '', ...(markRevision && { markRevision }), ...(runsIn && { runsIn }) }
  }
  if (shown.type === 'image') return { ...shown, ...control, originalXml: '', description: readDescription(block.originalXml) }
  const hasDrawing = shown.type === 'passthrough' && shown.textboxes?.length === 1 && /<wp:(?:anchor|inline)[\s>]/.test(block.originalXml)
  if (!hasDrawing) return { ...shown, ...control, originalXml: '' }
  const wrap = imageMeta(block.originalXml).imageWrap ?? null
  const [box] = shown.textboxes as [DocTextbox]
  // Text goes on below it, so it is shown between the paragraphs, unless its place is one of the page.
  const isBetween = wrap === 'topBottom' && !box.pageRelV && !box.pagePinned
  return { ...shown, ...control, originalXml: '', drawing: { wrap }, ...(isBetween && { textboxes: [{ ...box, floating: false }] }) }
}

/** What is filled in is one thing in a line and around a whole paragraph. Nothing for controls that hold text of any length. */
export function inlineControlOf(block: DocBlock): InlineControl | undefined {
  const { openXml = '', group } = block.sdtShell ?? {}
  const end = openXml.lastIndexOf('<w:sdtContent>')
  if (!('runs' in block) || group !== undefined || !FILLED_IN.test(openXml) || !openXml.endsWith('<w:sdtContent>')) return undefined
  return { xml: openXml.slice(tagEnd(openXml, 0), end), text: block.runs.map(({ text }) => text).join('') }
}

/** By the paragraphs of cells: references may name what stands in them, such as a price. */
function bookmarksIn(xml: string, source: Source): [Source, readonly Bookmark[]][] {
  if (!xml.includes('<w:bookmarkStart')) return []
  if (/^<w:(?:tbl|tr|tc)[\s>]/.test(xml))
    return tablePartsOf(xml).flatMap((part, index) => bookmarksIn(xml.slice(part.from, part.to), `${source}/${index}`))
  return [[source, readBookmarks(bookmarksInCell(xml))]]
}

/** The table itself when its element cannot be edited in place, else the paragraphs that hold more than text. */
function lockedParts(block: DocBlock, story: Source): Source[] {
  const xml = tableXmlOf(block)
  const table = `${story}${block.docxIndex}`
  return xml === undefined ? [table] : lockedIn(xml, table)
}

function lockedIn(xml: string, source: Source): Source[] {
  if (!NOT_IN_RUNS.test(xml)) return []
  if (!/^<w:(?:tbl|tr|tc)[\s>]/.test(xml)) return [source]
  return tablePartsOf(xml).flatMap((part, index) => lockedIn(xml.slice(part.from, part.to), `${source}/${index}`))
}
