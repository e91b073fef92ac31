// The conditional formats of a worksheet, written anew from the complete list of its rules. Some data bars have half of their looks in
// an extension, which the page cannot write: such a linked rule stays where it is and only takes another rank. Changing it is refused.

import {
  element,
  elementsOf,
  indexAttr,
  rawAttr,
  readRoot,
  setAttrs,
  startTagOf,
  type Attributes,
  type MarkupElement,
} from '../../../office-graphics/markup'
import { applySplices, type Splice } from '../../../office-graphics/xml'
import type { WorkbookCfState } from '../../contract'
import { editWorksheetChild, parseA1Area, toA1Address, toSqref, type StylesheetEditor } from '../../package'
import { readPageRule } from './cf-rule'
import { CfEditError } from './errors'
import { buildDxfXml } from './highlight-style'
import { meaningOf } from './meaning'

const NAME = 'conditionalFormatting'

interface Section {
  /**
   * Its offsets count in the worksheet's text, so they hold only as long as that text is
   * unchanged. This is why the changes are gathered and applied together at the end.
   */
  place: MarkupElement
  rules: readonly StoredRule[]
}

interface StoredRule {
  xml: string
  cells: string
  /** The same for rules that say the same. */
  meaning: string
  priority: number | undefined
  /**
   * True if the rule has an extLst of its own, which ties it to a rule in the sheet's extension.
   */
  isLinked: boolean
}

/** The page sends a rule that it did not change as "stored", with its priority: it may say more than the page knows. */
export function applyCfRules(worksheetXml: string, rules: WorkbookCfState['rules'], stylesheet: StylesheetEditor): string {
  const children = readRoot(worksheetXml)?.children ?? []
  const sections = children.filter(({ name }) => name === NAME).map(place => readSection(worksheetXml, place))
  const stored = sections.flatMap(section => section.rules)
  const extensions = children.find(({ name }) => name === 'extLst')
  // The extension's rules are not rewritten, so their priorities must stay free of clashes with
  // the new ones.
  const extended = extensions ? elementsOf(worksheetXml.slice(extensions.from, extensions.to), 'x14:cfRule') : []
  const nextPriority = freePriorities(extended)
  // A stored rule leaves this list once a page rule has claimed it, so two equal page rules cannot
  // claim the same one. What is left at the end is dropped from the sheet.
  const left = [...stored]
  const take = (isSought: (rule: StoredRule) => boolean): StoredRule | undefined => {
    const at = left.findIndex(isSought)
    return at < 0 ? undefined : left.splice(at, 1)[0]
  }
  const linked = new Map<StoredRule, string>()
  // Null takes an old stopIfTrue away. Each call uses up a priority, so it must run once per rule,
  // in the page's order.
  const ranked = ({ xml }: StoredRule, stopIfTrue: boolean): string =>
    setAttrs(xml, { priority: nextPriority(), stopIfTrue: stopIfTrue ? 1 : null })

  const added = rules.map(({ ranges, stopIfTrue, rule }) => {
    if (ranges.length === 0) throw new CfEditError('A conditional-formatting rule has no ranges.')
    const cells = toSqref(ranges)
    if (rule.type === 'stored') {
      const isNamed = ({ priority }: StoredRule): boolean => priority === rule.priority
      // Some programs give all their rules the same priority.
      const old = take(one => isNamed(one) && one.cells === cells) ?? take(isNamed)
      if (!old)
        throw new CfEditError(`The conditional format of ${cells} cannot be saved, for it names cells that were removed.`, {
          code: 'format-kept',
        })
      // A plain rule keeps its text but moves to a new section, so the page may have given it
      // other cells.
      if (!old.isLinked) return element(NAME, { sqref: cells }, ranked(old, stopIfTrue))
      if (!areSameCells(old.cells, cells)) refuseChange(old)
      // The linked rule is written into its old section later, and the empty text adds nothing to
      // the new ones.
      linked.set(old, ranked(old, stopIfTrue))
      return ''
    }
    const { type, attributes, content, style } = readPageRule(rule, toA1Address(ranges[0]!.startRow, ranges[0]!.startColumn))
    // Used twice: without a place to compare the rule's meaning with the stored ones, then with
    // its format and priority for the file.
    const write = (place: Attributes): string =>
      element('cfRule', { type, ...place, stopIfTrue: stopIfTrue ? 1 : undefined, ...attributes }, content)
    const meaning = meaningOf(write({}))
    const old = take(one => one.cells === cells && one.meaning === meaning)
    const oldFormat = old && indexAttr(startTagOf(old.xml), 'dxfId')
    const copied = typeof style?.from === 'number' ? style.from : undefined
    // The old format of the same rule comes before the copied one as the base. What the page
    // cannot change is taken from that base, so unchanged looks can end up at the same index.
    const dxfId = style && stylesheet.internDxf(buildDxfXml(style, stylesheet.dxfAt(oldFormat ?? copied)))
    if (!old?.isLinked) return element(NAME, { sqref: cells }, write({ dxfId, priority: nextPriority() }))
    if (dxfId !== oldFormat) refuseChange(old)
    linked.set(old, ranked(old, stopIfTrue))
    return ''
  })
  // A linked rule that nobody claimed was either deleted or changed beyond recognition. Dropping
  // it would leave its half in the extension alone.
  const changed = left.find(({ isLinked }) => isLinked)
  if (changed) refuseChange(changed)
  const last = sections.at(-1)
  if (!last) return editWorksheetChild(worksheetXml, NAME, () => added.join(''))
  // The new sections go right behind the last old one, at an offset that stays valid even if that
  // section is removed.
  const insert = { from: last.place.to, to: last.place.to, insert: added.join('') }
  return applySplices(worksheetXml, [...sections.flatMap(section => withoutPlainRules(section, linked)), insert])
}

