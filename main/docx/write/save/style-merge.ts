// The house style merged into a style that a document has, and into its defaults.

import { editChild, intAttr, setAttrs } from '../../../office-graphics/markup'
import { toggleXml } from '../../markup/on-off'
import { valued } from '../../markup/valued-elements'
import type { ListReference } from '../../model'
import { PARAGRAPH_TOGGLES, type ParagraphToggle } from '../paragraph/edit-properties'
import { PPR_CHILD_ORDER, listReferenceXml, rounded, writtenAlign } from '../paragraph/paragraph-format'
import { RPR_CHILD_ORDER } from '../paragraph/run-properties'
import { capsXml } from '../paragraph/whole-format'

/** What is set in a style; all else of it stays. Lengths are twips, and false switches off what the style is based on. */
export interface StyleMerge {
  /** Fonts, sizes and spacing also go into the defaults of the document. */
  docDefaults?: boolean
  /**
   * An empty string or 0 counts as not set here, while false is a setting of its own.
   */
  rPr?: {
    font?: string
    sizeHalfPoints?: number
    bold?: boolean
    italic?: boolean
    strike?: boolean
    underline?: boolean
    /** Six hexadecimal digits, or "auto". */
    color?: string
    caps?: 'all' | 'small' | 'none'
  }
  pPr?: Partial<Record<ParagraphToggle, boolean>> & {
    list?: ListReference
    align?: string
    spaceBeforeTwips?: number
    spaceAfterTwips?: number
    lineTwips?: number
    /** "auto" when absent. */
    lineRule?: string
    /** Negative for a hanging indent. */
    firstLineIndentTwips?: number
    leftIndentTwips?: number
    rightIndentTwips?: number
  }
}

type RunMerge = NonNullable<StyleMerge['rPr']>
type ParagraphMerge = NonNullable<StyleMerge['pPr']>

/**
 * Bold and italic have a second element for complex scripts, which is switched along with the
 * first; strike has none.
 */
const RUN_TOGGLES = { bold: ['w:b', 'w:bCs'], italic: ['w:i', 'w:iCs'], strike: ['w:strike'] } as const

/** Children of the part's root, as far as a save adds any. */
export const STYLES_ORDER = ['w:docDefaults', 'w:latentStyles', 'w:style']
const DOC_DEFAULTS_ORDER = ['w:rPrDefault', 'w:pPrDefault']
/**
 * The schema fixes the order of a style's children, so a new w:pPr has to go before w:rPr and
 * w:tblPr, wherever the style ends.
 */
const STYLE_ORDER = [
  'name',
  'aliases',
  'basedOn',
  'next',
  'link',
  'autoRedefine',
  'hidden',
  'uiPriority',
  'semiHidden',
  'unhideWhenUsed',
  'qFormat',
  'locked',
  'personal',
  'personalCompose',
  'personalReply',
  'rsid',
  'pPr',
  'rPr',
  'tblPr',
  'trPr',
  'tcPr',
  'tblStylePr',
].map(name => `w:${name}`)

/**
 * A half that sets nothing is skipped, so the style gets no empty w:pPr or w:rPr from it.
 */
export function mergeStyleXml(style: string, { rPr, pPr }: StyleMerge): string {
  let xml = style
  if (countsParagraph(pPr)) xml = editChild(xml, STYLE_ORDER, 'w:pPr', old => mergePPrXml(old, pPr))
  if (countsRun(rPr)) xml = editChild(xml, STYLE_ORDER, 'w:rPr', old => mergeRPrXml(old, rPr))
  return xml
}

