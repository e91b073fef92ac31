// What only the properties of a run can say, and not the fields that govern them: that something is off where a style has it on,
// capitals, and the space between letters.

import { editChild, intAttr, splitElement } from '../../../office-graphics/markup'
import { rawBool, toggleXml } from '../../markup/on-off'
import { valued } from '../../markup/valued-elements'
import type { CharacterFormat } from '../../model'
import { RPR_CHILD_ORDER, attrUnless, formatChangeXml, valuedIfSet } from './run-properties'

const OFF_ELEMENTS = { bold: ['w:b', 'w:bCs'], italic: ['w:i', 'w:iCs'], strike: ['w:strike'], underline: ['w:u'] } as const

/** A run that switches off what its style switches on. Only its properties as the file has them can say so, hence it gets some. */
export function withExplicitOff<Run extends CharacterFormat>(run: Run): Run {
  const names = (Object.keys(OFF_ELEMENTS) as (keyof typeof OFF_ELEMENTS)[]).flatMap(field =>
    run[field] === false ? OFF_ELEMENTS[field] : [],
  )
  const rawRPr = names.reduce((xml, name) => {
    const off = valued(name, name === 'w:u' ? 'none' : 0)
    return editChild(xml, RPR_CHILD_ORDER, name, old => (old === undefined || isOn(name, old) ? off : old))
  }, run.rawRPr || '<w:rPr/>')
  return names.length === 0 || rawRPr === run.rawRPr ? run : { ...run, rawRPr }
}

/** Its properties as the file has them say all of its format, and how it was before somebody changed that. */
export function withWholeFormat<Run extends CharacterFormat>(given: Run): Run {
  const run = withUngoverned(given)
  const { rPrChange } = run
  if (!rPrChange || run.rawRPr?.includes('<w:rPrChange')) return run
  const before = withUngoverned({ ...rPrChange.old, ...(given.rawRPr && { rawRPr: given.rawRPr }) })
  const change = formatChangeXml(rPrChange, before.rawRPr)
  return { ...run, rawRPr: editChild(run.rawRPr || '<w:rPr/>', RPR_CHILD_ORDER, 'w:rPrChange', () => change) }
}

/** Capitals and letter spacing have no fields among those that govern a run, so they too are said by its properties alone. */
function withUngoverned<Run extends CharacterFormat>(given: Run): Run {
  const run = withExplicitOff(given)
  const { caps, charSpacingTwips: spacing } = run
  const kept = splitElement(run.rawRPr, 'w:rPr')?.children ?? []
  const keptOf = (name: string): string | undefined => kept.find(child => child.name === name)?.xml
  const changes: Record<string, string | undefined> = {}
  if (capsOf(keptOf('w:caps'), keptOf('w:smallCaps')) !== caps) {
    Object.assign(changes, caps ? capsXml(caps) : { 'w:caps': undefined, 'w:smallCaps': undefined })
  }
  if ((intAttr(keptOf('w:spacing'), 'w:val') || undefined) !== spacing) changes['w:spacing'] = valuedIfSet('w:spacing', spacing)
  const entries = Object.entries(changes)
  if (entries.length === 0) return run
  const rawRPr = entries.reduce((xml, [name, child]) => editChild(xml, RPR_CHILD_ORDER, name, () => child), run.rawRPr || '<w:rPr/>')
  return { ...run, rawRPr }
}

function capsOf(all: string | undefined, small: string | undefined): CharacterFormat['caps'] {
  if (rawBool(all)) return 'all'
  if (rawBool(small)) return 'small'
  return all === undefined && small === undefined ? undefined : 'none'
}

/** One kind of capitals switches off the other. */
export function capsXml(caps: NonNullable<CharacterFormat['caps']>): Record<'w:caps' | 'w:smallCaps', string> {
  return { 'w:caps': toggleXml('w:caps', caps === 'all'), 'w:smallCaps': toggleXml('w:smallCaps', caps === 'small') }
}

function isOn(name: string, xml: string): boolean {
  return name === 'w:u' ? attrUnless(xml, 'w:val', 'none') !== undefined : rawBool(xml)
}
