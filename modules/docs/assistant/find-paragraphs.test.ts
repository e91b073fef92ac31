// @vitest-environment happy-dom
import type { Node } from 'prosemirror-model'
import { expect, test } from 'vitest'
import { clause, lease, listLevel, numberedBy, suggestIn, tabbed, textRun } from '../../../test/fakes/assisted-document'
import { openFile } from '../../../test/fakes/docs-file'
import { docxBytes } from '../../../test/fakes/docx'
import { liveWords } from '../model/live-text'
import { agreedText } from './told-text'

/** Behind these words. */
function endOf(doc: Node, words: string): number {
  let end = 0
  doc.descendants((node, at) => {
    if (node.text?.includes(words)) end = at + node.text.indexOf(words) + words.length
  })
  return end
}

test('several points of a list are changed and removed as they were told', async () => {
  const file = await openFile(
    await docxBytes(
      ['keys', 'parking space', 'cellar'].map(item => clause(0, textRun(item))).join(''),
      numberedBy(listLevel(0, '•', 'bullet')),
    ),
  )
  const told = await suggestIn(file, [
    { old: '- keys\n- parking space', new: '- two keys\n- parking space' },
    { old: '- parking space\n- cellar', new: '' },
  ])
  expect([told.includes('not done'), agreedText(file.editor)]).toEqual([false, '- two keys'])
})

test('a clause of several paragraphs is replaced or removed as it was copied, and no Markdown gets into a contract', async () => {
  const lines = ['Cláusula 1.ª', '1. São 900 €.', '2. Paga-se ao dia 1.', 'Cláusula 2.ª', '1. O foro é Lisboa.', 'Lisboa']
  const file = await openFile(await docxBytes(lines.map(line => `<w:p>${textRun(line)}</w:p>`).join('')))
  const told = await suggestIn(file, [
    { old: lines.slice(1, 3).join('\n'), new: '<p class="x">1. São **950 €**.</p>\n<p>2. Paga-se <b>ao dia 5</b>.</p>' },
    { old: lines.slice(3, 5).join('\n\n'), new: '' },
    { old: 'Cláusula 1.ª\n1. São 950 €.', new: 'Cláusula 1.ª\n1. Nada.\n2. Nada.' },
  ])
  expect(told.split('\n').map(line => line.slice(3, 13))).toEqual(['suggested ', 'suggested:', 'suggested ', ' "2." foll'])
  expect(agreedText(file.editor).split('\n')).toEqual(['Cláusula 1.ª', '1. Nada.', '2. Nada.', '2. Paga-se ao dia 5.', 'Lisboa'])
})

test('several lines in the place of one paragraph are paragraphs, and within one they are lines', async () => {
  const file = await openFile(await lease())
  await suggestIn(file, [
    { old: '1.1(a) due on the first', new: '1.1(a) due on the fifth\n1.1(b) paid in euros' },
    { old: '| Year | Rise |', new: '| Year\nand month | Rise |' },
  ])
  const lines = agreedText(file.editor).split('\n')
  expect(lines.slice(2, 6)).toEqual(['1.1(a) due on the fifth', '1.1(b) paid in euros', '| Year', 'and month | Rise |'])
})

test('a paragraph becomes a list below it, whatever blanks it has and whichever numbers are given', async () => {
  const file = await openFile(await lease())
  file.run((state, dispatch) => (dispatch?.(state.tr.insertText(' in 30\u00a0days', endOf(state.doc, 'due on the first'))), true))
  await suggestIn(file, [
    { old: '1.1(a) due on the first in 30 days', new: '(a) due:\n(b) on the first; and\n(c) in 30 days' },
    { old: '1.1(c) in 30 days', new: '1.1(d) in 40 days' },
  ])
  expect(agreedText(file.editor).split('\n').slice(2, 5)).toEqual(['1.1(a) due:', '1.1(b) on the first; and', '1.1(c) in 40 days'])
})

