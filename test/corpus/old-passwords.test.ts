// Old workbooks that other programs have encrypted, each in another way.

import { read, utils } from '@e965/xlsx'
import { expect, test } from 'vitest'
import { decryptBinaryWorkbook } from '../../main/files/office-encryption/binary-workbook'
import { corpusFiles, readCorpusFile } from './files'

const PASSWORDS: Record<string, [password: string, start: string]> = {
  'encrypted-rc4.xls': ['password', '"A ZIP bomb is a variant'],
  'encrypted-xor.xls': ['abc', '1\n2\n3'],
}

for (const name of corpusFiles('xlsx', /^encrypted-.*\.xls$/)) {
  test(`${name} opens with its password, and with no other`, () => {
    const [password, start] = PASSWORDS[name]!
    const book = read(decryptBinaryWorkbook(readCorpusFile('xlsx', name), password)!)
    expect(utils.sheet_to_csv(book.Sheets[book.SheetNames[0]!]!).slice(0, start.length)).toBe(start)
    expect(() => decryptBinaryWorkbook(readCorpusFile('xlsx', name), 'abcd')).toThrow(expect.objectContaining({ code: 'wrong-password' }))
  })
}
