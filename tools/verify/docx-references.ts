// Contracts with fifty clauses are edited at random. After each edit every reference names its clause as a reader finds it by counting, and
// what is saved from time to time says the same in an office program of others.

import { docxBytes } from '../../test/fakes/docx'
import { pageBrowser } from '../../test/fakes/browser-page'
import type { SavedContract } from '../../test/fakes/docs-contract'
import type { Office } from '../readers/office'

const CONTRACTS = 12
const EDITS = 60
/**
 * The names K0K to K49K come from this count. The clause levels repeat after five, so a multiple
 * of five ends with a whole group.
 */
const CLAUSES = 50
const PACKAGE = 'http://schemas.openxmlformats.org/package/2006'

export async function verify(office: Office): Promise<string[]> {
  const browser = pageBrowser()
  const problems: string[] = []
  // The file is built once. All contracts start from the same bytes and differ by their seed.
  const bytes = Buffer.from(await contract()).toString('base64')
  try {
    for (let seed = 1; seed <= CONTRACTS; seed++) problems.push(...(await problemsOf(seed)))
  } finally {
    await browser.end()
  }
  return problems

  function problemsOf(seed: number): Promise<string[]> {
    return browser.inDocsPage(async page => {
      // The page keeps the contract between calls: editContract and savedContract take no
      // arguments and work on what was begun here.
      await page.evaluate(([file, start]) => globalThis.beginContract(file, start), [bytes, seed] as const)
      const done: string[] = []
      for (let count = 1; count <= EDITS; count++) {
        const { edit, problems: found } = await page.evaluate(() => globalThis.editContract())
        done.push(edit)
        // The office program is asked after edits 10, 20 and so on, six times in a contract of 60
        // edits. Its findings join those of the page, so one check below handles both.
        if (count % 10 === 0) found.push(...(await elsewhere(await page.evaluate(() => globalThis.savedContract()), office)))
        // What follows from one fault is no news.
        if (found.length > 0) return found.slice(0, 3).map(problem => `contract ${seed}, after ${done.slice(-6).join(', ')}: ${problem}`)
      }
      return []
    }, 'test/fakes/docs-contract.ts')
  }
}

/**
 * Compares the number that each reference should show with the one in the office program's text of
 * the saved file.
 */
async function elsewhere({ base64, references }: SavedContract, office: Office): Promise<string[]> {
  const text = await office.textOf(Buffer.from(base64, 'base64'), 'docx')
  // Finds "see K7K at 2.1" and maps K7K to "2.1". A number ends at a semicolon or a line break. If
  // a clause is referred to more than once, the last place in the text counts.
  const shown = new Map(Array.from(text.matchAll(/see (K\d+K) at ([^;\n]*)/g), ([, name, number]) => [name, number!.trim()]))
  return references.flatMap(([name, number]) => {
    // This is undefined if the text has no such reference. That differs from any number and is
    // told as a problem.
    const there = shown.get(name)
    // Every program has words of its own for a clause that is gone.
    const isSame = there === number || (number.startsWith('Error') && there?.startsWith('Error'))
    return isSame ? [] : [`another program says "${there}" of ${name}, instead of "${number}"`]
  })
}

/**
 * Builds a contract whose numbers stand nowhere in its text: they follow from the levels and the
 * numbering part, so each program has to count for itself.
 */
function contract(): Promise<Uint8Array> {
  const namespace = 'xmlns:w="http://schemas.openxmlformats.org/wordprocessingml/2006/main"'
  const level = (ilvl: number, text: string, format: string): string =>
    `<w:lvl w:ilvl="${ilvl}"><w:start w:val="1"/><w:numFmt w:val="${format}"/><w:lvlText w:val="${text}"/></w:lvl>`
  // In a level's text, %1 stands for the number of the first level and %2 for that of the second.
  // The third shows its own letter alone, as "(a)".
  const levels = level(0, '%1.', 'decimal') + level(1, '%1.%2', 'decimal') + level(2, '(%3)', 'lowerLetter')
  const paragraph = (text: string, pPr = ''): string => `<w:p><w:pPr>${pPr}</w:pPr><w:r><w:t>${text}</w:t></w:r></w:p>`
  const clauses = Array.from({ length: CLAUSES }, (_, index) => {
    // Five clauses make a group: with indexes 0 to 4 they are numbered 1., 1.1, (a), (b) and 1.2,
    // and index 5 begins again with 2. Fifty clauses give ten groups.
    const ilvl = [0, 1, 2, 2, 1][index % 5]!
    const style = ilvl === 0 ? '<w:pStyle w:val="Heading1"/>' : ''
    // One to four sentences, so that clauses differ in length.
    const words = 'The seller delivers all documents within thirty days. '.repeat(1 + (index % 4))
    // The K at the end keeps names apart: K1K is not found within K12K, as K1 would be.
    return paragraph(`K${index}K: ${words}`, `${style}<w:numPr><w:ilvl w:val="${ilvl}"/><w:numId w:val="1"/></w:numPr>`)
  })
  const styles =
    '<w:style w:type="paragraph" w:default="1" w:styleId="Normal"><w:name w:val="Normal"/></w:style>' +
    '<w:style w:type="paragraph" w:styleId="Heading1"><w:name w:val="heading 1"/><w:pPr><w:outlineLvl w:val="0"/></w:pPr></w:style>'
  const types = Object.entries({ document: 'document.main', numbering: 'numbering', styles: 'styles' }).map(
    ([part, type]) =>
      `<Override PartName="/word/${part}.xml" ContentType="application/vnd.openxmlformats-officedocument.wordprocessingml.${type}+xml"/>`,
  )
  const rels = `<Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/>`
  return docxBytes(paragraph('This contract') + clauses.join(''), {
    '[Content_Types].xml': `<Types xmlns="${PACKAGE}/content-types">${rels}${types.join('')}</Types>`,
    '_rels/.rels': relationships('officeDocument', 'word/document.xml'),
    'word/numbering.xml': `<w:numbering ${namespace}><w:abstractNum w:abstractNumId="0">${levels}</w:abstractNum><w:num w:numId="1"><w:abstractNumId w:val="0"/></w:num></w:numbering>`,
    'word/styles.xml': `<w:styles ${namespace}>${styles}</w:styles>`,
    'word/_rels/document.xml.rels': relationships('numbering', 'numbering.xml', 'styles', 'styles.xml'),
  })
}

/** Kinds and targets in turns. */
function relationships(...parts: string[]): string {
  // The kind is also the Id, so a kind may occur once in each relationships part.
  const one = (kind: string, target: string): string =>
    `<Relationship Id="${kind}" Type="http://schemas.openxmlformats.org/officeDocument/2006/relationships/${kind}" Target="${target}"/>`
  // Even places hold kinds, and the place after each holds its target: 'numbering',
  // 'numbering.xml', 'styles', 'styles.xml' gives two relationships. The number of arguments must
  // be even.
  const all = parts.flatMap((kind, index) => (index % 2 === 0 ? [one(kind, parts[index + 1]!)] : []))
  return `<Relationships xmlns="${PACKAGE}/relationships">${all.join('')}</Relationships>`
}