/** Alignment and indents never become defaults: tables and lists would take them too. */
export function mergeDocDefaultsXml(stylesXml: string, { rPr, pPr = {} }: StyleMerge): string {
  const { spaceBeforeTwips, spaceAfterTwips, lineTwips, lineRule } = pPr
  const spacing = { spaceBeforeTwips, spaceAfterTwips, lineTwips, lineRule }
  // A merge with nothing but alignment or indents ends here, before an empty w:docDefaults could
  // be added.
  if (!countsRun(rPr) && !countsParagraph(spacing)) return stylesXml
  // Goes down two levels: the wrapper, such as w:rPrDefault, is made when absent, and the child is
  // then edited inside it.
  const editDefault = (defaults: string, name: string, child: string, order: string[], edit: (old: string | undefined) => string): string =>
    editChild(defaults, DOC_DEFAULTS_ORDER, name, old => editChild(old ?? `<${name}/>`, order, child, edit))
  return editChild(stylesXml, STYLES_ORDER, 'w:docDefaults', (defaults = '<w:docDefaults/>') => {
    let xml = defaults
    if (countsRun(rPr)) xml = editDefault(xml, 'w:rPrDefault', 'w:rPr', ['w:rPr'], old => mergeRPrXml(old, rPr))
    if (countsParagraph(spacing)) xml = editDefault(xml, 'w:pPrDefault', 'w:pPr', ['w:pPr'], old => mergePPrXml(old, spacing))
    return xml
  })
}

/**
 * False has to count, since it switches off what the style inherits. A size of 0 or an empty font
 * does not, and mergeRPrXml skips those too.
 */
function countsRun(merge: RunMerge | undefined): merge is RunMerge {
  return merge !== undefined && Object.values(merge).some(value => value !== undefined && value !== '' && value !== 0)
}

/** A line rule without a line says nothing. */
function countsParagraph(merge: ParagraphMerge | undefined): merge is ParagraphMerge {
  // Unlike in countsRun, 0 counts: a spacing or indent of 0 takes back one from the style below.
  return merge !== undefined && Object.entries(merge).some(([name, value]) => name !== 'lineRule' && value !== undefined)
}

function mergeRPrXml(rPr = '<w:rPr/>', merge: RunMerge): string {
  const { font, sizeHalfPoints, underline, color, caps } = merge
  let xml = rPr
  // Replaces the whole child. Fonts and sizes change attributes of the old tag instead, so that
  // others on it, such as w:cs, survive.
  const put = (name: string, child: string): void => {
    xml = editChild(xml, RPR_CHILD_ORDER, name, () => child)
  }
  if (font) {
    // A theme font wins over a named one in the same tag, so the theme attributes must go for the
    // new name to show.
    const fonts = { 'w:ascii': font, 'w:hAnsi': font, 'w:asciiTheme': null, 'w:hAnsiTheme': null }
    xml = editChild(xml, RPR_CHILD_ORDER, 'w:rFonts', (tag = '<w:rFonts/>') => setAttrs(tag, fonts))
  }
  if (sizeHalfPoints) {
    // Sizes are whole half-points, so 21.5 is written as 22, for complex scripts as well.
    for (const name of ['w:sz', 'w:szCs']) {
      xml = editChild(xml, RPR_CHILD_ORDER, name, (tag = `<${name}/>`) => setAttrs(tag, { 'w:val': Math.round(sizeHalfPoints) }))
    }
  }
  for (const field of ['bold', 'italic', 'strike'] as const) {
    const isOn = merge[field]
    // Undefined leaves the style's own element alone; false is written out.
    if (isOn !== undefined) for (const name of RUN_TOGGLES[field]) put(name, toggleXml(name, isOn))
  }
  if (underline !== undefined) put('w:u', valued('w:u', underline ? 'single' : 'none'))
  if (color) put('w:color', valued('w:color', color))
  if (caps) for (const [name, child] of Object.entries(capsXml(caps))) put(name, child)
  return xml
}

function mergePPrXml(pPr = '<w:pPr/>', merge: ParagraphMerge): string {
  const { align, list } = merge
  let xml = pPr
  for (const field of PARAGRAPH_TOGGLES) {
    const isOn = merge[field]
    const name = `w:${field}`
    if (isOn !== undefined) xml = editChild(xml, PPR_CHILD_ORDER, name, () => toggleXml(name, isOn))
  }
  if (list) xml = editChild(xml, PPR_CHILD_ORDER, 'w:numPr', () => listReferenceXml(list.numId, list.ilvl))
  // Both helpers return the old tag when they have nothing to set, and undefined when there was
  // none, so no empty w:spacing or w:ind appears.
  xml = editChild(xml, PPR_CHILD_ORDER, 'w:spacing', old => mergeSpacingXml(old, merge))
  xml = editChild(xml, PPR_CHILD_ORDER, 'w:ind', old => mergeIndentXml(old, merge))
  if (align) xml = editChild(xml, PPR_CHILD_ORDER, 'w:jc', (tag = '<w:jc/>') => setAttrs(tag, { 'w:val': writtenAlign(align) }))
  return xml
}

