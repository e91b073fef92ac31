// Office math to LaTeX, all or nothing: an equation with one construct that has no faithful form gives none.

import { childrenOf, findChild, findChildren, nameOf, textOf, type XNode } from '../xml'
import { LATEX_FUNCTIONS, accentCommands, delimTokens, matrixEnvs, naryCommands, symbolCommands } from './latex-commands'
import { contentChildren, hasDegree, isPlainRun, ommlFragmentsOf, parseOmml, propOn, propVal } from './omml'

/**
 * Thrown from any depth of the conversion and caught in `ommlToLatex`, so that one construct
 * without a form drops the whole equation while other errors still surface.
 */
class UnsupportedOmml extends Error {}

/**
 * Maps the qualified name of an element to its LaTeX. A name that is absent, such as `m:limUpp` or
 * `m:sPre`, makes the equation unsupported. Bases and scripts get braces even around one
 * character, so `x` squared is `{x}^{2}` and longer parts need no special case. Where the
 * character is not given, an accent is a hat and a group character is the brace below.
 */
const CONVERTERS = new Map<string, (node: XNode) => string>([
  ['m:r', runToLatex],
  ['m:t', node => charsToLatex(textOf(node))],
  ['m:f', fractionToLatex],
  ['m:sSup', node => `{${slot(node, 'm:e')}}^{${slot(node, 'm:sup')}}`],
  ['m:sSub', node => `{${slot(node, 'm:e')}}_{${slot(node, 'm:sub')}}`],
  ['m:sSubSup', node => `{${slot(node, 'm:e')}}_{${slot(node, 'm:sub')}}^{${slot(node, 'm:sup')}}`],
  ['m:rad', node => `\\sqrt${hasDegree(node) ? `[${slot(node, 'm:deg')}]` : ''}{${slot(node, 'm:e')}}`],
  ['m:d', delimiterToLatex],
  ['m:nary', naryToLatex],
  ['m:func', functionToLatex],
  ['m:limLow', limitToLatex],
  ['m:acc', node => `\\${known(accentCommands, propVal(node, 'm:accPr', 'm:chr') ?? '\u0302')}{${slot(node, 'm:e')}}`],
  ['m:bar', node => `\\${propVal(node, 'm:barPr', 'm:pos') === 'top' ? 'overline' : 'underline'}{${slot(node, 'm:e')}}`],
  ['m:groupChr', node => `\\${known(BRACES, propVal(node, 'm:groupChrPr', 'm:chr') ?? '\u23DF')}{${slot(node, 'm:e')}}`],
  ['m:m', node => inEnvironment('matrix', node)],
  ['m:box', node => slot(node, 'm:e')],
  ['m:borderBox', node => slot(node, 'm:e')],
  ['m:phant', node => slot(node, 'm:e')],
])

const BRACES = new Map([
  ['\u23DF', 'underbrace'],
  ['\u23DE', 'overbrace'],
])

/**
 * These characters are written with a backslash before them, `%` as `\%`; the backslash itself is
 * refused in `charsToLatex`.
 */
const NEEDS_ESCAPE = new Set('{}_^&%$#')

/** Takes a text with one equation; several, or none, give nothing. An empty equation gives an empty text. */
export function ommlToLatex(xml: string): string | undefined {
  const fragments = ommlFragmentsOf(xml)
  // Without a fragment the text itself goes to the parser, which is how an empty equation still
  // gives an empty text rather than undefined.
  const equation = fragments.length > 1 ? undefined : parseOmml(fragments[0] ?? xml)
  if (!equation) return undefined
  try {
    // Commands are written with a space behind them, so the ends are trimmed and doubled spaces
    // become one. This reaches into `\text` as well: `if  x` comes out as `\text{if x}`.
    return latexOfChildren(childrenOf(equation))
      .trim()
      .replace(/\s{2,}/g, ' ')
  } catch (error) {
    if (error instanceof UnsupportedOmml) return undefined
    throw error
  }
}

/**
 * Converters call back into this through `slot`, which is how nesting is followed. Nodes without a
 * name give nothing, but a named one must have a converter.
 */
function latexOfChildren(nodes: readonly XNode[]): string {
  return nodes
    .map(node => {
      const name = nameOf(node)
      return name === undefined ? '' : known(CONVERTERS, name)(node)
    })
    .join('')
}

function slot(parent: XNode, name: string): string {
  // A missing slot reads like an empty one: a subscript element without `m:sub` gives `{x}_{}`.
  return latexOfChildren(contentChildren(findChild(parent, name) ?? {}))
}

function fractionToLatex(node: XNode): string {
  // No type means a bar. A fraction without one is accepted as the sole content of round brackets,
  // where `delimiterToLatex` turns it into `\binom` before this is reached.
  if ((propVal(node, 'm:fPr', 'm:type') ?? 'bar') !== 'bar') throw new UnsupportedOmml('a fraction without its bar')
  return `\\frac{${slot(node, 'm:num')}}{${slot(node, 'm:den')}}`
}

