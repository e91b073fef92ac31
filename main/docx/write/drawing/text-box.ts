// A paragraph that holds one floating text box, with an older form of it for readers that do not know the new one.

import { EMU_PER_PT } from '../../../office-graphics/geometry'
import { A_NS, MC_NS, VML_NS, WPS_NS } from '../../../office-graphics/package'
import type { DocRun, ParagraphFormat } from '../../model'
import { element, filledElement, joinXml } from '../../../office-graphics/markup'
import { formatPPrChildren } from '../paragraph/paragraph-format'
import { runsXml } from '../paragraph/runs'
import { anchorXml, positionXml } from './anchor'

/** It grows with what is written into it, unless its text is turned. Lengths in EMU, colours as six hexadecimal digits. */
export interface AnchoredTextbox {
  paragraphs: readonly { runs: readonly DocRun[]; format?: ParagraphFormat }[]
  xEmu: number
  yEmu: number
  widthEmu: number
  heightEmu: number
  /** Anything but "page" measures from the column and the paragraph. */
  anchor?: 'page' | 'paragraph'
  /** By default only a box on the page lets the text run on beneath it. */
  wrap?: 'none' | 'topAndBottom'
  fillHex?: string
  borderHex?: string
  cornerRadiusEmu?: number
  insetsEmu?: { l: number; t: number; r: number; b: number }
  /** The text runs up or down the box. */
  turn?: 'up' | 'down'
  zOrder?: number
  behindDoc?: boolean
  id?: number
  /** Line height, space before and page break of the paragraph that holds the box. */
  holderLineTwips?: number
  holderSpacingBeforeTwips?: number
  holderPageBreakBefore?: boolean
}

/** A tenth of an inch at the sides, half of that at top and bottom. */
const DEFAULT_INSETS = { l: 91_440, t: 45_720, r: 91_440, b: 45_720 }

export function buildAnchoredTextboxParagraphXml(box: AnchoredTextbox): string {
  const content = element('w:txbxContent', {}, box.paragraphs.map(paragraphXml).join(''))
  const alternatives =
    element('mc:Choice', { Requires: 'wps' }, element('w:drawing', {}, drawingXml(box, content))) +
    element('mc:Fallback', {}, element('w:pict', {}, olderShapeXml(box, content)))
  return `<w:p>${holderPropertiesXml(box)}<w:r>${element('mc:AlternateContent', { 'xmlns:mc': MC_NS, 'xmlns:wps': WPS_NS }, alternatives)}</w:r></w:p>`
}

function paragraphXml({ runs, format }: AnchoredTextbox['paragraphs'][number]): string {
  return `<w:p>${filledElement('w:pPr', joinXml(formatPPrChildren(format)))}${runsXml(runs)}</w:p>`
}

function holderPropertiesXml({ holderLineTwips, holderSpacingBeforeTwips, holderPageBreakBefore }: AnchoredTextbox): string {
  const hasSpacing = holderLineTwips !== undefined || holderSpacingBeforeTwips !== undefined
  const spacing = {
    'w:before': holderSpacingBeforeTwips ? Math.round(holderSpacingBeforeTwips) : undefined,
    'w:after': '0',
    'w:line': holderLineTwips === undefined ? undefined : Math.round(holderLineTwips),
    'w:lineRule': holderLineTwips === undefined ? undefined : 'exact',
  }
  return filledElement('w:pPr', (holderPageBreakBefore ? '<w:pageBreakBefore/>' : '') + (hasSpacing ? element('w:spacing', spacing) : ''))
}

function drawingXml(box: AnchoredTextbox, content: string): string {
  const { widthEmu, heightEmu, zOrder = 0, behindDoc = false, id = 1 } = box
  const isOnPage = box.anchor === 'page'
  const wrap = box.wrap ?? (isOnPage ? 'none' : 'topAndBottom')
  return anchorXml(
    { zOrder, behindDoc },
    positionXml(isOnPage ? 'page' : 'column', isOnPage ? 'page' : 'paragraph', { x: box.xEmu, y: box.yEmu }) +
      element('wp:extent', { cx: widthEmu, cy: heightEmu }) +
      '<wp:effectExtent l="0" t="0" r="0" b="0"/>' +
      (wrap === 'topAndBottom' ? '<wp:wrapTopAndBottom/>' : '<wp:wrapNone/>') +
      element('wp:docPr', { id, name: `Region ${id}` }) +
      element('a:graphic', { 'xmlns:a': A_NS }, element('a:graphicData', { uri: WPS_NS }, shapeXml(box, content))),
  )
}

function shapeXml(box: AnchoredTextbox, content: string): string {
  const { widthEmu, heightEmu, fillHex, borderHex, insetsEmu: insets = DEFAULT_INSETS } = box
  const frame = element('a:xfrm', {}, `<a:off x="0" y="0"/>${element('a:ext', { cx: widthEmu, cy: heightEmu })}`)
  const properties = frame + geometryXml(box) + solidFillXml(fillHex) + element('a:ln', {}, solidFillXml(borderHex))
  const body = {
    vert: box.turn && (box.turn === 'up' ? 'vert270' : 'vert'),
    wrap: 'square',
    lIns: Math.round(insets.l),
    tIns: Math.round(insets.t),
    rIns: Math.round(insets.r),
    bIns: Math.round(insets.b),
    anchor: 't',
  }
  return element(
    'wps:wsp',
    {},
    `<wps:cNvSpPr txBox="1"/>${element('wps:spPr', {}, properties)}${element('wps:txbx', {}, content)}` +
      element('wps:bodyPr', body, box.turn ? '<a:noAutofit/>' : '<a:spAutoFit/>'),
  )
}

/** The radius counts in hundred-thousandths of the shorter side, up to half of it. */
function geometryXml({ widthEmu, heightEmu, cornerRadiusEmu }: AnchoredTextbox): string {
  if (!cornerRadiusEmu) return '<a:prstGeom prst="rect"><a:avLst/></a:prstGeom>'
  const share = Math.round((cornerRadiusEmu / Math.max(1, Math.min(widthEmu, heightEmu))) * 100_000)
  const guide = element('a:gd', { name: 'adj', fmla: `val ${Math.min(50_000, Math.max(0, share))}` })
  return element('a:prstGeom', { prst: 'roundRect' }, element('a:avLst', {}, guide))
}

function solidFillXml(hex: string | undefined): string {
  return hex ? element('a:solidFill', {}, element('a:srgbClr', { val: hex })) : '<a:noFill/>'
}

function olderShapeXml(box: AnchoredTextbox, content: string): string {
  const { xEmu, yEmu, widthEmu, heightEmu, fillHex } = box
  const lengths = { 'margin-left': xEmu, 'margin-top': yEmu, width: widthEmu, height: heightEmu }
  const style = Object.entries(lengths).map(([name, emu]) => `${name}:${emu / EMU_PER_PT}pt`)
  return element(
    box.cornerRadiusEmu ? 'v:roundrect' : 'v:rect',
    {
      'xmlns:v': VML_NS,
      style: ['position:absolute', ...style].join(';'),
      fillcolor: fillHex && `#${fillHex}`,
      filled: fillHex ? 't' : 'f',
      stroked: 'f',
    },
    element(
      'v:textbox',
      { style: box.turn && `layout-flow:vertical${box.turn === 'up' ? ';mso-layout-flow-alt:bottom-to-top' : ''}` },
      content,
    ),
  )
}
