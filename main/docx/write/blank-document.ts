// The blank document in the house style, from which every converted document starts.

import { ZipArchive } from '../../files/zip'
import {
  A_NS,
  CONTENT_TYPES_PATH,
  MATH_NS,
  PIC_NS,
  R_NS,
  WP_NS,
  W_NS,
  XML_DECLARATION,
  contentTypesXml,
  relationshipsXml,
} from '../../office-graphics/package'
import { element } from '../../office-graphics/markup'
import { sizeXml, valued } from '../markup/valued-elements'
import { BLANK_NUMBERING_XML } from './numbering'

/** Spacing of every paragraph that says nothing else. The line height is always 1.15. */
export interface BlankSpacing {
  spaceBeforeTwips?: number
  spaceAfterTwips?: number
  lineRule?: string
}

const DECLARATION = `${XML_DECLARATION}\r\n`
const FONT = 'Calibri'
const SIZE_HALF_POINTS = 22
const LINE_TWIPS = 276
const SPACE_AFTER_TWIPS = 120
/** A4. */
const PAGE = element('w:pgSz', { 'w:w': 11906, 'w:h': 16838 })
const MARGINS = element('w:pgMar', {
  'w:top': 1440,
  'w:right': 1440,
  'w:bottom': 1440,
  'w:left': 1440,
  'w:header': 708,
  'w:footer': 708,
  'w:gutter': 0,
})

/** By level; lengths are twips. */
const HEADINGS = [
  { sizeHalfPoints: 32, before: 240 },
  { sizeHalfPoints: 28, before: 240 },
  { sizeHalfPoints: 26, before: 160 },
  { sizeHalfPoints: 24, before: 160 },
  { sizeHalfPoints: 22, before: 160 },
  { sizeHalfPoints: 22, before: 160 },
]
const HEADING_SPACE_AFTER = 120
const TOC_LEVELS = 9
const FOLLOWED_BY_NORMAL = valued('w:basedOn', 'Normal') + valued('w:next', 'Normal')

const TYPE = 'application/vnd.openxmlformats-officedocument.wordprocessingml'
const CONTENT_TYPES = {
  'word/document.xml': `${TYPE}.document.main+xml`,
  'word/styles.xml': `${TYPE}.styles+xml`,
  'word/numbering.xml': `${TYPE}.numbering+xml`,
}
const RELATED = [
  { kind: 'styles', target: 'styles.xml' },
  { kind: 'numbering', target: 'numbering.xml' },
]

export async function buildBlankDocx(spacing: BlankSpacing = {}): Promise<Uint8Array> {
  const zip = new ZipArchive()
  zip.set(CONTENT_TYPES_PATH, DECLARATION + contentTypesXml(CONTENT_TYPES))
  zip.set('_rels/.rels', DECLARATION + relationshipsXml([{ kind: 'officeDocument', target: 'word/document.xml' }]))
  zip.set('word/_rels/document.xml.rels', DECLARATION + relationshipsXml(RELATED))
  zip.set('word/styles.xml', stylesXml(spacing))
  zip.set('word/numbering.xml', BLANK_NUMBERING_XML)
  zip.set('word/document.xml', documentXml())
  return zip.write()
}

function documentXml(): string {
  const namespaces = {
    'xmlns:w': W_NS,
    'xmlns:r': R_NS,
    'xmlns:wp': WP_NS,
    'xmlns:a': A_NS,
    'xmlns:pic': PIC_NS,
    'xmlns:m': MATH_NS,
  }
  return DECLARATION + element('w:document', namespaces, element('w:body', {}, `<w:p/>${element('w:sectPr', {}, PAGE + MARGINS)}`))
}

/** The Normal style says nothing of its own: all of it comes from the defaults. */
function stylesXml(spacing: BlankSpacing): string {
  const fonts = element('w:rFonts', { 'w:ascii': FONT, 'w:hAnsi': FONT, 'w:cs': FONT })
  const defaults =
    element('w:rPrDefault', {}, element('w:rPr', {}, fonts + sizeXml(SIZE_HALF_POINTS))) +
    element('w:pPrDefault', {}, element('w:pPr', {}, blankSpacingXml(spacing)))
  const link = element('w:rPr', {}, valued('w:color', '0563C1') + valued('w:u', 'single'))
  const listParagraph = element('w:pPr', {}, `${element('w:ind', { 'w:left': 720 })}<w:contextualSpacing/>`)
  const styles = [
    element('w:style', { 'w:type': 'paragraph', 'w:default': '1', 'w:styleId': 'Normal' }, `${valued('w:name', 'Normal')}<w:qFormat/>`),
    ...HEADINGS.map((_, index) => headingStyle(index + 1)),
    styleXml('ListParagraph', 'List Paragraph', valued('w:basedOn', 'Normal') + listParagraph),
    element('w:style', { 'w:type': 'character', 'w:styleId': 'Hyperlink' }, valued('w:name', 'Hyperlink') + link),
    ...Array.from({ length: TOC_LEVELS }, (_, index) => tocStyle(index + 1)),
  ]
  return DECLARATION + element('w:styles', { 'xmlns:w': W_NS }, element('w:docDefaults', {}, defaults) + styles.join(''))
}

function blankSpacingXml({ spaceBeforeTwips = 0, spaceAfterTwips = SPACE_AFTER_TWIPS, lineRule = 'auto' }: BlankSpacing): string {
  return element('w:spacing', {
    'w:before': spaceBeforeTwips > 0 ? Math.round(spaceBeforeTwips) : undefined,
    'w:after': Math.round(spaceAfterTwips),
    'w:line': LINE_TWIPS,
    'w:lineRule': lineRule,
  })
}

function headingStyle(level: number): string {
  const { sizeHalfPoints, before } = HEADINGS[level - 1]!
  const spacing = element('w:spacing', { 'w:before': before, 'w:after': HEADING_SPACE_AFTER })
  return styleXml(
    `Heading${level}`,
    `heading ${level}`,
    `${FOLLOWED_BY_NORMAL}<w:qFormat/>` +
      element('w:pPr', {}, `<w:keepNext/>${spacing}${valued('w:outlineLvl', level - 1)}`) +
      element('w:rPr', {}, `<w:b/>${sizeXml(sizeHalfPoints)}`),
  )
}

function tocStyle(level: number): string {
  const indent = level > 1 ? element('w:ind', { 'w:left': 220 * (level - 1) }) : ''
  const properties = element('w:pPr', {}, element('w:spacing', { 'w:after': 100 }) + indent)
  return styleXml(`TOC${level}`, `toc ${level}`, FOLLOWED_BY_NORMAL + properties)
}

function styleXml(styleId: string, name: string, content: string): string {
  return element('w:style', { 'w:type': 'paragraph', 'w:styleId': styleId }, valued('w:name', name) + content)
}
