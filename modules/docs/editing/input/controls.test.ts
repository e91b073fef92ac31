// Forms filled in, saved and opened again.

import { expect, test } from 'vitest'
import { docxBytes } from '../../../../test/fakes/docx'
import { openFile, type OpenedFile } from '../../../../test/fakes/docs-file'
import { controlAt, dateFormatOf, itemsOf, otherSign, setControl, type ControlHere } from './controls'
import { writtenDate } from '../../popovers/written-date'

const run = (text: string, properties = ''): string => `<w:r><w:rPr>${properties}</w:rPr><w:t>${text}</w:t></w:r>`
const control = (properties: string, content: string): string =>
  `<w:sdt><w:sdtPr>${properties}</w:sdtPr><w:sdtContent>${content}</w:sdtContent></w:sdt>`
const question = (properties: string): string => control(`<w:showingPlcHdr/>${properties}`, run('Choose.', '<w:color w:val="808080"/>'))
const BOX = control('<w14:checkbox><w14:checked w14:val="0"/></w14:checkbox>', run('☐'))
const LIST = '<w:dropDownList><w:listItem w:value="Tax"/><w:listItem w:displayText="Court" w:value="2"/></w:dropDownList>'
const DATE = '<w:date w:fullDate="2020-01-01T00:00:00Z"><w:dateFormat w:val="d MMMM yyyy"/><w:lid w:val="pt-PT"/></w:date>'

/** The one around or beside the first of these words. */
function controlOf({ state }: OpenedFile, words: string): ControlHere {
  let place: number | undefined
  state.doc.descendants((node, at) => {
    if (node.text?.includes(words)) place ??= at
  })
  return controlAt(state.doc, place!)!
}

test('lists, dates and boxes are filled in, in a line and as a paragraph of their own', async () => {
  const questions = [question(LIST), question(DATE), BOX]
  for (const paragraphs of [
    questions.map(content => `<w:p>${run('To: ')}${content}</w:p>`),
    questions.map(content => content.replace(/<w:r>.*<\/w:r>/, text => `<w:p>${text}</w:p>`)),
  ]) {
    const file = await openFile(await docxBytes(paragraphs.join('')))
    const list = controlOf(file, 'Choose.')
    expect(itemsOf(list)).toEqual(['Tax', 'Court'])
    file.run(setControl(list, 'Court'))
    const date = controlOf(file, 'Choose.')
    const { format, language } = dateFormatOf(date)!
    file.run(setControl(date, writtenDate('2026-05-04', format, language)))
    const box = controlOf(file, '☐')
    file.run(setControl(box, otherSign(box)!))
    const { xml } = await file.reopened()
    for (const text of ['Court', '4 maio 2026', '☒']) expect(xml).toContain(`<w:r><w:t xml:space="preserve">${text}</w:t></w:r>`)
    expect(xml).toContain('<w14:checked w14:val="1"/>')
    expect(xml).not.toMatch(/showingPlcHdr|fullDate/)
    expect(xml.match(/<w:sdt>/g)).toHaveLength(3)
  }
})

test('a box with a sign that no font can have is ticked and saved, too', async () => {
  const box = control('<w14:checkbox><w14:checked w14:val="0"/><w14:checkedState w14:val="FFFFFFFF"/></w14:checkbox>', run('☐'))
  const file = await openFile(await docxBytes(`<w:p>${run('Paid: ')}${box}</w:p>`))
  const here = controlOf(file, '☐')
  file.run(setControl(here, otherSign(here)!))
  expect((await file.reopened()).xml).toContain('<w14:checked w14:val="1"/>')
})
