// A few of the public presentations, for what they hold: whatever people change in them, the new file is sound and says the same but for
// the change. `npm run verify public` has another program read them all.

import { expect, test } from 'vitest'
import { openPptx } from '../../main/pptx'
import { wordsOf } from '../../main/pptx/writer'
import { changedDecks } from '../fakes/deck-changes'
import { corpusFiles, readCorpusFile } from './files'

const DOCUMENTS: Record<string, string> = {
  'ShapeCrawler__014.pptx': 'many texts',
  'ShapeCrawler__018.pptx': 'a chart, comments and notes',
  'ShapeCrawler__065 table.pptx': 'a table',
  'poi__45545_Comment.pptx': 'comments and objects of other programs',
  'poi__63200.pptx': 'a group',
  'poi__sample_pptx_grouping_issues.pptx': 'groups within groups',
  'poi__table-with-no-theme.pptx': 'a table without a theme',
  'python-pptx__ph-unpopulated-placeholders.pptx': 'texts that nobody has written yet',
  'python-pptx__tbl-cell.pptx': 'joined cells',
  'tika__testMSChart-govdocs-428996.pptx': 'a chart as an object of another program',
  'tika__testPPT_custom_props.pptx': 'lines that end within a paragraph',
  'tika__testWordArt.pptx': 'bent words',
}

const known = new Set(corpusFiles('public/pptx', /\.pptx$/))

test.for(Object.entries(DOCUMENTS).filter(([name]) => known.has(name)))('%s, %s', async ([name]) => {
  const bytes = readCorpusFile('public/pptx', name)
  const before = await textsOf(bytes)
  const changes: string[] = []
  for await (const { change, problem, bytes: saved, withoutChange } of changedDecks(name, bytes)) {
    expect(problem, change).toBeUndefined()
    changes.push(change)
    expect(
      (await textsOf(saved)).map(text => linesOf(withoutChange(text))),
      change,
    ).toEqual(before.map(linesOf))
  }
  expect(changes).toContain('another place')
})

async function textsOf(bytes: Uint8Array): Promise<string[]> {
  return (await openPptx(bytes)).deck.slides.map(({ elements }) => wordsOf(elements))
}

/** A new paragraph is empty without its word. */
function linesOf(text: string): string[] {
  return text.split('\n').filter(line => line !== '')
}
