/*
 * Puts XE marks into two paragraphs of a small docx, sets an INDEX field behind them, and checks
 * the lines that replaceIndex makes of the marks. The document is then written out and opened
 * again, so the expected lines are those that survive in the file. The helpers build on one
 * another: `run` wraps content, and `begun` and `entry` put field characters around an
 * instruction.
 */
import { Selection, type Command } from 'prosemirror-state'
import { expect, test } from 'vitest'
import { docxBytes } from '../../../../test/fakes/docx'
import { openFile } from '../../../../test/fakes/docs-file'
import { liveLines } from '../../model/live-text'
import { indexAt, replaceIndex } from './index-terms'

const run = (content: string): string => `<w:r>${content}</w:r>`
const words = (text: string): string => run(`<w:t xml:space="preserve">${text}</w:t>`)
const mark = (type: string): string => run(`<w:fldChar w:fldCharType="${type}"/>`)
const begun = (instruction: string): string => `${mark('begin')}${run(`<w:instrText xml:space="preserve"> ${instruction} </w:instrText>`)}`
const entry = (instruction: string): string => `${begun(`XE ${instruction}`)}${mark('end')}`

const TEXT = [
  `<w:p>${words('One')}${entry('"Rent:monthly"')}${entry('"Água"')}</w:p>`,
  `<w:p>${words('Two')}${entry('"Rent:monthly"')}${entry('"Lease" \\t "See Rent"')}${entry('zoning')}</w:p>`,
].join('')

test.each([
  ['a line that waits for it', `<w:p>${begun('INDEX \\c "2"')}${mark('separate')}${words('?')}${mark('end')}</w:p>`],
  ['old lines', `<w:p>${begun('INDEX \\c "2"')}${mark('separate')}${words('Old, 7')}</w:p><w:p>${words('Other, 9')}${mark('end')}</w:p>`],
])('an index is made of the marks in the text, in the place of %s', async (_, old) => {
  const file = await openFile(await docxBytes(`${TEXT}${old}<w:p>${words('End')}</w:p>`))
  // The index stands behind the two paragraphs of TEXT, so their sizes add up to where it begins;
  // two further on lies inside its first paragraph, where indexAt finds it.
  const intoIndex: Command = ({ doc, tr }, dispatch) => {
    const at = doc.children.slice(0, 2).reduce((sum, { nodeSize }) => sum + nodeSize, 0)
    dispatch!(tr.setSelection(Selection.near(doc.resolve(at + 2))))
    return true
  }
  expect(indexAt(file.state)).toBeUndefined()
  // Marks in the first paragraph are on page 1 and later ones on page 2, so the term marked in
  // both gets "1, 2".
  const second = file.state.doc.firstChild!.nodeSize
  const paged = { pageNumberAt: (at: number) => (at < second ? '1' : '2') }
  file.run(intoIndex, replaceIndex({ paged, shown: file.editor.shown }))
  const again = await file.reopened()
  expect(liveLines(again.state.doc)).toEqual(['One', 'Two', 'Água, 1', 'Lease. See Rent', 'Rent', 'monthly, 1, 2', 'zoning, 2', 'End'])
  // It can be made anew: the field begins in its first line and ends in its last.
  again.run(intoIndex)
  expect(again.state.doc.textBetween(indexAt(again.state)!.from, indexAt(again.state)!.to, '|')).toBe(
    'Água, 1|Lease. See Rent|Rent|monthly, 1, 2|zoning, 2',
  )
})
