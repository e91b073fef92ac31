// Word documents, changed in the docs editor's own page.

import { pageBrowser } from '../../test/fakes/browser-page'
import { ZipArchive } from '../../main/files/zip'
import type { Office } from '../readers/office'
import type { ChangedDocument, ChangeName } from '../../test/fakes/docs-changes'
import type { PublicCheck } from './public-check'

/** Stands in no document. */
const NEW_WORD = 'Zwischenwort'

const CHANGES: readonly ChangeName[] = ['nothing', 'word', 'bold', 'enter', 'row', 'header', 'accepted']

type Shown = Awaited<ReturnType<Office['textAndPagesOf']>>

const browser = pageBrowser()

export const check: PublicCheck = {
  folders: ['public/docx', 'docx'],
  problems: ({ bytes }, office) =>
    browser.inDocsPage(async page => {
      const before = await office.textAndPagesOf(bytes, 'docx')
      const shown = await page.evaluateHandle(file => globalThis.showDocument(file), Buffer.from(bytes).toString('base64'))
      const problems: string[] = []
      for (const change of CHANGES) {
        const changed = await page.evaluate(([file, name, word]) => globalThis.savedWith(file, name, word), [
          shown,
          change,
          NEW_WORD,
        ] as const)
        if (!changed) continue
        if (changed.missing !== undefined) problems.push(`${change}, words on the page are not in the file: ${changed.missing}`)
        const saved = Buffer.from(changed.base64, 'base64')
        if (change === 'nothing') {
          if (!saved.equals(bytes)) problems.push('a save that changes nothing changes the file')
          continue
        }
        if (change === 'word' && !changed.isNameless) {
          const others = otherParts(bytes, saved)
          if (others.length > 0) problems.push(`${change}, other parts change: ${others.join(' ')}`)
        }
        const found = differenceOf(change, before, await office.textAndPagesOf(saved, 'docx'), changed)
        if (found) problems.push(`${change}, ${found}`)
      }
      return problems
    }, 'test/fakes/docs-changes.ts'),
  close: () => browser.end(),
  explained: {
    ...because('has a password, which the editor asks for', [
      'docx/encrypted-agile-sha1.docx',
      'docx/encrypted-agile-sha512.docx',
      'public/docx/poi__bug53475-password-is-solrcell.docx',
      'public/docx/tika__testWORD_protected_passtika.docx',
    ]),
    ...because('is damaged so that nobody opens it', [
      'docx/broken/fuzz-bad-part.docx',
      'docx/broken/fuzz-central-directory-1.docx',
      'docx/broken/fuzz-not-an-archive.docx',
      'docx/broken/truncated.docx',
      'public/docx/poi__clusterfuzz-testcase-minimized-POIXWPFFuzzer-5313273089884160.docx',
      'public/docx/poi__clusterfuzz-testcase-minimized-POIXWPFFuzzer-6120975439364096.docx',
      'public/docx/poi__clusterfuzz-testcase-minimized-POIXWPFFuzzer-6442791109263360.docx',
    ]),
    ...because('is a piece of markup for other tests', [
      'docx/math-omml-composite.xml',
      'docx/math-omml-limits.xml',
      'docx/math-omml-matrix.xml',
    ]),
    ...because('is opened here, but not by the office program', [
      'docx/broken/external-entity.docx',
      'public/docx/docx4j__2010-mcAlternateContent.docx',
    ]),
    'docx/strict-ooxml.docx': 'is in the strict vocabulary, which a save gives up in all parts',
    'docx/broken/several-body-elements.docx':
      'has several bodies, which the office program puts on pages of their own; a save makes one of them',
    'docx/table-huge-merged-grid.docx': 'is a table of 180 pages, which the office program reads for minutes',
    'public/docx/poi__stress015.docx': 'cannot be told by the office program, which fails to write its drawings',
    'public/docx/tika__testWORD_EMFAndAttachments.docx': 'has form fields to which the office program gives random numbers',
    'public/docx/tika__testWPSAttachment.docx': 'has form fields to which the office program gives random numbers',
  },
}

/** What a new word in the text should have left as it was, byte for byte. */
function otherParts(before: Uint8Array, after: Uint8Array): string[] {
  const [old, now] = [before, after].map(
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

function because(reason: string, names: readonly string[]): Record<string, string> {
  return Object.fromEntries(names.map(name => [name, reason]))
}

function differenceOf(change: ChangeName, before: Shown, after: Shown, { deleted }: ChangedDocument): string | undefined {
  const isWritten = change !== 'bold' && change !== 'accepted'
  if (isWritten && !after.text.includes(NEW_WORD)) return 'the new word is not shown'
  const [expected, shown] = [before.text, after.text.replaceAll(NEW_WORD, '')].map(text => comparable(text, change)) as [string, string]
  // What was deleted stands in a place of its own.
  const isSame = shown === expected || (change === 'accepted' && lettersOf(shown + deleted) === lettersOf(expected))
  if (!isSame) return `other text: ${firstDifference(shown, expected)}`
  return Math.abs(after.pages - before.pages) > 1 ? `other pages: ${after.pages} instead of ${before.pages}` : undefined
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
