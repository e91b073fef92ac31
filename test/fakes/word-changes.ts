// A Word document after each of the small changes that people make in the editor's page, as the program saves it.

import { ZipArchive } from '../../main/files/zip'
import { dropOutdatedParts } from '../../main/office-graphics/package'
import type { PageBrowser } from './browser-page'
import type { ChangedDocument, ChangeName } from './docs-changes'

/** Stands in no document. */
const NEW_WORD = 'Zwischenwort'

const CHANGES: readonly ChangeName[] = ['nothing', 'word', 'bold', 'enter', 'row', 'header', 'accepted']

export interface ChangedWordDocument {
  change: ChangeName
  bytes: Uint8Array
  /** What the file alone tells. */
  problems: string[]
  /** Compares what a reader finds in the old file and in the new one. */
  otherText: (before: string, after: string) => string | undefined
}

/** Each change begins with the document as it was opened. */
export function changedWordDocuments(browser: PageBrowser, bytes: Uint8Array): Promise<ChangedWordDocument[]> {
  return browser.inDocsPage(async page => {
    const shown = await page.evaluateHandle(file => globalThis.showDocument(file), Buffer.from(bytes).toString('base64'))
    const documents: ChangedWordDocument[] = []
    for (const change of CHANGES) {
      const changed = await page.evaluate(([file, name, word]) => globalThis.savedWith(file, name, word), [
        shown,
        change,
        NEW_WORD,
      ] as const)
      if (!changed) continue
      const saved = Buffer.from(changed.base64, 'base64')
      const problems = await problemsOf(change, bytes, saved, changed)
      documents.push({ change, bytes: saved, problems, otherText: (before, after) => otherText(change, before, after, changed) })
    }
    return documents
  }, 'test/fakes/docs-changes.ts')
}

async function problemsOf(
  change: ChangeName,
  before: Uint8Array,
  saved: Buffer,
  { missing, isNameless }: ChangedDocument,
): Promise<string[]> {
  const problems = missing === undefined ? [] : [`words on the page are not in the file: ${missing}`]
  if (change === 'nothing' && !saved.equals(before)) problems.push('a save that changes nothing changes the file')
  const others = change === 'word' && !isNameless ? await otherParts(before, saved) : []
  return others.length === 0 ? problems : [...problems, `other parts change: ${others.join(' ')}`]
}

/** What a new word in the text should have left as it was, byte for byte. */
async function otherParts(before: Uint8Array, after: Uint8Array): Promise<string[]> {
  const opened = ZipArchive.open(before)
  await dropOutdatedParts(opened)
  const [old, now] = [await opened.write(), after].map(
    bytes =>
      new Map(
        ZipArchive.open(bytes)
          .entries()
          .map(entry => [entry.path, entry.crc]),
      ),
  )
  const paths = new Set([...old!.keys(), ...now!.keys()])
  return [...paths].filter(path => !/^(?:word\/document\d*|docProps\/core)\.xml$/.test(path) && old!.get(path) !== now!.get(path))
}

function otherText(change: ChangeName, before: string, after: string, { deleted }: ChangedDocument): string | undefined {
  const isWritten = change !== 'nothing' && change !== 'bold' && change !== 'accepted'
  if (isWritten && !after.includes(NEW_WORD)) return 'the new word is not shown'
  const [expected, shown] = [before, after.replaceAll(NEW_WORD, '')].map(text => comparable(text, change)) as [string, string]
  // What was deleted stands in a place of its own.
  const isSame = shown === expected || (change === 'accepted' && lettersOf(shown + deleted) === lettersOf(expected))
  return isSame ? undefined : `other text: ${firstDifference(shown, expected)}`
}

function comparable(text: string, change: ChangeName): string {
  // Some documents show what their file is called, and the office program gets each under another name.
  const named = text.replaceAll(/\b\d+\.docx\b/g, 'file')
  if (change === 'word' || change === 'bold') return named
  // Other lines that come with the change are empty.
  const lines = named.split('\n').filter(line => line.trim() !== '')
  return lines.join(change === 'enter' ? '' : '\n')
}

function lettersOf(text: string): string {
  return Array.from(text.replaceAll(/\s/g, '')).toSorted().join('')
}

function firstDifference(text: string, expected: string): string {
  let at = 0
  while (text[at] === expected[at]) at++
  const [found, wanted] = [text, expected].map(whole => JSON.stringify(whole.slice(Math.max(0, at - 20), at + 40)))
  return `${found} instead of ${wanted}`
}
