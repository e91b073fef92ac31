// Runs of text. Each starts from the properties that it was read from, so only what an edit changed is written anew.

import { editChild, element, rawAttr, setAttrs, startTagOf, type AttributeChanges } from '../../../office-graphics/markup'
import { R_NS } from '../../../office-graphics/package'
import { attrsOf, childrenOf, escapeXmlText, serializeXNode, thousandthsOf } from '../../../office-graphics/xml'
import type { TextRun } from '../../model'
import { newGuid } from '../guid'
import { recolored, solidFill, srgbClrXml } from '../shapes/colors'
import { FILL_TAGS } from '../shapes/shape-parts'

/** A run has one of them. */
export const RUN_KINDS = [FILL_TAGS]
/**
 * The sequence that the schema wants for the children of run properties. runPropertiesXml may edit
 * them in any order, as editChild finds the place by this list.
 */
export const RUN_ORDER = [
  'a:ln',
  ...FILL_TAGS,
  'a:effectLst',
  'a:effectDag',
  'a:highlight',
  'a:uLnTx',
  'a:uLn',
  'a:uFillTx',
  'a:uFill',
  'a:latin',
  'a:ea',
  'a:cs',
  'a:sym',
  'a:hlinkClick',
  'a:hlinkMouseOver',
  'a:rtl',
  'a:extLst',
]

/**
 * Just the lone "\n" is a break of its own. A text such as "a\n" is split in generateRunXml
 * instead.
 */
export function isSoftBreakRun({ text, field }: TextRun): boolean {
  return text === '\n' && field === undefined
}

/** Line breaks inside of a text become elements of their own. */
export function generateRunXml(run: TextRun): string {
  // A break gets the properties that it was read with, without the changes that runPropertiesXml
  // would make. A new break stays bare.
  if (isSoftBreakRun(run)) return element('a:br', {}, run.source && sourceXml(run, 'a:rPr'))
  const properties = runPropertiesXml(run)
  const content = (text: string): string => `${properties}<a:t>${escapeXmlText(text)}</a:t>`
  // The id is kept, so that a field remains the same one over many saves; a new field gets a fresh
  // one. Its text is not split at line breaks.
  if (run.field) return element('a:fld', { id: run.fieldId ?? newGuid(), type: run.field }, content(run.text))
  const lines = run.text.split('\n')
  // Empty lines give no run, so "a\n\nb" becomes a run, two breaks and a run. A text that is empty
  // as a whole has one line and still gives a run, which carries its look.
  return lines.map(line => (line === '' && lines.length > 1 ? '' : `<a:r>${content(line)}</a:r>`)).join('<a:br/>')
}

/** `name` is that of the element: the end of a paragraph has the properties of a run too. */
export function runPropertiesXml(run: TextRun, name = 'a:rPr'): string {
  const source = sourceXml(run, name)
  // The start tag of the source goes along, as some attributes depend on whether the file already
  // states them.
  let xml = setAttrs(source, attributesOf(run, startTagOf(source)))
  const edit = (child: string | readonly string[], change: (old: string | undefined) => string | undefined): void => {
    xml = editChild(xml, RUN_ORDER, child, change)
  }
  const { outline, highlight } = run
  // An outline that was read stays with all its details, such as dashes, which the record's width
  // and colour could not give back. The same holds for the highlight below.
  edit('a:ln', old => old ?? (outline && element('a:ln', { w: Math.round(outline.widthEmu) }, solidFill(outline.color))))
  edit(FILL_TAGS, old => textFillXml(run, old))
  edit('a:highlight', old => old ?? (highlight && element('a:highlight', {}, srgbClrXml(highlight))))
  for (const [slot, typeface] of typefacesOf(run)) {
    // Setting the attribute on the old element keeps the others that it has. A slot without a
    // typeface is left as it is.
    edit(slot, old => (typeface === undefined ? old : setAttrs(old ?? `<${slot}/>`, { typeface })))
  }
  // A link with the same id is kept whole, with children that the record does not tell. Otherwise
  // it is written anew, or taken away if the run has no id.
  edit('a:hlinkClick', old => (old && rawAttr(old, 'r:id') === run.hyperlinkRId ? old : hlinkXml(run)))
  return xml
}

