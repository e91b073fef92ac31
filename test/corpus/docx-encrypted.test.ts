import { expect, test } from 'vitest'
import { parseDocx } from '../../main/docx'
import { decryptOfficeFile } from '../../main/files/office-encryption'
import { corpusFiles, readCorpusFile } from './files'

const PASSWORDS: Record<string, string> = {
  'encrypted-agile-sha1.docx': 'pass',
  'encrypted-agile-sha512.docx': 'Password1234_',
}

for (const name of corpusFiles('docx', /^encrypted/)) {
  test(`${name} opens with its password`, async () => {
    const { blocks } = await parseDocx(await decryptOfficeFile(readCorpusFile('docx', name), PASSWORDS[name]!))
    expect(blocks.length).toBeGreaterThan(0)
  })
}
