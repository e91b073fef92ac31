// Tables on paper: nobody can scroll there to what does not fit.

/** Between the margins of A4, which is narrower than other usual paper. */
const PAPER_PX = 670
/** Of the letters of the text. */
const SIZES = [0.9, 0.8, 0.7, 0.6]
const LONG_WORD = /\S{25,}/g
const PIECE = /.{8}/gsu

/** `block` is in no document. Tables that are too wide get less room around their words, places where long ones may break, and smaller letters in the end. */
export function fitTables(block: HTMLElement): void {
  const tables = block.querySelectorAll('table')
  if (tables.length === 0) return
  const place = document.createElement('div')
  place.className = 'markdown-text'
  place.style.cssText = 'position: fixed; visibility: hidden; inset: 0 auto auto 0; width: 0; max-width: none; padding: 0'
  place.append(block)
  document.body.append(place)
  for (const table of tables) fit(table)
  block.remove()
  place.remove()
}

function fit(table: HTMLElement): void {
  const isTooWide = (): boolean => {
    const { cssText } = table.style
    table.style.cssText += '; display: table; width: min-content; max-width: none'
    const width = table.offsetWidth
    table.style.cssText = cssText
    return width > PAPER_PX
  }
  if (!isTooWide()) return
  table.style.setProperty('--space-3', '0.3em')
  breakLongWords(table)
  for (const size of SIZES) {
    if (!isTooWide()) return
    table.style.fontSize = `${size}em`
  }
  if (isTooWide()) table.style.overflowWrap = 'anywhere'
}

function breakLongWords(table: HTMLElement): void {
  const texts = document.createTreeWalker(table, NodeFilter.SHOW_TEXT)
  const found: Text[] = []
  while (texts.nextNode()) if (texts.currentNode.nodeValue!.search(LONG_WORD) >= 0) found.push(texts.currentNode as Text)
  for (const text of found) {
    const parts = text.data.replace(LONG_WORD, word => word.replace(PIECE, '$&\0')).split('\0')
    text.replaceWith(...parts.flatMap((part, index) => (index === 0 ? [part] : [document.createElement('wbr'), part])))
  }
}
