/*
 * Opens small documents of three paragraphs, one in each of the heading styles 1 to 3, and checks
 * which levels `headingLevels` finds in them.
 */
import { expect, test } from 'vitest'
import { openFile } from '../../../../test/fakes/docs-file'
import { docxBytes } from '../../../../test/fakes/docx'
import { headingLevels } from './contents'

test('new contents name headings, and no clauses that are written in styles of headings', async () => {
  // Outline levels count from zero in the file: heading 1 has `w:val="0"`.
  const style = (level: number): string =>
    `<w:style w:type="paragraph" w:styleId="H${level}"><w:name w:val="heading ${level}"/><w:pPr><w:outlineLvl w:val="${level - 1}"/></w:pPr></w:style>`
  const styles = `<w:styles xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main">${[1, 2, 3].map(style).join('')}</w:styles>`
  const clause =
    'The lessee pays the rent in advance, without any deduction, to the account that the lessor names in writing from time to time. '
  // A clause ends the levels, not just its own: with one at level 2, the short "When" at level 3
  // is left out as well.
  for (const [second, third, expected] of [
    ['Rent', 'When', [1, 2, 3]],
    ['Rent', clause, [1, 2]],
    [clause, 'When', [1]],
  ] as const) {
    const body = ['Terms', second, third].map(
      (text, index) => `<w:p><w:pPr><w:pStyle w:val="H${index + 1}"/></w:pPr><w:r><w:t>${text}</w:t></w:r></w:p>`,
    )
    const { state, editor } = await openFile(await docxBytes(body.join(''), { 'word/styles.xml': styles }))
    // The two texts are the message, as they tell which case failed.
    expect(Array.from(headingLevels(state.doc, editor.shown.styles).values()), second + third).toEqual(expected)
  }
})
