// A press on a clause's number. The number is no element of its own: the style sheet draws it before the paragraph's text.

/** Answers what ends it. */
export function hearNumberPresses(text: HTMLElement, onPress: () => void): () => void {
  const listener = (event: MouseEvent): void => {
    const paragraph = (event.target as Element).closest<HTMLElement>('p[data-marker]')
    if (paragraph && event.detail === 1 && isOnNumber(paragraph, event)) onPress()
  }
  text.addEventListener('click', listener)
  return () => text.removeEventListener('click', listener)
}

/** The room up to the text belongs to the line, where people press to begin there. */
function isOnNumber(paragraph: HTMLElement, { clientX, clientY }: MouseEvent): boolean {
  const content = document.createRange()
  content.selectNodeContents(paragraph)
  const line = content.getClientRects()[0]
  if (!line || clientY < line.top || clientY > line.bottom) return false
  const { width, font, direction, textAlign, paddingInlineEnd } = getComputedStyle(paragraph, '::before')
  const zoom = paragraph.getBoundingClientRect().width / paragraph.offsetWidth
  const pen = document.createElement('canvas').getContext('2d')!
  pen.font = font
  const letters = pen.measureText(paragraph.dataset.marker!).width * zoom
  // Some end at their place instead of beginning there.
  const room = textAlign === 'end' ? parseFloat(paddingInlineEnd) * zoom + letters : parseFloat(width) * zoom
  const distance = direction === 'rtl' ? clientX - line.right : line.left - clientX
  return distance > room - letters && distance <= room
}
