import { expect, test } from 'vitest'
import { buildXlsx } from '../../../../test/fakes/xlsx'
import { ZipArchive } from '../../../files/zip'
import { forgetLostTexts } from './lost-texts'

const LIST = 'xl/sharedStrings.xml'
const [DATA, OTHER] = ['xl/worksheets/sheet1.xml', 'xl/worksheets/sheet2.xml']
const shows = (text: number): string => `<c t="s"><v>${text}</v></c>`

test('texts that no cell shows any more leave the file, and all others stay where they are', async () => {
  const sheets = {
    Data: `<row>${shows(0)}<c t="s"/><c><v>1</v></c>${shows(1)}${shows(2)}${shows(3)}</row>`,
    // As other programs may write it.
    Other: `<x:row><x:c r="A1" t = 's' ><x:f>A1</x:f><x:v xml:space="preserve"> 2 </x:v></x:c></x:row>`,
  }
  const sharedStrings = '<si><t>kept</t></si><si><r><t>gone</t></r></si><si><t>elsewhere</t></si><si/><si><t>never shown</t></si>'
  const bytes = await buildXlsx({ sheets, sharedStrings })
  const archive = ZipArchive.open(bytes)
  const listed = async (): Promise<string> => /<si>.*(?=<\/sst>)/.exec((await archive.text(LIST))!)![0]
  expect(await forgetLostTexts(ZipArchive.open(bytes), archive, [DATA!])).toEqual([])
  // A number is no text.
  archive.set(DATA!, `<worksheet><sheetData><row>${shows(0)}<c><v>1</v></c></row></sheetData></worksheet>`)
  expect(await forgetLostTexts(ZipArchive.open(bytes), archive, [DATA!])).toEqual([LIST])
  expect(await listed()).toBe(sharedStrings.replace('<r><t>gone</t></r>', ''))
  archive.remove(OTHER!)
  await forgetLostTexts(ZipArchive.open(bytes), archive, [DATA!, OTHER!])
  expect(await listed()).toBe('<si><t>kept</t></si><si></si><si></si><si/><si><t>never shown</t></si>')
})
