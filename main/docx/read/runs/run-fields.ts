// Fields that are shown and edited as text.

import { attrsOf, findChild, findChildren, serializeXNode, type XNode } from '../../../office-graphics/xml'
import { isOnValue } from '../../markup/on-off'
import type { CharacterFormat, DocRun, RunLink } from '../../model'
import { valOf } from '../formats/property-values'

/** A complex field with everything that stood between its marks. */
export interface ReadField {
  instruction: string
  /** The runs that show its result. */
  results: DocRun[]
  /** The run that holds its begin mark. */
  begin: XNode
}

/** The term alone: one that says more, such as "See Rent", keeps its XML. */
const INDEX_ENTRY = /^\s*XE(?:\s*"([^"]*)"|\s+([^\s"]+))\s*$/
/** To a bookmark, or to the number of a note. */
const CROSS_REFERENCE = /^\s*(?:NOTE)?REF\s+(?:"([^"]+)"|([^\s\\]+))/
const HYPERLINK = /^HYPERLINK\s+"([^"\\]*)"(?:\s*\\o\s+"([^"]*)")?$/
const SIMPLE_INLINE_FIELD = /^\s*(?:DATE|TIME|CREATEDATE|SAVEDATE|NUMPAGES|FILENAME|AUTHOR|PAGE)(?!\w)/
const CHECKBOX = 'FORMCHECKBOX'
const CHECKED = '\u2612'
const UNCHECKED = '\u2610'

/** The runs that stand for a field; one that the system does not know leaves its result as ordinary text. */
export function fieldRuns({ instruction, results, begin }: ReadField): DocRun[] {
  const entry = INDEX_ENTRY.exec(instruction)
  if (entry) return [{ text: '', xeTerm: (entry[1] ?? entry[2])! }]
  const live = results.filter(run => !run.del)
  const shown = (live.length > 0 ? live : results).map(run => run.text).join('')
  const format = formatOf(live[0] ?? results[0])
  const reference = CROSS_REFERENCE.exec(instruction)
  if (reference) {
    const refField = (reference[1] ?? reference[2])!
    return [{ ...format, text: shown || refField, refField, refInstr: instruction }]
  }
  const link = convertibleHyperlink(instruction)
  if (link) return results.length > 0 ? results.map(run => ({ ...run, link })) : [{ text: link.href, link }]
  if (instruction.trim() === CHECKBOX) {
    const state = checkboxStateOf(begin)
    if (!state) return []
    return [{ text: state.checked ? CHECKED : UNCHECKED, instrField: CHECKBOX, fldBeginXml: serializeXNode(begin) }]
  }
  if (SIMPLE_INLINE_FIELD.test(instruction)) return [{ ...format, text: shown || ' ', instrField: instruction.trim() }]
  const choice = results.length === 0 ? choiceOf(begin) : undefined
  return choice === undefined ? results : [{ text: choice }]
}

/** What a run is beside its look. */
const NO_FORMAT = new Set<string>([
  ...(['text', 'image', 'link', 'noteRef', 'ins', 'del', 'controls', 'commentIds', 'math', 'ruby', 'rangeMarkXml'] as const),
  ...(['xeTerm', 'refField', 'refInstr', 'instrField', 'fldBeginXml', 'fieldXml'] as const),
] satisfies (keyof DocRun)[])

/** The format of the first run of a result: the whole result is one run. */
export function formatOf(run: DocRun | undefined): CharacterFormat {
  return Object.fromEntries(Object.entries(run ?? {}).filter(([name]) => !NO_FORMAT.has(name)))
}

/** Whether `fieldRuns` shows all of it. What holds more than words can only be a link. */
export function isKnownField(instruction: string, begin: XNode, isRich: boolean): boolean {
  if (convertibleHyperlink(instruction) !== undefined) return true
  // Written anew it would follow again what it names.
  if (isRich || isLocked(begin)) return false
  return (
    INDEX_ENTRY.test(instruction) ||
    CROSS_REFERENCE.test(instruction) ||
    SIMPLE_INLINE_FIELD.test(instruction) ||
    (instruction.trim() === CHECKBOX && checkboxStateOf(begin) !== undefined)
  )
}

function isLocked(begin: XNode): boolean {
  const lock = attrsOf(findChild(begin, 'w:fldChar') ?? {})['w:fldLock']
  return lock !== undefined && isOnValue(lock)
}

/** Nothing for a link with switches that a link record cannot hold. */
function convertibleHyperlink(instruction: string): RunLink | undefined {
  const [, href, tooltip] = HYPERLINK.exec(instruction.trim()) ?? []
  return href === undefined ? undefined : { href, ...(tooltip && { tooltip }) }
}

function formDataOf(begin: XNode | undefined): XNode {
  return findChild(findChild(begin ?? {}, 'w:fldChar') ?? {}, 'w:ffData') ?? {}
}

/** What is chosen in a list: the field has no result of its own. */
function choiceOf(begin: XNode): string | undefined {
  const list = findChild(formDataOf(begin), 'w:ddList')
  if (!list) return undefined
  const index = valOf(list, 'w:result') ?? valOf(list, 'w:default') ?? '0'
  const entry = findChildren(list, 'w:listEntry')[Number(index)]
  return attrsOf(entry ?? {})['w:val']
}

function checkboxStateOf(begin: XNode | undefined): { checked: boolean } | undefined {
  const definition = findChild(formDataOf(begin), 'w:checkBox')
  if (!definition) return undefined
  const state = findChild(definition, 'w:checked') ?? findChild(definition, 'w:default')
  return { checked: state !== undefined && isOnValue(attrsOf(state)['w:val']) }
}
