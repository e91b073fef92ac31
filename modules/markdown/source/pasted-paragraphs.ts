// Paragraphs of documents are lines of the plain text that comes with them. A note would run them together.

const PIECES = 'p, h1, h2, h3, h4, h5, h6, li'
const HEADING = /^h([1-6])$/

/** The plain text with an empty line behind each paragraph. Undefined where its lines are not those of the document. */
export function paragraphsSource(html: string, text: string): string | undefined {
  if (!html.includes('<p')) return undefined
  const { body } = new DOMParser().parseFromString(html, 'text/html')
  const pieces = [...body.querySelectorAll(PIECES)].filter(piece => !piece.querySelector(PIECES))
  const lines = text.replace(/\r?\n$/, '').split(/\r?\n/)
  const counts = pieces.map(piece => piece.querySelectorAll('br').length + 1)
  if (pieces.length < 2 || counts.reduce((sum, count) => sum + count, 0) !== lines.length) return undefined
  let source = ''
  let wasItem = false
  for (const [at, piece] of pieces.entries()) {
    const words = lines.splice(0, counts[at]).join('\n')
    if (!words.trim()) continue
    const isItem = piece.closest('li') !== null
    const level = HEADING.exec(piece.localName)?.[1]
    if (source) source += wasItem && isItem ? '\n' : '\n\n'
    source += (level ? `${'#'.repeat(Number(level))} ` : '') + words
    wasItem = isItem
  }
  return source
}
