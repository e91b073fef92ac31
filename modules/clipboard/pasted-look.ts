// What HTML of other programs says of its words, the same for every editor that it is pasted into.

export interface PastedLook {
  bold?: boolean
  italic?: boolean
  underline?: boolean
  strike?: boolean
}

const LEFT_OUT = /^(?:SCRIPT|STYLE|META|LINK|TITLE|HEAD|TEMPLATE|IFRAME|OBJECT|EMBED|SVG|MATH|NOSCRIPT|INPUT|BUTTON|SELECT|TEXTAREA)$/i
const LOOKS: Partial<Record<string, PastedLook>> = {
  B: { bold: true },
  STRONG: { bold: true },
  TH: { bold: true },
  I: { italic: true },
  EM: { italic: true },
  U: { underline: true },
  INS: { underline: true },
  S: { strike: true },
  STRIKE: { strike: true },
  DEL: { strike: true },
}

/** Whether a document gets what stands in the element. */
export function isPasted(element: HTMLElement): boolean {
  if (LEFT_OUT.test(element.nodeName)) return false
  // The number or bullet of a word processor's list stands in the text as well.
  const isMarker = /mso-list:\s*Ignore/i.test(element.getAttribute('style') ?? '')
  return !isMarker && element.style.display !== 'none'
}

/** The style counts more than the element: some programs put all that is copied into a "b" that is not bold. */
export function pastedLook({ style, tagName }: HTMLElement): PastedLook {
  const { fontWeight, fontStyle, textDecoration, textDecorationLine } = style
  const lines = `${textDecoration} ${textDecorationLine}`
  return {
    ...LOOKS[tagName],
    ...(fontWeight && { bold: fontWeight === 'bold' || Number(fontWeight) >= 600 }),
    ...(fontStyle && { italic: fontStyle === 'italic' }),
    ...(lines.includes('underline') && tagName !== 'A' && { underline: true }),
    ...(lines.includes('line-through') && { strike: true }),
  }
}

/** Word processors write it as an element or a style, and some only tell how far a word is moved. */
export function raisedLook({ style: { verticalAlign }, tagName }: HTMLElement): 'sup' | 'sub' | undefined {
  const points = Number(/^-?[\d.]+(?=pt$)/.exec(verticalAlign)?.[0] ?? 0)
  if (tagName === 'SUP' || verticalAlign === 'super' || points > 0) return 'sup'
  return tagName === 'SUB' || verticalAlign === 'sub' || points < 0 ? 'sub' : undefined
}

const CELL_LOOKS = ['font-weight', 'font-style', 'text-decoration', 'color', 'background-color', 'text-align']

/** Spreadsheets put the looks of their cells into classes. Afterwards the cells have them themselves, and those in `more`. */
export function writeOutCellLooks(page: Document, more: readonly string[] = []): void {
  const rules = [...page.querySelectorAll('style')].map(style => (style.textContent ?? '').replaceAll(/<!--|-->/g, '')).join('\n')
  if (rules === '') return
  const sheet = new CSSStyleSheet()
  sheet.replaceSync(rules)
  const looks = new Map(
    [...sheet.cssRules].flatMap(rule => (rule instanceof CSSStyleRule ? [[rule.selectorText, rule.style] as const] : [])),
  )
  for (const cell of page.querySelectorAll<HTMLElement>('td[class], th[class]')) {
    for (const name of [...CELL_LOOKS, ...more]) {
      const told = [...cell.classList].map(one => looks.get(`.${one}`)?.getPropertyValue(name)).find(Boolean)
      if (told && !cell.style.getPropertyValue(name)) cell.style.setProperty(name, told)
    }
  }
}

/** Where a link leads, if that is somewhere a document may lead to. */
export function pastedAddress(element: HTMLElement): string | undefined {
  const address = element.tagName === 'A' ? (element.getAttribute('href') ?? '') : ''
  return /^(?:https?:|mailto:)/i.test(address) ? address : undefined
}
