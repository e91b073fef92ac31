import { buildBlankDocx } from '../../../main/docx'
import { ZipArchive } from '../../../main/files/zip'

/** A Word file that any word processor opens, with the lines as its paragraphs; "# " begins a heading. */
export async function wordDocument(text: string): Promise<Uint8Array> {
  const zip = ZipArchive.open(await buildBlankDocx())
  const blank = (await zip.text('word/document.xml'))!
  zip.set(
    'word/document.xml',
    blank.replace('<w:p/>', () => text.split('\n').map(paragraph).join('')),
  )
  return zip.write()
}

function paragraph(line: string): string {
  const style = line.startsWith('# ') ? '<w:pPr><w:pStyle w:val="Heading1"/></w:pPr>' : ''
  const text = line.replace(/^# /, '').replace(/&/g, '&amp;').replace(/</g, '&lt;')
  return `<w:p>${style}<w:r><w:t xml:space="preserve">${text}</w:t></w:r></w:p>`
}
