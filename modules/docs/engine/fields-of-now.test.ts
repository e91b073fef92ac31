import { expect, test } from 'vitest'
import { parseDocx } from '../../../main/docx'
import { docxBytes } from '../../../test/fakes/docx'
import { tellNow } from './fields-of-now'

const mark = (kind: string, attributes = ''): string => `<w:r><w:fldChar w:fldCharType="${kind}"${attributes}/></w:r>`
const field = (instruction: string, lang = 'pt-PT', lock = ''): string =>
  `<w:p>${mark('begin', lock)}<w:r><w:instrText xml:space="preserve"> ${instruction} </w:instrText></w:r>${mark('separate')}` +
  `<w:r><w:rPr><w:lang w:val="${lang}"/></w:rPr><w:t>old</w:t></w:r>${mark('end')}</w:p>`

test('a date says today in the words of its text, as its picture wants, and one that is locked or made by others stays', async () => {
  const rows: [field: string, shown: string][] = [
    [field(`DATE \\@ "d 'de' MMMM 'de' yyyy" \\* MERGEFORMAT`), '5 de março de 2026'],
    [field('DATE \\@ "dddd, d. MMMM yyyy"', 'de-DE'), 'Donnerstag, 5. März 2026'],
    [field('DATE \\@ dd/MM/yy'), '05/03/26'],
    [field('DATE', 'en-GB'), '05/03/2026'],
    [field('DATE \\@ "MMM"', 'x-none'), 'Mar'],
    [field('TIME \\@ "h:mm am/pm"', 'en-US'), '2:07 PM'],
    [`<w:tbl><w:tr><w:tc>${field('DATE \\@ "MMMM"', 'pl-PL')}</w:tc></w:tr></w:tbl>`, 'marzec'],
    [
      '<w:p><w:fldSimple w:instr=" DATE \\@ &quot;d MMMM&quot; "><w:r><w:rPr><w:lang w:val="pl-PL"/></w:rPr><w:t>old</w:t></w:r></w:fldSimple></w:p>',
      '5 marca',
    ],
    [field('DATE \\@ "d"', 'pt-PT', ' w:fldLock="1"'), 'old'],
    [field('DATE \\h'), 'old'],
    [field('CREATEDATE \\@ "d"'), 'old'],
  ]
  const document = await parseDocx(await docxBytes(rows.map(([xml]) => xml).join('')))
  tellNow(document, new Date(2026, 2, 5, 14, 7))
  const shown = document.blocks.map(block => {
    const runs = 'runs' in block ? block.runs : block.type === 'table' ? block.table!.rows[0]![0]!.richParas![0]!.runs : []
    return runs.map(({ text }) => text).join('')
  })
  expect(shown).toEqual(rows.map(([, text]) => text))
})
