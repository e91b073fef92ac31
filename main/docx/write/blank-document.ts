// The blank document in the house style, from which every converted document starts.

import type { DocumentDefaults } from '../../../common/service-input'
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

const DECLARATION = `${XML_DECLARATION}\r\n`
const FONT = 'Calibri'
const SIZE_HALF_POINTS = 22
/**
 * Under the rule `auto` this counts 240ths of a line, so 276 means 1.15 lines. It is a length in
 * twips only under the other rules.
 */
const LINE_TWIPS = 276
const SPACE_AFTER_TWIPS = 120
/**
 * One inch, used for each side the caller leaves out.
 */
const MARGIN_TWIPS = 1440
/** A4. */
const PAGE = element('w:pgSz', { 'w:w': 11906, 'w:h': 16838 })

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
const TITLE = { sizeHalfPoints: 36, before: 0, after: 240 }
const TOC_LEVELS = 9
/**
 * The schema wants `w:basedOn` and `w:next` right after the name and before `w:qFormat`, so this
 * goes first in the content of a style.
 */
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

/**
 * Kept apart from the lists above, because only documents with a title get a settings part.
 */
const SETTINGS = { kind: 'settings', target: 'settings.xml' }
const SETTINGS_TYPE = { 'word/settings.xml': `${TYPE}.settings+xml` }
/** As the editor lays pages out. Without it, other programs take the document for an old one, and end its pages elsewhere. */
const COMPATIBILITY_MODE = 15

/**
 * What `look` does not say is the house style. Documents that people write begin with a title, which has a style of its own, and say how they
 * are laid out.
 */
export async function buildBlankDocx(look: DocumentDefaults = {}, { hasTitle = false } = {}): Promise<Uint8Array> {
  const zip = new ZipArchive()
  // A part must be in the package, have a content type and be the target of a relationship. The
  // last two are chosen together here, and the part itself is added below under the same
  // condition; changing one means changing all three.
  const [types, related] = hasTitle ? [{ ...CONTENT_TYPES, ...SETTINGS_TYPE }, [...RELATED, SETTINGS]] : [CONTENT_TYPES, RELATED]
  zip.set(CONTENT_TYPES_PATH, DECLARATION + contentTypesXml(types))
  zip.set('_rels/.rels', DECLARATION + relationshipsXml([{ kind: 'officeDocument', target: 'word/document.xml' }]))
  zip.set('word/_rels/document.xml.rels', DECLARATION + relationshipsXml(related))
  zip.set('word/styles.xml', stylesXml(look, hasTitle ? [titleStyle(look)] : []))
  // Goes in as it is, without `DECLARATION` in front, unlike the parts built here.
  zip.set('word/numbering.xml', BLANK_NUMBERING_XML)
  if (hasTitle) zip.set('word/settings.xml', settingsXml())
  zip.set('word/document.xml', documentXml(look))
  return zip.write()
}

function settingsXml(): string {
  const mode = { 'w:name': 'compatibilityMode', 'w:uri': 'http://schemas.microsoft.com/office/word', 'w:val': COMPATIBILITY_MODE }
  // The lines of an address, each ended by a break, are not stretched to the width of the page.
  const compatibility = element('w:doNotExpandShiftReturn', {}) + element('w:compatSetting', mode)
  // Within `w:compat` the schema puts the plain switches before `w:compatSetting`, so the order of
  // the two matters.
  return DECLARATION + element('w:settings', { 'xmlns:w': W_NS }, element('w:compat', {}, compatibility))
}

