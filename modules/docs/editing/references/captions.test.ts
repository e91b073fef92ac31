import { Selection, type Command } from 'prosemirror-state'
import { expect, test } from 'vitest'
import { docxBytes } from '../../../../test/fakes/docx'
import { openFile, type OpenedFile } from '../../../../test/fakes/docs-file'
import { liveLines } from '../../model/live-text'
import { findTargets, insertReference, referenceTargets } from './targets'

const run = (content: string): string => `<w:r>${content}</w:r>`
const words = (text: string): string => run(`<w:t xml:space="preserve">${text}</w:t>`)
const mark = (type: string): string => run(`<w:fldChar w:fldCharType="${type}"/>`)
const field = (instruction: string, text: string): string =>
  `${mark('begin')}${run(`<w:instrText> ${instruction} </w:instrText>`)}${mark('separate')}${words(text)}${mark('end')}`
const simple = (instruction: string, text: string): string => `<w:fldSimple w:instr=" ${instruction} ">${words(text)}</w:fldSimple>`

const caption = (number: string, { mark = '', name = 'Figure', switches = '\\* ARABIC', write = field } = {}): string =>
  `<w:p>${mark && `<w:bookmarkStart w:id="1" w:name="${mark}"/>`}${words(`${name} `)}${write(`SEQ ${name} ${switches}`, number)}` +
  `${mark && '<w:bookmarkEnd w:id="1"/>'}${words(' – Plan')}</w:p>`

const opened = async (...paragraphs: string[]): Promise<OpenedFile> => openFile(await docxBytes(paragraphs.join('')))
const lines = ({ state }: OpenedFile): string[] => liveLines(state.doc)
const dropFirst: Command = ({ doc, tr }, dispatch) => (dispatch!(tr.delete(0, doc.child(0).nodeSize)), true)
const repeatFirst: Command = ({ doc, tr }, dispatch) => (dispatch!(tr.insert(0, doc.child(0))), true)

test('captions are counted on when one goes or comes, each kind by itself, and references to them follow', async () => {
  const [one, other] = [field, simple].map(write => write('REF _Ref1 \\h', 'Figure 2'))
  const reference = `<w:p>${words('See ')}${one}${words(', ')}${other}</w:p>`
  const file = await opened(
    caption('1'),
    caption('I', { name: 'Table', switches: '\\* ROMAN' }),
    caption('2', { mark: '_Ref1', write: simple }),
    reference,
  )
  file.run(dropFirst)
  expect(lines(file)).toEqual(['Table I – Plan', 'Figure 1 – Plan', 'See Figure 1, Figure 1'])
  file.run(repeatFirst)
  expect(lines(await file.reopened())).toEqual(['Table I – Plan', 'Table II – Plan', 'Figure 1 – Plan', 'See Figure 1, Figure 1'])
})

test('a reference says the label of a caption alone, whatever other programs call the bookmark around it', async () => {
  const reference = `<w:p>${words('See ')}${field('REF _Plan \\h', 'Figure 2')}</w:p>`
  const file = await opened(caption('1'), caption('2', { mark: '_Plan' }), reference)
  file.run(dropFirst)
  expect(lines(file)).toEqual(['Figure 1 – Plan', 'See Figure 1'])
})

test('a reference can name a caption, by its number or its words, and follows it', async () => {
  const file = await opened(caption('1'), caption('2'), `<w:p>${words('See ')}</w:p>`)
  const atEnd: Command = ({ doc, tr }, dispatch) => (dispatch!(tr.setSelection(Selection.atEnd(doc))), true)
  const found = findTargets(referenceTargets(file.editor), 'figure 2')
  expect(found.map(({ number, words }) => [number, words])).toEqual([['Figure 2', '– Plan']])
  file.run(atEnd, insertReference(found[0]!))
  expect(lines(file).at(-1)).toBe('See Figure 2')
  const again = await file.reopened()
  again.run(dropFirst)
  expect(lines(again).at(-1)).toBe('See Figure 1')
})

test('numbers that are not those of their places stay, such as those of a chapter that counts on from another file', async () => {
  const file = await opened(caption('7'), caption('8'), caption('2', { name: 'Table', switches: '\\s 1' }))
  file.run(repeatFirst)
  expect(lines(file)).toEqual(['Figure 1 – Plan', 'Figure 7 – Plan', 'Figure 8 – Plan', 'Table 2 – Plan'])
})