function naryToLatex(node: XNode): string {
  const command = known(naryCommands, propVal(node, 'm:naryPr', 'm:chr') ?? '∫')
  // The mark decides, not the content: a limit that is empty but not hidden is written as `_{}`.
  const below = propOn(node, 'm:naryPr', 'm:subHide') ? '' : `_{${slot(node, 'm:sub')}}`
  const above = propOn(node, 'm:naryPr', 'm:supHide') ? '' : `^{${slot(node, 'm:sup')}}`
  return `\\${command}${below}${above} {${slot(node, 'm:e')}}`
}

function functionToLatex(node: XNode): string {
  // Reads just the runs directly inside the name, so a name made of other structures leaves an
  // empty text and is refused below.
  const name = plainTextOfRuns(findChild(node, 'm:fName')).trim()
  const argument = `{${slot(node, 'm:e')}}`
  if (LATEX_FUNCTIONS.has(name) || name === 'lim') return `\\${name} ${argument}`
  // A name that LaTeX lacks still works if it is all letters: `sgn` becomes `\operatorname{sgn}`.
  if (/^[A-Za-z]+$/.test(name)) return `\\operatorname{${name}} ${argument}`
  throw new UnsupportedOmml(`a function named "${name}"`)
}

function limitToLatex(node: XNode): string {
  if (plainTextOfRuns(findChild(node, 'm:e')).trim() !== 'lim') throw new UnsupportedOmml('something below an expression')
  return `\\lim_{${slot(node, 'm:lim')}}`
}

function delimiterToLatex(node: XNode): string {
  // Absent and empty differ: an absent character means a round bracket, while an empty one means
  // no delimiter and is written as `\left.` or `\right.`.
  const open = propVal(node, 'm:dPr', 'm:begChr') ?? '('
  const close = propVal(node, 'm:dPr', 'm:endChr') ?? ')'
  const parts = findChildren(node, 'm:e')
  if (parts.length !== 1) throw new UnsupportedOmml('delimiters with separated parts')
  const inner = contentChildren(parts[0]!)
  // With several children, or none, the empty object makes the checks below fail, and the content
  // is written between plain delimiters.
  const only = inner.length === 1 ? inner[0]! : {}
  if ('m:f' in only && propVal(only, 'm:fPr', 'm:type') === 'noBar' && open + close === '()')
    return `\\binom{${slot(only, 'm:num')}}{${slot(only, 'm:den')}}`
  // The key joins both characters with a blank, so `{` with an empty end looks up `{ ` and finds
  // `cases`. A pair without an environment falls through to `\left` and `\right`, where a matrix
  // still works but an equation array has no converter and is refused.
  const environment = 'm:m' in only || 'm:eqArr' in only ? matrixEnvs.get(`${open} ${close}`) : undefined
  if (environment) return inEnvironment(environment, only)
  return `\\left${known(delimTokens, open)} ${latexOfChildren(inner)} \\right${known(delimTokens, close)}`
}

/** The rows of a matrix, or the lines of an equation array. */
function inEnvironment(environment: string, node: XNode): string {
  const rows = findChildren(node, 'm:mr')
  const cell = (child: XNode): string => latexOfChildren(contentChildren(child))
  // Without `m:mr` rows the direct `m:e` children are lines of one cell each, as in an equation
  // array.
  const lines = rows.length > 0 ? rows.map(row => findChildren(row, 'm:e').map(cell).join(' & ')) : findChildren(node, 'm:e').map(cell)
  return `\\begin{${environment}} ${lines.join(' \\\\ ')} \\end{${environment}}`
}

function runToLatex(run: XNode): string {
  const text = findChildren(run, 'm:t').map(textOf).join('')
  // Other runs are mathematics and go character by character; a plain run is taken as a word.
  if (!isPlainRun(run)) return charsToLatex(text)
  const word = text.trim()
  if (word === '') return ' '
  if (LATEX_FUNCTIONS.has(word) || word === 'lim') return `\\${word} `
  // Braces or a backslash would break out of the `\text` group or start a command.
  if (/[{}\\]/.test(text)) throw new UnsupportedOmml('braces or a backslash in plain text')
  return `\\text{${text}}`
}

function charsToLatex(text: string): string {
  // `Array.from` walks by code point, so a letter such as U+1D465 is not torn into halves.
  return Array.from(text, character => {
    if (character === '\\' || character === '\n') throw new UnsupportedOmml('a backslash or a line feed')
    const command = NEEDS_ESCAPE.has(character) ? character : symbolCommands.get(character)
    // The space ends the command: `αx` must become `\alpha x`, since `\alphax` would be another
    // command.
    return command === undefined ? character : `\\${command} `
  }).join('')
}

/** The text of the runs directly inside. */
function plainTextOfRuns(node: XNode | undefined): string {
  return findChildren(node ?? {}, 'm:r')
    .flatMap(run => findChildren(run, 'm:t'))
    .map(textOf)
    .join('')
}

function known<Value>(table: ReadonlyMap<string, Value>, key: string): Value {
  const value = table.get(key)
  // A miss in any of the tables ends here and thereby stops the whole equation.
  if (value === undefined) throw new UnsupportedOmml(`no form for "${key}"`)
  return value
}
