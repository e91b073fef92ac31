// All words of the deck, slide by slide.

import type { TextLayout } from '../../../main/slides/render/text/channels'
import type { DeckEditor } from '../deck/deck-editor'
import { layoutsIn, ownNodes } from '../deck/nodes'

export async function deckText(editor: DeckEditor): Promise<string> {
  const slides = await editor.readAll()
  return slides
    .map(({ slide }, index) => [`# ${index + 1}`, ...ownNodes(slide).flatMap(layoutsIn).flatMap(paragraphsOf)].join('\n'))
    .join('\n\n')
}

function paragraphsOf({ lines }: TextLayout): string[] {
  const paragraphs: string[] = []
  for (const { runs, paraStart } of lines) {
    const words = runs.map(({ text }) => text).join('')
    if (paraStart || paragraphs.length === 0) paragraphs.push(words)
    else paragraphs[paragraphs.length - 1] += ` ${words}`
  }
  return paragraphs.filter(paragraph => paragraph.trim() !== '')
}
