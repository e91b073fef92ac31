// Office math to MathML. Every equation that parses gives some: unknown elements are unwrapped.

import { childrenOf, escapeXmlText, findChild, findChildren, nameOf, textOf, type XNode } from '../xml'
import { contentChildren, hasDegree, isPlainRun, ommlFragmentsOf, parseOmml, propOn, propVal } from './omml'

/**
 * Turns Office equations into MathML strings by walking the parsed tree from the top down. Each
 * element's name picks a converter, which puts its named parts in the order MathML expects and
 * descends into them through the same lookup. Properties are left out of that walk; converters ask
 * for the ones they need. Text is cut into numbers, letters and operators once a run is reached.
 * No state is kept between calls, so results depend on the input alone.
 */
const OPERATOR_CHARS = new Set('+-=<>*/!%&|,;:()[]{}−±∓×÷·⋅∙′″∞°∂∇→←↔⇒⇐⇔∈∉⊂⊃∪∩∀∃∧∨¬≤≥≠≈≡∼∝⊥∥')
/**
 * These are looked up only after OPERATOR_CHARS has matched, so a character added here must stand
 * there too. Browsers stretch such fences by default, which typed brackets should not do.
 */
const NOT_STRETCHED = new Set('()[]{}|')
const LETTER = /[A-Za-z\u0370-\u03FF\u{1D400}-\u{1D7FF}]/u
const FUNCTION_APPLICATION = '\u2061'
const INTEGRAL = '∫'

/**
 * MathML tells children apart by position, so the order of slots matters: mroot takes the base
 * before the degree. The entry for m:t serves text outside a run, since runToMml reads its own
 * texts.
 */
const CONVERTERS = new Map<string, (node: XNode) => string>([
  ['m:r', runToMml],
  ['m:t', node => runTextToMml(textOf(node), false)],
  ['m:f', fractionToMml],
  ['m:sSup', node => inSlots('msup', node, 'm:e', 'm:sup')],
  ['m:sSub', node => inSlots('msub', node, 'm:e', 'm:sub')],
  ['m:sSubSup', node => inSlots('msubsup', node, 'm:e', 'm:sub', 'm:sup')],
  ['m:sPre', node => element('mmultiscripts', `${slot(node, 'm:e')}<mprescripts/>${slot(node, 'm:sub')}${slot(node, 'm:sup')}`)],
  ['m:rad', node => (hasDegree(node) ? inSlots('mroot', node, 'm:e', 'm:deg') : inSlots('msqrt', node, 'm:e'))],
  ['m:d', delimitersToMml],
  ['m:nary', naryToMml],
  ['m:func', node => element('mrow', slot(node, 'm:fName') + mo(FUNCTION_APPLICATION) + slot(node, 'm:e'))],
  ['m:limLow', node => inSlots('munder', node, 'm:e', 'm:lim')],
  ['m:limUpp', node => inSlots('mover', node, 'm:e', 'm:lim')],
  ['m:acc', node => element('mover', slot(node, 'm:e') + mo(propVal(node, 'm:accPr', 'm:chr') ?? '\u0302'), ' accent="true"')],
  ['m:bar', node => (propVal(node, 'm:barPr', 'm:pos') === 'top' ? marked('mover', node, '\u00AF') : marked('munder', node, '_'))],
  [
    'm:groupChr',
    node => {
      const character = propVal(node, 'm:groupChrPr', 'm:chr') ?? '\u23DF'
      return marked(propVal(node, 'm:groupChrPr', 'm:pos') === 'top' ? 'mover' : 'munder', node, character)
    },
  ],
  ['m:m', node => table(findChildren(node, 'm:mr').map(row => findChildren(row, 'm:e')))],
  ['m:eqArr', node => table(findChildren(node, 'm:e').map(cell => [cell]))],
  ['m:box', node => slot(node, 'm:e')],
  ['m:borderBox', node => slot(node, 'm:e')],
  ['m:phant', node => slot(node, 'm:e')],
])

/** Any text that holds equations; empty when nothing converts. */
export function ommlToMathML(xml: string): string {
  // Without a complete m:oMath element, the whole text is tried as one equation. Fragments that
  // fail to parse end as empty content and are filtered out, so that no empty math element
  // appears.
  const fragments = ommlFragmentsOf(xml)
  return (fragments.length > 0 ? fragments : [xml])
    .map(fragment => mmlChildren(childrenOf(parseOmml(fragment) ?? {})))
    .filter(content => content !== '')
    .map(content => element('math', element('mrow', content), ' display="block"'))
    .join('')
}

function mmlChildren(nodes: readonly XNode[]): string {
  return nodes.map(mmlOf).join('')
}

function mmlOf(node: XNode): string {
  const name = nameOf(node)
  if (name === undefined) return ''
  const convert = CONVERTERS.get(name)
  return convert ? convert(node) : mmlChildren(contentChildren(node))
}

