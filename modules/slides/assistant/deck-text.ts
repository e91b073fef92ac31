// All words of the deck, slide by slide, with what the speaker has noted and others have said.

import { inParagraphs } from '../../../main/slides/painting'
import type { RenderNode } from '../../../main/slides/render/channels'
import type { TextLayout } from '../../../main/slides/render/text/channels'
import { layoutsIn, ownNodes, paragraphsOf, plainText } from '../deck/nodes'
import type { SlidesDesk } from '../desk/desk'

/**
 * Slides, notes and details are matched by their index, so all three must keep the order of
 * `slides`. If one reading fails, the whole text fails.
 */
export async function deckText({ api, editor }: Pick<SlidesDesk, 'api' | 'editor'>): Promise<string> {
  const slides = await editor.readAll()
  const hidden = new Set(editor.snapshot.deck.slides.flatMap(({ id, isHidden }) => (isHidden ? id : [])))
  const notes = await api.readNotes(slides.map(({ id }) => id))
  const details = await Promise.all(slides.map(({ id }) => api.readSlideDetails(id)))
  // Numbers count from 1 and include hidden slides, which are marked instead of skipped. Blank
  // notes get no line.
  return slides
    .map(({ id, slide }, index) =>
      [
        `# ${index + 1}${hidden.has(id) ? ' (left out of the show)' : ''}`,
        ...ownNodes(slide).flatMap(linesOf),
        ...(notes[index]!.trim() ? [`Speaker notes: ${notes[index]}`] : []),
        ...(details[index]?.comments ?? []).map(({ author, dt, text }) => `Comment by ${author}, ${dt.slice(0, 10)}: ${text}`),
      ].join('\n'),
    )
    .join('\n\n')
}

/**
 * Groups are opened at any depth. A table gives one line for each row, in the order in which row
 * numbers first appear among its cells.
 */
function linesOf(node: RenderNode): string[] {
  if (node.type === 'group') return node.children.flatMap(linesOf)
  if (node.type !== 'table') return layoutsIn(node).flatMap(markedParagraphs)
  const rows = [...new Set(node.cells.map(({ row }) => row))].map(number => node.cells.filter(({ row }) => row === number))
  return rows.map(cells => `| ${cells.map(plainText).join(' | ')} |`)
}

/** With their bullets and numbers. */
function markedParagraphs(text: TextLayout): string[] {
  // A bullet is a run in the first line of its paragraph. The list has an entry for each
  // paragraph, an empty one where there is no bullet, so that `at` fits below.
  const markers = inParagraphs(text.lines).map(([first]) => first?.runs.find(({ isBullet }) => isBullet)?.text ?? '')
  // Paragraphs without words are dropped, even if they have a bullet. "2." and "The cap" give "2.
  // The cap"; without a marker, trimming removes the leading space.
  return paragraphsOf({ text }).flatMap((words, at) => (words ? `${markers[at]} ${words}`.trim() : []))
}
