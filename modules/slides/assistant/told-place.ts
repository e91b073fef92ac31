import { hasText, nameOf, plainText } from '../deck/nodes'
import type { SlidesDesk } from '../desk/desk'

/** The slide that is shown, and what is selected on it, by the names that the tools take. */
export function toldPlace({ editor }: SlidesDesk): string {
  const { deck, slideId } = editor.snapshot
  const number = deck.slides.findIndex(({ id }) => id === slideId) + 1
  if (number === 0) return ''
  const selected = editor.selection.map(({ node }) => {
    const words = hasText(node) ? plainText(node) : ''
    return `"${nameOf(node)}" (${node.type}${words && `: ${words}`})`
  })
  return `Slide ${number} of ${deck.slides.length} is shown, with the id ${slideId}.${selected.length > 0 ? ` Selected on it: ${selected.join(', ')}` : ''}`
}
