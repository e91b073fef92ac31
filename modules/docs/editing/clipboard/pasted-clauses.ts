// Clauses in the HTML of word processors. A list there counts 1, a, i wherever it is read; only its numbers, or the headings in it, tell that
// it counts 1, 1.1, 1.1.1. It is marked as in copies of our own, and its clauses count on in the contract that they are put into.

const NUMBER_IN_PARTS = /^\W*\d+\.\d/
const OFFICE_LIST = /mso-list:\s*(l\d+)\s+level(\d)/i
const HEADING_IN_ITEM = ':scope > li > :is(h1, h2, h3, h4, h5, h6)'

export function markClauses(page: Document): void {
  const paragraphs = Array.from(page.querySelectorAll<HTMLElement>('[style*="mso-list"]')).flatMap(element => {
    const [, list, level] = OFFICE_LIST.exec(element.getAttribute('style')!) ?? []
    return list ? [{ element, list, level: Number(level) - 1 }] : []
  })
  const clauses = new Set(paragraphs.flatMap(({ element, list }) => (NUMBER_IN_PARTS.test(element.textContent ?? '') ? list : [])))
  for (const { element, list, level } of paragraphs) if (clauses.has(list)) element.dataset.clause = String(level)
  for (const list of page.querySelectorAll('ol')) {
    if (!list.parentElement?.closest('ol, ul') && list.querySelector(HEADING_IN_ITEM)) markItems(list, 0)
  }
}

function markItems(list: Element, level: number): void {
  for (const item of list.children) {
    if (item.localName === 'ol') markItems(item, level + 1)
    if (item.localName !== 'li') continue
    ;(item as HTMLElement).dataset.clause = String(Math.min(8, level))
    for (const inner of item.querySelectorAll(':scope > ol')) markItems(inner, level + 1)
  }
}
