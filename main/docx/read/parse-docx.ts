// The entry of the reader: the bytes of a package in, the whole document out.

import type { ZipArchive } from '../../files/zip'
import { findInkRuns } from '../../office-graphics/ink'
import { isSigned, mendedPart, relsPathFor } from '../../office-graphics/package'
import { FONT_TABLE_PART_PATH, parseFontTable } from '../../office-graphics/xml'
import { firstTag, rawAttr, readAttr, startTags } from '../../office-graphics/markup'
import { scanBody } from '../markup/body-scan'
import { xmlFlagOn } from '../markup/on-off'
import {
  present,
  type BuildContext,
  type CommentRecord,
  type DocBlock,
  type InkRecord,
  type NoteRecord,
  type ParsedDocx,
  type PictureConverters,
  type StyleMap,
} from '../model'
import { openDocument, parseRels } from '../package'
import { parseNotesPart } from '../parts/notes'
import { parseSources } from '../parts/sources'
import { parseTheme } from '../parts/theme'
import { applyBalancedDbcsSpacing, blockRunGroups, headerRunGroups } from './blocks/balanced-spacing'
import { buildBlocks } from './blocks/build-blocks'
import { applyProtectedLeadingBreaks, normalizeImageZOrders } from './blocks/image-blocks'
import { applyTocEntryNumbers } from './blocks/toc-numbers'
import { parseComments } from './comments'
import { parseStyles } from './formats/styles'
import { headerParagraphs, readHeaderFields } from './headers/header-fields'
import { parseNumbering } from './numbering'
import { externalTxbxParts, mediaDataUrl, readPicturesAhead, tableBlipMedia } from './pictures/media'
import { readSettings } from './settings'
import { parseStories } from './stories'
import { beginningOf } from './text/beginning'
import { firstPageBreakParagraph, firstPageTest } from './text/first-page'
import { sectionLookup, sectionsOf } from './text/section-lookup'

/**
 * Pictures in formats that no page shows need `converters`; without them they give no data URL. The bytes are kept, not copied,
 * and must stay as they are while the document is in use. `onBeginning` gets the first pages of a long document before the rest is read.
 */
export async function parseDocx(
  bytes: Uint8Array,
  converters: PictureConverters = {},
  onBeginning?: (beginning: ParsedDocx) => void,
): Promise<ParsedDocx> {
  const { zip, mainPath, documentXml, isCutOff } = await openDocument(bytes)
  // Both readings share this one object. It starts with isMended false, which is true for a
  // reading of the beginning, and is changed below before the whole text is read.
  const surroundings = { ...(await readSurroundings(zip, mainPath)), isCutOff, isMended: false }
  // Each call builds its own context and blocks, so the beginning and the whole share no block.
  // Data URLs are kept for each archive, though, so a picture made for the first pages is not
  // converted a second time.
  const read = (xml: string): Promise<ParsedDocx> => parseText(bytes, zip, xml, surroundings, converters)
  const beginning = onBeginning && beginningOf(documentXml)
  // This needs both a callback and a text for which beginningOf gives something; otherwise the
  // whole is read at once. The callback runs to its end before the rest is mended and parsed.
  if (beginning) onBeginning(await read(beginning))
  // Reading the first pages by themselves takes a moment, for which nobody should wait who sees nothing yet.
  const { xml, lacksContent } = mendedPart(mainPath, documentXml, true)
  // Must stand before the last read, since parseText takes the flag out of the object as soon as
  // it is called.
  surroundings.isMended = lacksContent
  return read(xml)
}

/** The folder in which packages keep them. */

type Surroundings = Awaited<ReturnType<typeof readSurroundings>> & { isCutOff: boolean; isMended: boolean }

