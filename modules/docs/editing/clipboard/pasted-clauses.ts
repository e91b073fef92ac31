// Lists in the HTML of word processors. One there counts 1, a, i wherever it is read; only its numbers, or the headings in it, tell that it
// counts 1, 1.1, (a). Clauses are marked as in copies of our own, and count on in the contract that they are put into. What is no usual
// number stands as text in our own copies, too.

import { formatNumber } from '../../../../main/office-graphics/lists'
import type { LevelForm } from '../lists'

/** A paragraph that a word processor has numbered, or given a bullet. */
export interface PastedItem {
  sort: 'bullet' | 'ordered'
  ilvl: number
  /** How the levels of its list are numbered; nothing for those that were not copied. */
  forms: readonly (LevelForm | undefined)[]
  /** The same for all items that are counted together. */
  list: string
}

const NUMBER_IN_PARTS = /^\W*\d+\.\d/
const NUMBER = /^\W*\d/
const OFFICE_LIST = /mso-list:\s*(l\d+)\s+level(\d)/i
const HEADING_IN_ITEM = ':scope > li > :is(h1, h2, h3, h4, h5, h6)'
/** Whatever is longer is text. */
const MOST_LETTERS = 40
const BULLET: LevelForm = { numFmt: 'bullet', lvlText: '\u2022' }
const FIRST: Partial<Record<string, string>> = { decimal: '1', lowerLetter: 'a', upperLetter: 'A', lowerRoman: 'i', upperRoman: 'I' }
const ROMAN = new Set(Array.from({ length: 50 }, (_, index) => formatNumber(index + 1, 'upperRoman')))

interface Counted {
  element: HTMLElement
  list: string
  level: number
  /** Holds its number. */
  span: Element | undefined
}

/** Answers what word processors have counted, and copies of our own. */
export function markClauses(page: Document): ReadonlyMap<Element, PastedItem> {
  const paragraphs = [...countedByOthers(page), ...countedHere(page)]
  const clauses = new Set(paragraphs.flatMap(({ element, list }) => (isClause(element) ? list : [])))
  const forms = new Map<string, (LevelForm | undefined)[]>()
  const counts = new Map<string, number>()
  const items = new Map<Element, PastedItem>()
  for (const { element, list, level, span } of paragraphs) {
    const marker = (span?.textContent ?? '').replaceAll(/\s+/g, ' ').trim()
    const form = formOf(marker, level)
    if (!form) {
      // Numbers in words stay words.
      span?.replaceWith(`${marker} `)
      continue
    }
    const told = forms.get(list) ?? []
    forms.set(list, told)
    told[level] ??= form
    if (clauses.has(list)) element.dataset.clause = String(level)
    // "(a)" once more, below another clause.
    else if (level === 0 && /[\da-z]+/i.exec(marker.replace(/^.* /, ''))?.[0] === FIRST[told[0]!.numFmt]) {
      counts.set(list, (counts.get(list) ?? 0) + 1)
    }
    const sort = form.numFmt === 'bullet' ? 'bullet' : 'ordered'
    items.set(element, { sort, ilvl: level, forms: told, list: `${list}/${counts.get(list) ?? 0}` })
  }
  for (const list of page.querySelectorAll('ol')) {
    if (!list.parentElement?.closest('ol, ul') && list.querySelector(HEADING_IN_ITEM)) markItems(list, 0)
  }
  return items
}

/** "1.2", or a heading with a number. */
function isClause({ localName, textContent }: HTMLElement): boolean {
  return (/^h[1-6]$/.test(localName) ? NUMBER : NUMBER_IN_PARTS).test(textContent ?? '')
}

function countedByOthers(page: Document): Counted[] {
  return Array.from(page.querySelectorAll<HTMLElement>('[style*="mso-list"]')).flatMap(element => {
    const [, list, level] = OFFICE_LIST.exec(element.getAttribute('style')!) ?? []
    const span = [...element.querySelectorAll('span')].find(one => /mso-list:\s*Ignore/i.test(one.getAttribute('style') ?? ''))
    return list ? [{ element, list, level: Math.min(8, Number(level) - 1), span }] : []
  })
}

/** Where other items of a list have usual numbers, these count alone, and the others stay text. */
function countedHere(page: Document): Counted[] {
  const counted = Array.from(page.querySelectorAll<HTMLElement>('[data-list]')).flatMap(element => {
    const [, list, level] = /^(\d+) ([0-8])$/.exec(element.dataset.list!) ?? []
    const span = element.querySelector(':scope > [data-number]') ?? undefined
    return list ? [{ element, list: `own ${list}`, level: Number(level), span }] : []
  })
  const usual = new Set(counted.flatMap(({ list, span }) => (span ? [] : list)))
  return counted.filter(({ list }) => !usual.has(list))
}

/** "1.2", "(a)", "Article IV", "·". Nothing for numbers in words. */
function formOf(marker: string, level: number): LevelForm | undefined {
  if (marker.length > MOST_LETTERS) return undefined
  if (!/[\da-z]/i.test(marker) || marker === 'o') return BULLET
  const [, before = '', parts, after = ''] = /^(\D*)(\d+(?:\.\d+)*)(\D*)$/.exec(marker) ?? []
  if (parts !== undefined) {
    const count = Math.min(level + 1, parts.split('.').length)
    const places = Array.from({ length: count }, (_, part) => `%${level + 2 - count + part}`)
    return { numFmt: 'decimal', lvlText: before + places.join('.') + after }
  }
  const [, words = '', letters = '', end = ''] = /^((?:.*[^\p{L}])?)([a-z]{1,6})([^\p{L}]*)$/iu.exec(marker) ?? []
  const isRoman = (letters.length > 1 || /^i$/i.test(letters)) && ROMAN.has(letters.toUpperCase())
  if (!isRoman && letters.length !== 1) return undefined
  const size = letters === letters.toUpperCase() ? 'upper' : 'lower'
  return { numFmt: `${size}${isRoman ? 'Roman' : 'Letter'}`, lvlText: `${words}%${level + 1}${end}` }
}

function markItems(list: Element, level: number): void {
  for (const item of list.children) {
    if (item.localName === 'ol') markItems(item, level + 1)
    if (item.localName !== 'li') continue
    ;(item as HTMLElement).dataset.clause = String(Math.min(8, level))
    for (const inner of item.querySelectorAll(':scope > ol')) markItems(inner, level + 1)
  }
}
