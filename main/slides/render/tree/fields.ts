// Texts that a file only remembers: the number of the slide, and the day on which it is shown.

import { attrsOf } from '../../../office-graphics/xml'
import type { SlideElement, TextRun } from '../../../pptx/model'

export interface FieldValues {
  /** From 1; without it, slide numbers stay as they were read. */
  slideNo?: number
  /** The same for dates. The language is for those that name none. */
  today?: { date: Date; language: string }
}

type Group = Extract<SlideElement, { type: 'group' }>

const DAY: Intl.DateTimeFormatOptions = { day: 'numeric', month: 'numeric', year: 'numeric' }
const LONG: Intl.DateTimeFormatOptions = { day: 'numeric', month: 'long', year: 'numeric' }
const TIME: Intl.DateTimeFormatOptions = { hour: 'numeric', minute: '2-digit' }
const SECONDS: Intl.DateTimeFormatOptions = { ...TIME, second: '2-digit' }

const DATES = new Map<string, Intl.DateTimeFormatOptions>([
  ['datetimeFigureOut', DAY],
  ['datetime1', DAY],
  ['datetime2', { ...LONG, weekday: 'long' }],
  ['datetime3', LONG],
  ['datetime4', LONG],
  ['datetime5', { day: '2-digit', month: 'short', year: '2-digit' }],
  ['datetime6', { month: 'long', year: '2-digit' }],
  ['datetime7', { month: 'short', year: '2-digit' }],
  ['datetime8', { ...DAY, ...TIME }],
  ['datetime9', { ...DAY, ...SECONDS }],
  ['datetime10', { ...TIME, hour12: false }],
  ['datetime11', { ...SECONDS, hour12: false }],
  ['datetime12', { ...TIME, hour12: true }],
  ['datetime13', { ...SECONDS, hour12: true }],
])

/** The element itself where it shows all that already. */
export function withFields(element: SlideElement, values: FieldValues): SlideElement {
  if (element.type === 'group') return withChildren(element, child => withFields(child, values))
  if ((element.type !== 'text' && element.type !== 'shape') || !element.text) return element
  const shown = (run: TextRun): TextRun => {
    const text = run.field === undefined ? undefined : fieldText(run, values)
    return text === undefined || text === run.text ? run : { ...run, text }
  }
  const { paragraphs } = element.text
  const isSame = paragraphs.every(({ runs }) => runs.every(run => shown(run) === run))
  if (isSame) return element
  return { ...element, text: { ...element.text, paragraphs: paragraphs.map(old => ({ ...old, runs: old.runs.map(shown) })) } }
}

export function withChildren(group: Group, change: (child: SlideElement) => SlideElement): SlideElement {
  const children = group.children.map(change)
  return children.every((child, index) => child === group.children[index]) ? group : { ...group, children }
}

/** Nothing for fields that stay as they are. */
function fieldText({ field, source }: TextRun, { slideNo, today }: FieldValues): string | undefined {
  if (field === 'slidenum') return slideNo === undefined ? undefined : String(slideNo)
  const format = DATES.get(field ?? '')
  if (!format || !today) return undefined
  const { lang = '' } = source ? attrsOf(source) : {}
  return new Intl.DateTimeFormat(/^[a-z]{2,3}-[A-Z]{2}$/.test(lang) ? lang : today.language, format).format(today.date)
}
