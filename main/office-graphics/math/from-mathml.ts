// MathML to office math, for formulas that were typeset from LaTeX.

import { attrsOf, childrenOf, escapeXmlAttr, escapeXmlText, nameOf, textOf, xmlParser, type XNode } from '../xml'
import { accentCommands, naryCommands } from './latex-commands'

/**
 * Maps the name of a MathML element to the function that writes its office math. An identifier of
 * one character, surrogate pairs included, stays a plain run, while a longer one such as `sin`
 * gets the upright style. In `mroot` the base comes first and the degree second, but `m:deg` has
 * to be written before `m:e`, so the two are read by position and then swapped.
 */
const CONVERTERS = new Map<string, (node: XNode) => string>([
  ['mi', node => runXml(textOf(node), /^.$/su.test(textOf(node)) ? '' : '<m:sty m:val="p"/>')],
  ['mn', node => runXml(textOf(node))],
  ['mo', node => runXml(textOf(node))],
  ['mtext', node => runXml(textOf(node), '<m:nor/>')],
  ['mspace', () => ''],
  ['mphantom', node => element('phant', '', { e: contentOf(node) })],
  ['mfrac', fractionXml],
  ['msup', node => element('sSup', '', slots(node, 'e', 'sup'))],
  ['msub', node => element('sSub', '', slots(node, 'e', 'sub'))],
  ['msubsup', node => element('sSubSup', '', slots(node, 'e', 'sub', 'sup'))],
  ['msqrt', node => element('rad', '<m:degHide m:val="1"/>', { deg: '', e: contentOf(node) })],
  ['mroot', node => element('rad', '', { deg: slots(node, 'e', 'deg').deg!, e: slots(node, 'e').e! })],
  ['mover', overXml],
  ['munder', underXml],
  ['munderover', node => limit('limUpp', limit('limLow', partOf(node, 0), partOf(node, 1)), partOf(node, 2))],
  ['mtable', matrixXml],
  ['menclose', encloseXml],
])

/**
 * The whole `notation` value has to match a key; anything else ends in a border box in
 * `encloseXml`.
 */
const LINES = new Map([
  ['top', 'top'],
  ['bottom', 'bot'],
])
const BRACES = ['\u23DE', '\u23DF']
/** Accents of their own width stand for the combining ones. */
const ACCENTS = new Map([
  ['ˆ', '\u0302'],
  ['^', '\u0302'],
  ['¯', '\u0304'],
  ['‾', '\u0304'],
  ['→', '\u20D7'],
  ['˙', '\u0307'],
  ['¨', '\u0308'],
  ['˜', '\u0303'],
  ['~', '\u0303'],
  ['ˇ', '\u030C'],
  ['˘', '\u0306'],
])
/** Marks without a form, such as the one between a function and what it is applied to. */
const UNSEEN = /[\u2061-\u2064\u200B]/g

/** Takes a whole `math` element; elements that are not known give what they hold. */
export function mathMLToOmml(mathml: string): string {
  // The parser gives a list of nodes. `math` itself has no converter, so `nodeXml` goes straight
  // on to what it holds.
  return `<m:oMath>${xmlParser.parse(mathml).map(nodeXml).join('')}</m:oMath>`
}

/**
 * An element without a converter, such as `mrow`, dissolves into its content, so grouping leaves
 * no trace of its own in the result.
 */
function nodeXml(node: XNode): string {
  const convert = CONVERTERS.get(nameOf(node) ?? '')
  return convert ? convert(node) : contentOf(node)
}

/** A sum or an integral takes the element behind it along: its sign is as high as that. */
function contentOf(node: XNode): string {
  // Nodes without a name are dropped first; otherwise one at either end would hide the fences from
  // the check below.
  const children = childrenOf(node).filter(child => nameOf(child) !== undefined)
  const [first, last] = [children[0], children.at(-1)]
  // One child alone would count as both first and last, hence the check on length. For
  // `\begin{cases}` the closing fence is empty, which gives an empty `endChr`; together with `{`
  // that lets `ommlToLatex` find `cases` again.
  if (children.length > 1 && isStretchy(first!) && isStretchy(last!)) {
    const properties = valueXml('begChr', textOf(first!)) + valueXml('endChr', textOf(last!))
    return element('d', properties, { e: listXml(children.slice(1, -1)) })
  }
  return listXml(children)
}

function listXml(nodes: readonly XNode[]): string {
  let xml = ''
  for (let index = 0; index < nodes.length; index++) {
    // With `\sum_{i=0}^n i^2` the first node is the sign with its limits and the next one, `i^2`,
    // becomes its operand. A sign at the very end gets an empty operand.
    const sign = largeSignOf(nodes[index]!)
    xml += sign ? largeSignXml(sign, nodes[index + 1]) : nodeXml(nodes[index]!)
    // The operand is already written inside the sign; without this step it would appear a second
    // time behind it.
    if (sign) index++
  }
  return xml
}

interface LargeSign {
  sign: string
  sub: string
  sup: string
  isStacked: boolean
}

/**
 * Recognises a large operator that carries limits, looking through an `mrow` around a single
 * child. A sign without limits gives undefined here and stays an ordinary run.
 */