/** What the package says beside the text, which holds for its beginning and for the whole. */
async function readSurroundings(zip: ZipArchive, mainPath: string) {
  // The theme comes first because the styles are read with its colours and fonts.
  const theme = await parseTheme(zip)
  return {
    settingsXml: (await zip.text('word/settings.xml')) ?? '',
    theme,
    ...(await parseStyles(zip, theme.colors, theme.fonts)),
    rels: await parseRels(zip, relsPathFor(mainPath)),
    ...(await parseNumbering(zip)),
    comments: await parseComments(zip),
    footnotes: await parseNotesPart(zip, 'footnote'),
    endnotes: await parseNotesPart(zip, 'endnote'),
  }
}

/**
 * Turns one text, the beginning or the whole, into a document. The order matters: pictures are
 * fetched first, then the context is put together, then the blocks are built, and the passes that
 * adjust finished blocks come last.
 */
async function parseText(
  bytes: Uint8Array,
  zip: ZipArchive,
  documentXml: string,
  surroundings: Surroundings,
  converters: PictureConverters,
): Promise<ParsedDocx> {
  const {
    settingsXml,
    theme,
    styles,
    docDefaults,
    rels,
    formats,
    defs: numbering,
    comments,
    footnotes,
    endnotes,
    isCutOff,
    isMended,
  } = surroundings
  // The offsets of the body go into `internal` together with this same documentXml, and they hold
  // for no other text.
  const body = scanBody(documentXml)
  const sections = sectionsOf(documentXml)
  const sectionsXml = sections.map(section => section.xml).join('')
  // Found once and used twice below, for the offset of the first break and for the test whether
  // something is on the first page.
  const breakParagraph = firstPageBreakParagraph(documentXml)
  // Fills the store of data URLs that media.ts keeps for the archive. The table media and the
  // blocks then find their pictures there instead of waiting for each in turn.
  await readPicturesAhead(documentXml, { ...converters, zip }, rels)
  const context: BuildContext = {
    ...converters,
    zip,
    styles,
    rels,
    themeColors: theme.colors,
    themeFonts: theme.fonts,
    numFormats: formats,
    numbering,
    chartParts: new Map(),
    noteNumbers: new Map([...numbersOf('footnote', footnotes), ...numbersOf('endnote', endnotes)]),
    mediaByRid: await tableBlipMedia(body.elements, documentXml, { ...converters, zip }, rels),
    externalTxbxByRid: await externalTxbxParts(documentXml, zip, rels),
    referenceOnlyComments: withoutRange(comments, documentXml),
    sectionAt: sectionLookup(sections),
    xmlSpacePreserve: rawAttr(firstTag(documentXml, 'w:document'), 'xml:space') === 'preserve',
    firstPageBreakAt: firstPageBreakAt(documentXml, breakParagraph),
    onFirstPage: firstPageTest(documentXml, breakParagraph),
  }
  // The same context goes on to the headers and the stories, so what one reader puts into its maps
  // is there for the next. Its chartParts map starts empty and is handed out under `extras` at the
  // end.
  const { blocks, elements } = await buildBlocks(body.elements, documentXml, context)
  // These three passes are called for what they do to the blocks in place; nothing they return is
  // used. They need the finished list, so they cannot move above buildBlocks.
  applyTocEntryNumbers(blocks, numbering)
  normalizeImageZOrders(blocks)
  applyProtectedLeadingBreaks(blocks)

  const headers = await readHeaderFields(sectionsXml, context)
  const settings = readSettings(settingsXml)
  // Waits until the headers are read, because body and header paragraphs go through this pass in
  // one call.
  if (settings.balanceDbcsSpacing) {
    applyBalancedDbcsSpacing([...blockRunGroups(blocks), ...headerRunGroups(headerParagraphs(headers))])
  }
  // A package without a font table is read as an empty text, and an empty list becomes undefined
  // in the result.
  const fontTable = parseFontTable((await zip.text(FONT_TABLE_PART_PATH)) ?? '')
  const stories = await parseStories(context)
  return present<ParsedDocx>({
    blocks,
    isCutOff: isCutOff || undefined,
    isMended: isMended || undefined,
    damagedPictures: zip.mended.size > 0 ? [...zip.mended] : undefined,
    isSigned: isSigned(zip) || undefined,
    comments,
    footnotes,
    endnotes,
    sources: await parseSources(zip),
    inks: await readInks(blocks, context),
    themeFonts: theme.fonts ?? null,
    themeColors: theme.colors ?? null,
    fontTable: fontTable.length > 0 ? fontTable : undefined,
    ...headers,
    stories,
    titlePg: xmlFlagOn(sectionsXml, 'w:titlePg'),
    pageColor: xmlFlagOn(settingsXml, 'w:displayBackgroundShape') ? backgroundOf(documentXml) : undefined,
    ...settings,
    styles,
    docDefaults,
    headingStyleIds: headingStyleIds(styles),
    listParagraphStyleId: [...styles.keys()].find(styleId => styleId.toLowerCase() === 'listparagraph'),
    numbering,
    internal: { originalBytes: bytes, documentXml, bodyInnerStart: body.innerStart, bodyInnerEnd: body.innerEnd },
    extras: { elements, chartParts: context.chartParts },
  })
}

