// The docs editor's pages in a real browser.

import { expect, test } from 'vitest'
import { inDocsPage } from '../fakes/browser-page'
import { docxBytes } from '../fakes/docx'
import { corpusFiles, readCorpusFile } from './files'

const DOCUMENTS =
  /^(?:everything-in-one|fields-toc|headers-sections|numbering-multi|right-to-left-long|table-merged|sections-page).*\.docx$/

const CLAUSE = `<w:p><w:r><w:t>${'The lessor lets the premises to the lessee for the agreed rent. '.repeat(9)}</w:t></w:r></w:p>`

test('pages after any edits are those of a document that was just opened', { timeout: 120_000 }, async () => {
  const documents = corpusFiles('docx', DOCUMENTS).map(name => [name, readCorpusFile('docx', name)] as const)
  await inDocsPage(async page => {
    for (const [name, bytes] of [['clauses', await docxBytes(CLAUSE.repeat(120))] as const, ...documents]) {
      for (const seed of [1]) {
        const [edited, fresh] = await page.evaluate(editAtRandom, { base64: Buffer.from(bytes).toString('base64'), seed })
        expect(edited, `${name}, ${seed}`).toEqual(fresh)
      }
    }
  })
})

/** Runs in the page. */
async function editAtRandom({ base64, seed }: { base64: string; seed: number }): Promise<[string[], string[]]> {
  // Time is up after every page, so that edits meet a layout under way.
  let clock = 0
  performance.now = () => (clock += 100)
  let state = seed
  const random = (below: number): number => {
    state = (state * 48_271) % 2_147_483_647
    return state % below
  }
  const { editor } = await globalThis.showDocument(base64)
  const { view, schema } = editor
  const edit = (): void => {
    const { doc, tr } = view.state
    const texts: number[] = []
    doc.descendants((node, at) => {
      if (node.isTextblock) texts.push(at)
    })
    const at = texts[random(texts.length)]!
    const size = doc.nodeAt(at)!.content.size
    const inside = at + 1 + random(size + 1)
    const block = doc.child(random(doc.childCount))
    const border = doc.resolve(at).before(1)
    const edits = [
      () => tr.insertText('The lessee returns the premises. '.repeat(1 + random(30)), inside),
      () => tr.delete(inside, at + 1 + size),
      () => tr.split(inside),
      () => tr.insert(border, block),
      () => tr.delete(border, border + doc.nodeAt(border)!.nodeSize),
      () => tr.setNodeMarkup(at, null, { ...doc.nodeAt(at)!.attrs, format: { pageBreakBefore: true } }),
      () => tr.insert(border, schema.node('paragraph', { list: { numId: '1', ilvl: 0 } }, schema.text('An item'))),
    ]
    edits[random(edits.length)]!()
    if (tr.doc.childCount > 0) view.dispatch(tr)
  }
  for (let count = 0; count < 20; count++) {
    edit()
    await new Promise(resolve => setTimeout(resolve, random(3) * 30))
  }
  return [await globalThis.pageStarts(editor), await globalThis.pageStarts(editor, true)]
}
