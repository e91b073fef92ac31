const PAGE_MARKER = /^## Page (\d+)\s*$/gm
/** More pages than any document has; a marker beyond it is a line of the text. */
const MOST_PAGES = 20_000

/** The text by its pages, as the service marks them; nothing when it marks none. A page without a marker is empty. */
export function splitPages(text: string): string[] | null {
  const markers = [...text.matchAll(PAGE_MARKER)].filter(([, number]) => Number(number) <= MOST_PAGES)
  if (markers.length === 0) return null
  const pages = Array<string>(Math.max(...markers.map(([, number]) => Number(number)))).fill('')
  markers.forEach((marker, index) => {
    const number = Number(marker[1])
    if (number > 0) pages[number - 1] = text.slice(marker.index + marker[0].length, markers[index + 1]?.index).trim()
  })
  const preamble = text.slice(0, markers[0]!.index).trim()
  if (preamble && pages.length > 0) pages[0] = pages[0] ? `${preamble}\n\n${pages[0]}` : preamble
  return pages
}