/** Notes count from 1 in the order of their part, whatever their ids. */
function numbersOf(kind: 'footnote' | 'endnote', notes: readonly NoteRecord[]): [string, number][] {
  // The kind is part of the key because footnotes and endnotes share one map and may use the same
  // ids. Footnotes with the ids 5 and 7 give "footnote:5" as 1 and "footnote:7" as 2.
  return notes.map((note, index) => [`${kind}:${note.id}`, index + 1])
}

/**
 * Gives the ids of comments for which the text opens no range. Ids are compared as strings, just
 * as they are written.
 */
function withoutRange(comments: readonly CommentRecord[], documentXml: string): Set<string> {
  // Spares a search through the whole text when there is nothing to look for.
  if (comments.length === 0) return new Set()
  const ranged = new Set(startTags(documentXml, 'w:commentRangeStart').map(tag => readAttr(tag, 'w:id')))
  return new Set(comments.map(comment => comment.id).filter(id => !ranged.has(id)))
}

function firstPageBreakAt(documentXml: string, breakParagraph: number): number | undefined {
  // A negative offset means that nothing was found and must go before the minimum is taken, or it
  // would win. With a break paragraph at 5000 and a section closing at 3200 the result is 3200;
  // with neither it is undefined.
  const places = [breakParagraph, documentXml.indexOf('</w:sectPr>')].filter(offset => offset >= 0)
  return places.length > 0 ? Math.min(...places) : undefined
}

function backgroundOf(documentXml: string): string | undefined {
  // Six hexadecimal digits are accepted and put in capitals, so "ffeecc" gives "FFEECC", while
  // "auto" or a missing colour gives undefined.
  const color = rawAttr(firstTag(documentXml, 'w:background'), 'w:color')
  return color && /^[0-9a-f]{6}$/i.test(color) ? color.toUpperCase() : undefined
}

export function headingStyleIds(styles: StyleMap): Map<number, string> {
  const ids = new Map<number, string>()
  for (const { styleId, headingLevel } of styles.values()) {
    // Where several styles have the same level, the first in the order of the map keeps it. The
    // comparison with undefined lets a level of 0 count as well.
    if (headingLevel !== undefined && !ids.has(headingLevel)) ids.set(headingLevel, styleId)
  }
  return ids
}

/**
 * Records come in the order of the blocks, and within a block in the order in which findInkRuns
 * gives them.
 */
async function readInks(blocks: readonly DocBlock[], context: BuildContext): Promise<InkRecord[]> {
  const inks: InkRecord[] = []
  for (const { docxIndex, originalXml } of blocks) {
    for (const { offsetXPx, offsetYPx, widthPx, heightPx, payload, embedRId } of findInkRuns(originalXml)) {
      // The ids belong to the relationships of the main document. An ink whose picture cannot be
      // had is still recorded, with null in its place.
      const dataUrl = (await mediaDataUrl(context, context.rels, embedRId)) ?? null
      inks.push({ anchorIndex: docxIndex, offsetXPx, offsetYPx, widthPx, heightPx, dataUrl, payload: payload ?? null })
    }
  }
  return inks
}
