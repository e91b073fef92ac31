// Word documents, changed in the docs editor's own page: another program shows the same text and pages, but for the change.

import { pageBrowser } from '../../test/fakes/browser-page'
import { changedWordDocuments } from '../../test/fakes/word-changes'
import type { PublicCheck } from './public-check'

const browser = pageBrowser()

export const check: PublicCheck = {
  folders: ['public/docx', 'docx'],
  async problems({ bytes }, office) {
    const before = await office.textAndPagesOf(bytes, 'docx')
    const found: string[] = []
    for (const { change, bytes: saved, problems, otherText } of await changedWordDocuments(browser, bytes)) {
      found.push(...problems.map(problem => `${change}, ${problem}`))
      if (change === 'nothing') continue
      const after = await office.textAndPagesOf(saved, 'docx')
      const difference = otherText(before.text, after.text)
      if (difference !== undefined) found.push(`${change}, ${difference}`)
      else if (Math.abs(after.pages - before.pages) > 1) found.push(`${change}, other pages: ${after.pages} instead of ${before.pages}`)
    }
    return found
  },
  close: () => browser.end(),
  explained: {
    ...because('has a password, which the editor asks for', [
      'docx/encrypted-agile-sha1.docx',
      'docx/encrypted-agile-sha512.docx',
      'public/docx/poi__bug53475-password-is-solrcell.docx',
      'public/docx/tika__testWORD_protected_passtika.docx',
    ]),
    ...because('has a link that is a field; in a paragraph that is written anew it has an address of its own, to the same place', [
      'docx/hyperlinks-fragments.docx',
      'public/docx/docx-rs__instr_links.docx',
      'public/docx/poi__bug59058.docx',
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

function because(reason: string, names: readonly string[]): Record<string, string> {
  return Object.fromEntries(names.map(name => [name, reason]))
}