test('empty lines go where a model leaves them out, and hears how to where it does not', async () => {
  const file = await openFile(
    await docxBytes(['One', '', '', 'Two', '', 'Three', '', 'Four'].map(text => `<w:p>${textRun(text)}</w:p>`).join('')),
  )
  expect(await suggestIn(file, [{ old: '\n\nTwo', new: 'Two' }])).toContain('not done: only empty lines differ. To remove them, give')
  await suggestIn(file, [
    { old: 'One\n\n\nTwo\n\nThree', new: 'One\n\nTwo\n\nThree' },
    { old: 'Three\nFour', new: '' },
  ])
  expect(agreedText(file.editor)).toBe('One\n\nTwo\n')
})

test('paragraphs become more or fewer, and each change stands where it belongs', async () => {
  const file = await openFile(await lease())
  await suggestIn(file, [
    {
      old: '1 Rent\n1.1 The rent is 950 euros[^1]\n1.1(a) due on the first',
      new: '1 Rent\n1.1 The rent is 960 euros[^1]\n1.2 It rises each year.\n1.2(a) due on the fifth',
    },
  ])
  const lines = ['1 Rent', '1.1 The rent is 960 euros[^1]', '1.2 It rises each year.', '1.2(a) due on the fifth']
  for (const { editor } of [file, await file.reopened()]) expect(agreedText(editor).split('\n').slice(0, 4)).toEqual(lines)
  await suggestIn(file, [{ old: lines.slice(1).join('\n\n'), new: `${lines[1]!}\n\n1.1(a) due on the fifth` }])
  expect(agreedText(file.editor).split('\n').slice(0, 4)).toEqual([...lines.slice(0, 2), '1.1(a) due on the fifth', '| Year | Rise |'])

  const letter = await openFile(
    await docxBytes(['Dear Sirs,', '', '', '', 'Yours', 'Ana'].map(text => `<w:p>${textRun(text)}</w:p>`).join('')),
  )
  await suggestIn(letter, [
    { old: 'Dear Sirs,\n\n\n\nYours', new: 'Dear Sirs,\n\nWe agree.\n\nYours' },
    { old: 'Yours\nAna', new: 'Yours\n\nAna\nEva' },
  ])
  expect(agreedText(letter.editor)).toBe('Dear Sirs,\n\nWe agree.\n\nYours\nAna\nEva')
  await suggestIn(letter, [{ old: 'We agree.\n\nYours', new: 'We agree.\nWe pay.\n\nYours' }])
  expect(agreedText(letter.editor)).toContain('\n\nWe agree.\nWe pay.\n\nYours')
})

test('what is made of several paragraphs takes their place, and what is added to them follows the last one', async () => {
  const lines = ['Papers', 'Deed (Ana)', 'Tax (Rui)', 'Signed']
  const file = await openFile(await docxBytes(lines.map(text => `<w:p>${textRun(text)}</w:p>`).join('')))
  const told = await suggestIn(file, [
    { old: 'Deed (Ana)\nTax (Rui)', new: '', html: '<p>Deed: Ana</p><p>Tax: Rui</p>' },
    { old: 'Papers\nDeed: Ana', new: 'All papers\nThe deed: Ana', add_after: ['Map: Eva'] },
    { old: 'Map: Eva\nTax: Rui', html: '<p>Plan: Rui</p>' },
  ])
  expect(told.split('\n')[0]).toBe('1: suggested: “Deed (Ana) Tax (Rui)” is replaced')
  expect(agreedText(file.editor).split('\n')).toEqual(['All papers', 'The deed: Ana', 'Map: Eva', 'Tax: Rui', 'Plan: Rui', 'Signed'])
})