/**
 * A fraction without a bar, as in a binomial, gets a line of no thickness. Linear and skewed ones
 * share the bevelled look.
 */
function fractionToMml(node: XNode): string {
  const type = propVal(node, 'm:fPr', 'm:type')
  const look = type === 'noBar' ? ' linethickness="0"' : type === 'lin' || type === 'skw' ? ' bevelled="true"' : ''
  return element('mfrac', slot(node, 'm:num') + slot(node, 'm:den'), look)
}

/**
 * A missing property means the default, while one with an empty value means no character at all.
 * Two expressions without properties give ( a | b ).
 */
function delimitersToMml(node: XNode): string {
  const [open, close, separator] = ['m:begChr', 'm:endChr', 'm:sepChr'].map(name => propVal(node, 'm:dPr', name))
  const fence = (character: string): string => (character ? mo(character, ' stretchy="true"') : '')
  const parts = findChildren(node, 'm:e').map(row)
  return element('mrow', fence(open ?? '(') + parts.join(separator === '' ? '' : mo(separator ?? '|')) + fence(close ?? ')'))
}

/**
 * Limits stand beside an integral and above and below other operators, unless limLoc says
 * otherwise. The names of the limits left over spell the element: a sum with both gives
 * munderover, and with supHide only munder.
 */
function naryToMml(node: XNode): string {
  const character = propVal(node, 'm:naryPr', 'm:chr') ?? INTEGRAL
  const placement = propVal(node, 'm:naryPr', 'm:limLoc') ?? (character === INTEGRAL ? 'subSup' : 'undOvr')
  const [below, above] = placement === 'undOvr' ? ['under', 'over'] : ['sub', 'sup']
  // The lower limit must come first, both for the joined name and for the order of children.
  const limits = [
    propOn(node, 'm:naryPr', 'm:subHide') ? undefined : { name: below, text: slot(node, 'm:sub') },
    propOn(node, 'm:naryPr', 'm:supHide') ? undefined : { name: above, text: slot(node, 'm:sup') },
  ].filter(limit => limit !== undefined)
  const operator = mo(character, ' stretchy="false"')
  const scripted =
    limits.length === 0
      ? operator
      : element(`m${limits.map(limit => limit.name).join('')}`, operator + limits.map(limit => limit.text).join(''))
  return element('mrow', scripted + slot(node, 'm:e'))
}

function runToMml(run: XNode): string {
  const isPlain = isPlainRun(run)
  return findChildren(run, 'm:t')
    .map(text => runTextToMml(textOf(text), isPlain))
    .join('')
}

/**
 * Digits and dots stay together, anything else goes one code point at a time: 2x+10 becomes mn 2,
 * mi x, mo + and mn 10. Plain text stays whole in one mi.
 */
function runTextToMml(text: string, isPlain: boolean): string {
  if (isPlain) return text && element('mi', escapeXmlText(text))
  return (text.match(/[0-9.]+|[^]/gu) ?? [])
    .map(token => {
      // Numbers and letters need no escaping, as neither pattern lets markup characters through.
      if (/^[0-9.]/.test(token)) return element('mn', token)
      if (LETTER.test(token)) return element('mi', token)
      if (token === ' ') return ''
      if (OPERATOR_CHARS.has(token)) return mo(token, NOT_STRETCHED.has(token) ? ' stretchy="false"' : '')
      return element('mtext', escapeXmlText(token))
    })
    .join('')
}

function table(rows: readonly XNode[][]): string {
  const cells = (nodes: XNode[]): string => nodes.map(cell => element('mtd', row(cell))).join('')
  return element('mtable', rows.map(nodes => element('mtr', cells(nodes))).join(''))
}

/** A character stretched along the whole expression, above or below. */
function marked(place: 'mover' | 'munder', node: XNode, character: string): string {
  return element(place, slot(node, 'm:e') + mo(character, ' stretchy="true"'))
}

function inSlots(name: string, node: XNode, ...slots: readonly string[]): string {
  return element(name, slots.map(one => slot(node, one)).join(''))
}

/** An empty row where the slot is missing, so that the others keep their places. */
function slot(parent: XNode, name: string): string {
  return row(findChild(parent, name) ?? {})
}

/**
 * The mrow makes several nodes count as one child, which elements with a fixed number of children
 * rely on.
 */
function row(node: XNode): string {
  return element('mrow', mmlChildren(contentChildren(node)))
}

function mo(character: string, attributes = ''): string {
  return element('mo', escapeXmlText(character), attributes)
}

/**
 * Content and attributes go in unescaped. Callers escape text first and begin attributes with a
 * space.
 */
function element(name: string, content: string, attributes = ''): string {
  return `<${name}${attributes}>${content}</${name}>`
}
