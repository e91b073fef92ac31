// A PDF file, changed in one place as a user would, and read by programs of others before and after.

import { spawnSync } from 'node:child_process'
import { lostLetters } from '../../main/pdf/edit'
import { installedEditFonts, startPdfTools } from '../../main/pdf/installed-pdf-tools'
import { FONT_PLACES } from '../../test/fakes/font-places'
import { changedPdfs, type PdfChange } from '../../test/fakes/pdf-changes'
import type { PublicCheck } from './public-check'

export const check: PublicCheck = {
  folders: ['public/pdf', 'pdf'],
  explained: {
    'public/pdf/qpdf__direct-pages.pdf': 'its pages are no objects of their own, which the format wants',
    'public/pdf/qpdf__deep-pages.pdf': 'its page cannot be opened, so nothing is seen of it',
    'public/pdf/qpdf__form-xobjects-some-resources2-out.pdf':
      'its drawings name fonts that they do not have, and only poppler looks for them elsewhere',
    'pdf/annotations-free-text.pdf': 'poppler stumbles over a text of 8,000 letters that its writer has put there for itself',
    'public/pdf/pdf.js__poppler-937-0-fuzzed.pdf': 'damaged on purpose: its page can be marked, but not written on',
    'pdf/broken/page-tree-references.pdf': 'damaged on purpose: one page that is named twice',
    'pdf/broken/decompression-bomb.pdf': 'the other programs unpack all of it, which takes minutes',
    ...Object.fromEntries(
      ['bug1770750', 'bug1802506', 'issue15092', 'issue19389'].map(name => [
        `public/pdf/pdf.js__${name}.pdf`,
        'its field shows other letters than it holds, and these go with the old value',
      ]),
    ),
  },
  async problems({ bytes }) {
    const problems: string[] = []
    let before: Before | undefined
    // As each save has them.
    const startTools = () => startPdfTools(installedEditFonts(FONT_PLACES))
    for await (const { change, bytes: saved, refusal } of changedPdfs(bytes, startTools)) {
      before ??= { texts: textsOf(bytes), health: structureOf(bytes) }
      problems.push(...(saved ? problemsOf(before, saved, change) : [`cannot be saved: ${change.name}, ${refusal}`]))
    }
    return problems
  },
}

interface Before {
  /** Of each page; none when poppler cannot read the file. */
  texts: readonly string[]
  health: number
}

function problemsOf(before: Before, saved: Uint8Array, change: PdfChange): string[] {
  const { name, written = '', taken = '', gone, deletedPage } = change
  const texts = textsOf(saved)
  const wanted = before.texts.filter((_, page) => page !== deletedPage)
  const isShort = before.texts.length > 0 && wanted.length !== texts.length
  const [lost] = isShort ? [] : wanted.flatMap((text, page) => lostLetters(page === 0 ? text + written : text, texts[page]! + taken) || [])
  return [
    ...(isShort ? [`pages are missing: ${name}, ${texts.length} instead of ${wanted.length}`] : []),
    ...(lost ? [`words are missing: ${name}, ${JSON.stringify(lost.slice(0, 50))}`] : []),
    ...(gone && stringsOf(saved).includes(JSON.stringify(gone).slice(1, -1)) ? ['deleted words are still in the file'] : []),
    ...(structureOf(saved) > before.health ? [`qpdf finds the structure damaged: ${name}`] : []),
  ]
}

function textsOf(pdf: Uint8Array): string[] {
  const { stdout } = spawnSync('pdftotext', ['-raw', '-enc', 'UTF-8', '-', '-'], { input: pdf, maxBuffer: 2 ** 30, timeout: 60_000 })
  return stdout.toString().split('\f').slice(0, -1)
}

/** 0 for a sound file, 1 for one with warnings, 2 for a damaged one. */
function structureOf(pdf: Uint8Array): number {
  const { status } = spawnSync('qpdf', ['--check', '-'], { input: pdf, maxBuffer: 2 ** 30, timeout: 60_000 })
  return [0, 3, 2].indexOf(status ?? 2)
}

function stringsOf(pdf: Uint8Array): string {
  return spawnSync('qpdf', ['--json', '--json-key=qpdf', '-'], { input: pdf, maxBuffer: 2 ** 30, timeout: 60_000 }).stdout.toString()
}