test('two clauses change places, each with its lines as they were', async () => {
  const heading = (text: string): string =>
    `<w:p><w:pPr><w:jc w:val="center"/></w:pPr><w:r><w:rPr><w:b/></w:rPr><w:t>${text}</w:t></w:r></w:p>`
  const [works, deposit] = [['1. Não há obras.', '2. As que haja ficam.'], ['A caução é de 1.900 €.']]
  const old = ['Cláusula 4.ª', '(Obras)', ...works, 'Cláusula 5.ª', '(Caução)', ...deposit]
  const file = await openFile(
    await docxBytes(
      old.map(text => (/^[C(]/.test(text) ? heading(text) : `<w:p>${textRun(text)}</w:p>`)).join('') + `<w:p>${textRun('Coimbra')}</w:p>`,
    ),
  )
  const now = ['Cláusula 4.ª', '(Caução)', ...deposit, 'Cláusula 5.ª', '(Obras)', ...works]
  const told = await suggestIn(file, [
    { old: old.slice(0, 4).join('\n'), new: now.slice(0, 3).join('\n') },
    { old: old.slice(4).join('\n'), new: now.slice(3).join('\n') },
  ])
  expect(told).not.toContain('not done')
  expect(agreedText(file.editor).split('\n')).toEqual([...now, 'Coimbra'])
})

test('several paragraphs are found where a model gives blanks for their tabs, which stay', async () => {
  const lines = ['1.\tA renda é de 900 €.', '2.\tPaga-se ao dia 1.', '3.\tSobe com a inflação.', '4.\tNão há caução.']
  const file = await openFile(await docxBytes(lines.map(tabbed).join('')))
  await suggestIn(file, [
    { old: '1. A renda é de 900 €.\n2. Paga-se ao dia 1.', new: '1. A renda é de 950 €.\n2. Paga-se ao dia 1.' },
    { old: '3. Sobe com a inflação.\n4. Não há caução.', new: '3. Sobe com a inflação.\n4. Não há caução.\n5. Não há obras.' },
  ])
  const expected = [lines[0]!.replace('900', '950'), ...lines.slice(1), '5.\tNão há obras.']
  expect(agreedText(file.editor).split('\n')).toEqual(expected)
  await suggestIn(file, [{ old: '1. A renda é de 950 €.\n2. Paga-se ao dia 1.', new: '' }])
  expect(agreedText(file.editor).split('\n')).toEqual(expected.slice(2))
})

test('clauses whose headings have two lines in one paragraph are written anew, with others between them', async () => {
  const heading = (...lines: string[]): string => `<w:p>${lines.map(textRun).join('<w:r><w:br/></w:r>')}</w:p>`
  const body =
    heading('Cláusula 1.ª', '(Renda)') +
    tabbed('1. São 900 €.') +
    heading('Cláusula 2.ª', '(Foro)') +
    tabbed('É o do Porto.') +
    tabbed('Porto')
  const old = ['Cláusula 1.ª', '(Renda)', '1. São 900 €.', 'Cláusula 2.ª', '(Foro)', 'É o do Porto.']
  for (const now of [
    [...old.slice(0, 3), '2. Paga-se ao dia 1.', ...old.slice(3)],
    [...old.slice(0, 3), 'Cláusula 2.ª', '(Obras)', 'Não há obras.', 'Cláusula 3.ª', ...old.slice(4)],
    ['Cláusula 1.ª', '(Foro)', 'É o do Porto.'],
  ]) {
    const file = await openFile(await docxBytes(body))
    expect(await suggestIn(file, [{ old: old.join('\n'), new: now.join('\n') }])).toMatch(/^1: suggested/)
    expect(agreedText(file.editor).split('\n')).toEqual([...now, 'Porto'])
    const headings = file.state.doc.children.filter(node => node.attrs.change?.kind !== 'del' && liveWords(node).startsWith('Cláusula'))
    expect(headings.every(node => liveWords(node).includes('\n('))).toBe(true)
  }
})

test('a clause that goes leaves one empty line between the others', async () => {
  const lines = ['Clause 1', 'Rent.', '', 'Clause 2', 'Works.', '', 'Clause 3', 'Law.']
  const file = await openFile(await docxBytes(lines.map(tabbed).join('')))
  expect(await suggestIn(file, [{ old: 'Clause 2\nWorks.', new: '' }])).toContain('“Clause 2 Works.” is deleted')
  expect(agreedText(file.editor).split('\n')).toEqual([...lines.slice(0, 3), ...lines.slice(6)])
  const other = await openFile(await docxBytes(lines.map(tabbed).join('')))
  await suggestIn(other, [{ old: 'Clause 2\nWorks.', new: '', html: '<p>Clause 2: None.</p>' }])
  expect(agreedText(other.editor).split('\n')).toEqual([...lines.slice(0, 3), 'Clause 2: None.', ...lines.slice(5)])
})
