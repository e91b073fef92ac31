// Sums, products and the like, which a form works out from its other fields.

import { ownEntry } from '../../../common'
import type { PdfFormValue } from '../../../main/pdf/edit/channels'
import type { FieldTotal, FormField, NumberLook } from '../engine/messages'
import type { Changes } from './changes'

const HOW: Record<FieldTotal['how'], (numbers: readonly number[]) => number> = {
  SUM: numbers => numbers.reduce((sum, number) => sum + number, 0),
  PRD: numbers => numbers.reduce((product, number) => product * number, 1),
  AVG: numbers => HOW.SUM(numbers) / numbers.length,
  MIN: numbers => Math.min(...numbers),
  MAX: numbers => Math.max(...numbers),
}
/** Parts of a whole, as forms are calculated everywhere. */
const FINEST = 1e6

/** What changes when the field `filled` has changed. `fields` are those of the whole form. */
export function totalsAfter(filled: string, fields: readonly FormField[], entries: Changes['fields']): PdfFormValue[] {
  const totals = fields.filter(field => field.total)
  // Asked with every key.
  if (totals.length === 0) return []
  const found = new Map<string, PdfFormValue>()
  const numbers = new Map<string, number>()
  for (const field of fields)
    if (!numbers.has(field.name) || field.isChecked) numbers.set(field.name, numberIn(field, ownEntry(entries, field.name)))
  const changed = new Set([filled])
  // A total may be part of others, which may stand before it. Those that go round in a circle end as well.
  for (let round = 0, isSettled = false; !isSettled && round < totals.length; round++) {
    isSettled = true
    for (const { name, total, look } of totals) {
      const parts = [...numbers.keys()].filter(part => total!.of.some(of => part === of || part.startsWith(`${of}.`)))
      if (name === filled || !parts.some(part => changed.has(part))) continue
      const number = Math.round(HOW[total!.how](parts.map(part => numbers.get(part)!)) * FINEST) / FINEST
      if (found.has(name) && numbers.get(name) === number) continue
      isSettled = false
      numbers.set(name, number)
      changed.add(name)
      found.set(name, { kind: 'text', name, value: String(number), ...(look && { shown: shownNumber(number, look) }) })
    }
  }
  return [...found.values()]
}

function numberIn({ kind, value, options, isChecked, look }: FormField, entry: PdfFormValue | undefined): number {
  if (entry?.kind === 'text' && entry.shown !== undefined) return Number(entry.value)
  if (kind !== 'checkbox' && kind !== 'radio') return numberOf(entry?.value ?? value, look)
  const isTicked = entry?.kind === 'checkbox' ? entry.checked : (entry?.value ?? isChecked)
  return isTicked ? numberOf(entry?.value ?? options[0] ?? '', undefined) : 0
}

/** As people write it: "€ 1.250,50" and "1250.5" are one number where the form has decimal commas. Nothing counts as zero. */
function numberOf(text: string, look: NumberLook | undefined): number {
  const digits = text.replaceAll(/[^\d.,-]/g, '')
  const [last = ''] = digits.match(/[.,](?=\d*$)/) ?? []
  const isPoint =
    last !== '' && digits.split(last).length === 2 && (last === (look?.point ?? '.') || !/^-?[1-9]\d{0,2}[.,]\d{3}$/.test(digits))
  const [whole, part = ''] = isPoint ? digits.split(last) : [digits]
  return Number(`${whole!.replaceAll(/[.,]/g, '')}.${part}`) || 0
}

function shownNumber(number: number, { decimals, group, point, before, after }: NumberLook): string {
  const [whole = '', part] = Math.abs(number).toFixed(decimals).split('.')
  const text = whole.replaceAll(/\B(?=(\d{3})+$)/g, group) + (part ? point + part : '')
  return `${number < 0 ? '-' : ''}${before}${text}${after}`
}