function readSection(worksheetXml: string, place: MarkupElement): Section {
  const section = worksheetXml.slice(place.from, place.to)
  const cells = rawAttr(startTagOf(section), 'sqref') ?? ''
  const rules = elementsOf(section, 'cfRule').map(xml => ({
    xml,
    cells,
    meaning: meaningOf(xml),
    priority: indexAttr(startTagOf(xml), 'priority'),
    isLinked: xml.includes('<extLst'),
  }))
  return { place, rules }
}

/** Counts up, and leaves out what other rules have. */
function freePriorities(rules: readonly string[]): () => number {
  // A rule without a priority adds undefined, which the counter never meets.
  const taken = new Set(rules.map(rule => indexAttr(startTagOf(rule), 'priority')))
  let priority = 0
  return () => {
    // With 2 taken, the calls give 1, 3, 4 and so on.
    do priority++
    while (taken.has(priority))
    return priority
  }
}

/** `linked` has the rules that stay, as they are written. */
function withoutPlainRules({ place, rules }: Section, linked: ReadonlyMap<StoredRule, string>): Splice[] {
  // Plain rules are not in the map and fall out here, since those still wanted are written in new
  // sections. The linked ones keep their order.
  const left = rules.flatMap(rule => linked.get(rule) ?? [])
  if (left.length === 0) return [{ from: place.from, to: place.to, insert: '' }]
  // Only the content is replaced, so the section keeps its sqref. That is right only because a
  // linked rule with other cells has been refused before.
  return [{ from: place.contentFrom, to: place.contentTo, insert: left.join('') }]
}

function areSameCells(one: string, other: string): boolean {
  // Both lists are read and written again in one notation, so a mere difference in spelling does
  // not count as a change. Ranges that cannot be parsed are left out.
  const listed = (cells: string): string => toSqref(cells.split(' ').flatMap(range => parseA1Area(range) ?? []))
  return one === other || listed(one) === listed(other)
}

/**
 * Never returns, so the code after a call runs only for a rule that may stay.
 */
function refuseChange({ xml }: StoredRule): never {
  throw new CfEditError(
    rawAttr(xml, 'type') === 'dataBar'
      ? 'This range has a data-bar extension format (x14) that cannot be modified yet'
      : 'This range has extended conditional formatting (x14) that cannot be modified yet',
    { code: 'format-kept' },
  )
}
