// The columns of the hidden sheet. The first is as high as a page has room for text; what does not fit, the browser puts into further
// ones, out of sight: that stands on the next page.

/** Wider than any page. */
export const COLUMN_GAP = 10_000

export function columnCss(widthPx: number, heightPx: number): string {
  return `width:${widthPx}px;column-width:${widthPx}px;column-gap:${COLUMN_GAP}px;column-fill:auto;height:${heightPx}px`
}

export class NextPage {
  readonly #left: number

  constructor(sheet: HTMLElement) {
    this.#left = sheet.getBoundingClientRect().left
  }

  has(rect: DOMRect | undefined): boolean {
    return rect !== undefined && rect.left - this.#left > COLUMN_GAP / 2
  }

  hasAllOf(element: Element): boolean {
    return this.has(element.getClientRects()[0])
  }

  hasSomeOf(element: Element): boolean {
    return Array.from(element.getClientRects()).some(rect => this.has(rect))
  }
}