/** An empty id is a link too: its action tells where it leads. */
function hlinkXml({ hyperlinkRId, hyperlinkAction, hyperlinkTooltip }: TextRun): string {
  if (hyperlinkRId === undefined) return ''
  return element('a:hlinkClick', { 'xmlns:r': R_NS, 'r:id': hyperlinkRId, action: hyperlinkAction, tooltip: hyperlinkTooltip })
}

/**
 * Puts the children and attributes that were read under another name, by which the look of a run
 * can become that of a paragraph's end. A new run gives an empty element.
 */
function sourceXml({ source = {} }: TextRun, name: string): string {
  return serializeXNode({ [name]: childrenOf(source), ':@': attrsOf(source) })
}

/** What the run inherits stays unsaid. */
function attributesOf(run: TextRun, tag: string): AttributeChanges {
  // A value equal to the one in the file is not written again, so the file keeps its own spelling
  // of it. A size of 10.5 is compared and written as 1050.
  const number = (name: string, value: number | undefined): number | undefined =>
    value === undefined || thousandthsOf(rawAttr(tag, name)) === Math.round(value) ? undefined : Math.round(value)
  const flag = (value: boolean | undefined, isImplicit: true | undefined): number | undefined =>
    value === undefined || isImplicit ? undefined : Number(value)
  // Switching off has to be said if the tag states a line: u="sng" turns into "none". If the tag
  // says nothing and nothing was switched off expressly, the attribute stays out.
  const line = (name: string, style: string | false | undefined, isOff: boolean | undefined, off: string): string | undefined =>
    style || (isOff || rawAttr(tag, name) !== undefined ? off : undefined)
  // A baseline of zero is written just where the tag has one, to undo a raised or lowered text; 30
  // becomes 30000.
  return {
    sz: run.fontSizeImplicit ? undefined : number('sz', run.fontSize && run.fontSize * 100),
    b: flag(run.bold, run.boldImplicit),
    i: flag(run.italic, run.italicImplicit),
    u: run.underlineImplicit ? undefined : line('u', run.underline && (run.underlineStyle ?? 'sng'), run.underlineExplicitNone, 'none'),
    strike: line('strike', run.strike && (run.strikeStyle ?? 'sngStrike'), run.strikeExplicitNone, 'noStrike'),
    kern: number('kern', run.kern && run.kern * 100),
    cap: run.capExplicit,
    spc: number('spc', run.letterSpacing && run.letterSpacing * 100),
    baseline: number('baseline', run.baseline ? run.baseline * 1000 : rawAttr(tag, 'baseline') === undefined ? undefined : 0),
  }
}

function textFillXml({ color, colorNodeXml, colorInherited, colorFollowsTheme }: TextRun, old: string | undefined): string | undefined {
  // A fill that was read goes before the colour node, which serves runs without a fill of their
  // own.
  if (colorNodeXml) return old ?? element('a:solidFill', {}, colorNodeXml)
  if (!color || colorInherited || colorFollowsTheme) return old
  return recolored(old, color)
}

/** A family that was chosen for the run stands for all scripts. */
function typefacesOf({ latinFont, eaFont, csFont, fontImplicit, fontFamily }: TextRun): [slot: string, typeface: string | undefined][] {
  // A font for Latin or East Asian text rules this out, and so does an inherited family. Then each
  // slot goes by its own font.
  const isChosen = !latinFont && !eaFont && !fontImplicit && fontFamily
  const [latin, ea, cs] = isChosen ? [fontFamily, fontFamily, fontFamily] : [latinFont, eaFont, csFont]
  return [
    ['a:latin', latin],
    ['a:ea', ea],
    ['a:cs', cs],
  ]
}
