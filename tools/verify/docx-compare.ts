// Versions compared: accepting everything in the result gives the new one, and rejecting it the old one, here and in an office program of
// others.

import { compareDocx } from '../../main/docx'
import { ZipArchive } from '../../main/files/zip'
import { sentBack, settledWords } from '../../test/corpus/docx-versions'
import { corpusFiles, readCorpusFile } from '../../test/corpus/files'
import type { Office } from '../readers/office'

const CHANGE = { author: 'Ana', date: '2027-01-01T09:00:00Z' }
const FOLDERS = [
  { folder: 'docx', files: /^(?!encrypted|broken|table-huge).*\.docx$/, rounds: 3 },
  { folder: 'public/docx', files: /\.docx$/, rounds: 1 },
]
/** Documents that nobody can open, or only with a password. */
const UNREADABLE = /^(?:poi__clusterfuzz|poi__bug53475-password|tika__testWORD_protected)/
/** Documents in which the office program shows something else each time, or which it does not open. */
const UNSTEADY =
  /^(?:docx-rs__hello_world|poi__FancyFoot|docx4j__2010-mcAlternateContent|poi__FldSimple|poi__stress0(?:08|15)|tika__testW(?:PSAttachment|ORD_EMFAndAttachments))\.docx$/
/** The private letter by which our pages mark a page number; and the header of a section that goes, which stays in the file unseen. */
const EXPLAINED = ['docx4j__ArialUnicodeMS.docx', 'python-docx__hdr-header-footer.docx']

export async function verify(office: Office): Promise<string[]> {
  const problems: string[] = []
  for (const { folder, files, rounds } of FOLDERS) {
    for (const name of corpusFiles(folder, files).filter(file => !UNREADABLE.test(file) && !EXPLAINED.includes(file))) {
      for (let round = 1; round <= rounds; round++) {
        const found = await problemsOf(folder, name, round, office).catch(error => [String(error)])
        problems.push(...found.map(problem => `${folder}/${name}, round ${round}: ${problem}`))
      }
    }
  }
  return problems
}

async function problemsOf(folder: string, name: string, round: number, office: Office): Promise<string[]> {
  const old = readCorpusFile(folder, name)
  const isTold = !UNSTEADY.test(name) && !(await hasWhatOfficeForgets(old))
  const now = await sentBack(old, round, { withColumns: !isTold })
  const { bytes } = await compareDocx(old, now, CHANGE)
  const problems: string[] = []
  for (const [decision, version] of [
    ['accepted', now],
    ['rejected', old],
  ] as const) {
    const [own, wanted] = [await settledWords(bytes, decision === 'accepted'), await settledWords(version, true)]
    const found = differenceOf(wanted.text, own.text) ?? differenceOf(wanted.beside.join('\n'), own.beside.join('\n'))
    if (found !== undefined) problems.push(`${decision} here, ${found}`)
    if (!isTold) continue
    const [shown, expected] = [await office.settledTextOf(bytes, decision), await office.settledTextOf(version, 'accepted')]
    const difference = differenceOf(plain(expected), plain(shown))
    if (difference !== undefined) problems.push(`${decision} in the office program, ${difference}`)
  }
  return problems
}

/**
 * It loses tracked changes when it reads them inside of controls, frames and text boxes, and in headers that several sections share; that
 * columns of a table changed it does not know at all.
 */
async function hasWhatOfficeForgets(bytes: Uint8Array): Promise<boolean> {
  const zip = ZipArchive.open(bytes)
  const parts = zip.entries().filter(({ path }) => /^word\/(?:document|header\d*|footer\d*)\.xml$/.test(path))
  const texts = await Promise.all(parts.map(async ({ path }) => (await zip.text(path)) ?? ''))
  return /<(?:w:sdt|w:framePr|w:txbxContent|v:textbox)[\s>]/.test(texts.join('')) || texts.join('').split('<w:sectPr').length > 2
}

/** Marks of its own without a width stand where rows were inserted or deleted. */
function plain(text: string): string {
  return text
    .replace(/[\u200b\u200d]/g, '')
    .replace(/\n+/g, '\n')
    .trim()
}

function differenceOf(expected: string, text: string): string | undefined {
  if (text === expected) return undefined
  let at = 0
  while (text[at] === expected[at]) at++
  const around = (whole: string): string => JSON.stringify(whole.slice(Math.max(0, at - 20), at + 40))
  return `shows ${around(text)} instead of ${around(expected)}`
}