function mergeSpacingXml(old: string | undefined, merge: ParagraphMerge): string | undefined {
  const { spaceBeforeTwips: before, spaceAfterTwips: after, lineTwips: line, lineRule = 'auto' } = merge
  if (before === undefined && after === undefined && line === undefined) return old
  let tag = old ?? '<w:spacing/>'
  // Spacing in lines and automatic spacing take precedence over w:before, so they are removed even
  // when the new value is 0.
  if (before !== undefined) tag = setAttrs(tag, { 'w:before': Math.round(before), 'w:beforeLines': null, 'w:beforeAutospacing': null })
  if (after !== undefined) tag = setAttrs(tag, { 'w:after': Math.round(after), 'w:afterLines': null, 'w:afterAutospacing': null })
  // Line and rule are written together, because the rule gives the number its unit: with "auto" it
  // is 240ths of a line, so 300 means 1.25 lines.
  return line === undefined ? tag : setAttrs(tag, { 'w:line': Math.round(line), 'w:lineRule': lineRule })
}

/** A hanging indent never reaches out of the left margin: without room for it, it is left out or taken away. */
function mergeIndentXml(old: string | undefined, merge: ParagraphMerge): string | undefined {
  const indented = mergeStartIndentXml(old, merge)
  const right = rounded(merge.rightIndentTwips)
  if (right === undefined) return indented
  // w:end is another name for the right indent, and the indents in characters would override the
  // twips.
  return setAttrs(indented ?? '<w:ind/>', { 'w:right': right, 'w:end': null, 'w:rightChars': null, 'w:endChars': null })
}

function mergeStartIndentXml(old: string | undefined, merge: ParagraphMerge): string | undefined {
  const first = rounded(merge.firstLineIndentTwips)
  const left = rounded(merge.leftIndentTwips)
  // The left indent that a hanging one must fit into: the new one, else the one that the tag has
  // under either name, else 0.
  const covering = left ?? intAttr(old, 'w:left') ?? intAttr(old, 'w:start') ?? 0
  // With -360 and a stored w:start of 400 the hanging indent fits and is written; with no left
  // indent, 0 is less than 360 and it is dropped.
  const isFirstWritten = first !== undefined && (first >= 0 || covering >= -first)
  if (!isFirstWritten && left === undefined) return old
  let tag = old ?? '<w:ind/>'
  if (left !== undefined) {
    tag = setAttrs(tag, { 'w:leftChars': null, 'w:startChars': null, 'w:start': null, 'w:left': left })
    // Checks the hanging indent that the style already has: 360 does not fit into a new left
    // indent of 200, but 100 does. One in characters cannot be compared with twips, so it only
    // needs a left indent above 0.
    const hasRoom = (intAttr(tag, 'w:hanging') ?? 0) <= left && ((intAttr(tag, 'w:hangingChars') ?? 0) <= 0 || left > 0)
    if (!isFirstWritten && !hasRoom) tag = setAttrs(tag, { 'w:hanging': null, 'w:hangingChars': null })
  }
  if (!isFirstWritten) return tag
  // A tag holds either a first-line or a hanging indent, so writing one removes the other. -360
  // becomes w:hanging 360, and 0 becomes w:firstLine 0, which overrides an inherited indent.
  const written = first < 0 ? { 'w:firstLine': null, 'w:hanging': -first } : { 'w:hanging': null, 'w:firstLine': first }
  return setAttrs(tag, { ...written, 'w:firstLineChars': null, 'w:hangingChars': null })
}
