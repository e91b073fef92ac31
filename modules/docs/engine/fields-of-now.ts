// Fields for the date and the time tell those of now, as they do wherever else the document is opened: a letter that is begun from a
// template must not go out under the day on which somebody last saved that. One that is locked keeps what it says.

import { blockRunGroups, type DocRun, type ParsedDocx } from '../../../main/docx'
import { readAttr, startTagOf } from '../../../main/office-graphics/markup'
import { decodeXmlEntities } from '../../../main/office-graphics/xml'

/** With its picture, if it has one. Others change the result further, or count in other calendars. */
const FIELD = /^\s*(DATE|TIME)\s*(?:\\@\s*(?:"([^"]*)"|([^\s"]+))\s*)?(?:\\\*\s*(?:MERGEFORMAT|CHARFORMAT)\s*)*$/
const PICTURE = /'([^']*)'|AM\/PM|d{1,4}|M{1,4}|y+|H{1,2}|h{1,2}|m{1,2}|s{1,2}/gi

export function tellNow({ blocks, stories, docDefaults }: ParsedDocx, now: Date): void {
  for (const runs of blockRunGroups([...blocks, ...[...stories.values()].flat()])) {
    for (const run of runs) {
      const [, kind, quoted, plain] = FIELD.exec(instructionOf(run) ?? '') ?? []
      if (!kind) continue
      const lang = [/<w:lang\s[^>]*w:val="([\w-]+)"/.exec(run.rawRPr ?? '')?.[1], docDefaults?.lang].find(isLanguage)
      const text = written(now, lang ?? 'en-US', kind as 'DATE' | 'TIME', quoted ?? plain)
      // Whose words were not changed by anybody.
      for (const control of run.controls ?? []) control.text = control.text.replace(run.text, () => text)
      run.text = text
    }
  }
}

/** Files also name "x-none". */
function isLanguage(tag: string | undefined): tag is string {
  try {
    return tag !== undefined && Intl.getCanonicalLocales(tag).length > 0
  } catch {
    return false
  }
}

function instructionOf({ instrField, fieldXml = '' }: DocRun): string | undefined {
  if (instrField !== undefined || !fieldXml.startsWith('<w:fldSimple')) return instrField
  const tag = startTagOf(fieldXml)
  return readAttr(tag, 'w:fldLock') ? undefined : decodeXmlEntities(readAttr(tag, 'w:instr') ?? '')
}

function written(now: Date, lang: string, kind: 'DATE' | 'TIME', picture: string | undefined): string {
  const format = (options: Intl.DateTimeFormatOptions): Intl.DateTimeFormat =>
    new Intl.DateTimeFormat(lang, { numberingSystem: 'latn', calendar: 'gregory', ...options })
  if (!picture) {
    return format(kind === 'DATE' ? { year: 'numeric', month: 'numeric', day: 'numeric' } : { hour: 'numeric', minute: '2-digit' }).format(
      now,
    )
  }
  /** Some languages have another form for the month of a day. */
  const hasDay = /(?<!d)dd?(?!d)/i.test(picture.replace(/'[^']*'/g, ''))
  const word = (type: 'month' | 'weekday', length: 'short' | 'long'): string =>
    format({ [type]: length, ...(type === 'month' && hasDay && { day: 'numeric' }) })
      .formatToParts(now)
      .find(part => part.type === type)!.value
  const number = (value: number, digits: number): string => String(value).padStart(digits, '0')
  return picture.replace(PICTURE, (sign: string, text?: string) => {
    const { length } = sign
    if (text !== undefined) return text
    if (/^am/i.test(sign)) return now.getHours() < 12 ? 'AM' : 'PM'
    if (/^d/i.test(sign)) return length > 2 ? word('weekday', length === 3 ? 'short' : 'long') : number(now.getDate(), length)
    if (/^y/i.test(sign)) return length > 2 ? String(now.getFullYear()) : number(now.getFullYear() % 100, 2)
    if (sign.startsWith('M')) return length > 2 ? word('month', length === 3 ? 'short' : 'long') : number(now.getMonth() + 1, length)
    if (sign.startsWith('H')) return number(now.getHours(), length)
    if (sign.startsWith('h')) return number(now.getHours() % 12 || 12, length)
    return number(sign.startsWith('m') ? now.getMinutes() : now.getSeconds(), length)
  })
}