function documentXml({ margins = {} }: DocumentDefaults): string {
  const namespaces = {
    'xmlns:w': W_NS,
    'xmlns:r': R_NS,
    'xmlns:wp': WP_NS,
    'xmlns:a': A_NS,
    'xmlns:pic': PIC_NS,
    'xmlns:m': MATH_NS,
  }
  // Each side falls back by itself: `{ left: 1701 }` leaves the other three at 1440.
  const { top = MARGIN_TWIPS, right = MARGIN_TWIPS, bottom = MARGIN_TWIPS, left = MARGIN_TWIPS } = margins
  const marginsXml = element('w:pgMar', {
    'w:top': top,
    'w:right': right,
    'w:bottom': bottom,
    'w:left': left,
    'w:header': 708,
    'w:footer': 708,
    'w:gutter': 0,
  })
  // The section properties must be the last child of the body. The empty paragraph gives the user
  // a place to type.
  return DECLARATION + element('w:document', namespaces, element('w:body', {}, `<w:p/>${element('w:sectPr', {}, PAGE + marginsXml)}`))
}

/** The Normal style says how texts stand; all else comes from the defaults. */
function stylesXml(look: DocumentDefaults, more: readonly string[]): string {
  const { font = FONT, sizeHalfPoints = SIZE_HALF_POINTS } = look
  const fonts = element('w:rFonts', { 'w:ascii': font, 'w:hAnsi': font, 'w:cs': font })
  // Font, size and spacing go into the document defaults, which reach every style. Indents and
  // alignment go into Normal, so styles based on Normal inherit them and must undo what does not
  // suit them.
  const defaults =
    element('w:rPrDefault', {}, element('w:rPr', {}, fonts + sizeXml(sizeHalfPoints))) +
    element('w:pPrDefault', {}, element('w:pPr', {}, spacingXml(look)))
  const link = element('w:rPr', {}, valued('w:color', '0563C1') + valued('w:u', 'single'))
  // `w:ind` is inherited attribute by attribute. The 720 replaces only the left edge, so a first
  // line indent set in Normal would still apply without the explicit 0.
  const listParagraph = element('w:pPr', {}, `${element('w:ind', { 'w:left': 720, ...besideText(look) })}<w:contextualSpacing/>`)
  const styles = [
    element(
      'w:style',
      { 'w:type': 'paragraph', 'w:default': '1', 'w:styleId': 'Normal' },
      `${valued('w:name', 'Normal')}<w:qFormat/>${placeXml(look)}`,
    ),
    ...HEADINGS.map((_, index) => headingStyle(index + 1, look)),
    styleXml('ListParagraph', 'List Paragraph', valued('w:basedOn', 'Normal') + listParagraph),
    element('w:style', { 'w:type': 'character', 'w:styleId': 'Hyperlink' }, valued('w:name', 'Hyperlink') + link),
    ...Array.from({ length: TOC_LEVELS }, (_, index) => tocStyle(index + 1, look)),
    ...more,
  ]
  return DECLARATION + element('w:styles', { 'xmlns:w': W_NS }, element('w:docDefaults', {}, defaults) + styles.join(''))
}

function spacingXml(look: DocumentDefaults): string {
  const { lineTwips = LINE_TWIPS, lineRule = 'auto', spaceBeforeTwips = 0, spaceAfterTwips = SPACE_AFTER_TWIPS } = look
  // A space before of 0 is left out, being the default anyway. The space after is written even
  // when it is 0.
  return element('w:spacing', {
    'w:before': spaceBeforeTwips || undefined,
    'w:after': spaceAfterTwips,
    'w:line': lineTwips,
    'w:lineRule': lineRule,
  })
}

function placeXml({ leftIndentTwips = 0, firstLineIndentTwips = 0, align }: DocumentDefaults): string {
  // `w:firstLine` and `w:hanging` exclude each other, and neither takes the sign: 709 gives
  // `w:firstLine="709"`, -720 gives `w:hanging="720"`, and 0 gives neither.
  const indent = {
    'w:left': leftIndentTwips || undefined,
    'w:firstLine': firstLineIndentTwips > 0 ? firstLineIndentTwips : undefined,
    'w:hanging': firstLineIndentTwips < 0 ? -firstLineIndentTwips : undefined,
  }
  const properties = indentXml(indent) + (align ? valued('w:jc', align) : '')
  // Without indents and alignment this is the empty string, so Normal gets no empty `w:pPr`.
  return properties && element('w:pPr', {}, properties)
}

