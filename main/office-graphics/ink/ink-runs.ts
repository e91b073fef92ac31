// Ink drawn over a document: a floating picture in a run of its own, told from other pictures by its name. What the page needs
// to draw on is kept in the picture's description. All of this works on the text of a block, not on a tree.

import { EMU_PER_PX } from '../geometry'
import { A_NS, PIC_NS, R_NS, WP_NS } from '../package'
import { decodeXmlEntities, escapeXmlAttr } from '../xml'

const INK_NAME_PREFIX = 'qelmar-ink'
/** Begins the file name of every ink picture in a package. */
export const INK_MEDIA_PREFIX = 'qelmarink'

export interface InkPlacement {
  widthPx: number
  heightPx: number
  /** From the paragraph's column and from its top; may be negative. */
  offsetXPx: number
  offsetYPx: number
  /** Whatever the page wants to find again. */
  payload?: string
}

export interface FoundInkRun extends InkPlacement {
  xml: string
  embedRId?: string
}

/** Word processors number the layers of floating drawings from here. */
export const FIRST_LAYER = 251_658_240

/** No second anchor may stand inside: from a picture to a later ink, everything between would count as ink. */
const ANCHOR_RUN_RE = /<w:r><w:drawing><wp:anchor(?:(?!<wp:anchor)[^])*?<\/wp:anchor><\/w:drawing><\/w:r>/g

/** `docPrId` must be unique among the drawings of the document. */
export function anchoredInkRunXml(ink: InkPlacement, rId: string, docPrId: number): string {
  const extent = `cx="${Math.max(1, toEmu(ink.widthPx))}" cy="${Math.max(1, toEmu(ink.heightPx))}"`
  const identity = `id="${docPrId}" name="${INK_NAME_PREFIX} ${docPrId}"`
  const description = ink.payload ? ` descr="${escapeXmlAttr(ink.payload)}"` : ''
  return (
    `<w:r><w:drawing><wp:anchor xmlns:wp="${WP_NS}" distT="0" distB="0" distL="0" distR="0" simplePos="0" ` +
    `relativeHeight="${FIRST_LAYER + docPrId}" behindDoc="0" locked="0" layoutInCell="1" allowOverlap="1">` +
    '<wp:simplePos x="0" y="0"/>' +
    `<wp:positionH relativeFrom="column"><wp:posOffset>${toEmu(ink.offsetXPx)}</wp:posOffset></wp:positionH>` +
    `<wp:positionV relativeFrom="paragraph"><wp:posOffset>${toEmu(ink.offsetYPx)}</wp:posOffset></wp:positionV>` +
    `<wp:extent ${extent}/><wp:effectExtent l="0" t="0" r="0" b="0"/><wp:wrapNone/>` +
    `<wp:docPr ${identity}${description}/><wp:cNvGraphicFramePr/>` +
    `<a:graphic xmlns:a="${A_NS}"><a:graphicData uri="${PIC_NS}"><pic:pic xmlns:pic="${PIC_NS}">` +
    `<pic:nvPicPr><pic:cNvPr ${identity}/><pic:cNvPicPr/></pic:nvPicPr>` +
    `<pic:blipFill><a:blip xmlns:r="${R_NS}" r:embed="${escapeXmlAttr(rId)}"/><a:stretch><a:fillRect/></a:stretch></pic:blipFill>` +
    `<pic:spPr><a:xfrm><a:off x="0" y="0"/><a:ext ${extent}/></a:xfrm><a:prstGeom prst="rect"><a:avLst/></a:prstGeom></pic:spPr>` +
    '</pic:pic></a:graphicData></a:graphic></wp:anchor></w:drawing></w:r>'
  )
}

export function findInkRuns(blockXml: string): FoundInkRun[] {
  if (!blockXml.includes(INK_NAME_PREFIX)) return []
  return (blockXml.match(ANCHOR_RUN_RE) ?? []).filter(isInkRun).map(readInkRun)
}

export function stripInkRuns(xml: string): string {
  return xml.includes(INK_NAME_PREFIX) ? xml.replace(ANCHOR_RUN_RE, run => (isInkRun(run) ? '' : run)) : xml
}

/** Puts the runs at the end of the paragraph; nothing when the text is none. */
export function injectInkRunsIntoParagraph(paragraphXml: string, runsXml: string): string | undefined {
  if (!/^<w:p[\s/>]/.test(paragraphXml)) return undefined
  if (paragraphXml.endsWith('/>')) return `${paragraphXml.slice(0, -2)}>${runsXml}</w:p>`
  const end = paragraphXml.lastIndexOf('</w:p>')
  return end < 0 ? undefined : paragraphXml.slice(0, end) + runsXml + paragraphXml.slice(end)
}

/** By which one is known in its document; nothing for runs without any. */
export function inkNameOf(runXml: string): string | undefined {
  return new RegExp(`name="(${INK_NAME_PREFIX} [^"]*)"`).exec(runXml)?.[1]
}

function isInkRun(run: string): boolean {
  return run.includes(`name="${INK_NAME_PREFIX}`)
}

function readInkRun(xml: string): FoundInkRun {
  const pixels = (pattern: RegExp): number => Number(pattern.exec(xml)?.[1] ?? 0) / EMU_PER_PX
  const payload = /<wp:docPr [^<>]*?\bdescr="([^"]*)"/.exec(xml)?.[1]
  const embedRId = /r:embed="([^"]*)"/.exec(xml)?.[1]
  return {
    xml,
    offsetXPx: pixels(/<wp:positionH[^>]*><wp:posOffset>(-?\d+)/),
    offsetYPx: pixels(/<wp:positionV[^>]*><wp:posOffset>(-?\d+)/),
    widthPx: pixels(/<wp:extent cx="(\d+)"/),
    heightPx: pixels(/<wp:extent cx="\d+" cy="(\d+)"/),
    ...(payload && { payload: decodeXmlEntities(payload) }),
    ...(embedRId && { embedRId }),
  }
}

function toEmu(pixels: number): number {
  return Math.round(pixels * EMU_PER_PX)
}
