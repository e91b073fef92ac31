// Texts that a file only remembers: the number of the slide, and the day on which it is shown.

import { attrsOf } from '../../../office-graphics/xml'
import type { SlideElement, TextRun } from '../../../pptx/model'

export interface FieldValues {
  /** From 1, or what stands for it; without it, slide numbers stay as they were read. */
  slideNo?: number | string
  /** The same for dates. */
  today?: Today
}

export interface Today {
  date: Date
  /** For dates that name none. */
  language: string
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
  ['datetime10', { ...TIME, hourCycle: 'h23' }],
  ['datetime11', { ...SECONDS, hourCycle: 'h23' }],
  ['datetime12', { ...TIME, hour12: true }],
  ['datetime13', { ...SECONDS, hour12: true }],
])

/** The element itself where it shows all that already. */
export function withFields(element: SlideElement, { slideNo, today }: FieldValues): SlideElement {
  const numbered = slideNo === undefined ? element : withSlideNum(element, String(slideNo))
  return today ? withTexts(numbered, run => dateText(run, today)) : numbered
}

function withSlideNum(element: SlideElement, number: string): SlideElement {
  return withTexts(element, ({ field }) => (field === 'slidenum' ? number : undefined))
}

/** `textOf` answers nothing for runs that stay as they are. */
function withTexts(element: SlideElement, textOf: (run: TextRun) => string | undefined): SlideElement {
  if (element.type === 'group') return withChildren(element, child => withTexts(child, textOf))
  if ((element.type !== 'text' && element.type !== 'shape') || !element.text) return element
  const shown = (run: TextRun): TextRun => {
    const text = textOf(run) ?? run.text
    return text === run.text ? run : { ...run, text }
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

/** Nothing for texts that do not follow the calendar. */
export function dateText({ field, source }: TextRun, today: Today): string | undefined {
  const format = DATES.get(field ?? '')
  if (!format) return undefined
  const { lang = '' } = source ? attrsOf(source) : {}
  return new Intl.DateTimeFormat(/^[a-z]{2,3}-[A-Z]{2}$/.test(lang) ? lang : today.language, format).format(today.date)
}
