// All words of the deck, slide by slide.

import type { TextLayout } from '../../../main/slides/render/text/channels'
import type { DeckEditor } from '../deck/deck-editor'
import { layoutsIn, ownNodes } from '../deck/nodes'
import { inParagraphs } from '../../../main/slides/painting'

export async function deckText(editor: DeckEditor): Promise<string> {
  const slides = await editor.readAll()
  return slides
    .map(({ slide }, index) => [`# ${index + 1}`, ...ownNodes(slide).flatMap(layoutsIn).flatMap(paragraphsOf)].join('\n'))
    .join('\n\n')
}

function paragraphsOf({ lines }: TextLayout): string[] {
  const paragraphs = inParagraphs(lines).map(own => own.map(({ runs }) => runs.map(({ text }) => text).join('')).join(' '))
  return paragraphs.filter(paragraph => paragraph.trim() !== '')
}
