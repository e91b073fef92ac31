// All words of the deck, slide by slide.

import type { RenderNode } from '../../../main/slides/render/channels'
import type { TextLayout } from '../../../main/slides/render/text/channels'
import type { DeckEditor } from '../deck/deck-editor'

export async function deckText(editor: DeckEditor): Promise<string> {
  const slides = await editor.readAll()
  return slides
    .map(({ slide }, index) => [`# ${index + 1}`, ...slide.nodes.filter(node => !node.decoration).flatMap(textsOf)].join('\n'))
    .join('\n\n')
}

function textsOf(node: RenderNode): string[] {
  if (node.type === 'group') return node.children.flatMap(textsOf)
  const layouts =
    node.type === 'table' ? node.cells.map(({ text }) => text) : node.type === 'shape' || node.type === 'text' ? [node.text] : []
  return layouts.flatMap(layout => (layout ? paragraphsOf(layout) : []))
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