function largeSignOf(node: XNode): LargeSign | undefined {
  const name = nameOf(node)
  const children = childrenOf(node)
  if (name === 'mrow' && children.length === 1) return largeSignOf(children[0]!)
  const isOver = name === 'mover' || name === 'msup'
  if (!isOver && !['munder', 'munderover', 'msub', 'msubsup'].includes(name ?? '')) return undefined
  const sign = textOf(children[0]!)
  if (nameOf(children[0]!) !== 'mo' || !naryCommands.has(sign)) return undefined
  // `partOf` gives an empty text for a missing place, so `munder` and `msub` end up with an empty
  // `sup`.
  const [one, two] = [partOf(node, 1), partOf(node, 2)]
  // Limits stand above and below for `munder`, `munderover` and `mover`, and beside the sign for
  // `msub`, `msup` and `msubsup`.
  return { sign, sub: isOver ? '' : one, sup: isOver ? one : two, isStacked: name!.startsWith('mu') || name === 'mover' }
}

function largeSignXml({ sign, sub, sup, isStacked }: LargeSign, operand: XNode | undefined): string {
  // An empty limit is also marked as hidden, because `naryToLatex` goes by that mark and would
  // otherwise write an empty `_{}` or `^{}`.
  const properties =
    valueXml('chr', sign) +
    valueXml('limLoc', isStacked ? 'undOvr' : 'subSup') +
    (sub ? '' : valueXml('subHide', '1')) +
    (sup ? '' : valueXml('supHide', '1'))
  return element('nary', properties, { sub, sup, e: operand ? nodeXml(operand) : '' })
}

function fractionXml(node: XNode): string {
  // Both `0` and `0px` mean no bar, as in a binomial. Without the attribute no type is written and
  // the fraction keeps its bar.
  const hasNoBar = attrsOf(node).linethickness?.startsWith('0')
  return element('f', hasNoBar ? valueXml('type', 'noBar') : '', slots(node, 'num', 'den'))
}

function overXml(node: XNode): string {
  const mark = textOf(childrenOf(node)[1] ?? {})
  // A mark that is already a combining accent is taken as it is; one of its own width is
  // translated, `^` to U+0302 for example. It has to stand in an `mo`, so the same character in
  // another element is set as a limit above the base.
  const accent = accentCommands.has(mark) ? mark : ACCENTS.get(mark)
  if (accent && nameOf(childrenOf(node)[1]!) === 'mo') return element('acc', valueXml('chr', accent), slots(node, 'e'))
  if (BRACES.includes(mark)) return element('groupChr', valueXml('chr', mark) + valueXml('pos', 'top'), slots(node, 'e'))
  return limit('limUpp', partOf(node, 0), partOf(node, 1))
}

function underXml(node: XNode): string {
  const mark = textOf(childrenOf(node)[1] ?? {})
  if (BRACES.includes(mark)) return element('groupChr', valueXml('chr', mark) + valueXml('pos', 'bot'), slots(node, 'e'))
  return limit('limLow', partOf(node, 0), partOf(node, 1))
}

function limit(name: 'limLow' | 'limUpp', base: string, lim: string): string {
  return element(name, '', { e: base, lim })
}

function matrixXml(node: XNode): string {
  const rows = childrenOf(node).map(row => {
    // Cells go through `contentOf`, so fences and large signs inside a cell are recognised too.
    const cells = childrenOf(row).map(cell => `<m:e>${contentOf(cell)}</m:e>`)
    return `<m:mr>${cells.join('')}</m:mr>`
  })
  return `<m:m>${rows.join('')}</m:m>`
}

function encloseXml(node: XNode): string {
  const line = LINES.get(attrsOf(node).notation ?? '')
  return line ? element('bar', valueXml('pos', line), { e: contentOf(node) }) : element('borderBox', '', { e: contentOf(node) })
}

/**
 * Both attributes are needed: a bracket that does not stretch stays a character in a run instead
 * of becoming an `m:d`.
 */
function isStretchy(node: XNode): boolean {
  return nameOf(node) === 'mo' && attrsOf(node).fence === 'true' && attrsOf(node).stretchy === 'true'
}

/** The parts of an element that has a place for each of its children. */
function slots(node: XNode, ...names: string[]): Record<string, string> {
  // Names are matched to children by position, so they must be given in the order of the MathML
  // children.
  return Object.fromEntries(names.map((name, index) => [name, partOf(node, index)]))
}

function partOf(node: XNode, index: number): string {
  // Nameless nodes are left out before counting, so the index means the nth element.
  const part = childrenOf(node).filter(child => nameOf(child) !== undefined)[index]
  return part ? nodeXml(part) : ''
}

function element(name: string, properties: string, content: Record<string, string>): string {
  // Slots are written in the order of the object's keys, so callers decide the order in the XML.
  // An empty slot stays as an empty tag, whereas empty properties drop their whole element: `{ e:
  // '' }` for `rad` gives `<m:rad><m:e/></m:rad>`.
  const parts = Object.entries(content).map(([slot, xml]) => (xml ? `<m:${slot}>${xml}</m:${slot}>` : `<m:${slot}/>`))
  return `<m:${name}>${properties && `<m:${name}Pr>${properties}</m:${name}Pr>`}${parts.join('')}</m:${name}>`
}

function valueXml(name: string, value: string): string {
  return `<m:${name} m:val="${escapeXmlAttr(value)}"/>`
}

function runXml(text: string, properties = ''): string {
  // A run with nothing but unseen marks vanishes, such as the U+2061 between `sin` and its
  // argument.
  const seen = text.replace(UNSEEN, '')
  if (!seen) return ''
  return `<m:r>${properties && `<m:rPr>${properties}</m:rPr>`}<m:t xml:space="preserve">${escapeXmlText(seen)}</m:t></m:r>`
}
