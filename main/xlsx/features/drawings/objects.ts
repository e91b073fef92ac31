// New objects of a drawing. Their own frames say nothing: the anchor's cells give them their size.

import { element } from '../../../office-graphics/markup'
import { CHART_NS, R_NS } from '../../../office-graphics/package'
import { escapeXmlText } from '../../../office-graphics/xml'
import type { NewShape } from '../../contract'

const NO_FRAME = '<a:off x="0" y="0"/><a:ext cx="0" cy="0"/>'
/** Three quarters of a point, in EMU. */
const TEXT_BOX_LINE = 9525

/**
 * `c` and `r` are declared on the chart element itself, because the drawing's root need not know
 * them. The `uri` tells readers what kind of content the graphic data holds.
 */
export function chartFrameXml(id: number, relationshipId: string): string {
  const chart = element('c:chart', { 'xmlns:c': CHART_NS, 'xmlns:r': R_NS, 'r:id': relationshipId })
  return element(
    'xdr:graphicFrame',
    { macro: '' },
    element('xdr:nvGraphicFramePr', {}, `${nameXml(id, 'Chart')}<xdr:cNvGraphicFramePr/>`) +
      element('xdr:xfrm', {}, NO_FRAME) +
      element('a:graphic', {}, element('a:graphicData', { uri: CHART_NS }, chart)),
  )
}

/**
 * `relationshipId` must belong to the drawing part, as ids are looked up there. The empty
 * `a:fillRect` has no insets, so the picture fills its whole frame.
 */
export function pictureXml(id: number, relationshipId: string): string {
  const blip = element('a:blip', { 'xmlns:r': R_NS, 'r:embed': relationshipId })
  return element(
    'xdr:pic',
    {},
    element('xdr:nvPicPr', {}, `${nameXml(id, 'Picture')}<xdr:cNvPicPr><a:picLocks noChangeAspect="1"/></xdr:cNvPicPr>`) +
      element('xdr:blipFill', {}, `${blip}<a:stretch><a:fillRect/></a:stretch>`) +
      element('xdr:spPr', {}, geometryXml('rect')),
  )
}

export function shapeXml(id: number, { shapeType, fillColor, text, isTextBox }: NewShape): string {
  // Without a colour the shape is expressly unfilled, so the cells show through.
  const fill = fillColor === undefined ? '<a:noFill/>' : colorXml(fillColor)
  // Only text boxes get a grey outline. They also get a text body when `text` is missing: the
  // empty string splits into one empty line and so gives one empty paragraph.
  const line = isTextBox ? element('a:ln', { w: TEXT_BOX_LINE }, colorXml('#808080')) : ''
  return element(
    'xdr:sp',
    { macro: '', textlink: '' },
    element('xdr:nvSpPr', {}, nameXml(id, isTextBox ? 'TextBox' : 'Shape') + element('xdr:cNvSpPr', { txBox: isTextBox ? 1 : undefined })) +
      element('xdr:spPr', {}, geometryXml(shapeType) + fill + line) +
      (text === undefined && !isTextBox ? '' : textXml(text ?? '')),
  )
}

/**
 * With id 2 and kind `Chart` the name is `Chart 2`, so names are as distinct as the ids.
 */
function nameXml(id: number, kind: string): string {
  return element('xdr:cNvPr', { id, name: `${kind} ${id}` })
}

function geometryXml(preset: string): string {
  return element('a:xfrm', {}, NO_FRAME) + element('a:prstGeom', { prst: preset }, '<a:avLst/>')
}

/**
 * Drops the first character unchecked, so the colour has to come as `#` and six hex digits:
 * `#4472c4` becomes `4472C4`.
 */
function colorXml(color: string): string {
  return element('a:solidFill', {}, element('a:srgbClr', { val: color.slice(1).toUpperCase() }))
}

/** Each line is a paragraph: a line feed inside of one would show as a blank. */
function textXml(text: string): string {
  // `\r\n` counts as one break: `a\r\nb` gives two paragraphs, not three with an empty one
  // between.
  const paragraphs = text.split(/\r\n?|\n/).map(line => `<a:p><a:r><a:rPr sz="1100"/><a:t>${escapeXmlText(line)}</a:t></a:r></a:p>`)
  return element('xdr:txBody', {}, `<a:bodyPr wrap="square" rtlCol="0"/><a:lstStyle/>${paragraphs.join('')}`)
}
