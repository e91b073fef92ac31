// All words of the deck, slide by slide, with what the speaker has noted.

import { inParagraphs } from '../../../main/slides/painting'
import type { RenderNode } from '../../../main/slides/render/channels'
import type { TextLayout } from '../../../main/slides/render/text/channels'
import { layoutsIn, ownNodes, plainText } from '../deck/nodes'
import type { SlidesDesk } from './desk'

export async function deckText({ api, editor }: Pick<SlidesDesk, 'api' | 'editor'>): Promise<string> {
  const slides = await editor.readAll()
  // Slides left out of the show are still written, with a mark behind their number, and they
  // count: if the second is hidden, the third is still "# 3".
  const hidden = new Set(editor.snapshot.deck.slides.flatMap(({ id, isHidden }) => (isHidden ? id : [])))
  const notes = await Promise.all(slides.map(({ id }) => api.readNotes(id)))
  return slides
    .map(({ id, slide }, index) =>
      [
        `# ${index + 1}${hidden.has(id) ? ' (left out of the show)' : ''}`,
        ...ownNodes(slide).flatMap(linesOf),
        ...(notes[index]!.trim() ? [`Speaker notes: ${notes[index]}`] : []),
      ].join('\n'),
    )
    .join('\n\n')
}

/**
 * Groups are opened at any depth, so their texts stand in line with the others.
 */
function linesOf(node: RenderNode): string[] {
  if (node.type === 'group') return node.children.flatMap(linesOf)
  if (node.type !== 'table') return layoutsIn(node).flatMap(paragraphsOf)
  // A row is made of the cells with the same row number, in the order in which the numbers first
  // occur: cells of rows 0, 0, 1 give two lines.
  const rows = [...new Set(node.cells.map(({ row }) => row))].map(number => node.cells.filter(({ row }) => row === number))
  return rows.map(cells => `| ${cells.map(plainText).join(' | ')} |`)
}

/**
 * Lines that were wrapped within one paragraph are joined again with a blank, and paragraphs of
 * nothing but blanks are dropped.
 */
function paragraphsOf({ lines }: TextLayout): string[] {
  const paragraphs = inParagraphs(lines).map(own => own.map(({ runs }) => runs.map(({ text }) => text).join('')).join(' '))
  return paragraphs.filter(paragraph => paragraph.trim() !== '')
}
