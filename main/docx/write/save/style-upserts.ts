// Styles that a save adds to the styles part. They replace the one of their id, or are merged into it.

import { W_NS, XML_DECLARATION } from '../../../office-graphics/package'
import { addChildren, element, filledElement, findElements, rawAttr, readAttr, readRoot, startTagOf } from '../../../office-graphics/markup'
import { isOnAttr } from '../../markup/on-off'
import { plainFormatXml, valued } from '../../markup/valued-elements'
import { writtenAlign } from '../paragraph/paragraph-format'
import { STYLES_ORDER, mergeDocDefaultsXml, mergeStyleXml, type StyleMerge } from './style-merge'

export interface StyleUpsert {
  styleId: string
  name: string
  /** "paragraph", "character" or another type of the file. */
  type: string
  basedOn?: string
  rPr?: {
    font?: string
    bold?: boolean
    italic?: boolean
    strike?: boolean
    underline?: boolean
    color?: string
    sizeHalfPoints?: number
  }
  pPr?: { spaceBeforeTwips?: number; spaceAfterTwips?: number; lineSpacing?: number; align?: string }
  /** Merges into the style of this id, which may be a new one, instead of replacing it. */
  kestroMerge?: StyleMerge
}

export const NEW_STYLES_XML = `${XML_DECLARATION}\r\n${element('w:styles', { 'xmlns:w': W_NS })}`

export function applyStyleUpserts(stylesXml: string, upserts: readonly StyleUpsert[]): string {
  return upserts.reduce((xml, upsert) => {
    if (upsert.kestroMerge) return applyKestroStyleUpsert(xml, upsert, upsert.kestroMerge)
    return putStyle(xml, upsert.styleId, old => buildStyleXml(upsert, old && rawAttr(startTagOf(old), 'w:default')))
  }, stylesXml)
}

/** Parts with prefixes of their own stay as they are. */
function applyKestroStyleUpsert(stylesXml: string, upsert: StyleUpsert, merge: StyleMerge): string {
  if (readRoot(stylesXml)?.name !== 'w:styles') return stylesXml
  const xml = merge.docDefaults ? mergeDocDefaultsXml(stylesXml, merge) : stylesXml
  return putStyle(xml, upsert.styleId, old => mergeStyleXml(old ?? newStyleXml(xml, upsert), merge))
}

function putStyle(xml: string, styleId: string, edit: (old: string | undefined) => string): string {
  const old = findElements(xml, 'w:style').find(({ from, contentFrom }) => readAttr(xml.slice(from, contentFrom), 'w:styleId') === styleId)
  if (!old) return addChildren(xml, STYLES_ORDER, 'w:style', edit(undefined))
  return xml.slice(0, old.from) + edit(xml.slice(old.from, old.to)) + xml.slice(old.to)
}

/** The first paragraph style of a part without a default becomes the default. */
function newStyleXml(stylesXml: string, { styleId, name }: StyleUpsert): string {
  const hasDefault = findElements(stylesXml, 'w:style').some(({ from, contentFrom }) => {
    const tag = stylesXml.slice(from, contentFrom)
    return rawAttr(tag, 'w:type') === 'paragraph' && isOnAttr(tag, 'w:default')
  })
  const attributes = { 'w:type': 'paragraph', 'w:default': hasDefault ? undefined : '1', 'w:styleId': styleId }
  return element('w:style', attributes, `${valued('w:name', name)}<w:qFormat/>`)
}

/** The default style of its type stays that: text without a style would have none. */
function buildStyleXml({ styleId, name, type, basedOn, pPr = {}, rPr = {} }: StyleUpsert, defaultMark: string | undefined): string {
  const { spaceBeforeTwips, spaceAfterTwips, lineSpacing, align } = pPr
  const hasSpacing = [spaceBeforeTwips, spaceAfterTwips, lineSpacing].some(value => value !== undefined)
  const spacing = {
    'w:before': spaceBeforeTwips,
    'w:after': spaceAfterTwips,
    'w:line': lineSpacing === undefined ? undefined : Math.round(lineSpacing * 240),
    'w:lineRule': lineSpacing === undefined ? undefined : 'auto',
  }
  const { font } = rPr
  const fonts = font ? element('w:rFonts', { 'w:ascii': font, 'w:hAnsi': font, 'w:eastAsia': font }) : ''
  const paragraphProperties = (hasSpacing ? element('w:spacing', spacing) : '') + (align ? valued('w:jc', writtenAlign(align)) : '')
  return element(
    'w:style',
    { 'w:type': type, 'w:default': defaultMark, 'w:styleId': styleId, 'w:customStyle': '1' },
    valued('w:name', name) +
      (basedOn ? valued('w:basedOn', basedOn) : '') +
      '<w:qFormat/>' +
      filledElement('w:pPr', paragraphProperties) +
      filledElement('w:rPr', fonts + plainFormatXml(rPr)),
  )
}
