// Lists in the HTML of the clipboard: their numbers, and the paragraphs that word processors only count.

import { formatNumber } from '../../main/office-graphics/lists'

/** Of lists that come with one: "a)" is a point of a law. */
export type ListLetters = 'lowerLetter' | 'upperLetter' | 'lowerRoman' | 'upperRoman'

const LETTERS: Record<string, ListLetters> = {
  a: 'lowerLetter',
  'lower-alpha': 'lowerLetter',
  'lower-latin': 'lowerLetter',
  A: 'upperLetter',
  'upper-alpha': 'upperLetter',
  'upper-latin': 'upperLetter',
  i: 'lowerRoman',
  'lower-roman': 'lowerRoman',
  I: 'upperRoman',
  'upper-roman': 'upperRoman',
}
const INNER_LISTS = [undefined, { type: 'a', format: 'lowerLetter' }, { type: 'i', format: 'lowerRoman' }]
const MOST_LETTERED = 50
const MOST_NUMBER = 32_767
const OFFICE_LIST = /mso-list:\s*(l\d+)\s+level(\d)/i
const OFFICE_MARKER = /mso-list:\s*Ignore/i

/** By what a list counts, and from where. `letters` is missing for numbers. */
export function countOf(list: HTMLElement): { start: number; letters: ListLetters | undefined } {
  const item = list.querySelector<HTMLElement>(':scope > li')
  const told = Number.parseInt(list.getAttribute('start') ?? item?.getAttribute('value') ?? '1', 10)
  const letters = [list, item].map(one => one && (LETTERS[one.style.listStyleType] ?? LETTERS[one.getAttribute('type') ?? '']))
  return { start: told >= 0 && told <= MOST_NUMBER ? told : 1, letters: letters.find(Boolean) ?? undefined }
}

/** "1." at any level, and what numbered lists usually have inside of others. */
export function itemNumber(marker: string, ilvl: number): { value: string; type?: string } | undefined {
  const [, value] = /^(\d+)\.$/.exec(marker) ?? []
  if (value) return { value }
  const inner = INNER_LISTS[ilvl % 3]
  if (!inner || !/^[a-z]+\.$/.test(marker)) return undefined
  for (let count = 1; count <= MOST_LETTERED; count++) {
    if (marker === `${formatNumber(count, inner.format)}.`) return { value: String(count), type: inner.type }
  }
  return undefined
}

/** Items that tell their list and its depth in `data-in`, such as "ol1", become lists, and deeper ones lists inside of these. */
export function groupLists(parent: ParentNode): void {
  let open: HTMLElement[] = []
  for (const item of Array.from(parent.children)) {
    const [, name, depth] = /^(ul|ol)(\d)$/.exec((item as HTMLElement).dataset.in ?? '') ?? []
    if (!name) {
      open = []
      continue
    }
    delete (item as HTMLElement).dataset.in
    open.length = Math.min(open.length, Number(depth) + 1)
    if (open.length > 0 && open.length === Number(depth) + 1 && open.at(-1)!.localName !== name) open.pop()
    while (open.length <= Number(depth)) {
      const list = item.ownerDocument.createElement(name)
      // Word processors do not ask the items.
      const [value, type] = open.length === Number(depth) ? ['value', 'type'].map(told => item.getAttribute(told)) : []
      if (value && value !== '1') list.setAttribute('start', value)
      if (type) list.setAttribute('type', type)
      const outer = open.at(-1)
      if (outer) outer.append(list)
      else item.before(list)
      open.push(list)
    }
    open.at(-1)!.append(item)
  }
}

/**
 * Word processors copy the items of their lists as paragraphs, with the number or bullet beside the text. Afterwards they are lists, or have
 * their number in the text where no list counts so, as in copies of our own.
 */
export function writeOutLists(page: Document): void {
  const items = Array.from(page.querySelectorAll<HTMLElement>('[style*="mso-list"]')).flatMap(element => {
    const [, list, level] = OFFICE_LIST.exec(element.getAttribute('style')!) ?? []
    const span = [...element.querySelectorAll('span')].find(one => OFFICE_MARKER.test(one.getAttribute('style') ?? ''))
    const marker = (span?.textContent ?? '').replaceAll(/\s+/g, ' ').trim()
    return list && span ? [{ element, list, ilvl: Math.min(8, Number(level) - 1), span, marker }] : []
  })
  const isBullet = (marker: string): boolean => !/[\p{L}\p{N}]/u.test(marker) || marker === 'o'
  const inText = new Set(items.flatMap(({ list, marker, ilvl }) => (isBullet(marker) || itemNumber(marker, ilvl) ? [] : list)))
  for (const { element, list, ilvl, span, marker } of items) {
    if (!isBullet(marker) && inText.has(list)) {
      element.dataset.list = `0 ${ilvl}`
      const number = page.createElement('span')
      number.dataset.number = ''
      number.append(`${marker}\u00a0`)
      span.remove()
      element.prepend(number)
      continue
    }
    span.remove()
    const item = page.createElement('li')
    item.dataset.in = `${isBullet(marker) ? 'ul' : 'ol'}${ilvl}`
    for (const [name, value] of Object.entries(itemNumber(marker, ilvl) ?? {})) item.setAttribute(name, value)
    item.append(...element.childNodes)
    element.replaceWith(item)
  }
  for (const parent of new Set(Array.from(page.querySelectorAll('li[data-in]'), item => item.parentElement!))) groupLists(parent)
}