/** Nothing when no side is named. */
function indentXml(sides: Record<string, number | undefined>): string {
  // An explicit 0 counts as named. Styles rely on that to cancel an inherited indent.
  return Object.values(sides).some(twips => twips !== undefined) ? element('w:ind', sides) : ''
}

/** Headings, lists and tables of contents have a left edge of their own: the first line of a text is moved in, theirs is not. */
function besideText({ firstLineIndentTwips = 0 }: DocumentDefaults): { 'w:firstLine'?: number } {
  // The test is for 0 and not for a positive number, because a hanging indent is inherited too and
  // has to be cancelled as well.
  return firstLineIndentTwips === 0 ? {} : { 'w:firstLine': 0 }
}

function headingStyle(level: number, look: DocumentDefaults): string {
  // Levels count from 1 and must not exceed the length of `HEADINGS`. `w:outlineLvl` counts from
  // 0, so Heading 1 is written with 0.
  const { sizeHalfPoints, before } = HEADINGS[level - 1]!
  const place = headingPlace({ before, after: HEADING_SPACE_AFTER }, look) + valued('w:outlineLvl', level - 1)
  return largeStyle(`Heading${level}`, `heading ${level}`, place, sizeHalfPoints)
}

function titleStyle(look: DocumentDefaults): string {
  // The centring comes after the spacing and indents, as the schema orders them, and overrides an
  // alignment inherited from Normal. There is no outline level, so the title is not counted among
  // the headings.
  return largeStyle('Title', 'Title', headingPlace(TITLE, look) + valued('w:jc', 'center'), TITLE.sizeHalfPoints)
}

function largeStyle(styleId: string, name: string, place: string, sizeHalfPoints: number): string {
  // `w:keepNext` keeps the heading on the page of the text that follows. It has to come before the
  // spacing in `place`.
  const looks = element('w:pPr', {}, `<w:keepNext/>${place}`) + element('w:rPr', {}, `<w:b/><w:bCs/>${sizeXml(sizeHalfPoints)}`)
  return styleXml(styleId, name, `${FOLLOWED_BY_NORMAL}<w:qFormat/>${looks}`)
}

function headingPlace({ before, after }: { before: number; after: number }, look: DocumentDefaults): string {
  const { lineRule, leftIndentTwips = 0 } = look
  // Lines of a fixed height, made for the text, would cut off the larger letters.
  const line = lineRule === 'exact' ? { 'w:line': LINE_TWIPS, 'w:lineRule': 'auto' } : {}
  // Zeros are written only against something inherited. With a left indent of 100 and a first line
  // of 709 both become 0; with neither, the object is empty and no `w:ind` appears. Spreading the
  // number 0 adds nothing.
  const indent = { ...(leftIndentTwips && { 'w:left': 0 }), ...besideText(look) }
  return element('w:spacing', { 'w:before': before, 'w:after': after, ...line }) + indentXml(indent)
}

function tocStyle(level: number, look: DocumentDefaults): string {
  // Each level moves in by 220 twips, so level 3 begins at 440. Level 1 would be 0, which is
  // written only when Normal has a left indent to cancel.
  const left = 220 * (level - 1)
  const indent = { ...((left > 0 || look.leftIndentTwips) && { 'w:left': left }), ...besideText(look) }
  const properties = element('w:pPr', {}, element('w:spacing', { 'w:after': 100 }) + indentXml(indent))
  return styleXml(`TOC${level}`, `toc ${level}`, FOLLOWED_BY_NORMAL + properties)
}

/**
 * For paragraph styles that are not the default one; Normal needs `w:default` and is built by
 * hand. The name has to be the first child, so `content` must begin with what follows it.
 */
function styleXml(styleId: string, name: string, content: string): string {
  return element('w:style', { 'w:type': 'paragraph', 'w:styleId': styleId }, valued('w:name', name) + content)
}
