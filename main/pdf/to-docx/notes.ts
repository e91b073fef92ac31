// Footnotes, which the document numbers anew.

import type { DocxSaveOptions, FinalBlock, ParagraphFormat } from '../../docx'
import type { IrPage } from '../layout'
import { indentFormat, indentsOf } from './indents'
import type { ListNumbering } from './list-numbering'
import type { PageGeometry } from './page-geometry'
import { generated, itemOf } from './paragraphs'
import { paragraphRuns } from './runs'

/**
 * Notes take no distances from the page; every paragraph built below starts from this format, and
 * `format` in the loop only adds indents and list settings to it.
 */
const SINGLE_SPACING: ParagraphFormat = { spaceAfter: 0, lineSpacing: 1 }

export function notesToSave(
  pages: readonly IrPage[],
  { marginLeftPt, contentWidthPt }: PageGeometry,
  numbering: ListNumbering,
): NonNullable<DocxSaveOptions['stories']> {
  const column = { leftPt: marginLeftPt, rightPt: marginLeftPt + contentWidthPt }
  const notes = pages.flatMap(({ footnotes = [] }) => footnotes)
  return Object.fromEntries(
    notes.map(({ id, blocks }) => {
      const indents = indentsOf(blocks, column)
      const paragraphs = blocks.map((block, index): FinalBlock => {
        // The mark's own run goes, since `generated` text would repeat it. Empty runs must go here
        // too: the first run left is the one that gets the space after the number, and a space
        // before an empty run would be lost on it.
        const runs = paragraphRuns(block).filter(run => !run.noteRef && run.text !== '')
        // The first one begins with the number of the note.
        if (index === 0)
          return generated('paragraph', {
            format: SINGLE_SPACING,
            runs: runs.map((run, at) => (at === 0 ? { ...run, text: ` ${run.text}` } : run)),
          })
        // `indentsOf` was given these same block objects, and the map is keyed by the object
        // itself, so a copied block would not be found.
        const own = indents.get(block)!
        const format = { ...SINGLE_SPACING, ...indentFormat(own) }
        const item = block.list && itemOf(block, block.list, own, numbering)
        return item
          ? generated('listItem', { format: { ...format, ...item.format }, runs, list: item.list })
          : generated('paragraph', { format, runs })
      })
      // If two notes had one id, the later would replace the earlier in the resulting object.
      return [`footnote:${id}`, paragraphs]
    }),
  )
}
